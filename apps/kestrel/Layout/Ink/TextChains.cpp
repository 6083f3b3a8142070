#include "Layout/Ink/TextChains.h"

#include "Layout/Median.h"
#include "Layout/Picture/Pictures.h"

namespace Kestrel {

namespace {

constexpr double WordGap = 1.0;      // in body heights
constexpr int SmallPrintHeight = 12; // always taken for a letter, however large the rest of the page is set

bool HasLetterShape(const CBlob& blob)
{
    return blob.Height() < 15 * blob.Width() && blob.Width() < 25 * blob.Height() && blob.Fill() > 0.07;
}

CBlobList SelectLetters(std::span<const CBlob> blobs, int minHeight)
{
    CBlobList letters;
    for (const CBlob& blob : blobs)
        if (blob.Height() >= minHeight && HasLetterShape(blob))
            letters.push_back(&blob);
    return letters;
}

// The parts of the page, at a coarse resolution, that are full of ink which does not line up as letters do.
class CPictureMask {
public:
    CPictureMask(std::span<const CBlob> blobs, std::span<const CChain> chains, const CRect& page, int letterSize)
    {
        constexpr int MinSize = 4; // in letters
        CPix ink = Own(pixCreate(page.right + Cell, page.bottom + Cell, 1));
        for (const CBlob& blob : blobs)
            Paint(ink, blob.pixels, blob.scanBox.left, blob.scanBox.top);
        for (const CChain& chain : chains)
            if (IsEvidentText(chain))
                for (const CBlob* letter : chain.letters)
                    Erase(ink, letter->pixels, letter->scanBox.left, letter->scanBox.top);
        // Text leaves white between its lines, though lines of figures leave little.
        const int gap = letterSize / Cell + 1, size = MinSize * letterSize / Cell + 1;
        mask_ = Own(pixReduceRankBinaryCascade(ink.get(), 1, 1, 1, 0));
        mask_ = Own(pixCloseSafeBrick(nullptr, mask_.get(), gap, gap / 2 + 1));
        mask_ = Own(pixDilateBrick(nullptr, Open(mask_, size, size).get(), 3, 3));
        for (const CBlob& blob : blobs) {
            if (IsPictureSized(blob, letterSize) && IsDrawing(blob, chains) && !IsDesk(blob, page, letterSize)) {
                const CRect& box = blob.scanBox;
                pixRasterop(mask_.get(), box.left / Cell, box.top / Cell, box.Width() / Cell, box.Height() / Cell,
                            PIX_SET, nullptr, 0, 0);
            }
        }
    }

    bool Covers(const CChain& chain) const
    {
        const auto isCovered = [this](const CBlob* letter) {
            const CRect& box = letter->scanBox;
            return IsBlack(mask_, (box.left + box.right) / 2 / Cell, (box.top + box.bottom) / 2 / Cell);
        };
        return 2 * std::ranges::count_if(chain.letters, isCovered) >= chain.Count();
    }

private:
    // Whose few words are mere labels. Not so a black border or an ornamental frame, which leave the middle free, nor a
    // picture with text flowing around it.
    static bool IsDrawing(const CBlob& picture, std::span<const CChain> chains)
    {
        constexpr double MinInkInMiddle = 0.05;
        int textInk = 0;
        for (const CChain& chain : chains)
            for (const CBlob* letter : chain.letters)
                textInk += chain.Count() >= 3 && picture.box.Contains(letter->box) ? letter->ink : 0;
        const CPix middle = Own(pixCreate(picture.Width() / 2, picture.Height() / 2, 1));
        Paint(middle, picture.pixels, -picture.Width() / 4, -picture.Height() / 4);
        return 5 * textInk < picture.ink && CountInk(middle) > MinInkInMiddle * picture.ink;
    }

    // Solid from one side of the scan to the other, it has the page lying on it.
    static bool IsDesk(const CBlob& blob, const CRect& page, int letterSize)
    {
        constexpr double MinSpan = 0.9;
        return (blob.scanBox.Width() > MinSpan * page.Width() || blob.scanBox.Height() > MinSpan * page.Height())
               && 2 * CountInk(Open(blob.pixels, 2 * letterSize, 2 * letterSize)) > blob.ink;
    }

    static constexpr int Cell = 8;
    CPix mask_;
};

bool IsFramed(const CBlob& picture, int letterSize)
{
    CPix pixels = picture.pixels;
    for (int side = 0; side < 4; ++side) {
        const CPix edge = Clip(pixels, { 0, 0, WidthOf(pixels), letterSize });
        pixDilateBrick(edge.get(), edge.get(), 1, 2 * letterSize);
        if (10 * CountInk(edge) < 9 * letterSize * WidthOf(edge))
            return false;
        pixels = Own(pixRotate90(pixels.get(), 1));
    }
    return true;
}

// The letters of a poster or a cover may be as large as pictures. Framed pictures side by side stand on one line too.
void DropPictures(CBlobList& letters, int letterSize)
{
    const auto isPicture = [&](const CBlob* letter) { return IsPictureSized(*letter, letterSize); };
    CBlobList unframed;
    std::ranges::copy_if(letters, std::back_inserter(unframed),
                         [&](const CBlob* letter) { return isPicture(letter) && !IsFramed(*letter, letterSize); });
    std::erase_if(letters, isPicture);
    // The shapes of a picture reach into one another.
    const auto overlap = [&](const CBlob* letter, const CBlob* next) {
        return next->box.left < letter->box.right - letterSize;
    };
    for (const CChain& chain : LinkLetters(std::move(unframed), WordGap))
        if (IsEvidentText(chain) && std::ranges::adjacent_find(chain.letters, overlap) == chain.letters.end())
            letters.insert(letters.end(), chain.letters.begin(), chain.letters.end());
}

bool IsNearEdge(const CChain& chain, const CRect& page, int distance)
{
    return std::ranges::all_of(
        chain.letters,
        [&](const CBlob* letter) {
            const CRect& box = letter->scanBox;
            return std::min({ box.left, box.top, page.right - box.right, page.bottom - box.bottom }) < distance;
        });
}

// The columns that the text is set in, and the rows that it spans. Long chains tell them best, but a lone heading says
// nothing of the calendar below it.
CRect FindTypeArea(std::span<const CChain> chains)
{
    constexpr int LongChain = 8;
    CRect area, longArea;
    int letters = 0, lettersInLong = 0;
    for (const CChain& chain : chains) {
        if (!IsEvidentText(chain))
            continue;
        area |= chain.box;
        letters += chain.Count();
        if (chain.Count() >= LongChain) {
            longArea |= chain.box;
            lettersInLong += chain.Count();
        }
    }
    return 4 * lettersInLong > letters ? longArea : area;
}

// A scan often shows a strip of the facing page: a narrow column whose words the edge of the picture cuts off.
void DropFacingPage(std::vector<CChain>& chains, const CRect& page, int letterSize)
{
    for (const bool isLeft : { true, false }) {
        // Distances from that edge.
        const auto near = [&](const CChain& chain) {
            return isLeft ? chain.letters.front()->scanBox.left : page.right - chain.letters.back()->scanBox.right;
        };
        std::vector<std::pair<int, int>> spans;
        for (const CChain& chain : chains)
            if (IsEvidentText(chain))
                spans.emplace_back(near(chain), near(chain) + chain.box.Width());
        std::ranges::sort(spans);
        int stripEnd = 0;
        auto span = spans.begin();
        for (; span != spans.end() && span->first < stripEnd + 3 * letterSize; ++span)
            stripEnd = std::max(stripEnd, span->second);
        const auto cutWords = std::count_if(
            spans.begin(), span, [](auto cut) { return cut.first <= 1; });
        const auto reachOtherEdge =
            std::count_if(span, spans.end(), [&](auto other) { return other.second >= page.right - letterSize; });
        // A picture that was cropped to its text has no margin on the other side either. The grain of a desk may reach
        // there too.
        if (cutWords >= 3 && span != spans.end() && stripEnd < page.right / 4 && 3 * reachOtherEdge <= cutWords)
            std::erase_if(chains, [&](const CChain& chain) { return near(chain) < stripEnd + letterSize; });
    }
}

bool IsBeside(const CChain& chain, const CChain& other, int distance)
{
    return Overlap(chain.box.left, chain.box.right, other.box.left, other.box.right) > -distance
           && 2 * Overlap(chain.bodyTop, chain.bodyBottom, other.bodyTop, other.bodyBottom) > other.BodyHeight();
}

// A page number or the "1." of a list may stand well outside the type area, if it looks the part.
bool IsLabel(const CChain& chain, int letterSize)
{
    return chain.BodyHeight() > 0.75 * letterSize && chain.BodyHeight() < 2 * letterSize
           && (chain.Count() == 1 || chain.Alignment() > 0.6)
           && std::ranges::any_of(
               chain.letters, [](const CBlob* letter) { return letter->Fill() < 0.62; });
}

bool ContinuesText(const CChain& chain, std::span<const CChain> chains, int letterSize)
{
    const auto isTextBeside = [&](const CChain& other) {
        return &other != &chain && IsBeside(chain, other, 3 * letterSize) && IsEvidentText(other);
    };
    return std::ranges::any_of(chains, isTextBeside);
}

// The page numbers of a table of contents: old-style ones look less like text than their neighbours.
bool StandsInColumnOfLabels(const CChain& chain, std::span<const CChain> chains, int letterSize)
{
    constexpr int MinOthers = 3;
    const auto isBelowOrAbove = [&](const CChain& other) {
        return &other != &chain && std::abs(other.box.right - chain.box.right) <= letterSize / 2
               && IsLabel(other, letterSize);
    };
    return chain.BodyHeight() > letterSize / 2 && chain.BodyHeight() < 2 * letterSize
           && std::ranges::count_if(chains, isBelowOrAbove) >= MinOthers;
}

CBlob TurnByQuarter(const CBlob& blob, bool isClockwise)
{
    const CRect& box = blob.box;
    const CRect turned = isClockwise ? CRect(-box.bottom, box.left, -box.top, box.right)
                                     : CRect(box.top, -box.right, box.bottom, -box.left);
    return { Own(pixRotate90(blob.pixels.get(), isClockwise ? 1 : -1)), turned, turned, blob.ink };
}

} // namespace

std::optional<int> MeasureLetterSize(std::span<const CBlob> blobs)
{
    const std::vector<CChain> chains = LinkLetters(SelectLetters(blobs, MinLetterHeight), WordGap);
    for (const bool needsEvidence : { true, false }) {
        // Each letter votes once per row of its height, or a halftone's many dots would win.
        std::vector<int> votes;
        for (const CChain& chain : chains) {
            if (!needsEvidence || IsEvidentText(chain)) {
                const int rows = std::min(chain.BodyHeight(), 30) - MinLetterHeight + 1;
                votes.insert(votes.end(), size_t(chain.Count()) * std::max(rows, 1), chain.BodyHeight());
            }
        }
        if (!votes.empty())
            return std::max(Median(votes), MinLetterHeight);
    }
    return std::nullopt;
}

bool IsEvidentText(const CChain& chain)
{
    // Only the fat letters of a headline fill their boxes as spots do.
    constexpr int HeadlineHeight = 40;
    const double maxFill = chain.BodyHeight() >= HeadlineHeight ? 0.85 : 0.75;
    return chain.Count() >= 3 && chain.Alignment() >= 0.6 && chain.box.Width() > 3 * chain.BodyHeight() / 2
           && Median(chain.letters, &CBlob::Fill) < maxFill && !chain.IsRowOfLumps();
}

CBlobList FindLettersOfWords(std::span<const CBlob> blobs)
{
    CBlobList letters;
    for (const CChain& chain : LinkLetters(SelectLetters(blobs, MinLetterHeight), WordGap))
        if (IsEvidentText(chain))
            letters.insert(letters.end(), chain.letters.begin(), chain.letters.end());
    return letters;
}

int64_t CountTextInk(std::span<const CBlob> blobs)
{
    int64_t ink = 0;
    for (const CBlob* letter : FindLettersOfWords(blobs))
        ink += letter->ink;
    return ink;
}

CPrintedLetters CountPrintedLetters(std::span<const CBlob> blobs)
{
    const CBlobList candidates = SelectLetters(blobs, MinLetterHeight);
    CPrintedLetters letters{ .upright = int(FindLettersOfWords(blobs).size()) };
    if (2 * letters.upright > std::ssize(candidates))
        return letters;
    for (const bool isClockwise : { true, false }) {
        std::vector<CBlob> turned;
        for (const CBlob* blob : candidates)
            turned.push_back(TurnByQuarter(*blob, isClockwise));
        letters.sideways = std::max(letters.sideways, int(FindLettersOfWords(turned).size()));
    }
    return letters;
}

std::vector<CChain> FindTextChains(std::span<const CBlob> blobs, const CRect& page, int letterSize,
                                   std::span<const CBlob> leaders)
{
    const int minHeight = std::clamp(letterSize * 3 / 5, MinLetterHeight, std::max(SmallPrintHeight, letterSize / 3));
    CBlobList letters = SelectLetters(blobs, minHeight);
    DropPictures(letters, letterSize);
    for (const CBlob& leader : leaders)
        letters.push_back(&leader);
    std::vector<CChain> chains = LinkLetters(std::move(letters), WordGap);

    const CPictureMask pictures(blobs, chains, page, letterSize);
    std::erase_if(chains, [&](const CChain& chain) {
        // Drop capitals and letters that touch the next line are given to their lines later.
        const bool isGiant = chain.BodyHeight() > 2.6 * letterSize;
        return pictures.Covers(chain) || (isGiant && chain.Alignment() < 0.6);
    });

    DropFacingPage(chains, page, letterSize);

    const CRect typeArea = FindTypeArea(chains);
    std::vector<CChain> text;
    for (const CChain& chain : chains) {
        const double inside = Overlap(chain.box.left, chain.box.right, typeArea.left, typeArea.right);
        // The edges of a scan are where its dirt is, unless it is a mere clipping.
        const bool isNearEdge = IsNearEdge(chain, page, letterSize) && page.Height() > 12 * letterSize;
        const auto isPlacedLikeText = [&] {
            return inside > 0 || IsLabel(chain, letterSize) || StandsInColumnOfLabels(chain, chains, letterSize);
        };
        const bool looksLikeText = IsEvidentText(chain) || (!isNearEdge && isPlacedLikeText());
        if (looksLikeText || ContinuesText(chain, chains, letterSize))
            text.push_back(chain);
    }
    return text;
}

} // namespace Kestrel
