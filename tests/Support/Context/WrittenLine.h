// The graph of a line written as text, and read by the context stage without any recognizer.
//
//     word                 a cell for each character: its usual grapheme, a perfect answer, the right size
//     w[o:50 a:45]rd       one cell with several answers; it has the size of the first
//     M[a:0 A]N            an answer of quality 0 gives only the size: a small capital
//     cat[l !:52s]         the second answer was not read: it stands in for its look-alike
//     x[m:50t]             a part of the cell's ink was trimmed off
//     [|]ike               "|" is the plain stick that may be l, I or 1
//     x[^2 ":50]           "^2" is a raised 2
//     mode{m|[r:45]n}      rival ways of cutting a stretch; a white gap runs through the whole "m" where "rn" is cut
//     mode{m|r~n}          the cut between "r" and "n" goes through ink
//     two words            a space ends a word; "_" is a narrow gap that ends one too
//     hy-\nphen            a line break inside a word
#pragma once

#include "Context/Analyzer/ContextAnalyzer.h"
#include "Context/Fragments/ContextFragment.h"
#include "Graphemes/Languages/ActiveParams.h"

#include <memory>
#include <string>
#include <string_view>
#include <vector>

namespace Kestrel {

// An analyzer with the parameters that it needs to be current.
class CContextStage {
public:
    explicit CContextStage(const CTextLanguage& language);
    explicit CContextStage(std::string_view languageNames) : CContextStage(CTextLanguage::FromNames(languageNames)) {}

    // The text of a written line, in UTF-8.
    std::string Read(std::string_view notation);

    CActiveParams params;
    CContextAnalyzer analyzer;

private:
    Vsk::CScopedCurrent<CActiveParams> currentParams_{ params };
    Vsk::CScopedCurrent<CContextAnalyzer> currentAnalyzer_{ analyzer };
    Vsk::CScopedCurrent<const CCellEnvironment> currentCells_{ analyzer.ForCells() };
};

class CWrittenLine {
public:
    static constexpr int XHeight = 20;

    CWrittenLine(CContextStage& stage, std::string_view notation, TextTypes textType = {});
    ~CWrittenLine();

    // They have no readings until BuildWords.
    const std::vector<CContextFragment*>& Words() const { return words_; }
    const CWordGraph& Graph() const;
    CLeftContext& LeftContext() { return leftContext_; }

    // Finds the readings of the words, one after the other.
    void BuildWords();
    // BuildWords, the line agreement and the corrections. Hyphenation marks and line breaks are left out of the text.
    std::string Read();

private:
    class CGraph;

    CLeftContext leftContext_;
    std::unique_ptr<CGraph> graph_;
    std::vector<CContextFragment*> words_;
};

} // namespace Kestrel
