// The library gives the words and characters of a line as they stand on the page, from left to right. Text is kept in
// the order in which it is typed.
#pragma once

#include <Kestrel/PageBlock.h>

#include <span>

namespace Kestrel {

// Whether most of its letters are Hebrew or Arabic.
bool RunsRightToLeft(const CBlockText& text);

// Takes the blocks of a page. Turns Hebrew and Arabic round, with their brackets but without the numbers and foreign
// words in them, and makes one character of a Thai vowel that was read as two shapes.
void PutInLogicalOrder(std::span<CPageBlock> blocks);

} // namespace Kestrel
