// Features as matrices, with a column for each sample.
#pragma once

#include "General/GeneralSamples.h"

#include <Eigen/Core>

namespace Kestrel {

inline Eigen::MatrixXf ToMatrix(const CFeatureRows& features, size_t first, size_t end)
{
    using CBytes = Eigen::Matrix<uint8_t, Eigen::Dynamic, Eigen::Dynamic>;
    return Eigen::Map<const CBytes>(features[first].data(), features.Width(), end - first).cast<float>();
}

// Takes the mean out of the samples and scales them, so that their product with themselves is their covariance.
inline Eigen::VectorXf Centre(Eigen::MatrixXf& samples)
{
    Eigen::VectorXf mean = samples.rowwise().mean();
    samples = (samples.colwise() - mean) / std::sqrt(static_cast<float>(samples.cols()));
    return mean;
}

} // namespace Kestrel
