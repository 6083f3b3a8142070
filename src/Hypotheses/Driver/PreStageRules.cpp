// The kinds of hypothesis that go before the normal reading, because the image itself or the page so far speaks for
// them.
#include "Graphemes/Languages/ActiveParams.h"
#include "Hypotheses/Driver/CreationRules.h"
#include "Hypotheses/Kinds/ExtendedContrastHypothesis.h"
#include "Hypotheses/Kinds/MorphoFilterHypothesis.h"
#include "Hypotheses/Kinds/UnderlineHypothesis.h"

namespace Kestrel {

namespace {

using Flag = RecognizerFlag;
using CHypotheses = std::vector<std::unique_ptr<CComplexHypothesis>>;

// An underline ties the letters together, so a piece has a long stretch without any gap.
bool MayBeUnderlined(const CStep& step)
{
    // An underline that runs in from the left, through a join or from text already marked as
    // underlined, may end within the first piece, so that piece is also held to the weaker test in
    // the loop.
    const bool mayContinueUnderline = step.input.pieces.front().joins.joinsPrevious
                                      || step.input.leftContext.position.textType.HasAny(UnderlinedTextTypes);
    int count = 0;
    int widestRun = 0;
    int limit = 0;
    // The test is made after each piece, and one passing prefix is enough. The widest run so far
    // must exceed three times the mean x-height so far: at x-height 20 a single piece needs a run
    // over 60, and two pieces with a widest run of 61 give 122 > 120.
    for (const CFragmentImageInfo& piece : step.input.pieces) {
        ++count;
        widestRun = std::max(widestRun, piece.Piece().widestRun);
        limit += 3 * piece.line->XHeight();
        const bool isMostOfFirst =
            count == 1 && mayContinueUnderline && widestRun > Vsk::RoundDivide(piece.Piece().Width(), 2);
        if (isMostOfFirst || count * widestRun > limit)
            return true;
    }
    return false;
}

CHypotheses CreateUnderlines(const CStep& step, HypothesisKinds kinds)
{
    CHypotheses hypotheses;
    // Arabic letters are joined by a line of their own.
    if (!kinds.Has(HypothesisKind::Underline) || !step.flags.Has(Flag::FullReading) || step.flags.Has(Flag::InUnderline)
        || step.textType.HasAny(UnderlinedTextTypes) || CurrentParams().languages.arabic || !MayBeUnderlined(step))
        return hypotheses;
    // On ruled text whose first piece is joined on both sides there are two candidates, the one
    // with true first; elsewhere there is one. The added InUnderline is what the guard above
    // tests, so a step with these flags creates no further underline.
    const CLineJoins& joins = step.input.pieces.front().joins;
    if (step.textType.Has(TextType::RuledText) && joins.joinsPrevious && joins.joinsNext)
        hypotheses.push_back(std::make_unique<CUnderlineHypothesis>(step.input, step.flags | Flag::InUnderline, true));
    hypotheses.push_back(std::make_unique<CUnderlineHypothesis>(step.input, step.flags | Flag::InUnderline, false));
    return hypotheses;
}

// The kind is a template argument so that each instance has the plain signature that the table of
// rules needs.
template <HypothesisKind Kind>
CHypotheses CreateOwnOfLine(const CStep& step, HypothesisKinds kinds)
{
    CHypotheses hypotheses;
    if (!kinds.Has(Kind) || !step.flags.Has(Flag::FullReading))
        return hypotheses;
    // The line of the first piece decides alone. The cast gives null for a line that is no
    // IHypothesisSource, and a source may itself return null; both leave the list empty.
    if (const auto* source = dynamic_cast<const IHypothesisSource*>(step.input.pieces.front().line.get()))
        if (std::unique_ptr<CComplexHypothesis> hypothesis = source->CreateHypothesis(Kind, step))
            hypotheses.push_back(std::move(hypothesis));
    return hypotheses;
}

CHypotheses CreateExtendedContrast(const CStep& step, HypothesisKinds kinds)
{
    CHypotheses hypotheses;
    // The flags keep this kind from being nested in itself or in a filtered reading. The images
    // are asked for last, after the cheap tests and the record of earlier trials.
    if (kinds.Has(HypothesisKind::ExtendedContrast) && step.flags.Has(Flag::FullReading)
        && !step.flags.HasAny({ Flag::InMorphoFilter, Flag::InExtendedContrast })
        && KeepsWinning(step.input.leftContext.extendedContrast) && CanUseExtendedContrast(step.input.pieces)) {
        hypotheses.push_back(
            std::make_unique<CExtendedContrastHypothesis>(step.input, step.flags | Flag::InExtendedContrast));
    }
    return hypotheses;
}

CHypotheses CreateMorphoFilter(const CStep& step, HypothesisKinds kinds)
{
    CHypotheses hypotheses;
    // Unlike the rules above, this one does not ask for FullReading; the state of the filter
    // decides. The flags go in unchanged because the constructor adds InMorphoFilter itself.
    if (kinds.Has(HypothesisKind::MorphoFilter) && step.filter.state == FilterState::First)
        hypotheses.push_back(std::make_unique<CMorphoFilterHypothesis>(step.input, step.flags, step.filter.filter));
    return hypotheses;
}

} // namespace

std::span<const PreStageRule> GetPreStageRules()
{
    // The array is static, so the returned span stays valid after the call. A rule that does not
    // apply returns an empty list.
    static constexpr PreStageRule Rules[] = { CreateUnderlines,
                                              CreateOwnOfLine<HypothesisKind::EuroInCjk>,
                                              CreateOwnOfLine<HypothesisKind::CjkItalic>,
                                              CreateOwnOfLine<HypothesisKind::CjkDark>,
                                              CreateExtendedContrast,
                                              CreateMorphoFilter };
    return Rules;
}

} // namespace Kestrel
