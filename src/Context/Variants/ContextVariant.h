// One candidate reading of a word: letters tied to the cells they were read from, each with the characters it may
// still stand for, and the scores by which readings are ranked.
#pragma once

#include "Graphemes/Languages/LanguageIdSet.h"
#include "Graphemes/Results/RecVariant.h"
#include "Lines/Graph/ImageRecognizer.h"
#include <Kestrel/Flags.h>
#include <Kestrel/UnicodeSet.h>

#include <algorithm>
#include <list>
#include <optional>
#include <span>
#include <string>
#include <vector>

namespace Kestrel {

class CContextAnalyzer;
class CContextFragment;
class CLeftContextTranslationsTable;
class CModel;
class CTranslationTable;

// The part of a reading that a character belongs to: punctuation, the word proper, punctuation.
enum class WordPhase { Leading, Body, Trailing };
inline constexpr int WordPhaseCount = 3;
inline constexpr int ScriptPositionCount = 3;

// One cell of a path through the graph of a line, with the recognition variant chosen for it.
struct CPathStep {
    CImageRecognizer* cell = nullptr;
    int variantIndex = 0;
    GridId grapheme = 0;
};

// What a cell read with this quality costs a path; wide cells weigh more.
int LetterCost(int quality, const CImageRecognizer& cell);
// Whether the cell passes over ink: it was trimmed, or it leaves out a small piece before it.
inline bool LeavesOutInk(const CImageRecognizer& cell)
{
    return cell.state.isReshaped || cell.state.isTransferred;
}
// The length weight of a word of `letterCount` letters that a dictionary fully confirms.
int ConfirmedLengthWeight(int letterCount);
// Moves a model's own length weight `percent` of the way to the confirmed one.
int BlendLengthWeight(int modelWeight, int letterCount, int percent);
// Whether the grapheme really is the character, not just a damaged form of it.
bool IsProperTranslation(const CTranslationTable& table, GridId grapheme, char16_t c, bool isSmallCaps);
// Whether it is not, but is the same letter with another accent or with none.
bool IsTranslationOfOtherAccent(const CTranslationTable& table, GridId grapheme, char16_t c, bool isSmallCaps);

// A word found by the dictionary segmentation of scripts that are written without spaces.
struct CWordReading {
    struct CItem {
        CPathStep step;
        std::u16string characters;
    };

    CModel* model = nullptr;
    std::vector<CItem> items;
    int wordStart = 0;
    int wordEnd = 0;
    int lengthWeightPercent = 0;
    LanguageId dictionaryLanguage = 0;
    bool isDictionaryWord = false;
};

enum class ReadingFlag : std::uint32_t {
    AllFirstVariants = 0x4,   // every letter is its cell's best recognition variant
    NearDoubtfulCut = 0x8,    // a cell adjoins absorbed ink, or is a mark that was cut off a letter
    HasStrokeGrapheme = 0x10, // a letter is known only as two or three stems
    AlternateCase = 0x40,     // read as small capitals
    OldStyleDigits = 0x80,    // digits as tall as small letters

    BadLeadingPunctuation = 0x100,
    BadTrailingPunctuation = 0x200,
    BonusComputed = 0x800,
    Suspicious = 0x2000,
    NeedsDictionary = 0x4000, // worth keeping only if a dictionary confirms it
    DictionaryDisabled = 0x8000,

    HasDictionaryCorrection = 0x10000, // a copy of this reading was confirmed by a dictionary
    DictionaryWord = 0x20000,
    IrregularWord = 0x40000, // the dictionary knows the word, but not in this form (its case, or as a compound)
    MaybeProhibited = 0x80000,
    CompoundWord = 0x100000,         // the dictionary's answer came in several parts
    SplitAtSpace = 0x200000,         // two parts of a compound meet at what looks like a space
    Abbreviation = 0x400000,         // the full stop after the word belongs to it
    MarkedDictionaryWord = 0x800000, // the dictionary lists it with a capital, as it does names

    CutToFirstCharacters = 0x1000000, // nothing could decide between the alternatives of a letter
    LineEndSentence = 0x2000000,
    LineEndComma = 0x4000000,
    HadRivals = 0x8000000, // the line agreement kept another reading beside it
};

enum class LetterFlag : std::uint16_t {
    Hyphenation = 0x1, // the hyphen of a word carried over to the next line
    SpaceCandidateBefore = 0x2,
    SpaceBefore = 0x4,
    CompoundJointBefore = 0x8,       // a part of a compound starts here, so the gap is doubtful
    DisputedByDictionaryWord = 0x10, // first letter in which a close rival word differs
    Disputed = 0x20,
};

class CContextVariant {
public:
    struct CLetter {
        // Several letters share a cell when it holds a ligature.
        CImageRecognizer* cell = nullptr;
        int variantIndex = 0;
        GridId grapheme = 0;
        // The characters the letter may stand for, the likeliest first, without duplicates.
        std::u16string alternatives;
        LanguageId language = 0;
        Vsk::CFlags<LetterFlag> flags;

        const CRecVariant& Chosen() const { return cell->result[variantIndex]; }
        int Quality() const { return Chosen().quality; }
        ScriptPosition Position() const { return Chosen().GetScriptPosition(); }

        // Width over height.
        double Aspect() const { return static_cast<double>(cell->Box().Width()) / std::max(cell->Box().Height(), 1); }
        // The grapheme stands for several characters.
        bool IsLigature() const;
        // A digit one with a flag and no foot, which no stick of the same font can be taken for.
        bool IsFlaggedOne() const { return cell->Has(CellFlag::HelveticaOne) && grapheme == "1"_grid; }
        // The text layer that came with the page is sure of it.
        bool IsVouchedByTextLayer() const
        {
            return Chosen().Has(VariantFlag::TextLayer) && Chosen().textLayerQuality >= 50;
        }
        // The case that the user pattern which read the cell is known to have.
        Unicode::SymbolCase CachedCase() const;

        bool IsAmbiguous() const { return alternatives.size() > 1; }
        // The only alternative; it is an error if there are several.
        char16_t Character() const;
        bool Offers(char16_t c) const { return alternatives.find(c) != std::u16string::npos; }
        bool Offers(const Vsk::CUnicodeSet& set) const
        {
            return std::ranges::any_of(
                alternatives, [&](char16_t c) { return set.Has(c); });
        }
        bool IsOnly(char16_t c) const { return alternatives.find_first_not_of(c) == std::u16string::npos; }
        bool IsConfinedTo(const Vsk::CUnicodeSet& set) const
        {
            return std::ranges::all_of(
                alternatives, [&](char16_t c) { return set.Has(c); });
        }
        // Both may leave the letter without alternatives.
        void RestrictTo(const Vsk::CUnicodeSet& set);
        void Remove(const Vsk::CUnicodeSet& set);
    };

    CModel* model = nullptr;
    CContextFragment* fragment = nullptr;
    std::vector<CLetter> letters;
    // The word proper is [wordStart, wordEnd); the rest is punctuation.
    int wordStart = 0;
    int wordEnd = 0;
    // The length that counts as evidence: that of the shortest piece of a word with inner signs.
    int builtLetterCount = 0;
    // Rank of the path in the search that found it; 0 for the best path.
    int ordinal = 0;
    // How many trigrams of the word the language does not know; nothing when that was not asked or cannot be told.
    std::optional<int> unknownTrigrams;
    // The dictionary's trust in the word.
    int lengthWeightPercent = 0;
    int unknownCount = 0;
    int cjkLetterCount = 0;
    // The language of the dictionary that confirmed the word, 0 when none did.
    LanguageId sourceTag = 0;

    int estimate = 0; // minus the cost of the letters
    int lengthWeight = 0;
    int bonus = 0;                       // never positive
    std::optional<int> geometryEstimate; // see CContextFragment::GetGeometryEstimate
    int predictedQuality = 0;            // the estimate of the best path that the model's processor could find
    Vsk::CFlags<ReadingFlag> flags = ReadingFlag::AllFirstVariants;

    // Nothing when a cell has no translation in `table` for the text style `usage`.
    static std::optional<CContextVariant> CreateFromCells(std::span<const CPathStep> path,
                                                          const CTranslationTable& table, int usage,
                                                          CContextFragment* fragment);
    static CContextVariant CreateFromWordReading(const CWordReading& reading, CContextFragment* fragment);

    bool Has(ReadingFlag flag) const { return flags.Has(flag); }
    bool IsDictionaryWord() const { return Has(ReadingFlag::DictionaryWord); }
    // A dictionary word in just the form in which the dictionary holds it.
    bool IsRegularWord() const { return IsDictionaryWord() && !Has(ReadingFlag::IrregularWord); }
    bool IsSmallCaps() const { return Has(ReadingFlag::AlternateCase); }

    // The model has this language and no other; a dialect counts as its language.
    bool IsInLanguage(LanguageId id) const;

    int LetterCount() const { return static_cast<int>(letters.size()); }
    int WordLength() const { return wordEnd - wordStart; }
    bool IsInWord(int index) const { return wordStart <= index && index < wordEnd; }
    std::span<const CLetter> Letters(int from, int to) const { return { letters.data() + from, letters.data() + to }; }
    std::span<CLetter> Letters(int from, int to) { return { letters.data() + from, letters.data() + to }; }
    std::span<const CLetter> Word() const { return Letters(wordStart, wordEnd); }
    std::span<CLetter> Word() { return Letters(wordStart, wordEnd); }
    std::span<const CLetter> Leading() const { return Letters(0, wordStart); }
    std::span<const CLetter> Trailing() const { return Letters(wordEnd, LetterCount()); }
    Unicode::SymbolPosition PositionInWord(int index) const
    {
        return Unicode::MakeSymbolPosition(index == wordStart, index == wordEnd - 1);
    }
    // The first letter after `index` that lies on another cell, or LetterCount().
    int NextGroup(int index) const;
    // False for the second and later letters of a ligature.
    bool StartsGroup(int index) const { return index == 0 || letters[index].cell != letters[index - 1].cell; }
    bool Offers(char16_t c) const;
    bool HasAmbiguousLetter() const;
    // The first alternative of every letter.
    std::u16string Text() const;

    int Score() const { return estimate + lengthWeight + bonus; }
    const CContextAnalyzer& Analyzer() const;

    char16_t GetSingleCharacter(int index) const { return letters[index].Character(); }
    // `text` must not be empty, nor longer than what it replaces.
    void SetLetterAlternatives(int index, std::u16string_view text);
    // Whether every alternative of the letter is a direct translation of its grapheme, not a substitute.
    bool LetterCharactersAreTranslations(int index) const;
    // A member of `set` that every letter in [from, to) offers, or 0.
    char16_t FindCommonCharacter(int from, int to, const Vsk::CUnicodeSet& set) const;
    // Drop the substitutes, or what the text read so far contradicts, unless that would drop every alternative.
    // Without `exactOnly` a character also stays for the sake of its other case; `allowCe` lets a "C" shape stay an e.
    void FilterLetterAlternatives(int index, bool exactOnly, bool allowCe);
    void FilterLetterAlternativesByLeftContext(int index, const CLeftContextTranslationsTable& table, bool exactOnly,
                                               bool allowCe);

    // A total order; positive when `x` is the better reading, 0 for equal readings.
    static int Compare(const CContextVariant& x, const CContextVariant& y);
};

using CLetter = CContextVariant::CLetter;
using CVariantList = std::list<CContextVariant>;

// Deletes the suspicious readings if there is any other. With `sparesWords`, a word stays that has fewer unread
// letters than all the others.
void DropSuspiciousReadings(CVariantList& variants, bool sparesWords);

// `what` is a character or a set of them.
template <class What>
bool AnyOffers(std::span<const CLetter> letters, const What& what)
{
    return std::ranges::any_of(
        letters, [&](const CLetter& letter) { return letter.Offers(what); });
}

template <class What>
bool AllOffer(std::span<const CLetter> letters, const What& what)
{
    return std::ranges::all_of(
        letters, [&](const CLetter& letter) { return letter.Offers(what); });
}

inline bool AllConfinedTo(std::span<const CLetter> letters, const Vsk::CUnicodeSet& set)
{
    return std::ranges::all_of(
        letters, [&](const CLetter& letter) { return letter.IsConfinedTo(set); });
}

// The sum of `value` over the letters, a ligature counting once.
template <class Value>
int SumOverCells(std::span<const CLetter> letters, Value value)
{
    int sum = 0;
    for (size_t i = 0; i < letters.size(); ++i)
        if (i == 0 || letters[i].cell != letters[i - 1].cell)
            sum += value(letters[i]);
    return sum;
}

} // namespace Kestrel
