// Teaching letters by hand while a page is read. The library has no windows: it asks through an ITrainingHost, which
// the host gives to IRecognizerSession::SetTrainingHost. For sets of taught letters, see <Kestrel/UserPattern.h>.
#pragma once

#include <Kestrel/Flags.h>
#include <Kestrel/Rect.h>
#include <Kestrel/UnicodeSet.h>

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

namespace Kestrel {

// Subscript and Superscript never come together.
enum class PatternStyle : uint32_t { Bold = 0x2, Italic = 0x4, Subscript = 0x8, Superscript = 0x10 };
using CPatternStyles = Vsk::CFlags<PatternStyle>;

// A picture to be shown.
struct CBitmap {
    int width = 0;
    int height = 0;
    // Row by row, as 0x00BBGGRR.
    std::vector<uint32_t> pixels;
};

inline constexpr int MaxLigatureLength = 16;

// Why a name was refused. The wording is the host's.
enum class TrainingMessage {
    CharacterIsNotInLanguage,
    CharacterIsNotAllowed,
    LigatureIsTooLong,
    GraphemesLimitExceeded,
};

enum class TrainingQuestion {
    CreateNewLigature, // the subject is its text
    SaveConverted,     // the subject is a user patterns file that had to be repaired
};

class ITrainingMessages {
public:
    virtual void Tell(TrainingMessage message) = 0;
    // True for yes. The subject is UTF-8.
    virtual bool Ask(TrainingQuestion question, const std::string& subject) = 0;

protected:
    ~ITrainingMessages() = default;
};

// One doubtful place in a line: the piece of the line that is selected, and what it is called.
class ITeacherInformation {
public:
    // The line in gray with the selection in black. All rectangles are in its pixels.
    virtual CBitmap CreateImageBitmap() const = 0;
    virtual CRect GetSelectionRect() const = 0;
    // Where a selection may lie. Its left edge is that of the selection.
    virtual CRect GetAllowedRect() const = 0;

    // The recognizer's candidates, from the narrowest to the widest. A new selection brings a new name and styles.
    virtual bool HasPrevious() const = 0;
    virtual bool HasNext() const = 0;
    virtual void SelectPrevious() = 0;
    virtual void SelectNext() = 0;
    // Selects the ink in the rectangle, or the nearest candidate when there is none.
    virtual void SetSelectionRect(const CRect& rect) = 0;

    virtual Vsk::CUnicodeSet GetAllowedCharacters() const = 0;
    virtual std::u16string GetName() const = 0;
    // Set the styles first. False when the name is refused, of which the host has then been told.
    virtual bool SetName(std::u16string_view name) = 0;
    virtual CPatternStyles GetStyleFlags() const = 0;
    virtual void SetStyleFlags(CPatternStyles styles) = 0;

    // The user patterns file.
    virtual std::string GetPatternSetName() const = 0;

protected:
    ~ITeacherInformation() = default;
};

enum class TrainingAnswer {
    // The selection is a sample of the name, which SetName has accepted.
    Train,
    // The selection is one character, but nothing is learned from it.
    Skip,
    // Takes back the last answer in this word, and asks again there.
    Back,
    // These ask no more on this page. The second also forgets what was taught since the file was last written.
    StopAndSave,
    StopAndDiscard,
};

class ITrainingHost : public ITrainingMessages {
public:
    // The dialog stays open between the steps of a page.
    virtual void OpenTrainingDialog() {}
    virtual void CloseTrainingDialog() noexcept {}
    // Returns when the person has answered. The information is valid until then.
    virtual TrainingAnswer RunStep(ITeacherInformation& teacher, bool canGoBack) = 0;

protected:
    ~ITrainingHost() = default;
};

struct CUnicodeBlock {
    char16_t first = 0;
    char16_t last = 0;
    std::string name;
};

// In ascending order, for a table of symbols to choose from.
std::vector<CUnicodeBlock> ListUnicodeBlocks();

} // namespace Kestrel
