#include "Layout/Picture/Print.h"

#include "Layout/Ideographs/WritingDirection.h"
#include "Layout/Ink/TextChains.h"
#include "Layout/Median.h"
#include "Layout/Picture/PictureSteps.h"
#include "Layout/Picture/Pictures.h"

#include <algorithm>
#include <cmath>

namespace Kestrel {

namespace {

// They stand on the base line and are all of one height, which parts of Arabic words are not.
std::vector<CBlob> FindAlefs(std::span<const CBlob> blobs)
{
    std::vector<CBlob> alefs;
    std::ranges::copy_if(blobs, std::back_inserter(alefs), [](const CBlob& blob) {
        return blob.Height() > MinLetterHeight && blob.Height() > 3 * blob.Width() && blob.Height() < 15 * blob.Width();
    });
    return alefs;
}

// Measures the slope and the size of the letters, by what tells them best in their script.
void Measure(CPrint& print, Lettering lettering)
{
    constexpr size_t MinAlefs = 30; // fewer tell the slope less well than all letters
    const std::vector<CBlob> alefs = lettering == Lettering::Joined ? FindAlefs(print.blobs) : std::vector<CBlob>();
    const bool hasAlefs = alefs.size() >= MinAlefs;
    print.slope = MeasureSlope(hasAlefs ? alefs : print.blobs);
    // The words of a short table may seem to slope when it is level.
    if (lettering == Lettering::Joined && !hasAlefs)
        print.slope = std::min(print.slope, MeasureSlope(alefs),
                               [](double one, double other) { return std::abs(one) < std::abs(other); });
    LevelBlobs(print.blobs, print.slope);
    if (lettering != Lettering::Ideographic)
        print.letterSize = hasAlefs ? Median(alefs, &CBlob::Height) : MeasureLetterSize(print.blobs);
    else if (const std::optional<int> size = MeasureIdeographSize(print.blobs))
        print.letterSize = *size * 3 / 5; // that of the small letters which go with them
}

void TakeAwayRulesAndPictures(CPrint& print, Lettering lettering)
{
    const int letterSize = *print.letterSize;
    const bool isIdeographic = lettering == Lettering::Ideographic;
    std::vector<CBlob> brokenRules =
        isIdeographic ? std::vector<CBlob>() : TakeOutBrokenRules(print.blobs, print.area, letterSize);
    LevelBlobs(brokenRules, print.slope);
    print.rules = FindRules(print.blobs, brokenRules, print.slope, letterSize);
    DissolveRulings(print.blobs, letterSize, lettering);
    if (isIdeographic)
        RemovePictures(print.blobs, print.area, letterSize);
    LevelBlobs(print.blobs, print.slope);
    if (isIdeographic)
        return;
    FreeTextFromPictures(print.blobs, print.slope, letterSize);
    RemovePiecesOfRules(print.blobs, print.rules, letterSize);
}

} // namespace

CPrint FindPrint(CBilevelPicture picture, Lettering lettering)
{
    const bool isIdeographic = lettering == Lettering::Ideographic;
    CPrint print{ .area{ 0, 0, WidthOf(picture.pix), HeightOf(picture.pix) }, .blobs = std::move(picture.blobs) };
    if (std::optional<std::vector<CBlob>> joined = isIdeographic ? std::nullopt : JoinDots(picture.pix, print.blobs))
        print.blobs = std::move(*joined);
    RemoveScreens(print.blobs, print.area);
    // The pieces of ideographs lie as close together as the grains of a picture.
    if (!isIdeographic)
        RemoveTextures(print.blobs, print.area);
    Measure(print, lettering);
    if (print.letterSize && ShowsOnlyNoise(print.blobs, print.area, *print.letterSize))
        print.letterSize.reset();
    if (print.letterSize)
        TakeAwayRulesAndPictures(print, lettering);
    // What passed for letters may all have been rules.
    if (print.blobs.empty())
        print.letterSize.reset();
    return print;
}

} // namespace Kestrel
