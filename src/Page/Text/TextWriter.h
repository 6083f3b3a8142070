// The last step of recognition: puts the readings that the context stage chose into the text of the host's blocks, and
// replaces them when the second stage has read better.
#pragma once

#include "Hypotheses/PageContext.h"
#include "Page/Text/WordsToCoordsInserter.h"

namespace Kestrel {

class CContextFragment;
class CXLine;

class CTextWriter final : public ITextWriter {
public:
    explicit CTextWriter(const CBlockLayoutOptimizer& layout) : layout_(layout), position_(layout) {}

    std::optional<WrittenWordsId> WriteLine(const CNormalHypothesis& reading) override;
    void RewriteLines(const CReadingList& readings, std::span<const WrittenWordsId> oldWords) override;

    void SaveInsertPosition() override;
    void RestartAtLine(int lineNumber) override;
    void RestoreInsertPosition() override;

    // Every line before it has been written.
    void WriteTextLayerLine(const CXLine& line, int lineNumber);

private:
    CTextCoords WriteReading(const CNormalHypothesis& reading, CWordsToCoordsInserter& inserter);
    CWrittenWord WriteWord(const CContextFragment& item, int first, int end, CWordsToCoordsInserter& inserter);

    const CBlockLayoutOptimizer& layout_;
    CWordsToCoordsAdd position_;
    std::optional<CWordsToCoordsAdd> savedPosition_;
    // By WrittenWordsId.
    std::vector<CTextCoords> written_;
    // The word written last runs on into the next one.
    bool isContinued_ = false;
};

} // namespace Kestrel
