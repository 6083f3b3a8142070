// A rendered page with the text layer that a document would bring: one font, and a run for each line.
#pragma once

#include "Support/Session/RenderedPage.h"

#include <Kestrel/TextLayer.h>

#include <functional>

namespace Kestrel {

class CLayeredPage : public CRenderedPage {
public:
    explicit CLayeredPage(std::u32string_view text, const std::string& font = "PTF55F.ttf");

    // Gives every character the code of the one that comes so many places later in ASCII.
    void ShiftCodes(int shift);
    // Gives the page a gray image, in which the paper may differ from column to column; 0 is black.
    void Paint(uint8_t ink, const std::function<uint8_t(int x)>& paper);

    std::string Read(IRecognizerSession& session, int paramsId, IRecognizerCallback* callback = nullptr);
    // Those that were taken from the layer have no graphemes.
    int CountRecognizedCharacters() const;

    CTextLayer layer;
};

// Changes a layer in ways that no sound document would. `choose(least, most)` draws the numbers.
void SpoilLayer(CTextLayer& layer, const std::function<int(int, int)>& choose);

} // namespace Kestrel
