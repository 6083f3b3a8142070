// The text layer of a page, made ready for use: its characters checked, those that are printed twice made one, and all
// of it mapped by place.
#pragma once

#include "TextLayer/Glyph.h"
#include "TextLayer/ObjectsMap.h"

#include <deque>

namespace Kestrel {

struct CXImage {
    CRect rect;
    int paintOrder = 0;
    // Or else a path.
    bool isPicture = false;
};

// What else is drawn where a line is.
struct CCovering {
    bool hasThinPath = false;
    std::optional<int> lastPictureOrder;
};

class CXTextPreprocessor {
public:
    // `page` is what the images of the blocks cover. Throws ERR_KS_BAD_PAGE for a layer that makes no sense.
    CXTextPreprocessor(const CRect& page, const CTextLayer& layer, CFontTable& fonts);
    CXTextPreprocessor(const CXTextPreprocessor&) = delete;

    // All that meet the rectangle, and some that lie near it.
    std::vector<const CXChar*> FindCharacters(const CRect& rect) const;
    CCovering FindCoveringPictures(const CRect& rect) const;

private:
    void CollectCharacters(const CTextLayer& layer, TextDirection direction, CFontTable& fonts);
    void BuildPictureMap(const CTextLayer& layer);

    // A square, so that it stays the same when it is turned.
    CRect frame_;
    std::deque<CXCharRun> runs_;
    std::vector<CXChar> characters_;
    CObjectsMapBody characterMap_;
    std::vector<CXImage> images_;
    CObjectsMapBody pictureMap_;
};

} // namespace Kestrel
