/*
 * Gives the letters of a word piece a level of certainty and marks those at or below the piece's
 * suspicion level. A letter starts at Certain and the rules can lower it but never raise it, so
 * their order matters just where one returns early. Rules about the word and the character come
 * first, then those about classifiers, rivals and scores, which a trained pattern is spared. The
 * space rules run last, over the finished levels, because a doubtful space can lower letters that
 * were read well.
 */
#include "Page/Text/Certainty.h"

#include "Context/Analyzer/ContextAnalyzer.h"
#include "Context/Models/Model.h"
#include "Graphemes/Accents/GridAccentTable.h"
#include "Graphemes/Accents/LetterAccentTable.h"
#include "Graphemes/Languages/CharacterTools.h"
#include "Graphemes/Shapes/NamedGridSets.h"
#include "Platform/Vsk/Setup.h"
#include "Recognizers/Substitutions/StandardSubstitutions.h"

namespace Kestrel {
namespace {

const Vsk::CCacheSetup<bool> HiliteOnlySpaces("Kestrel\\Hilite", "HiliteOnlySpaces", false);
const Vsk::CCacheSetup<bool> HiliteAdditionalTranslations("Kestrel\\Hilite", "HiliteAdditionalTranslations", false);

using enum Certainty;

// Latin letters, then Cyrillic ones in matching order. Many look identical here but have different
// code points, so neither row duplicates the other.
constexpr std::u16string_view LookAlikeLetters = u"aeouycAEO"
                                                 u"аеоиусАЕО";
constexpr std::u16string_view WordEndPunctuation = u".,:;";
constexpr std::u16string_view CjkPunctuationCharacters =
    u"\u3002\u2019\uFF01\uFF08\uFF09\uFF05\uFF0C\uFF1A\uFF1B\uFF1F";

bool IsAmong(char16_t character, std::u16string_view characters)
{
    return characters.find(character) != characters.npos;
}

// The certainty of one letter: the lowest that any rule gives it.
class CLetterCertainty {
public:
    CLetterCertainty(const CWordPiece& piece, int index)
        : item_(piece.item),
          word_(piece.variant),
          model_(*word_.model),
          index_(index),
          letter_(word_.letters[index]),
          cell_(*letter_.cell),
          chosen_(letter_.Chosen()),
          character_(letter_.alternatives.front())
    {
        // A trivial piece that is not truncated stays Certain unless its grapheme is unknown, and
        // a truncated one is Doubtful throughout. The rules below apply to neither.
        if (piece.fragment.Piece().isTrivial || piece.fragment.IsTruncated()) {
            LowerIf(piece.fragment.IsTruncated() || letter_.grapheme == UnknownGrid, Doubtful);
            return;
        }
        JudgeWordModel();
        JudgeCharacter();
        // A trained pattern settles what the shape is, so the classifiers' doubts are skipped, but
        // the word and the character may already have lowered the letter.
        if (!chosen_.Has(VariantFlag::Trained)) {
            JudgeRecognition();
            JudgeRivals();
            JudgeScores();
        }
    }

    Certainty Level() const { return level_; }

private:
    void LowerIf(bool condition, Certainty level) { level_ = condition ? std::min(level_, level) : level_; }
    bool IsScript() const { return letter_.Position() != ScriptPosition::Normal; }
    bool IsUnconfirmed() const { return !word_.IsDictionaryWord() && !model_.IsFormatModel(); }

    void JudgeWordModel()
    {
        LowerIf(model_.Is(ModelClass::Emergency), Guessed);
        // If a letter before wordStart may be one of . , : ; it could belong to the end of a
        // preceding word, so under a plain word model the doubt is greater.
        if (word_.Has(ReadingFlag::BadLeadingPunctuation) && index_ < word_.wordStart) {
            const bool endsAWord = std::ranges::any_of(word_.Leading(), [](const CLetter& letter) {
                return letter.alternatives.find_first_of(WordEndPunctuation) != std::u16string::npos;
            });
            LowerIf(true, endsAWord && model_.Is(ModelClass::Word) ? Doubtful : Likely);
        }
        LowerIf(word_.Has(ReadingFlag::BadTrailingPunctuation) && index_ >= word_.wordEnd, Likely);
        LowerIf(IsScript() && word_.IsInWord(index_) && !model_.Is(ModelClass::RomanNumber)
                    && !model_.Is(ModelClass::NumberPlusSuffix),
                Doubtful);
        if (word_.IsDictionaryWord())
            return;
        // The dictionary has not confirmed the word from here on. A short one gives little context
        // to tell stick shapes apart, so they are doubted up to five letters.
        if (model_.SpeaksForLanguage())
            LowerIf(word_.builtLetterCount <= 5 && StickGrids().Has(letter_.grapheme), Doubtful);
        else
            LowerIf(model_.Is(ModelClass::PunctString), Likely);
    }

    void JudgeCharacter()
    {
        LowerIf(character_ == Unicode::UnknownSymbol, Guessed);
        LowerIf(!word_.IsDictionaryWord() && IsAmong(character_, LookAlikeLetters) && cell_.Has(CellFlag::Reshaped)
                    && model_.Analyzer().HasLookAlikeAlphabets(),
                Likely);
        if (letter_.variantIndex > 0)
            JudgeOverruledReading();
        JudgeTranslation();
        if (!word_.Has(ReadingFlag::HadRivals))
            return;
        // An O may be a zero when there are fewer than two letters to tell by, or under one of
        // these three models. Elsewhere the word itself speaks for the letter.
        const bool mayBeZero = word_.builtLetterCount < 2 || model_.Is(ModelClass::UnmodelWord)
                               || model_.Is(ModelClass::Abbreviations) || model_.Is(ModelClass::LangDigitWord);
        LowerIf(character_ == u'O' && mayBeZero, Doubtful);
        LowerIf(index_ == 0 && chosen_.grid == "|"_grid && character_ == u'I' && word_.builtLetterCount <= 5
                    && model_.Is(ModelClass::Word),
                Doubtful);
    }

    // The context chose another variant than the one that the cell looks most like.
    void JudgeOverruledReading()
    {
        const GridId grid = chosen_.grid;
        const GridId first = cell_.Summary().topGrapheme;
        // A bar reading or a listed look-alike has nearly the same shape, so choosing it does not
        // count as overruling the cell.
        if (GetBarReading(grid) == first || LookAlikeSubstitutions().Has(grid, first))
            return;

        const bool isAtEdge = index_ == 0 || index_ == word_.LetterCount() - 1;
        const bool isEdgeMark = "* - ' \" \"1 ! ? ar_! ar_?"_grids.Has(grid) || GeometricSymbolGrids().Has(grid);
        // The order matters: a mark at the edge or a script letter is Doubtful even in a
        // dictionary word. Otherwise a dictionary word excuses a near tie, and without a
        // dictionary or format model to back it the choice is no better than Guessed.
        if ((isAtEdge && isEdgeMark) || IsScript())
            LowerIf(true, Doubtful);
        else if (word_.IsDictionaryWord())
            LowerIf(!IsCloseRunnerUp(), Likely);
        else
            LowerIf(true, model_.IsFormatModel() ? Doubtful : Guessed);
    }

    // Close means at most 6 below the best: with a top of 80, 74 passes and 73 does not. A variant
    // that differs from the top grapheme in its accent alone does not qualify.
    bool IsCloseRunnerUp() const
    {
        const CLeftContext& context = item_.LeftContext();
        const CGridAccentTable& accents = GetGridAccentTable();
        return !context.isLastWinnerSlanted && chosen_.quality >= cell_.Summary().topQuality - 6
               && !chosen_.flags.HasAny({ VariantFlag::Substituted, VariantFlag::Merged, VariantFlag::Accented })
               && accents.GetBase(chosen_.grid) != accents.GetBase(cell_.Summary().topGrapheme)
               && context.MostRecentLanguage() == context.language;
    }

    template <class Predicate>
    bool HasTranslation(GridId grid, Predicate predicate) const
    {
        return std::ranges::any_of(
            model_.Analyzer().TranslationTable().GetTranslations(grid),
            [&](const CTranslation& translation) {
                return translation.ServesCase(word_.IsSmallCaps()) && predicate(translation);
            });
    }

    bool ProperlyReads(GridId grid, char16_t character) const
    {
        return HasTranslation(
            grid,
            [&](const CTranslation& translation) { return translation.IsProper() && translation.Holds(character); });
    }

    // The grapheme was taken for a character that it only resembles.
    void JudgeTranslation()
    {
        const GridId grid = chosen_.grid;
        if (ProperlyReads(grid, character_) || IsAmong(character_, CjkPunctuationCharacters))
            return;
        LowerIf(!HasTranslation(grid, [&](const CTranslation& translation) { return translation.Holds(character_); }),
                Doubtful);
        // The bases match, so the grapheme and the character differ in their accents. The letter i
        // is exempt.
        LowerIf(character_ != u'i'
                    && ProperlyReads(GetGridAccentTable().GetBase(grid), GetLetterAccentTable().GetBase(character_)),
                Doubtful);

        const Vsk::CUnicodeSet& alphabet = model_.Analyzer().Alphabets().allCharacters;
        // If the grapheme has no proper reading in the alphabet, the improper one has no better
        // competitor and is not lowered further.
        if (!HasTranslation(grid, [&](const CTranslation& translation) {
                return translation.IsProper() && translation.LiesIn(alphabet);
            }))
            return;
        const CLetterShapes& shapes = item_.LeftContext().shapes;
        LowerIf(!word_.IsDictionaryWord() || word_.WordLength() < 5 || HiliteAdditionalTranslations.Get(), Doubtful);
        // Reading a C shape improperly needs precedent: a cShapeAsE of at least 3, and at least a
        // fiftieth of cShapeAsC. With 200 of the latter, 3 gives 150 < 200 and doubt, while 4
        // gives 200 and passes.
        LowerIf(grid == "C"_grid && (shapes.cShapeAsE < 3 || 50 * shapes.cShapeAsE < shapes.cShapeAsC), Doubtful);
    }

    void JudgeRecognition()
    {
        LowerIf(true, chosen_.certainty);
        LowerIf(IsUnconfirmed(), chosen_.strictCertainty);
        if (letter_.variantIndex == 0 && LettersAndDigits().Has(character_)
            && !chosen_.flags.HasAny({ VariantFlag::Cache, VariantFlag::Accented })) {
            const int best = BestClassifierConfidence();
            // A best of 0 means that no classifier gave support, and this rule ignores it. The
            // next one does not: with quality 40 and best 0, a cell that touches the line top is
            // Doubtful, because 0 < 35.
            LowerIf(best > 0 && best < 30 && chosen_.quality > 50 && IsUnconfirmed(), Doubtful);
            LowerIf(cell_.Has(CellFlag::TouchesLineTop) && best < chosen_.quality - 5, Doubtful);
        }
        LowerIf(chosen_.Has(VariantFlag::Merged) && chosen_.quality < 50 && IsAmong(character_, u"mn"), Doubtful);

        // A dictionary word of one letter has no neighbours to confirm it, so a slant that differs
        // from the one before this item is doubted, unless the cell is Sure.
        if (word_.IsDictionaryWord() && model_.Is(ModelClass::Word) && word_.builtLetterCount < 2) {
            const bool isSlanted = item_.LeftContext().isLastWinnerSlanted;
            LowerIf(cell_.Has(CellFlag::HasInnerGap) && isSlanted, Doubtful);
            LowerIf(isSlanted != item_.InitialLeftContext().isLastWinnerSlanted && !cell_.Has(CellFlag::Sure),
                    Doubtful);
        }
    }

    // A classifier whose flag is not on the chosen variant counts as 0, so its answer is not taken
    // as evidence.
    int BestClassifierConfidence() const
    {
        const auto confidence = [&](VariantFlag flag, const CClassifierAnswer& answer) {
            return chosen_.Has(flag) ? answer.confidence : 0;
        };
        return std::max({ 0, confidence(VariantFlag::Omnifont, chosen_.omnifont),
                          confidence(VariantFlag::Raster, chosen_.raster),
                          confidence(VariantFlag::Contour, chosen_.contour) });
    }

    void JudgeRivals()
    {
        const GridId grid = chosen_.grid;
        const CCellSummary& summary = cell_.Summary();
        if (model_.Is(ModelClass::Abbreviations) || model_.IsFormatModel()) {
            // The cache's different reading raises a doubt unless the winner leads by at least 5:
            // 70 against 66 is Doubtful, 70 against 65 is not. Narrow strokes are exempt.
            const bool isNarrowStroke = "i --"_grids.Has(grid) || StickGrids().Has(grid);
            LowerIf(!isNarrowStroke && IsValidGrid(summary.cacheGrapheme) && summary.cacheGrapheme != grid
                        && chosen_.quality - summary.cacheQuality < 5,
                    Doubtful);
        }
        if (word_.Has(ReadingFlag::HadRivals)) {
            LowerIf(cell_.HasInkCut() && NarrowShapeGrids().Has(grid) && !StickLikeGrids().Has(grid), Doubtful);
            LowerIf(letter_.flags.Has(LetterFlag::DisputedByDictionaryWord), Doubtful);
            LowerIf(letter_.flags.Has(LetterFlag::Disputed), Likely);
        }
    }

    void JudgeScores()
    {
        constexpr int PoorScorePerLetter = -10;
        // Four letters that total -44 average -11 and are Doubtful, while -40 gives exactly -10
        // and passes. The next rule compares the letter with its own word, so that one poor letter
        // stands out.
        LowerIf((word_.estimate + word_.bonus) / word_.LetterCount() < PoorScorePerLetter, Doubtful);
        LowerIf(word_.IsInWord(index_)
                    && -LetterCost(chosen_.quality, cell_) < word_.estimate / word_.LetterCount() + PoorScorePerLetter,
                Likely);
    }

    // Members are initialised in this order, whatever the constructor's list says, and later ones
    // use earlier ones: letter_ needs word_ and index_, and cell_ needs letter_. Most are
    // references into the piece, which must outlive this object.
    const CContextFragment& item_;
    const CContextVariant& word_;
    const CModel& model_;
    const int index_;
    const CLetter& letter_;
    const CImageRecognizer& cell_;
    const CRecVariant& chosen_;
    const char16_t character_;
    Certainty level_ = Certain;
};

// A space that is missing or too much between two letters or digits changes a word; beside a mark it does less harm.
Certainty GetSpaceCertainty(const CContextVariant& word, int index, bool looksBack, bool looksAhead)
{
    // A position beyond the word counts as a letter, so a word that runs into a leader gets the
    // stronger doubt at its outer letter.
    const auto isAlphanumeric = [&](int i) {
        return i < 0 || i >= word.LetterCount() || word.letters[i].Offers(LettersAndDigits());
    };
    const bool partsLetters = (looksBack && isAlphanumeric(index - 1)) || (looksAhead && isAlphanumeric(index + 1));
    return isAlphanumeric(index) && partsLetters ? Doubtful : Likely;
}

void ApplySpaceRules(const CWordPiece& piece, CWordJoints joints, std::span<Certainty> levels)
{
    const CContextVariant& word = piece.variant;
    const auto hasSpaces = [&](int index) { return !ThaiAndCjkLanguages().Has(word.letters[index].language); };
    const auto lower = [&](int index, Certainty level) {
        levels[index - piece.first] = std::min(levels[index - piece.first], level);
    };
    for (int index = piece.first; index < piece.end; ++index) {
        if (!hasSpaces(index))
            continue;
        const bool isFirst = index == piece.first;
        const bool isLast = index == piece.end - 1;
        if ((isFirst && joints.runsFromPrevious) || (isLast && joints.runsIntoNext))
            lower(index, GetSpaceCertainty(word, index, isFirst, isLast));
        if (isLast || !hasSpaces(index + 1))
            continue;

        const CRect& box = word.letters[index].cell->Box();
        const std::optional<int> gap = piece.fragment.FindForcedCutAfter(box.left);
        // A cut past the start of the next letter belongs to a later gap. With boxes from 10 to 20
        // and from 24 to 30, a cut at 22 lowers both letters, while one at 18 falls inside the
        // first box and lowers that letter alone.
        if (gap && *gap <= word.letters[index + 1].cell->Box().left) {
            const Certainty level = GetSpaceCertainty(word, index, false, true);
            lower(index, level);
            if (*gap >= box.right)
                lower(index + 1, level);
        }
    }
}

} // namespace

std::vector<bool> FindSuspiciousLetters(const CWordPiece& piece, CWordJoints joints)
{
    // One above Certain, so that letters without a doubtful space stay unmarked even at a
    // suspicion level of Certain, which marks every judged letter.
    constexpr auto NeverMarked = static_cast<Certainty>(static_cast<int>(Certain) + 1);
    std::vector<Certainty> levels;
    for (int index = piece.first; index < piece.end; ++index)
        levels.push_back(HiliteOnlySpaces.Get() ? NeverMarked : CLetterCertainty(piece, index).Level());
    ApplySpaceRules(piece, joints, levels);

    std::vector<bool> marks;
    for (const Certainty level : levels)
        marks.push_back(static_cast<int>(level) <= static_cast<int>(piece.suspicionLevel));
    return marks;
}

} // namespace Kestrel
