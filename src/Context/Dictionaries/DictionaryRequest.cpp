/*
 * Turns a reading into the words a dictionary is asked about, and fits the answers back onto its
 * letters. The constructor drops line breaks, reverses right-to-left words and, where a Thai vowel
 * may be printed as two signs, adds a second, composed word. MakeResult undoes these steps on the
 * answer's text and joints, so that both count the reading's own letters.
 */
#include "Context/Dictionaries/DictionaryRequest.h"

#include "Context/Models/LetterMatching.h"
#include "Context/Models/Model.h"
#include "Platform/Vsk/Arithmetic.h"

namespace Kestrel {

namespace {

// The Thai vowel sara am is printed as a ring above one letter and a hook after it.
constexpr char16_t SaraAm = u'\u0E33';
constexpr char16_t Nikhahit = u'\u0E4D';
constexpr char16_t SaraAa = u'\u0E32';
// The closing zero ends the sequence.
constexpr char16_t PrintedSaraAm[] = { Nikhahit, SaraAa, 0 };

bool Holds(std::u16string_view alternatives, char16_t c)
{
    return alternatives.find(c) != alternatives.npos;
}

bool MayBeSaraAm(std::u16string_view first, std::u16string_view second)
{
    return Holds(first, Nikhahit) && Holds(second, SaraAa) && !Holds(second, SaraAm);
}

void Insert(Morphology::CAnswer& answer, int index, char16_t c)
{
    answer.text.insert(index, 1, c);
    // After an insertion at 3, a joint starting at 4 moves to 5, and one at 3 with a length moves
    // to 4, but an empty one at 3 stays.
    for (Morphology::CJoint& joint : answer.joints)
        joint.start += joint.start > index || (joint.start == index && joint.length > 0);
}

void Reverse(Morphology::CAnswer& answer)
{
    std::ranges::reverse(answer.text);
    std::ranges::reverse(answer.joints);
    // In a text of 10, a joint at 2 of length 3 ends up at 5, since its old end becomes its start.
    for (Morphology::CJoint& joint : answer.joints)
        joint.start = static_cast<int>(answer.text.size()) - joint.start - joint.length;
}

} // namespace

CDictionaryRequest::CDictionaryRequest(const CContextVariant& variant) : variant_(variant)
{
    std::vector<std::u16string_view>& word = words_[0];
    word.reserve(variant.WordLength());
    for (const CLetter& letter : variant.Word())
        if (!letter.Offers(Unicode::NewLineSymbol))
            word.push_back(letter.alternatives);
    VSK_ASSERT(!word.empty());
    if (variant.model->IsRightToLeft())
        std::ranges::reverse(word);
    if (std::ranges::adjacent_find(word, MayBeSaraAm) != word.end())
        ComposeThaiVowels();
}

void CDictionaryRequest::ComposeThaiVowels()
{
    for (const std::u16string_view alternatives : words_[0]) {
        std::u16string letter(alternatives);
        if (!composedLetters_.empty() && MayBeSaraAm(composedLetters_.back(), letter)) {
            // The ring leaves the first letter, which vanishes if it held nothing else. Other
            // alternatives of both letters stay possible.
            std::erase(composedLetters_.back(), Nikhahit);
            if (composedLetters_.back().empty())
                composedLetters_.pop_back();
            std::erase(letter, SaraAa);
            letter += SaraAm;
        }
        composedLetters_.push_back(std::move(letter));
    }
    // The views are taken only now, as a growing vector would move the strings they point into.
    words_[1].assign(composedLetters_.begin(), composedLetters_.end());
}

std::optional<CDictionaryResult> CDictionaryRequest::MakeResult(Morphology::CAnswer answer, int dictionaryWeight,
                                                                LanguageId language) const
{
    if (variant_.model->IsRightToLeft())
        Reverse(answer);
    const std::span<const CLetter> word = variant_.Word();
    // Insertions lengthen the answer as the loop runs, so its size must be read anew on each pass.
    for (int i = 0; i < std::ssize(word) && i < std::ssize(answer.text); ++i) {
        if (word[i].Offers(Unicode::NewLineSymbol)) {
            Insert(answer, i, Unicode::NewLineSymbol);
        } else if (answer.text[i] == SaraAm && !word[i].Offers(SaraAm)
                   && CanStartWith(word.subspan(i), PrintedSaraAm)) {
            answer.text[i] = SaraAa;
            Insert(answer, i, Nikhahit);
        }
    }
    // An answer of another length cannot be matched letter by letter.
    if (answer.text.size() != word.size())
        return std::nullopt;
    // The dictionary's weight is a percentage: 50 at 80 becomes 40.
    answer.weight = Vsk::RoundDivideAwayFromZero(answer.weight * dictionaryWeight, 100);
    return CDictionaryResult{ std::move(answer), language };
}

} // namespace Kestrel
