/*
 * Walks the words of a line in order and lists the gaps between their letters, with one more at
 * each end of the line. Each gap between letters is classified from the marks on its cut, the
 * dictionary, the kind of print and its width. Verdicts that are certain at once are stored apart
 * with a copy of the gap, as are words close to the next, and nothing is written to the words
 * until CLineGaps::Settle is called. A line break inside a word ends the walk, except in Thai and
 * Korean. The order of the words matters, because a spaced-out word changes how later digits are
 * treated.
 */
#include "Context/Spaces/GapCollector.h"

#include "Context/Models/CharacterSets.h"
#include "Context/Models/Model.h"
#include "Graphemes/Languages/CharacterTools.h"
#include "Graphemes/Shapes/NamedGridSets.h"
#include "Lines/Graph/LineFragment.h"
#include "Lines/Graph/Overhangs.h"

namespace Kestrel {

namespace {

// Puts the outer edge of the first and last gap far outside the line, so that they have a position
// although they have only one letter.
constexpr int BeyondLine = 65534;

bool IsThaiOrKorean(LanguageId language)
{
    return ThaiLanguages().Has(language) || KoreanLanguages().Has(language);
}

bool IsItalic(const CContextFragment& word)
{
    return word.LineFlags().Has(TextType::Italic);
}

bool IsLetter(const CGapSide& side)
{
    return LettersSets::Letters().Has(side.Character());
}

bool IsSpaceCandidate(const CLetter& letter)
{
    return letter.flags.Has(LetterFlag::SpaceCandidateBefore);
}

// Gothic print sets a thin space before punctuation.
bool IsBeforeGothicPunctuation(const CSpaceGap& gap)
{
    return gap.left.word->LineFlags().Has(TextType::Gothic) && IsLetter(gap.left)
           && ". , : ; ! ?"_symbols.Has(gap.right.Character());
}

GothicSpacing GetSpacingAt(const CImageSplitter& cut)
{
    // Ink is checked first, so that a cut through it is not asked for its gap.
    return cut.CrossesInk() ? GothicSpacing::None : cut.Gap().gothicSpacing;
}

// Needs at least one word, because with fewer than ten letters to measure it falls back on the
// typical letter widths, averaged over the number of words.
int ComputeAverageWidth(std::span<CContextFragment* const> words)
{
    constexpr int MinLetters = 10;
    int expected = 0;
    int sum = 0;
    int count = 0;
    for (const CContextFragment* word : words) {
        expected += word->Start().Cut().Fragment().TypicalLetterWidth();
        for (const CLetter& letter : word->Best().letters) {
            // Letters whose width is not typical are left out, as they would shift the mean:
            // italics, drop capitals, raised or lowered signs, ligatures and narrow shapes.
            if (!IsItalic(*word) && !letter.cell->Has(CellFlag::DropCapital) && !letter.cell->Box().IsEmpty()
                && !letter.Chosen().flags.HasAny(ScriptPositionFlags | VariantFlag::Assigned) && !letter.IsLigature()
                && !NarrowOrBracketGrids().Has(letter.grapheme)) {
                sum += letter.cell->Box().Width();
                ++count;
            }
        }
    }
    return count >= MinLetters ? Vsk::RoundDivide(sum, count) : expected / static_cast<int>(words.size());
}

// Two words of some length rather than the halves of a spaced-out one.
bool AreLongEnough(const CContextVariant& left, const CContextVariant& right)
{
    const auto countCells = [](const CContextVariant& reading) {
        return SumOverCells(reading.Word(), [](const CLetter&) { return 1; });
    };
    // Words of 2 and 4 cells pass, but two words of 3 do not.
    const auto [fewer, more] = std::minmax({ countCells(left), countCells(right) });
    return fewer >= 2 && more >= 4;
}

class CGapCollector {
public:
    CGapCollector(std::span<CContextFragment* const> words, int xHeight)
        : words_(words), xHeight_(xHeight), averageWidth_(ComputeAverageWidth(words))
    {
    }

    CLineGaps Collect()
    {
        for (size_t index = 0; index < words_.size(); ++index)
            if (!AddWord(words_[index], index + 1 < words_.size() ? words_[index + 1] : nullptr))
                break;
        // Taken before the list is moved away. Without a line break the first line is the whole
        // list.
        const size_t firstLineCount = firstLineCount_.value_or(gaps_.size());
        return { std::move(gaps_), firstLineCount, std::move(settled_), std::move(closeToNext_) };
    }

private:
    // Looks only at the current line. Gaps listed before lineStart_ belong to earlier lines and
    // stay.
    bool IsListEmpty() const { return gaps_.size() == lineStart_; }
    void EmptyList() { gaps_.resize(lineStart_); }
    void AddLineStart(CGapSide letter)
    {
        gaps_.push_back({ .start = -BeyondLine, .end = letter.Cell().Box().left, .right = letter });
    }
    void AddLineEnd(CGapSide letter)
    {
        gaps_.push_back({ .start = letter.Cell().Box().right, .end = BeyondLine, .left = letter });
    }

    // Returns whether to go on.
    bool AddWord(CContextFragment* word, CContextFragment* nextWord)
    {
        const CContextVariant& reading = word->Best();
        const auto isNewLine = [&](int index) { return reading.letters[index].grapheme == "NewLine"_grid; };
        for (int index = 0; index < reading.LetterCount(); ++index) {
            if (!isNewLine(index)) {
                // The first letter after a line break opens the new line even in the middle of a
                // word, so it gets a line start and not a gap to the letter before the break.
                if (IsListEmpty())
                    AddLineStart({ word, index });
                else if (index > 0 && reading.StartsGroup(index))
                    AddGap({ word, index - 1 }, { word, index });
            } else if (index == 0 || IsListEmpty() || reading.model->IsRightToLeft()) {
                // Nothing before the break is kept for this line, and the next letter starts it
                // afresh. Verdicts already settled are not withdrawn.
                EmptyList();
            } else {
                AddLineEnd({ word, index - 1 });
                // Returning false makes Collect stop, so the rest of this word and the words after
                // it are not listed.
                if (!IsThaiOrKorean(reading.model->GetLanguageId()))
                    return false;
                // Only the first break sets the count. If 12 gaps are listed by then, it stays 12
                // however many breaks follow.
                firstLineCount_ = firstLineCount_.value_or(gaps_.size());
                lineStart_ = gaps_.size();
            }
        }
        // When the word ends with a line break the list of the current line is empty, and neither
        // a gap to the next word nor a line end is added.
        const CGapSide last{ word, reading.LetterCount() - 1 };
        if (!IsListEmpty() && nextWord) {
            AddGap(last, { nextWord, 0 });
            if (MayJoinWords(gaps_.back()))
                closeToNext_.push_back(word);
        } else if (!IsListEmpty()) {
            AddLineEnd(last);
        }
        return true;
    }

    bool MayJoinWords(const CSpaceGap& gap) const
    {
        const auto mayBePart = [](const CContextFragment& word) {
            // A dictionary word of five letters or more is taken to be complete.
            return !IsItalic(word) && !(word.Best().LetterCount() >= 5 && word.Best().IsDictionaryWord());
        };
        // At an average width of 30, words up to 12 apart may belong together. An average of 0
        // would give no measure.
        return averageWidth_ != 0 && mayBePart(*gap.left.word) && mayBePart(*gap.right.word)
               && gap.EffectiveWidth() <= 2 * averageWidth_ / 5;
    }

    void AddGap(CGapSide left, CGapSide right)
    {
        const auto describe = [](const CGapSide& side) {
            return CLetterBesideGap{ side.Letter().grapheme, side.Cell().Box().Width(), IsItalic(*side.word) };
        };
        // The reference stays valid until the decision is stored, because the steps in between add
        // only to the settled list.
        CSpaceGap& gap = gaps_.emplace_back(CSpaceGap{
            .start = left.Cell().Box().right,
            .end = right.Cell().Box().left,
            .allowance = GetOverhangAllowance(describe(left), describe(right)),
            .isThaiOrKorean = IsThaiOrKorean(left.Letter().language) && IsThaiOrKorean(right.Letter().language),
            .left = left,
            .right = right });
        // The digit one stands in a wide cell, so the gaps beside it say nothing.
        if (!SettleDigitGap(gap) && !left.Letter().IsOnly(u'1') && !right.Letter().IsOnly(u'1'))
            gap.decision = gap.IsInsideWord() ? ClassifyInnerGap(gap) : ClassifyOuterGap(gap);
    }

    GapDecision Settle(const CSpaceGap& gap, bool isSpace)
    {
        // The copy is made before the listed gap receives its decision. Closing the listed gap
        // leaves the verdict to the settled copy.
        settled_.push_back({ gap, isSpace });
        return GapDecision::Closed;
    }

    // Returns true when the gap is not to be classified any further, even if no verdict was
    // stored. The listed gap then keeps the decision it was created with.
    bool SettleDigitGap(const CSpaceGap& gap)
    {
        const auto isPlainDigit = [](const CGapSide& side) {
            return IsDigit(side.Character()) && side.Letter().Position() == ScriptPosition::Normal;
        };
        if (!gap.IsInsideWord() || isSpacedOut_ || !isPlainDigit(gap.left) || gap.left.Character() == u'1'
            || !isPlainDigit(gap.right) || !IsSpaceCandidate(gap.right.Letter()) || gap.left.Reading().bonus < 0)
            return false;
        const int height = gap.left.Cell().Box().Height();
        // With a digit 30 high, a gap of 11 is a space and one of 10 is not. Before a one it takes
        // 16 to make a space, and a narrower gap is left without a verdict.
        if (gap.right.Character() != u'1')
            Settle(gap, 3 * gap.Width() > height);
        else if (2 * gap.Width() > height)
            Settle(gap, true);
        return true;
    }

    GapDecision ClassifyInnerGap(const CSpaceGap& gap)
    {
        const CContextVariant& reading = gap.left.Reading();
        const CImageSplitter& cut = gap.left.Cell().EndCut();
        const auto candidates = std::ranges::count_if(reading.Letters(1, reading.LetterCount()), IsSpaceCandidate);
        // In a word of 7 letters, 4 suspected spaces mark it as spaced out, and 3 do not. A single
        // gap with Gothic spacing is enough as well.
        if (candidates > reading.LetterCount() / 2 || GetSpacingAt(cut) != GothicSpacing::None) {
            isSpacedOut_ = true;
            return GapDecision::Closed;
        }
        const bool isCandidate = IsSpaceCandidate(gap.right.Letter());
        const bool isBeforeSuffix =
            reading.model->Is(ModelClass::NumberPlusSuffix) && IsDigit(gap.left.Character()) && IsLetter(gap.right);
        if (gap.right.Letter().flags.Has(LetterFlag::CompoundJointBefore) || cut.HasAbsorbed()
            || (isCandidate && isBeforeSuffix))
            return GapDecision::Open;
        // Asked before the dictionary, so that a word known together with its punctuation does not
        // lose the thin space.
        if (IsBeforeGothicPunctuation(gap))
            return GapDecision::SpaceUnlessNarrow;
        // A dictionary word outweighs the suspicion of a space inside it.
        if (!isCandidate || reading.IsDictionaryWord())
            return GapDecision::NoSpace;
        const bool isGothicLetter = gap.left.word->LineFlags().Has(TextType::Gothic) && IsLetter(gap.left);
        // After a Gothic letter only another letter leaves the question open. Elsewhere the
        // language of the word decides.
        const bool isOpen = isGothicLetter ? IsLetter(gap.right) : IsThaiOrKorean(reading.model->GetLanguageId());
        return isOpen ? GapDecision::Open : GapDecision::Closed;
    }

    GapDecision ClassifyOuterGap(const CSpaceGap& gap)
    {
        const CContextVariant& left = gap.left.Reading();
        const CContextVariant& right = gap.right.Reading();
        const CImageSplitter& cut = gap.left.Cell().EndCut();
        const bool areKnown = left.IsDictionaryWord() && right.IsDictionaryWord();
        // Comes first, so that neither the signs nor the width can overrule it.
        if (cut.IsLayerSpace())
            return Settle(gap, true);
        // Applies only when both words meet at the same cut. Two known words or a marked cut leave
        // the matter open; otherwise the lengths settle it, and short pieces are joined.
        if (&cut == &gap.right.Cell().StartCut() && GetSpacingAt(cut) == GothicSpacing::Likely && IsLetter(gap.left)
            && IsLetter(gap.right))
            return cut.IsMarked() || areKnown ? GapDecision::Open : Settle(gap, AreLongEnough(left, right));
        if (gap.Width() >= 2 * xHeight_ || JoinSigns().Has(gap.left.Character())
            || JoinSigns().Has(gap.right.Character()) || BulletCharacters().Has(gap.left.Character()))
            return GapDecision::Closed;
        if (IsBeforeGothicPunctuation(gap))
            return GapDecision::SpaceUnlessNarrow;
        // Must precede the width test, which would turn a wide gap after a glued word into a
        // space.
        if (gap.left.word->IsGluedToNext())
            return GapDecision::Open;
        // At an x-height of 20, a gap is wide from 13 in upright print and from 11 in italics.
        const bool isWide = gap.Width() > (IsItalic(*gap.left.word) ? xHeight_ / 2 : 3 * xHeight_ / 5);
        const auto isUnspaced = [](const CContextVariant& reading) {
            return ThaiAndCjkLanguages().Has(reading.model->GetLanguageId());
        };
        // Two known words side by side prove nothing in Thai, Chinese or Japanese, where words are
        // written without spaces.
        const bool partsKnownWords = areKnown && gap.left.IsInWord() && gap.right.IsInWord()
                                     && !gap.left.word->End().isGlued && !isUnspaced(left) && !isUnspaced(right);
        // A narrow gap between words is left open and not joined, since later passes know more
        // about the line.
        return isWide || partsKnownWords ? GapDecision::Space : GapDecision::Open;
    }

    std::span<CContextFragment* const> words_;
    int xHeight_;
    int averageWidth_;
    // From the first spaced-out word on, the gaps between digits are left alone.
    bool isSpacedOut_ = false;
    std::vector<CSpaceGap> gaps_;
    std::vector<CSettledGap> settled_;
    std::vector<CContextFragment*> closeToNext_;
    size_t lineStart_ = 0;
    std::optional<size_t> firstLineCount_;
};

} // namespace

const Vsk::CUnicodeSet& JoinSigns()
{
    return "-- + ="_symbols;
}

void CLineGaps::Settle() const
{
    // Each gap is copied, so the settled list itself does not change when the decision is made.
    for (auto [gap, isSpace] : settled)
        gap.Decide(isSpace);
    for (CContextFragment* word : closeToNext)
        word->flags.Set(WordFlag::NarrowGapAfter);
}

CLineGaps CollectGaps(std::span<CContextFragment* const> words, int xHeight)
{
    return CGapCollector(words, xHeight).Collect();
}

} // namespace Kestrel
