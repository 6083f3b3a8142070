/*
 * Recognises web and e-mail addresses among the variants of a word. Describe sets which characters
 * a token may hold, and FinishVariants then runs a CAddressReader over each variant. The reader
 * takes the escapes first, then a scheme, then tries the rest as an e-mail address and after that
 * as a web address. On the way it narrows letters to what an address can spell and adds up the
 * evidence in lengthWeightPercent. Where a domain suffix fixes an ambiguous letter, the other
 * readings go back to the list as variants of their own.
 */
#include "Context/Models/Formats/URLModel.h"

#include "Context/Models/LetterMatching.h"
#include "Graphemes/Languages/CharacterTools.h"
#include "Platform/Vsk/Strings.h"

#include <limits>

namespace Kestrel {

namespace {

// Shares that add up in lengthWeightPercent: a word with all three signs reaches 30 + 20 + 20 =
// 70.
constexpr int SchemePercent = 30;
constexpr int HostPrefixPercent = 20;
constexpr int DomainSuffixPercent = 20;
// However long an address is, little of it can be checked.
constexpr int MaxEvidenceLength = 4;
constexpr int MinLabelLength = 2;
constexpr int MaxTopLevelDomainLength = 4;
// The largest int, so that the comparison with it in CountLabels never rejects a label.
constexpr int AnyLength = std::numeric_limits<int>::max();

// The longer entries are also known in capitals.
std::vector<std::u16string> MakeTable(std::u16string_view entries)
{
    std::vector<std::u16string> table;
    for (const std::u16string_view entry : Vsk::Split(entries)) {
        table.emplace_back(entry);
        // Four characters are enough: ".com" also yields ".COM", while ".de" with its three stays
        // in small letters.
        if (entry.size() > 3)
            table.push_back(Unicode::MakeUpper(entry, GetDefaultEnglishLanguage(), Unicode::SymbolPosition::Single));
    }
    return table;
}

const std::vector<std::u16string>& Schemes()
{
    // The forms with slashes stand before those without, because FindEntry settles on the length
    // of the first entry that fits. If "http:" came first, the address would go on at "//", and
    // IsWebAddress would find an empty host there.
    static const auto table = MakeTable(u"http:// http: https:// https: ftp:// ftp: afs:// news: nntp: mid: cid: "
                                        u"mailto: wais:// prospero:// telnet:// gopher://");
    return table;
}

const std::vector<std::u16string>& HostPrefixes()
{
    static const auto table = MakeTable(u"www. ftp.");
    return table;
}

const std::vector<std::u16string>& DomainSuffixes()
{
    static const auto table = MakeTable(u".com .net .org .mil .edu .gov .au .be .br .bg .cn .cz .de .dk .ee .es .fi "
                                        u".fr .gr .hu .hr .il .it .jp .lt .lv .nl .no .pl .pt .ro .ru .se .sk .su .tr "
                                        u".ua .uk");
    return table;
}

const Vsk::CUnicodeSet& LabelCharacters()
{
    static const Vsk::CUnicodeSet characters = BasicLatinLetters() | DigitCharacters() | "- ~ % _"_symbols;
    return characters;
}

enum class Side { Start, End };

// What each letter at that side of the word is in the entries that fit there, or nothing when none does. There may be
// several: small capitals have the shape of capitals.
std::vector<Vsk::CUnicodeSet> FindEntry(const std::vector<std::u16string>& table, std::span<const CLetter> word,
                                        Side side)
{
    std::vector<Vsk::CUnicodeSet> characters;
    for (const std::u16string& entry : table) {
        // Lines the entry up with the end of the word: for eleven letters, ".com" starts at 7. The
        // minimum keeps the unsigned difference from wrapping when the entry is longer than the
        // word.
        const size_t start = side == Side::Start ? 0 : word.size() - std::min(entry.size(), word.size());
        // The first entry that fits sets the length, and later ones join only if they have the
        // same. So the sets of ".com" and ".COM" can be merged letter by letter.
        if ((!characters.empty() && entry.size() != characters.size()) || !CanStartWith(word.subspan(start), entry))
            continue;
        characters.resize(entry.size());
        for (size_t i = 0; i < entry.size(); ++i)
            characters[i].Add(entry[i]);
    }
    return characters;
}

// Reads the word of one variant as an address, and counts the evidence for it in the variant's lengthWeightPercent.
class CAddressReader {
public:
    // The readings that a known domain suffix rules out are appended to `remainders`, to be tried in their turn.
    CAddressReader(CContextVariant& variant, CVariantList& remainders) : variant_(variant), remainders_(remainders) {}

    bool Read();

private:
    bool ReadEscapes();
    int ReadScheme();
    bool IsEmail(int start);
    bool IsWebAddress(int start);
    bool IsHostAndPort(int start, int end);
    bool IsDomain(int start, int end, int otherSigns);
    bool ReadDomainSuffix(int start, int end);
    int CountLabels(int start, int end, int minLength, int maxLastLength) const;
    int Find(int start, int end, char16_t c) const { return FindOffering(variant_, start, end, c); }

    CContextVariant& variant_;
    CVariantList& remainders_;
    bool hasScheme_ = false;
};

bool CAddressReader::Read()
{
    variant_.lengthWeightPercent = 0;
    if (!ReadEscapes())
        return false;
    const int start = ReadScheme();
    // A failed IsEmail leaves the weight as it was, since IsDomain adds nothing unless it
    // succeeds. The web address is therefore judged on the same evidence.
    if (!IsEmail(start) && !IsWebAddress(start))
        return false;
    variant_.lengthWeightPercent = std::min(variant_.lengthWeightPercent, 100);
    variant_.builtLetterCount = std::min(variant_.builtLetterCount, MaxEvidenceLength);
    return true;
}

bool CAddressReader::ReadEscapes()
{
    const int end = variant_.wordEnd;
    for (int i = Find(variant_.wordStart, end, u'%'); i < end; i = Find(i + 3, end, u'%')) {
        Write(variant_, i, u"%");
        // The length is tested first, so that the two letters are not taken from beyond the word.
        // In "a%20b" the sign is at 1 and the end at 5, so letters 2 and 3 must be hex digits and
        // the search goes on at 4.
        if (i + 3 > end || !Keep(variant_.Letters(i + 1, i + 3), "0 1 2 3 4 5 6 7 8 9 A B C D E F a b c d e f"_symbols))
            return false;
    }
    return true;
}

// Returns where the address goes on.
int CAddressReader::ReadScheme()
{
    int index = variant_.wordStart;
    // Without a scheme the list is empty, and the address goes on at the start of the word.
    for (const Vsk::CUnicodeSet& known : FindEntry(Schemes(), variant_.Word(), Side::Start)) {
        variant_.letters[index++].RestrictTo(known);
        hasScheme_ = true;
    }
    variant_.lengthWeightPercent += hasScheme_ ? SchemePercent : 0;
    return index;
}

bool CAddressReader::IsEmail(int start)
{
    const int end = variant_.wordEnd;
    const int at = Find(start, end, u'@');
    // The name before the at sign may have labels of any length, even empty ones between dots, but
    // not be empty as a whole. The at sign counts as one more mark for IsDomain.
    return at < end && CountLabels(start, at, 0, AnyLength) > 0 && IsDomain(at + 1, end, hasScheme_ + 1);
}

bool CAddressReader::IsWebAddress(int start)
{
    const int end = variant_.wordEnd;
    int slash = Find(start, end, u'/');
    if (!IsHostAndPort(start, slash))
        return false;
    // Stops at a slash that ends the word, so one trailing slash is allowed. In "ab.com/xy/" the
    // slashes are at 6 and 9 and the end is 10: "xy" is checked, then 9 is not below 9. Two
    // slashes in a row enclose no label and fail.
    while (slash < end - 1) {
        const int next = Find(slash + 1, end, u'/');
        if (CountLabels(slash + 1, next, MinLabelLength, AnyLength) == 0)
            return false;
        slash = next;
    }
    return true;
}

bool CAddressReader::IsHostAndPort(int start, int end)
{
    const int colon = Find(start, end, u':');
    // A colon needs at least one character after it, and all of them must be able to be digits.
    if (colon < end && (colon == end - 1 || !AllOffer(variant_.Letters(colon + 1, end), DigitCharacters())))
        return false;
    return IsDomain(start, colon, hasScheme_);
}

// `otherSigns` counts what else marks the word as an address: a scheme, an at sign.
bool CAddressReader::IsDomain(int start, int end, int otherSigns)
{
    const int labelCount = CountLabels(start, end, MinLabelLength, MaxTopLevelDomainLength);
    if (labelCount < 2)
        return false;
    if (ReadDomainSuffix(start, end))
        variant_.lengthWeightPercent += DomainSuffixPercent;
    if (variant_.lengthWeightPercent == 0 && labelCount + otherSigns < 3)
        return false;
    const std::span<const CLetter> domain = variant_.Letters(start, end);
    if (std::ranges::any_of(HostPrefixes(), [&](const std::u16string& prefix) { return CanStartWith(domain, prefix); }))
        variant_.lengthWeightPercent += HostPrefixPercent;
    return true;
}

// Narrows the last letters to the known suffixes that they can spell.
bool CAddressReader::ReadDomainSuffix(int start, int end)
{
    const auto suffix = FindEntry(DomainSuffixes(), variant_.Letters(start, end), Side::End);
    int index = end - static_cast<int>(suffix.size());
    for (const Vsk::CUnicodeSet& known : suffix) {
        if (!variant_.letters[index].IsConfinedTo(known)) {
            // The copy must be made before this variant is narrowed. If the last letters are a
            // dot, "c" or "e", and "z", this variant becomes ".cz" and the copy keeps ".ez".
            // Letters further left are already confined in the copy, so no reading ends up in two
            // variants.
            remainders_.emplace_back(variant_).letters[index].Remove(known);
            variant_.letters[index].RestrictTo(known);
        }
        ++index;
    }
    return !suffix.empty();
}

// The number of labels between dots, or 0 when one is malformed. Without a least length, the last may be empty too.
int CAddressReader::CountLabels(int start, int end, int minLength, int maxLastLength) const
{
    int count = 0;
    // Starts one before the range, as if a dot stood there. For "ab.com" the dot moves from -1 to
    // 2 and then to the end at 6, which gives 2. An empty range gives 0.
    for (int dot = start - 1; start < end && dot < end; ++count) {
        const int labelStart = dot + 1;
        dot = Find(labelStart, end, u'.');
        const int length = dot - labelStart;
        if (length < minLength || (dot == end && length > maxLastLength)
            || !AllOffer(variant_.Letters(labelStart, dot), LabelCharacters()))
            return 0;
    }
    return count;
}

} // namespace

std::optional<CTokenForm> CURLModel::Describe()
{
    if (!HasLatinLanguage())
        return std::nullopt;
    CTokenForm form{ .innerCharacters = Vsk::CUnicodeSet(u".:"),
                     .needsInnerCharacter = true,
                     .allowsAdjacentInnerCharacters = true,
                     .takesLanguagePunctuation = true,
                     .brackets = u"<>",
                     .isFixedToMainLanguage = true,
                     .language = GetDefaultEnglishLanguage() };
    form.alphabets.Body() = LabelCharacters();
    // The separators are added here and not in LabelCharacters, because CountLabels uses that set
    // to turn down labels that contain them.
    form.alphabets.Body().Add(u":/@#");
    return form;
}

int CURLModel::GetConfidence(int letterCount, bool /*withoutDictionary*/) const
{
    // The first four entries are 0, so the form alone gives a very short word no confidence.
    return ByLength({ 0, 0, 0, 0, 20, 30, 40, 40, 50, 60, 70, 70, 80, 80, 100 }, letterCount);
}

void CURLModel::FinishVariants(CVariantList& variants) const
{
    CModel::FinishVariants(variants);
    // The reader appends to the same list that KeepIf is going through, so KeepIf has to cope with
    // a list that grows during the call.
    KeepIf(variants, [&](CContextVariant& variant) { return CAddressReader(variant, variants).Read(); });
}

} // namespace Kestrel
