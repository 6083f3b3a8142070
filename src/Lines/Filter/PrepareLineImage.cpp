/*
 * Edits the image and the parameters of a line together, in a fixed order: furigana go first, then
 * porous print is flooded, and last the bars of a CMC-7 line are joined.
 */
#include "Lines/Filter/PrepareLineImage.h"

#include "Graphemes/Languages/ActiveParams.h"
#include "Lines/Filter/FuriganaDetector.h"
#include "Lines/Texture/Flooding.h"

namespace Kestrel {

namespace {

bool FloodIfPorous(CLineParams& params, CRLEImage& image, bool isDotMatrix)
{
    if (ClassifyPorosity(image, params.xHeight, params.scale, isDotMatrix) != Porosity::Porous)
        return false;
    const CFloodedImage flooded = Flood(image, params.scale);
    image = flooded.image;
    // The flooded image places the text lower by this amount, so the base line has to move with
    // it.
    params.baseLine += flooded.amount;
    params.flags.Clear(LineFlag::MayBeMatrix).Set(LineFlag::Flooded);
    params.textType.Set(TextType::Printer);
    return true;
}

} // namespace

void PrepareLineImage(CLineParams& params, CRLEImage& image)
{
    if (params.textType.Has(TextType::Cjk) && CurrentParams().languages.japanese)
        if (CFuriganaDetector furigana(params, image); furigana.Detect())
            image = furigana.BuildResult();
    // Success ends the preparation. Otherwise a printer line is tested again as dot matrix, and is
    // marked as possible matrix if that fails too.
    if (params.flags.Has(LineFlag::MayBeMatrix) && FloodIfPorous(params, image, false))
        return;
    if (params.textType.Has(TextType::Printer) && !FloodIfPorous(params, image, true))
        params.flags.Set(LineFlag::MayBeMatrix);
    // A CMC-7 character is seven separate bars.
    if (const int barGap = params.xHeight / 15; params.textType.Has(TextType::Cmc7) && barGap > 0)
        image.DilateRight(2 * barGap);
}

} // namespace Kestrel
