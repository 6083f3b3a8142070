/*
 * Builds the graph of cells for one piece of a line. CreateFragment first lets the line supply its
 * own kind of fragment and otherwise falls back to a raster one, or to a fragment of one cell at
 * most for a trivial piece. CreateSplitter picks the class of a cut from the teaching flag, the
 * line's class, the text type and the pass. After the base class has built the graph, BuildGraph
 * edits it in place: space cells go between the words, then drop capitals go before the first cut.
 */
#include "Lines/Splitters/RasterLineFragment.h"

#include "Graphemes/Cjk/CjkSets.h"
#include "Graphemes/Languages/ActiveParams.h"
#include "Graphemes/Results/CellQuality.h"
#include "Lines/DropCapitals.h"
#include "Lines/Kinds/FixedPitchLines.h"
#include "Lines/Splitters/GothicImageSplitter.h"
#include "Lines/Splitters/IndexSplitter.h"
#include "Lines/Splitters/LineTeacher.h"
#include "Lines/Splitters/MonospaceSplitter.h"
#include "Lines/Splitters/TextSplitter.h"
#include "Patterns/Cache/Cache.h"
#include "Platform/Languages/Unicode.h"

namespace Kestrel {

namespace {

constexpr int DoubtfulSpacePenalty = 5;

// A language without the space could not read across the cell that stands for one.
bool MayWordsHoldSpaces()
{
    const auto hasSpace = [](const CRecognitionLanguage& language) {
        return language.letters.find(Unicode::SpaceSymbol) != std::u16string::npos;
    };
    // One language whose letters lack the space is enough to turn space cells off. An empty
    // language list would pass, since all_of is true for an empty range.
    return CurrentParams().Has(ParamsFlag::SpacesInWords)
           && std::ranges::all_of(CurrentParams().params.textLanguage.languages, hasSpace);
}

// A leader is not read: it is one cell that stands for its grapheme.
class CTrivialFragment final : public CRasterLineFragment {
public:
    CTrivialFragment(const CFragmentOwner& owner, CFragmentImageInfo piece)
        : CRasterLineFragment({ owner, std::move(piece) })
    {
    }

private:
    void BuildGraph() override
    {
        // Without a grapheme this vertex stays alone, is both the first and the last, and the
        // graph holds no arc.
        CImageSplitter& start = Insert(CreateFirstSplitter(), nullptr);
        if (const GridId grapheme = Piece().grapheme; grapheme != NoGrid) {
            CLineBoundsIterator endCut = start.Cut();
            endCut.SeekTo(EndBound());
            CImageSplitter& end = Insert(CreateSplitter(std::move(endCut)), nullptr);
            // The variant is put in by hand with perfect quality, so its origin is what tells a
            // double dash found by geometry from a grapheme that was merely assigned.
            const VariantFlag origin =
                DoubleDashGraphemes().Has(grapheme) ? VariantFlag::Geometry : VariantFlag::Assigned;
            start.AddArc(start.CreateArc(end, CellCheck::None), end)
                .result.AddVariant(CRecVariant(grapheme, CellQuality::Perfect, origin));
        }
        LastVertex()->SetFinal();
    }
};

} // namespace

CRasterLineFragment::CRasterLineFragment(CFragmentRequest request)
    : CLineFragment(request.owner, std::move(request.piece), request.flags, request.reference)
{
}

std::unique_ptr<CImageSplitter> CRasterLineFragment::CreateFirstSplitter()
{
    return CreateSplitter({ Line(), Piece() });
}

std::unique_ptr<CImageSplitter> CRasterLineFragment::CreateSplitter(CLineBoundsIterator cut)
{
    const int baseRow = Position().baseRow;
    const TextTypes type = GetTextType();
    if (Flags().Has(FragmentFlag::Teaching))
        return Vsk::Current<ILineTeacher>().CreateSplitter(std::move(cut), baseRow, *this);
    // Gothic and italic letters need cuts of their own, so these types pass by the index and
    // monospace splitters even on lines of those classes.
    const bool hasOwnShapes = type.HasAny({ TextType::Gothic, TextType::Italic });
    if (!hasOwnShapes && dynamic_cast<const CIndexLine*>(&Line()))
        return std::make_unique<CIndexSplitter>(std::move(cut), baseRow, *this);
    // The code lines of cheques are not cut along a grid, unless the host has marked their cells.
    const bool followsGrid =
        dynamic_cast<const CMonospaceMarkupLine*>(&Line())
        || (dynamic_cast<const CMonospaceLine*>(&Line()) && !type.HasAny({ TextType::E13B, TextType::Cmc7 }));
    // Index lines have left by now in both passes. The passes differ for the rest: the monospace
    // splitter serves the first one, while a second reading of the same line gets freer cuts.
    if (!Flags().Has(FragmentFlag::SecondReading)) {
        if (followsGrid && !hasOwnShapes)
            return std::make_unique<CMonospaceSplitter>(std::move(cut), baseRow, *this);
        return std::make_unique<CTextSplitter>(std::move(cut), baseRow, *this, FirstPassCuts);
    }
    if (type.Has(TextType::Gothic))
        return std::make_unique<CGothicImageSplitter>(std::move(cut), baseRow, *this);
    // On the second reading a grid line that is not Gothic shares the cut rules of italics.
    const bool isItalic = type.Has(TextType::Italic) || followsGrid;
    return std::make_unique<CTextSplitter>(std::move(cut), baseRow, *this, isItalic ? ItalicCuts : UprightCuts);
}

void CRasterLineFragment::BuildGraph()
{
    // A person who teaches may take back any answer given in this piece.
    std::optional<CUndoRecording> recording;
    // The recording lives until this method returns, so it also covers the space cells and
    // initials added below.
    if (Flags().Has(FragmentFlag::Teaching))
        recording.emplace(Vsk::Current<CCache>());
    CLineFragment::BuildGraph();
    // The gap between an initial and its word is no space, so the spaces come first.
    if (MayWordsHoldSpaces())
        AddSpaceArcs();
    if (Position().pieceOrdinal == 1)
        AddDropCapitals();
}

void CRasterLineFragment::AddDropCapitals()
{
    // Without a finder in the current context the piece simply gets no initials.
    const CDropCapFinder* capitals = Vsk::FindCurrent<CDropCapFinder>();
    if (capitals == nullptr)
        return;
    const std::vector<int> indices = capitals->GetLineDropCapitals(Line().Params());
    // Each initial is inserted before the cut that is first at that moment, so going backwards
    // keeps their order: with initials 0 and 1, 1 goes in before the word, then 0 before 1.
    for (auto index = indices.rbegin(); index != indices.rend(); ++index) {
        CImageSplitter& end = *FirstCut();
        CImageSplitter& start = Insert(CreateFirstSplitter(), &end);
        CImageRecognizer& cell =
            start.AddArc(start.CreateArcWithImage(capitals->GetImageForLine(*index, Line().Params())), end);
        // The initial has been read already; its result is copied and the new cell is not read
        // here.
        cell.result = (*capitals)[*index].result;
        cell.dropCapital = *index;
        end.space.isPossible = true;
    }
}

// For languages whose words may hold spaces, a wide gap becomes a cell of its own.
void CRasterLineFragment::AddSpaceArcs()
{
    // The first cut is skipped because no word of the piece lies before it. A cut without arcs has
    // nothing after it, so no space is added there either.
    for (CImageSplitter* cut = FirstCut()->NextCut(); cut != nullptr; cut = cut->NextCut())
        if (!cut->CrossesInk() && cut->HasArcs() && cut->GetGapWidth() >= Line().SpaceThresholds().lower)
            AddSpaceArc(*cut);
}

void CRasterLineFragment::AddSpaceArc(CImageSplitter& cut)
{
    // The new vertex has the same position as the cut but stands before it. Arcs that ended at the
    // cut are moved to end at the new vertex, and the blank cell then bridges the two.
    CImageSplitter& start = Insert(CreateSplitter(cut.Cut()), &cut);
    for (CGLDVertex& earlier : CVertexRange<CGLDVertex>(FirstVertex(), &start)) {
        // ReleaseArc takes the arc out of the list, so counting down keeps the indices still to be
        // visited valid.
        for (int i = earlier.ArcCount() - 1; i >= 0; --i)
            if (earlier.ArcsAs()[i].Target() == &cut)
                earlier.AddArc(earlier.ReleaseArc(i), start);
    }
    const int h = Line().XHeight();
    CMetricImage blank;
    // Overhanging letters can make the width of a cut zero or negative, but the blank needs at
    // least one column. Its bottom lies on the base line, hence an offset equal to its height.
    blank.image = CRLEImage::Blank(std::max(1, cut.Cut().Width()), h);
    blank.rect = blank.image.Rect().Shifted(cut.Cut().Left(), cut.BaseLine().row - h);
    blank.baseLineOffset = blank.xHeight = h;

    const int width = Line().GapFinder().GetGapWidth(cut.Cut().GapIndex());
    // A doubtful space costs 5 points: if the best arc of the cut has quality 90, the space gets
    // 85, and a sure one gets 90.
    const bool isSure = width >= Line().SpaceThresholds().upper && cut.Gap().allowsSureSpace;
    start.AddArc(start.CreateArcWithImage(std::move(blank)), cut)
        .result.AddVariant(CRecVariant("SPACE"_grid, cut.BestArcQuality() - (isSure ? 0 : DoubtfulSpacePenalty),
                                       VariantFlag::Assigned));
    // The space is now a cell, so neither vertex may report it a second time.
    start.space = cut.space = {};
}

std::unique_ptr<CLineFragment> CreateFragment(const CFragmentOwner& owner, CFragmentImageInfo piece,
                                              FragmentFlags flags, const CLineFragment* reference)
{
    CFragmentRequest request{ owner, std::move(piece), flags, reference };
    // The constructor is fetched before the request is moved, because the line is reached through
    // the request's piece.
    if (const FragmentConstructor construct = request.piece.line->GetFragmentConstructor())
        return construct(std::move(request));
    return CreateRasterFragment(std::move(request));
}

std::unique_ptr<CLineFragment> CreateRasterFragment(CFragmentRequest request)
{
    if (request.piece.Piece().isTrivial)
        return std::make_unique<CTrivialFragment>(request.owner, std::move(request.piece));
    return std::make_unique<CRasterLineFragment>(std::move(request));
}

} // namespace Kestrel
