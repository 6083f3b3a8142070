/*
 * Checks which grapheme leads a cell once a second reading that ends at the same cut has been
 * added.
 */
#include "Context/Fragments/WordGraph.h"
#include "Lines/Graph/ImageSplitter.h"
#include "Support/Context/WrittenLine.h"

#include <gmock/gmock.h>

namespace Kestrel {
namespace {

TEST(MergedReadings, BeatAWholeAcrossWhiteUnlessItIsASignOfTwoParts)
{
    CContextStage stage("English");
    const auto readWith = [&](std::string_view whole) {
        const CWrittenLine line(stage, whole);
        CImageRecognizer& cell = *line.Graph().Cuts()[0]->Cells().begin();
        // The h is rated 50 against 40, yet it only overtakes the ».
        cell.AddScaledVariant("h"_grid, 50, cell.EndCut());
        return cell.TopGrapheme();
    };
    EXPECT_EQ(readWith("[%:40]a"), "%"_grid);
    EXPECT_EQ(readWith("[»:40]a"), "h"_grid);
}

} // namespace
} // namespace Kestrel
