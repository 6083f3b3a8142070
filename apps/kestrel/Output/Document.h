// One output: standard output, which gets each page at once, or a file, which appears only when it is complete.
#pragma once

#include "Output/OutputFiles.h"
#include "Output/Writers.h"

namespace Kestrel {

class CDocument {
public:
    // An empty path stands for standard output.
    CDocument(const IDocumentWriter& writer, COutputFile file) : writer_(writer), file_(std::move(file)) {}

    void AddPage(const CRecognizedPage& page);
    // A document without pages writes nothing: a failure must not look like an empty page.
    void Finish();

private:
    void Append(const std::string& text);

    const IDocumentWriter& writer_;
    COutputFile file_;
    std::string text_;
    int pageCount_ = 0;
};

} // namespace Kestrel
