/*
 * Holds what all readings of a group of pieces share: the pieces, two copies of the left context,
 * and facts about the first line. One copy of the context moves on with the reading, while the
 * other stays as it was, so that quality can be compared with the text before. Recognize brings
 * the moving copy to the right line before an override reads on; once a step is decided,
 * CountFragment records there how the tried kinds fared, and TakeReadings dismantles the winner.
 */
#include "Hypotheses/FragmentHypothesis.h"

#include "Context/Analyzer/ContextAnalyzer.h"
#include "Hypotheses/ComplexHypothesis.h"
#include "Hypotheses/Normal/NormalHypothesis.h"
#include "Lines/TopLevelLineImage.h"
#include "Platform/Vsk/Current.h"

namespace Kestrel {

namespace {

// Letters read by neither cached nor trained patterns are passed over. For an empty word the
// predicate is never called, so front() is not touched and the word counts as uniform.
bool IsUniform(const CContextFragment* word)
{
    const auto hasStyle = [](const CLetter& letter) {
        return letter.Chosen().flags.HasAny({ VariantFlag::Cache, VariantFlag::Trained });
    };
    const auto isItalic = [&](const CLetter& letter) {
        return hasStyle(letter) && letter.Chosen().style.Has(LabelStyle::Italic);
    };
    const std::vector<CLetter>& letters = word->Best().letters;
    return std::ranges::none_of(letters, [&](const CLetter& letter) {
        return hasStyle(letter) && isItalic(letter) != isItalic(letters.front());
    });
}

bool ComesFromGrayImage(const CFragmentImageInfo& piece)
{
    const auto& source = piece.line->TopLevelImage();
    return source && !source->GrayImage().IsNull();
}

} // namespace

CFragmentHypothesis::CFragmentHypothesis(const CHypothesisInput& input)
    : leftContext(input.leftContext),
      pieces_(input.pieces),
      initialLeftContext_(input.leftContext),
      reference_(input.reference),
      isRightToLeft_(Vsk::Current<IPageContext>().Analyzer().IsRightToLeft()),
      isVariation_(std::ranges::any_of(pieces_, &CFragmentImageInfo::isOnSecondBaseLine))
{
    // The lines below, Recognize and the creation rules all use the first piece without a test.
    VSK_ASSERT(!pieces_.empty());
    lineSlant_ = pieces_.front().line->GetSlant();
    lineScale_ = pieces_.front().line->Params().horizontalScale;
    // One piece without a gray source is enough to leave the flag unset for the whole hypothesis.
    estimate.flags.Set(EstimateFlag::HasGrayImage, std::ranges::all_of(pieces_, ComesFromGrayImage));
}

void CFragmentHypothesis::Recognize()
{
    const CLine& line = *pieces_.front().line;
    // Pieces further along the same line must keep the context gathered so far, so StartLine is
    // called only when the line number changes.
    if (leftContext.currentLine != line.Params().lineNumber)
        leftContext.StartLine(line, Vsk::Current<IPageContext>().Analyzer());
}

void CFragmentHypothesis::CountFragment(const CStepOutcome& outcome)
{
    using enum HypothesisKind;
    // A kind that was not tried gives nothing, which differs from false, tried and beaten.
    const auto hasWon = [&](HypothesisKind kind) {
        return outcome.tried.Has(kind) ? std::optional(Kind() == kind) : std::nullopt;
    };
    CHypothesisTrials trials{ .superThin = hasWon(SuperThin),
                              .extendedContrast = hasWon(ExtendedContrast),
                              .isItalicAttempt =
                                  outcome.tried.Has(Italic) && !leftContext.position.textType.Has(TextType::Italic),
                              .isDoubtful = outcome.isDoubtful };
    // A fax success does not show in Kind(): it is a normal winner whose first reading carries the
    // Fax flag.
    if (outcome.tried.Has(Fax))
        trials.fax = Kind() == Normal && Readings().front()->Flags().Has(FragmentFlag::Fax);
    // The winner may come from an earlier attempt than the last.
    if (outcome.filterMode && (outcome.tried | Kind()).Has(MorphoFilter)) {
        trials.filter = Kind() == MorphoFilter;
        trials.filterMode = *outcome.filterMode;
    }
    leftContext.AddTrials(trials);
}

std::vector<const CContextFragment*> CFragmentHypothesis::CollectWords() const
{
    std::vector<const CContextFragment*> words;
    for (const CNormalHypothesis* reading : Readings())
        words.insert(words.end(), reading->Words().begin(), reading->Words().end());
    return words;
}

bool CFragmentHypothesis::HasUniformWord() const
{
    return std::ranges::any_of(CollectWords(), IsUniform);
}

CReadingList TakeReadings(std::unique_ptr<CFragmentHypothesis> winner)
{
    // The casts are unchecked: a class that reports any kind but Normal must derive from
    // CComplexHypothesis.
    if (winner->Kind() != HypothesisKind::Normal)
        return static_cast<CComplexHypothesis&>(*winner).TakeMembers();
    CReadingList readings;
    // The list takes over the released pointer; in the branch above, the emptied winner is
    // destroyed on return.
    readings.emplace_back(static_cast<CNormalHypothesis*>(winner.release()));
    return readings;
}

} // namespace Kestrel
