// Letters and figures of one shape: 1, I and l, or 0 and O. The library chooses between them by the word. Here the
// other characters of the page show how they differ in its face. Nothing is told where they do not.
#pragma once

#include "Text/TextParts.h"

#include <map>
#include <optional>
#include <span>

namespace Kestrel {

class CLookAlikes {
public:
    explicit CLookAlikes(std::span<CPageBlock> blocks);

    // 1, I or l; | for what may be either of these letters, but is no 1. None on a page with few sure ones.
    std::optional<char16_t> TellStick(const CTextCharacter& sign) const;
    // Much slimmer than the ones of the page.
    bool IsPlainStick(const CTextCharacter& sign) const;
    // 0 or O.
    std::optional<char16_t> TellRing(const CTextCharacter& sign) const;

private:
    // How a character usually looks on the page.
    struct CLook {
        size_t count = 0;
        std::optional<int> shape; // if most have the same
        int height = 0;
        int width = 0;
    };
    // H and h stand for all capitals and small letters that are as high.
    std::map<char16_t, CLook> looks_{ { u'1', {} }, { u'I', {} }, { u'l', {} }, { u'0', {} },
                                      { u'O', {} }, { u'H', {} }, { u'h', {} } };
};

} // namespace Kestrel
