#include "Layout/PageLayout.h"

#include <array>
#include <cctype>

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
        }
    }
    return 3 * wordCharacters >= characters
           && quality >= (digits == characters ? MinNumberQuality : MinDoubtfulQuality) * characters;
}

} // namespace

CPageLayout::CPageLayout(PIX* picture, std::optional<int> resolution, CPageScript script)
{
    const CScan scan(picture, script.lettering);
    transform_ = scan.transform;
    const bool isIdeographic = script.lettering == Lettering::Ideographic;
    printedLetters_ = isIdeographic ? CPrintedLetters() : CountPrintedLetters(scan.blobs);
    resolution_ = ChooseResolution(resolution, scan);
    // The print is large enough by now. Told of a low resolution, the recognizer would enlarge it once more.
    const int blockResolution = std::max(UsualResolution, int(resolution_ * transform_.scale));
    for (const CScanBlock& lines : FindBlocks(scan, script)) {
        blocks_.push_back(straightBlocks_.emplace_back(lines, blockResolution).Block());
        blocks_.back().flags.Set(BlockFlag::Vertical, transform_.isOnItsSide);
        for (const CScanLine& line : lines)
            printedLetters_.upright += isIdeographic ? line.letterCount : 0;
    }
}

CRect CPageLayout::ToInput(size_t block, const CRect& rect) const
{
    return transform_.ToInput(straightBlocks_.at(block).ToScan(rect));
}

void CPageLayout::DropNoise()
{
    for (size_t block = 0; block < blocks_.size(); ++block) {
        std::vector<CRecognizerTextLine>& lines = blocks_[block].text.lines;
        for (size_t line = 0; line < lines.size(); ++line) {
            const LineVerdict byMarks = JudgeByMarks(lines[line]);
            const bool isDoubtful = byMarks == LineVerdict::Doubtful || IsMonotonous(lines[line])
                                    || straightBlocks_[block].IsDoubtful(line);
            if (byMarks == LineVerdict::Noise || (isDoubtful && !ReadsAsText(lines[line])))
                lines[line].words.clear();
        }
    }
}

} // namespace Kestrel
