/*
 * Makes a recognizable line from a cut-out image and the layout's decision on its scale. BuildLine
 * scales the main level image, fills the parameters with geometry, resolution, flags and text
 * type, and then has the image prepared and the line created. Two shifts are in play: the layout's
 * shift relates to the page, while the image shift allows for an image that is already enlarged.
 */
#include "Page/LineBuilder.h"

#include "Graphemes/Languages/ActiveParams.h"
#include "Images/Scaling.h"
#include "Lines/Filter/LineImageFilter.h"
#include "Lines/Filter/PrepareLineImage.h"
#include "Lines/LineFactory.h"

namespace Kestrel {
namespace {

// A direction set in the parameters decides alone; the flag of the block matters only when the
// parameters defer to it.
bool IsVerticalCjkLine(const CRecognizerParams& params, const CPageBlock& block)
{
    return params.cjkDirection == CjkDirection::Vertical
           || (params.cjkDirection == CjkDirection::FromBlock && block.flags.Has(BlockFlag::Vertical));
}

LineFlags GetLineFlags(const CTopLevelLineImage& image, const CPageBlock& block, int lineInBlock)
{
    const CActiveParams& active = CurrentParams();
    // The special typefaces are looked for only when the text style is left at normal.
    const bool isNormal = active.params.textStyle == TextStyle::Normal;
    // The line index counts from 0 within its block, so a block with one line gets both the first
    // and the last flag.
    return LineFlags(LineFlag::WholeLine)
        .Set(LineFlag::SinglePiece, active.Has(ParamsFlag::SpacesInWords))
        .Set(LineFlag::MayBeMatrix, isNormal && active.Has(ParamsFlag::DetectMatrix))
        .Set(LineFlag::MayBeOcrA, isNormal && active.Has(ParamsFlag::DetectOcrA))
        .Set(LineFlag::MayBeGothic, isNormal && active.Has(ParamsFlag::DetectGothic))
        .Set(LineFlag::HasSolidBlock, image.LevelFilter().HasSolidBlock())
        .Set(LineFlag::FirstInBlock, lineInBlock == 0)
        .Set(LineFlag::LastInBlock, lineInBlock == std::ssize(block.lines) - 1)
        .Set(LineFlag::InvertedImage, block.image->GetCapabilities().Has(ImageCapability::Inverted))
        .Set(LineFlag::VerticalCjk, active.languages.cjk && IsVerticalCjkLine(active.params, block));
}

void SetGeometry(const CTopLevelLineImage& image, int imageShift, CLineParams& params)
{
    const CLineImageInfo& info = image.LineInfo();
    const auto scaled = [&](int value) { return ScaleByShift(value, imageShift); };
    params.left = scaled(info.origin.x);
    params.top = scaled(info.origin.y);
    // Scaling down can bring a small distance to 0, so the base line and the x-height are kept at
    // 1 or more.
    params.baseLine = std::max(scaled(info.baseLine), 1);
    params.xHeight = std::max(scaled(info.XHeight()), 1);
    // The body's rows come from the level filter's description of the line, not from the one used
    // above.
    params.bodyTop = scaled(image.LevelFilter().LineInfo().top);
    params.bodyBottom = scaled(image.LevelFilter().LineInfo().bottom);
}

} // namespace

Vsk::CPtr<CLine> BuildLine(const Vsk::CPtr<CTopLevelLineImage>& image, const CBlockLayoutOptimizer& layout,
                           int lineIndex, int previousLineNumber)
{
    const CLineLayoutRecord& record = layout.Line(lineIndex);
    const CPageBlock& block = layout.Block(record.block);
    // An upscaled image already has twice the page's scale, so one doubling is saved: a shift of 1
    // leaves it as it is, and a shift of 0 halves it.
    const int imageShift = record.shift - (image->IsUpscaled() ? 1 : 0);
    CRLEImage scaledImage = image->GetLevelImage(MainLevel).ScaleByPowerOfTwo(imageShift);
    // A line may vanish when it is scaled down. One blank pixel takes its place, so that the steps
    // below still have an image to work on.
    if (scaledImage.IsNull())
        scaledImage = CRLEImage::Blank(1, 1);

    CLineParams params{ .lineNumber = lineIndex + 1, .previousLineNumber = previousLineNumber, .block = record.block };
    SetGeometry(*image, imageShift, params);
    params.scaleShift = record.shift;
    // One of the two terms is always 1: a shift of 2 gives 4/1 and a shift of -1 gives 1/2. The
    // fraction keeps reductions exact.
    params.scale = Vsk::rational(1 << std::max(record.shift, 0), 1 << std::max(-record.shift, 0));
    // This resolution follows the scaled image, whereas the scan resolution below stays that of
    // the source.
    params.resolution = block.image->GetResolution() * params.scale;
    params.scanResolution = block.image->GetScanResolution();
    params.flags = GetLineFlags(*image, block, lineIndex - layout.FirstLine(record.block));
    if (const std::optional<int> pitch = image->LineInfo().letterPitch)
        params.pitchHint = ScaleByShift(*pitch, record.shift);
    params.textType = CurrentParams().blockTextType;
    params.textType.Set(TextType::StackedMarks, CurrentParams().languages.HasStackedMarks());

    // Preparation receives the parameters as well as the image, so it has to follow all the
    // assignments above and precede the creation of the line.
    PrepareLineImage(params, scaledImage);
    return CreateLine(params, scaledImage, image);
}

} // namespace Kestrel
