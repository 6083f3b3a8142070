/*
 * Cuts each chosen reading into words at spaces and line breaks and writes them, with their
 * alternatives, into the host's lines. First writing and rewriting share the same path and differ
 * in the inserter, which decides where a word lands. A written line is kept under an id, by which
 * a later rewrite finds the words it has to replace. Whether a word runs on into the next is
 * carried in a member from one word to the next, so words must be written in reading order.
 */
#include "Page/Text/TextWriter.h"

#include "Context/Analyzer/BaseLanguage.h"
#include "Context/Analyzer/ContextAnalyzer.h"
#include "Context/Models/Model.h"
#include "Context/Variants/WordReliability.h"
#include "Graphemes/Languages/ActiveParams.h"
#include "Hypotheses/Normal/NormalHypothesis.h"
#include "Images/Scaling.h"
#include "Page/Text/CharacterRecords.h"
#include "Page/Text/LayerWords.h"
#include "TextLayer/XLine.h"

#include <cmath>

namespace Kestrel {
namespace {

// The first class that the model belongs to gives the code.
constexpr std::pair<ModelClass, WordModelCode> ModelCodes[] = {
    { ModelClass::ParWord, WordModelCode::Unknown },
    { ModelClass::UnmodelWord, WordModelCode::Unknown },
    { ModelClass::Word, WordModelCode::Word },
    { ModelClass::Abbreviations, WordModelCode::Abbreviation },
    { ModelClass::Number, WordModelCode::Number },
    { ModelClass::ArabicNumber, WordModelCode::Number },
    { ModelClass::JournalIndex, WordModelCode::Number },
    { ModelClass::LegalRule, WordModelCode::Number },
    { ModelClass::RomanNumber, WordModelCode::RomanNumber },
    { ModelClass::RegExp, WordModelCode::RegularExpression },
    { ModelClass::DualLangWord, WordModelCode::TwoLanguages },
    { ModelClass::NumberPlusSuffix, WordModelCode::NumberWithAffix },
    { ModelClass::PrefixPlusNumber, WordModelCode::NumberWithAffix },
    { ModelClass::InnerDigits, WordModelCode::LettersAndDigits },
    { ModelClass::LangDigitWord, WordModelCode::LettersAndDigits },
    { ModelClass::MixedWithDigits, WordModelCode::MixedWithDigits },
    { ModelClass::MixedUnmodelWord, WordModelCode::UnknownMixed },
    { ModelClass::PhoneNumber, WordModelCode::PhoneNumber },
    { ModelClass::PunctString, WordModelCode::Punctuation },
    { ModelClass::FilePath, WordModelCode::FilePath },
    { ModelClass::URL, WordModelCode::Url },
    { ModelClass::MRZ, WordModelCode::MachineReadableZone },
    { ModelClass::Emergency, WordModelCode::Emergency },
};

WordModelCode GetWordModelCode(const CModel& model)
{
    const auto row = std::ranges::find_if(ModelCodes, [&](const auto& row) { return model.Is(row.first); });
    // A model needs at least one class from the table, or there is no row to read below.
    VSK_ASSERT(row != std::end(ModelCodes));
    return row->second;
}

bool IsLineBreak(const CLetter& letter)
{
    return letter.IsOnly(Unicode::NewLineSymbol);
}

bool EndsAtLineBreak(const CWordPiece& piece)
{
    // The end is one past the last letter of the piece, so it may equal the letter count and is
    // checked before it is used as an index.
    return piece.end < piece.variant.LetterCount() && IsLineBreak(piece.variant.letters[piece.end]);
}

bool EndsReading(const CWordPiece& piece)
{
    // A closing line break belongs to no piece and is counted in as 1: with ten letters and a
    // break at index 9, a piece that ends at 9 still ends the reading.
    return piece.end + EndsAtLineBreak(piece) == piece.variant.LetterCount();
}

// The flags that all the readings of a word share, since they tell how it stands to its neighbours.
CTextWordFlags GetJoiningFlags(const CWordPiece& piece)
{
    // What follows here is another piece of the same reading, so the link to the next item does
    // not matter yet. Only a cut at a line break, not one at a space, makes a sequel.
    if (!EndsReading(piece))
        return CTextWordFlags().Set(TextWordFlag::HasSequel, EndsAtLineBreak(piece));
    const bool isContinued = piece.item.IsGluedToNext();
    return CTextWordFlags()
        .Set(TextWordFlag::Continued, isContinued)
        .Set(TextWordFlag::MayBeContinued,
             !isContinued && piece.item.IsLineBreakJoin() && piece.suspicionLevel >= SuspicionLevel::Standard);
}

CTextWordFlags GetReadingFlags(const CWordPiece& piece)
{
    const CContextVariant& variant = piece.variant;
    // Being in the dictionary is told of each piece, but the dictionary mark only of the piece
    // that starts the reading, and the line end flags only of the one that ends it.
    return CTextWordFlags()
        .Set(TextWordFlag::FixedPitch, piece.fragment.GetTextType().Has(TextType::FixedPitch))
        .Set(TextWordFlag::InDictionary, variant.IsRegularWord())
        .Set(TextWordFlag::MarkedInDictionary,
             piece.first == 0 && variant.IsDictionaryWord() && variant.Has(ReadingFlag::MarkedDictionaryWord))
        .Set(TextWordFlag::EndsLineWithSentence, EndsReading(piece) && variant.Has(ReadingFlag::LineEndSentence))
        .Set(TextWordFlag::EndsLineWithComma, EndsReading(piece) && variant.Has(ReadingFlag::LineEndComma))
        .Set(TextWordFlag::Leader, piece.item.flags.Has(WordFlag::DashWord))
        .Set(TextWordFlag::RightToLeft, variant.model->IsRightToLeft())
        .Set(TextWordFlag::OldStyleDigits, variant.Has(ReadingFlag::OldStyleDigits));
}

// The languages that the analyzer pools for detection are none of the host's.
std::u16string GetLanguageName(const CModel& model)
{
    const auto& languages = model.Analyzer().TextLanguage().languages;
    // Languages are compared by address, so a model without a single language of its own from this
    // list gets an empty name.
    const auto language = std::ranges::find(languages, model.SingleLanguage(), [](const auto& own) { return &own; });
    return language != languages.end() ? language->name : u"";
}

CRecognizerTextWordVariant CreateWordVariant(const CWordPiece& piece)
{
    const CContextVariant& variant = piece.variant;
    const CLineParams& line = piece.Line();
    // The line's measures are taken back by the negative shift: with a shift of 1, a stroke width
    // of 6 becomes 3. The height is held at 1 or more after scaling.
    return { .flags = GetReadingFlags(piece),
             .modelCode = GetWordModelCode(*variant.model),
             .language = variant.sourceTag,
             .languageName = GetLanguageName(*variant.model),
             .coreLength = variant.WordLength(),
             .scores = { variant.estimate, variant.lengthWeight, variant.bonus },
             .baseLine = ScaleByShift(line.top + piece.fragment.Position().baseRow, -line.scaleShift),
             .height = std::max(ScaleByShift(piece.item.XHeight(), -line.scaleShift), 1),
             .isHeightReliable = piece.item.ReferenceHeight() != 0,
             .strokeWidth = std::ldexp(piece.fragment.StrokeWidth().ToDouble(), -line.scaleShift),
             .strokeOffset = std::ldexp(line.strokeOffset, -line.scaleShift),
             .scale = line.horizontalScale.ToDouble() };
}

bool IsEquivalent(const CWordPiece& a, const CWordPiece& b)
{
    // Cells do not count, so two readings that cut the image differently but offer the same
    // letters are one to the host.
    return a.variant.IsSmallCaps() == b.variant.IsSmallCaps() && a.variant.sourceTag == b.variant.sourceTag
           && std::ranges::equal(a.Letters(), b.Letters(), {}, &CLetter::alternatives, &CLetter::alternatives);
}

// The letters of another reading that lie between the same two cuts as the piece.
std::optional<CWordPiece> FindCounterpart(const CWordPiece& piece, const CContextVariant& other)
{
    // Cuts are compared by address: both readings must use the same cut objects, not just cuts at
    // the same place.
    const CImageSplitter* const startCut = &piece.Letters().front().cell->StartCut();
    const CImageSplitter* const endCut = &piece.Letters().back().cell->EndCut();
    // The search runs from the front for the start and from the back for the end, so letters that
    // share a cell at either edge are all taken in.
    const auto first = std::ranges::find(
        other.letters, startCut, [](const CLetter& letter) { return &letter.cell->StartCut(); });
    // The base of a reverse iterator is one past the letter found: a hit at index 4 gives 5.
    const auto end = std::ranges::find(other.letters.rbegin(), other.letters.rend(), endCut, [](const CLetter& letter) {
                         return &letter.cell->EndCut();
                     }).base();
    // A start that is not found gives the end of the letters, and an end that is not found gives
    // their beginning, so both failures land here.
    if (first >= end)
        return std::nullopt;
    return CWordPiece{ piece.item,
                       other,
                       static_cast<int>(first - other.letters.begin()),
                       static_cast<int>(end - other.letters.begin()),
                       piece.fragment,
                       piece.block,
                       piece.suspicionLevel };
}

void AddAlternativePieces(std::vector<CWordPiece>& pieces)
{
    // The list of other readings belongs to the item and not to the vector, so the vector may grow
    // during the loop. The best reading stays at the front, and each candidate is compared with
    // all pieces listed so far.
    for (const CContextVariant& other : pieces.front().item.otherVariants) {
        const std::optional<CWordPiece> piece = FindCounterpart(pieces.front(), other);
        if (piece
            && std::ranges::none_of(pieces, [&](const CWordPiece& listed) { return IsEquivalent(listed, *piece); }))
            pieces.push_back(*piece);
    }
}

} // namespace

std::optional<WrittenWordsId> CTextWriter::WriteLine(const CNormalHypothesis& reading)
{
    CTextCoords words = WriteReading(reading, position_);
    // A reading without words uses up no id.
    if (words.empty())
        return std::nullopt;
    written_.push_back(std::move(words));
    // The id is an index, so entries may be emptied but never removed.
    return written_.size() - 1;
}

void CTextWriter::RewriteLines(const CReadingList& readings, std::span<const WrittenWordsId> oldWords)
{
    isContinued_ = false;
    // Nothing better to write leaves the old words in the text.
    if (readings.empty() || readings.front()->Words().empty())
        return;

    CTextCoords replaced;
    // Emptying the entry drops iterators to words that are about to be erased. An id given twice
    // adds nothing the second time, and an unknown one throws.
    for (const WrittenWordsId id : oldWords)
        std::ranges::copy(std::exchange(written_.at(id), {}), std::back_inserter(replaced));
    // The inserter asserts that there is at least one old word, since it takes its bearings from
    // them.
    CWordsToCoordsReplace inserter(layout_, std::move(replaced));
    for (const auto& reading : readings)
        WriteReading(*reading, inserter);
    // The old words must stay until now, because they show the inserter where the new ones go.
    inserter.RemoveOldWords();
}

void CTextWriter::WriteTextLayerLine(const CXLine& line, int lineNumber)
{
    isContinued_ = false;
    // These words take the same running position as recognized ones, but get no id and so cannot
    // be rewritten by one.
    for (const CXWord& word : line.Words())
        position_.GetNextWord(lineNumber).word->variants = { CreateTextLayerWordVariant(line, word) };
}

void CTextWriter::SaveInsertPosition()
{
    savedPosition_ = position_;
}

void CTextWriter::RestartAtLine(int)
{
    // A fresh inserter has no last word. As lines count from 1 and its last line is 0, the next
    // word goes to the start of its line, whichever that is.
    position_ = CWordsToCoordsAdd(layout_);
}

void CTextWriter::RestoreInsertPosition()
{
    VSK_ASSERT(savedPosition_);
    // Each save serves one restore. The saved list iterator stays good while words are added
    // around it, but not if its own word is erased.
    position_ = *std::exchange(savedPosition_, std::nullopt);
}

CTextCoords CTextWriter::WriteReading(const CNormalHypothesis& reading, CWordsToCoordsInserter& inserter)
{
    CTextCoords words;
    for (const CContextFragment* item : reading.Words()) {
        const std::vector<CLetter>& letters = item->Best().letters;
        int start = 0;
        // The index runs one past the last letter, so that the last word is closed by the same
        // code as the others.
        for (int index = 0; index <= std::ssize(letters); ++index) {
            const bool isBreak = index == std::ssize(letters) || IsLineBreak(letters[index]);
            if (!isBreak && !letters[index].flags.Has(LetterFlag::SpaceBefore))
                continue;
            // A space mark on the first letter or two breaks in a row give an empty stretch, which
            // writes nothing.
            if (start < index)
                words.push_back(WriteWord(*item, start, index, inserter));
            // A break is left out, while a letter with a space before it opens the next word. With
            // the mark on index 2 of four letters, the words are 0 to 2 and 2 to 4, ends excluded.
            start = isBreak ? index + 1 : index;
        }
    }
    return words;
}

CWrittenWord CTextWriter::WriteWord(const CContextFragment& item, int first, int end, CWordsToCoordsInserter& inserter)
{
    // The line is that of the word's own first letter, so the pieces of a reading broken over two
    // lines go to different lines.
    const CLineFragment& fragment = item.Best().letters[first].cell->Fragment();
    const CLineParams& line = fragment.Line().Params();
    std::vector<CWordPiece> pieces{ { item, item.Best(), first, end, fragment, layout_.Block(line.block),
                                      layout_.Params(line.block).suspicionLevel } };
    if (CurrentParams().keepsWordVariants)
        AddAlternativePieces(pieces);

    // Taken once from the best reading and given to all variants, so that they agree on the
    // neighbours.
    const CTextWordFlags joining = GetJoiningFlags(pieces.front());
    // The old value of the member tells of the word before, so it is read here and overwritten
    // only afterwards. Being continued is not enough to run on: the item must also be a dash word
    // or stand before one.
    const CWordJoints joints{ isContinued_,
                              joining.Has(TextWordFlag::Continued)
                                  && item.flags.HasAny({ WordFlag::DashWord, WordFlag::BeforeDashWord }) };
    isContinued_ = joints.runsIntoNext;

    // Rated for the whole item, so an alternative gets the class of the best reading.
    const int reliability = static_cast<int>(ClassifyWordReliability(item.Best()));
    CRecognizerTextWord word;
    for (const CWordPiece& piece : pieces) {
        CRecognizerTextWordVariant& variant = word.variants.emplace_back(CreateWordVariant(piece));
        variant.flags |= joining;
        variant.substitutionClass = reliability;
        variant.characters = GetWordCharacters(piece, joints);
    }
    const CWrittenWord written = inserter.GetNextWord(line.lineNumber);
    *written.word = std::move(word);
    return written;
}

} // namespace Kestrel
