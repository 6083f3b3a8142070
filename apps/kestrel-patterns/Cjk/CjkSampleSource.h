// The cells of a sample set of CJK characters. Each is made anew from its number whenever it is asked for, on any
// thread: the glyphs of thousands of characters in dozens of faces are too many to keep.
#pragma once

#include "General/GeneralSamples.h"
#include "Graphemes/Containers/GridSet.h"
#include "Recipe.h"

#include <deque>
#include <mutex>

namespace Kestrel {

class CCjkSampleSource {
public:
    explicit CCjkSampleSource(const CSampleSet& set);

    // Those that some face has.
    const std::vector<CSampleGrapheme>& Graphemes() const { return graphemes_; }
    CGridSet ListGraphemes() const;
    // Whether or not a face has them.
    static CGridSet ListAlphabet(const CSampleSet& set);
    // The cell's line is as high as an ideograph.
    CSampleCell MakeCell(size_t grapheme, int number) const;
    // The boxes of its glyphs in all the faces, each in the sizes of its face's square characters and from their foot.
    std::vector<COutlineBox> MeasureGlyphs(size_t grapheme) const;

private:
    struct CSampleFace {
        CTypeface typeface;
        int manner;
        float share;
        // The usual box of its square characters.
        COutlineBox square{};
        mutable std::mutex lock{};

        CSampleFace(CTypeface face, int manner, float share) : typeface(std::move(face)), manner(manner), share(share)
        {
        }
    };
    // One of the ways in which a grapheme is printed.
    struct CGlyphSource {
        const CSampleFace* face;
        std::u32string text;
        float shareSum; // up to and with this one
    };

    CSampleSet set_;
    std::deque<CSampleFace> faces_;
    std::vector<CSampleGrapheme> graphemes_;
    std::vector<std::vector<CGlyphSource>> sources_;

    std::vector<CGlyphSource> FindSources(std::span<const std::u32string> texts) const;
    static COutlineBox MeasureSquare(const CSampleFace& face, bool isKorean);
    // In ems.
    static std::optional<COutline> LoadGlyph(const CSampleFace& face, std::u32string_view text);
};

} // namespace Kestrel
