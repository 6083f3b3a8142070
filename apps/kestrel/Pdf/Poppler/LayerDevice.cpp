/*
 * Notes what Poppler paints on a page as runs of text, pictures, paths, rulings and shapes,
 * gathered in contents_ until TakeContents hands them over. beginString prepares run_; drawChar
 * then adds characters to it, joins a mark or accent to the glyph before it, or notes a bare
 * shape. Fills and pictures go through CoverText, which changes runs that are already there, so
 * calls must come in the order of painting. Strings, paths and pictures take their order from one
 * counter, paintOrder_. Spans remember places in the runs, which EndField and CoverText make void
 * when they move or erase characters.
 */
#include "Pdf/Poppler/LayerDevice.h"

#include "Pdf/PdfDocument.h"
#include "Pdf/Poppler/DeviceSpace.h"

#include <GfxFont.h>
#include <GfxState.h>
#include <UTF.h>
#include <goo/gmem.h>
#include <unicode/uchar.h>

#include <cmath>

namespace Kestrel {
namespace {

// In ems. What the fonts say of this is too often wrong.
constexpr double Ascent = 0.8;
constexpr double Descent = 0.25;
constexpr double MaxShiftInColumn = 0.2;
constexpr double MaxPitchInColumn = 1.5;
// As a slope.
constexpr double MinSkew = 0.1;

// The dots of a leader stand apart, while spaced-out letters make words. A few letters may be either.
bool IsWord(std::string_view codes, size_t bytesPerCode)
{
    // Four codes; strings up to this length are never words here.
    const size_t fewBytes = 4 * bytesPerCode;
    const auto endsInRepetition = [&] {
        // The two pieces overlap by all but one code, so they are equal only if the last five
        // codes are the same. Five dots are a leader, while "Hello" is a word.
        return codes.substr(0, codes.size() - bytesPerCode).ends_with(codes.substr(codes.size() - fewBytes));
    };
    // The length must be tested first, because the subtraction in endsInRepetition would wrap
    // around for a shorter string.
    return codes.size() > fewBytes && !endsInRepetition();
}

bool HasSheerPaint(GfxState& state)
{
    // A blend mode other than the normal one mixes the paint with what lies beneath, even at full
    // opacity.
    return state.getFillOpacity() != 1 || state.getBlendMode() != gfxBlendNormal;
}

bool IsOpaque(GfxState& state)
{
    return !HasSheerPaint(state) && state.getFillColorSpace()->getMode() != csPattern;
}

// The page is rendered in gray.
uint32_t ToColor(GfxGray gray)
{
    // Repeats the gray in the three lower bytes: 0x80 becomes 0x808080.
    return colToByte(gray) * 0x010101U;
}

void DescribePaint(GfxState& state, CLayerRun& run)
{
    constexpr TextRenderMode Modes[] = { TextRenderMode::Filled, TextRenderMode::Stroked,
                                         TextRenderMode::FilledAndStroked, TextRenderMode::Invisible };
    GfxGray fill = 0;
    GfxGray stroke = 0;
    state.getFillGray(&fill);
    state.getStrokeGray(&stroke);
    // The modes 4 to 7 of PDF are the first four with clipping added, which does not matter here.
    // Mode 7, which only clips, thus becomes invisible.
    run.renderMode = Modes[state.getRender() & 3];
    // As some programs hide the text of a scan.
    if (run.renderMode == TextRenderMode::Filled && state.getFillOpacity() == 0)
        run.renderMode = TextRenderMode::Invisible;
    run.strokeColor = ToColor(stroke);
    run.strokeWidth = state.getTransformedLineWidth();
    // Drawn glyphs are mostly bitmaps, which come out in many grays.
    const bool isPlain =
        IsOpaque(state) && run.renderMode != TextRenderMode::Stroked && state.getFont()->getType() != fontType3;
    // No colour means that the letters cannot be expected in one known gray. beginString and
    // CoverText take the colour away for the same reason.
    run.fillColor = isPlain ? std::optional(ToColor(fill)) : std::nullopt;
}

uint32_t JoinGlyphs(uint32_t letter, uint32_t mark)
{
    // The 1 keeps a letter with code 0 from vanishing: with mark 5 it gives 0x10005 instead of 5,
    // which would pass for a glyph of the font.
    return ((letter + 1) << 16 ^ mark) & INT32_MAX;
}

// All codes of the glyph whose first one has that index.
void SetCodes(std::vector<CLayerCharacter>& characters, size_t first, uint32_t glyph, std::u16string_view codes)
{
    // A copy, because the original is erased below. Codes belong to one glyph as long as they have
    // the same box. If the number of codes changes, all characters behind them move, and indices
    // noted for those no longer hold.
    CLayerCharacter part = characters[first];
    const auto begin = characters.begin() + std::ptrdiff_t(first);
    const auto end = std::find_if(begin, characters.end(), [&](const auto& other) { return other.box != part.box; });
    const auto rest = characters.erase(begin, end);
    part.glyph = glyph;
    part.isLigaturePart = codes.size() > 1;
    part.isUnmapped = false;
    std::vector<CLayerCharacter> parts(codes.size(), part);
    for (size_t index = 0; index < codes.size(); ++index)
        parts[index].code = codes[index];
    characters.insert(rest, parts.begin(), parts.end());
}

} // namespace

const CLayerDevice::CKnownFont& CLayerDevice::FindFont(const GfxFont& font)
{
    std::vector<CLayerFont>& fonts = contents_.layer.fonts;
    // A font is examined once, at its first string. Entries of a map stay where they are, so font_
    // may point to one while others are added.
    const auto [entry, isNew] = fonts_.try_emplace(GetFontId(font));
    if (isNew) {
        // The index is the place that the description takes in the next line, so it must be read
        // before the push.
        entry->second = { static_cast<int>(fonts.size()), GetEmScale(font), FindHangingSigns(font) };
        fonts.push_back(DescribeFont(font));
    }
    return entry->second;
}

void CLayerDevice::BeginField()
{
    field_ = contents_.layer.runs.size();
    // Set by the first field only. If the page ends at order 500 and a second field begins at 520,
    // its text is still compared with 500.
    paintOrderOfPage_ = paintOrderOfPage_.value_or(paintOrder_);
}

void CLayerDevice::EndField()
{
    // TakeContents calls this too, so it must do nothing when no field is open. Neither is there
    // anything to move if the field added no run.
    if (field_ && *field_ < contents_.layer.runs.size()) {
        PlaceFieldText(contents_.layer.runs, *field_, *paintOrderOfPage_);
        // A damaged file may leave a span open, whose characters have moved now.
        actualText_.clear();
        spanCharacters_.clear();
    }
    field_.reset();
}

void CLayerDevice::saveState(GfxState* state)
{
    // Copied before the flag is set: the flag belongs to the entry that is saved, where
    // beginTransparencyGroup looks for it, and not to the new current one.
    const CTransparency current = transparency_.back();
    transparency_.back().hasSheerPaint = HasSheerPaint(*state);
    transparency_.push_back(current);
}

void CLayerDevice::beginString(GfxState* state, const GooString* text)
{
    const GfxFont& font = *state->getFont();
    font_ = &FindFont(font);
    const double size = state->getFontSize() * font_->emScale;
    // Both vectors are measured in device space, so they contain the matrices of text and page.
    // Their lengths give the size and the scaling, their directions the course and the skew.
    const CVector along = TextDeltaToDevice(*state, size * state->getHorizScaling(), 0);
    const CVector up = TextDeltaToDevice(*state, 0, size);

    run_ = { .font = font_->index, .paintOrder = ++paintOrder_ };
    const int course = FindCourse(along);
    // Text that is written downwards belongs to no course. The others share one entry for each
    // course, whose address stays valid as the map grows.
    text_ = font.getWMode() != 0 ? nullptr : &contents_.texts.try_emplace(course, CTurnedText{ course }).first->second;
    // Rounded to quarters, so that runs of one size compare as equal: 10.13 becomes 10.25.
    run_.fontSize = std::round(4 * std::abs(up.y)) / 4;
    // Letters that lean by more than a tenth of their height count, about six degrees.
    run_.isSkewed = std::abs(up.x) > MinSkew * std::abs(up.y);
    run_.horizontalScaling = std::round(100 * along.Length() / std::abs(up.y));
    const double spacing = TextDeltaToDevice(*state, state->getCharSpace(), 0).x;
    // CID fonts are taken to have two bytes per code. The spacing of a leader is left out here,
    // and drawChar then takes it off the boxes of the dots.
    run_.characterSpacing = IsWord(text->toStr(), font.isCIDFont() ? 2 : 1) ? spacing : 0;
    DescribePaint(*state, run_);
    // DescribePaint sees only the opacity and blend mode of the state itself, not the group or
    // soft mask around it.
    if (transparency_.back().IsSheer())
        run_.fillColor.reset();
    hasRunBegun_ = false;
}

void CLayerDevice::drawChar(GfxState* state, double x, double y, double dx, double dy, double, double, CharCode code,
                            int, const Unicode* unicode, int unicodeCount)
{
    // Set before the tests below, so even invisible text tells that the page may have some.
    contents_.mayHaveText = true;
    if (run_.renderMode == TextRenderMode::Invisible || IsDrawingMask())
        return;
    // From the origin of the glyph to the end of its advance, which works for all directions.
    const CRect place = PixelAt(ToDevice(*state, x, y)) | PixelAt(ToDevice(*state, x + dx, y + dy));
    const int size = ToPixel(TextDeltaToDevice(*state, 0, state->getFontSize()).Length());
    // Part of a page may be shown on another, which still paints all of it.
    if (Clipped(*state, place.Inflated(size / 4, size / 4)).IsEmpty())
        return;
    // Glyphs of all courses are counted here, upright ones too. What follows builds the layer,
    // which takes only course 0.
    if (text_)
        text_->AddGlyph(place, size);
    if (text_ == nullptr || text_->course != 0) {
        if (text_ == nullptr || IsNearlyLevel(text_->course))
            AddGlyphShape(place.Inflated(size, size));
        return;
    }

    // Spacing that sets words apart is no part of the letter before it.
    const double spacing = run_.characterSpacing != 0 ? 0 : state->getCharSpace() * state->getHorizScaling();
    double spacingX = 0, spacingY = 0;
    // Brings the spacing into the units of dx and dy, from which it is subtracted for the box.
    state->textTransformDelta(spacing, 0, &spacingX, &spacingY);
    const auto hanging = font_->hangingSigns.find(code);
    const bool isHanging = hanging != font_->hangingSigns.end();
    // Another piece of the same sign yields the character.
    if (isHanging && hanging->second.code == 0)
        return;
    CPoint origin = ToDevice(*state, x, y);
    // Down to the base line of the formula, as y grows downwards: a depth of 0.95 at size 40 moves
    // it by 38 pixels.
    origin.y += isHanging ? ToPixel(hanging->second.depth * run_.fontSize) : 0;
    // At size 40 the box reaches 32 pixels above the base line and 10 below it. All glyphs of a
    // run on one line thus have the same height, whatever their shape.
    const CRect box(origin.x, ToPixel(origin.y - Ascent * run_.fontSize),
                    ToDevice(*state, x + dx - spacingX, y + dy - spacingY).x,
                    ToPixel(origin.y + Descent * run_.fontSize));
    CountIfStacked(origin);

    // Poppler may know no code for a glyph; an empty text then marks the character as unmapped,
    // and its made-up code is used.
    const std::span<const Unicode> codes(unicode, unicode ? static_cast<size_t>(unicodeCount) : 0);
    const std::u16string text =
        isHanging ? std::u16string(1, hanging->second.code) : ToPlainText(RestoreSwappedBytes(codes));
    const CLayerCharacter character{ code, MakeUpCode(code), origin, box, text.size() > 1, text.empty() };
    // Marks are tried first, since they need not overlap their letter. An accent must have exactly
    // one code to have a meaning; otherwise it is passed as 0.
    if (JoinMark(character, text) || JoinAccent(character, text.size() == 1 ? text.front() : u'\0'))
        return;
    // A font may lack the widths of its glyphs, which are then set one by one.
    if (dx == 0 && dy == 0)
        AddGlyphShape({ box.left, box.top, box.left + ToPixel(run_.fontSize), box.bottom });
    else
        AddCharacter(character, text.empty() ? std::u16string(1, character.code) : text);
}

void CLayerDevice::AddGlyphShape(const CRect& bounds)
{
    contents_.shapes.push_back(bounds);
    ++contents_.letterLikeShapes;
}

void CLayerDevice::CountIfStacked(CPoint origin)
{
    // Exchanged for each glyph that gets here, also across strings, because a column often has one
    // string per letter.
    const CPoint last = std::exchange(lastOrigin_, origin);
    // At size 40 a glyph counts if it is less than 8 pixels aside of the last one and less than 60
    // below it.
    contents_.stackedGlyphs += std::abs(origin.x - last.x) < MaxShiftInColumn * run_.fontSize && origin.y > last.y
                               && origin.y - last.y < MaxPitchInColumn * run_.fontSize;
}

void CLayerDevice::AddCharacter(CLayerCharacter character, std::u16string_view codes)
{
    // A string adds no run until it has a character of its own. One that consists of a joined mark
    // leaves none.
    if (!std::exchange(hasRunBegun_, true))
        contents_.layer.runs.push_back(run_);
    // One entry per glyph, pointing to its first code, even if a ligature adds several. It must be
    // noted before the codes are added.
    if (!actualText_.empty())
        spanCharacters_.emplace_back(contents_.layer.runs.size() - 1, contents_.layer.runs.back().characters.size());
    for (const char16_t code : codes) {
        character.code = code;
        contents_.layer.runs.back().characters.push_back(character);
    }
}

// The vowels and tones of Thai, for one, make one glyph with their letter. Their lower forms have no codes but those of
// the span.
bool CLayerDevice::JoinMark(const CLayerCharacter& given, std::u16string_view codes)
{
    std::vector<CLayerRun>& runs = contents_.layer.runs;
    // A glyph without a code passes for a mark only inside a span, and only if it has no width.
    const bool isMark =
        codes.empty() ? !actualText_.empty() && given.box.Width() == 0 : std::ranges::all_of(codes, IsMark);
    if (!isMark || runs.empty() || runs.back().characters.empty())
        return false;
    std::vector<CLayerCharacter>& characters = runs.back().characters;
    const CLayerCharacter& last = characters.back();
    // The mark may be away from the right edge or the base line of its letter by half the height
    // of the box: 21 pixels if that is 42.
    const int distance = std::max(std::abs(given.origin.x - last.box.right), std::abs(given.origin.y - last.origin.y));
    if (last.isUnmapped || 2 * distance > last.box.Height())
        return false;

    std::u16string whole(codes);
    size_t first = characters.size();
    // The letter may itself have several codes, which are gathered from the last to the first.
    // They share one box.
    for (const CRect letter = last.box; first > 0 && characters[first - 1].box == letter; --first)
        whole.insert(whole.begin(), characters[first - 1].code);
    constexpr size_t MostCodes = 8;
    // Beyond eight codes the mark is dropped, but still counts as joined, so that it does not
    // become a character. A mark without a code changes only the glyph number; endActualText can
    // supply its meaning.
    if (whole.size() <= MostCodes)
        SetCodes(characters, first, JoinGlyphs(last.glyph, given.glyph), Compose(whole));
    return true;
}

// A letter and an accent that are set over each other become one glyph. Unless there is a code for it, its meaning is
// left to the recognizer.
bool CLayerDevice::JoinAccent(const CLayerCharacter& character, char16_t meaning)
{
    std::vector<CLayerRun>& runs = contents_.layer.runs;
    if (runs.empty() || runs.back().characters.empty() || runs.back().font != run_.font)
        return false;
    CLayerCharacter& last = runs.back().characters.back();
    // Negative if the two stand side by side.
    const int shared = std::min(last.box.right, character.box.right) - std::max(last.box.left, character.box.left);
    // They must share four fifths of the narrower one, 8 pixels of an accent that is 10 wide, and
    // their base lines may differ by a third of the size. The same glyph drawn twice is left
    // alone, as are ligatures and spaces.
    if (last.glyph == character.glyph || last.isLigaturePart || last.code == u' ' || character.code == u' '
        || 10 * shared < 8 * std::min(last.box.Width(), character.box.Width())
        || 3 * std::abs(last.origin.y - character.origin.y) > run_.fontSize)
        return false;

    const uint32_t glyph = JoinGlyphs(last.glyph, character.glyph);
    const CRect box = last.box | character.box;
    // Without a known letter there is nothing to compose. A made-up code then goes with the joined
    // glyph number, so that equal pairs can be found again.
    const char16_t code = last.isUnmapped ? u'\0' : ComposeAccent(last.code, meaning);
    last = { .glyph = glyph,
             .code = code != 0 ? code : MakeUpCode(glyph),
             .origin = { box.left, std::max(last.origin.y, character.origin.y) },
             .box = box,
             .isUnmapped = code == 0 };
    return true;
}

void CLayerDevice::beginActualText(GfxState*, const GooString* text)
{
    Unicode* codes = nullptr;
    const int count = TextStringToUCS4(text->toStr(), &codes);
    // Poppler allocates the codes with its own functions, so they must be released with gfree.
    const std::unique_ptr<Unicode, decltype(&gfree)> owner(codes, gfree);
    // Empty if a code is not printable, and the span is then ignored. A span that begins inside
    // another replaces it.
    actualText_ = ToPlainText({ codes, static_cast<size_t>(count) });
    spanCharacters_.clear();
}

// Where letters and glyphs correspond, the span knows better than the font that a capital stands for a small letter.
void CLayerDevice::endActualText(GfxState*)
{
    // Emptied at once, so that characters after the span are no longer noted.
    const std::u16string text = std::exchange(actualText_, {});
    // One glyph for several letters: if the span says "ffi", its character becomes three parts of
    // a ligature. The sizes still differ below, so the loop is not reached with the old places.
    if (text.size() > 1 && spanCharacters_.size() == 1) {
        const auto [run, place] = spanCharacters_.front();
        std::vector<CLayerCharacter>& characters = contents_.layer.runs[run].characters;
        SetCodes(characters, place, characters[place].glyph, text);
    }
    // With five letters on four glyphs nobody can tell which belongs to which, and the codes of
    // the font stay.
    if (text.size() != spanCharacters_.size())
        return;
    for (size_t index = 0; index < text.size(); ++index) {
        const auto [run, place] = spanCharacters_[index];
        CLayerCharacter& character = contents_.layer.runs[run].characters[place];
        // Digits and signs keep the code of the font. A part of a ligature is one of several codes
        // of its glyph and cannot take one letter for all.
        if (!character.isLigaturePart && u_isalpha(text[index])) {
            character.code = text[index];
            character.isUnmapped = false;
        }
    }
}

bool CLayerDevice::NoteRulings(GfxState& state, Painting painting)
{
    const std::vector<CRect> rulings = FindRulings(state, painting);
    contents_.rulings.insert(contents_.rulings.end(), rulings.begin(), rulings.end());
    // True means that the path is dealt with: the callers then give it no paint order and let it
    // cover no text.
    return !rulings.empty();
}

void CLayerDevice::stroke(GfxState* state)
{
    // The mask must be asked for first, because NoteRulings already stores what it finds.
    if (IsDrawingMask() || NoteRulings(*state, Painting::Stroke))
        return;
    contents_.mayHaveText = true;
    contents_.layer.paths.push_back({ MeasurePath(*state).bounds, ++paintOrder_ });
}

void CLayerDevice::fill(GfxState* state)
{
    // The stripes of a gradient would otherwise be noted one by one. The flag is set by
    // useShadedFills and lasts until the state is restored.
    if (isInGradient_ || IsDrawingMask() || NoteRulings(*state, Painting::Fill))
        return;
    const COutline outline = MeasurePath(*state);
    contents_.mayHaveText |= !outline.isRectangle;
    contents_.layer.paths.push_back({ outline.bounds, ++paintOrder_ });
    contents_.shapes.insert(contents_.shapes.end(), outline.parts.begin(), outline.parts.end());
    // Outlines without curves are kept as shapes, but do not count as letters.
    contents_.letterLikeShapes += outline.hasCurves ? static_cast<int>(outline.parts.size()) : 0;
    // Comes last, and touches only text that was painted before.
    CoverText(*state, outline.bounds, outline.isRectangle);
}

void CLayerDevice::drawImageMask(GfxState* state, Object* ref, Stream* stream, int width, int height, bool invert,
                                 bool interpolate, bool isInline)
{
    // A stencil paints only some of its pixels, so text beneath may still be seen and is not
    // erased.
    AddPicture(*state, { width, height }, false);
    // It skips the data of an inline picture.
    OutputDev::drawImageMask(state, ref, stream, width, height, invert, interpolate, isInline);
}

void CLayerDevice::drawImage(GfxState* state, Object* ref, Stream* stream, int width, int height,
                             GfxImageColorMap* colors, bool interpolate, const int* maskColors, bool isInline)
{
    // Pixels whose colour is masked out are holes, so such a picture does not hide what is under
    // it.
    AddPicture(*state, { width, height }, maskColors == nullptr);
    OutputDev::drawImage(state, ref, stream, width, height, colors, interpolate, maskColors, isInline);
}

void CLayerDevice::AddPicture(GfxState& state, CPoint pixels, bool isOpaque)
{
    constexpr int ThinnestPicture = 12;
    contents_.mayHaveText = true;
    if (IsDrawingMask())
        return;
    // A picture fills the unit square of its state. All four corners are needed, as it may be
    // turned or mirrored.
    const CRect bounds = Clipped(state, PixelAt(ToDevice(state, 0, 0)) | PixelAt(ToDevice(state, 0, 1))
                                            | PixelAt(ToDevice(state, 1, 0)) | PixelAt(ToDevice(state, 1, 1)));
    // Some programs draw their rules as pictures.
    const bool isRule = std::min(bounds.Width(), bounds.Height()) < ThinnestPicture;
    (isRule ? contents_.layer.paths : contents_.layer.pictures).push_back({ bounds, ++paintOrder_ });
    const CVector rows = DeltaToDevice(state, 1, 0);
    const CVector columns = DeltaToDevice(state, 0, 1);
    // Quarter turns pass as well. At other angles the bounds have corners that the picture leaves
    // free, so it cannot count as whole.
    const bool isUpright = std::min(std::abs(rows.x), std::abs(rows.y)) < 1;
    CoverText(state, bounds, isOpaque && isUpright);

    // In 64 bits, as 50000 by 50000 pixels would overflow an int.
    const auto countPixels = [](CPoint size) { return static_cast<int64_t>(size.x) * size.y; };
    if (countPixels(pixels) > countPixels(contents_.mainPicture.pixels)) {
        // A picture on its side has its numbers swapped, so that they run across and down the
        // page: 3000 by 2000 pixels become 2000 by 3000. Of two with equally many pixels the first
        // one stays.
        contents_.mainPicture = std::abs(rows.x) >= std::abs(rows.y)
                                    ? CMainPicture{ bounds, pixels, rows.Length(), columns.Length() }
                                    : CMainPicture{ bounds, { pixels.y, pixels.x }, columns.Length(), rows.Length() };
    }
}

void CLayerDevice::CoverText(GfxState& state, const CRect& bounds, bool isWhole)
{
    // In pixels. What is smaller either way is taken to hide no text.
    constexpr int SmallestCover = 16;
    // Opaque paint with holes changes nothing. Sheer paint goes on, whole or not, since it can
    // alter the gray of the letters but erases none.
    const bool isSheer = !IsOpaque(state) || transparency_.back().IsSheer();
    if (std::min(bounds.Width(), bounds.Height()) < SmallestCover || (!isSheer && !isWhole))
        return;
    // Characters may be erased below, after which the places noted for the open span would be
    // wrong. With its text gone, endActualText does nothing.
    actualText_.clear();
    const auto isOverOrUnder = [&](const CLayerCharacter& character) {
        return character.box.bottom <= bounds.top || bounds.bottom <= character.box.top;
    };
    const auto isHidden = [&](const CLayerCharacter& character) {
        // More than three quarters of the box must be covered, so a letter that is merely touched
        // by the edge of a picture stays.
        return 4 * (character.box & bounds).Area() > 3 * character.box.Area();
    };
    for (CLayerRun& run : contents_.layer.runs) {
        // A large sheet may have thousands of labels, each on a white ground of its own.
        if (run.characters.empty() || (isOverOrUnder(run.characters.front()) && isOverOrUnder(run.characters.back())))
            continue;
        // Only characters are erased. A run that becomes empty keeps its place, so that the index
        // in field_ stays right.
        if (!isSheer)
            std::erase_if(run.characters, isHidden);
        else if (std::ranges::any_of(run.characters, isHidden))
            run.fillColor.reset();
    }
}

} // namespace Kestrel
