// The criteria on the places where two hypotheses have read different letters.
#include "Context/Comparison/WrongCuts.h"
#include "Graphemes/Shapes/NamedGridSets.h"
#include "Hypotheses/Comparison/Criteria.h"
#include "Hypotheses/Kinds/BinarHypothesis.h"

namespace Kestrel {

namespace {

// In points of the geometry score.
constexpr int ExtraLetterWeight = 3;

// Letters that only one side has seen count for it when its word is better confirmed, and against it when worse.
int GetExtraLettersLead(const CLetterRange& extra, const CLetterRange& nothing, const CFragmentHypothesis& other)
{
    if (extra.word == nullptr || nothing.word != nullptr || extra.first >= extra.Reading().wordEnd
        || extra.end < extra.Reading().wordStart)
        return 0;
    const int level = extra.word->ConfirmationLevel();
    return level == other.Estimate().confirmationAverage
               ? 0
               : ExtraLetterWeight * extra.Count() * (level - PartlyConfirmed);
}

// A hypothesis of higher rank gains where the other one has read more bare stems.
int GetStemRank(const CFragmentHypothesis& hypothesis)
{
    switch (hypothesis.Kind()) {
    case HypothesisKind::LighterBinarization:
    case HypothesisKind::SuperThin:
        return 0;
    case HypothesisKind::DarkerBinarization:
        return static_cast<const CBinarHypothesis&>(hypothesis).Level() == SecondPassLevel ? 3 : 2;
    default:
        return 1;
    }
}

int CountExtraStems(const CLetterRange& own, const CLetterRange& other)
{
    constexpr int Weights[] = { 8, 5, 3 };
    int excess[4] = {};
    const auto classOf = [](GridId grapheme) {
        return "| I l"_grids.Has(grapheme)        ? 0
               : StickLikeGrids().Has(grapheme)   ? 1
               : NarrowShapeGrids().Has(grapheme) ? 2
                                                  : 3;
    };
    for (const CLetter& letter : other.Letters())
        ++excess[classOf(letter.grapheme)];
    for (const CLetter& letter : own.Letters())
        --excess[classOf(letter.grapheme)];
    int sum = 0;
    for (int i = 0; i < 3; ++i)
        sum += Weights[i] * std::max(excess[i], 0);
    return sum;
}

int GetCutLead(const CLetterRange& own, const CLetterRange& other)
{
    const CContextVariant& reading = own.Reading();
    int lead = GetOddMergeLead(own.Letters(), other.Letters(), Rivals::Hypotheses)
               + GetDotsLead(reading, own.first, own.end, Rivals::Hypotheses);
    if (own.Count() > 1 || other.Count() > 1)
        lead += GetKnownCellsLead(own.Letters(), other.Letters(), other.word->LineFlags());
    if (!reading.IsDictionaryWord() && !other.Reading().IsDictionaryWord())
        lead += GetNeedlessCutsLead(own.Letters(), Rivals::Hypotheses);
    if (own.Count() > 1 && own.Letters().front().cell == own.Letters().back().cell)
        lead += GetGappedLigatureLead(*own[0].cell, other.Letters());
    if (own.Count() == 2 && other.Count() == 1)
        lead += GetPairLead({ *other.word, other.Reading(), other.first, reading, own.first }, Rivals::Hypotheses);
    return lead;
}

// What one side gains at a difference; the other side's gain is worked out the same way.
int GetLead(const CLetterRange& own, const CLetterRange& other, const CFragmentHypothesis& ownHypothesis,
            const CFragmentHypothesis& otherHypothesis)
{
    int lead = GetExtraLettersLead(own, other, otherHypothesis)
               + GetIdeographsLead(own.Letters(), other.Letters(), Rivals::Hypotheses);
    if (GetStemRank(ownHypothesis) > GetStemRank(otherHypothesis))
        lead += CountExtraStems(own, other);
    return own.Count() > 0 && other.Count() > 0 ? lead + GetCutLead(own, other) : lead;
}

} // namespace

int CompareDifference(const CSegment& difference, const CFragmentHypothesis& a, const CFragmentHypothesis& b)
{
    return GetLead(difference[0], difference[1], a, b) - GetLead(difference[1], difference[0], b, a);
}

} // namespace Kestrel
