/*
 * Turns a recognized page into plain UTF-8 text, block after block in the page's own order.
 */
#include "Output/Writers.h"

#include <Kestrel/Utf8.h>

namespace Kestrel {
namespace {

class CPlainTextWriter : public IDocumentWriter {
public:
    std::string Page(const CRecognizedPage& page, int index) const override
    {
        std::u16string text;
        for (const CPageBlock& block : page.blocks) {
            const std::u16string blockText = block.text.Text();
            // A block without text adds no line break, so it leaves no empty line.
            if (!text.empty() && !blockText.empty())
                text += u'\n';
            text += blockText;
        }
        // The form feed stands before every page but that of index 0, so none trails the last.
        return (index > 0 ? "\f" : "") + Vsk::ToUtf8(text);
    }

    std::string FileExtension() const override { return ".txt"; }
};

} // namespace

std::unique_ptr<IDocumentWriter> CreateTextWriter()
{
    return std::make_unique<CPlainTextWriter>();
}

} // namespace Kestrel
