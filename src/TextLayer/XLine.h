// A line whose text is taken from the text layer, without recognition: its glyphs, cut into words.
#pragma once

#include "Images/LineImageInfo.h"
#include "TextLayer/Glyph.h"

#include <climits>
#include <span>

namespace Kestrel {

class CContextAnalyzer;
struct CBaseLanguage;

struct CXWord {
    std::vector<CXGlyph> glyphs;
    // The first of the active languages that can write it.
    const CBaseLanguage* language = nullptr;
    // One mark, repeated.
    bool isLeader = false;
    // Or else the next word follows without a space.
    bool endsAtBreak = true;
};

class CXLine {
public:
    // Nothing when the spaces cannot be told from the gaps between letters, or no language can write one of the words.
    // No gap between letters is as wide as `wordGapLimit`.
    static std::optional<CXLine> Build(std::vector<CXGlyph> glyphs, const CLineImageInfo& info,
                                       std::optional<int> wordGapLimit, const CContextAnalyzer& analyzer);

    const std::vector<CXWord>& Words() const { return words_; }
    // A row of the block's image.
    int BaseLine() const { return baseLine_; }
    int XHeight() const { return xHeight_; }

private:
    CXLine(std::vector<CXGlyph> glyphs, const CLineImageInfo& info);

    bool CheckGaps(std::optional<int> wordGapLimit);
    void FitBaseLine();
    void FilterLeaders();
    bool IsSpace(size_t index) const;
    bool IsWordGap(size_t index) const;
    void MakeWords();
    void AddWords(std::span<const CXGlyph> glyphs);
    bool FindLanguages(const CContextAnalyzer& analyzer);

    std::vector<CXGlyph> glyphs_;
    // By glyph.
    std::vector<bool> isLeader_;
    int top_;
    int baseLine_;
    int xHeight_;
    int largestLetterGap_ = INT_MIN;
    std::optional<int> smallestWordGap_;
    std::vector<CXWord> words_;
};

} // namespace Kestrel
