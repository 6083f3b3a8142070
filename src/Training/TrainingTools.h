// From what a person says of a letter to the label of its pattern, and back.
#pragma once

#include "Graphemes/Containers/GridSet.h"
#include "Patterns/Cache/CacheLabel.h"

#include <Kestrel/Training.h>

namespace Kestrel {

// No pattern may be taught as one of these.
const CGridSet& ExcludedGraphemes();

// Those that are properly read as the text, in the current languages and kind of print if there are any.
CGridSet GraphemesForText(std::u16string_view text, bool isUserOnly);

// These two return NoGrid for a refusal, which they explain unless `messages` is null.
GridId AddUserGraphemeWithConfirmation(std::u16string_view text, ITrainingMessages* messages);
// The one grapheme that the name stands for, or else a user grapheme.
GridId GraphemeForName(std::u16string_view name, LabelStyles style, bool isUserOnly, ITrainingMessages* messages);

CCachePatternLabel MakeUserLabel(GridId grapheme, std::u16string_view name, CPatternStyles styles);
CPatternStyles GetLabelStyles(const CCachePatternLabel& label);
void SetLabelStyles(CCachePatternLabel& label, CPatternStyles styles);
// The label's own text, or else that of its grapheme. Empty when neither can be written in these characters.
std::u16string GetLabelName(const CCachePatternLabel& label, const Vsk::CUnicodeSet& characters);

} // namespace Kestrel
