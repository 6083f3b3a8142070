/*
 * Tests the script runtime beneath the language: function tables, byte code and its verifier,
 * saved assemblies, errors, and the variables that a log can inspect. Code enters as source
 * through Compile or as raw bytes through Assemble, and CallMain runs main of the last module.
 * Failures belong to stages: the verifier refuses bad code while the assembly is made, loading
 * refuses a damaged file, and an interpreter error arises only during a call.
 */
#include "Graphemes/Results/ClassifierPlacement.h"
#include "Images/Drawing/DrawTools.h"
#include "Platform/Vsk/Files.h"
#include "Script/Objects/CalligraphAnalyzerContext.h"
#include "Script/Objects/DiffFeaturesVector.h"
#include "Script/Objects/StructFirstLevelDecision.h"
#include "Script/Runtime/CallProcedure.h"
#include "Script/Runtime/Verifier.h"
#include "Scripts/FunctionList.h"
#include "Support/Failures.h"
#include "Support/Images/Shapes.h"
#include "Support/Script/Evaluate.h"

namespace Kestrel::Qel {

namespace {

using testing::ElementsAre;
using testing::EndsWith;
using Code = std::vector<std::uint8_t>;

// Of the procedure `Integer main(Integer)`.
std::shared_ptr<CAssembly> Assemble(Code code)
{
    // Verification happens while the assembly is created, so bad code throws from here and not
    // from a later call.
    const CProcedure main{ .result = TypeOf<Integer>, .parameters = { TypeOf<Integer> }, .code = std::move(code) };
    return CAssembly::Create(GetGeneralFunctionSet(), { { .procedures = { main } } });
}

int CallMain(const CAssembly& assembly, int argument)
{
    return CallProcedure<Integer(Integer)>(assembly.GetModules().back(), CModule::MainProcedure, argument);
}

constexpr const char* Divisions = R"(module Shared;
Number Inverse(Integer n) {
    let one = 1;
    return one / n;
}
module Test;
Integer main(Integer n) {
    if (n > 0) return Round(100 * Shared::Inverse(n - 1));
    return Round(1 / n);
})";

TEST(ScriptLibrary, HasAFunctionForEveryCodeOfBothSets)
{
    // One count for each type, in the order of the Type values. Both sets must have the same
    // counts and no empty slot, so a function added to one needs a counterpart in the other and a
    // new count here. The first table's 153 entries have codes 0 to 152.
    constexpr int Sizes[TypeCount] = { 153, 6, 47, 101, 41, 93, 24, 21, 23, 24, 32, 14, 30, 11, 27, 35,
                                       4,   4, 6,  7,   10, 14, 12, 4,  4,  13, 4,  10, 8,  15, 5,  5 };
    for (const CFunctionSet* set : { &GetGeneralFunctionSet(), &GetAlternativeFunctionSet() }) {
        for (int type = 0; type < TypeCount; ++type) {
            const auto table = set->GetTable(static_cast<Type>(type));
            EXPECT_EQ(std::ssize(table), Sizes[type]) << GetTypeName(static_cast<Type>(type));
            EXPECT_THAT(table, testing::Each(testing::NotNull())) << GetTypeName(static_cast<Type>(type));
        }
    }
}

TEST(ScriptLibrary, IsListedInTheGuide)
{
    const Vsk::CMappedFile guide(KESTREL_SOURCE_DIR "/docs/scripts.md");
    // Only the end of the guide is compared, so the text before the list is free to change.
    EXPECT_TRUE(
        std::string(guide.Bytes().begin(), guide.Bytes().end()).ends_with(ListFunctions(GetGeneralFunctionSet())))
        << "replace the end of docs/scripts.md by what `kestrel-scripts list` prints";
}

TEST(ScriptByteCode, KeepsItsStoredForm)
{
    // The result is declared, and assigned `argument < 300 ? 7 : -1`. The first code is written long.
    const auto assembly =
        Assemble({ 0xFF, 22, 0, 0,  0, 23, 20,   33, 0, 0, 0, 16, 0, 0,  0,    25,   0,    0,    0,    27, 0,
                   0,    0,  9, 21, 0, 22, 0xFF, 44, 1, 0, 0, 22, 7, 22, 0xFF, 0xFF, 0xFF, 0xFF, 0xFF, 1 });
    EXPECT_EQ(CallMain(*assembly, 299), 7);
    EXPECT_EQ(CallMain(*assembly, 300), -1);
    // Declaring the result is enough for the verifier; that nothing was assigned shows only when
    // the procedure runs.
    EXPECT_THROW(CallMain(*Assemble({ 22 }), 0), CInterpreterError) << "the result is never assigned";
}

TEST(ScriptVerifier, RefusesWhatTheInterpreterCouldNotRun)
{
    // 100,000 bytes that nest ever deeper: the verifier must stop at a limit of its own, not
    // recurse until the stack runs out.
    Code deep{ 22, 24 };
    deep.resize(100'000, 4);
    const std::pair<Code, const char*> cases[] = {
        { { 22, 153 }, "no function has this code" },
        { { 22, 23, 2, 22, 1 }, "the code ends too soon" },
        { { 22, 21, 3, 'a', 0, 0 }, "the code ends too soon" },
        { { 22, 24, 21, 2 }, "there is no such variable" },
        { { 22, 27, 66, 0 }, "there is no such variable" },
        { { 22, 26, 0, 1 }, "there is no such variable" },
        { { 25 }, "the result is not declared" },
        { {}, "the result is not declared" },
        { { 22, 16, 1, 0 }, "there is no such procedure" },
        { { 22, 16, 0, 0xFF, 0xFF, 0xFF, 0xFF, 0xFF }, "there is no such procedure" },
        { { 22, 27, 67, 0, 0, 18 }, "the procedure has another result" },
        { { 22, 16, 0, 0, 18 }, "the procedure calls itself" },
        { { 22, 18, 14, 0, 0, 0, 12, 0, 0, 0, 12, 0, 0, 0, 17, 17 }, "an offset misses its operand" },
        { { 22, 18, 0, 0, 0, 0, 12, 0, 0, 0, 13, 0, 0, 0, 17, 17 }, "an offset misses the end of its block" },
        { { 27, 6, 28, 0, 0, 0, 12, 0, 0, 0, 13, 0, 0, 0, 59, 68, 14, 0, 0, 0, 12, 0, 0, 0, 13, 0, 0, 0, 22, 0 },
          "a declaration may be skipped" },
        { { 22, 30, 32, 0, 0, 0, 0, 0, 0, 0xF8, 0x7F }, "a number is too large" },
        { deep, "expressions and calls are nested too deeply" },
    };
    for (const auto& test : cases)
        EXPECT_THAT([&] { Assemble(test.first); }, testing::ThrowsMessage<CVerificationError>(EndsWith(test.second)));
}

TEST(ScriptVerifier, BoundsTheTimeAndTheMemoryOfACall)
{
    // F1 calls F0, F2 calls F1 and so on, once or twice each. Single calls test the depth: 30
    // passes and 50 is refused. Double calls test the work: at 20 levels, well within the allowed
    // depth, F0 would run 2^20 = 1,048,576 times.
    const auto compileChain = [](int length, int callsEach) {
        std::string source = "module Test; void F0() {}";
        for (int i = 1; i <= length; ++i) {
            const std::string call = 'F' + std::to_string(i - 1) + ';';
            source += "void F" + std::to_string(i) + "() {" + call + (callsEach > 1 ? call : "") + '}';
        }
        Compile(source);
    };
    EXPECT_NO_THROW(compileChain(30, 1));
    EXPECT_THAT([&] { compileChain(50, 1); }, testing::ThrowsMessage<CCompileError>(EndsWith("nested too deeply")));
    EXPECT_THAT([&] { compileChain(20, 2); }, testing::ThrowsMessage<CCompileError>(EndsWith("too many steps")));

    // Library calls count as well: 300 of these in a row exceed the limit without any script
    // procedure being called.
    std::string cuts;
    for (int i = 0; i < 300; ++i)
        cuts += "cell.VerticalStickThrough(cell.Rect.Centre);";
    EXPECT_THAT([&] { Evaluate(cuts + "0"); }, testing::ThrowsMessage<CCompileError>(EndsWith("too many steps")));

    // Ten doublings would make a text of 1,024 characters. This compiles, and the limit on memory
    // stops it only while it runs.
    std::string doubling = "let text = \"x\";";
    for (int i = 0; i < 10; ++i)
        doubling += "text = text + text;";
    EXPECT_EQ(Evaluate(doubling + "0"), "error");
}

TEST(ScriptAssembly, ComesBackFromItsFileOrIsRefused)
{
    const auto original = Compile(Divisions);
    Vsk::CArchive stored;
    original->Save(stored);
    const auto load = [](std::span<const std::uint8_t> bytes) {
        Vsk::CArchive archive(bytes, "Normal.spt");
        return CAssembly::Load(archive, GetAlternativeFunctionSet());
    };
    EXPECT_EQ(load(stored.Bytes())->GetId(), original->GetId());
    EXPECT_EQ(CallMain(*load(stored.Bytes()), 5), 25);
    // Each proper prefix, from no bytes to one short of the whole, must be refused as a bad
    // archive.
    for (size_t size = 0; size < stored.Bytes().size(); ++size)
        EXPECT_THAT([&] { load(stored.Bytes().first(size)); }, FailsWith(Vsk::ERR_BAD_ARCHIVE));

    Code damaged(stored.Bytes().begin(), stored.Bytes().end());
    // The search relies on main's code being stored byte for byte. Changing one byte keeps the
    // length intact, so the contents themselves must give the damage away.
    std::ranges::search(damaged, original->GetModule(1)->GetProcedure(0).code).front() = 200;
    EXPECT_THAT([&] { load(damaged); },
                testing::ThrowsMessage<Vsk::CCheckException>("Normal.spt: the file is damaged"));
}

TEST(ScriptErrors, NameTheLineWhereTheyHappenAndLeaveTheAssemblyUsable)
{
    auto assembly = Compile(Divisions);
    const auto failureOf = [&](int argument) {
        try {
            CallMain(*assembly, argument);
        } catch (const CInterpreterError& error) {
            return error;
        }
        throw std::logic_error("no failure");
    };
    const CInterpreterError inner = failureOf(1);
    EXPECT_EQ(failureOf(0).GetLocationText(), "test.script:9: Test::main");
    // The failed calls before this must leave nothing behind: 100 / (3 - 1) is still 50.
    EXPECT_EQ(CallMain(*assembly, 3), 50);

    // The error outlives the test's own reference to the assembly, so it has to keep whatever its
    // position, module and inner exception need.
    assembly.reset();
    EXPECT_EQ(inner.GetSourcePosition(), 4);
    EXPECT_EQ(inner.GetModule().GetName(), u"Shared");
    EXPECT_THAT([&] { std::rethrow_exception(inner.GetInnerException()); },
                testing::ThrowsMessage<Vsk::CInternalError>(std::string(inner.what())));
}

// Keeps the variables as they stand when the script displays something.
class CWatchingLog final : public CInterpretationLog {
public:
    std::vector<CExecutionLogVariable> variables;

    std::uint32_t GetFlags() const override { return WantsTraceLines; }
    void OnTraceLine(const CProgramState& state, const std::string&) override
    {
        // Each displayed line fills the list anew, so after the run it holds the variables as they
        // stood at the last Display.
        FillExecutionLogVariables(variables, state);
    }
};

TEST(ScriptVariables, AreLoggedAsTheyStoodThen)
{
    // What follows Display(2) must not reach the log: the image is erased, the largest part
    // removed and the verdict set, yet the expected values are the earlier ones. The log therefore
    // cannot simply share the objects that the script goes on changing.
    const auto assembly = Compile(R"(module Test;
        void main(CalligraphContext cell, FirstLevelDecision decision, FeatureVector pair) {
            Display(1);
            let image = cell.Copy;
            let parts = cell.Outlines;
            Display(2);
            image.Erase(image.Rect);
            parts.Remove(parts.Largest);
            let verdict = Approve(decision);
        })");
    CCalligraphAnalyzerContext context(CRecognizerImage(CreateMetricImageAtOrigin(Picture({ "###", "###" }), 2, 2)),
                                       u"Bold");
    CStructFirstLevelDecision decision;
    CRecVariant first = CClassifierPlacement(VariantFlag::Omnifont).InitVariant(70, CPatId("a"_grid, 3), 120);
    CRecVariant second("e"_grid, 50);
    CDiffFeaturesVector pair(first, second, context);
    CWatchingLog log;
    CallProcedure<void(CalligraphContext, FirstLevelDecision, FeatureVector)>(log, *assembly->GetModule(0), 0, context,
                                                                              decision, pair);
    // Changes a variant behind the pair after the run; the logged text must still name a.
    first = second;

    std::vector<std::string> lines;
    for (const auto& [name, typeName, value] : log.variables)
        lines.push_back(std::string(typeName) + ' ' + FormatValue(name) + " = " + value->ToString());
    EXPECT_THAT(lines,
                ElementsAre("CalligraphContext cell = Bold", "FirstLevelDecision decision = Don't know",
                            "FeatureVector pair = a/o3(70, o70:120) - e(50)", "RecognizerImage image = (0, 0) - (2, 1)",
                            "MultipleContourParts parts = (0, 0) - (2, 1)", "Verdict verdict = ???"));
    // Variables come in order of declaration, so 3 is the image and 5 the verdict. A logged
    // verdict can be assigned, a logged image cannot.
    EXPECT_THROW(dynamic_cast<CInterpreterVariable<RecognizerImage>&>(*log.variables[3].value).Assign({}),
                 Vsk::CInternalError);
    EXPECT_NO_THROW(dynamic_cast<CInterpreterVariable<Verdict>&>(*log.variables[5].value).Assign(true));
}

template <class T>
std::vector<std::string> DrawingOf(const CInterpreterVariable<T>& variable)
{
    constexpr std::uint32_t Red = 0x0000FF;
    // At this scale the pen is as wide as a pixel.
    constexpr int Scale = 2;
    // Each cell pixel covers 2 by 2 picture pixels, and only the upper left one of each block is
    // read back below.
    CColorImage picture(5 * Scale, 4 * Scale, 300);
    CDrawingView view(picture, { 0, 0 }, Scale);
    variable.Draw(view, Red);
    // Only exact red counts, which leaves out the lighter fill of an image.
    return RowsOf(PictureWhere(5, 4, [&](int x, int y) { return picture.Row(y * Scale)[x * Scale] == Red; }));
}

TEST(ScriptVariables, DrawThemselvesOverTheCell)
{
    const auto blank = testing::Each(std::string("....."));
    EXPECT_THAT(DrawingOf(CInterpreterVariable<Point>({ 2, 1 })), ElementsAre(".#.#.", "..##.", ".###.", "....."));
    EXPECT_THAT(DrawingOf(CInterpreterVariable<Line>({ { 2, 1 }, 180 })),
                ElementsAre(".....", "#####", ".....", "....."));
    // Right and bottom are drawn too: 1 to 4 makes four columns and 0 to 2 three rows. With left 3
    // and right 2, the next one draws nothing.
    EXPECT_THAT(DrawingOf(CInterpreterVariable<Rect>({ 1, 0, 4, 2 })), ElementsAre(".####", ".#..#", ".####", "....."));
    EXPECT_THAT(DrawingOf(CInterpreterVariable<Rect>({ 3, 0, 2, 2 })), blank);
    EXPECT_THAT(DrawingOf(CInterpreterVariable<Point>()), blank);

    // The lone pixel leaves no mark; only the 3 by 3 block gets an outline.
    const auto contours = Vsk::MakeObject<CContourImage>(Picture({ "#....", "..###", "..###", "..###" }));
    const auto outlines = Vsk::MakeObject<CMultipleContourParts>(GetTopLevelContours(*contours));
    EXPECT_THAT(DrawingOf(CInterpreterVariable<MultipleContourParts>(outlines)),
                ElementsAre(".....", "..###", "..#.#", "..###"));
    EXPECT_THAT(DrawingOf(CInterpreterVariable<Segment>({ { 0, 0 }, { 2, 2 } })),
                ElementsAre("#....", ".#...", "..#..", "....."));
    EXPECT_THAT(DrawingOf(CInterpreterVariable<Stick>(Stick())), blank);

    // The outline runs along the corners of the pixels, around a lighter fill.
    const auto image = Vsk::MakeObject<CRecognizerImage>(CellOfPicture(Picture({ "###", "###" }), { 1, 1 }));
    // An image of 3 by 2 pixels has 4 by 3 corners, so its frame is one larger each way.
    EXPECT_THAT(DrawingOf(CInterpreterVariable<RecognizerImage>(image)),
                ElementsAre(".....", ".####", ".#..#", ".####"));
}

} // namespace

} // namespace Kestrel::Qel
