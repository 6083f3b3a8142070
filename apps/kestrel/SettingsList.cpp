/*
 * Prints each setting that Vsk::ListSettings returns, as one line with its name and value and an
 * indented line that explains it. The explanations stand in a constant table, where PrintSettings
 * looks up each name. What is listed, in which order and with which values, comes from
 * ListSettings alone; the table adds nothing but words. So an entry whose name is not returned
 * there is never printed, while a setting without an entry still appears, with its explanation
 * left blank.
 */
#include "SettingsList.h"

#include <Kestrel/Settings.h>

#include <algorithm>
#include <cstdio>

namespace Kestrel {
namespace {

// Ties a setting to its explanation. Neither member owns its characters: both refer to string
// literals, which last as long as the program. That is also what lets the table be constexpr, so a
// new entry has to be written as literals and cannot be put together at run time.
struct CSettingHelp {
    // The full path of the setting, which must equal the listed name exactly, upper and lower case
    // included. The backslashes are doubled only in the source: "Kestrel\\UseXLines" holds 17
    // characters. The last part would not be enough to find an entry, because UseCache and
    // DisableSecondStage each occur under both Kestrel\Control and Qd\TaskOptions.
    std::string_view name;
    // A plain pointer, as it goes to printf, which needs the closing zero that a string_view does
    // not promise. It must not be null; an entry with nothing to say would need an empty string.
    // It should hold no line break either, since only the first line of it would be indented.
    const char* text;
};

// The order of the entries means nothing to the search, so the grouping by path only helps whoever
// edits them. A misspelt name raises no error: the setting then shows a blank explanation and the
// entry is never used. Some texts lean on others, such as "likewise", "in the same case" or those
// that name UsePredefinedThreshold and GoodCacheWeight. When a setting is renamed or removed, the
// texts of its neighbours must therefore be looked through as well.
constexpr CSettingHelp Help[] = {
    { "CJKParams\\DisableCjk0Stage", "Skip the quick look at a CJK line that finds its pitch and its European words" },
    { "CJKParams\\UseCjkDarkHypothesis", "Read a poor CJK line again from a darker image" },
    { "CJKParams\\UseExtendedCjkAlphabets", "Read every character of a CJK language, not only those of its alphabet" },
    { "CJKParams\\UseKoreanFrequencePenalty", "Let rare pairs of Korean characters count against a reading" },
    { "CJKParams\\UseSpecialConfidenceForUnknownsInCJK",
      "Rank the sign for an unreadable cell last where a CJK character is possible" },
    { "Kestrel\\Binarizer\\FitToSingleCluster",
      "Move the threshold of a cell with one group of gray levels towards that group" },
    { "Kestrel\\Binarizer\\PredefinedThreshold", "The usual threshold, if UsePredefinedThreshold is on" },
    { "Kestrel\\Binarizer\\PredefinedThresholdDark", "The threshold of the darker image, likewise" },
    { "Kestrel\\Binarizer\\PredefinedThresholdLight", "The threshold of the lighter image, likewise" },
    { "Kestrel\\Binarizer\\UseGraySharpeningFilter", "Sharpen the gray image of small print" },
    { "Kestrel\\Binarizer\\UsePredefinedThreshold", "Use fixed thresholds in place of those found for each line" },
    { "Kestrel\\CleanUpPatternsAfter", "Pages after which a letter of a PDF font that no longer occurs is forgotten" },
    { "Kestrel\\Context\\DontUseSuspiciousMergeCompare",
      "Do not prefer two letters to one that the structural patterns refuse" },
    { "Kestrel\\Control\\DisableRecognizerTips", "Give the host no advice about the page" },
    { "Kestrel\\Control\\DisableSecondStage", "Do not read doubtful words again at the end of the page" },
    { "Kestrel\\Control\\DontPerformFragmentsRecognition", "Find the lines but read none of them" },
    { "Kestrel\\Control\\ForceFaxTextStyle", "Take every page for a fax" },
    { "Kestrel\\Control\\ForcePatternsReload", "Load the patterns anew even if the languages stay the same" },
    { "Kestrel\\Control\\LinesExtractionOnly", "Print the lines that were found, and read nothing" },
    { "Kestrel\\Control\\MapTypewriterToNormal", "Read typewritten pages with the patterns of normal print" },
    { "Kestrel\\Control\\UseCache", "Learn letter shapes while reading" },
    { "Kestrel\\Control\\UseSpellerCache", "Remember words that were read well as known words" },
    { "Kestrel\\Control\\UseSuperThin", "Try bold print thinned" },
    { "Kestrel\\Control\\UseXClassifier", "Learn from the words read what the codes of a PDF font stand for" },
    { "Kestrel\\DataFolder", "Where the patterns and dictionaries are; empty for beside the program" },
    { "Kestrel\\Gray\\DontReadGrayImage", "Read from the black-and-white image alone" },
    { "Kestrel\\Hilite\\HiliteAdditionalTranslations",
      "Mark a letter as doubtful also in a dictionary word, if it could be another one" },
    { "Kestrel\\Hilite\\HiliteOnlySpaces", "Mark no doubtful characters but spaces" },
    { "Kestrel\\JitCodeEnabled", "Compare shapes with machine code made for each cell" },
    { "Kestrel\\Logs\\DumpMachinesInGenerator", "Print every reading that a word model considers" },
    { "Kestrel\\Logs\\EnableHypCompareLog", "Print how the rival readings of a piece of a line compare" },
    { "Kestrel\\Logs\\FullAddTransationsDump", "Print the cells and the ranked readings of each word" },
    { "Kestrel\\Logs\\FullRecognitionForNormalizedWeights", "Work out the confidences of characters exactly" },
    { "Kestrel\\Logs\\UseFaxHypothesis", "Try poor print as a fax" },
    { "Kestrel\\Models\\MRZModelEnabled", "Read the machine-readable lines of passports" },
    { "Kestrel\\MorphologyEngine", "Auto, New or Old; with Old a language uses its own dictionary only when asked to" },
    { "Kestrel\\Omnifont\\OmnifontUseGeometry", "Let the omnifont patterns judge the size and place of a letter" },
    { "Kestrel\\Omnifont\\RotatedVerticalText", "Turn each cell, for vertical lines that were laid on their side" },
    { "Kestrel\\Omnifont\\UseContour", "Use the contour patterns" },
    { "Kestrel\\Omnifont\\UseJapaneseQualityTranslation",
      "Let the quality of wide cells count for more, as Japanese print needs it" },
    { "Kestrel\\Omnifont\\UseRaster", "Use the raster patterns" },
    { "Kestrel\\Omnifont\\UseRasterGeometry", "Let the raster patterns judge the size and place of a letter" },
    { "Kestrel\\Omnifont\\UseRasterSubstitutions", "Check what the raster patterns are known to mistake for another" },
    { "Kestrel\\RelayOnXText", "Cut touching letters where the text of a PDF page says" },
    { "Kestrel\\Structural\\NoStructSubstitutionPenaltyArcs",
      "Cells, as in 3,7-9, for which passing over an approved letter costs nothing" },
    { "Kestrel\\Structural\\UseEquivalentSticks", "Take | l I 1 for one when telling one letter from two" },
    { "Kestrel\\Structural\\UseStructApprovalBonus2", "Raise a letter that its structural pattern approves" },
    { "Kestrel\\Structural\\UseStructApprovedSubstitutionBonus", "Charge a word for passing over an approved letter" },
    { "Kestrel\\Structural\\UseStructBonusOnlyForFirstVar2",
      "Ask the structural patterns about the first letter only" },
    { "Kestrel\\Structural\\UseStructCertainComma", "Check commas by script" },
    { "Kestrel\\Structural\\UseStructCheckMerge", "Check by script whether a letter is two that touch" },
    { "Kestrel\\Structural\\UseStructHelveticOne", "Check by script for a 1 without a foot" },
    { "Kestrel\\Structural\\UseStructLindivDiffPatterns", "Tell one letter from two, as m from rn, by script" },
    { "Kestrel\\Structural\\UseStructMergeEstimations2", "Judge by script how well two pieces make one letter" },
    { "Kestrel\\Structural\\UseStructOcrBZeroO", "Tell 0 from O by script in OCR-B print" },
    { "Kestrel\\Structural\\UseStructRegularDiffPatterns", "Tell look-alike letters apart by script" },
    { "Kestrel\\Structural\\UseStructRejectPenalty", "Lower a letter that its structural pattern rejects" },
    { "Kestrel\\Structural\\UseStructResultInGenerator2", "Try approved letters first when words are formed" },
    { "Kestrel\\Training\\GraphemesTrainingMode", "Teach shapes by their names, such as a1, in place of text" },
    { "Kestrel\\Training\\NotTrainedImageColor", "Training: the colour of the print around the frame" },
    { "Kestrel\\Training\\PatternImageBorderColor", "Training: the colour of the border of a taught letter" },
    { "Kestrel\\Training\\PatternsIsReportView", "Training: show the taught letters as a table" },
    { "Kestrel\\Training\\TrainingTrackerColor", "Training: the colour of the frame" },
    { "Kestrel\\Training\\TrainingTrackerHandleSize", "Training: the size of the frame's handles" },
    { "Kestrel\\UseXLines", "Copy a line from the text of a PDF page when its letters are all well known" },
    { "Qd\\TaskOptions\\CacheRejectVariantWeight", "Learned shapes: the distance beyond which one does not match" },
    { "Qd\\TaskOptions\\DisableSecondStage", "The same as in Kestrel\\Control; either is enough" },
    { "Qd\\TaskOptions\\ExtendedGoodCacheWeight", "Learned shapes: GoodCacheWeight once letters have many shapes" },
    { "Qd\\TaskOptions\\ExtendedPatternCreateWeight", "Learned shapes: PatternCreateWeight in the same case" },
    { "Qd\\TaskOptions\\GoodCacheWeight", "Learned shapes: the distance up to which the search ends" },
    { "Qd\\TaskOptions\\GoodReliabilityFactor", "Learned shapes: the percentage of quality for a good source" },
    { "Qd\\TaskOptions\\LabelConfirmTimeout", "Learned shapes: a reading ends after so many confirmed on others" },
    { "Qd\\TaskOptions\\LabelCountThreshold", "Learned shapes: how many a letter keeps" },
    { "Qd\\TaskOptions\\MainWeightNarrow", "Learned shapes: the weight of a pixel of a thin stroke" },
    { "Qd\\TaskOptions\\MainWeightThick", "Learned shapes: the weight of a pixel of a thick stroke" },
    { "Qd\\TaskOptions\\MaxAlternativePenalty", "Learned shapes: what the rarer readings of one lose at most" },
    { "Qd\\TaskOptions\\MaxCacheMemorySize", "Learned shapes: the bytes that upright or italic ones may take" },
    { "Qd\\TaskOptions\\MaxCacheNewPatternsCount", "Learned shapes: how many may be new at a time" },
    { "Qd\\TaskOptions\\MaxCachePatternsCount", "Learned shapes: how many upright or italic ones there may be" },
    { "Qd\\TaskOptions\\PatternCreateWeight", "Learned shapes: the distance beyond which a cell makes a new one" },
    { "Qd\\TaskOptions\\SatisfactoryReliabilityFactor", "Learned shapes: the percentage of quality for a fair source" },
    { "Qd\\TaskOptions\\SmoothWeightNarrow", "Learned shapes: the weight of the smoothed image of a thin stroke" },
    { "Qd\\TaskOptions\\SmoothWeightThick", "Learned shapes: the weight of the smoothed image of a thick stroke" },
    { "Qd\\TaskOptions\\ThicknessThreshold", "Learned shapes: the width in pixels from which a stroke is thick" },
    { "Qd\\TaskOptions\\UseCache", "The same as in Kestrel\\Control; both must be on" },
    { "Qd\\TaskOptions\\UseFastMode", "0 to 3: read faster and less well" },
    { "Qd\\TaskOptions\\WeightsExtensionLabelCount", "Learned shapes: more than so many of a letter are many" },
    { "Qd\\TaskOptions\\WeightsExtensionThreshold", "Learned shapes: the percentage of letters that must have many" },

    // Hosts set these too, so they are accepted.
    { "CJKParams\\AlwaysTreatsCjkLinesAsColumns", "No effect: the host says which blocks are set in columns" },
    { "CJKParams\\CjkSpaceRelativeWidthFactor", "No effect: each pair of kinds of characters has a limit of its own" },
    { "Kestrel\\Cache\\CutoffHeightPercent", "No effect: learned shapes are kept whatever their height" },
    { "Kestrel\\Control\\LastPatternsTestBuild", "No effect: the patterns are checked whenever they are loaded" },
    { "Kestrel\\Omnifont\\UseSmallPunctClassifier", "No effect: small punctuation is always tried" },
    { "Kestrel\\Structural\\UseStructDecisionCompare2",
      "No effect: structural verdicts have no say between whole readings" },
    { "Kestrel\\Structural\\UseStructHypothesesCompare2",
      "No effect: the words of a reading count no structural faults" },
    { "Kestrel\\Training\\InsertSymbolDlgX", "No effect: the window system places the dialog" },
    { "Kestrel\\Training\\InsertSymbolDlgY", "No effect: the window system places the dialog" },
};

} // namespace

// Goes once through the settings and searches the table from its start for each of them. That is
// quick enough for a list that is printed for a person to read, and it spares the table from
// having to be sorted. The list goes to the standard output, so it can be piped or searched,
// whereas CProgress writes its messages to stderr.
void PrintSettings()
{
    // The loop holds on to the list until it ends, so the pointers that c_str() gives below stay
    // valid while printf uses them.
    for (const Vsk::CSettingInfo& setting : Vsk::ListSettings()) {
        // The last argument makes the search compare the name of an entry rather than the whole
        // entry. The result points to the first match, so a second entry of the same name would
        // never be shown. Without a match it points just past the table and must not be followed.
        const auto* const help = std::ranges::find(Help, setting.name, &CSettingHelp::name);
        // The end of the table is tested before text is touched. For Kestrel\Control\UseCache with
        // the value 1, this prints "Kestrel\Control\UseCache=1" and below it, after four spaces,
        // "Learn letter shapes while reading". An empty value leaves nothing after the equals
        // sign. The texts are passed as arguments and not as the format, so a percent sign in a
        // name, value or explanation is printed as it stands.
        std::printf("%s=%s\n    %s\n", setting.name.c_str(), setting.value.c_str(),
                    help == std::end(Help) ? "" : help->text);
    }
}

} // namespace Kestrel
