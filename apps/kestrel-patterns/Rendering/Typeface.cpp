#include "Rendering/Typeface.h"

#include "Rendering/DrawnGlyphs.h"
#include "Rendering/FreeTypeLibrary.h"
#include "Rendering/InkImage.h"
#include "Rendering/Shaping.h"

#include FT_TRUETYPE_TABLES_H
#include <fontconfig/fontconfig.h>

#include <algorithm>
#include <cmath>
#include <filesystem>
#include <map>
#include <numbers>
#include <string_view>

namespace Kestrel {
namespace {

using CFontPaths = std::map<std::string, std::string>; // by file name

void AddPath(CFontPaths& paths, const std::filesystem::path& path)
{
    std::string& chosen = paths[path.filename()];
    chosen = std::max(chosen, path.string()); // of two files with one name, always the same
}

CFontPaths ListInstalledFonts()
{
    const std::unique_ptr<FcConfig, decltype(&FcConfigDestroy)> config(FcInitLoadConfigAndFonts(), FcConfigDestroy);
    const FcFontSet* fonts = config ? FcConfigGetFonts(config.get(), FcSetSystem) : nullptr;
    CFontPaths paths;
    for (int i = 0; fonts != nullptr && i < fonts->nfont; ++i) {
        FcChar8* file = nullptr;
        if (FcPatternGetString(fonts->fonts[i], FC_FILE, 0, &file) == FcResultMatch)
            AddPath(paths, reinterpret_cast<const char*>(file));
    }
    return paths;
}

// TeX Live has many revivals of old book faces, and keeps them where fontconfig does not look.
CFontPaths ListTexFonts()
{
    CFontPaths paths;
    std::error_code ignored;
    for (const char* format : { "opentype", "truetype" }) {
        const std::filesystem::path folder = std::filesystem::path("/usr/share/texlive/texmf-dist/fonts") / format;
        for (const auto& entry : std::filesystem::recursive_directory_iterator(folder, ignored))
            AddPath(paths, entry.path());
    }
    return paths;
}

const std::string& FindFont(const std::string& fileName)
{
    static const CFontPaths installed = ListInstalledFonts();
    if (installed.contains(fileName))
        return installed.at(fileName);
    static const CFontPaths ofTex = ListTexFonts();
    if (!ofTex.contains(fileName))
        throw std::runtime_error(fileName + ": the font is not installed");
    return ofTex.at(fileName);
}

std::shared_ptr<FT_FaceRec_> OpenFace(const std::string& fileName)
{
    const size_t mark = fileName.find('#');
    const std::string& path = FindFont(fileName.substr(0, mark));
    const int index = mark == fileName.npos ? 0 : std::stoi(fileName.substr(mark + 1));
    FT_Face face = nullptr;
    if (FT_New_Face(GetFreeTypeLibrary().get(), path.c_str(), index, &face) != 0)
        throw std::runtime_error(path + ": not a font that FreeType reads");
    return { face, [library = GetFreeTypeLibrary()](FT_Face open) { FT_Done_Face(open); } };
}

// Alternative forms have no character codes; fonts name them after the regular glyph, each foundry in its own way.
std::vector<const char*> GetNameSuffixes(GlyphForm form)
{
    switch (form) {
    case GlyphForm::OldStyleFigure:
        return { ".oldstyle", ".osf", ".onum", "oldstyle", ".taboldstyle", ".tosf", ".old", ".os" };
    case GlyphForm::LiningFigure:
        return { ".lining", ".lf", ".lnum", ".tf" };
    case GlyphForm::SmallCapital:
        return { ".sc", ".smcp" };
    case GlyphForm::Regular:
        break;
    }
    return {};
}

// What a face is measured by.
struct CScriptLetters {
    std::string_view suffix;
    // The lowest of them is the one without overshoot or a raised serif.
    std::u32string_view flatTopped;
    float xHeightShare; // of that letter's height
    // The stroke whose lower edge a reader takes for the base line, wherever the font has its own.
    char32_t baseStroke = 0;
};

constexpr CScriptLetters LatinLetters{ "", U"xvwս", 1 };
constexpr CScriptLetters ShapedScripts[] = {
    { ":hebrew", U"\u05D4\u05D7\u05DD", 1 },      // he, het and final mem
    { ":thai", U"\u0E19\u0E1A\u0E21", 1 },        // no nu, bo baimai and mo ma
    { ":arabic", U"\u0627", 2.F / 3, U'\u0640' }, // the letters have no common height, so all goes by alef
};

// Figures and punctuation are the roman ones, as in most Fraktur books. There are no accented letters.
std::optional<char32_t> ToFraktur(char32_t character, bool isBold)
{
    // These were in Unicode before the others and have kept their places.
    constexpr std::u32string_view EarlyCapitals = U"CHIRZ";
    if (const size_t early = EarlyCapitals.find(character); early != EarlyCapitals.npos && !isBold)
        return U"ℭℌℑℜℨ"[early];
    if (character >= U'A' && character <= U'Z')
        return (isBold ? U'𝕬' : U'𝔄') + (character - U'A');
    if (character >= U'a' && character <= U'z')
        return (isBold ? U'𝖆' : U'𝔞') + (character - U'a');
    const bool isOtherLetter = character >= U'À' && character < U'\u2000';
    return isOtherLetter ? std::nullopt : std::optional(character);
}

// An f without the right half of its bar.
COutline MakeLongS(COutline f)
{
    constexpr int Unit = 100;
    constexpr int StemRow = Unit / 2;
    constexpr float BarBottom = 0.6F;
    constexpr float BarTop = 1.12F;
    COutline drawn = f;
    drawn.Scale(Unit, Unit);
    CInkImage image(2 * Unit, Unit);
    image.Draw(drawn, { 0, Unit });
    int stemRight = image.Width();
    while (stemRight > 0 && image.At(stemRight - 1, StemRow) == 0)
        --stemRight;
    for (COutlinePoint& point : f.points)
        if (point.y > BarBottom && point.y < BarTop)
            point.x = std::min(point.x, static_cast<float>(stemRight) / Unit);
    f.advance = static_cast<float>(stemRight) / Unit + 0.12F;
    return f;
}

// The z of a ligature is narrow and stands against the stem before it.
COutline AddJoinedZ(COutline letter, COutline z)
{
    constexpr float Width = 0.75F;
    constexpr float Overlap = 0.28F;
    z.Scale(Width, 1);
    letter.Append(z, letter.GetBox().right - Overlap - z.GetBox().left);
    return letter;
}

COutline AddDiaeresis(COutline vowel)
{
    constexpr float Radius = 0.11F;
    constexpr float Offset = 0.18F;
    const COutlineBox box = vowel.GetBox();
    for (const float side : { -Offset, Offset })
        vowel.AddDisc({ (box.left + box.right) / 2 + side, box.top + 0.25F }, Radius);
    return vowel;
}

// The mean x of the ink in the row at the given height.
float GetInkCentre(const CInkImage& image, int row)
{
    float ink = 0;
    float moment = 0;
    for (int x = 0; x < image.Width(); ++x) {
        ink += image.At(x, row);
        moment += image.At(x, row) * x;
    }
    return ink > 0 ? moment / ink : 0;
}

} // namespace

CTypeface::CTypeface(const std::string& fileName)
{
    if (fileName.ends_with(".glyphs")) {
        drawnGlyphs_ = ReadDrawnGlyphs(KESTREL_DRAWN_FACES "/" + fileName);
        return;
    }
    isBoldFraktur_ = fileName.ends_with(":bold-fraktur");
    isFraktur_ = isBoldFraktur_ || fileName.ends_with(":fraktur");
    const auto shaped =
        std::ranges::find_if(ShapedScripts, [&](const CScriptLetters& row) { return fileName.ends_with(row.suffix); });
    needsShaping_ = shaped != std::end(ShapedScripts);
    const CScriptLetters& script = needsShaping_ ? *shaped : LatinLetters;
    face_ = OpenFace(fileName.substr(0, fileName.find(':')));
    unitsPerEm_ = face_->units_per_EM;
    if (const auto stroke = script.baseStroke != 0 ? FindGlyph(script.baseStroke) : std::nullopt)
        baseLine_ = stroke->GetBox().bottom;
    float lowest = unitsPerEm_;
    for (const char32_t letter : script.flatTopped)
        if (const auto glyph = FindGlyph(letter))
            lowest = std::min(lowest, glyph->GetBox().top);
    xHeight_ = lowest < unitsPerEm_ ? lowest * script.xHeightShare : unitsPerEm_ / 2;
}

unsigned CTypeface::FindGlyphIndex(char32_t character, GlyphForm form) const
{
    const std::optional<char32_t> code = isFraktur_ ? ToFraktur(character, isBoldFraktur_) : character;
    const unsigned regular = code ? FT_Get_Char_Index(face_.get(), *code) : 0;
    if (regular == 0 || form == GlyphForm::Regular)
        return regular;
    char name[64] = {};
    FT_Get_Glyph_Name(face_.get(), regular, name, sizeof(name));
    for (const char* suffix : GetNameSuffixes(form))
        if (const unsigned index = FT_Get_Name_Index(face_.get(), (std::string(name) + suffix).c_str()))
            return index;
    return 0;
}

std::optional<COutline> CTypeface::FindGlyph(char32_t character, GlyphForm form) const
{
    if (!face_) {
        const auto drawn = drawnGlyphs_.find(character);
        return drawn != drawnGlyphs_.end() && form == GlyphForm::Regular ? std::optional(drawn->second) : std::nullopt;
    }
    const unsigned index = FindGlyphIndex(character, form);
    return index == 0 && isFraktur_ ? MakeFrakturLetter(character) : LoadGlyph(index);
}

std::optional<COutline> CTypeface::FindLigature(std::u32string_view letters) const
{
    if (!face_ || letters.size() < 2)
        return std::nullopt;
    if (isFraktur_)
        return letters == U"tz" ? std::optional(AddJoinedZ(*FindGlyph(U't'), *FindGlyph(U'z'))) : std::nullopt;
    std::string name;
    for (const char32_t letter : letters)
        name += letter == U'ſ' ? "_longs" : std::string{ '_', static_cast<char>(letter) };
    return LoadGlyph(FT_Get_Name_Index(face_.get(), name.substr(1).c_str()));
}

// Mathematics has no use for the long s and the umlauts.
std::optional<COutline> CTypeface::MakeFrakturLetter(char32_t character) const
{
    if (character == U'ſ') {
        const std::optional<COutline> f = FindGlyph(U'f');
        return f ? std::optional(MakeLongS(*f)) : std::nullopt;
    }
    constexpr std::u32string_view Umlauts = U"äöüÄÖÜ";
    const size_t umlaut = Umlauts.find(character);
    const std::optional<COutline> vowel = umlaut != Umlauts.npos ? FindGlyph(U"aouAOU"[umlaut]) : std::nullopt;
    return vowel ? std::optional(AddDiaeresis(*vowel)) : std::nullopt;
}

std::vector<CShapedGlyph> CTypeface::Shape(std::u32string_view text) const
{
    std::vector<CShapedGlyph> glyphs;
    for (const CGlyphPlace& place : ShapeLine(*face_, std::u16string(text.begin(), text.end()))) {
        std::optional<COutline> outline = LoadGlyph(place.index);
        if (!outline)
            return {};
        outline->Move(place.x / xHeight_, place.y / xHeight_);
        outline->advance = place.advance / xHeight_;
        glyphs.push_back({ std::move(*outline), place.cluster });
    }
    return glyphs;
}

std::optional<COutline> CTypeface::LoadGlyph(unsigned index) const
{
    if (index == 0 || FT_Load_Glyph(face_.get(), index, FT_LOAD_NO_SCALE) != 0)
        return std::nullopt;
    const FT_Outline& source = face_->glyph->outline;
    COutline outline;
    for (const FT_Vector& point : std::span(source.points, source.n_points))
        outline.points.push_back({ point.x / xHeight_, (point.y - baseLine_) / xHeight_ });
    outline.pointKinds.assign(source.tags, source.tags + source.n_points);
    outline.contourEnds.assign(source.contours, source.contours + source.n_contours);
    outline.advance = face_->glyph->advance.x / xHeight_;
    return outline;
}

float CTypeface::GetSlant() const
{
    constexpr int Unit = 100;
    constexpr int BaseLine = 2 * Unit;
    constexpr int LowRow = BaseLine - Unit / 2;
    constexpr int HighRow = BaseLine - Unit * 11 / 10;
    // These scripts have no letter with a plain stem in every face, but their slanted faces say how far they lean.
    if (needsShaping_) {
        const auto* const post = static_cast<const TT_Postscript*>(FT_Get_Sfnt_Table(face_.get(), FT_SFNT_POST));
        return post != nullptr ? std::tan(-post->italicAngle / 65536.F * std::numbers::pi_v<float> / 180) : 0;
    }
    auto stem = FindGlyph(U'l');
    if (!stem)
        return 0;
    stem->Scale(Unit, Unit);
    CInkImage image(3 * Unit, 3 * Unit);
    image.Draw(*stem, { Unit, BaseLine });
    return (GetInkCentre(image, HighRow) - GetInkCentre(image, LowRow)) / (LowRow - HighRow);
}

} // namespace Kestrel
