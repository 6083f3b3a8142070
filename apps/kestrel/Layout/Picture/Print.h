// The print that a bilevel picture shows.
#pragma once

#include "Layout/Ink/Blob.h"
#include "Layout/PageScript.h"
#include "Layout/Picture/Rulings.h"

#include <optional>

namespace Kestrel {

struct CBilevelPicture {
    explicit CBilevelPicture(CPix picture) : pix(std::move(picture)), blobs(FindBlobs(pix)) {}

    CPix pix;
    std::vector<CBlob> blobs;
};

struct CPrint {
    CRect area; // of the whole picture
    // What may be letters. Pictures, tints and rules are not among them.
    std::vector<CBlob> blobs;
    CRules rules;
    double slope = 0;
    // None on a blank page, so where there is a size, there are blobs.
    std::optional<int> letterSize;
};

CPrint FindPrint(CBilevelPicture picture, Lettering lettering);

} // namespace Kestrel
