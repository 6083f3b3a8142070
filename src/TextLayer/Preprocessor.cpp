#include "TextLayer/Preprocessor.h"

#include "Platform/Languages/Unicode.h"
#include "TextLayer/CoordsConverter.h"

namespace Kestrel {

namespace {

constexpr std::pair<char16_t, char16_t> PlainCodes[] = {
    { u'\u00A0', u' ' },
    { u'\u00AD', u'-' },
    { u'●', u'•' },
    { u'−', u'-' },
};

constexpr uint32_t ColorMask = 0xFFFFFF;

// A number that is none, or out of all proportion, is unknown.
double Checked(double value, double least)
{
    return value >= least && value <= MaxPageCoordinate ? value : 0;
}

CXCharRun DescribeRun(const CTextLayer& layer, int index, CFontTable& fonts)
{
    constexpr double LeastSize = 0.01;
    const CLayerRun& run = layer.runs[index];
    Vsk::Check(run.font >= 0 && run.font < std::ssize(layer.fonts), ERR_KS_BAD_PAGE, "a run of text has no font");
    const CLayerFont& font = layer.fonts[run.font];
    return { .index = index,
             .fontId = font.id,
             .font = &fonts.try_emplace(font.id, font).first->second,
             .isImageOnly = font.isImageOnly,
             .paintOrder = run.paintOrder,
             .renderMode = run.renderMode,
             .isSkewed = run.isSkewed,
             .fontSize = Checked(run.fontSize, LeastSize),
             .glyphHeight = Checked(run.glyphHeight, LeastSize),
             .horizontalScaling = Checked(run.horizontalScaling, LeastSize),
             .characterSpacing = Checked(run.characterSpacing, -MaxPageCoordinate),
             .wordSpacing = Checked(run.wordSpacing, -MaxPageCoordinate),
             .strokeColor = run.strokeColor };
}

void Embolden(GlyphStyles& style)
{
    style.Set({ GlyphStyle::Bold, GlyphStyle::Emboldened }).Clear(GlyphStyle::NormalWeight);
}

GlyphStyles ReadRunStyleFlags(const CLayerRun& run, GlyphStyles style)
{
    if (run.isSkewed)
        style.Set({ GlyphStyle::Italic, GlyphStyle::Skewed });
    if (run.renderMode == TextRenderMode::FilledAndStroked && run.strokeWidth > 0)
        Embolden(style);
    return style.Set(GlyphStyle::NoFill, !run.fillColor);
}

bool IsUsable(const CXChar& character)
{
    const CRect& box = character.box;
    return character.code != 0 && !box.IsEmpty()
           && (character.code != Unicode::UnknownSymbol || std::min(box.Width(), box.Height()) > 1);
}

// Takes the letter spacing out of a box, and replaces a height that cannot be true.
void RepairBox(CXChar& character)
{
    CRect& box = character.box;
    const int spacing = character.run->SpacingOf(character.code);
    if (spacing > 0 && spacing < box.Width() && box.Height() < 5 * spacing)
        box.right -= spacing;
    const bool isTooTall = box.Height() > std::max(RoundLength(2 * character.run->fontSize), 4 * box.Width());
    if (box.Height() <= 1 || isTooTall) {
        box.top = character.origin.y - 2 * box.Width();
        box.bottom = character.origin.y + box.Width();
    }
}

// In the frame in which the run is upright.
void AppendCharacters(const CLayerRun& source, const CXCharRun& run, const CCoordsConverter& toUpright,
                      std::vector<CXChar>& characters)
{
    const GlyphStyles runStyle = ReadRunStyleFlags(source, run.font->attributes);
    for (int index = 0; index < std::ssize(source.characters); ++index) {
        const CLayerCharacter& given = source.characters[index];
        const CRect box = ClampToPage(given.box);
        CXChar character{ .run = &run,
                          .indexInRun = index,
                          .code = given.code,
                          .glyph = given.glyph,
                          .layerBox = box,
                          .box = toUpright.ConvertRect(box),
                          .origin = toUpright.ConvertPoint(ClampToPage(given.origin)),
                          .style = runStyle };
        if (!IsUsable(character))
            continue;
        RepairBox(character);
        for (const auto& [special, plain] : PlainCodes)
            character.code = character.code == special ? plain : character.code;
        if (source.fillColor)
            character.fillColor = *source.fillColor & ColorMask;
        character.style.Set(GlyphStyle::Unmapped, given.isUnmapped || given.code == Unicode::UnknownSymbol)
            .Set(GlyphStyle::LigaturePart, given.isLigaturePart);
        run.font->hasControlCharacters |= character.code < u' ' && character.code != u'\n' && character.code != u'\r';
        characters.push_back(character);
    }
}

bool AreDuplicateChars(const CXChar& a, const CXChar& b)
{
    const CRect common = a.box & b.box;
    const auto isMostlyCommon = [&](const CRect& box) {
        return 3 * box.Width() <= 5 * common.Width() && 3 * box.Height() <= 5 * common.Height();
    };
    return a.run != b.run && isMostlyCommon(a.box) && isMostlyCommon(b.box);
}

bool ArePrintedAlike(const CXChar& a, const CXChar& b)
{
    const auto look = [](const CXChar& c) {
        return std::tuple(c.run->fontId, c.run->fontSize, c.run->renderMode, c.fillColor, c.run->strokeColor);
    };
    return look(a) == look(b);
}

// Of a character that is printed twice, as for a shadow or for want of a bold font, the upper one stays.
void RemoveDuplicates(std::vector<CXChar>& characters)
{
    std::ranges::stable_sort(
        characters, {},
        [](const CXChar& c) { return std::tuple(c.code, c.box.top, c.box.left, -int64_t{ c.run->paintOrder }); });
    const auto isRemoved = [](const CXChar& character) { return character.run == nullptr; };
    for (auto first = characters.begin(); first != characters.end(); ++first) {
        for (auto second = first + 1; second != characters.end() && !isRemoved(*first); ++second) {
            if (second->code != first->code || first->box.bottom < second->box.top)
                break;
            if (isRemoved(*second) || !AreDuplicateChars(*first, *second))
                continue;
            const bool isSecondOnTop = second->run->paintOrder > first->run->paintOrder;
            if (ArePrintedAlike(*first, *second))
                Embolden((isSecondOnTop ? second : first)->style);
            (isSecondOnTop ? first : second)->run = nullptr;
        }
    }
    std::erase_if(characters, isRemoved);
}

template <class Object>
CObjectsMapBody SortAndMap(const CRect& frame, std::vector<Object>& objects, CRect Object::*rect)
{
    std::ranges::stable_sort(objects, {},
                             [&](const Object& object) { return std::pair((object.*rect).top, (object.*rect).left); });
    std::vector<CRect> rects;
    for (const Object& object : objects)
        rects.push_back(object.*rect);
    return { frame, std::move(rects) };
}

} // namespace

CXTextPreprocessor::CXTextPreprocessor(const CRect& page, const CTextLayer& layer, CFontTable& fonts)
{
    const int side = std::clamp(std::max(page.right, page.bottom), 1, MaxPageCoordinate);
    frame_ = { 0, 0, side, side };
    for (const TextDirection direction :
         { TextDirection::Right, TextDirection::Down, TextDirection::Left, TextDirection::Up })
        CollectCharacters(layer, direction, fonts);
    characterMap_ = SortAndMap(frame_, characters_, &CXChar::layerBox);
    BuildPictureMap(layer);
}

void CXTextPreprocessor::CollectCharacters(const CTextLayer& layer, TextDirection direction, CFontTable& fonts)
{
    const CCoordsConverter toUpright{ direction, frame_.right, frame_.bottom };
    std::vector<CXChar> characters;
    for (int index = 0; index < std::ssize(layer.runs); ++index) {
        const CLayerRun& run = layer.runs[index];
        if (run.direction == direction && run.renderMode != TextRenderMode::Invisible && !run.characters.empty())
            AppendCharacters(run, runs_.emplace_back(DescribeRun(layer, index, fonts)), toUpright, characters);
    }
    RemoveDuplicates(characters);

    const CCoordsConverter toPage = toUpright.Inverse();
    for (CXChar& character : characters) {
        character.box = toPage.ConvertRect(character.box);
        character.origin = toPage.ConvertPoint(character.origin);
        characters_.push_back(character);
    }
}

void CXTextPreprocessor::BuildPictureMap(const CTextLayer& layer)
{
    for (const std::vector<CLayerDrawing>* drawings : { &layer.pictures, &layer.paths })
        for (const CLayerDrawing& drawing : *drawings)
            if (drawing.bounds != CRect())
                images_.push_back({ ClampToPage(drawing.bounds), drawing.paintOrder, drawings == &layer.pictures });
    pictureMap_ = SortAndMap(frame_, images_, &CXImage::rect);
}

std::vector<const CXChar*> CXTextPreprocessor::FindCharacters(const CRect& rect) const
{
    std::vector<const CXChar*> found;
    for (const int index : characterMap_.FindObjects(rect))
        found.push_back(&characters_[index]);
    return found;
}

CCovering CXTextPreprocessor::FindCoveringPictures(const CRect& rect) const
{
    const auto thickness = [](const CRect& box) { return std::min(box.Width(), box.Height()); };
    CCovering covering;
    for (const int index : pictureMap_.FindObjects(rect)) {
        const auto& [box, paintOrder, isPicture] = images_[index];
        const CPoint centre{ (box.left + box.right) / 2, (box.top + box.bottom) / 2 };
        if (!isPicture)
            covering.hasThinPath |= thickness(box) < thickness(rect) && rect.Contains(centre);
        else if (box.Intersects(rect))
            covering.lastPictureOrder = std::max(covering.lastPictureOrder.value_or(paintOrder), paintOrder);
    }
    return covering;
}

} // namespace Kestrel
