#include "Layout/Picture/Bend.h"

#include "Bounds.h"
#include "Layout/Ink/Chain.h"

#include <Eigen/Cholesky>

namespace Kestrel {

namespace {

using CTerms = Eigen::Matrix<double, 12, 1>;
// One more for the right side.
using CSums = Eigen::Matrix<double, 13, 13>;

// The powers of the column times those of the row, both counted from the middle of the text. Outside it they stay as at
// its edge, because such powers soon grow beyond all bounds.
CTerms TermsAt(const CRect& text, double x, double y)
{
    const double across = std::clamp(2 * (x - text.left) / text.Width() - 1, -1.0, 1.0);
    const double down = std::clamp(2 * (y - text.top) / text.Height() - 1, -1.0, 1.0);
    const Eigen::Vector4d powers = across * Eigen::Vector4d(1, across, across * across, across * across * across);
    CTerms terms;
    terms << powers, powers * down, powers * down * down;
    return terms;
}

} // namespace

CBend::CBend(std::span<CBlob> letters) : text_(BoundsOf(letters, &CBlob::scanBox))
{
    constexpr int Rounds = 4, MinLettersInLine = 6;
    constexpr double CellsApart = 8;     // in body heights
    constexpr double Tolerance = 0.5;    // in body heights; letters of the next line may have strayed into a curved one
    constexpr double Stiffness = 0.0003; // keeps the page flat where little text tells otherwise
    CBlobList list;
    for (const CBlob& letter : letters)
        list.push_back(&letter);
    // The better the letters lie, the more of a curved line are found to belong together, and at last the cells of a
    // row.
    for (int round = 0; round < Rounds; ++round) {
        CSums sums = Stiffness * double(letters.size()) * CSums::Identity();
        for (CChain& line : LinkLetters(list, 2 * round < Rounds ? 1 : CellsApart)) {
            std::erase_if(line.letters, [&](const CBlob* letter) {
                return std::abs(letter->box.bottom - line.bodyBottom) > Tolerance * line.BodyHeight();
            });
            if (line.Count() < MinLettersInLine)
                continue;
            Eigen::Matrix<double, 13, Eigen::Dynamic> equations(13, line.Count());
            for (int index = 0; const CBlob* letter : line.letters)
                equations.col(index++) << TermsAt(text_, letter->ScanMiddle(), line.bodyBottom), letter->scanBox.bottom;
            // Only how the line bends is known, not where it would lie.
            equations.colwise() -= equations.rowwise().mean().eval();
            sums += equations * equations.transpose();
        }
        CTerms::Map(factors_.data()) = sums.topLeftCorner<12, 12>().ldlt().solve(sums.topRightCorner<12, 1>());
        for (CBlob& letter : letters) {
            const double sunk = At(letter.ScanMiddle(), letter.box.bottom);
            letter.box = letter.scanBox.Shifted(0, -Round(sunk));
        }
    }
}

double CBend::At(double x, double y) const
{
    return text_.IsEmpty() ? 0 : CTerms::Map(factors_.data()).dot(TermsAt(text_, x, y));
}

double CBend::Depth(double slope) const
{
    constexpr int Steps = 8;
    std::vector<double> sunk;
    for (const int y : { text_.top, (text_.top + text_.bottom) / 2, text_.bottom })
        for (int step = 0; step <= Steps; ++step) {
            const double x = std::lerp(text_.left, text_.right, double(step) / Steps);
            sunk.push_back(At(x, y) - slope * x);
        }
    const auto [highest, lowest] = std::ranges::minmax(sunk);
    return lowest - highest;
}

// By whole pixels, as every line is set straight once more.
CPix CBend::Straighten(const CPix& gray) const
{
    constexpr int Rows = 16; // in which the bend hardly changes
    const CPix straight = Own(pixCreateTemplate(gray.get()));
    pixSetAll(straight.get());
    for (int y = 0; y < HeightOf(gray); y += Rows)
        for (int x = 0; x < WidthOf(gray); ++x)
            pixRasterop(straight.get(), x, y, 1, Rows, PIX_SRC, gray.get(), x, y + Round(At(x, y + Rows / 2.0)));
    return straight;
}

} // namespace Kestrel
