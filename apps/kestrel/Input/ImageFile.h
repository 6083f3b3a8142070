// The pages of an image file, brought into the few forms that the layout analysis takes.
#pragma once

#include "Layout/Pix.h"

#include <Kestrel/Rect.h>

#include <optional>
#include <set>
#include <string>

namespace Kestrel {

struct CScannedPage {
    // 1, 8 or 32 bits deep, without a colour map, with square pixels.
    CPix pix;
    // Absent when the file has none, or an absurd one.
    std::optional<int> resolution;
    // In the file, where the pixels may not be square.
    CPoint fileSize;

    CRect ToFile(const CRect& rect) const;
};

// The whole of a file, or of standard input for "-". Like all below, it throws with a message that leaves the name of
// the file to the caller.
std::string ReadFile(const std::string& path);

// By its contents. False for what is no regular file or cannot be opened.
bool IsImageOrPdf(const std::string& path);

class CImageFile {
public:
    explicit CImageFile(const std::string& path);

    // They may turn out to be a PDF file, which has no pages here.
    std::string_view Bytes() const { return bytes_; }
    // Nothing after the last page.
    std::optional<CScannedPage> ReadNextPage();

private:
    // Null when it fails.
    PIX* DecodeNextPage();

    std::string bytes_;
    l_int32 format_ = IFF_UNKNOWN;
    bool isAtEnd_ = false;
    size_t tiffOffset_ = 0;
    // A damaged file may chain its pages in a ring.
    std::set<size_t> seenOffsets_;
};

} // namespace Kestrel
