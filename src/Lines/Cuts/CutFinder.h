// Proposes the columns at which letters that touch may be cut apart: thin places, diagonal contacts and dips of the
// outline. The white gaps between letters are found by CGapFinder.
#pragma once

#include "Lines/Cuts/ColumnProfiles.h"

namespace Kestrel {

enum class CandidateCutKind {
    Valley = 1,   // the thinnest place, or a diagonal contact
    ValleySide,   // an end or the middle of the thin stretch around it
    OutlinePit,   // a dip of the upper or the lower outline
    ArabicStroke, // the middle of the stroke that joins two letters
    Grid,         // a cell boundary of fixed-pitch print
    TextLayer,    // where two glyphs of the text layer meet
};

struct CCandidateCut {
    int x = 0; // between the columns x - 1 and x
    // It does not go through three or more strokes.
    bool isThin = true;
    // Cuts of one group are alternatives for the same joint.
    int group = 0;
    CandidateCutKind kind = CandidateCutKind::Valley;
    // It lies where two glyphs of the text layer meet.
    bool isInTextGap = false;
};

class CCutFinder {
public:
    // `scale` is how much the image is magnified against the page.
    CCutFinder(const CRLEImage& image, int xHeight, int baseLine, Vsk::rational scale, bool isArabic);

    void FindCuts();
    // Adds nothing next to an existing cut.
    void AddGridCut(int x, CandidateCutKind kind = CandidateCutKind::Grid);
    // Sees to it that there is a thin cut in each range of columns [first, second); they are sorted.
    void AddTextLayerCuts(const std::vector<std::pair<int, int>>& ranges);
    // Leaves no two cuts nearer to each other than their kinds allow.
    void MergeCuts();
    void SmoothGroups();

    // From left to right.
    const std::vector<CCandidateCut>& Cuts() const { return cuts_; }
    std::vector<CCandidateCut>& Cuts() { return cuts_; }
    // The later one on a tie; -1 when there are no cuts.
    int FindNearestCut(int x, bool skipGridCuts = false) const;
    // Cuts nearer to each other than this are as good as one.
    int NearDistance() const { return std::max(3, xHeight_ / 5); }

    const CColumnProfiles& RawProfiles() const { return raw_; }
    // Without the narrow peaks.
    const CColumnProfiles& Profiles() const { return smooth_; }

private:
    // The columns [start, end) at the floor of a valley of the ink profile, and [left, right) of its thin surroundings.
    struct CValley {
        int start = 0;
        int end = 0;
        int left = 0;
        int right = 0;
        int depth = 0;
    };

    int Percent(int percent) const { return (xHeight_ * percent + 50) / 100; }
    std::vector<CValley> FindValleys() const;
    void EmitValleyCuts(const std::vector<CValley>& valleys);
    void EmitMainValleyCuts(CValley valley);
    bool NarrowArabicValley(CValley& valley) const;
    void EmitPitCuts(const std::vector<int>& outline, int minLevel);
    void AddCut(int x, CandidateCutKind kind);
    bool IsPit(int x) const;
    int RefineCut(int x) const;

    CColumnProfiles raw_;
    CColumnProfiles smooth_;
    std::vector<int> links_; // the rows in which both a column and the next are black
    int xHeight_;
    int baseLine_;
    int refinementRadius_;
    bool isArabic_;
    std::vector<CCandidateCut> cuts_;
    int groupCounter_ = 0;
};

} // namespace Kestrel
