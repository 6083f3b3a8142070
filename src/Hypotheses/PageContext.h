// What the text recognizers need from the page around them. The page driver implements the one interface, its text
// writer the other.
#pragma once

#include "Graphemes/Languages/LanguageIdSet.h"
#include "Platform/Vsk/Rational.h"

#include <memory>
#include <optional>
#include <span>
#include <vector>

namespace Kestrel {

class CContextAnalyzer;
class CLine;
class CNormalHypothesis;

// Readings in the order of the text.
using CReadingList = std::vector<std::unique_ptr<CNormalHypothesis>>;

// Reached as Vsk::Current<IPageContext>() for as long as a page is being read.
class IPageContext {
public:
    // Of the current parameter set.
    virtual CContextAnalyzer& Analyzer() = 0;
    // Switches the analyzer to the languages that were found for a block, or back to a set that it had before.
    virtual void ActivateBlockLanguages(int blockNumber) = 0;
    virtual void ActivateLanguages(const CLanguageIdSet& languages) = 0;
    // Whether the host wants the rivals of the chosen words.
    virtual bool KeepsAlternatives() const = 0;
    // The pitch last found for fixed-pitch text, -1 for none; the line corrections keep it up to date.
    virtual Vsk::rational& LinePitch() = 0;

    // Every line before it is read, and every reading that has won.
    virtual void OnLineRecognition(const CLine& line) = 0;
    virtual void OnHypothesis(const CNormalHypothesis& reading) = 0;

    // The second stage calls the first once, and the second, which makes the block's parameter set and languages
    // current, whenever it comes to another block.
    virtual void PrepareSecondStage() = 0;
    virtual void SetupBlock(int blockNumber) = 0;
    // False ends the second stage; what it has read is kept.
    virtual bool ReportSecondStageProgress(const CLine& line) = 0;

protected:
    ~IPageContext() = default;
};

// Names the words that one reading put into the text. Its meaning is the writer's own.
using WrittenWordsId = int;

class ITextWriter {
public:
    // Appends the words of a reading whose line has been agreed on. Nothing when it had none.
    virtual std::optional<WrittenWordsId> WriteLine(const CNormalHypothesis& reading) = 0;
    // Puts new readings in the place of the words of one or more consecutive earlier ones. The second stage works
    // from the end of the page to its start.
    virtual void RewriteLines(const CReadingList& readings, std::span<const WrittenWordsId> oldWords) = 0;

    // A language trial sets the place of writing aside, writes its blocks from their first lines, and comes back.
    virtual void SaveInsertPosition() = 0;
    virtual void RestartAtLine(int lineNumber) = 0;
    virtual void RestoreInsertPosition() = 0;

protected:
    ~ITextWriter() = default;
};

} // namespace Kestrel
