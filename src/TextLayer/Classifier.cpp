/*
 * Stores what glyphs were read as, by document, then by language set, then by glyph key, and
 * decides when that knowledge can replace recognition. SelectDocument and SelectLanguages set
 * document_ and patterns_, on which the lookups, Learn and the line checks rely. CleanUp resets
 * both pointers, so a document has to be selected again before these are used. IsLayerReliable
 * judges a whole line, and ApplyToGlyphs then writes the learned text and look into glyphs.
 */
#include "TextLayer/Classifier.h"

#include "Graphemes/Results/CellQuality.h"

#include <climits>

namespace Kestrel {

namespace {

const Vsk::CCacheSetup<int> CleanUpPatternsAfter("Kestrel", "CleanUpPatternsAfter", 5);

enum class GlyphVerdict { Confirmed, Plausible, Doubtful };

// Confirmed needs a confident first variant with a look that fits this glyph. Plausible rests on
// the code alone, which must be a printable one up to 0xFF and equal to the glyph number. An
// unknown glyph with the code of a digit is doubtful even in a trusted font, since no context
// would show a wrong digit.
GlyphVerdict JudgeGlyph(const CXGlyph& glyph, const CXPattern* pattern)
{
    const auto plausibleIf = [&](bool condition) {
        const bool isPlainCode = glyph.code > u' ' && glyph.code <= 0xFF && glyph.code == glyph.glyph;
        return condition && isPlainCode ? GlyphVerdict::Plausible : GlyphVerdict::Doubtful;
    };
    if (pattern == nullptr)
        return plausibleIf(glyph.Font().IsTrusted() && (glyph.code < u'0' || glyph.code > u'9'));
    const CXPatternVariant& first = pattern->Variants().front();
    if (!first.HasText() || !first.FindLook(glyph))
        return plausibleIf(first.HasText());
    return first.confidence >= CellQuality::Sure && !first.isSmallCaps ? GlyphVerdict::Confirmed
                                                                       : GlyphVerdict::Doubtful;
}

// A small capital gives way to a reading as the plain letter of the same shape.
const CXPatternVariant& PreferPlainCase(const CXPatternVariant& chosen, const std::vector<CXPatternVariant>& variants)
{
    const auto isPlainForm = [&](const CXPatternVariant& variant) {
        return std::ranges::any_of(
            GetGlobalTranslationTable().GetTranslations(chosen.grapheme),
            [&](const CTranslation& form) { return form.ServesCase(false) && form.Holds(variant.text.front()); });
    };
    if (!chosen.isSmallCaps || isPlainForm(chosen))
        return chosen;
    const auto plain = std::ranges::find_if(variants, isPlainForm);
    return plain != variants.end() ? *plain : chosen;
}

// The most confident one, unless another was seen more often: far more often it wins, and otherwise neither does.
const CXPatternVariant* ChooseVariant(const std::vector<CXPatternVariant>& variants)
{
    // The first variant is the most confident. If it was seen 3 times and another 7 times, the
    // other wins, as 7 > 6; with 6 there is no decision. On equal counts max_element returns the
    // earliest, so the first variant stays.
    const CXPatternVariant& commonest = *std::ranges::max_element(variants, {}, &CXPatternVariant::count);
    if (&commonest != &variants.front() && commonest.count <= 2 * variants.front().count)
        return nullptr;
    return &PreferPlainCase(commonest, variants);
}

} // namespace

void CXClassifier::BeginPage()
{
    VSK_ASSERT(pageCounter_ < INT_MAX);
    ++pageCounter_;
}

void CXClassifier::CleanUp()
{
    // The erasures below may destroy what these point to.
    document_ = nullptr;
    patterns_ = nullptr;
    const auto isForgotten = [this](const auto& entry) {
        // With the default of 5, on page 10 a pattern last used on page 4 is forgotten and one of
        // page 5 is kept.
        return pageCounter_ - entry.second.LastUsedPage() > CleanUpPatternsAfter.Get();
    };
    for (auto& [key, document] : documents_) {
        for (auto& [languages, patterns] : document.patterns)
            std::erase_if(patterns, isForgotten);
        std::erase_if(document.patterns, [](const auto& entry) { return entry.second.empty(); });
    }
    // The font table goes with its document, so its statistics start afresh if the document comes
    // back.
    std::erase_if(documents_, [](const auto& entry) { return entry.second.patterns.empty(); });
}

CFontTable& CXClassifier::SelectDocument(const std::string& key)
{
    // Creates the document on first use. The nodes of a std::map do not move, so the pointer
    // survives the adding of others.
    document_ = &documents_[key];
    canLearn_ = !key.empty();
    // Makes patterns_ valid at once, for callers that ask before they have chosen languages.
    SelectLanguages({});
    return document_->fonts;
}

void CXClassifier::SelectLanguages(const CLanguageIdSet& languages)
{
    if (document_ != nullptr)
        patterns_ = &document_->patterns[languages];
}

PDFFontExtendedData* CXClassifier::FindFont(uint32_t id) const
{
    const auto font = document_->fonts.find(id);
    return font != document_->fonts.end() ? &font->second : nullptr;
}

const CXPattern* CXClassifier::FindPattern(uint64_t key) const
{
    const auto pattern = patterns_->find(key);
    return pattern != patterns_->end() ? &pattern->second : nullptr;
}

const CXPattern& CXClassifier::Learn(const CXGlyph& glyph, CXObservation observation)
{
    VSK_ASSERT(canLearn_ && glyph.HasValidKey() && !observation.reading.text.empty());
    CXPattern& pattern = (*patterns_)[glyph.Key()];
    pattern.Learn(std::move(observation), pageCounter_);
    return pattern;
}

bool CXClassifier::IsLayerReliable(const CXLineGlyphs& line) const
{
    constexpr int MaxContrast = 100;
    if (!HasPatterns() || line.hasOtherInk)
        return false;
    size_t unconfirmed = 0;
    int darkest = 0;
    int lightest = 255;
    for (const CXGlyph& glyph : line.glyphs) {
        if (!glyph.HasValidKey())
            return false;
        if (IsBlank(glyph))
            continue;
        const GlyphVerdict verdict = JudgeGlyph(glyph, FindPattern(glyph.Key()));
        // A letter that has the code of a space would be lost.
        if (verdict == GlyphVerdict::Doubtful || glyph.IsSpace())
            return false;
        unconfirmed += verdict == GlyphVerdict::Plausible;
        darkest = std::max(darkest, glyph.Darkness());
        lightest = std::min(lightest, glyph.Darkness());
    }
    // The division rounds down: a line of 9 glyphs may have one unconfirmed, a line of 4 none.
    // Blanks count towards the size. In a line of blanks only, the difference is -255 and passes.
    return unconfirmed <= line.glyphs.size() / 5 && darkest - lightest <= MaxContrast;
}

bool CXClassifier::ApplyToGlyphs(std::vector<CXGlyph>& glyphs) const
{
    for (CXGlyph& glyph : glyphs) {
        const CXPattern* const pattern = FindPattern(glyph.Key());
        // A glyph never learned keeps the text of the layer.
        if (pattern == nullptr)
            continue;
        const CXPatternVariant* const variant = ChooseVariant(pattern->Variants());
        // Glyphs before this one have already been changed, so after false the list is a mixture.
        if (variant == nullptr || !variant->HasText())
            return false;
        glyph.text = variant->text;
        if (const CXRecVarParams* const look = variant->FindLook(glyph)) {
            glyph.inkBox = look->rect.Shifted(glyph.origin.x, glyph.origin.y);
            // Cut off, not rounded: 1.27 becomes 12.
            glyph.strokeWidthInTenths = static_cast<int>(10 * look->strokeThickness);
            glyph.inkArea = look->inkArea;
            glyph.attribute = variant->attribute;
        }
    }
    return HasPatterns();
}

CGridSet CXClassifier::GetUsedUserGraphemes() const
{
    // Goes through all documents and languages, not just the selected ones, because a pattern kept
    // anywhere still refers to its grapheme.
    CGridSet used;
    for (const auto& [name, document] : documents_)
        for (const auto& [languages, patterns] : document.patterns)
            for (const auto& [key, pattern] : patterns)
                for (const CXPatternVariant& variant : pattern.Variants())
                    if (IsUserGrid(variant.grapheme))
                        used.Add(variant.grapheme);
    return used;
}

} // namespace Kestrel
