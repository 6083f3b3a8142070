// Lets a person see why a word was read as it was. The settings of "Kestrel\Logs" switch the logs on; they go to
// standard error.
#pragma once

#include <string>
#include <string_view>

namespace Kestrel {

class CContextFragment;
class CContextVariant;

// The letters; an ambiguous one has its alternatives in brackets.
std::string DescribeLetters(const CContextVariant& variant);

// With "DumpMachinesInGenerator": a path that a search offers to the word models.
void LogOfferedPath(const CContextVariant& variant, std::string_view processor, std::string_view pass);
// With "FullAddTransationsDump": the cells of a word with their answers, and its readings in their order.
void LogWord(const CContextFragment& word);

} // namespace Kestrel
