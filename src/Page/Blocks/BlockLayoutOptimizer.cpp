/*
 * Checks the blocks of a page and plans at what scale each of their lines is to be recognized.
 * Every line gets a record with a shift, a power of two by which it is enlarged or, if negative,
 * reduced, and a flag that says whether it is joined to the next line. Joined lines form runs,
 * which may cross blocks; they are cut where the size jumps and then brought to a common shift
 * where possible. The results go straight into the host's blocks, whose storage must therefore
 * outlive the object. The layout itself can also be written there as words, in place of recognized
 * text.
 */
#include "Page/Blocks/BlockLayoutOptimizer.h"

#include "Graphemes/Languages/ActiveParams.h"
#include "Graphemes/Results/CellQuality.h"
#include "Platform/Vsk/Arithmetic.h"
#include "Platform/Vsk/Strings.h"

#include <Kestrel/Utf8.h>

namespace Kestrel {
namespace {

constexpr int WorkingResolution = 295;
constexpr int MaxCoordinate = 32767;
constexpr int MaxObjectKind = 3;

// The x-heights, exclusive, at which the recognizers work best.
struct HeightRange {
    int low;
    int high;
};
constexpr HeightRange EuropeanHeights{ 14, 60 };
constexpr HeightRange CjkHeights{ 25, 120 };

void CheckLine(const CBlockLine& line, const CRect& area)
{
    // The rows must lie inside the block, but the side limits only have to leave some part of it
    // between them, since they may be open.
    Vsk::Check(area.top <= line.top && line.top < line.bottom && line.bottom <= area.bottom
                   && std::max(line.leftLimit, area.left) < std::min(line.rightLimit, area.right),
               ERR_KS_BAD_PAGE, "a line lies outside its block");
    Vsk::Check(line.leftLimit >= CBlockLine::NoLeftLimit && line.rightLimit <= CBlockLine::NoRightLimit,
               ERR_KS_BAD_PAGE, "the limits of a line are out of range");
    Vsk::Check(line.meanLine < line.baseLine && line.meanLine > -MaxCoordinate && line.baseLine < MaxCoordinate,
               ERR_KS_BAD_PAGE, "the mean line of a line is not above its base line");
}

void CheckBlock(const CPageBlock& block, const CPageBlock& firstBlock)
{
    Vsk::Check(block.kind >= BlockKind::Text && block.kind <= BlockKind::Verbatim, ERR_KS_BAD_PAGE,
               "there is no such kind of block");
    // This has to come before any use of the image. The first block is itself checked first, so
    // its image is known to exist when later blocks are compared with it.
    Vsk::Check(block.image != nullptr, ERR_KS_BAD_PAGE, "a block has no image");
    CheckPageGeometry(block.image->GetWidth(), block.image->GetHeight(), block.image->GetResolution());
    Vsk::Check(block.image->GetResolution() == firstBlock.image->GetResolution(), ERR_KS_BAD_PAGE,
               "the blocks differ in resolution");
    const CRect area = block.area.GetRect();
    Vsk::Check(CRect(0, 0, block.image->GetWidth(), block.image->GetHeight()).Contains(area), ERR_KS_BAD_PAGE,
               "a block lies outside the image");
    for (const CBlockLine& line : block.lines)
        CheckLine(line, area);
    for (const CBlockObject& object : block.objects)
        Vsk::Check(object.kind >= 0 && object.kind <= MaxObjectKind, ERR_KS_BAD_PAGE,
                   "there is no such kind of object");
    for (const CBlockDropCap& dropCap : block.dropCaps) {
        // The line is an index from zero into the lines of this block, and WriteDumpWord uses it
        // as such.
        Vsk::Check(dropCap.line >= 0 && dropCap.line < std::ssize(block.lines), ERR_KS_BAD_PAGE,
                   "a drop capital belongs to no line");
    }
}

int GetResolutionShift(int resolution)
{
    int shift = 0;
    // Finds the least doubling that reaches the working resolution: 300 gives 0, 200 gives 1 and
    // 72 gives 3, as 288 still falls short. The resolution must be positive, or the loop would not
    // end.
    while (resolution << shift < WorkingResolution)
        ++shift;
    return shift;
}

int GetMaxShift(const IPageImageSource& image)
{
    int shift = 0;
    // Finds the greatest shift that keeps the longer side below the limit: 3508 gives 3, as 28064
    // fits and 56128 does not. The result is never negative, even for an image that is too large
    // already.
    while (std::max(image.GetWidth(), image.GetHeight()) << (shift + 1) < MaxCoordinate)
        ++shift;
    return shift;
}

int GetScaleShiftForHeight(int resolutionShift, int xHeight, HeightRange range)
{
    int shift = resolutionShift;
    int height = xHeight << shift;
    // A small height gains one step and no more, even if that does not bring it into the range.
    if (height <= range.low)
        return shift + 1;
    // For European text a height of 130 at shift 0 is halved to 65 and then to 32, which gives a
    // shift of -2.
    for (; height >= range.high; height /= 2)
        --shift;
    return shift;
}

bool IsSizeJump(const CLineLayoutRecord& a, const CLineLayoutRecord& b)
{
    // Heights jump when their ratio is above 1.8: 20 and 36 still go together, 20 and 37 do not.
    return 5 * std::max(a.xHeight, b.xHeight) > 9 * std::min(a.xHeight, b.xHeight) || std::abs(a.shift - b.shift) > 1;
}

void EqualizeRun(std::span<CLineLayoutRecord> run)
{
    int sum = 0;
    for (const CLineLayoutRecord& line : run)
        sum += line.shift;
    // The run must not be empty, because its size is the divisor.
    const int mean = Vsk::RoundDivideAwayFromZero(sum, static_cast<int>(run.size()));
    for (size_t i = 0; i < run.size(); ++i) {
        // Lines far from the mean keep their own shift and are split off below. Shifts of 0, 0, 0,
        // 0, 0, 1, 2 have the mean 0, so the sixth line becomes 0, the last stays at 2 and the
        // joint between them is cut. A line whose image allows less than the mean takes its own
        // maximum and may be split off as well.
        if (std::abs(run[i].shift - mean) <= 1)
            run[i].shift = std::min(mean, run[i].maxShift);
        if (i > 0 && run[i].shift != run[i - 1].shift)
            run[i - 1].isJoined = false;
    }
}

} // namespace

CBlockLayoutOptimizer::CBlockLayoutOptimizer(const IPageSession& session, std::span<CPageBlock> hostBlocks)
    : session_(session), hostBlocks_(hostBlocks)
{
    // All blocks are checked before the first is added, because AddBlock writes to the host's
    // block and looks ahead to the next one.
    for (const CPageBlock& block : hostBlocks)
        CheckBlock(block, hostBlocks.front());
    for (int hostIndex = 0; hostIndex < std::ssize(hostBlocks); ++hostIndex)
        AddBlock(hostIndex);
    // Cutting comes first so that lines of very different size do not pull the mean of a run.
    CutRunsAtSizeJumps();
    EqualizeRuns();
}

void CBlockLayoutOptimizer::AddBlock(int hostIndex)
{
    CPageBlock& block = hostBlocks_[hostIndex];
    const CRecognizerParams& params = session_.GetParams(block.paramsId);
    block.text = { {}, block.lines.empty() ? CBlockText::State::Done : CBlockText::State::Pending, params.textStyle };
    // Only blocks with lines are entered, so an index here can differ from the host's index. The
    // entry must precede the records of its lines, which refer to the last block entered.
    if (!block.lines.empty())
        blocks_.push_back({ hostIndex, LineCount() });

    const int resolutionShift = GetResolutionShift(block.image->GetResolution());
    const int maxShift = GetMaxShift(*block.image);
    const bool isCjk = GetLanguageIds(params.textLanguage).Intersects(CjkLanguages());
    for (const CBlockLine& line : block.lines) {
        const int shift = GetScaleShiftForHeight(resolutionShift, line.XHeight(), isCjk ? CjkHeights : EuropeanHeights);
        lines_.push_back({ .block = BlockCount() - 1,
                           .xHeight = line.XHeight(),
                           .shift = std::min(shift, maxShift),
                           .maxShift = maxShift,
                           .isJoined = !line.isClosed && !params.flags.Has(ParamsFlag::NoHyphenation) });
    }

    // The test for the last block must stand before the comparison, which reads the block after
    // this one.
    const bool endsRun = params.flags.HasAny({ ParamsFlag::NoHyphenation, ParamsFlag::NoHyphenationAcrossBlocks })
                         || &block == &hostBlocks_.back() || !CanJoinBlocks(block, hostBlocks_[hostIndex + 1]);
    // If this block has no lines, the flag belongs to the last line of an earlier block. So a run
    // can pass over an empty block if the traits agree, and the last line of the page is closed
    // even when empty blocks follow it.
    if (endsRun && !lines_.empty())
        lines_.back().isJoined = false;
}

bool CBlockLayoutOptimizer::CanJoinBlocks(const CPageBlock& first, const CPageBlock& second) const
{
    const auto traitsOf = [this](const CPageBlock& block) {
        const CRecognizerParams& params = session_.GetParams(block.paramsId);
        // The context analyzers are compared by address, so both blocks must share the same
        // object.
        return std::tuple(params.textStyle, params.markedCellCount, &session_.GetContextAnalyzer(block.paramsId),
                          params.userPatternsFile, params.flags.Has(ParamsFlag::UserPatternsOnly), block.kind);
    };
    return traitsOf(first) == traitsOf(second);
}

void CBlockLayoutOptimizer::CutRunsAtSizeJumps()
{
    for (size_t i = 0; i + 1 < lines_.size(); ++i)
        if (IsSizeJump(lines_[i], lines_[i + 1]))
            lines_[i].isJoined = false;
}

void CBlockLayoutOptimizer::EqualizeRuns()
{
    for (auto start = lines_.begin(); start != lines_.end();) {
        // The last line of the page is never joined.
        const auto end = std::ranges::find(start, lines_.end(), false, &CLineLayoutRecord::isJoined) + 1;
        EqualizeRun({ start, end });
        start = end;
    }
}

std::list<CRecognizerTextWord>& CBlockLayoutOptimizer::ResultWords(int lineNumber) const
{
    const int block = Line(lineNumber - 1).block;
    const size_t index = lineNumber - 1 - FirstLine(block);
    std::vector<CRecognizerTextLine>& lines = Block(block).text.lines;
    // Makes room up to the requested line and never shrinks the list. Growing it may move the
    // lines, so a reference from an earlier call for the same block must not be used after this.
    lines.resize(std::max(lines.size(), index + 1));
    return lines[index].words;
}

void CBlockLayoutOptimizer::WriteLineDump() const
{
    for (int index = 0; index < BlockCount(); ++index) {
        CPageBlock& block = Block(index);
        for (int i = 0; i < std::ssize(block.lines); ++i) {
            const CBlockLine& line = block.lines[i];
            WriteDumpWord(index, i,
                          Vsk::Format("Line:U=%d,B=%d,H=%d,UB=%d,LB=%d,L=%d,R=%d", line.meanLine, line.baseLine,
                                      line.XHeight(), line.top, line.bottom, line.leftLimit, line.rightLimit),
                          block.area.GetRectWithin({ line.leftLimit, line.meanLine, line.rightLimit, line.baseLine }));
        }
        // Each word is put at the front of its line, so drop capitals end up before the word for
        // the line, the last one foremost.
        for (const CBlockDropCap& dropCap : block.dropCaps) {
            const CRect rect = dropCap.area.GetRect();
            WriteDumpWord(index, dropCap.line,
                          Vsk::Format("DropCap:%d,%d,%d,%d", rect.left, rect.top, rect.right, rect.bottom), rect);
        }
        block.text.state = CBlockText::State::Done;
    }
}

void CBlockLayoutOptimizer::WriteDumpWord(int block, int line, const std::string& text, const CRect& rect) const
{
    // Line numbers count from one through all blocks: with 12 lines before this block, its line of
    // index 3 is number 16, which ResultWords turns back into index 3.
    const int lineNumber = FirstLine(block) + line + 1;
    CRecognizerTextWordVariant& word = ResultWords(lineNumber).emplace_front().variants.emplace_back();
    word.baseLine = Block(block).lines[line].baseLine;
    word.height = Block(block).lines[line].XHeight();
    word.coreLength = 1;
    word.label = Vsk::FromUtf8("Line " + std::to_string(lineNumber));

    CTextCharacter record{ .rect = rect, .flags = CharacterFlag::NotBold, .quality = CellQuality::Perfect };
    record.language = Languages::GetUserDefaultLanguage();
    record.userPatternValue = CellQuality::Perfect;
    record.grayProfile.fill({ 0, 1, 1 });
    // One record serves for all characters, so each carries the rectangle of the whole word.
    // Copying char by char is enough because the texts are plain ASCII.
    for (const char character : text) {
        record.character = character;
        word.characters.push_back(record);
    }
}

} // namespace Kestrel
