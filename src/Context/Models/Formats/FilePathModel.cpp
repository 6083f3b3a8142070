/*
 * Recognises words that can be read as file paths and narrows the alternatives of their letters to
 * match. A fragment is first screened for length and for a period or backslash. FinishVariants
 * then hands each reading to AddPaths, which settles the root, then the folders and file name,
 * then the extension. A reading survives only with a root or a known extension, and it can turn
 * into several, one for each extension that fits.
 */
#include "Context/Models/Formats/FilePathModel.h"

#include "Context/Models/LetterMatching.h"
#include "Graphemes/Languages/CharacterTools.h"
#include "Platform/Vsk/Strings.h"

namespace Kestrel {

namespace {

constexpr int MinPathLength = 5;
// However long a path is, little of it can be checked without a known extension.
constexpr int MaxEvidenceLength = 4;
constexpr int DrivePercent = 30;
constexpr int ExtensionPercent = 20;

const std::vector<std::u16string_view>& KnownExtensions()
{
    static const auto extensions = Vsk::Split(
        u".avi .AVI .bat .BAT .bin .BIN .bmp .BMP .cdr .CDR .cmd .CMD .dat .DAT .dll .DLL .doc .DOC .eps .EPS .exe "
        u".EXE .gif .GIF .htm .HTM .html .HTML .ini .INI .jpg .JPG .log .LOG .mdb .MDB .pcx .PCX .pdf .PDF .ps .PS "
        u".rtf .RTF .tex .TEX .tif .TIF .txt .TXT .wav .WAV .wri .WRI .xls .XLS .zip .ZIP");
    return extensions;
}

const Vsk::CUnicodeSet& NameCharacters()
{
    static const Vsk::CUnicodeSet characters = BasicLatinLetters() | DigitCharacters() | "~ - _"_symbols;
    return characters;
}

// Returns the number of letters of the root: one or two backslashes, or a drive.
int ReadRoot(CContextVariant& variant)
{
    // Two backslashes are tried first: a word that begins with two would also pass the test for
    // one, and ReadNames would then reject the second because it follows a backslash.
    for (const std::u16string_view root : { u"\\\\", u"\\" }) {
        if (CanStartWith(variant.Word(), root)) {
            Write(variant, variant.wordStart, root);
            return static_cast<int>(root.size());
        }
    }
    CLetter& drive = variant.Word().front();
    if (!drive.Offers(BasicLatinLetters()) || !CanStartWith(variant.Word().subspan(1), u":\\"))
        return 0;
    drive.RestrictTo(BasicLatinLetters());
    Write(variant, variant.wordStart + 1, u":\\");
    variant.lengthWeightPercent += DrivePercent;
    return 3;
}

bool IsFileName(std::span<const CLetter> name)
{
    const auto areDots = [](const CLetter& left, const CLetter& right) {
        return left.Offers(u'.') && right.Offers(u'.');
    };
    // The name must not be empty, since its first and last letters are read at once; ReadNames
    // makes sure of that before the call.
    return !name.front().Offers(u'.') && !name.back().Offers(u'.')
           && std::ranges::adjacent_find(name, areDots) == name.end();
}

// Narrows the folders and the file name that begin at `start`.
bool ReadNames(CContextVariant& variant, int start)
{
    // May look back past `start`, so the last backslash of the root counts as the neighbour of the
    // first name.
    const auto offers = [&](int index, char16_t c) { return index >= 0 && variant.letters[index].Offers(c); };
    int nameStart = start;
    for (int i = start; i < variant.wordEnd; ++i) {
        // A letter that offers a period is settled as one, whatever else it offers; a backslash
        // comes next, and name characters last.
        if (offers(i, u'.')) {
            // Two periods with one letter between them, as in a.b.c, rule the reading out.
            if (offers(i - 2, u'.'))
                return false;
            Write(variant, i, u".");
        } else if (offers(i, u'\\')) {
            if (offers(i - 1, u'\\'))
                return false;
            Write(variant, i, u"\\");
            nameStart = i + 1;
        } else if (!Keep(variant.letters[i], NameCharacters())) {
            return false;
        }
    }
    if (nameStart < variant.wordEnd)
        return IsFileName(variant.Letters(nameStart, variant.wordEnd));
    return std::ranges::count_if(variant.Word(), [](const CLetter& letter) { return letter.Offers(u'\\'); }) >= 2;
}

void AddPaths(CContextVariant variant, CVariantList& result)
{
    if (variant.WordLength() < MinPathLength)
        return;
    const int rootLength = ReadRoot(variant);
    if (!ReadNames(variant, variant.wordStart + rootLength))
        return;
    bool hasExtension = false;
    for (const std::u16string_view extension : KnownExtensions()) {
        // For C:\a.txt, 8 letters long, .txt gives 8 - 4 = 4, the index of the period when the
        // word starts at 0.
        const int dot = variant.wordEnd - static_cast<int>(extension.size());
        if (dot >= variant.wordStart && CanStartWith(variant.Letters(dot, variant.wordEnd), extension)) {
            CContextVariant& copy = result.emplace_back(variant);
            Write(copy, dot, extension);
            // This adds to what the drive gave, so C:\a.txt gains 30 + 20 = 50 in all.
            copy.lengthWeightPercent += ExtensionPercent;
            hasExtension = true;
        }
    }
    if (rootLength > 0 || hasExtension) {
        // The reading with no settled extension is kept beside the copies. They were made before
        // this cap and keep their full count.
        variant.builtLetterCount = std::min(variant.builtLetterCount, MaxEvidenceLength);
        result.push_back(std::move(variant));
    }
}

} // namespace

std::optional<CTokenForm> CFilePathModel::Describe()
{
    if (!HasLatinLanguage())
        return std::nullopt;
    CTokenForm form{ .takesLanguagePunctuation = true,
                     .isFixedToMainLanguage = true,
                     .language = GetDefaultEnglishLanguage() };
    form.alphabets.Body() = NameCharacters();
    // The colon is needed for the drive alone; ReadNames does not let it into a name.
    form.alphabets.Body().Add(u"\\:.");
    return form;
}

bool CFilePathModel::AcceptsFragment(const CContextVariant& variant) const
{
    // AddPaths needs a root or an extension, and so a backslash or a period; a fragment that
    // offers neither could yield nothing.
    return variant.LetterCount() >= MinPathLength && AnyOffers(variant.letters, ". \\"_symbols)
           && CModel::AcceptsFragment(variant);
}

int CFilePathModel::GetConfidence(int letterCount, bool /*withoutDictionary*/) const
{
    return ByLength({ 0, 0, 10, 30, 30, 40 }, letterCount);
}

void CFilePathModel::FinishVariants(CVariantList& variants) const
{
    CModel::FinishVariants(variants);
    ReplaceEach(variants, AddPaths);
}

void CFilePathModel::MarkSuspiciousVariants(CVariantList& variants) const
{
    MarkSuspiciousPeriods(variants);
    CModel::MarkSuspiciousVariants(variants);
}

} // namespace Kestrel
