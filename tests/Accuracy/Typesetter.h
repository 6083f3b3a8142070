// Sets a text in columns, with headings, tables and words in bold or italics, ready to be printed on a sheet.
#pragma once

#include "Rendering/InkImage.h"
#include "Rendering/Typeface.h"

#include <span>

namespace Kestrel {

enum class Script { Spaced, RightToLeft, Ideographic };

// The file names of a regular, an italic and a bold face.
struct CFamily {
    std::string regular;
    std::string italic = regular;
    std::string bold = regular;
};

struct CPageSetting {
    float pointSize = 10;
    float width = 440; // in points, as all lengths here
    int columns = 1;
    bool isJustified = true;
    bool isItalic = false; // but for the headings
    float glyphWidth = 1;  // narrow type is below 1
    float tracking = 0;    // ems between the letters
    float spaceWidth = 0.27F;
    float lineSpacing = 1.25F; // in ems
    float inkSpread = 0;
    float skew = 0; // radians
};

class CTypesetter {
public:
    CTypesetter(const CFamily& family, Script script, const CPageSetting& setting, int resolution);

    // One line of a text file:
    //     # heading      a paragraph with *bold* and _italic_ words      left | right | right      left > middle ---
    // A ~ is where a word may be hyphenated.
    void Add(std::u16string_view source);
    CInkImage Print() const;
    // The lines as they are to be read.
    std::u16string Text() const;

private:
    enum class Style { Regular, Italic, Bold };
    struct CSetWord {
        std::u16string text;
        std::vector<COutline> glyphs;
        float width = 0;
        Style style = Style::Regular;
        bool isJoined = false; // to the one before, as the parts of a word are
    };
    struct CSetLine {
        std::u16string text;
        std::vector<COutline> glyphs; // from the start of the base line
        float height = 0;
    };

    const CTypeface faces_[3]; // by style
    const Script script_;
    const CPageSetting setting_;
    const float pixelsPerPoint_;
    const float measure_; // the width of a column in pixels
    std::vector<CSetLine> lines_;

    float Em() const { return setting_.pointSize * pixelsPerPoint_; }
    float Gutter() const { return 2 * Em(); }
    std::vector<CSetWord> SetWords(std::u16string_view text, float em, Style usual = Style::Regular) const;
    CSetWord SetWord(std::u16string_view text, float em, Style style) const;
    void AddParagraph(std::span<const CSetWord> words, float em, bool isJustified);
    void AddRow(std::u16string_view source);
    void AddRule();
    void Append(const CSetWord& word, float left);
};

} // namespace Kestrel
