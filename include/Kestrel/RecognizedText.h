// What the library read in a block: lines of words, each with its readings, and their characters.
// Coordinates and lengths are in pixels of the page image.
#pragma once

#include <Kestrel/Character.h>
#include <Kestrel/RecognizerParams.h>
#include <Kestrel/Rect.h>

#include <array>
#include <cstdint>
#include <list>
#include <optional>
#include <string>
#include <vector>

namespace Kestrel {

enum class CharacterFlag : uint32_t {
    Italic = 0x1,
    Underlined = 0x2,
    StruckOut = 0x4,
    Subscript = 0x8,
    Superscript = 0x10,
    SmallCaps = 0x20,
    DropCapital = 0x40,
    // Numbers and the like are the same in all languages, so they get the main one.
    LanguageAssumed = 0x80,
    Bold = 0x100,
    NotBold = 0x200,
    SlightItalic = 0x400,
    Suspicious = 0x2000,
    // The hyphen of a word that goes on in the next line.
    Hyphenation = 0x4000,
    // It was taken from the text layer unseen, and its rectangle is the layer's box.
    LayerBox = 0x8000,
    Cjk = 0x40000,
    // It is known to stand upright: by ParamsFlag::DetectOrientation, or because it is part of a long dictionary word.
    Upright = 0x80000,
    // ParamsFlag::DetectOrientation found that it reads better turned.
    Turned = 0x100000,
};
using CCharacterFlags = Vsk::CFlags<CharacterFlag>;

// One way to read the picture of a character. A ligature gives several letters.
struct CCharacterVariant {
    std::u16string text;
    // 0 to 55, as the recognizers score.
    int quality = 0;
    // 0 to 100.
    int confidence = 0;
    // 0 to 100: the attribute that the raster patterns keep for the shape.
    std::optional<int> attribute;
    ScriptPosition position = ScriptPosition::Normal;
};

// The character as it would look when binarized at one gray level.
struct CGrayStep {
    uint16_t level = 0;
    uint16_t strokeWidthInTenths = 0;
    int pixelCount = 0;
};

// The mean colour of some pixels, as 0x00BBGGRR.
struct CMeanColor {
    uint32_t color = 0;
    int pixelCount = 0;
};

// A character of the page's text layer: the index of its run, and its index there.
struct CLayerPosition {
    int run = 0;
    int character = 0;
};

struct CTextCharacter {
    // U+FFFD for what could not be read, and U+00AD for the hyphen at which a word is broken.
    char16_t character = 0;
    CRect rect;
    CCharacterFlags flags;
    int quality = 0;
    int confidence = 0;
    // Most confident first; all of them only with ParamsFlag::CharacterVariants.
    std::vector<CCharacterVariant> variants;
    int chosenVariant = -1;

    uint16_t language = 0;
    int grapheme = -1;
    std::optional<int> attribute;
    int drawingManner = 0;
    // With ParamsFlag::DetectOrientation.
    CharacterOrientation orientation = CharacterOrientation::NotAsked;
    // Characters of one page that look alike share a user pattern; the value tells how well this one fits it.
    std::optional<int> userPatternId;
    int userPatternValue = 0;
    // Where these belong on the line: its top, the top of its body, its bottom and the bottom of its body.
    std::array<uint8_t, 4> geometryClasses{};

    std::array<CGrayStep, 16> grayProfile{};
    std::optional<int> backgroundLevel;
    std::optional<CMeanColor> textColor;
    std::optional<CMeanColor> backgroundColor;
    std::optional<CLayerPosition> layerPosition;
};

enum class TextWordFlag : uint32_t {
    // Its second half begins the next line.
    HasSequel = 0x1,
    // The word goes on in the next one, without a space; or it may.
    Continued = 0x2,
    MayBeContinued = 0x4,
    FixedPitch = 0x8,
    InDictionary = 0x10,
    RightToLeft = 0x20,
    // It is the last of its line, and ends in the end of a sentence or in a comma.
    EndsLineWithSentence = 0x40,
    EndsLineWithComma = 0x80,
    OldStyleDigits = 0x100,
    // The dictionary has marked it, as a proper name for instance.
    MarkedInDictionary = 0x800,
    // A row of dots or dashes.
    Leader = 0x1000,
};
using CTextWordFlags = Vsk::CFlags<TextWordFlag>;

// What kind of word it was taken for.
enum class WordModelCode {
    Word,
    RegularExpression,
    TwoLanguages,
    Abbreviation,
    Number,
    NumberWithAffix,
    LettersAndDigits,
    MixedWithDigits,
    RomanNumber,
    Unknown,
    UnknownMixed,
    PhoneNumber,
    Punctuation,
    FilePath,
    Url,
    Emergency,
    MachineReadableZone,
};

struct CRecognizerTextWordVariant {
    std::vector<CTextCharacter> characters;
    CTextWordFlags flags;
    WordModelCode modelCode = WordModelCode::Emergency;
    uint16_t language = 0;
    // Of the recognition language whose model read the word, when there is just one.
    std::u16string languageName;
    // The number of letters without the punctuation around them.
    int coreLength = 0;
    // What the letters, the length of the word and the rules of its model add to the reading; higher is better.
    std::array<int, 3> scores{};
    // 1 to 4; 4 is the most reliable.
    int substitutionClass = 0;

    int baseLine = 0;
    int height = 0;
    bool isHeightReliable = false;
    double strokeWidth = 1;
    // How much the strokes were thickened to be read.
    double strokeOffset = 0;
    // How much the word was widened to be read.
    double scale = 1;
    // Set only by the setting "LinesExtractionOnly".
    std::u16string label;

    // As it is printed, so with a plain hyphen at a line break.
    std::u16string Text() const;
    CRect Rect() const;
};

struct CRecognizerTextWord {
    // Best first, never empty; more than one only with ParamsFlag::WordVariants.
    std::vector<CRecognizerTextWordVariant> variants;

    const CRecognizerTextWordVariant& Best() const { return variants.front(); }
};

struct CRecognizerTextLine {
    std::list<CRecognizerTextWord> words;

    // The best readings, with a space between words.
    std::u16string Text() const;
};

struct CBlockText {
    // A stopped page leaves blocks in the first two states.
    enum class State { Pending, BeingRecognized, Done };

    // Line i is the block's line i. Lines without words at the end are missing.
    std::vector<CRecognizerTextLine> lines;
    State state = State::Pending;
    TextStyle textStyle = TextStyle::Normal;

    // The lines that have words, each ended by a line feed.
    std::u16string Text() const;
};

} // namespace Kestrel
