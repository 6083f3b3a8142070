// Penalties for punctuation and scripts that do not belong where a reading has them.
#include "Context/Comparison/Rules/Rules.h"

#include "Context/Analyzer/ContextAnalyzer.h"
#include "Context/Models/Model.h"
#include "Context/Variants/CharacterPairSet.h"
#include "Graphemes/Languages/CharacterTools.h"
#include "Graphemes/Shapes/NamedGridSets.h"

namespace Kestrel::Rules {

namespace {

// Each of the two flags costs 5, so a reading with bad punctuation on both sides of its word gets
// -10 and one with neither flag gets 0.
int BadPunctuatorsBonus(const CRuleScope&, const CComparisonRecord& record)
{
    const CContextVariant& variant = *record.variant;
    return -5 * (variant.Has(ReadingFlag::BadLeadingPunctuation) + variant.Has(ReadingFlag::BadTrailingPunctuation));
}

// "wo®d"
int BadInnerPunctBonus(const CRuleScope&, const CComparisonRecord& record)
{
    if (!record.variant->model->Is(ModelClass::UnmodelWord))
        return 0;
    int penalty = 0;
    // Stays empty until the first letter is met, so signs that stand before it are not counted.
    std::optional<int> signsSinceLetter;
    for (const CLetter& letter : record.variant->letters) {
        // Worked out before the counter is touched below. A cell that offers both a letter and a
        // sign is therefore first charged as the letter that closes earlier signs, and then counts
        // as a sign itself, unless it is the first letter.
        const bool isSign =
            signsSinceLetter
            && (letter.Offers("нм (R) (c) TM & % pm < > bl br !1 ?1"_symbols) || letter.Offers(BulletCharacters()));
        // Signs are charged only when a later letter closes them, so those at the end of the word
        // cost nothing. In "wo®d" the "w" starts the count at 0, the sign raises it to 1, and the
        // "d" adds 3 and sets it back to 0.
        if (letter.Offers(LettersSets::Letters()))
            penalty += 3 * std::exchange(signsSinceLetter, 0).value_or(0);
        if (isSign)
            ++*signsSinceLetter;
    }
    return -penalty;
}

// A dictionary word must not be won by taking a large blot for a dot, or a clear comma for something else.
int SubstitutedPunctBonus(const CRuleScope& scope, const CComparisonRecord& record)
{
    if (!record.variant->IsDictionaryWord() || scope.analyzer.HasOption(ContextOption::NoCorrections))
        return 0;
    // The reference height of the reading comes first, and the x-height of the fragment serves
    // when there is none above 0.
    const int height = scope.ReferenceHeight(record) > 0 ? scope.ReferenceHeight(record) : scope.fragment.XHeight();
    int penalty = 0;
    for (const CLetter& letter : record.variant->letters) {
        const CRect& box = letter.cell->Box();
        // With a height of 30, an unknown shape that is 10 or more pixels on its longer side is
        // too large to be read as a mere apostrophe or dot. The penalty of 50 is given for each
        // such letter.
        if (letter.grapheme == UnknownGrid && std::max(box.Width(), box.Height()) >= height / 3
            && (letter.IsOnly(u'\'') || letter.IsOnly(u'.')))
            penalty += 50;
        // This test does not depend on the one above, so one reading can gather both penalties.
        if (letter.cell->Has(CellFlag::CertainComma) && !letter.Offers(u','))
            penalty += 5;
    }
    return -penalty;
}

// Looks at each letter together with the one before it and takes 5 for each pair whose
// alternatives satisfy the pair set. Three letters that form two such pairs give -10. Readings of
// fewer than two letters have no pair, and a model without an identifier language is not
// penalized.
int BadPunctPairBonus(const CRuleScope&, const CComparisonRecord& record)
{
    const std::vector<CLetter>& letters = record.variant->letters;
    int pairs = 0;
    for (size_t i = 1; i < letters.size(); ++i)
        pairs += SymbolPairs().HasAllPairs(letters[i - 1].alternatives, letters[i].alternatives);
    return pairs > 0 && record.variant->model->HasIdentifierLanguage() ? -5 * pairs : 0;
}

// "(word]"
int MismatchedPunctBonus(const CRuleScope&, const CComparisonRecord& record)
{
    // The two tables run in parallel: the index is the kind of bracket or quote, so a new entry
    // must go in the same place in both. The angle quotes stand on both sides in both directions,
    // which lets either one open and either one close.
    static constexpr std::u16string_view Opening[] = { u"(", u"[", u"{", u"<", u"«»", u"\"„", u"'" };
    static constexpr std::u16string_view Closing[] = { u")", u"]", u"}", u">", u"«»", u"\"", u"'" };
    // Gives the kind for the first letter in the walk that offers a listed mark. If that letter
    // offers several, the one earliest in the table wins.
    const auto kindOfFirst = [](auto letter, auto end,
                                std::span<const std::u16string_view> kinds) -> std::optional<size_t> {
        for (; letter != end; ++letter) {
            for (size_t kind = 0; kind < kinds.size(); ++kind)
                if (letter->alternatives.find_first_of(kinds[kind]) != std::u16string::npos)
                    return kind;
        }
        return std::nullopt;
    };
    const CContextVariant& variant = *record.variant;
    // The leading marks are walked backwards and the trailing ones forwards, so both searches
    // start next to the word and nested marks are compared from the inside out.
    const auto opening = kindOfFirst(variant.Leading().rbegin(), variant.Leading().rend(), Opening);
    const auto closing = kindOfFirst(variant.Trailing().begin(), variant.Trailing().end(), Closing);
    // A mark on one side only is no mismatch. "(word]" gives kinds 0 and 1 and costs 5.
    return opening && closing && opening != closing && variant.model->HasIdentifierLanguage() ? -5 : 0;
}

// A dot or a sliver cut from a letter through its ink.
int CuttedNarrowPunctBonus(const CRuleScope& scope, const CComparisonRecord& record)
{
    if (!scope.lineFlags.Has(TextType::Typewriter) && !record.variant->model->Is(ModelClass::UnmodelWord))
        return 0;
    const int height = scope.fragment.XHeight();
    return SumOverCells(record.variant->letters, [&](const CLetter& letter) {
        const CImageRecognizer& cell = *letter.cell;
        // Small means a known small grid, or a box at most a third of the x-height wide and half
        // of it high. At an x-height of 30 that is 10 by 15. Multiplying instead of dividing
        // avoids rounding.
        const bool isSmall = SmallPunctuationGrids().Has(letter.grapheme)
                             || (3 * cell.Box().Width() <= height && 2 * cell.Box().Height() <= height);
        // Each end of the cell flagged for ink costs 5, so one small cell can lose 10. A cell
        // without an image is left alone.
        return isSmall && cell.Has(CellFlag::HasImage)
                   ? -5 * (cell.Has(CellFlag::InkAtStart) + cell.Has(CellFlag::InkAtEnd))
                   : 0;
    });
}

// "----—----" is a row of hyphens.
int BrokenRepeatSequenceBonus(const CRuleScope&, const CComparisonRecord& record)
{
    // Paired with the star, this makes each letter that does not offer a star count as an
    // intruder.
    constexpr char16_t AnyOther = 0;
    static constexpr std::pair<char16_t, char16_t> Intruders[] = {
        { u'-', u'—' }, { u'-', u'_' }, { u'_', u'—' }, { u'\'', u'"' },    { u'=', u'≡' },
        { u'<', u'«' }, { u'>', u'»' }, { u'.', u'…' }, { u'*', AnyOther },
    };
    const CContextVariant& variant = *record.variant;
    // Fewer than five letters are too few to be judged as a row.
    if (variant.LetterCount() < 5)
        return 0;
    for (const auto& [repeated, intruder] : Intruders) {
        int repeats = 0;
        int intrusions = 0;
        // A letter that offers the repeated character counts as a repeat even if it offers the
        // intruder too.
        for (const CLetter& letter : variant.letters)
            if (letter.Offers(repeated))
                ++repeats;
            else
                intrusions += intruder == AnyOther || letter.Offers(intruder);
        // The first pair whose repeated character fills more than two thirds of the reading
        // decides, and later pairs are not tried. In "----—----" there are 8 hyphens among 9
        // letters, 24 against 18, and one dash, which gives -6.
        if (3 * repeats > 2 * variant.LetterCount())
            return -6 * intrusions;
    }
    return 0;
}

// A lone raised ring is a degree sign.
int BadSingleSuperscriptBonus(const CRuleScope&, const CComparisonRecord& record)
{
    const std::vector<CLetter>& letters = record.variant->letters;
    int rings = 0;
    for (size_t i = 0; i < letters.size(); ++i) {
        // A ring counts only when neither neighbour is raised, so a zero inside a longer
        // superscript is not taken for a degree sign. The ends of the reading count as neighbours
        // that are not raised.
        rings += IsRaised(letters[i]) && letters[i].IsConfinedTo("0 O o _О _о"_symbols)
                 && (i == 0 || !IsRaised(letters[i - 1])) && (i + 1 == letters.size() || !IsRaised(letters[i + 1]));
    }
    return rings > 0 && record.variant->model->HasIdentifierLanguage() ? -3 * rings : 0;
}

// The sum of `value` over the runs of letters that are all raised or all lowered.
template <class Value>
int SumOverScripts(std::span<const CLetter> letters, Value value)
{
    int sum = 0;
    // Each run holds at least its own first letter, so the loop moves on every time and `value`
    // never gets an empty span. A raised run next to a lowered one makes two runs, and runs on the
    // line add nothing.
    for (auto start = letters.begin(), end = start; start != letters.end(); start = end) {
        end = std::find_if(start, letters.end(),
                           [&](const CLetter& letter) { return letter.Position() != start->Position(); });
        sum += IsOnLine(*start) ? 0 : value(std::span(start, end));
    }
    return sum;
}

// The charge is for each run and not for each letter: two raised letters side by side cost 5, but
// 10 when a letter on the line parts them.
int UnmodelSuperscriptBonus(const CRuleScope&, const CComparisonRecord& record)
{
    if (!record.variant->model->Is(ModelClass::UnmodelWord))
        return 0;
    return SumOverScripts(record.variant->Word(), [](std::span<const CLetter>) { return -5; });
}

// In a formula a script of digits alone is free. One that mixes digits with something else costs
// 7, more than the 4 for a script without digits.
int FormulaSuperscriptBonus(const CRuleScope&, const CComparisonRecord& record)
{
    if (!record.variant->model->Is(ModelClass::Formula))
        return 0;
    return SumOverScripts(record.variant->Word(), [](std::span<const CLetter> script) {
        return AllConfinedTo(script, DigitCharacters()) ? 0 : AnyOffers(script, DigitCharacters()) ? -7 : -4;
    });
}

// A raised number before a word opens a footnote, and so a line.
int SuperscriptNumberPrefixBonus(const CRuleScope& scope, const CComparisonRecord& record)
{
    const std::span<const CLetter> prefix = record.variant->Leading();
    // all_of holds for an empty prefix too, so it is left to the digit test to turn away a reading
    // that has nothing before its word.
    if (!std::ranges::all_of(prefix, IsRaised) || !AnyOffers(prefix, DigitCharacters()))
        return 0;
    const int nonDigits =
        std::ranges::count_if(prefix, [](const CLetter& letter) { return !letter.Offers(DigitCharacters()); });
    // A raised "1)" loses 2 for the bracket, and 5 more when the fragment does not start a line:
    // -2 or -7.
    return -2 * nonDigits - (scope.fragment.flags.Has(WordFlag::StartsLine) ? 0 : 5);
}

// "1'homme", "1.arge": a stick taken for a digit because a mark follows it.
int NumberApostropheWordBonus(const CRuleScope& scope, const CComparisonRecord& record)
{
    // Other models are not judged, nor is text whose main language is Dutch.
    if (!record.variant->model->IsAny({ ModelClass::LangDigitWord, ModelClass::UnmodelWord })
        || scope.analyzer.MainLanguage() == "Dutch"_language)
        return 0;
    const auto hasMarkAfterDigits = [](auto begin, auto end) {
        const auto mark =
            std::find_if(begin, end, [](const CLetter& letter) { return !letter.IsConfinedTo(DigitCharacters()); });
        // The distance is tested first because the mark and the letter after it are read next. In
        // "1'homme" the scan stops at the apostrophe and finds "h" behind it, while in "1'2" a
        // digit follows and nothing is charged.
        return end - mark > 1 && mark->Offers("' ."_symbols) && !mark[1].IsConfinedTo(DigitCharacters());
    };
    const std::span<const CLetter> word = record.variant->Word();
    // The reverse scan finds the same pattern at the end of the word. A hit from both directions
    // still costs only 2.
    return hasMarkAfterDigits(word.begin(), word.end()) || hasMarkAfterDigits(word.rbegin(), word.rend()) ? -2 : 0;
}

} // namespace

// The rules above are local to this file, so a rule takes part only when it is listed here. The
// array is static, which keeps the returned span valid after the call.
std::span<const BonusRule> PunctuationBonuses()
{
    static constexpr BonusRule Table[] = {
        BadPunctuatorsBonus,     BadInnerPunctBonus,      SubstitutedPunctBonus,        BadPunctPairBonus,
        MismatchedPunctBonus,    CuttedNarrowPunctBonus,  BrokenRepeatSequenceBonus,    BadSingleSuperscriptBonus,
        UnmodelSuperscriptBonus, FormulaSuperscriptBonus, SuperscriptNumberPrefixBonus, NumberApostropheWordBonus,
    };
    return Table;
}

} // namespace Kestrel::Rules
