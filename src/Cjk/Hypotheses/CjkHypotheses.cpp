/*
 * Decides which other readings of a piece are worth trying and builds the lines they work on.
 * CreateCjkHypothesis is the entry: it picks a class by kind and step flags, and answers null when
 * the kind is barred or pointless. The European and italic classes then turn a piece into a new
 * line in CreatePieceLine, where they may still decline it with null; the dark class only supplies
 * the type of the line. The italic and dark classes add to their flags the one that the factory
 * tests, so a step that carries those flags does not make the same kind again.
 */
#include "Cjk/Hypotheses/CjkHypotheses.h"

#include "Cjk/Hypotheses/CjkItalicDetector.h"
#include "Cjk/Lines/CjkLine.h"
#include "Cjk/Unified/EuropeanView.h"
#include "Graphemes/Results/CellQuality.h"
#include "Hypotheses/Kinds/BinarHypothesis.h"
#include "Platform/Vsk/Setup.h"

namespace Kestrel {

namespace {

// When false, CreateCjkHypothesis never makes the dark kind.
const Vsk::CCacheSetup<bool> UseCjkDarkHypothesis("CJKParams", "UseCjkDarkHypothesis", true);

bool HoldsSureCjk(const CLinePiece& piece, const CCjkLineAdmixture& line)
{
    // Both comparisons are strict, so a cell that only shares a border gap with the piece does not
    // count. For a piece from gap 4 to 7, a cell from 2 to 4 is passed over, while one from 6 to 8
    // counts although it reaches beyond the piece.
    return std::ranges::any_of(
        line.Prerecognized().Cells(),
        [&](const CCjkPrerecognizedCell& cell) {
            return cell.start < piece.lastGap && cell.end > piece.firstGap && cell.reading.IsSureCjk();
        });
}

class CEuroInCjkHypothesis final : public CComplexHypothesis {
public:
    CEuroInCjkHypothesis(const CHypothesisInput& input, RecognizerFlags flags) : CComplexHypothesis(input, flags) {}

    HypothesisKind Kind() const override { return HypothesisKind::EuroInCjk; }
    bool IsConvincing() const override
    {
        // The lowest confidence decides, and the text needs at least five letters, so a short word
        // does not convince even when the dictionary has it.
        return estimate.confidenceMinimum >= CellQuality::Sure && estimate.Has(EstimateFlag::AllInDictionary)
               && estimate.letterCount > 4;
    }

private:
    Vsk::CPtr<CLine> CreatePieceLine(const CFragmentImageInfo& piece) override
    {
        const CCjkLineAdmixture* line = FindAdmixture(*piece.line);
        // The admixture supplies the cells for this test and the cut-outs for Measure, so a line
        // without one is declined as well.
        if (line == nullptr || HoldsSureCjk(piece.Piece(), *line))
            return nullptr;
        const CEuropeanMetrics metrics = Measure(piece, *line);
        CLineParams params = GetPieceParams(piece);
        // The metrics are in rows of the whole line, but the new line holds only the image of the
        // piece. A base line at row 50 with an offset of 12 becomes 38; the result is never less
        // than 1.
        params.baseLine = std::max(1, metrics.baseLine - piece.offset.y);
        params.xHeight = metrics.xHeight;
        params.textType.Clear(TextType::Cjk);
        // In a column that lies on its side, such words stand upright.
        params.flags.Set(LineFlag::Retouched).Set(LineFlag::Derived).Clear(LineFlag::VerticalCjk);
        return CreateLineFor(piece, params, piece.image);
    }

    static CEuropeanMetrics Measure(const CFragmentImageInfo& piece, const CCjkLineAdmixture& line)
    {
        // One box for each pair of neighbouring gaps, so letters with no gap between them share a
        // box. The base line and x-height of the CJK line serve only as the first guess.
        std::vector<CRect> letters;
        for (int gap = piece.Piece().firstGap; gap < piece.Piece().lastGap; ++gap)
            letters.push_back(line.CutOut({ gap, gap + 1 }).rect);
        return MeasureEuropeanMetrics(letters,
                                      GuessEuropeanMetrics(piece.line->Params().baseLine, piece.line->XHeight()));
    }
};

class CCjkItalicHypothesis final : public CComplexHypothesis {
public:
    CCjkItalicHypothesis(const CHypothesisInput& input, RecognizerFlags flags)
        : CComplexHypothesis(input, flags | RecognizerFlags{ RecognizerFlag::NoItalic, RecognizerFlag::NormalOnly })
    {
    }

    HypothesisKind Kind() const override { return HypothesisKind::CjkItalic; }

private:
    static std::optional<Vsk::rational> DetectSlant(const CFragmentImageInfo& piece)
    {
        // A line that reads well as it stands is upright, and a single mark has any slant.
        const CCjkLineComposition* line = piece.line->CjkComposition();
        // White, CJK and ambiguous shares of 10, 85 and 3 percent add up to 98 and end the search
        // here. Without a composition only the width test applies.
        if ((line != nullptr && line->shares.gaps + line->shares.cjk + line->shares.both > 97)
            || piece.Piece().Width() < piece.line->XHeight())
            return std::nullopt;
        // DetectCjkSlant asserts a step of at least 1, hence the lower limit.
        return DetectCjkSlant(piece.image, std::max(1, piece.line->StrokeWidth().Ceil()));
    }

    Vsk::CPtr<CLine> CreatePieceLine(const CFragmentImageInfo& piece) override
    {
        const std::optional<Vsk::rational> slant = DetectSlant(piece);
        if (!slant)
            return nullptr;
        // Shear changes the image in place, so it works on a copy. The sign is negative because
        // the slant is measured to the right: a slant of 1/4 moves the top of a 40-row image 10
        // columns to the left relative to its bottom.
        CRLEImage image = piece.image;
        CLineParams params = GetPieceParams(piece);
        params.left += image.Shear(-slant->Numerator(), slant->Denominator());
        params.textType.Set(TextType::Italic);
        return Initialized(Vsk::MakeObject<CCjkItalicLine>(std::move(image), params, piece, *slant));
    }
};

class CCjkDarkHypothesis final : public CBinarHypothesis {
public:
    // The level given to the base must stay the one that HasDarkerLevel compares, or that check
    // says nothing about the image this hypothesis reads.
    CCjkDarkHypothesis(const CHypothesisInput& input, RecognizerFlags flags)
        : CBinarHypothesis(input, flags | RecognizerFlag::NoBinarization, BoldLevel)
    {
    }

    HypothesisKind Kind() const override { return HypothesisKind::CjkDark; }

private:
    Vsk::CPtr<CLine> ConstructLine(const CRLEImage& image, const CLineParams& params,
                                   const CFragmentImageInfo& piece) const override
    {
        return Vsk::MakeObject<CDerivedCjkLine>(image, params, piece);
    }
};

bool HasDarkerLevel(const CLine& line)
{
    // False without a top-level image, and also when the line already stands at the bold level,
    // since the same image would be read twice.
    return line.TopLevelImage() && !line.TopLevelImage()->IsSameLevel(BoldLevel, line.Params().binarizationLevel);
}

} // namespace

std::unique_ptr<CComplexHypothesis> CreateCjkHypothesis(HypothesisKind kind, const CStep& step,
                                                        const CCjkLineAdmixture& line)
{
    // No further test is needed, since CreatePieceLine declines a piece that holds sure CJK.
    if (kind == HypothesisKind::EuroInCjk)
        return std::make_unique<CEuroInCjkHypothesis>(step.input, step.flags);
    if (kind == HypothesisKind::CjkItalic && !step.flags.Has(RecognizerFlag::NoItalic))
        return std::make_unique<CCjkItalicHypothesis>(step.input, step.flags);
    // Only the line of the first piece is asked for a darker level, so the step must hold at least
    // one piece.
    if (kind == HypothesisKind::CjkDark && UseCjkDarkHypothesis.Get() && !step.flags.Has(RecognizerFlag::NoBinarization)
        && HasDarkerLevel(*step.input.pieces.front().line) && line.IsDarkCandidate())
        return std::make_unique<CCjkDarkHypothesis>(step.input, step.flags);
    return nullptr;
}

} // namespace Kestrel
