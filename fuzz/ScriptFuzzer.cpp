// Loads an assembly and runs it on a cell if it verifies. Few inputs would, so all but those that begin with a zero
// byte are read as choices: of a picture, of well-typed statements from the whole library, and of damage to their file.
#include "Platform/Vsk/Archive.h"
#include "Script/Objects/CalligraphAnalyzerContext.h"
#include "Script/Objects/DiffFeaturesVector.h"
#include "Script/Objects/StructFirstLevelDecision.h"
#include "Script/Runtime/CallProcedure.h"
#include "Script/Runtime/Verifier.h"
#include "Scripts/Compiler.h"
#include "Scripts/Tree.h"

#include <fuzzer/FuzzedDataProvider.h>

namespace Kestrel::Qel {
namespace {

// Hands the procedure that the input makes a value of every type, in the order of the types.
constexpr const char* MainSource = R"(
    Verdict main(CalligraphContext cell, FeatureVector pair, ResultFeatureVector features,
                 FirstLevelDecision decision, FirstLevelDecisionResult result) {
        let box = cell.Rect;
        let top = cell.ExtremePixel(-90);
        let side = Part(top, top.Contour.ExtremePixel(90));
        let diagonal = Segment(box.TopLeft, box.BottomRight);
        Made("o", 3, true, 0.5, 4px, 20deg, box.Left, box.Top, 90, top, Line(box.Centre, 0), diagonal,
             Vector(box.Left, box.Top), box, top, decision, result, pair.FirstVariant, side, side, top.Contour,
             cell.Outlines, pair, features, NoVerdict, cell, cell.Copy, cell.Arc(side), cell.VerticalStickThrough(top),
             StickParams(top, 80), decision);
    })";

using MainSignature = Verdict(CalligraphContext, FeatureVector, ResultFeatureVector, FirstLevelDecision,
                              FirstLevelDecisionResult);

// Type t becomes parameter number t - 1 of Made, so type 3 is held by variable 2, and MakeNode
// counts on this. A new type also needs an argument at the same place in the call within
// MainSource.
CModuleCode CompileFrame()
{
    std::string parameters;
    for (int type = 1; type < TypeCount; ++type)
        parameters += (type > 1 ? "," : "") + std::string(GetTypeName(Type(type))) + " v" + std::to_string(type);
    const CSourceFile file{ "frame", "module Frame; void Made(" + parameters + ") {}" + MainSource };
    const auto assembly = CompileScripts({ &file, 1 });
    const CModule& module = *assembly->GetModule(0);
    // The order matters, since MakeFile replaces the body of the last procedure.
    return { .procedures = { module.GetProcedure(0), module.GetProcedure(1) } };
}

// The type of the node decides how the drawn number is used. A literal that is neither Integer nor
// Number becomes a string of one character, whose lowest bit is set so that it is never zero: 64
// gives U+0041.
CNode MakeLiteral(FuzzedDataProvider& input, CNode node)
{
    // Half of the values are small, from -128 to 127, and half span all of int.
    const int whole = input.ConsumeBool() ? input.ConsumeIntegral<int>() : input.ConsumeIntegral<std::int8_t>();
    if (node.GetType() == TypeOf<Integer>)
        node.immediate = whole;
    else if (node.GetType() == TypeOf<Number>)
        node.immediate = whole / 32.0;
    else
        node.immediate = String(1, static_cast<char16_t>(whole | 1));
    return node;
}

// Builds a tree whose operands have the types that their function asks for, by calling itself once
// for each operand. When the input runs out, the choice below is the lowest negative number, so
// the rest of the tree closes with variables.
CNode MakeNode(FuzzedDataProvider& input, Type type, int depth)
{
    static const CTreeBuilder builder(GetGeneralFunctionSet());
    constexpr int MaxDepth = 6;
    const auto variableOf = [](Type held) { return static_cast<int>(held) - 1; };

    // Half of all choices are no function's code, and stand for the variable.
    const int count = static_cast<int>(GetGeneralFunctionSet().GetTable(type).size());
    const CFunction* function = GetGeneralFunctionSet().Find(type, input.ConsumeIntegralInRange(-count, count - 1));
    // The root has depth 0, so a node at depth 6 is always a leaf. A statement has no variable to
    // stand in for it, and the discarding statement takes that place.
    if (!function || depth == MaxDepth || function->form == Form::Variable || function->form == Form::Call
        || function->form == Form::Declaration)
        return type == TypeOf<Statement> ? builder.Apply(DiscardName) : builder.Variable(type, variableOf(type));
    if (function->form == Form::Literal)
        return MakeLiteral(input, { function });

    CNode node{ function };
    for (const Type operand : function->operands)
        node.operands.push_back(MakeNode(input, operand, depth + 1));
    // The target is the parameter that holds the type assigned to, so the assignment stays well
    // typed.
    if (function->form == Form::Assignment)
        node.immediate = variableOf(function->variable);
    return node;
}

std::vector<std::uint8_t> MakeFile(FuzzedDataProvider& input)
{
    static const CModuleCode frame = CompileFrame();
    constexpr int MaxStatements = 24;

    CProcedureTree tree;
    for (int count = input.ConsumeIntegralInRange(1, MaxStatements); count > 0; --count)
        tree.statements.push_back(MakeNode(input, TypeOf<Statement>, 0));
    // A copy, because the frame is shared by all runs and Encode writes into the module.
    CModuleCode module = frame;
    Encode(tree, module.procedures.back());
    Vsk::CArchive archive;
    CAssembly::Create(GetGeneralFunctionSet(), { module })->Save(archive);

    std::vector<std::uint8_t> file(archive.Bytes().begin(), archive.Bytes().end());
    // A byte reaches 0xE0 in one case of eight, so most files stay whole and each further change
    // is as unlikely again. Used up input reads as 0 and ends the loop.
    while (input.ConsumeIntegral<std::uint8_t>() >= 0xE0)
        file[input.ConsumeIntegralInRange<size_t>(0, file.size() - 1)] = input.ConsumeIntegral<std::uint8_t>();
    return file;
}

// A frame with a bar, of which some rectangles are inverted. Its first pixel stays black.
CRecognizerImage MakeCell(FuzzedDataProvider& input)
{
    const auto next = [&] { return input.ConsumeIntegralInRange(0, 31); };
    // From 1 to 32, never 0.
    const int width = 32 - next();
    const int height = 32 - next();
    // A pixel is black if an odd number of rectangles cover it. In a full cell, (10, 13) lies in
    // all three and is black, while (10, 8) lies in two and is white. With a side of 8 or less the
    // inner ones are empty and the cell starts out solid.
    std::vector<CRect> inverted{ { 0, 0, width, height }, { 4, 4, width - 4, height - 4 }, { 4, 12, width - 4, 15 } };
    // Up to seven more. One whose right or lower edge does not lie beyond the opposite edge covers
    // nothing.
    for (int count = next() % 8; count > 0; --count)
        inverted.push_back({ next(), next(), next(), next() });

    CRLEImageBuilder builder(width);
    for (int y = 0; y < height; ++y) {
        for (int x = 0; x < width; ++x) {
            const auto covers = [&](const CRect& r) {
                return r.left <= x && x < r.right && r.top <= y && y < r.bottom;
            };
            if (x + y == 0 || std::ranges::count_if(inverted, covers) % 2 == 1)
                builder.AddRun(x, x + 1);
        }
        builder.EndRow();
    }
    return CRecognizerImage(CMetricImage(builder.Build(), { 10, 5, 10 + width, 5 + height }, height, 20));
}

// Formats what the script displays, and at the end every variable.
class CCuriousLog final : public CInterpretationLog {
    std::uint32_t GetFlags() const override { return WantsEvents | WantsTraceLines; }
    void OnLeaveProcedure(const CProgramState& state) override
    {
        std::vector<CExecutionLogVariable> variables;
        FillExecutionLogVariables(variables, state);
        for (const CExecutionLogVariable& variable : variables)
            variable.value->ToString();
    }
};

void Run(const CModule& module, const CRecognizerImage& cell)
{
    CCalligraphAnalyzerContext context(cell, u"Normal");
    CRecVariant variant;
    variant.grid = GetGridByUnicodeName(u"o");
    CDiffFeaturesVector features(variant, variant, context);
    CStructFirstLevelDecision decision;
    CCuriousLog log;
    // A verified script may still fail while it runs, and that error is accepted. Other exceptions
    // pass on to the fuzzer.
    try {
        // The same vector and the same decision are passed twice, so what the script writes
        // through one parameter can be seen through the other.
        CallProcedure<MainSignature>(log, module, CModule::MainProcedure, context, features, features, decision,
                                     decision);
    } catch (const CInterpreterError&) {
    }
}

void Fuzz(FuzzedDataProvider input, bool isFile)
{
    std::shared_ptr<CAssembly> assembly;
    try {
        // A file takes all the input, so MakeCell then draws only zeros and gives the plain 32 by
        // 32 picture. MakeFile leaves what it did not use for the cell.
        const std::vector<std::uint8_t> file = isFile ? input.ConsumeRemainingBytes<std::uint8_t>() : MakeFile(input);
        Vsk::CArchive archive(file, "input");
        assembly = CAssembly::Load(archive, GetGeneralFunctionSet());
    } catch (const Vsk::CCheckException&) {
        return;
    } catch (const CVerificationError&) {
        // The choices came to too many steps.
        return;
    }
    const CRecognizerImage cell = MakeCell(input);
    // A loaded file may declare its main procedure with other parameters, and Run passes exactly
    // those of MainSignature, so the signature is compared first.
    for (const CModule& module : assembly->GetModules())
        if (module.IsDefined()
            && module.GetProcedure(CModule::MainProcedure)
                   .HasSignature<Verdict, CalligraphContext, FeatureVector, ResultFeatureVector, FirstLevelDecision,
                                 FirstLevelDecisionResult>())
            Run(module, cell);
}

} // namespace
} // namespace Kestrel::Qel

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size)
{
    // An empty input has no first byte to choose by.
    if (size > 0)
        Kestrel::Qel::Fuzz({ data + 1, size - 1 }, data[0] == 0);
    return 0;
}
