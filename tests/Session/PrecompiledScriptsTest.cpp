/*
 * The same scripts are compiled twice; one assembly is interpreted and the other runs the native
 * code built into the program. Each procedure is called in both on rendered letters, and its
 * answer, features, probabilities and verdict are written into one string, so that a single
 * comparison covers them. The last test needs only the interpreter and counts the features that
 * listed modules append.
 */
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

// A procedure of another signature leaves the outcome as it was, so the caller can try one
// signature after another. The arguments go by reference because what the script writes into them
// is part of the result.
template <class Result, class... Parameters, class... Arguments>
void CallIfItFits(std::string& outcome, const CModule& module, int index, Arguments&... arguments)
{
    if (module.GetProcedure(index).HasSignature<Result, Parameters...>())
        outcome = FormatValue(CallProcedure<Result(Parameters...)>(module, index, arguments...));
}

// All that a procedure answers and leaves behind; nothing for one that only scripts call.
std::string GetOutcome(const CModule& module, int index, const CMetricImage& cell, const char16_t* style)
{
    // The context, the pair and the decision are made anew for each call. Were they kept, features
    // left by one procedure would show up in the outcome of the next.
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
        // A failure is an outcome as well: both ways of running must stop at the same place. The
        // code goes on below, so features added before the failure are compared too.
        outcome = error.GetLocationText();
    }
    // None of the signatures fitted, so the objects are untouched and there is nothing to compare.
    if (outcome.empty())
        return outcome;
    for (const int feature : pair.GetFeatures())
        outcome += ' ' + FormatValue(feature);
    for (const auto& [grid, probability] : decision.GetProbabilities())
        outcome += ' ' + GetGridNameUtf8(grid) + FormatValue(probability);
    return outcome + ' ' + FormatValue(static_cast<int>(pair.GetVerdict())) + ' ' + FormatValue(decision);
}

std::vector<CMetricImage> RenderLetters()
{
    // The string puts lookalikes together, such as "1lI", "S5" and "0O", and adds brackets and low
    // marks, so that the scripts meet letters of different heights and places on the line.
    const CRenderedText page =
        RenderText(CTypeface("PTF55F.ttf"), U"1lI$S5GC0Ocehbnutmrdi().,", { .pointSize = 11 }, TypicalScan(1));
    const CRenderedLine& line = page.lines.front();
    std::vector<CMetricImage> cells;
    // The crop starts at the top of the letter's box, so the base line is counted from there: a
    // base line at 50 and a box top at 30 give 20.
    for (const CRenderedLetter& letter : line.letters)
        cells.emplace_back(page.image.Crop(letter.box), letter.box, line.baseLine - letter.box.top, line.xHeight);
    return cells;
}

TEST(PrecompiledScripts, GiveTheSameFeaturesAndVerdictsAsTheInterpreter)
{
    const std::vector<CSourceFile> files = ReadScripts(KESTREL_SOURCE_DIR "/data/scripts");
    const auto interpreted = CompileScripts(files);
    // Native code is attached to an assembly as a whole, so the interpreted side needs an assembly
    // of its own.
    const auto native = CompileScripts(files);
    InitializeModule();
    native->SetNativeCode(FindAssemblyNativeCode(native->GetId()));
    // Without the native code both sides would be interpreted and the comparison below would prove
    // nothing, so the test ends here if the lookup by the assembly's id gave something else.
    ASSERT_EQ(native->GetNativeCode(), &GetPrecompiledScripts());

    for (const CMetricImage& cell : RenderLetters()) {
        for (const char16_t* style : { u"Normal", u"Italic" })
            for (const CModule& module : interpreted->GetModules())
                for (int index = 0; index < module.GetProcedureCount(); ++index)
                    ASSERT_EQ(GetOutcome(*native->GetModule(module.GetNumber()), index, cell, style),
                              GetOutcome(module, index, cell, style))
                        << module.GetLocationText(index, 0);
    }
}

// The trained weights go by position, so every run that reaches the end must append as many.
TEST(PatternScripts, AppendTheSameNumberOfFeaturesOnEveryPath)
{
    // Each pair holds a module's name and the length of its feature list. Adding or dropping a
    // feature in a script changes the number here and needs weights trained for the new length.
    const std::pair<const char16_t*, size_t> counts[] = {
        { u"QuickDistances", 3 },    { u"TopNotchesAndTail", 11 },
        { u"BellyFootAndPeak", 7 },  { u"StemBend", 6 },
        { u"TopEnds", 9 },           { u"OutlineDistances", 3 },
        { u"SideDips", 11 },         { u"BackAndShoulder", 11 },
        { u"PeakAndLowerHoles", 8 }, { u"BodyUnderMarks", 8 },
        { u"MarkDips", 9 },          { u"MarkProfile", 12 },
        { u"UndersideNotches", 9 },  { u"NotchesAllRound", 15 },
        { u"AspectAndHoles", 7 },    { u"AspectAndLowerHole", 8 },
        { u"TopOpening", 8 },        { u"JoinedEnds", 8 },
        { u"HeadAndWaist", 7 },      { u"TopBayAndTail", 9 },
        { u"TopSpan", 10 },          { u"PlainQualities", 7 },
        { u"InnerBack", 7 },         { u"HoleSize", 7 },
        { u"UpperRightBay", 9 },     { u"UpperHole", 9 },
        { u"UprightOverhang", 6 },   { u"ClosedHead", 8 },
        { u"LowerLeftCorner", 6 },   { u"FootNotch", 6 },
    };
    const auto scripts = CompileScripts(ReadScripts(KESTREL_SOURCE_DIR "/data/scripts"));
    for (const CMetricImage& cell : RenderLetters()) {
        for (const auto& [name, count] : counts) {
            // A new pair starts with no features, so the size below counts this one call.
            CCalligraphAnalyzerContext context(CRecognizerImage(cell), u"Normal");
            CRecVariant variant;
            CDiffFeaturesVector pair(variant, variant, context);
            const CModule& module = *scripts->FindModule(name);
            // A script may leave early with a false answer, and then its list may have any length.
            // The count is held only against runs that answer true.
            const bool hasReachedEnd = CallProcedure<Verdict(CalligraphContext, FeatureVector, ResultFeatureVector)>(
                module, CModule::MainProcedure, context, pair, pair);
            ASSERT_TRUE(!hasReachedEnd || pair.GetFeatures().size() == count) << module.GetLocationText(0, 0);
        }
    }
}

} // namespace

} // namespace Kestrel::Qel
