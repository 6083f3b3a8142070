// The pages of an image file, brought into the few forms that the layout analysis takes.
#pragma once

#include "Input/Decoders.h"

#include <Kestrel/Rect.h>

#include <optional>
#include <string>
#include <vector>

namespace Kestrel {

struct CScannedPage {
    // 1, 8 or 32 bits deep, without a colour map, with square pixels.
    CPix pix;
    // Absent when the file has none, or an absurd one.
    std::optional<int> resolution;
    // In the file, where the pixels may not be square.
    CPoint fileSize;
    // Some of its data could not be decoded.
    bool isIncomplete = false;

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
    int PageCount() const { return int(places_.size()); }
    // Counted from 1. One that is damaged leaves the others as they are.
    CScannedPage DecodePage(int number) const;

private:
    // Absent when it cannot be told.
    std::optional<CPoint> ReadPageSize(uint64_t place) const;
    CDecodedImage DecodeAt(uint64_t place) const;

    std::string bytes_;
    l_int32 format_ = IFF_UNKNOWN;
    // Of the pages. Only a TIFF file has more than one.
    std::vector<uint64_t> places_;
};

} // namespace Kestrel
