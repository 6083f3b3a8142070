#include "Layout/PageLayout.h"

#include "Layout/Ideographs/CurrencySigns.h"
#include "Layout/Ideographs/HangulVowels.h"
#include "Layout/Ideographs/VoicingMarks.h"
#include "Layout/LineNoise.h"
#include "Layout/Lines/ArabicDots.h"
#include "Layout/Lines/BarredSigns.h"

namespace Kestrel {

namespace {

constexpr int UsualResolution = 300;
// In inches: the x-height of body text, and the range within which a stated resolution is believed.
constexpr double UsualLetterSize = 0.07;
constexpr double MinLetterSize = 0.03;
constexpr double MaxLetterSize = 0.18;

int ChooseResolution(std::optional<int> stated, const CScan& scan)
{
    if (!scan.letterSize)
        return stated.value_or(UsualResolution);
    const double letterSize = *scan.letterSize / scan.transform.scale;
    const bool isPlausible = stated && letterSize >= MinLetterSize * *stated && letterSize <= MaxLetterSize * *stated;
    return isPlausible ? *stated : std::min(int(letterSize / UsualLetterSize), 8 * UsualResolution);
}

} // namespace

CPageLayout::CPageLayout(PIX* picture, std::optional<int> resolution, CPageScript script)
{
    const CScan scan(picture, script.lettering);
    if (script.lettering != Lettering::Ideographic)
        printedLetters_ = CountPrintedLetters(scan.blobs);
    resolution_ = ChooseResolution(resolution, scan);
    // The print is large enough by now. Told of a low resolution, the recognizer would enlarge it once more. The margin
    // lines share it, though their pictures are enlarged more.
    blockResolution_ = std::max(UsualResolution, int(resolution_ * scan.transform.scale));
    AddMarginLine(picture, scan.marginLines.head & scan.transform.input, script);
    AddBlocks(scan, script);
    AddMarginLine(picture, scan.marginLines.foot & scan.transform.input, script);
}

void CPageLayout::AddBlocks(const CScan& scan, CPageScript script)
{
    const bool isIdeographic = script.lettering == Lettering::Ideographic;
    for (const CScanBlock& lines : FindBlocks(scan, script)) {
        sources_.push_back({ CStraightBlock(lines, blockResolution_), scan.transform,
                             isIdeographic && lines.front().lettering == Lettering::Cased });
        blocks_.push_back(sources_.back().straight.Block());
        blocks_.back().flags.Set(BlockFlag::Vertical, scan.transform.isOnItsSide);
        for (const CScanLine& line : lines)
            printedLetters_.upright += isIdeographic ? line.letterCount : 0;
    }
}

void CPageLayout::AddMarginLine(PIX* picture, const CRect& box, CPageScript script)
{
    if (box.IsEmpty())
        return;
    BOX clip{ .x = box.left, .y = box.top, .w = box.Width(), .h = box.Height() };
    CScan scan(Own(pixClipRectangle(picture, &clip, nullptr)).get(), script.lettering);
    scan.transform.origin = { box.left, box.top };
    AddBlocks(scan, script);
}

void CPageLayout::SetParams(int paramsId, int europeanParamsId)
{
    for (size_t block = 0; block < blocks_.size(); ++block)
        blocks_[block].paramsId = sources_[block].isEuropean ? europeanParamsId : paramsId;
}

CRect CPageLayout::ToInput(size_t block, const CRect& rect) const
{
    const CSource& source = sources_.at(block);
    return source.transform.ToInput(source.straight.ToScan(rect));
}

void CPageLayout::JoinCells()
{
    for (size_t block = 0; block < blocks_.size(); ++block)
        sources_[block].straight.JoinCells(blocks_[block]);
}

void CPageLayout::CheckIdeographs()
{
    for (size_t block = 0; block < blocks_.size(); ++block) {
        const CStraightBlock& ink = sources_[block].straight;
        CheckVoicingMarks(blocks_[block], ink);
        if (blocks_[block].flags.Has(BlockFlag::Vertical))
            continue;
        CheckCurrencySigns(blocks_[block], ink);
        CheckHangulVowels(blocks_[block], ink);
    }
}

void CPageLayout::CheckBarredSigns()
{
    for (size_t block = 0; block < blocks_.size(); ++block)
        Kestrel::CheckBarredSigns(blocks_[block], sources_[block].straight);
}

void CPageLayout::CheckArabicDots()
{
    for (size_t block = 0; block < blocks_.size(); ++block)
        Kestrel::CheckArabicDots(blocks_[block], sources_[block].straight);
}

void CPageLayout::DropNoise()
{
    for (size_t block = 0; block < blocks_.size(); ++block) {
        std::vector<CRecognizerTextLine>& lines = blocks_[block].text.lines;
        for (size_t line = 0; line < lines.size(); ++line)
            Kestrel::DropNoise(lines[line], !sources_[block].straight.IsDoubtful(line));
    }
}

} // namespace Kestrel
