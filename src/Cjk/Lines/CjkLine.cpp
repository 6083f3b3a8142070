#include "Cjk/Lines/CjkLine.h"

#include "Cjk/Graph/CjkSplitter.h"
#include "Cjk/Hypotheses/CjkHypotheses.h"
#include "Graphemes/Languages/ActiveParams.h"

#include <algorithm>

namespace Kestrel {

namespace {

// No white inside a character is wider, in percent of its height: that of い, and in a column that of 二.
constexpr int MaxInnerGap = 50;
constexpr int MaxInnerGapInColumn = 65;
constexpr int MaxMarkParts = 2;

} // namespace

bool CCJKLine::Initialize()
{
    if (!CTypesetLine::Initialize())
        return false;
    const std::vector<CGap> original = Gaps();
    JoinPiecesOfCharacters();
    admixture_.emplace(*this).RunZeroStage();
    if (CanSplitIntoPieces())
        DivideByScript(original);
    return true;
}

int CCJKLine::CharacterLength() const
{
    const CCjkSizeRange width = admixture_ ? admixture_->Record(CjkRecord::Width) : CCjkSizeRange();
    return width.IsMeasured() ? width.typical : XHeight();
}

// The white inside 川 or い is as wide as a word space.
void CCJKLine::JoinPiecesOfCharacters()
{
    const int maxInnerGap = Params().flags.Has(LineFlag::VerticalCjk) ? MaxInnerGapInColumn : MaxInnerGap;
    for (int index = 1; index < LastGap(); ++index)
        if (CGap& gap = gapFinder_.Gaps()[index];
            gap.kind == GapKind::Space && 100 * gap.Width() <= maxInnerGap * XHeight())
            gap.SetKind(GapKind::Letter);
    BuildPieces();
}

// For the ink after each gap: whether it was read as CJK.
std::vector<bool> CCJKLine::FindCjkStretches() const
{
    std::vector<bool> isCjk(LastGap());
    for (const CCjkPrerecognizedCell& cell : Admixture().Prerecognized().Cells())
        if (cell.reading.IsSureCjk())
            std::fill(isCjk.begin() + cell.start, isCjk.begin() + cell.end, true);
    // A mark or two are no European text, and too little to measure such text by.
    for (auto start = std::ranges::find(isCjk, false); start != isCjk.end();) {
        const auto end = std::find(start, isCjk.end(), true);
        if (end - start <= MaxMarkParts && end - start < std::ssize(isCjk))
            std::fill(start, end, true);
        start = std::find(end, isCjk.end(), false);
    }
    return isCjk;
}

// What was not read as CJK gets a piece of its own, which may then be read as European text. Korean is also divided at
// its word spaces.
void CCJKLine::DivideByScript(std::span<const CGap> original)
{
    if (Pieces().empty())
        return;
    const std::vector<bool> isCjk = FindCjkStretches();
    const CCjkPrerecognizer& cells = Admixture().Prerecognized();
    for (int index = 1; index < LastGap(); ++index) {
        const bool isKoreanSpace = CurrentParams().languages.korean && isCjk[index] && cells.FindCell(index) != nullptr
                                   && original[index].kind == GapKind::Space;
        if (isCjk[index - 1] != isCjk[index] || isKoreanSpace)
            gapFinder_.Gaps()[index].SetKind(GapKind::Space);
    }
    BuildPieces();
    for (CLinePiece& piece : pieces_)
        if (original[piece.lastGap].kind != GapKind::Space)
            piece.joinsNext = true;
}

FragmentConstructor CCJKLine::GetFragmentConstructor() const
{
    return CreateCjkFragment;
}

std::unique_ptr<CComplexHypothesis> CCJKLine::CreateHypothesis(HypothesisKind kind, const CStep& step) const
{
    return CreateCjkHypothesis(kind, step, Admixture());
}

CDerivedCjkLine::CDerivedCjkLine(CRLEImage image, const CLineParams& params, const CFragmentImageInfo& source)
    : CCJKLine(std::move(image), params, source.line->TopLevelImage())
{
    ErasedRules() = source.line->ErasedRules();
}

CCjkLineAdmixture* FindAdmixture(CLine& line)
{
    auto* cjkLine = dynamic_cast<CCJKLine*>(&line);
    return cjkLine != nullptr ? &cjkLine->Admixture() : nullptr;
}

} // namespace Kestrel
