/*
 * Tries shears of an image and returns the best as a fraction of its height. Detect goes through
 * shifts one step apart, then through single shifts around the winner, and finally averages the
 * near-best ones. Score keeps its results by shift, so asking again for the same shift costs no
 * second shearing.
 */
#include "Cjk/Hypotheses/CjkItalicDetector.h"

#include "Images/Rle/RLERows.h"

namespace Kestrel {

namespace {

class CCjkItalicDetector {
public:
    CCjkItalicDetector(const CRLEImage& image, int step) : image_(image), step_(step), scores_(image.Height() / 2 + 1)
    {
    }

    // By how many columns the top of the image lies right of its bottom.
    std::optional<int> Detect()
    {
        const int limit = image_.Height() / 2;
        int best = 0;
        for (int shift = step_; shift < limit; shift += step_)
            best = Score(shift) > Score(best) ? shift : best;
        // The gain over the upright image must reach a tenth of the best score. With 1000 against
        // 920 it is 80, less than 100, and the print counts as upright.
        if (best == 0 || Score(best) - Score(0) < Score(best) / 10)
            return std::nullopt;

        const int low = std::max(0, best - step_ - 1);
        const int high = std::min(limit - 1, best + step_ + 1);
        for (int shift = low; shift <= high; ++shift)
            best = Score(shift) > Score(best) ? shift : best;
        const int lean = SlantCentroid(low, high, best);
        return lean > step_ && Score(best) - Score(0) > Score(best) / 10 ? std::optional(lean) : std::nullopt;
    }

private:
    int Score(int shift)
    {
        if (!scores_[shift]) {
            CRLEImage sheared = image_;
            sheared.Shear(-shift, image_.Height());
            scores_[shift] =
                ProfileVariation(CalculateRLEColumnHistogram(sheared.Runs(), sheared.Width(), sheared.Height()));
        }
        return *scores_[shift];
    }

    int ProfileVariation(std::span<const int> profile) const
    {
        int sum = 0;
        int previous = 0;
        // The stride stays below the step, so a vertical stroke that wide cannot fall between
        // samples; a step of 6 reads each fourth column. The rise at the start and the fall at the
        // end count too: samples 5, 20, 3 give 5 + 15 + 17 + 3 = 40.
        for (std::size_t x = 0; x < profile.size(); x += std::max(1, 2 * step_ / 3))
            sum += std::abs(profile[x] - std::exchange(previous, profile[x]));
        return sum + previous;
    }

    // Of the shifts that score nearly as well as the best.
    int SlantCentroid(int low, int high, int best)
    {
        // Only the part of a score above 95 percent of the best has weight. Scores 1000, 990 and
        // 980 at shifts 10, 11 and 12 weigh 50, 40 and 30, and the centroid 1300 / 120 rounds to
        // 11.
        const std::int64_t floor = std::int64_t{ 95 } * Score(best) / 100;
        std::int64_t weight = 0;
        std::int64_t moment = 0;
        for (int shift = low; shift <= high; ++shift) {
            weight += std::max<std::int64_t>(0, Score(shift) - floor);
            moment += std::max<std::int64_t>(0, Score(shift) - floor) * shift;
        }
        return weight > 0 ? static_cast<int>(Vsk::RoundDivide(moment, weight)) : best;
    }

    const CRLEImage& image_;
    int step_;
    // By shift.
    std::vector<std::optional<int>> scores_;
};

} // namespace

std::optional<Vsk::rational> DetectCjkSlant(const CRLEImage& image, int step)
{
    // With a step of 0 the coarse loop in Detect would not advance.
    VSK_ASSERT(step >= 1);
    const std::optional<int> lean = CCjkItalicDetector(image, step).Detect();
    return lean ? std::optional(Vsk::rational(*lean, image.Height())) : std::nullopt;
}

} // namespace Kestrel
