// Renders the pages of `make accuracy`: each kind of page in each language that has a text for it, in three faces, as
// FOLDER/KIND/LANGUAGE-FACE.png with its true lines beside it in a .txt. Prints the names of the images.
#include "Layout/Pix.h"
#include "Parallel.h"
#include "Platform/Vsk/Files.h"
#include "Platform/Vsk/Strings.h"
#include "Typesetter.h"

#include <Kestrel/Utf8.h>

#include <cstdio>
#include <filesystem>

namespace Kestrel {
namespace {

// They differ from kind to kind.
constexpr size_t FacesPerPage = 3;

// The defaults give a gray scan. There bare paper comes out as 255 * (1 - 0.08), about 234, and
// solid ink as 255 * (1 - 0.08 - 0.85), about 17. In a black and white scan paper and contrast
// play no part, and wear.threshold decides.
struct CScanning {
    int resolution = 300;
    bool isGray = true;
    float paper = 0.08F;    // the darkness of the paper
    float contrast = 0.85F; // how much darker solid ink is
    CDegradation wear = { .blur = 0.7F, .grain = 0.06F };
};

// A row of the table below. The sizes in setting are meant for Latin print, and RenderPage fits
// them to the language.
struct CKind {
    const char* name;
    std::u16string_view section; // of the texts
    // If false, main skips the languages that have a single family, which are Hebrew, Arabic,
    // Thai, Chinese, Japanese and Korean.
    bool isForAllScripts;
    CPageSetting setting;
    CScanning scanning;
    // Null means that the families of the language are used.
    const char* face = nullptr; // for a kind of print with faces of its own
};

// The order counts: a kind's place in the table decides which families it starts with, so a row
// put in the middle changes the faces of the rows after it. A row that names wear replaces the
// whole default of CScanning, and what it leaves out there falls back to the defaults of
// CDegradation, not to the blur and grain above.
const CKind Kinds[] = {
    { "letter", u"prose", true, { .pointSize = 11, .isJustified = false, .skew = 0.006F }, {} },
    { "book",
      u"prose",
      true,
      { .pointSize = 10, .width = 330 },
      { .isGray = false, .wear = { .blur = 0.9F, .threshold = 0.47F, .grain = 0.15F, .blotches = 0.2F } } },
    { "faint",
      u"prose",
      true,
      { .pointSize = 10, .width = 380 },
      { .isGray = false, .wear = { .blur = 0.8F, .threshold = 0.66F, .grain = 0.14F, .blotches = 0.2F } } },
    { "heavy",
      u"prose",
      true,
      { .pointSize = 10, .width = 380, .inkSpread = 0.35F },
      { .isGray = false, .wear = { .blur = 1, .threshold = 0.36F, .grain = 0.12F, .blotches = 0.15F } } },
    { "small",
      u"prose",
      true,
      { .pointSize = 6.5F, .width = 330, .skew = -0.004F },
      { .wear = { .blur = 0.8F, .grain = 0.08F } } },
    { "coarse",
      u"prose",
      true,
      { .pointSize = 10.5F },
      { .resolution = 150, .paper = 0.15F, .contrast = 0.7F, .wear = { .blur = 0.55F, .grain = 0.06F } } },
    { "italic", u"prose", false, { .pointSize = 11, .width = 360, .isItalic = true }, { .isGray = false } },
    { "newspaper",
      u"prose",
      false,
      { .pointSize = 8.5F, .width = 480, .columns = 3, .inkSpread = 0.1F },
      { .paper = 0.25F, .contrast = 0.6F, .wear = { .blur = 0.9F, .grain = 0.1F, .blotches = 0.08F } } },
    { "notes", u"notes", false, { .pointSize = 10, .width = 300 }, {} },
    { "worn",
      u"notes",
      false,
      { .pointSize = 10, .width = 260 },
      { .isGray = false,
        .wear = { .blur = 0.8F, .threshold = 0.52F, .grain = 0.16F, .blotches = 0.35F, .hairlineLoss = 0.24F } } },
    { "touching",
      u"notes",
      false,
      { .pointSize = 9.5F, .width = 320, .tracking = -0.035F, .inkSpread = 0.2F },
      { .wear = { .blur = 1, .grain = 0.1F } } },
    { "narrow",
      u"notes",
      false,
      { .pointSize = 9, .width = 220, .glyphWidth = 0.78F },
      { .isGray = false, .wear = { .blur = 0.8F, .threshold = 0.45F, .grain = 0.15F } } },
    { "spaced",
      u"notes",
      false,
      { .pointSize = 10, .tracking = 0.12F, .skew = -0.008F },
      { .wear = { .blur = 0.7F, .grain = 0.08F } } },
    { "fax",
      u"notes",
      false,
      { .pointSize = 12 },
      { .resolution = 200,
        .isGray = false,
        .wear = { .blur = 0.6F, .threshold = 0.45F, .grain = 0.15F, .rowRepeat = 2 } } },
    { "ledger",
      u"invoice",
      false,
      { .pointSize = 7.5F, .width = 330 },
      { .isGray = false, .wear = { .blur = 0.9F, .threshold = 0.45F, .grain = 0.18F, .blotches = 0.25F } } },
    { "typescript",
      u"notes",
      false,
      { .pointSize = 11, .isJustified = false, .spaceWidth = 0.6F },
      { .isGray = false, .wear = { .blur = 0.9F, .threshold = 0.45F, .grain = 0.15F, .blotches = 0.25F } },
      "PTM55F.ttf" },
    { "fraktur",
      u"black letter",
      false,
      { .pointSize = 12, .width = 240 },
      { .isGray = false, .wear = { .blur = 0.8F, .threshold = 0.45F, .grain = 0.15F, .blotches = 0.3F } },
      "Blankenburg_UNZ1A.ttf" },
    { "quick",
      u"notes",
      false,
      { .pointSize = 9, .width = 360 },
      { .isGray = false, .wear = { .blur = 0.9F, .threshold = 0.45F, .grain = 0.15F, .blotches = 0.25F } } },
    { "invoice", u"invoice", false, { .pointSize = 10 }, {} },
    { "receipt",
      u"receipt",
      false,
      { .pointSize = 9, .width = 200 },
      { .resolution = 200, .contrast = 0.5F, .wear = { .blur = 0.7F, .grain = 0.08F, .blotches = 0.1F } } },
    { "form", u"form", false, { .pointSize = 10.5F, .skew = 0.01F }, { .isGray = false } },
};

// RenderPage multiplies the kind's point size by size and its width by width, and puts lineSpacing
// in place of the kind's own.
struct CLanguage {
    const char* code;
    Script script;
    std::vector<CFamily> families; // the patterns are made from none but the Korean one
    // For scripts with small or with many letters, in proportion to Latin print.
    float size = 1;
    // Example: the book kind has 10 points and a width of 330. Hebrew, with 1.2 and 0.5, gets 12
    // points and a width of 165.
    float width = 1;
    float lineSpacing = 1.25F; // in ems
};

const CFamily PTSerif = { "PTF55F.ttf", "PTF56F.ttf", "PTF75F.ttf" };
const CFamily PTSans = { "PTS55F.ttf", "PTS56F.ttf", "PTS75F.ttf" };
const CFamily Gentium = { "GentiumBookPlus-Regular.ttf", "GentiumBookPlus-Italic.ttf", "GentiumBookPlus-Bold.ttf" };
const CFamily Caladea = { "Caladea-Regular.ttf", "Caladea-Italic.ttf", "Caladea-Bold.ttf" };
const CFamily Lato = { "Lato-Regular.ttf", "Lato-Italic.ttf", "Lato-Bold.ttf" };
const CFamily Yrsa = { "Yrsa-Regular.ttf", "Yrsa-Italic.ttf", "Yrsa-Bold.ttf" };
// With one file name, the italic and the bold face default to the regular one, so marked words
// look like the rest.
const CFamily MicroHei = { "wqy-microhei.ttc" };

// The order of the families counts, since main starts at a different one from kind to kind and
// takes those that follow. A language with one family is left to the kinds that are for all
// scripts.
const CLanguage Languages[] = {
    { "en", Script::Spaced, { Caladea, PTSerif, Gentium, Yrsa, PTSans, Lato } },
    { "de", Script::Spaced, { PTSans, Gentium, Caladea, PTSerif, Lato, Yrsa } },
    { "fr", Script::Spaced, { PTSerif, Caladea, Yrsa, Gentium, PTSans, Lato } },
    { "es", Script::Spaced, { Lato, Yrsa, PTSerif, Caladea, Gentium, PTSans } },
    { "ru", Script::Spaced, { PTSans, PTSerif, Gentium } },
    { "el", Script::Spaced, { Gentium, Lato } },
    { "he", Script::RightToLeft, { { "FreeSerif.otf:hebrew" } }, 1.2F, 0.5F },
    { "ar", Script::RightToLeft, { { "FreeSerif.otf:arabic" } }, 1.3F, 0.4F },
    { "th", Script::Spaced, { { "Laksaman.otf:thai" } }, 1.4F, 0.6F, 1.99F },
    { "zh", Script::Ideographic, { MicroHei }, 1, 0.5F },
    { "ja", Script::Ideographic, { MicroHei }, 1, 0.5F },
    { "ko", Script::Spaced, { MicroHei }, 1, 0.5F },
};

std::u16string ReadText(const std::string& path)
{
    const Vsk::CMappedFile file(path);
    return Vsk::FromUtf8({ reinterpret_cast<const char*>(file.Bytes().data()), file.Bytes().size() });
}

// The lines below "[name]".
std::vector<std::u16string_view> FindSection(std::u16string_view text, std::u16string_view name)
{
    // A line that starts with a bracket opens or ends a section and is not returned itself. From
    // "[prose]", 7 characters long, substr(1, 5) takes "prose". A name that does not occur gives
    // an empty list, and RenderPage then makes no page. The views point into the caller's text.
    std::vector<std::u16string_view> lines;
    bool isInside = false;
    for (const std::u16string_view line : Vsk::Split(text, u"\n")) {
        if (line.starts_with(u'['))
            isInside = line.substr(1, line.size() - 2) == name;
        else if (isInside)
            lines.push_back(line);
    }
    return lines;
}

// Turns ink into the picture a scanner would give. Both sorts of scan are first written as 8-bit
// gray, and the black and white one is thresholded at the end.
CPix Scan(const CInkImage& ink, const CScanning& scanning)
{
    const CPix page = Own(pixCreate(ink.Width(), ink.Height(), 8));
    const std::vector<float> shades = ink.ScanShades(scanning.wear);
    for (int y = 0; y < ink.Height(); ++y) {
        // Rows are counted in 32-bit words and padded to whole ones, so the step comes from
        // pixGetWpl and not from the width.
        l_uint32* const row = pixGetData(page.get()) + size_t(y) * pixGetWpl(page.get());
        for (int x = 0; x < ink.Width(); ++x) {
            const float shade = shades[size_t(y) * ink.Width() + x];
            // For black and white, a shade below the threshold gives 1, which is white paper, and
            // another gives 0. So the later cut at 128 has just 255 and 0 to part.
            const float light = scanning.isGray ? 1 - scanning.paper - scanning.contrast * shade
                                                : float(shade < scanning.wear.threshold);
            // A byte cannot hold a value outside 0 to 255, so light is clamped before it is
            // scaled.
            SET_DATA_BYTE(row, x, static_cast<int>(255 * std::clamp(light, 0.F, 1.F)));
        }
    }
    // The typesetter is given the same resolution, so the size of the print and the resolution
    // noted in the picture agree.
    pixSetResolution(page.get(), scanning.resolution, scanning.resolution);
    return scanning.isGray ? page : Own(pixThresholdToBinary(page.get(), 128));
}

// Makes one picture with its true text, or nothing if the language lacks the section or the face
// lacks the script.
void RenderPage(const CKind& kind, const CLanguage& language, const CFamily& family,
                const std::filesystem::path& folder)
{
    // Has to outlive source, whose views point into it.
    const std::u16string text = ReadText(std::string(KESTREL_TEXTS "/") + language.code + ".txt");
    const std::vector<std::u16string_view> source = FindSection(text, kind.section);
    // A face for one kind of print may lack the script.
    if (source.empty() || !CTypeface(family.regular).HasGlyph(source.front().back()))
        return;
    // A copy, because the tables are constant and shared by the tasks that run in parallel.
    CPageSetting setting = kind.setting;
    setting.pointSize *= language.size;
    setting.width *= language.width;
    setting.lineSpacing = language.lineSpacing;
    CTypesetter page(family, language.script, setting, kind.scanning.resolution);
    for (const std::u16string_view line : source)
        page.Add(line);

    // A folder that exists already is no error, which matters because the pages of one kind share
    // it.
    create_directories(folder / kind.name);
    // The face's name ends at its first dot, so "FreeSerif.otf:hebrew" gives "he-FreeSerif" and
    // the part after the colon stays out of the file name.
    const std::string path =
        folder / kind.name / (language.code + ("-" + family.regular.substr(0, family.regular.find('.'))));
    const CPix image = Scan(page.Print(), kind.scanning);
    if (pixWrite((path + ".png").c_str(), image.get(), IFF_PNG) != 0)
        throw std::runtime_error("cannot write " + path + ".png");
    // Comes from the same typesetter as the picture, so the line breaks and hyphens of the two
    // agree.
    const std::string truth = Vsk::ToUtf8(page.Text());
    Vsk::SaveFile(path + ".txt", { reinterpret_cast<const uint8_t*>(truth.data()), truth.size() });
    // Printed once both files are written. The order of the names depends on which task is done
    // first.
    std::puts((path + ".png").c_str());
}

} // namespace
} // namespace Kestrel

int main(int argc, char** argv)
{
    using namespace Kestrel;
    if (argc < 2) {
        std::fputs("usage: RenderPages FOLDER [KIND...]\n", stderr);
        return 2;
    }
    // Without further arguments the range is empty, which below means that every kind is wanted.
    const std::vector<std::string_view> kinds(argv + 2, argv + argc);
    // One index runs over all pairs of kind and language. With 12 languages, index 25 is kind 25 /
    // 12 = 2, "faint", and language 25 % 12 = 1, "de".
    ParallelFor(std::size(Kinds) * std::size(Languages), 1, [&](size_t index) {
        const CKind& kind = Kinds[index / std::size(Languages)];
        const CLanguage& language = Languages[index % std::size(Languages)];
        const bool isWanted = kinds.empty() || std::ranges::find(kinds, kind.name) != kinds.end();
        if (!isWanted || (!kind.isForAllScripts && language.families.size() == 1))
            return;
        // A kind with a face of its own gets one page in each language, the others up to three.
        // The families are taken in turn from the kind's place in the table: "notes" is at 8, so
        // English with its six families uses numbers 2, 3 and 4. Greek has two families and gets
        // two pages.
        if (kind.face != nullptr)
            RenderPage(kind, language, { kind.face }, argv[1]);
        else
            for (size_t face = 0; face < std::min<size_t>(FacesPerPage, language.families.size()); ++face)
                RenderPage(kind, language, language.families[(&kind - Kinds + face) % language.families.size()],
                           argv[1]);
    });
}
