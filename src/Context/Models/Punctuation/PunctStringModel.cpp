/*
 * Settles the readings of tokens that consist of punctuation and symbols. FinishVariants takes a
 * closing line break off the word and then tries in turn a known string, a character assigned
 * beforehand, a leader and a number sign. The first that fits ends the trial, and the variant is
 * weighted by its length and marked as a dictionary word. The readers that find a text write it
 * over the letters of the variant.
 */
#include "Context/Models/Punctuation/PunctStringModel.h"

#include "Context/Analyzer/ContextAnalyzer.h"
#include "Context/Fragments/ContextFragment.h"
#include "Context/Models/CharacterSets.h"
#include "Context/Models/LetterMatching.h"

namespace Kestrel {

namespace {

// Runs of three and four dots are among the known strings, so leaders need to cover only the
// longer ones.
constexpr int MinLeaderLength = 5;

const CPunctSet& KnownStrings()
{
    static const CPunctSet strings(u"- (!) (!!!) (?) (?\?\?) (...) ?! • $ & % © № § — ... «... \"... ...» ...\" * "
                                   u".... N NN N° ƒ ¥ £ € |");
    return strings;
}

// French and Italian printers set these off with a space.
const CPunctSet& SpacedPunctuation()
{
    static const CPunctSet strings(u"« » : ; », ! ? ». »... % ?! ?.. !.. —, »! »? !\" ?\" !» ?» -,");
    return strings;
}

bool IsAssignedByRule(const CContextVariant& variant)
{
    // Nothing is written here: the letter keeps the character already chosen for it. A closing
    // line break counts as a letter too, so a variant that has one does not pass.
    return variant.LetterCount() == 1 && variant.letters.front().Chosen().Has(VariantFlag::Assigned);
}

bool ReadLeader(CContextVariant& variant)
{
    if (variant.WordLength() < MinLeaderLength)
        return false;
    // One filler must do for the whole word; 0 means that no such character was found.
    const char16_t filler = variant.FindCommonCharacter(variant.wordStart, variant.wordEnd, CharacterSets::Fillers());
    if (filler == 0)
        return false;
    Write(variant, variant.wordStart, std::u16string(variant.WordLength(), filler));
    return true;
}

// A number sign with dots in place of the number, as on a form.
bool ReadNumberSign(CContextVariant& variant)
{
    static const CPunctSet signs(u"№ N NN N°");
    // The limit of wordEnd - 1 leaves at least one letter for the dots. For "N°..." the sign takes
    // 2 letters and the dots the other 3. Only the longest sign is tried: if the rest is not all
    // dots, no shorter one gets a chance.
    const auto sign = signs.FindLongestPattern(variant, variant.wordStart, variant.wordEnd - 1);
    if (!sign)
        return false;
    const int dotsStart = variant.wordStart + static_cast<int>(sign->size());
    if (!AllOffer(variant.Letters(dotsStart, variant.wordEnd), u'.'))
        return false;
    Write(variant, variant.wordStart, *sign);
    Write(variant, dotsStart, std::u16string(variant.wordEnd - dotsStart, u'.'));
    return true;
}

} // namespace

std::optional<CTokenForm> CPunctStringModel::Describe()
{
    CTokenForm form{ .isFixedToMainLanguage = true, .followsMainLanguage = true };
    form.alphabets.Body() = Analyzer().TextLanguage().interwordPunctuation;
    return form;
}

int CPunctStringModel::GetConfidence(int letterCount, bool /*withoutDictionary*/) const
{
    return ByLength({ 0, 30, 50, 100 }, letterCount);
}

void CPunctStringModel::FinishVariants(CVariantList& variants) const
{
    KeepIf(
        variants,
        [this](CContextVariant& variant) {
            // This has to come before the readers, which go by wordEnd. With 4 letters of which
            // the last can be a line break, wordEnd becomes 3.
            if (variant.letters.back().Offers(Unicode::NewLineSymbol))
                variant.wordEnd = variant.LetterCount() - 1;
            if (ReadKnownString(variant) || IsAssignedByRule(variant) || ReadLeader(variant)
                || ReadNumberSign(variant)) {
                variant.lengthWeightPercent = GetConfidence(variant.WordLength(), false);
                variant.flags.Set(ReadingFlag::DictionaryWord);
                return true;
            }
            // These two are in the alphabet only for the sake of the number signs.
            return !AnyOffers(variant.Word(), "N dg"_symbols);
        });
}

bool CPunctStringModel::ReadKnownString(CContextVariant& variant) const
{
    if (!HasIdentifierLanguage())
        return false;
    auto pattern = KnownStrings().FindPattern(variant, variant.wordStart, variant.wordEnd);
    // The spaced forms are a second choice, looked up only when no known string fits.
    if (!pattern && (Analyzer().IsLanguageActive("French"_language) || Analyzer().IsLanguageActive("Italian"_language)))
        pattern = SpacedPunctuation().FindPattern(variant, variant.wordStart, variant.wordEnd);
    if (!pattern)
        return false;
    const bool isLoneBullet = pattern->size() == 1 && BulletCharacters().Has(pattern->front());
    // Inside a line a single bullet character is not accepted as a known string. The test stands
    // before Write, so the variant is still untouched when the next reader gets it.
    if (isLoneBullet && !AttachedFragment()->flags.Has(WordFlag::StartsLine))
        return false;
    Write(variant, variant.wordStart, *pattern);
    return true;
}

} // namespace Kestrel
