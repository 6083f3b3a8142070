// A rendered text as a page of one block, with its true lines, ready for the session. The default face, PT Serif, is
// one that the patterns were not made from.
//     EXPECT_EQ(CRenderedPage(U"Hello, world").Read(), "Hello, world\n");
#pragma once

#include "Rendering/RenderedText.h"

#include <Kestrel/RecognizerSession.h>

namespace Kestrel {

CRecognizerParams ParamsFor(std::string_view languages);

class CRenderedPage {
public:
    explicit CRenderedPage(const CRenderedText& text, int resolution = 300);
    explicit CRenderedPage(std::u32string_view text, const std::string& font = "PTF55F.ttf");
    CRenderedPage(const CRenderedPage&) = delete;

    // In a session of its own, unless one is open. The text is UTF-8.
    std::string Read(const CRecognizerParams& params = ParamsFor("English"));
    CPageFlags Recognize(IRecognizerSession& session, int paramsId, IRecognizerCallback* callback = nullptr);
    std::string Text() const;
    std::vector<CRecognizerTextWord> Words() const;

    const CRenderedText truth;
    CPageImage image;
    CPageBlock block;
};

} // namespace Kestrel
