#include "Hypotheses/Comparison/HypothesisComparator.h"

#include "Context/Variants/ReadingLog.h"
#include "Hypotheses/Comparison/Criteria.h"
#include "Platform/Vsk/Setup.h"

#include <cstdio>

namespace Kestrel {

namespace {

const Vsk::CCacheSetup<bool> EnableHypCompareLog("Kestrel\\Logs", "EnableHypCompareLog", false);

constexpr std::pair<HypothesisKind, std::string_view> KindNames[] = {
    { HypothesisKind::Normal, "normal" },
    { HypothesisKind::SecondReading, "all cuts" },
    { HypothesisKind::Italic, "italic" },
    { HypothesisKind::SuperBold, "too bold" },
    { HypothesisKind::SuperThin, "too thin" },
    { HypothesisKind::MultiFragment, "in pieces" },
    { HypothesisKind::Matrix, "dot matrix" },
    { HypothesisKind::OcrA, "OCR-A" },
    { HypothesisKind::LighterBinarization, "lighter" },
    { HypothesisKind::DarkerBinarization, "darker" },
    { HypothesisKind::Underline, "underlined" },
    { HypothesisKind::NarrowText, "narrow" },
    { HypothesisKind::WideText, "wide" },
    { HypothesisKind::ExtendedContrast, "more contrast" },
    { HypothesisKind::Fax, "fax" },
    { HypothesisKind::Gothic, "Gothic" },
    { HypothesisKind::DiffHeight, "other height" },
    { HypothesisKind::MorphoFilter, "filtered" },
};

std::string Describe(const CFragmentHypothesis& hypothesis)
{
    std::string text;
    for (const auto& [kind, name] : KindNames) {
        if (kind == hypothesis.Kind())
            text = name;
    }
    text += " (quality " + std::to_string(hypothesis.Estimate().confidenceAverage) + "):";
    for (const CContextFragment* word : hypothesis.CollectWords())
        text += ' ' + DescribeLetters(word->Best());
    return text;
}

int SumCriteria(const CFragmentHypothesis& candidate, const CFragmentHypothesis& best)
{
    if (const int verdict = CompareFatalFaults(candidate, best); verdict != 0) {
        return verdict;
    }
    int sum = CompareWholes(candidate, best);
    const std::vector<CSegment> segments = AlignWords(candidate.CollectWords(), best.CollectWords());
    for (const CDivision& division : FindDivisions(segments)) {
        sum += CompareDivision(division);
    }
    for (const CSegment& difference : FindDifferences(segments)) {
        sum += CompareDifference(difference, candidate, best);
    }
    return sum;
}

} // namespace

int CompareEstimates(const CFragmentHypothesis& candidate, const CFragmentHypothesis& best)
{
    const int verdict = CompareFatalFaults(candidate, best);
    return verdict != 0 ? verdict : CompareWholes(candidate, best);
}

int CompareHypotheses(const CFragmentHypothesis& candidate, const CFragmentHypothesis& best)
{
    const int verdict = SumCriteria(candidate, best);
    if (EnableHypCompareLog.Get()) {
        std::fprintf(stderr, "hypothesis %s %s %s by %d\n", Describe(candidate).c_str(),
                     verdict > 0 ? "beats" : "loses to", Describe(best).c_str(), std::abs(verdict));
    }
    return verdict;
}

} // namespace Kestrel
