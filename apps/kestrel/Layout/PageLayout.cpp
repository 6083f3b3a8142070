#include "Layout/PageLayout.h"

namespace Kestrel {

namespace {

constexpr int UsualResolution = 300;
// In inches: the x-height of body text, and the range within which a stated resolution is believed.
constexpr double UsualLetterSize = 0.07;
constexpr double MinLetterSize = 0.03;
constexpr double MaxLetterSize = 0.18;

constexpr int MinDoubtfulConfidence = 40;

int ChooseResolution(std::optional<int> stated, const CScan& scan)
{
    if (!scan.letterSize) {
        return stated.value_or(UsualResolution);
    }
    const double letterSize = *scan.letterSize / scan.transform.scale;
    const bool isPlausible = stated && letterSize >= MinLetterSize * *stated && letterSize <= MaxLetterSize * *stated;
    return isPlausible ? *stated : std::min(int(letterSize / UsualLetterSize), 8 * UsualResolution);
}

bool ReadsAsText(const CRecognizerTextLine& line)
{
    int characters = 0;
    int confidence = 0;
    bool hasWord = false;
    for (const CRecognizerTextWord& word : line.words) {
        hasWord |= word.Best().modelCode != WordModelCode::Punctuation;
        for (const CTextCharacter& character : word.Best().characters) {
            ++characters;
            confidence += character.confidence;
        }
    }
    return hasWord && confidence >= MinDoubtfulConfidence * characters;
}

} // namespace

CPageLayout::CPageLayout(PIX* picture, std::optional<int> resolution)
{
    const CScan scan(picture);
    transform_ = scan.transform;
    resolution_ = ChooseResolution(resolution, scan);
    for (const CScanBlock& lines : FindBlocks(scan)) {
        blocks_.push_back(straightBlocks_.emplace_back(lines, scan, int(resolution_ * transform_.scale)).Block());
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
            if (straightBlocks_[block].IsDoubtful(line) && !ReadsAsText(lines[line])) {
                lines[line].words.clear();
            }
        }
    }
}

} // namespace Kestrel
