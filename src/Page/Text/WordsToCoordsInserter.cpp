#include "Page/Text/WordsToCoordsInserter.h"

namespace Kestrel {

CWrittenWord CWordsToCoordsAdd::GetNextWord(int lineNumber)
{
    auto& line = layout_->ResultWords(lineNumber);
    last_ = { lineNumber, line.emplace(lineNumber == last_.lineNumber ? std::next(last_.word) : line.begin()) };
    return last_;
}

CWordsToCoordsReplace::CWordsToCoordsReplace(const CBlockLayoutOptimizer& layout, CTextCoords oldWords)
    : layout_(layout), words_(std::move(oldWords)), oldCount_(words_.size())
{
    VSK_ASSERT(!words_.empty());
}

CWrittenWord CWordsToCoordsReplace::GetNextWord(int lineNumber)
{
    auto& line = layout_.ResultWords(lineNumber);
    const auto last = std::ranges::find(words_.rbegin(), words_.rend(), lineNumber, &CWrittenWord::lineNumber);
    // A line that had none of the old words gets the new ones at the end that is nearest to them.
    const auto nearestEnd = lineNumber > words_.front().lineNumber ? line.begin() : line.end();
    words_.push_back({ lineNumber, line.emplace(last != words_.rend() ? std::next(last->word) : nearestEnd) });
    return words_.back();
}

void CWordsToCoordsReplace::RemoveOldWords()
{
    for (const CWrittenWord& old : std::span(words_).first(oldCount_))
        layout_.ResultWords(old.lineNumber).erase(old.word);
}

} // namespace Kestrel
