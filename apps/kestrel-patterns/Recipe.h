// What the pattern files are made from. data/patterns/recipe.txt explains the text form.
#pragma once

#include "Rendering/Random.h"
#include "Rendering/Typeface.h"

#include <string>
#include <vector>

namespace Kestrel {

// Which of the drawings of a character a typeface has.
enum class GlyphTrait { Any, Italic, OneStorey, Plain, Tailed, Short, Crossed };

// Files the glyphs of some characters that have a trait under a grapheme other than the character's own.
struct CShapeRule {
    std::vector<std::u32string> texts;
    GlyphTrait trait = GlyphTrait::Any;
    std::string grapheme;
};

struct CCharacter {
    std::u32string text; // several characters are set so close that they touch
    GlyphForm form = GlyphForm::Regular;
    float frequency = 1;
    bool isMarkOnly = false; // the letter is left out, and what stands above or below it remains
};

struct CFace {
    std::string fileName;
    float share = 1;
    bool isNarrowed = false;
};

// What happens to a letter on top of ordinary wear.
enum class PrintEffect { None, Straightened, Underlined, DotMatrix, Fax, JoinedBars };

// How the samples of a set vary. Lengths are in x-heights unless they say otherwise.
struct CPrintConditions {
    CInterval xHeightPixels{ 15, 29 };
    float oddSizeShare = 0; // of samples that are much smaller or larger than that
    float distortion = 0;   // 1 makes of a face what another foundry's cut of it might be
    CInterval inkSpread;
    CInterval blur;
    CInterval threshold{ 0.5F, 0.5F };
    CInterval grain;
    CInterval blotches;
    float flawlessShare = 0;    // of samples that never were on paper: straight, and without noise
    float wornShare = 0;        // of samples with nicks, blots and more of all the above
    float brokenShare = 0;      // of samples whose hairlines did not print
    float capitalLineShare = 0; // of capitals and figures whose line has no small letters to take its height from
    float touchingShare = 0;    // of samples that were cut from a neighbour
    PrintEffect effect = PrintEffect::None;
};

struct CSampleSet {
    std::string name;
    // Not empty for a script or a group of letters that is added to the pattern set of that name.
    std::string addition;
    std::vector<CFace> faces;
    std::vector<CCharacter> characters;
    std::vector<CShapeRule> shapeRules;
    CPrintConditions print;
    // For a grapheme of frequency 1.
    float samples = 0;
    float patterns = 0;
    // Pieces and clumps of letters, for each sample of a letter.
    float nonCharacters = 0;
    float differencePatterns = 0;
    uint64_t seed = 0;

    std::string GetTitle() const { return addition.empty() ? name : name + '+' + addition; }
};

struct CRecipe {
    // In the order in which they are learnt.
    std::vector<CSampleSet> patternSets;
    // Samples that serve other ends, by name.
    std::vector<CSampleSet> sampleSets;

    // By its title.
    const CSampleSet& GetSet(std::string_view name) const;
};

// An error names the file and the line.
CRecipe ReadRecipe(const std::string& path);

} // namespace Kestrel
