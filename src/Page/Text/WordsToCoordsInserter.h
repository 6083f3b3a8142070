// Decides where in its text line a new word goes.
#pragma once

#include "Page/Blocks/BlockLayoutOptimizer.h"

namespace Kestrel {

struct CWrittenWord {
    // On the page, from 1.
    int lineNumber = 0;
    std::list<CRecognizerTextWord>::iterator word;
};

// Some words of the page, in the order in which they were written.
using CTextCoords = std::vector<CWrittenWord>;

class CWordsToCoordsInserter {
public:
    // Makes an empty word.
    virtual CWrittenWord GetNextWord(int lineNumber) = 0;

protected:
    ~CWordsToCoordsInserter() = default;
};

// Puts each word after the one before it, and the first word for another line at the start of that line.
class CWordsToCoordsAdd final : public CWordsToCoordsInserter {
public:
    explicit CWordsToCoordsAdd(const CBlockLayoutOptimizer& layout) : layout_(&layout) {}

    CWrittenWord GetNextWord(int lineNumber) override;

private:
    const CBlockLayoutOptimizer* layout_;
    CWrittenWord last_;
};

// Puts new words in the place of old ones.
class CWordsToCoordsReplace final : public CWordsToCoordsInserter {
public:
    CWordsToCoordsReplace(const CBlockLayoutOptimizer& layout, CTextCoords oldWords);

    CWrittenWord GetNextWord(int lineNumber) override;
    // Call it once, when all the new words are written.
    void RemoveOldWords();

private:
    const CBlockLayoutOptimizer& layout_;
    // The old words, and then the new ones.
    CTextCoords words_;
    size_t oldCount_;
};

} // namespace Kestrel
