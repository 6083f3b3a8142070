#include "Layout/PageLayout.h"

#include "Layout/ArabicDots.h"
#include "Layout/BarredSigns.h"
#include "Layout/Ideographs/CurrencySigns.h"
#include "Layout/Ideographs/HangulVowels.h"
#include "Layout/Ideographs/VoicingMarks.h"
#include "Layout/Pictures.h"

#include <unicode/uchar.h>

#include <array>
#include <cctype>
#include <functional>

namespace Kestrel {

namespace {

constexpr int UsualResolution = 300;
// In inches: the x-height of body text, and the range within which a stated resolution is believed.
constexpr double UsualLetterSize = 0.07;
constexpr double MinLetterSize = 0.03;
constexpr double MaxLetterSize = 0.18;

// Of the 55 that a perfect character gets.
constexpr int MinDoubtfulQuality = 46;
constexpr int MinNumberQuality = 38;

int ChooseResolution(std::optional<int> stated, const CScan& scan)
{
    if (!scan.letterSize)
        return stated.value_or(UsualResolution);
    const double letterSize = *scan.letterSize / scan.transform.scale;
    const bool isPlausible = stated && letterSize >= MinLetterSize * *stated && letterSize <= MaxLetterSize * *stated;
    return isPlausible ? *stated : std::min(int(letterSize / UsualLetterSize), 8 * UsualResolution);
}

// Weaves, gratings and ornaments line up as letters do, but read as a jumble of marks. A run of one mark, such as a
// leader, counts once.
LineVerdict JudgeByMarks(const CRecognizerTextLine& line)
{
    constexpr int MinMarks = 10;
    constexpr int MaxMarksPerLetter = 3;
    int letters = 0;
    int marks = 0;
    char16_t previous = 0;
    for (const char16_t character : line.Text()) {
        if (character == u' ')
            continue;
        const bool isLetter = character < 0x80 ? std::isalnum(character)
                                               : (character >= u'À' && character < u'\u2000')
                                                     || (character >= u'ぁ' && character <= u'힣');
        letters += isLetter;
        marks += !isLetter && character != previous;
        previous = character;
    }
    if (marks < MinMarks || 3 * marks < 2 * letters)
        return LineVerdict::Text;
    return marks > MaxMarksPerLetter * letters ? LineVerdict::Noise : LineVerdict::Doubtful;
}

// A weave may also read as one letter over and over.
bool IsMonotonous(const CRecognizerTextLine& line)
{
    constexpr int MinRepeats = 7;
    std::array<int, 26> counts{};
    int characters = 0;
    for (const char16_t character : line.Text()) {
        characters += character != u' ';
        if (character < 0x80 && std::isalpha(character))
            ++counts[std::tolower(character) - 'a'];
    }
    const int repeats = std::ranges::max(counts);
    return repeats >= MinRepeats && 5 * repeats >= 2 * characters;
}

// Most of it is letters and digits that were read well. A page number has no word to vouch for it, so less will do.
bool ReadsAsText(const CRecognizerTextLine& line)
{
    int characters = 0;
    int quality = 0;
    int digits = 0;
    int wordCharacters = 0;
    for (const CRecognizerTextWord& word : line.words) {
        const CRecognizerTextWordVariant& reading = word.Best();
        if (reading.flags.Has(TextWordFlag::Leader))
            continue;
        wordCharacters += reading.modelCode != WordModelCode::Punctuation ? reading.coreLength : 0;
        for (const CTextCharacter& character : reading.characters) {
            ++characters;
            quality += character.quality;
            digits += character.character >= u'0' && character.character <= u'9';
            // A narrow cell has it on a line of its own.
            wordCharacters += u_charType(character.character) == U_CURRENCY_SYMBOL;
        }
    }
    return 3 * wordCharacters >= characters
           && quality >= (digits == characters ? MinNumberQuality : MinDoubtfulQuality) * characters;
}

bool IsReadWell(const CRecognizerTextWord& word)
{
    const CRecognizerTextWordVariant& reading = word.Best();
    int quality = 0;
    for (const CTextCharacter& character : reading.characters)
        quality += character.quality;
    return reading.modelCode != WordModelCode::Punctuation
           && quality >= MinDoubtfulQuality * std::ssize(reading.characters);
}

// Of a line under a stamp, only the words beside it are left.
void KeepOnlyText(CRecognizerTextLine& line)
{
    constexpr int MinLongWord = 5;
    std::erase_if(line.words, std::not_fn(IsReadWell));
    const auto isLongWord = [](const CRecognizerTextWord& word) {
        return word.Best().flags.Has(TextWordFlag::InDictionary) && word.Best().coreLength >= MinLongWord;
    };
    if (std::ranges::none_of(line.words, isLongWord))
        line.words.clear();
}

} // namespace

CPageLayout::CPageLayout(PIX* picture, std::optional<int> resolution, CPageScript script)
{
    const CScan scan(picture, script.lettering);
    if (script.lettering != Lettering::Ideographic) {
        printedLetters_ = CountPrintedLetters(scan.blobs);
        if (scan.letterSize)
            pictures_ = FindPictures(scan.blobs, scan.rect, *scan.letterSize);
    }
    resolution_ = ChooseResolution(resolution, scan);
    // The print is large enough by now. Told of a low resolution, the recognizer would enlarge it once more. The margin
    // lines share it, though their pictures are enlarged more.
    blockResolution_ = std::max(UsualResolution, int(resolution_ * scan.transform.scale));
    AddMarginLine(picture, scan.marginLines.head & scan.transform.input, script);
    AddBlocks(scan, script);
    AddMarginLine(picture, scan.marginLines.foot & scan.transform.input, script);
}

void CPageLayout::AddBlocks(const CScan& scan, CPageScript script)
{
    const bool isIdeographic = script.lettering == Lettering::Ideographic;
    for (const CScanBlock& lines : FindBlocks(scan, script)) {
        sources_.push_back({ CStraightBlock(lines, blockResolution_), scan.transform,
                             isIdeographic && lines.front().lettering == Lettering::Cased });
        blocks_.push_back(sources_.back().straight.Block());
        blocks_.back().flags.Set(BlockFlag::Vertical, scan.transform.isOnItsSide);
        for (const CScanLine& line : lines)
            printedLetters_.upright += isIdeographic ? line.letterCount : 0;
    }
}

void CPageLayout::AddMarginLine(PIX* picture, const CRect& box, CPageScript script)
{
    if (box.IsEmpty())
        return;
    BOX clip{ .x = box.left, .y = box.top, .w = box.Width(), .h = box.Height() };
    CScan scan(Own(pixClipRectangle(picture, &clip, nullptr)).get(), script.lettering);
    scan.transform.origin = { box.left, box.top };
    AddBlocks(scan, script);
}

void CPageLayout::SetParams(int paramsId, int europeanParamsId)
{
    for (size_t block = 0; block < blocks_.size(); ++block)
        blocks_[block].paramsId = sources_[block].isEuropean ? europeanParamsId : paramsId;
}

CRect CPageLayout::ToInput(size_t block, const CRect& rect) const
{
    const CSource& source = sources_.at(block);
    return source.transform.ToInput(source.straight.ToScan(rect));
}

void CPageLayout::JoinCells()
{
    for (size_t block = 0; block < blocks_.size(); ++block)
        sources_[block].straight.JoinCells(blocks_[block]);
}

void CPageLayout::CheckIdeographs()
{
    for (size_t block = 0; block < blocks_.size(); ++block) {
        const CStraightBlock& ink = sources_[block].straight;
        CheckVoicingMarks(blocks_[block], ink);
        if (blocks_[block].flags.Has(BlockFlag::Vertical))
            continue;
        CheckCurrencySigns(blocks_[block], ink);
        CheckHangulVowels(blocks_[block], ink);
    }
}

void CPageLayout::CheckBarredSigns()
{
    for (size_t block = 0; block < blocks_.size(); ++block)
        Kestrel::CheckBarredSigns(blocks_[block], sources_[block].straight);
}

void CPageLayout::CheckArabicDots()
{
    for (size_t block = 0; block < blocks_.size(); ++block)
        Kestrel::CheckArabicDots(blocks_[block], sources_[block].straight);
}

// A picture beside the text lends its grain to the ends of the lines. What lies on it must read well.
void CPageLayout::DropGrain(size_t block, CRecognizerTextLine& line) const
{
    const auto isOnPicture = [&](const CRecognizerTextWord& word) {
        const CRect box = sources_[block].straight.ToScan(word.Best().Rect());
        const int margin = box.Height() / 2;
        return std::ranges::any_of(
            pictures_, [&](const CRect& picture) { return picture.Inflated(margin, margin).Contains(box); });
    };
    CRecognizerTextLine onPicture;
    std::ranges::copy_if(line.words, std::back_inserter(onPicture.words), isOnPicture);
    if (!onPicture.words.empty() && onPicture.words.size() < line.words.size() && !ReadsAsText(onPicture))
        std::erase_if(line.words, isOnPicture);
}

void CPageLayout::DropNoise()
{
    for (size_t block = 0; block < blocks_.size(); ++block) {
        std::vector<CRecognizerTextLine>& lines = blocks_[block].text.lines;
        for (size_t line = 0; line < lines.size(); ++line) {
            const LineVerdict byMarks = JudgeByMarks(lines[line]);
            const bool isDoubtful = byMarks == LineVerdict::Doubtful || IsMonotonous(lines[line])
                                    || sources_[block].straight.IsDoubtful(line);
            if (byMarks == LineVerdict::Noise)
                lines[line].words.clear();
            else if (isDoubtful && !ReadsAsText(lines[line]))
                KeepOnlyText(lines[line]);
            if (!pictures_.empty())
                DropGrain(block, lines[line]);
        }
    }
}

} // namespace Kestrel
