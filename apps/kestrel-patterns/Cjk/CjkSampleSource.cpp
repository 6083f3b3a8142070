/*
 * Turns the recipe of a sample set into printed cells of CJK characters. The constructor loads and
 * measures the faces first, then expands the recipe's characters, gathers them by grapheme and
 * lists the faces and texts that can print each. graphemes_ and sources_ run in parallel, so one
 * index serves both. MakeCell then derives its chances from the seed, the grapheme and the number,
 * picks a source, loads its outline and has it printed.
 */
#include "Cjk/CjkSampleSource.h"

#include "Cjk/CjkImpression.h"
#include "Graphemes/Cjk/DrawingManners.h"
#include "Graphemes/Cjk/SymbolFrequency.h"
#include <Kestrel/Utf8.h>

#include <unicode/ucnv.h>

#include <algorithm>
#include <cmath>
#include <cstdio>
#include <map>
#include <numbers>

namespace Kestrel {
namespace {

// Before a text: as it stands in a column.
constexpr char32_t TurnedMark = U'↻';
// An encoding's place here is the number of its bit in the alphabets, so a new order would change
// what the masks mean.
constexpr std::string_view Encodings[] = { "GB2312", "Big5", "EUC-JP", "EUC-KR" };
constexpr int MaxAttempts = 100;

struct CCharacterList {
    std::vector<std::u32string> texts;
    // A plain text keeps all bits set, and so counts as a member of every alphabet.
    unsigned alphabets = ~0U;
};

// A word of the recipe is one text, or a range of codes such as "GB2312:B0A1-D7F9".
CCharacterList Expand(const std::u32string& word)
{
    const std::string name = Vsk::ToUtf8(std::u16string(word.begin(), word.end()));
    const auto encoding = std::ranges::find(Encodings, name.substr(0, name.find(':')));
    unsigned first = 0;
    unsigned last = 0;
    if (encoding == std::end(Encodings) || std::sscanf(name.c_str() + encoding->size(), ":%x-%x", &first, &last) != 2)
        return { { word } };

    CCharacterList list{ .alphabets = 1U << (encoding - Encodings) };
    UErrorCode status = U_ZERO_ERROR;
    const std::unique_ptr<UConverter, decltype(&ucnv_close)> converter(ucnv_open(encoding->data(), &status),
                                                                       ucnv_close);
    if (U_FAILURE(status))
        throw std::runtime_error(name + ": ICU does not know the encoding");
    // The range also runs over codes that are no characters: B0A1-D7F9 passes B100 on its way. A
    // code is kept only if it gives exactly one UTF-16 unit and that unit names a grapheme.
    for (unsigned code = first; code <= last; ++code) {
        const char bytes[] = { static_cast<char>(code >> 8), static_cast<char>(code) };
        char16_t text[3];
        status = U_ZERO_ERROR;
        if (ucnv_toUChars(converter.get(), text, std::size(text), bytes, std::size(bytes), &status) == 1
            && FindGridByUnicodeName({ text, 1 }))
            list.texts.emplace_back(1, text[0]);
    }
    return list;
}

// By the grapheme's share of running text.
float GetFrequencyFactor(GridId grid)
{
    const int rarity = GetFrequencyClass(grid).value_or(INT32_MAX);
    return rarity <= FrequencyToClass(2e-3) ? 6 : rarity <= FrequencyToClass(4e-5) ? 2 : 1;
}

GridId FindGrapheme(const CSampleSet& set, const std::u32string& text)
{
    for (const CShapeRule& rule : set.shapeRules)
        if (std::ranges::count(rule.texts, text) > 0)
            return GetGridByName(rule.grapheme);
    const std::u16string name(text.begin(), text.end());
    const std::optional<GridId> grid = FindGridByUnicodeName(name);
    if (!grid)
        throw std::runtime_error("no grapheme shows \"" + Vsk::ToUtf8(name) + '"');
    return GetCanonicalGrid(*grid);
}

} // namespace

CCjkSampleSource::CCjkSampleSource(const CSampleSet& set) : set_(set)
{
    for (const auto& [name, share, isNarrowed] : set.faces) {
        const size_t colon = name.rfind(':');
        const std::optional<int> manner = DrawingManners::FindManner(name.substr(colon + 1));
        if (!manner)
            throw std::runtime_error(name + ": the face needs its drawing manner");
        // The sources keep pointers to these faces. A deque leaves its elements in place as it
        // grows, and can hold them though their mutex cannot be moved.
        faces_.emplace_back(CTypeface(name.substr(0, colon)), *manner, share);
        // A face without 我 is measured by hangul even in another set, since MeasureSquare throws
        // if one of its sample characters is missing.
        faces_.back().square = MeasureSquare(faces_.back(), set.name == "Korean" || !LoadGlyph(faces_.back(), U"我"));
    }

    struct CListed {
        std::vector<std::u32string> texts;
        float frequency = 0;
        unsigned alphabets = 0;
    };
    std::map<GridId, CListed> listed;
    for (const CCharacter& character : set.characters) {
        const auto [texts, alphabets] = Expand(character.text);
        for (const std::u32string& text : texts) {
            CListed& entry = listed[FindGrapheme(set, text)];
            if (std::ranges::count(entry.texts, text) == 0)
                entry.texts.push_back(text);
            entry.frequency = std::max(entry.frequency, character.frequency);
            entry.alphabets |= alphabets;
        }
    }

    for (const auto& [grid, entry] : listed) {
        std::vector<CGlyphSource> sources = FindSources(entry.texts);
        if (sources.empty())
            continue;
        const float frequency = entry.frequency * GetFrequencyFactor(grid);
        // Counts grow with the root of the frequency and never fall to zero: 20 samples at the
        // frequency 6 become 20 * 2.45, rounded to 49.
        const auto scale = [&](float count) {
            return std::max(static_cast<int>(std::lround(count * std::sqrt(frequency))), 1);
        };
        graphemes_.push_back({ grid, scale(set.samples), scale(set.patterns), frequency, entry.alphabets });
        sources_.push_back(std::move(sources));
    }
}

std::vector<CCjkSampleSource::CGlyphSource> CCjkSampleSource::FindSources(std::span<const std::u32string> texts) const
{
    // Each text counts with the full share of its face. For shares 2 and 1 and two texts that both
    // faces have, the sums are 2, 4, 5 and 6.
    std::vector<CGlyphSource> sources;
    for (const CSampleFace& face : faces_)
        for (const std::u32string& text : texts)
            if (std::ranges::all_of(text, [&](char32_t character) {
                    return character == TurnedMark || face.typeface.HasGlyph(character);
                }))
                sources.push_back({ &face, text, face.share + (sources.empty() ? 0 : sources.back().shareSum) });
    return sources;
}

CGridSet CCjkSampleSource::ListGraphemes() const
{
    CGridSet grids;
    for (const CSampleGrapheme& grapheme : graphemes_)
        grids.Add(grapheme.grid);
    return grids;
}

CGridSet CCjkSampleSource::ListAlphabet(const CSampleSet& set)
{
    CGridSet grids;
    for (const CCharacter& character : set.characters)
        for (const std::u32string& text : Expand(character.text).texts)
            grids.Add(FindGrapheme(set, text));
    return grids;
}

std::optional<COutline> CCjkSampleSource::LoadGlyph(const CSampleFace& face, std::u32string_view text)
{
    const bool isTurned = text.starts_with(TurnedMark);
    COutline outline;
    for (const char32_t character : text.substr(isTurned)) {
        const std::scoped_lock lock(face.lock);
        const std::optional<COutline> glyph = face.typeface.FindGlyph(character);
        // A blank glyph counts as a missing one, and one such character drops the whole text.
        if (!glyph || glyph->points.empty())
            return std::nullopt;
        outline.Append(*glyph, outline.advance);
    }
    outline.Scale(face.typeface.GetXHeightPerEm(), face.typeface.GetXHeightPerEm());
    if (isTurned)
        outline.Rotate(-std::numbers::pi_v<float> / 2);
    return outline;
}

std::vector<COutlineBox> CCjkSampleSource::MeasureGlyphs(size_t grapheme) const
{
    // A source whose glyph cannot be loaded is skipped, so there may be fewer boxes than sources,
    // or none.
    std::vector<COutlineBox> boxes;
    for (const CGlyphSource& source : sources_[grapheme]) {
        const COutlineBox& square = source.face->square;
        const std::optional<COutline> glyph = LoadGlyph(*source.face, source.text);
        if (!glyph)
            continue;
        const COutlineBox box = glyph->GetBox();
        // With a square from -0.1 to 0.8, a bottom at 0.35 becomes 0.45 / 0.9 = 0.5. The left edge
        // is dropped and only the width kept.
        boxes.push_back({ 0, (box.bottom - square.bottom) / square.Height(), box.Width() / square.Width(),
                          (box.top - square.bottom) / square.Height() });
    }
    return boxes;
}

COutlineBox CCjkSampleSource::MeasureSquare(const CSampleFace& face, bool isKorean)
{
    const std::u32string_view samples = isKorean ? U"한국어는많이있다" : U"我在的是有大地家";
    COutlineBox mean;
    for (const char32_t character : samples) {
        const COutlineBox box = LoadGlyph(face, { &character, 1 }).value().GetBox();
        mean = { 0, mean.bottom + box.bottom / samples.size(), mean.right + box.Width() / samples.size(),
                 mean.top + box.top / samples.size() };
    }
    return mean;
}

CSampleCell CCjkSampleSource::MakeCell(size_t grapheme, int number) const
{
    // The faces take turns, so that even a few samples have them all in their shares.
    const std::vector<CGlyphSource>& sources = sources_[grapheme];
    // The grid and not the index goes into the seed, so a cell stays the same when the set gains
    // other graphemes.
    const uint64_t seed = MixBits(set_.seed) + graphemes_[grapheme].grid;
    // Steps of the golden ratio spread the numbers evenly over the shares: from a start of 0.1 the
    // turns go 0.1, 0.718, 0.336, 0.954.
    const double turn = std::fmod(CRandom(MixBits(seed)).Fraction() + number * std::numbers::phi, 1);
    // The first source whose sum reaches the turn's part of the total. With sums 2 and 3, a turn
    // of 0.718 asks for 2.154 and gets the second.
    size_t next = std::ranges::lower_bound(sources, turn * sources.back().shareSum, {}, &CGlyphSource::shareSum)
                  - sources.begin();

    // Some faces have blank glyphs, and wear may leave too little of a thin one.
    CRandom random(seed, number);
    // Only the first attempt goes by the shares. The later ones take any source with the same
    // chance, and go on drawing from the same random sequence.
    for (int attempt = 0; attempt < MaxAttempts; ++attempt, next = random.Below(sources.size())) {
        const auto& [face, text, shareSum] = sources[next];
        if (const std::optional<COutline> glyph = LoadGlyph(*face, text))
            if (CMetricImage cell = PrintCjkGlyph(*glyph, set_.print, random); !cell.IsEmpty())
                return { std::move(cell), face->manner };
    }
    throw std::runtime_error("no face prints " + GetGridNameUtf8(graphemes_[grapheme].grid));
}

} // namespace Kestrel
