// Bold is a matter of degree: the regular weight of one face, or of one heavy scan, is the bold of another. So words
// are judged once the page has been read, against its other words.
#pragma once

#include <Kestrel/PageBlock.h>

#include <span>

namespace Kestrel {

// Sets CharacterFlag::Bold, except where a trained pattern has said NotBold.
void MarkBoldWords(std::span<CPageBlock> blocks);

} // namespace Kestrel
