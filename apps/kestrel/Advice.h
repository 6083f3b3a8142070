// What the program tells its user about a page that may not have been read well.
#pragma once

#include "Layout/PageLayout.h"

#include <Kestrel/RecognizerSession.h>

#include <map>

namespace Kestrel {

// Those that the library gave for a page, each with its text.
using CTips = std::map<Tip, std::string>;

// A line for each language that lacks a dictionary which can be had.
std::vector<std::string> AdviseOnLanguages(const CTextLanguage& text);

// After recognition: a warning if the page is full of print of which little was read with confidence, and the tips.
std::vector<std::string> AdviseOnPage(const CPageLayout& layout, const CTips& tips);

} // namespace Kestrel
