#include "Session/PrecompiledScripts.h"

#include "Rendering/RenderedText.h"
#include "Script/Objects/CalligraphAnalyzerContext.h"
#include "Script/Objects/DiffFeaturesVector.h"
#include "Script/Objects/StructFirstLevelDecision.h"
#include "Script/Runtime/CallProcedure.h"
#include "Scripts/Compiler.h"

#include <Kestrel/RecognizerSession.h>

#include <gtest/gtest.h>

namespace Kestrel::Qel {

namespace {

template <class Result, class... Parameters, class... Arguments>
void CallIfItFits(std::string& outcome, const CModule& module, int index, Arguments&... arguments)
{
    if (module.GetProcedure(index).HasSignature<Result, Parameters...>())
        outcome = FormatValue(CallProcedure<Result(Parameters...)>(module, index, arguments...));
}

// All that a procedure answers and leaves behind; nothing for one that only scripts call.
std::string GetOutcome(const CModule& module, int index, const CMetricImage& cell, const char16_t* style)
{
    CCalligraphAnalyzerContext context(CRecognizerImage(cell), style);
    CRecVariant variant;
    CDiffFeaturesVector pair(variant, variant, context);
    CStructFirstLevelDecision decision;
    std::string outcome;
    try {
        CallIfItFits<Verdict, CalligraphContext, FeatureVector, ResultFeatureVector>(outcome, module, index, context,
                                                                                     pair, pair);
        CallIfItFits<Verdict, CalligraphContext, FirstLevelDecision, FirstLevelDecisionResult>(
            outcome, module, index, context, decision, decision);
        CallIfItFits<Boolean, CalligraphContext>(outcome, module, index, context);
        CallIfItFits<Integer, CalligraphContext>(outcome, module, index, context);
        CallIfItFits<Number, RecognizerImage, RecognizerImage, CalligraphContext>(
            outcome, module, index, context.GetImage(), context.GetImage(), context);
    } catch (const CInterpreterError& error) {
        outcome = error.GetLocationText();
    }
    if (outcome.empty())
        return outcome;
    for (const int feature : pair.GetFeatures())
        outcome += ' ' + FormatValue(feature);
    for (const auto& [grid, probability] : decision.GetProbabilities())
        outcome += ' ' + GetGridNameUtf8(grid) + FormatValue(probability);
    return outcome + ' ' + FormatValue(static_cast<int>(pair.GetVerdict())) + ' ' + FormatValue(decision);
}

TEST(PrecompiledScripts, GiveTheSameFeaturesAndVerdictsAsTheInterpreter)
{
    const std::vector<CSourceFile> files = ReadScripts(KESTREL_SOURCE_DIR "/data/scripts");
    const auto interpreted = CompileScripts(files);
    const auto native = CompileScripts(files);
    InitializeModule();
    native->SetNativeCode(FindAssemblyNativeCode(native->GetId()));
    ASSERT_EQ(native->GetNativeCode(), &GetPrecompiledScripts());

    const CRenderedText page =
        RenderText(CTypeface("PTF55F.ttf"), U"1lI$S5GC0Ocehbnutmrdi().,", { .pointSize = 11 }, TypicalScan(1));
    const CRenderedLine& line = page.lines.front();
    for (const CRenderedLetter& letter : line.letters) {
        const CMetricImage cell(page.image.Crop(letter.box), letter.box, line.baseLine - letter.box.top, line.xHeight);
        for (const char16_t* style : { u"Normal", u"Italic" })
            for (const CModule& module : interpreted->GetModules())
                for (int index = 0; index < module.GetProcedureCount(); ++index)
                    ASSERT_EQ(GetOutcome(*native->GetModule(module.GetNumber()), index, cell, style),
                              GetOutcome(module, index, cell, style))
                        << module.GetLocationText(index, 0);
    }
}

} // namespace

} // namespace Kestrel::Qel
