/*
 * Holds one candidate word between two cuts of a line, with its readings and what its neighbours
 * need to know of it. Building sets the height, has the readings generated and ranked, and
 * measures the best one; a forced word keeps the reading it was given, which must be there before
 * building. The word graph then compares rival candidates by how they are bounded, and later
 * analysis can replace the readings. Questions about sentence ends and joins look at neighbouring
 * vertices, and at the edges of the piece at the left context or the piece's own flags.
 */
#include "Context/Fragments/ContextFragment.h"

#include "Context/Analyzer/ContextAnalyzer.h"
#include "Context/Analyzer/FragmentAnalyzer.h"
#include "Context/Comparison/RasterFragmentComparator.h"
#include "Context/Fragments/WordStatistics.h"
#include "Context/Geometry/GeometryAnalyzer.h"
#include "Context/Models/Model.h"
#include "Context/Variants/ReadingLog.h"
#include "Graphemes/Languages/CharacterTools.h"
#include "Graphemes/Shapes/NamedGridSets.h"
#include "Lines/Graph/LineFragment.h"

namespace Kestrel {

namespace {

// Doubtful means a letter that is not the first variant, one in a cell marked as a drop capital,
// or a small mark cut out of ink, which may be a bit of a neighbouring letter.
bool IsDoubtfulPunctuation(const CLetter& letter)
{
    return letter.variantIndex > 0 || letter.cell->Has(CellFlag::DropCapital)
           || (letter.cell->HasInkCut() && SmallPunctuationGrids().Has(letter.grapheme));
}

// Whether the best reading of some word that ends at `vertex` passes the test.
template <class Test>
bool AnyWordEndingAt(const CGLDVertex& vertex, Test passes)
{
    // Words are stored with the vertex where they start, so all earlier vertices are walked and
    // the arcs that end here picked out. Words without readings are skipped, which lets the test
    // use the best reading freely.
    for (const CGLDVertex* source = vertex.Previous(); source != nullptr; source = source->Previous()) {
        for (const CContextFragment& word : source->ArcsAs<CContextFragment>())
            if (word.Target() == &vertex && !word.variants.empty() && passes(word))
                return true;
    }
    return false;
}

bool OpensLine(const CImageSplitter& cut)
{
    // A line may consist of several pieces, and only the first cut of the first piece opens it.
    return cut.PreviousCut() == nullptr && cut.Fragment().Position().pieceOrdinal == 1;
}

} // namespace

const CWordGraph& CWordVertex::WordGraph() const
{
    return static_cast<const CWordGraph&>(*Graph());
}

// Both left contexts are kept as pointers and must outlive the word. A reference height of 0 means
// that none is known, which later code tests for.
CContextFragment::CContextFragment(const CLeftContext& initialLeftContext, const CLeftContext& leftContext,
                                   const std::optional<CWordContext>& reference, int startCut, int endCut)
    : startCut(startCut),
      endCut(endCut),
      initialLeftContext_(&initialLeftContext),
      leftContext_(&leftContext),
      referenceHeight_(reference ? reference->xHeight : leftContext.MeasuredHeights().GetEstablishedHeight())
{
}

void CContextFragment::Build()
{
    flags.Set(WordFlag::Built);
    flags.Set(WordFlag::StartsLine, OpensLine(Start().Cut()));
    // With no reference height, the height of the first fragment's line stands in.
    xHeight_ = referenceHeight_ != 0 ? referenceHeight_ : WordGraph().FirstFragment().Line().XHeight();
    if (!flags.Has(WordFlag::Forced)) {
        flags.Set(WordFlag::PartOfBrokenWord, MayBePartOfBrokenWord());
        GenerateReadings();
    }
    // A word that got no reading is still marked as built, but has no best reading to measure.
    if (variants.empty())
        return;
    statistics_ = MeasureReading(Best());
    statistics_.geometryScore = CRasterFragmentComparator(*this).GetIntegralEstimate(Best());
    counters_ = CountItalicLetters(Best());
    flags.Set(WordFlag::Joinable, DecideJoinable(*this));
}

// Must be called before Build, which sees the flag and then generates no readings of its own.
void CContextFragment::MarkForced(const CWordReading& reading)
{
    flags.Set(WordFlag::Forced);
    variants.push_back(CContextVariant::CreateFromWordReading(reading, this));
}

void CContextFragment::TakeAnalysisResult(CContextVariant best, CVariantList rivals, const CWordContext& context)
{
    variants.clear();
    variants.push_back(std::move(best));
    otherVariants = std::move(rivals);
    context_ = context;
    referenceHeight_ = context.xHeight;
    // An unknown height in the context leaves the earlier estimate in place.
    if (referenceHeight_ != 0)
        xHeight_ = referenceHeight_;
}

bool CContextFragment::IsWorseThan(const CGLDArc& arc) const
{
    const auto& other = static_cast<const CContextFragment&>(arc);
    // Forced words beat all others, and of two forced words the one that ends earlier is worse.
    if (other.flags.Has(WordFlag::Forced))
        return !flags.Has(WordFlag::Forced) || endCut < other.endCut;
    if (flags.Has(WordFlag::Forced))
        return false;
    // Decides only when exactly one of the two runs past the start of the next word, and that one
    // is worse. With the next start at 5, a word that ends at 7 loses to one that ends at 5.
    if (const CImageSplitter* next = WordGraph().FindNextWordStart(Start().Cut());
        next != nullptr && (endCut > next->number) != (other.endCut > next->number))
        return endCut > next->number;
    // A lower class is worse. In the same class the later end is worse, the opposite of the rule
    // for forced words: with class 2 for both and ends at 9 and 7, (2, 9) > (2, 7) holds, so the
    // word ending at 9 loses. Equal words are not worse than each other.
    return std::pair(other.OrderClass(), endCut) > std::pair(OrderClass(), other.endCut);
}

CWordVertex& CContextFragment::Start() const
{
    return static_cast<CWordVertex&>(*Source());
}

CWordVertex& CContextFragment::End() const
{
    return static_cast<CWordVertex&>(*Target());
}

const CLeftContextTranslationsTable& CContextFragment::GetTranslationTable() const
{
    return initialLeftContext_->Translations(LineFlags().Has(TextType::Gothic), WordGraph().LineSlant() != 0,
                                             Analyzer().IsRightToLeft());
}

int CContextFragment::StrokeOffset() const
{
    return WordGraph().FirstFragment().Line().Params().strokeOffset;
}

// Worked out once and then kept in the variant. The result is a penalty with its sign turned, or 0
// when there is no usable height: a carried height of 30 with a stroke offset of 2 has the
// geometry judged at 28.
int CContextFragment::GetGeometryEstimate(CContextVariant& variant) const
{
    if (variant.geometryEstimate)
        return *variant.geometryEstimate;
    // With a reference height the geometry is a part of the bonus already.
    const int height = referenceHeight_ == 0 ? initialLeftContext_->CarriedHeights().GetHeight() : 0;
    return variant.geometryEstimate.emplace(
        height != 0 && height > StrokeOffset()
            ? -CGeometryAnalyzer(variant, height - StrokeOffset(), LineFlags()).TranslationPenalty()
            : 0);
}

bool CContextFragment::IsCleanVariant(CContextVariant& variant) const
{
    using enum ReadingFlag;
    if (variant.unknownCount > 0
        || variant.flags.HasAny({ Suspicious, MaybeProhibited, CompoundWord, SplitAtSpace, HasStrokeGrapheme,
                                  AlternateCase, OldStyleDigits, BadLeadingPunctuation, BadTrailingPunctuation }))
        return false;
    constexpr int AllowanceByLength[] = { 0, 0, 0, -2, -3, -4, -6, -7, -8, -9, -10 };
    // Longer words may lose more: a word of 5 letters is allowed -4, one of 14 uses the last
    // entry, -10, and one of up to 2 letters nothing. The bonus and the geometry are each held to
    // this limit, not their sum.
    const int allowance = AllowanceByLength[std::min<int>(variant.WordLength(), std::size(AllowanceByLength) - 1)];
    if (variant.bonus < allowance)
        return false;
    return GetGeometryEstimate(variant) >= allowance && std::ranges::none_of(variant.Leading(), IsDoubtfulPunctuation)
           && std::ranges::none_of(variant.Trailing(), IsDoubtfulPunctuation);
}

bool CContextFragment::EndsSentence() const
{
    const CContextVariant& best = Best();
    const bool isPunctuation = best.model->Is(ModelClass::PunctString);
    // The dash that opens a line of dialogue.
    if (isPunctuation && flags.Has(WordFlag::StartsLine) && best.LetterCount() == 1
        && best.letters[0].Offers("- --"_symbols))
        return true;
    // Leading punctuation of an ordinary word is left out, but everything from the start of the
    // word to the end of the reading counts, so a full stop before a closing quote is still found.
    // A string of punctuation is searched whole. In Greek the semicolon is the question mark.
    return std::ranges::any_of(best.Letters(isPunctuation ? 0 : best.wordStart, best.LetterCount()),
                               [](const CLetter& letter) {
                                   const bool isGreek = Languages::GetPrimaryLanguage(letter.language)
                                                        == Languages::GetPrimaryLanguage("Greek"_language);
                                   return letter.Offers(". ! ?"_symbols) || (isGreek && letter.Offers(u';'));
                               });
}

bool CContextFragment::FollowsSentenceEnd() const
{
    // The first vertex has no words before it in this graph, so the answer comes from the left
    // context.
    if (Start().Previous() == nullptr)
        return initialLeftContext_->followsSentenceEnd;
    return AnyWordEndingAt(Start(), [](const CContextFragment& word) { return word.EndsSentence(); });
}

// Unlike FollowsSentenceEnd, this takes the start of a line for a yes, does not ask the left
// context, and searches the whole of the earlier reading, leading punctuation included.
bool CContextFragment::FollowsFullStop() const
{
    return OpensLine(Start().Cut())
           || AnyWordEndingAt(
               Start(), [](const CContextFragment& word) { return AnyOffers(word.Best().letters, ". ! ?"_symbols); });
}

// A known space overrules both other signs. The last word of the graph is also glued if its piece
// joins the next one.
bool CContextFragment::IsGluedToNext() const
{
    return !flags.Has(WordFlag::SpaceAfter)
           && (flags.Has(WordFlag::GluedToNext) || (End().IsFinal() && WordGraph().LastFragment().Piece().joinsNext));
}

bool CContextFragment::IsLineBreakJoin() const
{
    const CLinePiece& piece = WordGraph().LastFragment().Piece();
    return flags.Has(WordFlag::NarrowGapAfter) || (End().IsFinal() && (piece.joinsNext || piece.endsAtNarrowSpace));
}

// The two flags are set as opposites, so from here on IsGluedToNext gives the reverse of isSpace,
// whatever the piece says.
void CContextFragment::SetSpaceAfter(bool isSpace)
{
    flags.Set(WordFlag::SpaceAfter, isSpace);
    flags.Set(WordFlag::GluedToNext, !isSpace);
}

bool CContextFragment::MayBePartOfBrokenWord() const
{
    constexpr int MaxInnerSpaces = 3;
    int innerSpaces = 0;
    for (const CWordVertex& vertex : CVertexRange<CWordVertex>(Start().Next(), &End()))
        innerSpaces += vertex.isSpace;
    // Three spaces inside the word are still accepted; a fourth rules it out before its ends are
    // looked at.
    if (innerSpaces > MaxInnerSpaces)
        return false;
    // A forced start, or an edge of the graph where the text before or after was left incomplete,
    // is enough by itself.
    if (Start().isForcedStart || (Start().Previous() == nullptr && !leftContext_->isLastWordComplete)
        || (End().Next() == nullptr && !leftContext_->isPieceComplete))
        return true;
    if (!End().isForcedStart)
        return false;
    // For a word with endCut 12 this asks cut 11, or cut 12 in right-to-left text. Only a sure
    // hyphen counts as a break; a dash ends a word rather than splitting it.
    const CLineEndTest end = Cuts()[Analyzer().IsRightToLeft() ? endCut : endCut - 1]->Fragment().FindLineEndHyphen();
    return end.isSureHyphen && !end.isDash;
}

// Needs an empty list of readings. Suspicious readings are dropped before the raster comparison,
// so only those that remain are compared and logged.
void CContextFragment::GenerateReadings()
{
    VSK_ASSERT(variants.empty());
    AnalyzeFragment(*this);
    DropSuspiciousReadings(variants, /*sparesWords*/ true);
    CRasterFragmentComparator(*this).CompareVariants(variants);
    LogWord(*this);
}

// Words are tried in the order of how clearly gaps bound them.
int CContextFragment::OrderClass() const
{
    // The order of the names matters: IsWorseThan compares the values, and a higher one wins.
    enum { EndsAtPiece, NarrowGap, WideGaps, Spaces };
    // Tested first, so a word that ends at a forced start gets the lowest class even if spaces
    // bound it.
    if (End().isForcedStart)
        return EndsAtPiece;
    if (Start().isSpace && End().isSpace)
        return Spaces;
    const int threshold = WordGraph().SpaceThreshold();
    // The outer cuts have no gap to measure and are never narrow. A gap equal to the threshold is:
    // at a threshold of 8, a gap of 8 is narrow and 9 is wide.
    const auto isNarrow = [&](const CImageSplitter& cut) {
        return cut.PreviousCut() != nullptr && !cut.IsFinal() && cut.GetGapWidth() <= threshold;
    };
    // Without a positive threshold no gap can be called wide, so the word gets the lower class.
    return threshold <= 0 || isNarrow(Start().Cut()) || isNarrow(End().Cut()) ? NarrowGap : WideGaps;
}

} // namespace Kestrel
