#include "Hypotheses/FragmentHypothesis.h"

#include "Context/Analyzer/ContextAnalyzer.h"
#include "Hypotheses/ComplexHypothesis.h"
#include "Hypotheses/Normal/NormalHypothesis.h"
#include "Lines/TopLevelLineImage.h"
#include "Platform/Vsk/Current.h"

namespace Kestrel {

namespace {

void Record(CHypothesisRecord& record, bool hasWon)
{
    ++(hasWon ? record.wins : record.losses);
}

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
    VSK_ASSERT(!pieces_.empty());
    lineSlant_ = pieces_.front().line->GetSlant();
    lineScale_ = pieces_.front().line->Params().horizontalScale;
    estimate.flags.Set(EstimateFlag::HasGrayImage, std::ranges::all_of(pieces_, ComesFromGrayImage));
}

void CFragmentHypothesis::Recognize()
{
    const CLine& line = *pieces_.front().line;
    if (leftContext.currentLine != line.Params().lineNumber)
        leftContext.StartLine(line);
}

void CFragmentHypothesis::CountFragment(const CStepOutcome& outcome)
{
    using enum HypothesisKind;
    leftContext.doubtfulPieces += outcome.isDoubtful;
    if (outcome.tried.Has(SuperThin)) {
        leftContext.superThinWonLast = Kind() == SuperThin;
        Record(leftContext.superThin, leftContext.superThinWonLast);
    }
    if (outcome.tried.Has(ExtendedContrast)) {
        leftContext.extendedContrastWonLast = Kind() == ExtendedContrast;
        Record(leftContext.extendedContrast, leftContext.extendedContrastWonLast);
    }
    // The winner may come from an earlier attempt than the last.
    if (outcome.filterMode && (outcome.tried | Kind()).Has(MorphoFilter))
        Record(leftContext.filters.at(*outcome.filterMode), Kind() == MorphoFilter);
    if (outcome.tried.Has(Fax))
        Record(leftContext.fax, Kind() == Normal && Readings().front()->Flags().Has(FragmentFlag::Fax));
    leftContext.italicAttempts += outcome.tried.Has(Italic) && !leftContext.position.textType.Has(TextType::Italic);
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
    if (winner->Kind() != HypothesisKind::Normal)
        return static_cast<CComplexHypothesis&>(*winner).TakeMembers();
    CReadingList readings;
    readings.emplace_back(static_cast<CNormalHypothesis*>(winner.release()));
    return readings;
}

} // namespace Kestrel
