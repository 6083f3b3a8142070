/*
 * Groups letters into classes and numbers the classes. CLetterEquivalence collects which letter
 * may be written for which and keeps that relation transitive as it grows. CLetterToReprTable then
 * gives mutual substitutes one code, and BuildSubstitutionRelation carries the one-way
 * substitutions that remain over to the codes. The equivalences must therefore be complete before
 * Build.
 */
#include "Context/Trigramms/Representatives.h"

#include "Graphemes/Languages/CharacterTools.h"

#include <algorithm>

namespace Kestrel {

LetterCode CRepresentativeCounter::Allocate()
{
    // Codes run from 1 to 79, as the count starts at 1 and 0 is taken.
    Vsk::Check(count_ < LetterCodeLimit, ERR_KS_TRIGRAMMS_TOO_MANY_REPRESENTATIVES, std::to_string(LetterCodeLimit));
    return static_cast<LetterCode>(count_++);
}

void CLetterEquivalence::AddEquivalence(char16_t letter, char16_t substitute)
{
    // Besides testing, this creates the entry of the letter, without which the loop below would
    // not reach it.
    if (letter == substitute || substitutes_[letter].Has(substitute))
        return;
    // A copy, since the loop may change the set of the substitute itself.
    const Vsk::CUnicodeSet added = GetClass(substitute);
    for (auto& [other, substitutes] : substitutes_) {
        // Whoever could be written as the letter can now also be written as all that is added.
        // With a to b known, adding b to c gives a the set b, c.
        if (other == letter || substitutes.Has(letter)) {
            substitutes |= added;
            // In a cycle a letter would become its own substitute; GetClass adds the letter
            // itself.
            substitutes.Remove(other);
        }
    }
}

void CLetterEquivalence::AddCaseEquivalences(const Vsk::CUnicodeSet& letters, LanguageId language)
{
    for (const char16_t letter : letters) {
        if (!SpecialCharacters().Has(letter))
            AddEquivalence(letter, Unicode::UnknownSymbol);
        for (const char16_t other : letters)
            if (std::ranges::any_of(Unicode::AllSymbolPositions, [&](Unicode::SymbolPosition position) {
                    return Unicode::AreCaseInsensitiveEqual(letter, other, language, position);
                }))
                AddEquivalence(letter, other);
        // Forms of several letters, or outside the given set, are left out.
        for (const std::u16string& form : GetWrittenForms(letter, language))
            if (form.size() == 1 && letters.Has(form[0]))
                AddEquivalence(letter, form[0]);
    }
}

void CLetterEquivalence::JoinAll(const Vsk::CUnicodeSet& letters)
{
    for (const char16_t letter : letters)
        for (const char16_t other : letters)
            AddEquivalence(letter, other);
}

Vsk::CUnicodeSet CLetterEquivalence::GetClass(char16_t letter) const
{
    const auto found = substitutes_.find(letter);
    Vsk::CUnicodeSet letters = found == substitutes_.end() ? Vsk::CUnicodeSet() : found->second;
    letters.Add(letter);
    return letters;
}

void CLetterEquivalence::ExtendSet(Vsk::CUnicodeSet& letters) const
{
    // Walks over a copy, because the set grows meanwhile. One pass is enough, as the classes are
    // transitive.
    for (const char16_t letter : letters.ToString())
        letters |= GetClass(letter);
}

void CLetterToReprTable::Build(CRepresentativeCounter& counter, const CLetterEquivalence& equivalence,
                               const Vsk::CUnicodeSet& letters)
{
    for (const char16_t letter : letters) {
        // Already coded as a member of an earlier class, perhaps in an earlier call.
        if (letters_.Has(letter))
            continue;
        const LetterCode code = counter.Allocate();
        for (const char16_t other : equivalence.GetClass(letter)) {
            // Only mutual substitutes share the code. If е may be written for ё but not the
            // reverse, each gets its own.
            if (equivalence.GetClass(other).Has(letter)) {
                codes_.GetOrCreate(other) = code;
                letters_.Add(other);
            }
        }
    }
}

CodeSet CLetterToReprTable::GetReprMask(const Vsk::CUnicodeSet& letters) const
{
    CodeSet mask;
    for (const char16_t letter : letters)
        mask.set(codes_[letter]);
    return mask;
}

std::string CLetterToReprTable::Encode(std::u16string_view text) const
{
    std::string codes;
    for (const char16_t letter : text)
        codes += static_cast<char>(codes_[letter]);
    return codes;
}

CodeRelation BuildSubstitutionRelation(const CLetterEquivalence& equivalence, const CLetterToReprTable& codes)
{
    CodeRelation relation;
    for (const char16_t letter : codes.Letters()) {
        for (const char16_t substitute : equivalence.GetClass(letter)) {
            // One-way substitutes need codes too, so the letters given to Build must include them;
            // ExtendSet adds them.
            VSK_ASSERT(codes[substitute] != 0);
            // Indexed by what is written, with bits for what may be meant: the row of е holds е
            // and ё, that of ё only ё.
            relation[codes[substitute]].set(codes[letter]);
        }
    }
    return relation;
}

std::vector<std::u16string> GetWrittenForms(char16_t letter, LanguageId language)
{
    std::vector<std::u16string> forms;
    for (const Unicode::SymbolPosition position : Unicode::AllSymbolPositions)
        for (const Unicode::Conversions conversions : Unicode::GetAllConversions())
            forms.push_back(Unicode::ConvertLetter(letter, language, conversions, position));
    return forms;
}

} // namespace Kestrel
