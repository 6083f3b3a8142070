/*
 * Gathers what the words of a text teach as they are read, for use on the words that follow.
 * StartLine drops what holds for one line only and adapts the carried heights to the new one;
 * AddWord then feeds each finished word to the trackers of heights, shapes, base row, language and
 * digits, while AddTrials, AddWinner and FinishPieces record how whole pieces fared. Copies of a
 * context share the translation tables and height histograms, so every change to those goes
 * through MakePrivate. GetHeightHints turns the histograms back into x-heights to read a line
 * under.
 */
#include "Context/Fragments/LeftContext.h"

#include "Context/Analyzer/ContextAnalyzer.h"
#include "Context/Fragments/ContextFragment.h"
#include "Context/Models/CharacterSets.h"
#include "Context/Models/LeftContextTranslationsTable.h"
#include "Context/Models/Model.h"
#include "Graphemes/Shapes/NamedGridSets.h"
#include "Lines/Line.h"

namespace Kestrel {

namespace {

// The values index `translations_`, so their order must match the tables that the constructor
// builds.
enum Font { Upright, Italic, Gothic };

// Gothic goes before italic: slanted Gothic text shares the Gothic table.
Font FontOf(bool isGothic, bool isItalic)
{
    return isGothic ? Gothic : isItalic ? Italic : Upright;
}

// Call this before every write: while another context holds the object, `shared` is pointed at a
// fresh copy, and the other context keeps the old state.
template <class T>
T& MakePrivate(std::shared_ptr<T>& shared)
{
    if (shared.use_count() > 1)
        shared = std::make_shared<T>(*shared);
    return *shared;
}

// 0 unless at least two letters have a width that says something about the font.
double MeanLetterAspect(const CContextVariant& variant)
{
    CRunningMean aspect;
    for (const CLetter& letter : variant.letters)
        if (letter.Position() == ScriptPosition::Normal && letter.grapheme != UnknownGrid && !letter.IsLigature()
            && !StickLikeGrids().Has(letter.grapheme) && letter.Offers(LettersSets::Letters()))
            aspect.Add(letter.Aspect());
    // One letter alone makes no mean. Callers test for 0 before they divide by the result.
    return aspect.count > 1 ? aspect.mean : 0;
}

// Which of its shapes the font uses for a 1, a c and an e.
void AddFontShape(const CLetter& letter, CLetterShapes& shapes)
{
    if (letter.grapheme == "1"_grid) {
        // The last one seen overwrites the earlier ones. A 0 also switches IsTooNarrowForOne off,
        // as no width is below 3 * 0.
        shapes.digitOneAspect = letter.cell->Has(CellFlag::HelveticaOne) && letter.Offers(u'1') ? letter.Aspect() : 0;
    } else if (StickGrids().Has(letter.grapheme) && letter.IsOnly(u'1')) {
        shapes.digitOneAspect = 0;
    } else if (letter.grapheme == "C"_grid) {
        // A letter that offers both c and e counts as a c only; the flags add 0 or 1 to the
        // counts.
        const bool isC = letter.Offers(CharacterSets::SmallC());
        shapes.cShapeAsC += isC;
        shapes.cShapeAsE += !isC && letter.Offers(CharacterSets::SmallE());
    } else if (letter.grapheme == "e"_grid) {
        shapes.eShapeAsE += letter.Offers(CharacterSets::SmallE());
    }
}

// The rows of the line's image on which the letters stand that should stand on the base line.
std::vector<int> SampleBaseRows(const CContextVariant& variant, int lineNumber)
{
    std::vector<int> rows;
    for (int i = 0; i < variant.LetterCount(); i = variant.NextGroup(i)) {
        const CLetter& letter = variant.letters[i];
        const CImageRecognizer& cell = *letter.cell;
        // A doubtful cell is still accepted when a dictionary vouches for the word and the letter
        // lies within it.
        const bool isOnLine = letter.Position() == ScriptPosition::Normal
                              && (cell.IsFirstVariantOrdinary() || (variant.IsDictionaryWord() && variant.IsInWord(i)));
        if (isOnLine && cell.Line().Params().lineNumber == lineNumber && !cell.Box().IsEmpty()
            && variant.Analyzer().Alphabets().baseLineGraphemes.Has(letter.grapheme))
            rows.push_back(cell.Box().bottom - cell.Line().Params().top);
    }
    return rows;
}

// A sure hint replaces one that is within a fifth of it; any other gives way.
void MergeHint(std::vector<CWordContext>& hints, const CWordContext& hint)
{
    // A height of 0 means unknown and is no hint; GetHeightHints supplies a fallback if none is
    // left.
    if (hint.xHeight == 0)
        return;
    const auto close = std::ranges::find_if(hints, [&](const CWordContext& other) {
        // A fifth of the smaller height, in whole numbers: 20 and 23 are close (15 < 20), 20 and
        // 24 are not (20 < 20 fails).
        return 5 * std::abs(hint.xHeight - other.xHeight) < std::min(hint.xHeight, other.xHeight);
    });
    if (close == hints.end())
        hints.push_back(hint);
    else if (hint.isSure)
        *close = hint;
}

} // namespace

CLeftContext::CLeftContext()
    : translations_{ std::make_shared<CLeftContextTranslationsTable>(CLeftContextTranslationsTable::ForUprightText()),
                     std::make_shared<CLeftContextTranslationsTable>(),
                     std::make_shared<CLeftContextTranslationsTable>() },
      measuredHeights_(std::make_shared<CHeightHistogram>()),
      carriedHeights_(std::make_shared<CHeightHistogram>())
{
}

void CLeftContext::StartLine(const CLine& line, const CContextAnalyzer& analyzer)
{
    // The last block may have been in languages that this one is not read in.
    const auto isInactive = [&](LanguageId id) { return !analyzer.IsLanguageActive(id); };
    // This cleanup comes before the heights are carried over, because CarryTo is given the writing
    // system of `language`.
    std::erase_if(recentLanguages, isInactive);
    // With the confidence at 0, the next word in a natural language sets `language` at once.
    if (language != 0 && isInactive(language)) {
        language = 0;
        languageConfidence = 0;
        isLatinLanguage = false;
    }

    currentLine = line.Params().lineNumber;
    isSmallCaps = false;
    // Each line starts with trust; AddHeights can only withdraw it.
    isCarriedHeightTrusted_ = true;
    MakePrivate(carriedHeights_)
        .CarryTo({ line.XHeight(), line.StrokeWidth().ToDouble(), line.Params().textType },
                 GetLanguageWritingSystem(language));
    // Only this context forgets the heights of the last line; copies that share the histogram keep
    // theirs.
    MakePrivate(measuredHeights_).Clear();
}

void CLeftContext::AddWord(const CContextFragment& word)
{
    constexpr int MaxDictionaryLevel = 5;
    const CContextVariant& best = word.Best();
    if (!word.Analyzer().HasOption(ContextOption::NoHeightStatistics))
        AddHeights(word);
    if (!word.Analyzer().HasOption(ContextOption::NoLetterShapeStatistics))
        AddLetterShapes(best);
    TrackBaseRow(word);
    // TrackLanguage dereferences the model's single language, so it must stay behind this test.
    if (best.model->SpeaksForLanguage())
        TrackLanguage(best);
    TrackDigitHeight(word);

    ++wordCount;
    ordinalSum += best.ordinal;
    largestOrdinal = std::max(largestOrdinal, best.ordinal);
    // A dictionary word or one off its best path ends the run.
    plainRun = best.ordinal == 0 && !best.IsDictionaryWord() ? plainRun + 1 : 0;
    // One step per word: from 5, two words without a dictionary lead to 3, and one dictionary word
    // then leads to 4.
    dictionaryLevel = std::clamp(dictionaryLevel + (best.IsDictionaryWord() ? 1 : -1), 0, MaxDictionaryLevel);
    for (int i = 0; i < best.LetterCount(); i = best.NextGroup(i)) {
        // Counted by group, in step with `qualitySum`, so that the quotient of the two is a mean
        // quality.
        ++cellCount;
        qualitySum += best.letters[i].Quality();
    }
    // These two describe the last word alone and are overwritten by the next.
    isSmallCaps = best.IsSmallCaps();
    followsSentenceEnd = word.EndsSentence();
}

void CLeftContext::FinishPieces(int count, bool isWordComplete)
{
    piecesRead += count;
    isLastWordComplete = isWordComplete;
    isPieceComplete = true;
}

void CLeftContext::AddTrials(const CHypothesisTrials& trials)
{
    // A kind that was not tried has no value and counts neither as a win nor as a loss.
    const auto record = [](CHypothesisRecord& kind, std::optional<bool> hasWon) {
        if (hasWon)
            ++(*hasWon ? kind.wins : kind.losses);
    };
    record(superThin, trials.superThin);
    record(extendedContrast, trials.extendedContrast);
    record(fax, trials.fax);
    // The mode is looked up even if no filter was tried, so it must be below FilterModeCount in
    // any case; `at` throws otherwise.
    record(filters.at(trials.filterMode), trials.filter);
    // Without a new trial the last outcome stands.
    superThinWonLast = trials.superThin.value_or(superThinWonLast);
    italicAttempts += trials.isItalicAttempt;
    doubtfulPieces += trials.isDoubtful;
}

void CLeftContext::AddWinner(Vsk::rational slant, std::optional<int> knownLetters)
{
    const bool isSlanted = slant != 0;
    // A change of slant or too few known letters ends the run, and the letters of that winner are
    // not counted. Upright winners with 5 and 4 letters give 9, an italic one with 6 then gives 0,
    // and a further italic one with 3 gives 3.
    if (knownLetters && isSlanted == isLastWinnerSlanted) {
        letterRun += *knownLetters;
    } else {
        letterRun = 0;
        // AddWord raises this maximum within a run, so it starts afresh with the run.
        largestOrdinal = 0;
    }
    // Must follow the comparison above, which needs the slant of the previous winner.
    isLastWinnerSlanted = isSlanted;
    stepsSinceSlant = isSlanted ? 0 : stepsSinceSlant + 1;
    if (isSlanted)
        knownSlant = slant;
    gothicRun = position.textType.Has(TextType::Gothic) ? gothicRun + 1 : 0;
}

bool CLeftContext::IsFilterModeProven(int mode) const
{
    // At least 11 wins, and four for each loss: 11 wins bear 2 losses but not 3. `mode` is not
    // checked and must be below FilterModeCount.
    return filters[mode].wins > 10 && filters[mode].wins >= 4 * filters[mode].losses;
}

bool CLeftContext::IsNearDigitHeight(int height) const
{
    // An unknown height on either side counts as near. For a height of 20 the digit heights 16 to
    // 25 pass, as 15 and 26 are excluded.
    return height == 0 || digitHeight == 0 || (3 * height / 4 < digitHeight && digitHeight < 4 * height / 3);
}

LanguageId CLeftContext::MostRecentLanguage() const
{
    return recentLanguages.empty() ? language : recentLanguages.front();
}

int CLeftContext::LanguageRank(LanguageId id) const
{
    return std::ranges::find(recentLanguages, id) - recentLanguages.begin();
}

const CLeftContextTranslationsTable& CLeftContext::Translations(bool isGothicFont, bool isItalic,
                                                                bool isRightToLeft) const
{
    // The scripts that run right to left have no letters with rival shapes.
    static const CLeftContextTranslationsTable nothingSeen;
    // Don't keep the reference while this context learns: MakePrivate may put a copy in the
    // table's place.
    return isRightToLeft ? nothingSeen : *translations_[FontOf(isGothicFont, isItalic)];
}

void CLeftContext::AddHeights(const CContextFragment& word)
{
    // Both histograms get the same samples, but only the measured one is emptied at each new line.
    if (const std::vector<CHeightSample> samples = SampleHeights(word); !samples.empty()) {
        MakePrivate(measuredHeights_).Add(samples);
        MakePrivate(carriedHeights_).Add(samples);
    }
    // Trust is lost when the carried heights have samples but yield no height, and stays lost
    // until the next StartLine. An empty histogram is not held against them.
    isCarriedHeightTrusted_ &= carriedHeights_->IsEmpty() || carriedHeights_->GetHeight() > 0;
}

void CLeftContext::AddLetterShapes(const CContextVariant& variant)
{
    const bool isItalic = position.textType.Has(TextType::Italic);
    MakePrivate(translations_[FontOf(position.textType.Has(TextType::Gothic), isItalic)]).Learn(variant);

    const bool isWord = variant.model->Is(ModelClass::Word);
    const double meanAspect = isWord ? MeanLetterAspect(variant) : 0;
    // Each word adds its mean once, so a long word weighs no more than a short one.
    if (meanAspect != 0)
        shapes.wordAspect.Add(meanAspect);

    const bool showsRoundShapes = !isItalic && !variant.Has(ReadingFlag::OldStyleDigits);
    for (const CLetter& letter : variant.letters) {
        // Runs for every letter, italics included; the tests below concern the shape O alone.
        AddFontShape(letter, shapes);
        if (!showsRoundShapes || letter.grapheme != "O"_grid || letter.Position() != ScriptPosition::Normal)
            continue;
        // The shape O teaches the width of a zero only where a format admits nothing but 0. In a
        // word it is measured against the word's mean letter, or against earlier words if this one
        // has no mean: 0.9 against 0.6 adds 1.5. The test of the count keeps the divisor from
        // being 0.
        if (variant.model->IsFormatModel() && variant.LetterCount() > 1 && letter.IsOnly(u'0'))
            shapes.zeroAspect.Add(letter.Aspect());
        else if (isWord && shapes.wordAspect.count > 0)
            shapes.relativeOAspect.Add(letter.Aspect() / (meanAspect != 0 ? meanAspect : shapes.wordAspect.mean));
    }
}

// Follows a base line that climbs or sinks steadily under a word.
void CLeftContext::TrackBaseRow(const CContextFragment& word)
{
    constexpr int MinDrift = 4;
    const std::vector<int> rows = SampleBaseRows(word.Best(), position.lineNumber);
    // The drift is taken from the first sample to the last, so a bump in between does not count.
    if (rows.size() < 3 || std::abs(rows.back() - rows.front()) < MinDrift)
        return;
    int downSteps = 0;
    int upSteps = 0;
    for (size_t i = 1; i < rows.size(); ++i) {
        downSteps += rows[i] > rows[i - 1];
        upSteps += rows[i] < rows[i - 1];
    }
    // Steps both ways are no steady slope, and fewer than three steps need a fully confirmed word.
    // Rows 40, 42, 45 pass only at level 2; 40, 42, 41, 45 fail at any level.
    if ((downSteps > 0 && upSteps > 0) || (downSteps + upSteps < 3 && word.ConfirmationLevel() < 2))
        return;
    // Rows grow downwards. The base row moves only in the direction of the drift, not back.
    position.baseRow =
        downSteps > 0 ? std::max(position.baseRow, rows.back()) : std::min(position.baseRow, rows.back());
}

void CLeftContext::TrackLanguage(const CContextVariant& variant)
{
    constexpr int MaxConfidence = 3;
    const CBaseLanguage& spoken = *variant.model->SingleLanguage();
    // Erasing before inserting moves the language to the front and keeps each one in the list
    // once.
    std::erase(recentLanguages, spoken.id);
    recentLanguages.insert(recentLanguages.begin(), spoken.id);
    // Other languages enter the recent list but have no say in `language`.
    if (!spoken.isNatural)
        return;
    if (spoken.id == language) {
        languageConfidence = std::min(languageConfidence + 1, MaxConfidence);
    } else if (--languageConfidence < 0) {
        // From a confidence of 3 it takes four words in other languages to get here. The newcomer
        // starts at 1, so two such words can displace it again.
        language = spoken.id;
        languageConfidence = 1;
        isLatinLanguage = spoken.writingSystem == WritingSystem::Latin;
    }
}

void CLeftContext::TrackDigitHeight(const CContextFragment& word)
{
    using enum ModelClass;
    const bool isOldStyle = word.Best().Has(ReadingFlag::OldStyleDigits);
    if (!isOldStyle && !word.Best().model->IsAny({ Number, PrefixPlusNumber, NumberPlusSuffix }))
        return;
    // Type of another size may have digits of another style.
    if (!IsNearDigitHeight(word.ReferenceHeight()))
        digitHeight = oldStyleNumberCount = ordinaryNumberCount = 0;
    // Stays 0 if the word's own height is unknown, yet the word is counted below.
    if (digitHeight == 0)
        digitHeight = word.ReferenceHeight();
    ++(isOldStyle ? oldStyleNumberCount : ordinaryNumberCount);
}

std::vector<CWordContext> GetHeightHints(const CContextFragment& word)
{
    if (word.Analyzer().HasOption(ContextOption::NoHeightStatistics))
        return { { .isCarriedHeightTrusted = true } };

    const CLeftContext& context = word.LeftContext();
    const auto hint = [&](int height, bool isSure) {
        return CWordContext{ 0, height, isSure, context.IsCarriedHeightTrusted() };
    };
    // An established height on this line settles the matter, and no rival is tried.
    if (const int established = context.MeasuredHeights().GetEstablishedHeight())
        return { hint(established, true) };

    const CHeightHistogram::CEstimate& peaks = context.MeasuredHeights().Estimate();
    std::vector<CWordContext> hints;
    MergeHint(hints, hint(peaks.height, false));
    MergeHint(hints, hint(peaks.hasTwoPeaks ? peaks.secondHeight : 0, false));
    // Comes last so that, being sure, it can replace a peak close to it. Peaks of 20 and 30 with a
    // carried 21 give 21 and 30; with a carried 40 all three remain.
    MergeHint(hints, hint(context.CarriedHeights().GetHeight(), true));
    // The result is never empty: with nothing known, the line is read once without a height.
    if (hints.empty())
        hints.push_back(hint(0, true));
    return hints;
}

} // namespace Kestrel
