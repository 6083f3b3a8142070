// What layout analysis has to know about the script of a page.
#pragma once

#include <Kestrel/RecognizerParams.h>

#include <vector>

namespace Kestrel {

// How the letters stand on their line.
enum class Lettering {
    Cased,       // small letters and capitals
    Square,      // Hebrew: all of one height
    Stacked,     // Thai: of one height, with two floors of marks above and one below
    Joined,      // Arabic: words of no common height, strung on a stroke along the base line
    Ideographic, // Chinese, Japanese and Korean: squares of several pieces each, in rows or in columns
};

constexpr bool HasStackedMarks(Lettering lettering)
{
    return lettering == Lettering::Stacked || lettering == Lettering::Joined;
}

struct CPageScript {
    Lettering lettering = Lettering::Cased;
    bool isRightToLeft = false;
    // Wide-set letters are closed up in ordinary print. For the special kinds the recognizer knows the pitch.
    bool closesUpLetters = true;
    // Not for a fast reading, which leaves apart what this may break.
    bool partsTouchingLetters = true;
    // Small kana may stand beside the characters.
    bool hasFurigana = false;
    // Lines without an ideograph are laid out as European ones, in blocks of their own.
    bool partsEuropeanLines = false;
    // For the layout of Arabic: some lines may be Hebrew or Thai, whose letters are all as high as an alef.
    bool hasEvenLetters = false;

    bool operator==(const CPageScript&) const = default;
};

CPageScript ChoosePageScript(const CRecognizerParams& params);

// A way in which a page may be written.
struct CWriting {
    CRecognizerParams params;
    CPageScript script;
    // What the session calls these parameters, and those for the European lines and words among ideographs.
    int paramsId = 0; // none yet
    int europeanParamsId = 0;
};

// In all letters with capitals, which are those of Latin, Greek, Cyrillic and Armenian; in each other script of the
// languages, with some Latin words; and in all together.
std::vector<CWriting> FindWritings(const CRecognizerParams& params);

// For the European lines and words of an ideographic page, which are English where no language says more.
CRecognizerParams WithoutIdeographs(CRecognizerParams params);

} // namespace Kestrel
