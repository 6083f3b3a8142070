/*
 * Turns the command line into the options of a run. CLI11 writes the raw values into one Arguments
 * object; after that the settings are applied, the lists are printed if asked for, and the
 * remaining values are translated into recognizer parameters. The helpers report bad input by
 * throwing, and ParseCommandLine turns what they throw into a message and an exit code. Settings
 * do not travel in the returned options: they are in force before the languages are looked at.
 */
#include "Options.h"

#include <Kestrel/RecognizerInfo.h>
#include <Kestrel/Settings.h>
#include <Kestrel/Utf8.h>
#include <Kestrel/Version.h>

#include <CLI/CLI.hpp>

#include <cstdio>

namespace Kestrel {
namespace {

// Both the check of --type and the later lookups use this map, so at() finds every name that has
// passed the check. The default in Arguments must be a key here too.
const std::map<std::string, TextStyle> TextStyles = {
    { "normal", TextStyle::Normal }, { "typewriter", TextStyle::Typewriter },
    { "matrix", TextStyle::Matrix }, { "index", TextStyle::Index },
    { "ocr-a", TextStyle::OcrA },    { "ocr-b", TextStyle::OcrB },
    { "e13b", TextStyle::E13B },     { "cmc7", TextStyle::Cmc7 },
    { "gothic", TextStyle::Gothic },
};

void ApplySetting(const std::string& assignment)
{
    // The first equals sign parts key from value, so "A=b=c" sets A to "b=c".
    const size_t equals = assignment.find('=');
    if (equals == std::string::npos)
        throw std::invalid_argument("--set needs Key=Value, not \"" + assignment + '"');
    Vsk::SetSetting(assignment.substr(0, equals), assignment.substr(equals + 1));
}

void PrintLanguages()
{
    for (const CLanguageInfo& language : ListLanguages())
        std::printf("%-24s %-8s %s\n", language.name.c_str(), language.code.c_str(),
                    language.hasDictionary ? "dictionary" : "");
}

std::string DescribeSetting(const std::string& name)
{
    // The included table must consist of string literals. An entry is its name on a line of its
    // own and then one line of text, indented by four spaces.
    constexpr std::string_view Rows =
#include "Tables/Settings.inc"
        ;
    // The line breaks on both sides make the name match a whole line: "Size" does not find
    // "FontSize" or "SizeLimit". The first entry also needs a line break before it. A name without
    // an entry gives an empty text.
    const std::string heading = '\n' + name + "\n    ";
    const size_t place = Rows.find(heading);
    const std::string_view text = place == Rows.npos ? "" : Rows.substr(place + heading.size());
    return std::string(text.substr(0, text.find('\n')));
}

void PrintSettings()
{
    for (const Vsk::CSettingInfo& setting : Vsk::ListSettings())
        std::printf("%s=%s\n    %s\n", setting.name.c_str(), setting.value.c_str(),
                    DescribeSetting(setting.name).c_str());
}

// The values as typed, with the defaults that the help shows. Options that need no translation go
// straight into the COptions inside.
struct Arguments {
    COptions options;
    std::string languages = "English";
    std::string type = "normal";
    std::string format = "text";
    std::vector<std::string> settings;
    bool isFast = false;
    bool listsLanguages = false;
    bool listsSettings = false;
};

// CLI11 keeps references to the fields, so the arguments must stay where they are until parsing is
// over.
void Declare(CLI::App& app, Arguments& arguments)
{
    COptions& options = arguments.options;
    app.add_option("IMAGE", options.images, "TIFF, PNG, JPEG, PNM or PDF files; - for standard input")->type_name("");
    app.add_option("-l,--languages", arguments.languages, "Names or ISO codes, with commas between them")
        ->capture_default_str();
    app.add_option("--type", arguments.type, "The kind of print")
        ->check(CLI::IsMember(TextStyles))
        ->capture_default_str();
    app.add_option("--format", arguments.format, "What to write")
        ->check(CLI::IsMember({ "text", "hocr" }))
        ->capture_default_str();
    app.add_option("-o,--output", options.output,
                   "A folder that gets a text for each input, or a file for all if it has an extension, as in all.txt")
        ->type_name("PATH");
    app.add_option("--words", options.wordsFile, "A UTF-8 file of further known words")->type_name("FILE");
    app.add_option("--user-patterns", options.params.userPatternsFile,
                   "A file that keeps the learned letter shapes between runs")
        ->type_name("FILE");
    // One value for each --set; otherwise the list would also swallow the image names in "--set
    // Key=Value page.tif".
    app.add_option("--set", arguments.settings, "Change a setting: Key=Value")->allow_extra_args(false);
    app.add_flag("--fast", arguments.isFast, "Read faster and less well");
    app.add_flag("--list-languages", arguments.listsLanguages, "List the languages");
    app.add_flag("--list-settings", arguments.listsSettings, "List the settings and what they do");
    app.set_version_flag("--version", GetModuleProductName() + ' ' + FormatVersion(GetModuleProductVersion()));
}

void DeclareTraining(CLI::App& app, COptions& options)
{
    app.name("kestrel-train");
    app.description("Reads scanned pages and asks at doubtful letters, or edits the letters that were taught.");
    // Looks up options that Declare has added, so Declare must run first.
    CLI::Option* const file = app.get_option("--user-patterns")->description("The file that keeps what is taught");
    // Images can be named only together with the patterns file, and --edit excludes both.
    CLI::Option* const images = app.get_option("IMAGE")->needs(file);
    app.add_option("--edit", options.editedFile, "Open a file of taught letters in the editor")->excludes(images, file);
}

// Throws for the first language that has letters without patterns. Up to eight missing letters are
// named in the message; from nine on it says "its alphabet".
CTextLanguage ChooseLanguages(std::string_view names)
{
    constexpr size_t MaxLettersToName = 8;
    CTextLanguage text = CTextLanguage::FromNames(names);
    for (const CRecognitionLanguage& language : text.languages) {
        const std::u16string missing = FindUnreadableLetters(language);
        if (!missing.empty()) {
            const std::string letters = missing.size() > MaxLettersToName ? "its alphabet" : Vsk::ToUtf8(missing);
            throw std::invalid_argument(Vsk::ToUtf8(language.name) + " cannot be read: there are no patterns for "
                                        + letters);
        }
    }
    return text;
}

// Takes the arguments by value because it moves the options out of them at the end.
COptions Complete(Arguments arguments)
{
    COptions& options = arguments.options;
    // With --edit there is a file to work on, so no image is needed.
    if (options.images.empty() && options.editedFile.empty())
        throw std::invalid_argument("name an image to read; see --help");
    options.format = arguments.format == "hocr" ? OutputFormat::Hocr : OutputFormat::Text;

    CRecognizerParams& params = options.params;
    // Unknown names and unreadable alphabets both arrive here as invalid_argument; the type is
    // kept, since the exit code depends on it.
    try {
        params.textLanguage = ChooseLanguages(arguments.languages);
    } catch (const std::invalid_argument& error) {
        throw std::invalid_argument(std::string(error.what()) + "; see --list-languages");
    }
    // Must follow the choice of languages, which it replaces for some faces. In the other order
    // the languages would overwrite the digits.
    SetPrintKind(params, TextStyles.at(arguments.type));
    params.flags.Set(ParamsFlag::CharacterVariants);
    params.flags.Set(ParamsFlag::FastMode, arguments.isFast);
    params.flags.Set({ ParamsFlag::WordVariants, ParamsFlag::ExactConfidence }, options.format == OutputFormat::Hocr);
    params.flags.Set(ParamsFlag::TrainUserPatterns, !params.userPatternsFile.empty());
    // Without the move the options would be copied, as the name is only a reference into the
    // parameter.
    return std::move(options);
}

} // namespace

void SetPrintKind(CRecognizerParams& params, TextStyle style)
{
    constexpr std::pair<TextStyle, std::u16string_view> Codes[] = {
        { TextStyle::Index, u"0123456789" },
        { TextStyle::E13B, u"0123456789⑆⑇⑈⑉" },  // transit, amount, on-us and dash
        { TextStyle::Cmc7, u"0123456789ABCDE" }, // Unicode has no characters for its signs S I to S V
    };
    // The fewest that make the library look for the cells of a line.
    constexpr int MarkedCells = 10;
    // The style is set for every face; one without an entry in Codes keeps the languages it had.
    params.textStyle = style;
    for (const auto& [face, characters] : Codes)
        if (face == style) {
            const std::u16string letters(characters);
            // The pattern for Index becomes "[0123456789]+", a run of one or more of its
            // characters.
            const auto code = CRecognitionLanguage::FromPattern(letters, u"[" + letters + u"]+");
            params.textLanguage = { .languages = { code } };
        }
    // It is monospaced, but has no kind of line that knows so.
    if (style == TextStyle::OcrB)
        params.markedCellCount = MarkedCells;
}

std::variant<COptions, ExitCode> ParseCommandLine(int argc, const char* const* argv, ProgramKind program)
{
    CLI::App app("Reads the text of scanned pages.", "kestrel");
    Arguments arguments;
    Declare(app, arguments);
    if (program == ProgramKind::Trainer)
        DeclareTraining(app, arguments.options);
    // Parts mistakes on the command line from failures that come later. While it is false, an
    // exception of whatever type counts as wrong usage.
    bool isReadingData = false;
    try {
        app.parse(argc, argv);
        // Done before the settings of the user, so that a --set for the same key comes later.
        if (TextStyles.at(arguments.type) == TextStyle::OcrB)
            Vsk::SetSetting("MRZModelEnabled", "true");
        std::ranges::for_each(arguments.settings, ApplySetting);
        isReadingData = true;
        if (arguments.listsLanguages)
            PrintLanguages();
        if (arguments.listsSettings)
            PrintSettings();
        // Both lists may be printed in one run. Images named beside them are not read.
        if (arguments.listsLanguages || arguments.listsSettings)
            return ExitCode::AllRead;
        return Complete(std::move(arguments));
    } catch (const CLI::Success& request) {
        // Help and version requests are thrown as CLI::Success, which is itself a std::exception,
        // so this handler must stand before the general one.
        app.exit(request);
        return ExitCode::AllRead;
    } catch (const std::exception& error) {
        std::fprintf(stderr, "%s: %s\n", app.get_name().c_str(), error.what());
        // The languages are checked against the patterns, and it is not the user's fault if those are missing.
        const bool isUsage = !isReadingData || dynamic_cast<const std::invalid_argument*>(&error) != nullptr;
        // A missing image throws invalid_argument and gives WrongUsage even at this late stage; a
        // runtime_error from loading the patterns gives SomeFailed.
        return isUsage ? ExitCode::WrongUsage : ExitCode::SomeFailed;
    }
}

} // namespace Kestrel
