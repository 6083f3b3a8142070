// How a block is to be read. A plain value: register it with the session and refer to it by the id that comes back.
#pragma once

#include <Kestrel/Flags.h>
#include <Kestrel/TextLanguage.h>

#include <cstdint>
#include <optional>
#include <string>

namespace Kestrel {

// The kind of print. Handprinted text is refused.
enum class TextStyle { Normal, Typewriter, Matrix, Index, Handprinted, OcrA, OcrB, E13B, Cmc7, Gothic = 10 };

enum class BlockKind {
    Text = 1,
    // Rules may run through the margins of its lines.
    TableCell,
    // As a table cell, and bars between words are rules too.
    RuledText,
    // Spaces stand as they are printed, whatever the habits of the language.
    Verbatim,
};

enum class CjkDirection { Horizontal, Vertical, FromBlock };

// Whether a CJK character reads better as it stands or turned.
enum class CharacterOrientation : uint8_t { NotAsked, Upright, Turned, Undecided, Unreadable };

enum class ParamsFlag : uint32_t {
    // Wide gaps may become spaces inside a word, for languages whose alphabet has the space.
    SpacesInWords = 0x2,
    NoSuperscript = 0x8,
    NoSubscript = 0x10,
    NoItalic = 0x20,
    // No word continues on the next line.
    NoHyphenation = 0x40,
    FastMode = 0x80,
    // Reads with the user patterns alone, without the built-in ones.
    UserPatternsOnly = 0x100,
    NoHyphenationAcrossBlocks = 0x200,
    // Normal text may hold passages in these kinds of print.
    DetectMatrix = 0x400,
    DetectOcrA = 0x800,
    DetectGothic = 0x1000,
    // The letter shapes that are learned while reading are kept in the user patterns file, which need not exist yet.
    TrainUserPatterns = 0x10000,
    FastestMode = 0x40000,
    // Return all the alternatives of each character, and of each word, not only the chosen one.
    CharacterVariants = 0x1000000,
    WordVariants = 0x2000000,
    // Spend time on confidences that can be compared between characters.
    ExactConfidence = 0x4000000,
    BalancedMode = 0x8000000,
    // With more than two languages: find out first which of them each block is in.
    DetectLanguages = 0x10000000,
    // A rough reading of CJK text that tells of each character whether it stands upright.
    DetectOrientation = 0x20000000,
};
using CParamsFlags = Vsk::CFlags<ParamsFlag>;

// Each switches one stage off or cuts it short. The fast modes stand for sets of these.
enum class ProcessingFlag : uint32_t {
    SingleReading = 0x1,
    NoMachineGuidance = 0x2,
    NoLetterShapeStatistics = 0x4,
    ShortSearch = 0x8,
    NoSecondStage = 0x10,
    ShortItalicSearch = 0x20,
    NoStructuralPatterns = 0x40,
    StructuralDifferencesOnly = 0x80,
    TrustCache = 0x200,
    StrictCuts = 0x400,
    NoGrayImage = 0x800,
    NoRebinarization = 0x1000,
    NoWeightHypotheses = 0x2000,
    NoRefinedReadings = 0x4000,
    FewerSecondReadings = 0x8000,
    NoStretchHypotheses = 0x10000,
    NoMultiFragmentHypothesis = 0x20000,
    NoMixedWordDictionary = 0x40000,
    NoTrigrams = 0x80000,
    NoHeightStatistics = 0x100000,
    BestPathOnly = 0x200000,
    RestrictOmnifont = 0x400000,
    RepeatCuts = 0x800000,
    NoItalicDetection = 0x1000000,
    NoUserPatternCache = 0x8000000,
};
using CProcessingFlags = Vsk::CFlags<ProcessingFlag>;

// How many characters are marked as suspicious.
enum class SuspicionLevel { None, Few, Standard, Many, All };

struct CRecognizerParams {
    CTextLanguage textLanguage;
    TextStyle textStyle = TextStyle::Normal;
    CParamsFlags flags;
    CProcessingFlags processingFlags;
    // UTF-8; empty for none.
    std::string userPatternsFile;
    SuspicionLevel suspicionLevel = SuspicionLevel::Standard;
    // A gap of this many percent of the x-height is a space. When absent, each line is measured.
    std::optional<int> spaceWidthPercent;
    // The number of printed cells that the letters of a form field stand in; ten or more make a marked-up line. Give
    // the pitch of the cells as CBlockLine::letterPitch: where they are wide, the print alone does not show it.
    int markedCellCount = 0;
    CjkDirection cjkDirection = CjkDirection::FromBlock;

    bool IsFast() const { return flags.HasAny({ ParamsFlag::FastMode, ParamsFlag::FastestMode }); }
    bool operator==(const CRecognizerParams&) const = default;
};

} // namespace Kestrel
