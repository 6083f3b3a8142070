/*
 * Makes a page of one block out of rendered text and reads it through a session. The constructor
 * fills in the lines from the true ones, Recognize leaves its result in the block, and Text and
 * Words take it from there, so they have something to show only after a recognition.
 */
#include "Support/Session/RenderedPage.h"

#include "Support/Images/PageImages.h"

#include <Kestrel/Utf8.h>

namespace Kestrel {

CRecognizerParams ParamsFor(std::string_view languages)
{
    return { .textLanguage = CTextLanguage::FromNames(languages) };
}

// The block points to the image member of the same object, so a copied page would point into
// another.
CRenderedPage::CRenderedPage(const CRenderedText& text, int resolution)
    : truth(text), image(ToPageImage(text.image, resolution)), block{ &image, text.image.Rect() }
{
    for (const CRenderedLine& line : truth.lines) {
        const int meanLine = line.baseLine - line.xHeight;
        // Uniting with the rows from mean line to base line gives a line of mere dots its full
        // height. With a base line of 60 and an x-height of 20 these are rows 40 to 60, and 37 to
        // 63 after the margin.
        const CRect rows = (line.box | CRect(0, meanLine, 1, line.baseLine)).Inflated(0, 3) & text.image.Rect();
        block.lines.push_back({ rows.top, meanLine, line.baseLine, rows.bottom });
    }
}

CRenderedPage::CRenderedPage(std::u32string_view text, const std::string& font)
    : CRenderedPage(RenderText(CTypeface(font), text))
{
}

std::string CRenderedPage::Read(const CRecognizerParams& params)
{
    const auto session = OpenSession();
    const int paramsId = session->RegisterParams(params);
    Recognize(*session, paramsId);
    session->ReleaseParams(paramsId);
    return Text();
}

CPageFlags CRenderedPage::Recognize(IRecognizerSession& session, int paramsId, IRecognizerCallback* callback)
{
    block.paramsId = paramsId;
    return session.RecognizePage({ &block, 1 }, callback);
}

std::string CRenderedPage::Text() const
{
    return Vsk::ToUtf8(block.text.Text());
}

std::vector<CRecognizerTextWord> CRenderedPage::Words() const
{
    std::vector<CRecognizerTextWord> words;
    for (const CRecognizerTextLine& line : block.text.lines)
        words.insert(words.end(), line.words.begin(), line.words.end());
    return words;
}

} // namespace Kestrel
