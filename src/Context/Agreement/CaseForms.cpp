/*
 * Offers the consistent spellings of a word whose letters are still open between cases. The word
 * is cut at separators into segments, and each segment notes which of three forms its letters
 * could take. Patterns that give a form to each segment are then tried in turn, and one that all
 * segments can follow adds a copy of the variant with its letters restricted to match. The source
 * variant is left unchanged.
 */
#include "Context/Agreement/CaseForms.h"

#include "Context/Models/CharacterSets.h"
#include "Context/Variants/LetterCaseSets.h"

namespace Kestrel {

namespace {

// Single bits, so that a segment can hold several possible forms at once.
enum class CaseForm { Lower = 0x1, Upper = 0x2, Capitalized = 0x4 };

// A part of the word between separators.
struct CSegment {
    int start = 0;
    int end = 0;
    Vsk::CFlags<CaseForm> possible;
    // Its letters allow nothing but the one possible form.
    bool isSettled = false;
};

// The offset counts from the start of the segment. After its first letter a capitalized segment
// follows the same rule as a lower one, and caseless characters such as digits fit there and in
// both other forms.
const Vsk::CUnicodeSet& AllowedIn(CaseForm form, int offset, int length)
{
    if (form == CaseForm::Capitalized && offset == 0)
        return LetterCaseSet(length == 1 ? CaseMask::Title : CaseMask::UpperOrTitle);
    return LetterCaseSet(form == CaseForm::Upper ? CaseMask::UpperOrCaseless : CaseMask::LowerOrCaseless);
}

// Some letter must have the case that the form is named for.
bool CanShow(CaseForm form, std::span<const CLetter> letters)
{
    // Without a small letter after the first, a longer segment could not be told from one in
    // capitals. The segment must not be empty here, which SplitIntoSegments sees to.
    if (form == CaseForm::Capitalized)
        return letters.size() == 1 || AnyOffers(letters.subspan(1), LettersSets::LowercaseLetters());
    return AnyOffers(letters,
                     form == CaseForm::Upper ? LettersSets::UppercaseLetters() : LettersSets::LowercaseLetters());
}

CSegment MakeSegment(const CContextVariant& variant, int start, int end)
{
    CSegment segment{ start, end };
    for (const CaseForm form : { CaseForm::Lower, CaseForm::Upper, CaseForm::Capitalized }) {
        bool isOffered = CanShow(form, variant.Letters(start, end));
        bool isConfined = true;
        // The loop stops at the first letter that cannot take the form, so isConfined means
        // something only if isOffered is still true. A segment such as 12 shows no case and ends
        // up with no possible form, which keeps any pattern from matching its word.
        for (int i = start; i < end && isOffered; ++i) {
            const Vsk::CUnicodeSet& allowed = AllowedIn(form, i - start, end - start);
            isOffered = variant.letters[i].Offers(allowed);
            isConfined &= variant.letters[i].IsConfinedTo(allowed);
        }
        segment.possible.Set(form, isOffered);
        segment.isSettled |= isOffered && isConfined;
    }
    return segment;
}

std::vector<CSegment> SplitIntoSegments(const CContextVariant& variant)
{
    std::vector<CSegment> segments;
    int start = variant.wordStart;
    // The index runs one past the last letter to close the final segment. A letter that merely
    // offers a separator among others also cuts; it belongs to no segment and keeps its
    // alternatives. Two separators in a row leave no empty segment.
    for (int i = start; i <= variant.wordEnd; ++i) {
        if (i == variant.wordEnd || variant.letters[i].Offers(CharacterSets::Separators())) {
            if (start < i)
                segments.push_back(MakeSegment(variant, start, i));
            start = i + 1;
        }
    }
    return segments;
}

template <class FormOf>
void TryPattern(const CContextVariant& variant, std::span<const CSegment> segments, FormOf formOf, CVariantList& result)
{
    if (!std::ranges::all_of(segments, [&](const CSegment& segment) { return segment.possible.Has(formOf(segment)); }))
        return;
    // Segments hold indices, not letters, so they apply to the copy as well.
    CContextVariant& copy = result.emplace_back(variant);
    for (const CSegment& segment : segments)
        for (int i = segment.start; i < segment.end; ++i)
            copy.letters[i].RestrictTo(AllowedIn(formOf(segment), i - segment.start, segment.end - segment.start));
}

} // namespace

void AddCaseForms(const CContextVariant& variant, CVariantList& result)
{
    using enum CaseForm;
    const std::vector<CSegment> segments = SplitIntoSegments(variant);
    // This also covers a word without any segment, for which all_of is true.
    if (std::ranges::all_of(segments, &CSegment::isSettled))
        return;
    for (const CaseForm form : { Lower, Upper, Capitalized })
        TryPattern(
            variant, segments, [form](const CSegment&) { return form; }, result);
    if (segments.size() < 2)
        return;

    // The first segment is known by its address, so the predicate must get the elements themselves
    // and not copies.
    TryPattern(
        variant, segments, [&](const CSegment& s) { return &s == &segments.front() ? Capitalized : Lower; }, result);
    const auto capitalizedIfPossible = [](const CSegment& s) {
        return s.possible.Has(Capitalized) ? Capitalized : Upper;
    };
    // Mixed forms such as Anti-NATO. If all segments chose the same form, the loop above has
    // already tried it.
    if (std::ranges::adjacent_find(segments, std::ranges::not_equal_to(), capitalizedIfPossible) != segments.end())
        TryPattern(variant, segments, capitalizedIfPossible, result);
}

} // namespace Kestrel
