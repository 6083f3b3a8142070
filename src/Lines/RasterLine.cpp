/*
 * Measures a line image and divides it into pieces. Initialize runs the steps once, and later
 * steps build on earlier ones: gaps, text layer match, strokes, cuts and leaders, spaces, base
 * lines, pieces. The gap list is the shared state: FindSpaces, which each kind of line brings
 * along, decides which gaps are spaces, and BuildPieces divides the line by them. When FindSpaces
 * fails, Initialize stops before there are base lines or pieces.
 */
#include "Lines/RasterLine.h"

#include "Graphemes/Languages/ActiveParams.h"
#include "Lines/Measures/BoldDetector.h"
#include "Lines/PieceBuilder.h"

namespace Kestrel {

namespace {

void MarkCutsInZones(std::span<CCandidateCut> cuts, std::span<const CCutZone> zones)
{
    // The cuts must be sorted by x for the search. A zone includes both of its ends.
    for (const CCutZone& zone : zones)
        for (auto cut = std::ranges::lower_bound(cuts, zone.start, {}, &CCandidateCut::x);
             cut != cuts.end() && cut->x <= zone.end; ++cut)
            cut->isInTextGap = true;
}

// Where two glyphs of the text layer meet in ink.
std::vector<std::pair<int, int>> FindZonesWithoutGap(const CLine& line)
{
    std::vector<std::pair<int, int>> ranges;
    auto gap = line.Gaps().begin();
    for (const CCutZone& zone : line.LayerMatch().zones) {
        // The start of a gap may lie right of its end where letters overlap, hence the larger and
        // the smaller of the two. Gaps and zones must both run from left to right.
        while (gap != line.Gaps().end() && std::max(gap->start, gap->end) <= zone.start)
            ++gap;
        // A gap serves one zone only. With zones 10 to 14 and 15 to 18, a gap from 12 to 16 is
        // used up by the first; if the next gap starts at 40, the second zone is listed.
        if (gap == line.Gaps().end() || std::min(gap->start, gap->end) >= zone.end)
            ranges.emplace_back(zone.start, zone.end);
        else
            ++gap;
    }
    return ranges;
}

} // namespace

bool CRasterLine::Initialize()
{
    VSK_ASSERT(!cutFinder_);
    FindGaps();
    if (Layer())
        layerMatch_ = Layer()->Match(*this, gapFinder_.Gaps());
    MeasureStrokes();
    FindCutsAndLeaders();
    if (!FindSpaces())
        return false;
    if (Layer())
        Layer()->AdjustSpaces(*this, gapFinder_.Gaps());
    RemoveCutsNearGaps();
    areBaseLinesMeasured_ = AdjustBaseLine();
    BuildPieces();
    return true;
}

void CRasterLine::FindGaps()
{
    // Letters that stand in cells hardly overhang each other.
    if (params_.textType.HasAny(FixedPitchTextTypes))
        gapFinder_.SetAllowedOverlap(std::max(3, XHeight() / 8));
    gapFinder_.FindGaps();
    VSK_ASSERT(Gaps().front().start == 0 && Gaps().back().end == Image().Width());
    gapFinder_.Gaps().front().SetKind(GapKind::Space);
    gapFinder_.Gaps().back().SetKind(GapKind::Space);
}

void CRasterLine::MeasureStrokes()
{
    // Thickened strokes do not show the weight of the print, so such a line is not marked bold and
    // is weighed with the usual stroke, 3 for an x-height of 30.
    const bool isThickened = params_.strokeOffset < 0;
    const CStrokeVerdict verdict = DetectBoldLine(*this);
    if (!params_.textType.HasAny(SpecialTextTypes))
        params_.textType.Set(TextType::Bold, verdict.isBold && allowsBold_ && !isThickened);
    const int usualStroke = std::max(2, XHeight() / 10);
    strokeWidth_ = verdict.strokeWidth.value_or(usualStroke);
    const bool expectsFullStops = CurrentParams().alphabet.Intersects(". ,"_grids);
    weights_ = CWeightProfile(Image().Height(), params_, isThickened ? usualStroke : strokeWidth_, expectsFullStops);
}

void CRasterLine::FindCutsAndLeaders()
{
    cutFinder_.emplace(Image(), XHeight(), params_.baseLine, params_.scale, CurrentParams().languages.arabic);
    cutFinder_->FindCuts();
    MarkCutsInZones(cutFinder_->Cuts(), LayerMatch().zones);
    if (Layer() && RelayOnXText.Get())
        cutFinder_->AddTextLayerCuts(FindZonesWithoutGap(*this));
    // A cut that took another's place may have come too near to the one before.
    cutFinder_->MergeCuts();
    cutFinder_->SmoothGroups();
    if (!CurrentParams().Has(ParamsFlag::UserPatternsOnly))
        leaders_ = FindLeaders(cutFinder_->RawProfiles(), params_.baseLine, XHeight());
}

bool CRasterLine::AdjustBaseLine()
{
    // Dots and underscores lie at the base line and could pass for the feet of letters, so the
    // measuring ends where the first such leader begins.
    const auto lowLeader = std::ranges::find_if(leaders_, [](const CLeaderRecord& leader) {
        return leader.kind == LeaderKind::Dots || leader.kind == LeaderKind::Underscores;
    });
    const std::optional<int> rightLimit =
        lowLeader != leaders_.end() ? std::optional(lowLeader->rect.left) : std::nullopt;
    baseLines_ = MeasureBaseLines(Image(), gapFinder_, { params_.baseLine, XHeight(), params_.textType }, rightLimit,
                                  params_.flags.Has(LineFlag::WholeLine));
    return true;
}

void CRasterLine::BuildPieces()
{
    // The margins are left out, as FindGaps has already made them spaces.
    for (int index = 1; index < LastGap(); ++index) {
        CGap& gap = gapFinder_.Gaps()[index];
        const auto forced = std::ranges::lower_bound(forcedBreaks_, gap.start);
        if (forced != forcedBreaks_.end() && *forced <= gap.end)
            gap.SetKind(GapKind::Space);
    }
    const bool isDivided = CanSplitIntoPieces() || !forcedBreaks_.empty();
    pieces_ = isDivided ? DivideIntoPieces(*this, leaders_, forcedBreaks_) : TakeAsOnePiece(*this);
    // Forced breaks serve a single build; a later call needs new ones.
    forcedBreaks_.clear();

    TrimNoisePieces(*this, pieces_);
    if (params_.flags.Has(LineFlag::SinglePiece))
        MergePieces(pieces_);
}

} // namespace Kestrel
