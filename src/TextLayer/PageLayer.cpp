#include "TextLayer/PageLayer.h"

#include "Context/Analyzer/ContextAnalyzer.h"
#include "Graphemes/Languages/ActiveParams.h"
#include "Lines/TopLevelLineImage.h"
#include "TextLayer/CoordsConverter.h"
#include "TextLayer/TextStrip.h"

namespace Kestrel {

namespace {

const Vsk::CCacheSetup<bool> UseXLines("Kestrel", "UseXLines", true);

CRect GetPageRect(std::span<const CPageBlock> blocks)
{
    CRect page;
    for (const CPageBlock& block : blocks)
        page |= CImageMapping(block).ToPage({ 0, 0, block.image->GetWidth(), block.image->GetHeight() });
    return page;
}

} // namespace

CPageLayer::CPageLayer(const CTextLayer& layer, std::span<const CPageBlock> blocks, CXClassifier& classifier)
    : classifier_(classifier), preprocessor_(GetPageRect(blocks), layer, classifier.SelectDocument(layer.documentKey))
{
}

bool CPageLayer::StartBlock(const CPageBlock& block)
{
    block_ = &block;
    // Their marks are glyphs of their own, which lie over the letters.
    const CLanguageSwitches& languages = CurrentParams().languages;
    return !languages.thai && !languages.vietnamese;
}

Vsk::CPtr<ILineLayer> CPageLayer::SelectGlyphs(const CLineImageInfo& line)
{
    const CRect extent(line.extentLeft, 0, line.extentRight, line.bottom);
    CXLineGlyphs found = BuildLineGlyphs(preprocessor_, *block_, extent.Shifted(line.origin.x, line.origin.y),
                                         Vsk::Current<CContextAnalyzer>().Alphabets().allCharacters);
    if (found.glyphs.empty())
        return nullptr;
    return Vsk::MakeObject<CXTextStrip>(std::move(found), classifier_);
}

std::optional<CXLine> CPageLayer::CreateTextLayerLine(const CTopLevelLineImage& image) const
{
    const CContextAnalyzer& analyzer = Vsk::Current<CContextAnalyzer>();
    // The glyphs stand in the order in which they are seen, which only recognition turns into that of such a text.
    if (!UseXLines.Get() || image.Layer() == nullptr || analyzer.HasActiveLanguageWithDirection(true))
        return std::nullopt;
    const CXLineGlyphs& line = CXTextStrip::Of(*image.Layer()).Line();
    if (!classifier_.IsLayerReliable(line))
        return std::nullopt;
    std::vector<CXGlyph> glyphs = line.glyphs;
    if (!classifier_.ApplyToGlyphs(glyphs))
        return std::nullopt;
    return CXLine::Build(std::move(glyphs), image.LineInfo(), classifier_.RunningXHeight(), analyzer);
}

} // namespace Kestrel
