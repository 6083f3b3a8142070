/*
 * Cuts a picture into book pages, scans each one and turns its lines into blocks for the
 * recognizer. For each block it keeps a source with the straightened lines and the transform, by
 * which a place in the block is traced back to the picture. Blocks and sources share their
 * indexes, so whatever adds, removes or reorders one has to do the same to the other. Later passes
 * go through both together to choose parameters, join split lines and drop noise from the text
 * held in the blocks.
 */
#include "Layout/PageLayout.h"

#include "Layout/LineNoise.h"

namespace Kestrel {

namespace {

constexpr int UsualResolution = 300;
// In inches: the x-height of body text, and the range within which a stated resolution is believed.
constexpr double UsualLetterSize = 0.07;
constexpr double MinLetterSize = 0.03;
constexpr double MaxLetterSize = 0.18;

int ChooseResolution(std::optional<int> stated, const CScan& scan)
{
    // Without measured letters there is nothing to check the stated resolution against, so it is
    // taken as it is.
    if (!scan.print.letterSize)
        return stated.value_or(UsualResolution);
    // Letters are measured on the scan, which may be enlarged; the division brings them back to
    // pixels of the picture.
    const double letterSize = *scan.print.letterSize / scan.transform.scale;
    const bool isPlausible = stated && letterSize >= MinLetterSize * *stated && letterSize <= MaxLetterSize * *stated;
    // A stated 72 allows letters of at most 12.96 pixels, so with letters of 40 it is dropped for
    // 40 / 0.07, that is 571. The cap is 2400.
    return isPlausible ? *stated : std::min(int(letterSize / UsualLetterSize), 8 * UsualResolution);
}

CBookPage CutOut(const CBookPage& page, const CRect& part)
{
    // The corner stays relative to the whole picture, so blocks of a part need no further offset.
    return { Clip(page.picture, part), { page.corner.x + part.left, page.corner.y + part.top } };
}

CScan ScanPage(const CBookPage& page, Lettering lettering)
{
    CScan scan(page.picture.get(), lettering);
    scan.transform.origin = page.corner;
    return scan;
}

} // namespace

CPageLayout::CPageLayout(PIX* picture, std::optional<int> resolution, CPageScript script) : script_(script)
{
    std::vector<CBookPage> pages = FindBookPages(picture);
    std::vector<CScan> scans;
    for (const CBookPage& page : pages)
        scans.push_back(ScanPage(page, script.lettering));

    // Refers to a place in the vector, not to a certain page, so it must be read before the scans
    // are reversed below.
    const CScan& fullest =
        *std::ranges::max_element(scans, {}, [](const CScan& scan) { return scan.print.blobs.size(); });
    resolution_ = ChooseResolution(resolution, fullest);
    // The print is large enough by now. Told of a low resolution, the recognizer would enlarge it once more. It wants
    // one for all blocks, though a margin line or the facing page may have been enlarged more.
    const int blockResolution = std::max(UsualResolution, int(resolution_ * fullest.transform.scale));

    // The pages follow one another as the columns do.
    if (script.isRightToLeft || fullest.transform.isSetInColumns) {
        // But a headline over both comes first.
        const int headlines = pages.front().isHeadline;
        std::reverse(pages.begin() + headlines, pages.end());
        // Pages and scans are paired by index and have to be turned round alike.
        std::reverse(scans.begin() + headlines, scans.end());
    }
    for (size_t index = 0; index < pages.size(); ++index)
        AddPage(pages[index], scans[index], blockResolution);
}

void CPageLayout::AddPage(const CBookPage& page, const CScan& scan, int blockResolution)
{
    // Ideographic letters are counted line by line in AddBlocks instead.
    if (script_.lettering != Lettering::Ideographic) {
        const CPrintedLetters letters = CountPrintedLetters(scan.print.blobs);
        printedLetters_.upright += letters.upright;
        printedLetters_.sideways += letters.sideways;
    }
    const auto addMarginLine = [&](const CRect& place) {
        if (!place.IsEmpty())
            AddBlocks(ScanPage(CutOut(page, place), script_.lettering), blockResolution);
    };
    // A margin line is scanned afresh from its own cutting and may get another scale, hence the
    // common resolution handed down.
    addMarginLine(scan.marginLines.head & scan.transform.input);
    AddBlocks(scan, blockResolution);
    addMarginLine(scan.marginLines.foot & scan.transform.input);
}

void CPageLayout::AddBlocks(const CScan& scan, int resolution)
{
    const bool isIdeographic = script_.lettering == Lettering::Ideographic;
    for (const CScanBlock& lines : FindBlocks(scan, script_)) {
        // The first line decides for the whole block, which must therefore not be empty.
        sources_.push_back({ CStraightBlock(lines, resolution), scan.transform,
                             isIdeographic && lines.front().lettering == Lettering::Cased });
        blocks_.push_back(sources_.back().straight.Block());
        blocks_.back().flags.Set(BlockFlag::Vertical, scan.transform.isSetInColumns);
        for (const CScanLine& line : lines)
            printedLetters_.upright += isIdeographic ? line.letterCount : 0;
    }
}

void CPageLayout::SetParams(int paramsId, int europeanParamsId)
{
    for (size_t block = 0; block < blocks_.size(); ++block)
        blocks_[block].paramsId = sources_[block].isEuropean ? europeanParamsId : paramsId;
}

CRect CPageLayout::ToPicture(size_t block, const CRect& rect) const
{
    const CSource& source = sources_.at(block);
    return source.transform.ToPicture(source.straight.ToScan(rect));
}

// The parts take the place of the block in their given order; with no parts, the block is just
// removed. The letter counts and the resolution stay as they were.
void CPageLayout::Replace(size_t block, std::vector<std::pair<CPageLayout, CPoint>> parts)
{
    sources_.erase(sources_.begin() + block);
    blocks_.erase(blocks_.begin() + block);
    const auto insert = [&](auto& items, auto& others) {
        items.insert(items.begin() + block, std::make_move_iterator(others.begin()),
                     std::make_move_iterator(others.end()));
    };
    for (auto& [part, corner] : parts) {
        for (CSource& source : part.sources_) {
            source.transform.origin.x += corner.x;
            source.transform.origin.y += corner.y;
        }
        insert(sources_, part.sources_);
        insert(blocks_, part.blocks_);
        // The next part goes behind this one: parts of two and one blocks put in for block 2 end
        // up at 2, 3 and 4. Moving the items out leaves the size of the vector unchanged.
        block += part.blocks_.size();
    }
}

void CPageLayout::JoinSplitLines()
{
    for (size_t block = 0; block < blocks_.size(); ++block)
        sources_[block].straight.JoinSplitLines(blocks_[block]);
}

void CPageLayout::DropNoise()
{
    for (size_t block = 0; block < blocks_.size(); ++block) {
        std::vector<CRecognizerTextLine>& lines = blocks_[block].text.lines;
        // The qualifier is needed because the method hides the free function of the same name.
        for (size_t line = 0; line < lines.size(); ++line)
            Kestrel::DropNoise(lines[line], !sources_[block].straight.IsDoubtful(line));
    }
}

} // namespace Kestrel
