/*
 * Weighs two neighbouring readings and answers whether they belong together. The geometry is
 * looked at first: overlapping or wide gaps end the matter before the text is consulted. Then a
 * chain of tests on figures, punctuation and apostrophes runs until one of them binds the pair.
 * Some of these tests rewrite a misread letter in the caller's reading, so they are not mere
 * questions, and their order counts.
 */
#include "Context/Spaces/WordBinding.h"

#include "Context/Analyzer/ContextAnalyzer.h"
#include "Context/Models/CharacterSets.h"
#include "Context/Models/Model.h"
#include "Graphemes/Languages/CharacterTools.h"
#include "Graphemes/Shapes/NamedGridSets.h"
#include "Lines/Line.h"

namespace Kestrel {

namespace {

bool IsDigit(const CLetter& letter)
{
    return letter.IsConfinedTo(DigitCharacters());
}

bool IsStick(const CLetter& letter)
{
    return StickOrTGrids().Has(letter.grapheme);
}

bool IsNumberSeparator(const CLetter& letter)
{
    return letter.Offers(". , :"_symbols);
}

bool IsSpelledWord(const CContextVariant& variant)
{
    // Single letters are left out, since an "I" or "O" may just as well be a misread figure.
    return variant.IsDictionaryWord() && variant.WordLength() > 1;
}

bool IsAllPunctuation(const CContextVariant& variant)
{
    return AllOffer(
        variant.letters,
        R"(. , " ' ; : ) ( ! ? ] [ bl br - -- % dg (R) TM ... / _ ~ >> << ` "2 "3 '1 '2 '3 dag ddag prm >1 '4 as 2s 3s ,1 1s 0s +)"_symbols);
}

// "l23", or a lone stick that is no word.
bool IsStickAndDigits(const CContextVariant& variant)
{
    return IsStick(variant.letters[0]) && std::ranges::all_of(variant.Letters(1, variant.LetterCount()), IsDigit)
           && !(variant.LetterCount() == 1 && variant.IsDictionaryWord() && variant.letters[0].Offers("I |"_symbols));
}

bool IsCode(const CContextVariant& variant)
{
    const auto fits = [](const CLetter& letter) {
        return IsDigit(letter) || letter.Offers(LettersSets::UppercaseLetters())
               || letter.Offers(CharacterSets::Separators());
    };
    // At least one digit is required, so "AB1" is a code while "ABC" is not. A dictionary word of
    // several letters is none either.
    return !IsSpelledWord(variant) && std::ranges::all_of(variant.Word(), fits)
           && std::ranges::any_of(variant.Word(), IsDigit);
}

// Holds references to the request and to both readings, so it must not outlive them; DecideBinding
// uses it for a single call. The gap is measured once, at construction.
class CWordBinder {
public:
    explicit CWordBinder(const CBindingRequest& request)
        : request_(request),
          left_(request.left),
          right_(request.right),
          last_(left_.letters.back()),
          first_(right_.letters.front()),
          gap_(GapBetween(left_, right_)),
          analyzer_(left_.Analyzer())
    {
    }

    Binding Decide()
    {
        // The limits below are fractions of the x-height and mean nothing without one.
        if (first_.cell->Line().Params().flags.Has(LineFlag::HasSolidBlock) || request_.xHeight < 1)
            return Binding::Undecided;
        // This is the one way to the answer Separate. The other tests either bind or leave the gap
        // open.
        if (gap_ > request_.xHeight)
            return Binding::Separate;
        if (gap_ < 0 || left_.IsSmallCaps() || right_.IsSmallCaps() || last_.cell->Has(CellFlag::DropCapital)
            || IsWideGap())
            return Binding::Undecided;
        // "In 1991 12 men": the white beside a 1 can tear a number, but hardly as far apart as words.
        const bool mayBeTornNumber =
            request_.gapCount < MinUsualGaps || gap_ <= 0.9 * request_.meanGap || StandsAtPoint() || IsFigureDistance();
        // Evaluation stops at the first test that succeeds, so no later test rewrites letters of a
        // pair that is already bound. With four or more gaps and a mean of 20, a gap of 17 may lie
        // within a number, while one of 19 needs a point or the distance of figures to back it.
        const bool binds = (mayBeTornNumber && JoinNumber()) || IsAttachedPunctuation() || AreRowsOfOneFiller()
                           || IsContraction() || JoinElision() || IsRaisedTail()
                           || (mayBeTornNumber && CanWrite(u'1')
                               && (JoinOneToNumber() || JoinNumberToOne() || JoinOnes() || IsSplitCode()));
        return binds ? Binding::Bind : Binding::Undecided;
    }

private:
    // Fewer tell little of how far apart the words of the line stand.
    static constexpr int MinUsualGaps = 4;

    const CBindingRequest& request_;
    CContextVariant& left_;
    CContextVariant& right_;
    CLetter& last_;
    CLetter& first_;
    const int gap_;
    const CContextAnalyzer& analyzer_;

    bool CanWrite(char16_t c) const { return analyzer_.Alphabets().allCharacters.Has(c); }

    // With a mean of 20 and a deviation of 3, a gap above 15 counts.
    bool IsAsWideAsMost() const { return gap_ > 0.9 * request_.meanGap - request_.gapDeviation; }

    // The point of an amount or the colon of a time, which have much white beside them in many faces.
    bool StandsAtPoint() const
    {
        const auto isPoint = [](const CLetter& letter) { return letter.IsOnly(u'.') || letter.IsOnly(u':'); };
        return isPoint(last_) || isPoint(first_);
    }

    // "22:1 5": figures are equally wide in most faces, so where no space is between two, their middles are as far
    // apart as those of the others.
    bool IsFigureDistance() const
    {
        // The sum of both edges is twice the middle, so this is twice the distance between the
        // middles. The factor cancels out, as only such distances are compared.
        const auto getDistance = [](const CLetter& left, const CLetter& right) {
            const CRect before = left.cell->Box();
            const CRect after = right.cell->Box();
            return after.left + after.right - before.left - before.right;
        };
        if (!IsDigit(last_) || !IsDigit(first_))
            return false;
        int count = 0;
        int sum = 0;
        for (const CContextVariant* number : { &left_, &right_ }) {
            for (int i = 1; i < number->LetterCount(); ++i) {
                if (IsDigit(number->letters[i - 1]) && IsDigit(number->letters[i])) {
                    sum += getDistance(number->letters[i - 1], number->letters[i]);
                    ++count;
                }
            }
        }
        // The distance across the gap must be less than 1.25 times the average within the
        // readings, written without a division. In "22:1 5" just the pair "22" is measured: if it
        // gives 40, the gap must give less than 50. With no pair to measure, both sides are 0 and
        // the answer is no.
        return 4 * count * getDistance(last_, first_) < 5 * sum;
    }

    // A narrow letter in a wide body leaves more white beside it than a wide one.
    bool IsWideGap() const
    {
        const int height = request_.xHeight;
        // At an x-height of 20, a gap above 16 is wide whatever letters stand beside it.
        if (10 * gap_ > 8 * height)
            return true;
        const auto isWide = [](const CLetter& letter) {
            return !IsStick(letter) && (letter.cell->Box().IsEmpty() || letter.Aspect() > 0.6);
        };
        // A gap of up to half the mean is not wide, nor is one between two narrow letters, as
        // their own white may explain it.
        if (2 * gap_ <= request_.meanGap || (!isWide(last_) && !isWide(first_)))
            return false;
        // A "1" on the left is excepted because the white beside it imitates a space.
        const bool isUsualSpace =
            !last_.IsOnly(u'1') && gap_ > 3 * height / 5 && request_.gapCount >= MinUsualGaps && IsAsWideAsMost();
        const bool isPunctuation =
            left_.model->Is(ModelClass::PunctString) || right_.model->Is(ModelClass::PunctString);
        // Two wide letters need no more than the half of the mean tested above. Otherwise, at an
        // x-height of 20, the gap must exceed 12, or 14 beside a punctuation string unless it is a
        // usual space.
        return isUsualSpace || (isWide(last_) && isWide(first_)) || 10 * gap_ > (isPunctuation ? 7 : 6) * height;
    }

    // Replaces Latin, Cyrillic and Greek capitals that look like 0, 3 or 1, provided the alphabet
    // has that digit. Callers put this last in their conditions, so that a letter is not changed
    // when another condition fails. A letter that is a digit already passes untouched.
    bool ConvertToDigit(CLetter& letter) const
    {
        static constexpr std::pair<std::u16string_view, char16_t> LookAlikes[] = { { u"O\u041E\u039F", u'0' },
                                                                                   { u"\u0417", u'3' },
                                                                                   { u"I\u0406\u0399", u'1' } };
        for (const auto& [letters, digit] : LookAlikes)
            if (letters.find(letter.Character()) != letters.npos && CanWrite(digit))
                letter.alternatives = digit;
        return IsDigit(letter);
    }

    // Reads the letter as a digit unless it belongs to a word; `inward` is the way into its own reading.
    bool MakeDigit(CContextVariant& variant, int index, int inward) const
    {
        CLetter& letter = variant.letters[index];
        // A letter of a dictionary word is tested but not changed.
        if (IsSpelledWord(variant))
            return IsDigit(letter);
        const int inner = index + inward;
        // The "O" of "O5" has a digit behind it and may become 0; that of "OK" may not. A reading
        // of one letter has no inner neighbour to object. The text layer can veto the change only
        // in the right reading, where `inward` is positive.
        return (inner < 0 || inner == variant.LetterCount() || IsDigit(variant.letters[inner]))
               && !(inward > 0 && letter.IsVouchedByTextLayer()) && ConvertToDigit(letter);
    }

    // "3 .14", "1 234", and the "." that stands alone between two numbers.
    bool JoinNumber()
    {
        int leftIndex = left_.LetterCount() - 1;
        int rightIndex = 0;
        // The digits before a lone separator lie beyond this pair, so only the right side remains
        // to be checked. The next test is its mirror image.
        if (request_.hasDigitsBefore && leftIndex == 0 && IsNumberSeparator(last_))
            return MakeDigit(right_, rightIndex, 1);
        if (request_.hasDigitsAfter && right_.LetterCount() == 1 && IsNumberSeparator(first_))
            return MakeDigit(left_, leftIndex, -1);
        // Two plain numbers such as "25 37" are not joined here: there must be a separator, or a
        // stick with its extra white, at the gap.
        if (!IsNumberSeparator(last_) && !IsNumberSeparator(first_) && !IsStick(last_) && !IsStick(first_))
            return false;
        if (IsNumberSeparator(last_) && leftIndex > 0) {
            // "25, 1998"
            if (!StandsAtPoint() && IsAsWideAsMost() && gap_ > last_.cell->Line().SpaceThresholds().lower)
                return false;
            // Steps over the separator to the letter behind it: in "3. 14" the "3" is compared
            // with the "1".
            --leftIndex;
        } else if (IsNumberSeparator(first_) && right_.LetterCount() > 1) {
            ++rightIndex;
        }
        // One side must be a digit already before the other may be turned into one; otherwise two
        // misread letters could vouch for each other.
        if (IsDigit(left_.letters[leftIndex]))
            return IsDigit(right_.letters[rightIndex]) || MakeDigit(right_, rightIndex, 1);
        return IsDigit(right_.letters[rightIndex]) && MakeDigit(left_, leftIndex, -1);
    }

    bool IsAttachedPunctuation() const
    {
        // French and Italian printers put a space before most marks.
        const bool isSpacedOut = analyzer_.AllLanguages().Intersects("@French @Italian"_languages);
        // With these languages a colon or a closing quote after a gap proves nothing, and only the
        // marks in the shorter sets bind.
        const Vsk::CUnicodeSet& opening = isSpacedOut ? "bl"_symbols : "bl ( << >>"_symbols;
        const Vsk::CUnicodeSet& closing = isSpacedOut ? ". , br"_symbols : R"(. , ; : ! br ) << >> " ')"_symbols;
        if (analyzer_.IsRightToLeft()) {
            if (left_.model->IsRightToLeft() && first_.Offers(closing))
                return false;
            // Read from the right, such a bracket opens, and belongs to the word on its left.
            if (right_.model->IsRightToLeft() && last_.Offers(closing) && !last_.Offers("br ) << >>"_symbols))
                return true;
        }
        // The whole reading has to be punctuation, so ".5" is not drawn to the word before it by
        // its point.
        return (last_.Offers(opening) && IsAllPunctuation(left_))
               || (first_.Offers(closing) && IsAllPunctuation(right_));
    }

    bool AreRowsOfOneFiller() const
    {
        const std::span<const CLetter> before =
            left_.model->Is(ModelClass::PunctString) ? left_.letters : left_.Trailing();
        const std::span<const CLetter> after =
            right_.model->Is(ModelClass::PunctString) ? right_.letters : right_.Leading();
        // One of the rows needs at least five signs; the other may have a single one. Since
        // `after` is not empty, first_ is its first sign and serves as the pattern for both rows.
        return !before.empty() && !after.empty() && std::max(before.size(), after.size()) > 4
               && first_.Offers(CharacterSets::Fillers()) && AllOffer(before, first_.Character())
               && AllOffer(after, first_.Character());
    }

    bool IsOnlyApostropheBetween() const
    {
        // The sum of 1 means there is a single sign between the two words. It is the first letter
        // on the right if the word there starts at index 1, else the last letter on the left.
        return left_.Trailing().size() + right_.Leading().size() == 1
               && (right_.wordStart == 1 ? first_ : last_).Offers(u'\'');
    }

    // "don 't"
    bool IsContraction() const
    {
        // The length is tested before the front of the word is read, so an empty word is not
        // touched.
        return left_.IsDictionaryWord() && left_.model->Is(ModelClass::EnglishWord) && right_.WordLength() == 1
               && right_.Word().front().Offers("s S t T"_symbols) && IsOnlyApostropheBetween();
    }

    // "l' homme", "1 'homme"
    bool JoinElision()
    {
        if (!right_.model->Is(ModelClass::RomanicWord) || left_.WordLength() != 1 || !IsOnlyApostropheBetween())
            return false;
        CLetter& article = left_.Word().front();
        const Vsk::CUnicodeSet& elided = "l d s m t j L D S M T J"_symbols;
        // In "1 'homme" the stick is rewritten as "l", which then passes the test below. An
        // article that is one of the listed letters already is kept.
        if (!article.Offers(elided) && IsStick(article) && CanWrite(u'l'))
            article.alternatives = u'l';
        return article.Offers(elided);
    }

    // The number of a footnote.
    bool IsRaisedTail() const
    {
        // All letters on the right must be raised, with no punctuation in front, while the last
        // one on the left stands on the line.
        return last_.Position() == ScriptPosition::Normal && right_.wordStart == 0
               && std::ranges::count(right_.letters, ScriptPosition::Superscript, &CLetter::Position)
                      == right_.LetterCount();
    }

    // "l 23"
    bool JoinOneToNumber()
    {
        // A stick that is a dictionary word, such as "I", stays one unless it is a bar. Otherwise
        // a digit must follow, or the cell's top grapheme must be a 1, which then allows the first
        // letter on the right to be converted too.
        if (left_.LetterCount() != 1 || !IsStick(last_) || (left_.IsDictionaryWord() && !last_.IsOnly(u'|')))
            return false;
        // "1 October" has a letter there.
        if (!IsDigit(first_)
            && !(last_.cell->TopGrapheme() == "1"_grid && !IsSpelledWord(right_) && ConvertToDigit(first_)))
            return false;
        last_.alternatives = u'1';
        return true;
    }

    // "23 l", "A- l2"
    bool JoinNumberToOne()
    {
        if (!IsStickAndDigits(right_))
            return false;
        // An em dash counts only if the word after it has no more than one letter; other
        // separators count before longer numbers as well.
        const bool isAfterDash =
            last_.Offers(CharacterSets::Separators()) && !(last_.IsOnly(u'—') && right_.WordLength() > 1);
        if (!IsDigit(last_) && !isAfterDash
            && !(first_.cell->TopGrapheme() == "1"_grid && !IsSpelledWord(left_) && ConvertToDigit(last_)))
            return false;
        // Written only after all the tests, so a pair that fails keeps its stick.
        first_.alternatives = u'1';
        return true;
    }

    // "l l"
    bool JoinOnes()
    {
        // The right side may be longer: "l l23" becomes "1" and "123".
        if (left_.LetterCount() != 1 || !IsStickAndDigits(left_) || !IsStickAndDigits(right_))
            return false;
        last_.alternatives = first_.alternatives = u'1';
        return true;
    }

    // "AB1 2C"
    bool IsSplitCode() const
    {
        // Changes no letters. Both halves need a digit of their own, so "AB1 CD" is not bound
        // here, and there must be a stick at the gap to account for the white.
        return (IsStick(last_) || IsStick(first_)) && left_.Trailing().empty() && right_.wordStart == 0 && IsCode(left_)
               && IsCode(right_);
    }
};

} // namespace

// Both readings need at least one letter, since their ends are read without a check. Corrections
// go straight into the caller's readings.
Binding DecideBinding(const CBindingRequest& request)
{
    VSK_ASSERT(!request.left.HasAmbiguousLetter() && !request.right.HasAmbiguousLetter());
    return CWordBinder(request).Decide();
}

// Negative when the boxes of the two cells overlap.
int GapBetween(const CContextVariant& left, const CContextVariant& right)
{
    return right.letters.front().cell->Box().left - left.letters.back().cell->Box().right;
}

} // namespace Kestrel
