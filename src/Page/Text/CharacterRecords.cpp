/*
 * Builds the character records that a host receives for a word piece. For each letter it works out
 * a rectangle on the page and another in the line image, then adds geometry, appearance, the link
 * to a user pattern and the variants. Flags come from three sources, the letter, its pattern and
 * the word, and are merged into one set. A letter whose cell lies outside the line image gets no
 * record, so the result can be shorter than the piece; a dash word can make it longer.
 */
#include "Page/Text/CharacterRecords.h"

#include "Context/Analyzer/ContextAnalyzer.h"
#include "Context/Models/Model.h"
#include "Graphemes/Cjk/CjkSets.h"
#include "Graphemes/Cjk/DrawingManners.h"
#include "Graphemes/Languages/ActiveParams.h"
#include "Images/Scaling.h"
#include "Lines/DropCapitals.h"
#include "Page/Text/CharacterAppearance.h"
#include "Page/Text/CharacterVariants.h"
#include "Page/Text/LayerWords.h"
#include "Patterns/Cache/Cache.h"

namespace Kestrel {
namespace {

constexpr Vsk::rational FullItalicSlant(1, 5);
constexpr int MinLettersToProveUpright = 4;

CCharacterFlags GetWordCharacterFlags(const CWordPiece& piece)
{
    const CContextVariant& word = piece.variant;
    const bool isItalic = piece.fragment.GetTextType().Has(TextType::Italic);
    // Upright is claimed on strong evidence alone: a dictionary word of at least four letters in
    // an identified language. A shorter word could fit by chance.
    const bool provesUpright = word.model->HasIdentifierLanguage() && word.model->Is(ModelClass::Word)
                               && word.IsDictionaryWord() && word.LetterCount() >= MinLettersToProveUpright;
    return CCharacterFlags()
        .Set(CharacterFlag::Italic, isItalic)
        .Set(CharacterFlag::SlightItalic, isItalic && piece.fragment.Line().GetSlant() < FullItalicSlant)
        .Set(CharacterFlag::SmallCaps, word.IsSmallCaps())
        .Set(CharacterFlag::LanguageAssumed, word.model->IsFixedToMainLanguage())
        .Set(CharacterFlag::Upright, provesUpright);
}

CCharacterFlags GetLetterFlags(const CWordPiece& piece, const CLetter& letter)
{
    const CRecVariant& chosen = letter.Chosen();
    const CRect& box = letter.cell->Box();
    // The text type says that the fragment has such rules, and the overlap says which letters they
    // cross. Just the horizontal extent is compared, and a rule that ends exactly where the box
    // begins does not count.
    const auto isCrossedBy = [&](TextType type, const std::vector<CErasedRule>& rules) {
        return piece.fragment.GetTextType().Has(type) && std::ranges::any_of(rules, [&](const CErasedRule& rule) {
                   return rule.left < box.right && box.left < rule.right;
               });
    };
    const CErasedRules& rules = piece.fragment.Line().ErasedRules();
    return CCharacterFlags()
        .Set(CharacterFlag::Underlined, isCrossedBy(TextType::Underline, rules.underlines))
        .Set(CharacterFlag::StruckOut, isCrossedBy(TextType::SecondUnderline, rules.strikeThroughs))
        .Set(CharacterFlag::Subscript, letter.Position() == ScriptPosition::Subscript)
        .Set(CharacterFlag::Superscript, letter.Position() == ScriptPosition::Superscript)
        .Set(CharacterFlag::DropCapital, letter.cell->Has(CellFlag::DropCapital))
        .Set(CharacterFlag::Upright, letter.cell->orientation == CharacterOrientation::Upright)
        .Set(CharacterFlag::Turned, letter.cell->orientation == CharacterOrientation::Turned)
        .Set(CharacterFlag::Hyphenation, letter.flags.Has(LetterFlag::Hyphenation))
        .Set(CharacterFlag::Cjk,
             chosen.Has(VariantFlag::Rotated) || (CurrentParams().languages.cjk && CjkGraphemes().Has(chosen.grid)));
}

// Scaling down can leave a thin mark, such as a dot, without width or height, and the tests for
// emptiness would then drop it.
CRect AtLeastOnePixel(CRect rect)
{
    return { rect.left, rect.top, std::max(rect.right, rect.left + 1), std::max(rect.bottom, rect.top + 1) };
}

// Empty for a cell that lies outside the image that its line was cut with.
CRect GetRectInLineImage(const CImageRecognizer& cell, CTopLevelLineImage& image)
{
    const CLineImageInfo& info = image.LineInfo();
    // The cell is 2^scaleShift times the page, and an upscaled line image is already twice the
    // page, so one halving fewer is needed. With a scaleShift of 2, a left edge of 80 is 20 on the
    // page but 40 in an upscaled line image.
    const int shift = cell.Line().Params().scaleShift - (image.IsUpscaled() ? 1 : 0);
    const CRect rect = AtLeastOnePixel(ScaleByShift(cell.Box(), -shift));
    return rect.Shifted(-info.origin.x, -info.origin.y) & image.GetLevelImage(MainLevel).Rect();
}

// Never empty, and never wholly outside the block.
CRect ComputeCharacterRect(const CImageRecognizer& cell, const CPageBlock& block)
{
    const CRect page(0, 0, block.image->GetWidth(), block.image->GetHeight());
    CRect rect = AtLeastOnePixel(ScaleByShift(cell.Box(), -cell.Line().Params().scaleShift));
    if (!block.area.GetRectWithin(rect).IsEmpty())
        return rect & page;
    // Grows the rectangle a pixel on each side until it meets the block, then keeps the part
    // inside. One that ends at 95, level with a block that starts at 100, meets it after six
    // rounds and becomes one pixel wide. The block's area must not be empty, or the loop has no
    // end.
    while (block.area.GetRectWithin(rect).IsEmpty())
        rect = rect.Inflated(1, 1);
    return block.area.GetRectWithin(rect);
}

void FillGeometryClasses(const CContextVariant& word, const CLetter& letter, CTextCharacter& record)
{
    const CTranslationTable& table = word.Analyzer().TranslationTable();
    // Geometry is known for pairs of grapheme and character, so without a translation that joins
    // the two the classes keep their defaults.
    if (std::ranges::none_of(table.GetTranslations(letter.grapheme), [&](const CTranslation& translation) {
            return translation.ServesCase(word.IsSmallCaps()) && translation.Holds(record.character);
        }))
        return;

    CGeometryList geometries;
    table.CollectGeometries(geometries, letter.grapheme, record.character, word.Has(ReadingFlag::OldStyleDigits),
                            word.IsSmallCaps());
    const auto classOf = [&](CGeometryDescription CGeometryRecord::*edge,
                             std::span<const CGeometryDescription> standards) {
        // Finds the first standard that all collected geometries share for this edge. If they
        // disagree, or match no standard, the class is 0, which is also the index of the first
        // standard; an empty list gives 0 too.
        const auto standard = std::ranges::find_if(standards, [&](const CGeometryDescription& description) {
            return std::ranges::all_of(geometries,
                                       [&](const CGeometryRecord* geometry) { return geometry->*edge == description; });
        });
        return static_cast<uint8_t>(standard == standards.end() ? 0 : standard - standards.begin());
    };
    record.geometryClasses = { classOf(&CGeometryRecord::top, Geometry::StandardTops),
                               classOf(&CGeometryRecord::alternativeTop, Geometry::StandardTops),
                               classOf(&CGeometryRecord::bottom, Geometry::StandardBottoms),
                               classOf(&CGeometryRecord::alternativeBottom, Geometry::StandardBottoms) };
}

void FillAppearance(const CImageRecognizer& cell, const CRect& rectInLine, CTextCharacter& record)
{
    if (cell.dropCapital) {
        // A drop capital is measured in its own image, which it fills entirely. The one threshold
        // serves for ink and paper alike, so here every pixel counts as one or the other.
        const CDropCapital& capital = Vsk::Current<CDropCapFinder>()[*cell.dropCapital];
        if (capital.grayImage) {
            const CCharacterPixels pixels{ capital.grayImage,
                                           capital.colorImage,
                                           { 0, 0, capital.grayImage.Width(), capital.grayImage.Height() },
                                           false,
                                           capital.threshold,
                                           capital.threshold,
                                           capital.threshold };
            FillGrayProfile(pixels, record);
            FillCharacterColors(pixels, record);
            return;
        }
    }
    const CTopLevelLineImage& line = *cell.Line().TopLevelImage();
    // The line's gray image is not used for a drop capital, whose rectangle in that image may be
    // empty. Without a gray image of its own it is described as bilevel.
    const bool hasGrayImage = !cell.dropCapital && line.GrayImage();
    // This also sets black on white, so it must come before FillCharacterColors, which replaces
    // those colours with measured ones. A glyph from a text layer keeps the bilevel profile even
    // where a gray image exists.
    if (!hasGrayImage || cell.layerGlyph)
        FillBilevelAppearance(cell.Image().IsEmpty() ? CStrokeThickness() : cell.GetStrokeWidth(),
                              cell.Line().Params().scaleShift, record);
    if (!hasGrayImage || HasLayerColor(cell))
        return;

    // The thin level sets the bar for ink and the bold level that for paper, which leaves the
    // pixels between them out of both mean colours.
    const CCharacterPixels pixels{ .gray = line.Levels().binarizedImage,
                                   .color = line.ColorImage(),
                                   .rect = rectInLine,
                                   .isUpscaled = line.IsUpscaled(),
                                   .threshold =
                                       line.GetMeanThreshold(rectInLine, cell.Line().Params().binarizationLevel),
                                   .inkThreshold = line.GetMeanThreshold(rectInLine, ThinLevel),
                                   .paperThreshold = line.GetMeanThreshold(rectInLine, BoldLevel),
                                   .lightest = line.Levels().range.low,
                                   .darkest = line.Levels().range.high };
    if (!cell.layerGlyph)
        FillGrayProfile(pixels, record);
    FillCharacterColors(pixels, record);
}

std::optional<CCacheAnswer> FindUserPattern(CCache& cache, const CImageRecognizer& cell, const CRecVariant& chosen)
{
    // The answers already at hand are tried first, as the search below has to shear the image and
    // match it against the whole cache.
    if (chosen.Has(VariantFlag::Cache))
        return chosen.cache;
    // A text layer may have given it in place of a pattern.
    if (cell.cacheVariant.grid == chosen.grid)
        return cell.cacheVariant.Has(VariantFlag::Cache) ? std::optional(cell.cacheVariant.cache) : std::nullopt;

    const Vsk::rational slant = cell.Line().GetSlant();
    CRecResult matches;
    // The image is sheared by the slant of its line before matching. Learning is off because this
    // is a lookup after the reading is done. Just the best match is considered, and it must be the
    // chosen variant, or the record would point to a pattern of another letter.
    cache.CollectMatches(ShearMetricImage(cell.Image(), slant.Numerator(), slant.Denominator()),
                         CurrentParams().alphabet, cell.GetTextType().Has(TextType::Italic), CacheLearning::Off,
                         matches);
    if (!matches.empty() && matches[0].Has(VariantFlag::Cache) && matches[0].IsSameVariant(chosen))
        return matches[0].cache;
    return std::nullopt;
}

// A pattern has been seen many times on the page, so its label knows the style of the letter best.
void LinkUserPattern(const CImageRecognizer& cell, const CRecVariant& chosen, CTextCharacter& record)
{
    CCache* const cache = Vsk::FindCurrent<CCache>();
    LabelStyles style;
    // Sub- and superscripts are not linked to a pattern, nor are cells without an image, which
    // have nothing to match.
    if (cache && !cell.Image().IsEmpty() && chosen.GetScriptPosition() == ScriptPosition::Normal) {
        if (const std::optional<CCacheAnswer> pattern = FindUserPattern(*cache, cell, chosen)) {
            record.userPatternId = pattern->patternId;
            record.userPatternValue = pattern->confidence;
            const CCachePatternLabels& labels = cache->GetLabels(pattern->patternId);
            // A pattern can carry labels for several graphemes, so the style is taken from the
            // label of the chosen one. If there is none, the style stays empty, but the link to
            // the pattern remains.
            if (const auto label = std::ranges::find(labels, chosen.grid, &CCachePatternLabel::grid);
                label != labels.end())
                style = label->style;
        }
    }
    // Replaces the label's style rather than adding to it, so a trained variant without styles
    // clears what the cache said.
    if (chosen.Has(VariantFlag::Trained))
        style = chosen.style;
    // Added to the flags that GetLetterFlags has already set. NotBold is passed on because
    // MarkBoldWords respects it later.
    record.flags |= CCharacterFlags()
                        .Set(CharacterFlag::Italic, style.Has(LabelStyle::Italic))
                        .Set(CharacterFlag::Bold, style.Has(LabelStyle::Bold))
                        .Set(CharacterFlag::NotBold, style.Has(LabelStyle::NotBold));
}

int GetDrawingManner(const CRecVariant& chosen)
{
    // The kind means something just when one of these flags is set; otherwise, and whenever Korean
    // is active, the manner is reported as Unknown.
    const bool isKnown = chosen.flags.HasAny(KindCarryingFlags) && !CurrentParams().languages.korean;
    return isKnown ? DrawingManners::GetVisibleManner(chosen.kind) : DrawingManners::Unknown;
}

std::optional<CTextCharacter> GetCharacter(const CWordPiece& piece, int index)
{
    const CLetter& letter = piece.variant.letters[index];
    const CImageRecognizer& cell = *letter.cell;
    const CRect rectInLine = GetRectInLineImage(cell, *cell.Line().TopLevelImage());
    // A drop capital is kept even when it lies outside the line image, since FillAppearance does
    // not need that rectangle for it.
    if (rectInLine.IsEmpty() && !cell.dropCapital)
        return std::nullopt;

    CTextCharacter record{ .character = letter.Character(),
                           .rect = ComputeCharacterRect(cell, piece.block),
                           .flags = GetLetterFlags(piece, letter),
                           .quality = letter.Quality(),
                           .language = letter.language,
                           .grapheme = letter.grapheme,
                           .drawingManner = GetDrawingManner(letter.Chosen()),
                           .orientation = cell.orientation };
    // The steps below read or extend the record, so it must hold its character and flags first:
    // FillGeometryClasses looks up the character, and LinkUserPattern adds to the flags.
    FillGeometryClasses(piece.variant, letter, record);
    FillAppearance(cell, rectInLine, record);
    LinkUserPattern(cell, letter.Chosen(), record);
    FillCharacterVariants(piece, index, record);
    return record;
}

} // namespace

std::vector<CTextCharacter> GetWordCharacters(const CWordPiece& piece, CWordJoints joints)
{
    const CCharacterFlags wordFlags = GetWordCharacterFlags(piece);
    const std::vector<bool> isSuspicious = FindSuspiciousLetters(piece, joints);
    // In a dash word one letter stands for a whole run, so its record is repeated. With a
    // repeatCount of 12, one dash gives twelve equal records, all with the same rectangle.
    const int repeatCount = piece.item.flags.Has(WordFlag::DashWord) ? piece.fragment.Piece().repeatCount : 1;

    std::vector<CTextCharacter> characters;
    characters.reserve(piece.Letters().size());
    for (int index = piece.first; index < piece.end; ++index) {
        if (std::optional<CTextCharacter> record = GetCharacter(piece, index)) {
            // The marks are indexed by position in the piece, not by the number of records so far,
            // because a letter may have been skipped or repeated.
            record->flags.Set(wordFlags).Set(CharacterFlag::Suspicious, isSuspicious[index - piece.first]);
            // Comes after GetCharacter, so that what the text layer knows is applied to a record
            // that has already been measured, and before the copies are made, so that they all
            // carry it.
            if (const CImageRecognizer& cell = *piece.variant.letters[index].cell; cell.layerGlyph)
                DescribeLayerGlyph(cell, *record);
            characters.insert(characters.end(), repeatCount, *record);
        }
    }
    return characters;
}

} // namespace Kestrel
