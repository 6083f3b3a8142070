/*
 * Turns the glyphs of one line into words that each have a language, or gives up on the line as a
 * whole. The order of steps in Build matters: CheckGaps measures the gaps that IsWordGap later
 * relies on, and FilterLeaders replaces the glyphs and fills the flags beside them before
 * MakeWords walks both. Indexes passed to IsSpace and IsWordGap therefore refer to the filtered
 * glyphs.
 */
#include "TextLayer/XLine.h"

#include "Context/Analyzer/ContextAnalyzer.h"

namespace Kestrel {

namespace {

bool IsLeaderMark(const CXGlyph& glyph)
{
    // A glyph that is no space must have text, because its first character is read without a
    // check.
    return !glyph.IsSpace() && std::u16string_view(u"-._").find(glyph.text.front()) != std::u16string_view::npos;
}

bool AreSameMark(const CXGlyph& a, const CXGlyph& b)
{
    return IsLeaderMark(a) && a.text.front() == b.text.front();
}

int GetInkWidth(const CXGlyph& glyph)
{
    return glyph.inkBox.IsEmpty() && !glyph.IsSpace() ? glyph.box.Width() : glyph.inkBox.Width();
}

} // namespace

std::optional<CXLine> CXLine::Build(std::vector<CXGlyph> glyphs, const CLineImageInfo& info,
                                    std::optional<int> wordGapLimit, const CContextAnalyzer& analyzer)
{
    CXLine line(std::move(glyphs), info);
    if (!line.CheckGaps(wordGapLimit))
        return std::nullopt;
    line.FitBaseLine();
    line.FilterLeaders();
    line.MakeWords();
    return line.FindLanguages(analyzer) ? std::optional(std::move(line)) : std::nullopt;
}

CXLine::CXLine(std::vector<CXGlyph> glyphs, const CLineImageInfo& info)
    : glyphs_(std::move(glyphs)),
      top_(info.origin.y),
      baseLine_(info.origin.y + info.baseLine),
      xHeight_(info.XHeight())
{
    VSK_ASSERT(!glyphs_.empty());
}

// Sorts the gaps into those between letters and those between words, which differ by a clear step.
bool CXLine::CheckGaps(std::optional<int> wordGapLimit)
{
    // With an x-height of 20 the step is 5. A first gap of 1 then sets the letter gap to max(1, 2)
    // = 2, a gap of 3 raises it to 3, and a gap of 9, being 6 wider, parts words.
    const int step = std::max(3, xHeight_ / 4);
    const auto addWordGap = [this](int gap) { smallestWordGap_ = std::min(smallestWordGap_.value_or(gap), gap); };
    int lastLetterGap = 0;
    const CXGlyph* previous = &glyphs_.front();
    for (const CXGlyph& glyph : std::span(glyphs_).subspan(1)) {
        // Spaces are passed over, so the gap is measured across them, from the glyph before to the
        // glyph after.
        if (glyph.IsSpace())
            continue;
        const int gap = std::max(0, glyph.origin.x - previous->origin.x - GetInkWidth(*previous));
        if (previous == &glyphs_.front()) {
            // The first gap has nothing to be compared with and is taken as one between letters.
            largestLetterGap_ = std::max(gap, step / 2);
        } else if (gap - largestLetterGap_ >= step) {
            addWordGap(gap);
        } else if (gap > largestLetterGap_) {
            largestLetterGap_ = lastLetterGap = gap;
        } else if (largestLetterGap_ - gap > step) {
            largestLetterGap_ = std::max(lastLetterGap, gap);
            addWordGap(gap);
        }
        previous = &glyph;
    }
    // Where the two kinds overlap, the line still passes if its letter gaps stay well below the
    // limit: with a limit of 12 and a step of 5, up to 10.
    return largestLetterGap_ < smallestWordGap_.value_or(INT_MAX)
           || largestLetterGap_ <= wordGapLimit.value_or(INT_MAX) - step / 2;
}

void CXLine::FitBaseLine()
{
    constexpr int MinAscent = 8;
    int lowest = top_;
    // The first glyph has no say, so a line of one glyph keeps the base line of the image.
    for (const CXGlyph& glyph : std::span(glyphs_).subspan(1))
        if (!glyph.IsSpace())
            lowest = std::max(lowest, glyph.origin.y);
    // The base line can only move up. With the top at 100 and the base line at 130, a lowest
    // origin of 127 gives 127, but one of 105 is too close to the top and 130 stays.
    if (lowest - top_ >= MinAscent)
        baseLine_ = std::min(baseLine_, lowest);
}

// The spaces between the marks of a leader part no words.
void CXLine::FilterLeaders()
{
    constexpr int MinLeaderLength = 5;
    std::vector<CXGlyph> kept;
    for (auto first = glyphs_.begin(); first != glyphs_.end();) {
        auto end = first + 1;
        int marks = 1;
        // The end moves on only at a mark, so spaces after the last one stay outside the run. In
        // ". . . . . 7" the run is five dots and four spaces: those four are dropped, and the
        // space before the 7 is kept.
        for (auto next = end;
             IsLeaderMark(*first) && next != glyphs_.end() && (next->IsSpace() || AreSameMark(*first, *next)); ++next) {
            if (!next->IsSpace()) {
                end = next + 1;
                ++marks;
            }
        }
        const bool isLeader = marks >= MinLeaderLength;
        std::copy_if(first, end, std::back_inserter(kept),
                     [&](const CXGlyph& glyph) { return !isLeader || !glyph.IsSpace(); });
        // Only the entries added by resize get the value, which keeps the flags in step with the
        // kept glyphs.
        isLeader_.resize(kept.size(), isLeader);
        first = end;
    }
    glyphs_ = std::move(kept);
}

// A space between two letters that touch is none.
bool CXLine::IsSpace(size_t index) const
{
    if (!glyphs_[index].IsSpace() || index == 0 || index + 1 == glyphs_.size())
        return glyphs_[index].IsSpace();
    const CRect& before = glyphs_[index - 1].inkBox;
    const CRect& after = glyphs_[index + 1].inkBox;
    // Ink that ends at 50 and resumes at 51 touches; if it resumes at 52, the space stands.
    return before.IsEmpty() || after.IsEmpty() || after.left - before.right >= 2;
}

// The text jumps before this glyph.
bool CXLine::IsWordGap(size_t index) const
{
    const CXGlyph& before = glyphs_[index - 1];
    const CXGlyph& glyph = glyphs_[index];
    const int advance = glyph.origin.x - before.origin.x;
    // Marks of a leader that follow each other more closely than their own height stay together.
    if (!smallestWordGap_ || (isLeader_[index - 1] && isLeader_[index] && glyph.box.Height() > advance))
        return false;

    const bool hasInk = !before.inkBox.IsEmpty();
    // With ink 10 wide, a largest letter gap of 3, an x-height of 20 and no extra spacing, the
    // jump must be at least 10 + min(4, 10) = 14.
    const int expected = (hasInk ? before.inkBox : before.box).Width()
                         + std::min(largestLetterGap_ + hasInk, xHeight_ / 2) + before.run->SpacingOf(before.code);
    const bool areApart = glyph.run != before.run && glyph.box.left - before.box.right > std::max(1, xHeight_ / 8);
    // Two glyphs of the same run are never parted here, since both alternatives need a change of
    // run or font.
    return advance >= expected && (areApart || glyph.run->fontId != before.run->fontId);
}

void CXLine::MakeWords()
{
    std::vector<CXGlyph> unbroken;
    for (size_t index = 0; index < glyphs_.size(); ++index) {
        if (IsSpace(index) || (index > 0 && IsWordGap(index)))
            AddWords(std::exchange(unbroken, {}));
        // A space that was not accepted as a break is still left out of the word. Two breaks in a
        // row hand AddWords an empty list, which adds nothing.
        if (!glyphs_[index].IsSpace())
            unbroken.push_back(glyphs_[index]);
    }
    AddWords(unbroken);
}

// The glyphs between two breaks are one word, except that a repeated mark makes a word of its own.
void CXLine::AddWords(std::span<const CXGlyph> glyphs)
{
    for (auto first = glyphs.begin(); first != glyphs.end();) {
        // "ab...c" becomes "ab", "..." and "c", of which only "c" ends at the break. A single
        // mark, as in "a.b", stays inside its word.
        auto end = std::adjacent_find(first, glyphs.end(), AreSameMark);
        const bool isLeader = end == first;
        if (isLeader)
            end = std::find_if(first, glyphs.end(), [&](const CXGlyph& glyph) { return !AreSameMark(*first, glyph); });
        words_.push_back({ .glyphs = { first, end }, .isLeader = isLeader, .endsAtBreak = end == glyphs.end() });
        first = end;
    }
}

bool CXLine::FindLanguages(const CContextAnalyzer& analyzer)
{
    for (CXWord& word : words_) {
        std::u16string text;
        for (const CXGlyph& glyph : word.glyphs)
            text += glyph.text;
        std::vector<const CBaseLanguage*> languages;
        analyzer.FindLanguagesForText(text, languages);
        if (languages.empty())
            return false;
        word.language = languages.front();
    }
    return true;
}

} // namespace Kestrel
