// Runs a line of script and shows what comes out:
//
//     ExpectValues({ { "1 + 2", "3" }, { "let box = cell.Rect; box.Width", "4.000" }, { "1 / 0", "error" } }, cell);
#pragma once

#include "Images/Cell/RecognizerImage.h"
#include "Scripts/Compiler.h"

namespace Kestrel::Qel {

// One file, named "test.script".
std::shared_ptr<CAssembly> Compile(const std::string& source);

// Any statements, and then an expression. They see `cell` (a CalligraphContext of the style "Normal"), `pair` and
// `features` (one vector of the variants "a" and "o"), and `decision` and `result` (one decision).
// Answers the text of the value, or "error" for a CInterpreterError.
std::string Evaluate(std::string_view source, const CRecognizerImage& cell = CRecognizerImage(0, 1));

struct CExpectedValue {
    std::string source;
    std::string text;
};

void ExpectValues(const std::vector<CExpectedValue>& cases, const CRecognizerImage& cell = CRecognizerImage(0, 1));

} // namespace Kestrel::Qel
