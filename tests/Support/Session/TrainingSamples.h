// Material for the tests of teaching. The book has a letter that no English pattern knows, "ж", in place of "e".
#pragma once

#include "Support/Session/RenderedPage.h"

#include <Kestrel/UserPattern.h>

namespace Kestrel {

inline constexpr int OddLetterWidth = 36;
inline constexpr std::u32string_view OddPage = U"Sжvжn grжжn trжжs wжrж sжжn thжrж";
inline constexpr std::string_view OddPageText = "Seven green trees were seen there\n";

// English, with the letters that are taught kept in the file.
CRecognizerParams TeachingParams(const std::string& file);
// A scan of each of the letters, no two quite alike.
std::vector<Vsk::CPtr<ITrainingImage>> ScanLetters(std::u32string_view letters, float pointSize = 12);
// Initializes the module. The set is empty unless a file is named.
Vsk::CPtr<IUserPattern> OpenUserPatterns(const std::string& file = {});
// In UTF-8, sorted, each once.
std::vector<std::string> NamesIn(IUserPattern& patterns);

} // namespace Kestrel
