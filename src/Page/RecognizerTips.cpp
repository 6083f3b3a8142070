/*
 * Looks for signs that the image or the parameters do not suit the page, and sends them to the
 * host as tips. CheckPage judges the layout and parameters before reading starts. CheckLine then
 * adds each reading to running counts and tests these against thresholds, so a verdict rests on
 * the page so far, while quality_ is that of the latest reading. Word counts gathered during
 * language detection are dropped in CheckDetectedLanguages. Tips leave through IssueTip, which
 * does nothing without a callback.
 */
#include "Page/RecognizerTips.h"

#include "Context/Fragments/ContextFragment.h"
#include "Context/Models/Model.h"
#include "Graphemes/Languages/ActiveParams.h"
#include "Graphemes/Results/CellQuality.h"
#include "Graphemes/Shapes/NamedGridSets.h"
#include "Hypotheses/Normal/NormalHypothesis.h"
#include "Lines/Graph/LineFragment.h"
#include "Patterns/Cache/Cache.h"
#include "Platform/Vsk/Setup.h"

namespace Kestrel {
namespace {

const Vsk::CCacheSetup<bool> DisableRecognizerTips("Kestrel\\Control", "DisableRecognizerTips", false);

constexpr int MinResolution = 300;
constexpr int MaxResolution = 600;
constexpr int MaxLanguages = 5;
constexpr int MaxLanguagesToDetect = 8;
constexpr int SmallXHeight = 14;
constexpr int MinLinesToJudge = 5;
constexpr int MinReadingsToJudge = 20;
constexpr int MinCellsToJudge = 101;
constexpr int GoodQuality = 52;
constexpr int PoorQuality = 50;

// In an inverted image dark and light change places, so TooDark becomes TooLight and the reverse.
// Tips outside the table pass through unchanged.
Tip ForInvertedImage(Tip tip)
{
    constexpr std::pair<Tip, Tip> Opposites[] = { { Tip::TooDark, Tip::TooLight },
                                                  { Tip::DarkBackground, Tip::LightBackground } };
    for (const auto& [dark, light] : Opposites)
        if (tip == dark || tip == light)
            return tip == dark ? light : dark;
    return tip;
}

bool IsTypewriterHeight(int xHeight, int resolution)
{
    // The limits are for 300 dots per inch and scale with the resolution, rounded outwards: at 250
    // they are 17.5 and 37.5, so heights from 17 to 38 pass.
    return xHeight >= Vsk::FloorDivide(21 * resolution, 300) && xHeight <= Vsk::CeilDivide(45 * resolution, 300);
}

// Counts the lines that a rule looks at, and those that break it.
struct LineSurvey {
    int lines = 0;
    int offenders = 0;
    int lastOffendingBlock = 0;

    void Add(int block, bool offends)
    {
        ++lines;
        offenders += offends;
        lastOffendingBlock = offends ? block : lastOffendingBlock;
    }
    bool HasMany(int least, int most) const
    {
        // Half of the lines must offend, within the given bounds. With 3 and 8, it takes 3 of 5
        // lines, 5 of 10 and 8 of 40; fewer than 5 lines give no verdict.
        return lines >= MinLinesToJudge && offenders >= std::clamp(lines / 2, least, most);
    }
};

int MeanQuality(const CNormalHypothesis& reading)
{
    int sum = 0;
    int count = 0;
    for (const CContextFragment* word : reading.Words()) {
        sum += word->Statistics().confidenceSum;
        count += word->Statistics().cellCount;
    }
    // The mean is taken over cells, so long words weigh more. A reading without cells counts as
    // perfect and thus raises no complaint about quality.
    return count == 0 ? CellQuality::Perfect : Vsk::RoundDivideAwayFromZero(sum, count);
}

} // namespace

void CRecognizerTips::IssueTip(int block, Tip tip, const std::string& text) const
{
    if (!callback_ || DisableRecognizerTips.Get())
        return;
    // The image is asked here, in one place, so the checks can speak of dark and light as the
    // recognizer sees them.
    const bool isInverted = layout_.Block(block).image->GetCapabilities().Has(ImageCapability::Inverted);
    callback_->OnTip(isInverted ? ForInvertedImage(tip) : tip, text, layout_.HostIndex(block));
}

bool CRecognizerTips::WantsDetection(int block) const
{
    return layout_.Params(block).flags.Has(ParamsFlag::DetectLanguages);
}

void CRecognizerTips::CheckPage(IPageSession& session) const
{
    for (int block = 0; block < layout_.BlockCount(); ++block)
        CheckUserPatterns(block, session);
    for (int block = 0; block < layout_.BlockCount(); ++block)
        CheckLanguageCount(block);
    CheckLineHeights();
    for (int block = 0; block < layout_.BlockCount(); ++block)
        CheckResolution(block);
}

void CRecognizerTips::CheckUserPatterns(int block, IPageSession& session) const
{
    const CRecognizerParams& params = layout_.Params(block);
    // A block that is still training its patterns may well have none yet, so it gets no tip.
    if (params.flags.Has(ParamsFlag::TrainUserPatterns) || params.userPatternsFile.empty())
        return;
    const CCache* const cache = session.GetCache(layout_.Block(block).paramsId);
    // Missing labels are tested first, so a block gets one of the two tips at most.
    if (cache && !cache->HasUserLabels())
        IssueTip(block, Tip::UserPatternsUntrained, params.userPatternsFile);
    else if (cache && !cache->IsResolutionCompatible(layout_.Block(block).image->GetResolution()))
        IssueTip(block, Tip::UserPatternsOfOtherResolution, params.userPatternsFile);
}

void CRecognizerTips::CheckLanguageCount(int block) const
{
    const CTextLanguage& text = layout_.Params(block).textLanguage;
    // Detection has a limit of its own and counts language ids; without it the natural languages
    // in the parameters are counted. Exactly 8 or 5 still pass.
    if (WantsDetection(block) && GetLanguageIds(text).GetCount() > MaxLanguagesToDetect)
        IssueTip(block, Tip::TooManyLanguagesToDetect);
    if (!WantsDetection(block)
        && std::ranges::count_if(text.languages, &CRecognitionLanguage::isNatural) > MaxLanguages)
        IssueTip(block, Tip::TooManyLanguages);
}

void CRecognizerTips::CheckLineHeights() const
{
    LineSurvey small;
    LineSurvey oddTypewriter;
    int finestResolution = 0;
    for (int index = 0; index < layout_.LineCount(); ++index) {
        const CLineLayoutRecord& line = layout_.Line(index);
        const IPageImageSource& image = *layout_.Block(line.block).image;
        // The finest image of the page decides for all its blocks: if any was scanned above the
        // maximum, the small text tip is left out.
        finestResolution = std::max(finestResolution, image.GetScanResolution().y);
        small.Add(line.block, line.xHeight <= SmallXHeight);
        if (layout_.Params(line.block).textStyle == TextStyle::Typewriter)
            oddTypewriter.Add(line.block, !IsTypewriterHeight(line.xHeight, image.GetResolution()));
    }
    // Each survey gives one tip for the page, reported at the last block that offended.
    if (small.HasMany(3, 8) && finestResolution <= MaxResolution)
        IssueTip(small.lastOffendingBlock, Tip::TextTooSmall);
    if (oddTypewriter.HasMany(2, 5))
        IssueTip(oddTypewriter.lastOffendingBlock, Tip::WrongTextStyle);
}

void CRecognizerTips::CheckResolution(int block) const
{
    const CPoint resolution = layout_.Block(block).image->GetScanResolution();
    // The two axes are judged apart from each other, so an image of 200 by 800 gets both tips. The
    // text of the tip carries the limit.
    if (std::max(resolution.x, resolution.y) > MaxResolution)
        IssueTip(block, Tip::ResolutionTooHigh, std::to_string(MaxResolution));
    if (std::min(resolution.x, resolution.y) < MinResolution)
        IssueTip(block, Tip::ResolutionTooLow, std::to_string(MinResolution));
}

void CRecognizerTips::CheckDetectedLanguages(std::span<const CBlockLanguages> blocks)
{
    bool hasSuccess = false;
    bool hasFailure = false;
    for (int block = 0; block < layout_.BlockCount(); ++block) {
        if (!WantsDetection(block))
            continue;
        const DetectionStatus status = blocks[block].status;
        const int count = blocks[block].languages.GetCount();
        if (status == DetectionStatus::Confident && count > MaxLanguages)
            IssueTip(block, Tip::ManyLanguagesDetected, std::to_string(count));
        hasSuccess |= status == DetectionStatus::Confident;
        // Relies on the order of the enumerators: FewWords and those before it do not count as a
        // failure.
        hasFailure |= status > DetectionStatus::FewWords;
    }
    // A second loop, because one success anywhere on the page silences this tip for every block.
    for (int block = 0; block < layout_.BlockCount(); ++block)
        if (WantsDetection(block) && hasFailure && !hasSuccess)
            IssueTip(block, Tip::LanguageNotDetected);
    // These words were read under trial languages and would distort CheckLanguage in the real
    // reading. The other counts go on.
    words_ = {};
}

void CRecognizerTips::CheckFilteredLine(const CLine& line) const
{
    if (line.Params().flags.Has(LineFlag::HasSolidBlock))
        IssueTip(line.Params().block, Tip::DarkBackground);
}

// Counts first and judges afterwards, so the latest reading is part of the evidence. Readings
// without words leave counts and quality as they were.
void CRecognizerTips::CheckLine(const CNormalHypothesis& reading, bool isDetectingLanguages)
{
    if (!callback_ || reading.Words().empty())
        return;
    ++readingCount_;
    quality_ = MeanQuality(reading);
    for (const auto& fragment : reading.Fragments())
        CountFragment(*fragment);
    for (const CContextFragment* word : reading.Words()) {
        CountWord(word->Best());
        CountCells(word->Best());
    }

    const int block = reading.FirstFragment().Line().Params().block;
    // The strict tests run for each reading, whether or not a tip was given before, as the
    // compound assignment evaluates its right side regardless.
    isLineTipGiven_ |= CheckTextStyle(block, true);
    isLineTipGiven_ |= CheckStrokes(block, true);
    // The looser tests stop at the first success and are skipped once a tip stands. The language
    // is not judged while it is still being sought.
    isLineTipGiven_ =
        isLineTipGiven_ || CheckTextStyle(block, false) || (!isDetectingLanguages && CheckLanguage(block));
    if (isLineTipGiven_)
        isLineTipGiven_ = CheckStrokes(block, false);
}

void CRecognizerTips::CountFragment(const CLineFragment& fragment)
{
    const CLineParams& line = fragment.Line().Params();
    ++fragmentCount_;
    // Widths are taken relative to the x-height, so that lines of different sizes can share one
    // mean.
    relativeStrokeWidthSum_ += (line.strokeOffset + fragment.StrokeWidth().ToDouble()) / line.xHeight;
    fragmentsMeantFixedPitch_ += fragment.GetTextType().HasAny(FixedPitchTextTypes);
    fragmentsFoundFixedPitch_ += fragment.GetTextType().Has(TextType::FixedPitch);
}

void CRecognizerTips::CountWord(const CContextVariant& word)
{
    // Numbers, marks and whatever else a word model has not read say nothing about the language.
    // Very short words are left out below as well, since they match too easily by chance.
    if (!word.model->Is(ModelClass::Word))
        return;
    if (word.model->DictionaryRequestProcessor() && word.LetterCount() >= 3) {
        ++words_.testedByDictionary;
        words_.confirmed += word.IsDictionaryWord();
    }
    if (word.model->TrigrammChecker() && word.LetterCount() >= 4 && word.unknownTrigrams) {
        ++words_.testedByTrigrams;
        words_.withKnownTrigrams += word.unknownTrigrams == 0;
    }
}

void CRecognizerTips::CountCells(const CContextVariant& word)
{
    // Goes by groups, so letters that NextGroup takes together count once, through the first of
    // them.
    for (int index = 0; index < word.LetterCount(); index = word.NextGroup(index)) {
        const CLetter& letter = word.letters[index];
        if (letter.cell->Box().IsEmpty())
            continue;
        ++cells_.all;
        cells_.odd += letter.variantIndex > 0 || !word.LetterCharactersAreTranslations(index);
        cells_.cutThroughInk += letter.cell->HasInkCut();
        // Gaps count as breaks just where the reading is confirmed by the dictionary and the
        // letter has no gap by design; elsewhere they could come from a misreading.
        if (word.IsDictionaryWord() && !SideBySideGrids().Has(letter.grapheme)) {
            ++cells_.solid;
            cells_.breaks += letter.cell->GetInnerGapCount();
        }
    }
}

bool CRecognizerTips::CheckTextStyle(int block, bool byPitchOnly) const
{
    const TextStyle style = CurrentParams().params.textStyle;
    // A good reading ends the matter, whatever the counts say, and the normal style is never
    // reported as wrong.
    if (quality_ >= GoodQuality || style == TextStyle::Normal)
        return false;

    // Integer arithmetic sets the limits. With 30 words tested, fewer than 20 confirmed are too
    // few; with 120 solid cells, more than 40 breaks suggest matrix print.
    const bool hasFewWords = words_.testedByDictionary > 20 && words_.confirmed < 2 * words_.testedByDictionary / 3;
    const bool looksLikeMatrix = style != TextStyle::Matrix && quality_ < PoorQuality
                                 && readingCount_ >= MinReadingsToJudge && cells_.solid >= MinCellsToJudge
                                 && cells_.breaks > cells_.solid / 3;
    // With 20 fragments meant to have a fixed pitch, 9 or fewer found to have one are too few.
    const bool hasNoPitch =
        fragmentsMeantFixedPitch_ >= MinReadingsToJudge && fragmentsFoundFixedPitch_ < fragmentsMeantFixedPitch_ / 2;
    const bool isWrong = hasNoPitch || (!byPitchOnly && (hasFewWords || looksLikeMatrix));
    if (isWrong)
        IssueTip(block, Tip::WrongTextStyle);
    return isWrong;
}

bool CRecognizerTips::CheckStrokes(int block, bool isStrict) const
{
    // Below 50 cells the last limit is 0, so the text cannot pass as well read yet. With 500 cells
    // it passes with up to 9 odd ones, if the words agree.
    const bool readsWell = words_.testedByDictionary > 10 && words_.confirmed > 2 * words_.testedByDictionary / 3
                           && cells_.odd < cells_.all / 50;
    if (quality_ >= GoodQuality || readingCount_ < MinReadingsToJudge || readsWell)
        return false;

    const double strokeWidth = relativeStrokeWidthSum_ / fragmentCount_;
    // With 300 cells, more than 150 ink cuts are needed in the strict test and more than 100 in
    // the loose one, along with at least 10 odd cells. Very thin strokes rule out touching, as
    // thick ones rule out breaks below.
    const bool lettersTouch =
        cells_.cutThroughInk > cells_.all / (isStrict ? 2 : 3) && strokeWidth > 0.1 && cells_.odd >= cells_.all / 30;
    const bool lettersBreak =
        cells_.solid >= MinCellsToJudge && cells_.breaks > cells_.solid / (isStrict ? 4 : 6) && strokeWidth < 0.25;
    // When both signs appear, touching letters win and a single tip is given.
    if (lettersTouch || lettersBreak)
        IssueTip(block, lettersTouch ? Tip::TooDark : Tip::TooLight);
    return lettersTouch || lettersBreak;
}

bool CRecognizerTips::CheckLanguage(int block) const
{
    // Either kind of evidence is enough: fewer than 20 of 40 words confirmed by the dictionary, or
    // fewer than 12 of 24 with known trigrams.
    const bool isWrong = (words_.testedByDictionary > 30 && words_.confirmed < words_.testedByDictionary / 2)
                         || (words_.testedByTrigrams > 20 && words_.withKnownTrigrams < words_.testedByTrigrams / 2);
    if (isWrong)
        IssueTip(block, WantsDetection(block) ? Tip::LanguageNotDetected : Tip::WrongLanguage);
    return isWrong;
}

} // namespace Kestrel
