// Pages of real print with arbitrary text layers, several to a document, so that what is learned from one is used on
// the next. Nothing may crash, hang or raise an error.
#include "Support/Session/LayeredPage.h"

#include <Kestrel/Settings.h>

#include <fuzzer/FuzzedDataProvider.h>

// Each run reads a document of one to three pages, taken from two prepared pages that outlive the
// run. A page first gets back its sound layer and a plain placement, because the steps after that
// change it in place and it may come up again in the same document. It is then painted in drawn
// shades, its codes are shifted, its layer is spoiled, and the shared session reads it.
extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size)
{
    using namespace Kestrel;
    constexpr std::u32string_view Text = U"fifth . . . . . 7\nfill it";
    static CLayeredPage pages[] = { CLayeredPage(Text), CLayeredPage(Text, "PTF56F.ttf") };
    static const CTextLayer soundLayers[] = { pages[0].layer, pages[1].layer };
    static const auto session = OpenSession();
    static const int paramsId = session->RegisterParams(ParamsFor("English"));
    static int documentCount = 0;

    FuzzedDataProvider input(data, size);
    const auto choose = [&](int least, int most) { return input.ConsumeIntegralInRange(least, most); };
    // The count grows with each run, so what is learned under one key is not looked up under that
    // key by the next run.
    const std::string key = std::to_string(++documentCount);
    Vsk::SetSetting("RelayOnXText", input.ConsumeBool() ? "true" : "false");
    for (int count = choose(1, 3); count > 0; --count) {
        const int face = choose(0, 1);
        CLayeredPage& page = pages[face];
        page.layer = soundLayers[face];
        page.layer.documentKey = choose(0, 15) < 15 ? key : "";
        page.block.placement = {};
        if (choose(0, 15) == 15)
            page.block.placement = { { input.ConsumeIntegral<int>(), input.ConsumeIntegral<int>() },
                                     static_cast<TextDirection>(choose(0, 3)) };
        page.Paint(choose(0, 255),
                   [left = choose(0, 255), right = choose(0, 255)](int x) { return 255 - (x < 120 ? left : right); });
        page.ShiftCodes(choose(0, 94));
        SpoilLayer(page.layer, choose);
        page.Read(*session, paramsId);
    }
    return 0;
}
