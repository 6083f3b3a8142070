// The door to the library. A process has one session at a time, and calls it from one thread at a time.
// Every operation may throw; see <Kestrel/Errors.h>. After a failure or a stop the session serves as before, but a
// processor fault (CSehException) ends it: release it and open another.
#pragma once

#include <Kestrel/Object.h>
#include <Kestrel/PageBlock.h>

#include <span>

namespace Kestrel {

class ITrainingHost;
struct CTextLayer;

inline constexpr Vsk::CError ERR_CANT_LOAD_DLL{ "ERR_CANT_LOAD_DLL", "cannot load the module %0" };
inline constexpr Vsk::CError ERR_KS_UNKNOWN_PARAMS{ "ERR_KS_UNKNOWN_PARAMS", "no parameter set has the id %0" };
inline constexpr Vsk::CError ERR_KS_SESSION_LOST{ "ERR_KS_SESSION_LOST",
                                                  "a processor fault has ended this session; open another" };
inline constexpr Vsk::CError ERR_KS_BAD_PARAMS{ "ERR_KS_BAD_PARAMS", "wrong recognition parameters: %0" };

enum class RecognitionStage { LanguageDetection, Recognition, SecondStage };

// A hint that something about the page or the parameters hurts the result. The wording is the host's.
enum class Tip {
    ResolutionTooLow = 1, // the text is the least advisable resolution
    ResolutionTooHigh,    // the text is the greatest
    TextTooSmall,
    TooDark,
    TooLight,
    DarkBackground,
    LightBackground,
    WrongTextStyle,
    WrongLanguage,
    TooManyLanguages,
    TooManyLanguagesToDetect,
    ManyLanguagesDetected, // the text is their number
    LanguageNotDetected,
    UserPatternsUntrained,         // the text is the file
    UserPatternsOfOtherResolution, // the text is the file
    TextLayerUnusable,
};

class IRecognizerCallback {
public:
    // Called after each line, with its place. Return false to stop. It may not call the session.
    virtual bool OnProgress(RecognitionStage stage, int percent, int blockIndex, const CRect& line) = 0;
    virtual void OnTip(Tip /*tip*/, const std::string& /*text*/, int /*blockIndex*/) {}

protected:
    ~IRecognizerCallback() = default;
};

enum class PageFlag : uint32_t {
    Stopped = 0x1,
    // The person who teaches letters has stopped; the rest of the page was read without asking.
    TrainingCancelled = 0x2,
};
using CPageFlags = Vsk::CFlags<PageFlag>;

// One character to read: a part of an image, and the line that it stands on.
struct CCharacterCell {
    const IPageImageSource* image = nullptr;
    CRect rect;
    int baseLine = 0;
    int xHeight = 0;
    CharacterRequestFlags flags;
};

struct CUserWord {
    // Counts as a word that the library has learned itself: it is trusted less, and may be forgotten after any page.
    static constexpr uint32_t Guess = 0xF;
    static constexpr uint32_t Known = 0x10;

    std::u16string text;
    uint32_t kind = Known;
};

class IRecognizerSession : public Vsk::IObject {
public:
    static constexpr std::string_view ClassName = "TypographicRecognizerSession";

    // Equal parameters get the same id. Each call needs its ReleaseParams.
    virtual int RegisterParams(const CRecognizerParams& params) = 0;
    // Returns whether references remain. With `keep`, what was built for the set stays until the next page. The set
    // also stays when this throws because its user patterns file cannot be written.
    virtual bool ReleaseParams(int paramsId, bool keep = false) = 0;

    // Fills the text of every block. For the text layer, see <Kestrel/TextLayer.h>.
    virtual CPageFlags RecognizePage(std::span<CPageBlock> blocks, IRecognizerCallback* callback = nullptr,
                                     const CTextLayer* textLayer = nullptr) = 0;
    // Best first.
    virtual std::vector<CCharacterAnswer> RecognizeCharacters(const CCharacterCell& cell, int paramsId) = 0;

    // Words that count as known from now on, in languages that have a dictionary. These two and PreloadPatterns are an
    // internal error in a session that the host has written itself and that leaves them out.
    virtual void AddUserWords(int paramsId, std::span<const CUserWord> words);
    virtual void ClearUserWords(int paramsId);

    // With a host, parameter sets with ParamsFlag::TrainUserPatterns ask it at doubtful letters, and a file that holds
    // no learned patterns gets only taught ones. See <Kestrel/Training.h>. It must outlive the session or be replaced,
    // as by null.
    virtual void SetTrainingHost(ITrainingHost* host) = 0;
    // Writes what was learned for parameter sets with ParamsFlag::TrainUserPatterns to their files. The end of the
    // session does so too, but cannot tell of a failure. All user patterns files are read again before their next use.
    // A step of training may call it too; the dialog then closes when that step ends.
    virtual void SaveUserPatterns() = 0;
    // Loads now what the first page would load.
    virtual void PreloadPatterns();
};

// Registers the library's classes and prepares its tables. Calling it again does nothing.
void InitializeModule();
// Takes the classes away again. No session may be open.
void TerminateModule();

// Initializes the module and creates the session. While a session lives, this returns it.
Vsk::CPtr<IRecognizerSession> OpenSession();

} // namespace Kestrel
