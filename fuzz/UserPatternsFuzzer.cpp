// Loads a user patterns file, reads a cell with whatever it held, and checks that what is saved loads again.
#include "Patterns/Cache/Cache.h"
#include "Platform/Vsk/Archive.h"

using namespace Kestrel;

namespace {

// The fuzzer would take long to guess the header, so the first byte only chooses the version and the pattern count.
Vsk::CArchive WithHeader(std::span<const uint8_t> input)
{
    Vsk::CArchive file;
    file.WriteArray<int32_t>(std::vector{ 0x43414348, 7, 0, input[0] >> 4, input[0] & 0xF, 0, 0, 0 });
    file.WriteBytes(input.subspan(1));
    return file;
}

} // namespace

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size)
{
    if (size == 0)
        return 0;
    const Vsk::CArchive file = WithHeader({ data, size });
    CCache cache;
    try {
        Vsk::CArchive archive(file.Bytes(), "fuzz");
        cache.Load(archive, AllLabelOrigins, DamagedFile::KeepReadablePatterns);
    } catch (const Vsk::CCheckException&) {
        return 0;
    }

    CRecResult result;
    const CMetricImage dot = CreateMetricImageAtOrigin(CRLEImage::Blank(2, 2).Invert(), 2, 20);
    for (const bool isItalic : { false, true })
        cache.CollectMatches(dot, CGridSet::AllValid(), isItalic, CacheLearning::On, result);
    cache.Trim();

    Vsk::CArchive saved;
    cache.Save(saved, AllLabelOrigins);
    Vsk::CArchive again(saved.Bytes(), "saved");
    CCache().Load(again, AllLabelOrigins);
    return 0;
}
