/*
 * Proposes the words that may start at one cut, builds as many as seem worth their cost, and keeps
 * the best way on to the end. BuildArcs links the vertex to later ones and creates those that are
 * lacking; AcceptArc then decides whether a word is built, and OnArcDeveloped puts a built word in
 * front of the best way from its end vertex. A word therefore counts only when its end already has
 * a way on. The vertices share the count of built words in the hypothesis, and the best way of the
 * first vertex sets the budget for them all.
 */
#include "Hypotheses/Normal/WordSplitter.h"

#include "Context/Analyzer/ContextAnalyzer.h"
#include "Context/Models/Model.h"
#include "Hypotheses/Normal/NormalHypothesis.h"

namespace Kestrel {

namespace {

using CContinuation = CWordSplitter::CContinuation;

// So many letters in convincing words are no accident.
constexpr int ConvincingLength = 5;
// A word that would be longer than this is not tried against a way on that is already known.
constexpr int MaxRivalWordLetters = 15;
constexpr int MaxCutsOverForcedWord = 10;

bool IsJoinable(const CContextFragment& word)
{
    return word.flags.Has(WordFlag::Joinable);
}

bool IsFirstOfPiece(const CImageSplitter& cut)
{
    return cut.Previous() == nullptr;
}

// Stretching has changed the gaps of a line, so only the sure spaces count there.
bool IsWordBreak(const CImageSplitter& cut)
{
    return (cut.space.isSure || (cut.space.isPossible && cut.Line().Params().horizontalScale == 1))
           && !cut.IsInsideLayerWord();
}

// Judges the gap by the letters as read on either side of it, so both words need a variant with at
// least one letter.
bool MayBeFollowedBy(const CContextFragment& word, const CContextFragment& next)
{
    const CLetter& last = word.Best().letters.back();
    const CLetter& first = next.Best().letters.front();
    return word.End().Cut().Fragment().IsSpaceBetween(*last.cell, last.grapheme, *first.cell, first.grapheme);
}

// Ways are compared by the first difference in this order: convincing throughout, fewer slant
// conflicts if the candidate mixes slants, then the rank. With equal joinable letters, a
// convincing first word wins, then the one that reaches farther. Both need a first word; ways
// without one belong to vertices that have no arcs.
bool IsBetter(const CContinuation& candidate, const CContinuation& best)
{
    if (candidate.isAllJoinable != best.isAllJoinable)
        return candidate.isAllJoinable;
    if (candidate.mixesItalicAndUpright && candidate.slantConflicts != best.slantConflicts)
        return candidate.slantConflicts < best.slantConflicts;
    const auto rank = [](const CContinuation& way) {
        return std::tuple(way.joinableLetters, IsJoinable(*way.word), way.word->endCut);
    };
    return rank(candidate) > rank(best);
}

} // namespace

CWordSplitter::CWordSplitter(CNormalHypothesis& hypothesis, int cutIndex, bool isGlued)
    : CWordVertex(cutIndex, isGlued), hypothesis_(hypothesis), endsJoinableWord_(cutIndex == 0)
{
}

void CWordSplitter::OnStart()
{
    const CImageSplitter& cut = Cut();
    isForcedStart = cutIndex > 0 && IsFirstOfPiece(cut);
    isSpace = !isForcedStart && (cutIndex == 0 || cut.IsFinal() || cut.space.isSure);
    isSureSpace = isSpace && cut.GetGapWidth() > cut.Line().SpaceThresholds().upper;
}

void CWordSplitter::BuildArcs()
{
    // In left-to-right text no word is read from the start of a later piece. The empty way lets
    // words that end here count, but as it is not all joinable, neither is a way that is built on
    // it.
    if (isForcedStart && !hypothesis_.IsRightToLeft()) {
        best_ = CContinuation{};
        return;
    }
    if (Cut().IsFinal()) {
        SetFinal();
        best_ = CContinuation{ .isAllJoinable = true };
        return;
    }
    for (int end = static_cast<int>(hypothesis_.Cuts().size()) - 1; end > cutIndex; --end)
        if (const WordEnd kind = ClassifyWordEnd(end); kind != WordEnd::None)
            AddWord(end, kind);
}

CWordSplitter::WordEnd CWordSplitter::ClassifyWordEnd(int endCut) const
{
    const CImageSplitter& cut = *hypothesis_.Cuts()[endCut];
    const bool isLast = &cut == hypothesis_.Cuts().back();
    const CSegmentedWord* unspaced = hypothesis_.FindWordStart(cutIndex);
    if ((isLast && (unspaced == nullptr || cutIndex == 0)) || IsFirstOfPiece(cut))
        return WordEnd::Space;
    if (hypothesis_.Analyzer().HasOption(ContextOption::NoWordBreaks) || (cut.Next() == nullptr && !isLast))
        return WordEnd::None;
    // In scripts without spaces, a word ends where the dictionary says, or where the next one that it knows begins.
    const CImageSplitter* nextStart = hypothesis_.FindNextWordStart(Cut());
    // The limit itself passes the next test even without a gap. If the dictionary's word ends at
    // cut 7, only 7 passes; if the next known word starts at 7, so do the word breaks before it.
    const int limit = unspaced != nullptr ? unspaced->endCut : nextStart != nullptr ? nextStart->number : INT_MAX;
    if (endCut > limit || (endCut < limit && (unspaced != nullptr || !IsWordBreak(cut))))
        return WordEnd::None;
    if (!IsWordBreak(cut) && !isLast)
        return WordEnd::Unspaced;
    return cut.space.isHeld ? WordEnd::HeldSpace : WordEnd::Space;
}

void CWordSplitter::AddWord(int endCut, WordEnd kind)
{
    CGLDVertex* end = Next();
    // Keeps one vertex per cut, in the order of the cuts. The walk stops at the vertex for this
    // cut or at the first one beyond it, which is then the place to insert. A vertex that exists
    // keeps its own isGlued.
    while (end != nullptr && Of(*end).cutIndex < endCut)
        end = end->Next();
    if (end == nullptr || Of(*end).cutIndex != endCut)
        end = &Graph()->Insert(std::make_unique<CWordSplitter>(hypothesis_, endCut, kind == WordEnd::Unspaced), end);
    auto word = std::make_unique<CContextFragment>(hypothesis_.InitialLeftContext(), hypothesis_.LeftContext(),
                                                   hypothesis_.Reference(), cutIndex, endCut);
    if (kind != WordEnd::Space)
        word->SetSpaceAfter(false);
    CContextFragment& added = AddArc(std::move(word), *end);
    if (const CSegmentedWord* unspaced = hypothesis_.FindWordStart(cutIndex); unspaced && unspaced->endCut == endCut)
        added.MarkForced(unspaced->reading);
}

int CWordSplitter::DevelopArcs()
{
    int accepted = CGLDVertex::DevelopArcs();
    // A long word may have shown where a shorter one is worth a try after all.
    for (CContextFragment& word : Words()) {
        // AcceptArc has refused these words before; now that their ends are split points,
        // ShouldBuildWord lets them through at its first test.
        if (!word.flags.Has(WordFlag::Built) && IsSplitPoint(word.endCut)) {
            word.Reopen();
            accepted += DevelopArc(word);
        }
    }
    return accepted;
}

bool CWordSplitter::StartsUnspacedWord() const
{
    return hypothesis_.FindWordStart(cutIndex) != nullptr;
}

bool CWordSplitter::IsSplitPoint(int cut) const
{
    return std::ranges::find(splitPoints, cut) != splitPoints.end();
}

bool CWordSplitter::AcceptArc(CGLDArc& arc)
{
    auto& word = static_cast<CContextFragment&>(arc);
    CWordSplitter& end = Of(word.End());
    if (!ShouldBuildWord(end))
        return false;
    word.Build();
    // A word that turns out to have no variants is counted too, since the cost of building it has
    // been paid.
    ++builtWords_;
    ++hypothesis_.builtWordCount_;
    end.endsJoinableWord_ |= !word.variants.empty() && IsJoinable(word);
    return true;
}

bool CWordSplitter::ShouldBuildWord(const CWordSplitter& end) const
{
    // The tests up to the limit of five words pass whatever has been spent; those after it depend
    // on how convincing the best way is already.
    if (!best_ || IsSplitPoint(end.cutIndex))
        return true;
    // The pieces as a whole are always tried, and so is the first by itself when they do not make a word.
    const bool endsText = end.Cut().IsFinal();
    const bool isSegmented = hypothesis_.FindNextWordStart(Cut()) != nullptr;
    if (cutIndex == 0 && (best_->isAllJoinable ? endsText && !isSegmented : endsText || end.isForcedStart))
        return true;
    if (hypothesis_.IsRightToLeft() && ((isForcedStart && endsText) || end.isForcedStart))
        return true;
    constexpr int MaxWordsFromVertex = 5;
    if (builtWords_ >= MaxWordsFromVertex)
        return false;
    if (LeadsByPunctuationTo(end))
        return true;
    if (best_->isAllJoinable || hasLongJoin_ || SpansWideSpace(end))
        return false;
    const bool swallowsKnownWords = IsBestForced() && end.cutIndex - cutIndex > MaxCutsOverForcedWord;
    return (end.best_ && end.best_->isAllJoinable && !swallowsKnownWords) || FitsBudget(end);
}

// The number of words built stays in proportion to the number of letters in the best reading so far. Where that goes on
// with words that can be joined, a few are built in any case.
bool CWordSplitter::FitsBudget(const CWordSplitter& end) const
{
    constexpr int LeastBudget = 2;
    constexpr int MaxEarlyWords = 3;
    constexpr int LeastLateBudget = 3;
    const std::optional<CContinuation>& whole = Of(*Graph()->FirstVertex()).best_;
    const int builtInAll = hypothesis_.builtWordCount_;
    // With 12 letters in the best way of all, 12 words built still pass; once there are 13, the
    // test fails.
    if (whole && builtInAll > std::max(LeastBudget, whole->letters))
        return false;
    if (builtWords_ < MaxEarlyWords) {
        const bool meetsJoinRun = end.joinRun_ > 0 || end.IsFinal();
        const bool hasJoinRun = leadsToJoinRun_ && joinRun_ > 0;
        const bool isShorterThanBest = joinRun_ == 0 && BestWord()->endCut > end.cutIndex;
        if ((meetsJoinRun && !hasJoinRun) || isShorterThanBest)
            return true;
    }

    // If the best way from here has 20 letters and that from the end 4, the word between would
    // have to account for 16, more than a rival may have.
    const bool losesManyLetters = end.best_ && best_->letters - end.best_->letters > MaxRivalWordLetters;
    if (joinRun_ >= ConvincingLength || losesManyLetters)
        return false;
    const int maxFromHere = cutIndex == 0 ? 2 : 1;
    // For 20 letters, fewer than 10 words may have been built in all; for 4 letters the floor of 3
    // applies.
    return !whole || (builtInAll < std::max(whole->letters / 2, LeastLateBudget) && builtWords_ < maxFromHere);
}

bool CWordSplitter::LeadsByPunctuationTo(const CWordSplitter& end) const
{
    const CContextFragment* word = BestWord();
    // Follows the best way as long as it consists of punctuation. If that goes from cut 4 to 5 and
    // from 5 to 7, a single word from 4 to 7 qualifies, provided a best word starts at 7.
    while (word != nullptr && word->endCut <= end.cutIndex && word->Best().model->Is(ModelClass::PunctString)) {
        if (word->endCut == end.cutIndex)
            return end.BestWord() != nullptr;
        word = Of(word->End()).BestWord();
    }
    return false;
}

bool CWordSplitter::SpansWideSpace(const CWordSplitter& end) const
{
    // Looks only at the vertices strictly between the two, so end must come later in the same
    // graph.
    for (CGLDVertex* vertex = Next(); vertex != &end; vertex = vertex->Next()) {
        const CImageSplitter& cut = Of(*vertex).Cut();
        if (Of(*vertex).isSpace && cut.gapToNext > cut.Fragment().UpperSpaceThreshold())
            return true;
    }
    return false;
}

void CWordSplitter::OnArcDeveloped(CGLDArc& arc)
{
    auto& word = static_cast<CContextFragment&>(arc);
    const CWordSplitter& end = Of(word.End());
    if (word.variants.empty() || !end.best_)
        return;
    // Only a dictionary can tell a hyphenated word from two words with a hyphen.
    if (!word.Best().IsDictionaryWord() && !end.isForcedStart && &Cut().Fragment() != &end.Cut().Fragment())
        return;
    // These marks are set even if the word is refused below for want of a space after it, and they
    // go on steering what is built.
    leadsToJoinRun_ |= end.joinRun_ > 0;
    if (IsJoinable(word)) {
        joinRun_ = std::max(joinRun_, word.Best().WordLength() + end.joinRun_);
        hasLongJoin_ |= end.isSpace && word.Best().WordLength() >= 2;
    }
    const bool needsSpace = !word.flags.Has(WordFlag::Forced) && !end.isGlued && !end.StartsUnspacedWord();
    if (needsSpace && end.BestWord() != nullptr && !MayBeFollowedBy(word, *end.BestWord()))
        return;
    if (const CContinuation candidate = end.Prepend(word); !best_ || IsBetter(candidate, *best_))
        best_ = candidate;
}

CContinuation CWordSplitter::Prepend(CContextFragment& word) const
{
    CContinuation way = *best_;
    const int length = word.Best().WordLength();
    way.letters += length;
    if (IsJoinable(word)) {
        way.joinableLetters += length;
        ++way.joinableWords;
    }
    way.isAllJoinable &= IsJoinable(word) && (way.word == nullptr || word.IsSafeToMerge(*way.word));

    const ItalicClass slant = word.GetItalicClass();
    if (way.italicClass == ItalicClass::Mixed)
        way.italicClass = slant;
    // Must follow the assignment above: a way with no clear slant so far first takes that of the
    // word, and is not mixed by it.
    way.mixesItalicAndUpright |= slant != ItalicClass::Mixed && slant != way.italicClass;
    way.slantConflicts += std::min(word.Counters().uprightLetters, word.Counters().italicLetters);
    way.word = &word;
    return way;
}

bool CWordSplitter::CheckBestPath() const
{
    if (BestWord() == nullptr)
        return false;
    const int joinable = best_->joinableLetters;
    // Seven letters in two words pass, as 7 > 6. Six in two do not, unless the way has at most 8
    // letters in all, where 4 * 6 >= 3 * 8.
    const bool hasConvincingWords =
        joinable >= ConvincingLength && (joinable > 3 * best_->joinableWords || 4 * joinable >= 3 * best_->letters);
    const CContextVariant& first = BestWord()->Best();
    const bool isMostlyFormat =
        first.model->IsFormatModel() && first.WordLength() >= 2 && 2 * first.WordLength() >= best_->letters;
    if (best_->isAllJoinable || best_->mixesItalicAndUpright || hasConvincingWords || isMostlyFormat)
        return true;
    // Where the direction of writing changes, there is surely a boundary between words.
    bool hasDirection[2] = {};
    for (const CContextFragment* word = BestWord(); word != nullptr; word = Of(word->End()).BestWord())
        hasDirection[word->Best().model->IsRightToLeft()] |= word->Best().LetterCount() >= 3;
    return hypothesis_.IsRightToLeft() && joinable >= 3 && hasDirection[0] && hasDirection[1];
}

} // namespace Kestrel
