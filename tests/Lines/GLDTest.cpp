/*
 * Grows small graphs from a written plan of arcs and compares the arcs that survive, then checks
 * the tables of mergeable pieces, composite letters and overhangs. In the graph tests a vertex
 * turns its part of the plan into arcs, creating target vertices as needed; the arcs are then
 * accepted, declined or rolled back by their value. Develop writes the outcome as pairs of digits,
 * in the order of vertices and arcs.
 */
#include "Lines/Graph/GLD.h"
#include "Lines/Graph/CompositeTable.h"
#include "Lines/Graph/GraphemeMergeTable.h"
#include "Lines/Graph/Overhangs.h"

#include <gmock/gmock.h>

namespace Kestrel {
namespace {

// Arcs of a negative value are declined.
struct CArcPlan {
    int from;
    int to;
    int value;
};

struct CTestArc : CGLDArc {
    explicit CTestArc(int arcValue) : value(arcValue) {}
    // The cast relies on the graph holding no arcs but CTestArc.
    bool IsWorseThan(const CGLDArc& other) const override { return value < static_cast<const CTestArc&>(other).value; }

    int value;
};

// Places have to be single digits, or the pairs written by Develop could not be told apart.
constexpr int End = 9;

struct CTestVertex : CGLDVertex {
    CTestVertex(int vertexPlace, std::vector<CArcPlan>& graphPlan) : place(vertexPlace), plan(graphPlan) {}

    void BuildArcs() override
    {
        if (place == End) {
            SetFinal();
        }
        for (const CArcPlan& arc : plan) {
            if (arc.from == place) {
                AddArc(std::make_unique<CTestArc>(arc.value), VertexAt(arc.to));
            }
        }
    }

    bool AcceptArc(CGLDArc& arc) override
    {
        constexpr int TakeBack = 99;
        int& value = static_cast<CTestArc&>(arc).value;
        if (value == TakeBack) {
            // The value is changed before rolling back, so an arc that is offered again is
            // accepted and does not roll back a second time.
            value = 1;
            Rollback();
        }
        return value >= 0;
    }

    // The first vertex gives up the arc that it had tried first.
    bool OnRollback(CGLDVertex& origin) override
    {
        if (place == 0) {
            ArcsAs()[0].Reject();
        }
        // The base class is called first, so it runs for vertex 0 as well, which then takes the
        // rollback whatever the base answers.
        return CGLDVertex::OnRollback(origin) || place == 0;
    }

    CGLDVertex& VertexAt(int target)
    {
        // The walk only goes forward, so a target must not lie before this vertex. A new vertex
        // goes in ahead of the first one beyond it: with 3 and 5 present, 4 lands between them.
        // This keeps the places in order and lets arcs share a target.
        auto* next = this;
        while (next != nullptr && next->place < target) {
            next = static_cast<CTestVertex*>(next->Next());
        }
        return next && next->place == target ? *next
                                             : Graph()->Insert(std::make_unique<CTestVertex>(target, plan), next);
    }

    int place;
    std::vector<CArcPlan>& plan;
};

std::string Develop(std::vector<CArcPlan> plan)
{
    // The vertices refer to the plan, which as a parameter outlives the graph declared here.
    CGLD graph;
    graph.Start(std::make_unique<CTestVertex>(0, plan));
    graph.Prune();
    std::string arcs;
    for (const CTestVertex& vertex : graph.VerticesAs<CTestVertex>()) {
        for (const CGLDArc& arc : vertex.ArcsAs()) {
            arcs += std::to_string(vertex.place) + std::to_string(static_cast<CTestVertex*>(arc.Target())->place) + " ";
        }
    }
    return arcs;
}

TEST(GLD, KeepsTheAcceptedWaysToTheEndBestFirst)
{
    EXPECT_EQ(Develop({ { 0, 3, 1 }, { 0, 5, 2 }, { 3, 5, 1 }, { 5, End, 1 } }), "05 03 35 59 ");
    // A declined arc goes, with what only it led to; so does a dead end, with what only led to it.
    EXPECT_EQ(Develop({ { 0, 3, -1 }, { 0, End, 1 }, { 3, End, 1 } }), "09 ");
    EXPECT_EQ(Develop({ { 0, 3, 5 }, { 3, 5, 5 }, { 0, End, 1 } }), "09 ");
    EXPECT_EQ(Develop({ { 0, 3, 1 } }), "");
    // Of arcs that are all declined, the best stays.
    EXPECT_EQ(Develop({ { 0, 3, -2 }, { 0, 5, -1 }, { 3, End, 1 }, { 5, End, 1 } }), "05 59 ");
}

TEST(GLD, RollsBackToTheVertexThatTakesIt)
{
    // The way over 3 is tried first, for its 2. At 5 the arc of 99 rolls back to vertex 0, which
    // rejects its arc to 3, leaving the way over 4.
    EXPECT_EQ(Develop({ { 0, 3, 2 }, { 0, 4, 1 }, { 3, 5, 1 }, { 5, End, 99 }, { 4, End, 1 } }), "04 49 ");
}

TEST(GraphemeMergeTable, LetsTheRecognizersReadThePiecesOfAnAlphabet)
{
    const CGraphemeMergeTable& table = CGraphemeMergeTable::Get();
    EXPECT_EQ(table.FindPairEntries("||"_grid, table.Representative("l"_grid)).size(), 3u);
    EXPECT_TRUE(table.FindPairEntries("N"_grid, "|"_grid).empty());

    CGridSet alphabet("m --");
    ExtendAlphabetForMerging(alphabet);
    EXPECT_TRUE("r n || | l 1 -н -"_grids.IsSubsetOf(alphabet));
    EXPECT_FALSE(alphabet.Intersects("!1 Ш w"_grids));
}

TEST(CompositeTable, KnowsTheLettersInsideOthers)
{
    const CCompositeTable& table = CCompositeTable::Get();
    // The larger letter comes first, and the placement tells where it goes beyond the one inside
    // it. An unknown pair gives null, as the reversed n and h do below.
    EXPECT_EQ(table.Find("h"_grid, "n"_grid)->placement, Placement::Above);
    EXPECT_EQ(table.Find("e/"_grid, "e"_grid)->placement, (Placements{ Placement::Above, Placement::Right }));
    EXPECT_NE(table.Find("i"_grid, "l1"_grid), nullptr);
    EXPECT_EQ(table.Find("n"_grid, "h"_grid), nullptr);
}

TEST(Overhangs, AddUpOnlyAtDifferentLevels)
{
    EXPECT_EQ(GetOverhangAllowance({ "f"_grid, 20 }, { "V"_grid, 30 }), 7);
    // The f reaches out at the top and the j at the bottom, so both count here; f and V meet at
    // the same level.
    EXPECT_EQ(GetOverhangAllowance({ "f"_grid, 20 }, { "j"_grid, 10 }), 10);
    EXPECT_EQ(GetOverhangAllowance({ "e"_grid, 20 }, { "f"_grid, 20, true }), 4);
    EXPECT_EQ(GetOverhangAllowance({ "e"_grid, 20 }, { "-"_grid, 20 }), 0);
}

} // namespace
} // namespace Kestrel
