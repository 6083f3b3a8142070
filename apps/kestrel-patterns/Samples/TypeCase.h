// All the glyphs that a sample set draws from, sorted by the grapheme that each shows.
#pragma once

#include "Graphemes/Containers/GridSet.h"
#include "Recipe.h"
#include <Kestrel/Flags.h>

#include <algorithm>
#include <map>
#include <set>

namespace Kestrel {

// Graphemes need to be told apart only from those that occur in the same script.
enum class Script : uint8_t {
    Latin = 0x1,
    Cyrillic = 0x2,
    Greek = 0x4,
    Armenian = 0x8,
    Hebrew = 0x20,
    Thai = 0x40,
    Arabic = 0x80
};
using Scripts = Vsk::CFlags<Script>;
inline constexpr Scripts AllScripts{ Script::Latin,  Script::Cyrillic, Script::Greek, Script::Armenian,
                                     Script::Hebrew, Script::Thai,     Script::Arabic };

struct CGlyph {
    COutline outline;
    std::u32string text;
    GridId grid = NoGrid;
    Scripts scripts;
    int face = 0;
    float slant = 0;
    // A capital or a figure: what a line without small letters takes its height from.
    bool isCapitalHigh = false;
    // Of an Arabic letter, whose outline includes the neighbours that it passes into at these places.
    std::optional<float> leftJoin;
    std::optional<float> rightJoin;

    bool IsJoined() const { return leftJoin || rightJoin; }
};

// Picks items in proportion to their weights.
template <class Item>
class CLottery {
public:
    bool IsEmpty() const { return items_.empty(); }
    float Total() const { return sums_.empty() ? 0 : sums_.back(); }
    void Add(Item item, float weight)
    {
        sums_.push_back(Total() + weight);
        items_.push_back(std::move(item));
    }
    const Item& Draw(CRandom& random) const
    {
        return items_[std::ranges::lower_bound(sums_, random.Fraction() * Total()) - sums_.begin()];
    }

private:
    std::vector<Item> items_;
    std::vector<float> sums_;
};

struct CShape {
    Scripts scripts;
    // That of its characters, times the root of the share of the faces that draw them in this way. The root is for
    // the likes of a tailed l, which few faces have but which is on every line of a page set in one.
    float frequency = 0;
    std::map<int, float> faceShares;
    CLottery<const CGlyph*> glyphs;
};

class CTypeCase {
public:
    explicit CTypeCase(const CSampleSet& set);

    const std::map<GridId, CShape>& Shapes() const { return shapes_; }
    CGridSet ListGraphemes() const;
    // A glyph as running text has them.
    const CGlyph& DrawGlyph(CRandom& random) const { return *allGlyphs_.Draw(random); }
    // One of the same face and script.
    const CGlyph& DrawNeighbour(const CGlyph& glyph, CRandom& random) const;
    // Whether the two side by side are a character of the set, as f and i are.
    bool FormLigature(const CGlyph& left, const CGlyph& right) const { return texts_.contains(left.text + right.text); }

private:
    std::vector<std::unique_ptr<CGlyph>> glyphs_;
    std::map<GridId, CShape> shapes_;
    CLottery<const CGlyph*> allGlyphs_;
    std::vector<CLottery<const CGlyph*>> glyphsByFace_;
    std::set<std::u32string> texts_;

    void AddFace(const CSampleSet& set, const CFace& source, float share);
    void AddGlyph(const CSampleSet& set, const CTypeface& typeface, CGlyph glyph, float faceShare, float frequency,
                  float part = 1);
};

} // namespace Kestrel
