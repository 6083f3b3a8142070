// How the black of an image lies along a direction. Angles are whole degrees; lengths are in 1/1024 of a pixel.
#pragma once

#include "Images/Cell/RecognizerImage.h"

namespace Kestrel {

struct CProjection {
    int minimum = 0;
    int maximum = 0;
};

CProjection ProjectRLEImage(const CRLEImage& image, int angle);

// 0 when `other` lies well inside `reference` along the direction, 1024 when it reaches one of its ends, more when it
// sticks out; 512 when either is empty.
int GetProjectionContainmentScore(int angle, const CRecognizerImage& reference, const CRecognizerImage& other);

} // namespace Kestrel
