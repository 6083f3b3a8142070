#include "Pdf/StrayParts.h"

#include <map>
#include <unicode/uchar.h>

namespace Kestrel {
namespace {

// In ems, as all distances here.
constexpr double MaxPitchOfStack = 2.5;

bool HasLetters(const CLayerLine& line)
{
    return std::ranges::any_of(
        line.glyphs, [](const auto& glyph) { return u_isalpha(glyph.character->code); });
}

// Such as a price, a date, "12 kg" or "p. 5".
bool IsAmount(const CLayerLine& line)
{
    constexpr size_t LongestWithLetters = 10;
    return !HasLetters(line)
           || (line.glyphs.size() <= LongestWithLetters
               && std::ranges::any_of(line.glyphs, [](const auto& glyph) { return u_isdigit(glyph.character->code); }));
}

bool IsBullet(const CLayerLine& line)
{
    return line.glyphs.size() == 1 && !u_isalnum(line.glyphs.front().character->code);
}

bool IsLabel(const CLayerLine& line)
{
    return line.glyphs.back().character->code == u':';
}

bool AreStacked(const CLayerLine& a, const CLayerLine& b, double maxPitch = MaxPitchOfStack)
{
    const int pitch = std::abs(a.baseLine - b.baseLine);
    return a.box.left < b.box.right && b.box.left < a.box.right && pitch > 0
           && pitch <= maxPitch * std::max(a.fontSize, b.fontSize);
}

bool AreOfOneParagraph(const CLayerLine& a, const CLayerLine& b)
{
    constexpr double MaxPitch = 1.6;
    return a.IsRunningText() && b.IsRunningText() && AreStacked(a, b, MaxPitch);
}

// The numbers of steps may stand far apart. The time of a message may be painted before its text.
bool AreOfOneStack(const CLayerLine& a, const CLayerLine& b)
{
    return IsAmount(a) && IsAmount(b) ? GapBetween(a, b) < 0 : AreStacked(a, b) && !(IsAmount(a) && b.IsRunningText());
}

// Lines that were painted one after the other and stand in one column.
struct CStack {
    std::span<CLayerLine> lines;
    bool areAmounts;
    bool areLabels;

    explicit CStack(std::span<CLayerLine> stacked)
        : lines(stacked),
          areAmounts(std::ranges::all_of(lines, IsAmount)),
          areLabels(std::ranges::all_of(lines, IsLabel))
    {
    }
    // Prices, dates and the numbers of steps mean nothing without the text that they stand beside.
    bool IsStray() const
    {
        return (areAmounts || areLabels) && std::ranges::none_of(lines, &CLayerLine::IsRunningText);
    }
};

class CRowFinder {
public:
    explicit CRowFinder(std::span<CLayerLine> lines) : lines_(lines)
    {
        for (CLayerLine& line : lines)
            byBaseLine_.emplace(line.baseLine, &line);
    }

    // The line that the part belongs to; null if it stands alone.
    CLayerLine* Find(const CLayerLine& part, const CStack& stack) const
    {
        constexpr double MaxShift = 0.3;
        CLayerLine* left = nullptr;
        CLayerLine* right = nullptr;
        const int reach = static_cast<int>(MaxShift * part.fontSize);
        const auto end = byBaseLine_.upper_bound(part.baseLine + reach);
        for (auto near = byBaseLine_.lower_bound(part.baseLine - reach); near != end; ++near) {
            CLayerLine* const line = near->second;
            if (line == &part || (stack.areAmounts && !HasLetters(*line)))
                continue;
            if (line->box.right <= part.box.left && (!left || left->box.right < line->box.right))
                left = line;
            if (part.box.right <= line->box.left && (!right || line->box.left < right->box.left))
                right = line;
        }
        const bool mayEnd = left && MayEnd(*left, part, stack);
        if (right && MayBegin(*right, part, stack)
            && (!mayEnd || right->box.left - part.box.right < part.box.left - left->box.right))
            return right;
        return mayEnd ? left : nullptr;
    }

private:
    // Whether the part is a label, a number or a bullet before the line.
    bool MayBegin(const CLayerLine& line, const CLayerLine& part, const CStack& stack) const
    {
        constexpr double MaxGap = 8;
        const bool isPaintedNearby = &part > &line || &part + 1 == &line || stack.lines.size() > 2 || IsBullet(part);
        return stack.areLabels
               || (stack.areAmounts && isPaintedNearby && GapBetween(part, line) <= MaxGap * line.fontSize
                   && !IsWithinParagraph(line));
    }

    // Whether the part is an amount after the line.
    bool MayEnd(const CLayerLine& line, const CLayerLine& part, const CStack& stack) const
    {
        return &part < &line && (stack.lines.size() > 1 || !IsWithinParagraph(line));
    }

    // What is painted between two lines parts them, such as the number of a clause.
    bool IsWithinParagraph(const CLayerLine& line) const
    {
        const CLayerLine* const before = &line == lines_.data() ? nullptr : &line - 1;
        return before && before->baseLine < line.baseLine && AreOfOneParagraph(*before, line);
    }

    std::span<CLayerLine> lines_;
    std::multimap<int, CLayerLine*> byBaseLine_;
};

} // namespace

void JoinStrayParts(std::vector<CLayerLine>& lines)
{
    const CRowFinder rows(lines);
    std::vector<std::pair<CLayerLine*, CLayerLine*>> joints;
    for (size_t first = 0, end = 0; first < lines.size(); first = end) {
        end = first + 1;
        while (end < lines.size() && AreOfOneStack(lines[end - 1], lines[end]))
            ++end;
        const CStack stack(std::span<CLayerLine>(lines).subspan(first, end - first));
        if (!stack.IsStray())
            continue;
        const size_t known = joints.size();
        for (CLayerLine& part : stack.lines)
            if (CLayerLine* const row = rows.Find(part, stack))
                joints.emplace_back(&part, row);
        // The numbers of a chart are level with a line of text here and there.
        if (4 * (joints.size() - known) < 3 * stack.lines.size())
            joints.resize(known);
    }
    for (const auto& [part, row] : joints)
        if (!row->glyphs.empty())
            row->TakeGlyphs(*part);
    std::erase_if(lines, [](const CLayerLine& line) { return line.glyphs.empty(); });
}

} // namespace Kestrel
