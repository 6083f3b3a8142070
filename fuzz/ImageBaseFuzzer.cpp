// In every format, a record is either refused or can be written again with the same content.
#include <Kestrel/ImageBase.h>

#include <cstdlib>

using namespace Kestrel;

extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size)
{
    const RecordBytes record(data, size);
    for (const CImageBaseFormatSupport* format : GetImageBaseFormats()) {
        try {
            format->CheckRecord(record);
        } catch (const Vsk::CException&) {
            continue;
        }
        const CSampleInfo sample = format->GetHeader(record).sample;
        // The classic format reads a record without a property, but writes none.
        if (format->HasFixedHeader() && sample.propertyIndexes.front() == 0)
            continue;
        const CSampleImage image = format->DecodeImage(record);
        const std::vector<std::uint8_t> copy = format->CreateRecord(sample, image);
        if (format->GetHeader(copy).sample != sample || format->DecodeImage(copy) != image)
            std::abort();
    }
    return 0;
}
