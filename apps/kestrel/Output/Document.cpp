/*
 * Passes the text of the pages on to standard output at once, or gathers it until Finish saves it
 * as a file.
 */
#include "Output/Document.h"

#include <Kestrel/SaveFile.h>

#include <cerrno>
#include <cstdio>
#include <system_error>

namespace Kestrel {

void CDocument::AddPage(const CRecognizedPage& page)
{
    Append((pageCount_ == 0 ? writer_.Opening() : "") + writer_.Page(page, pageCount_));
    ++pageCount_;
}

void CDocument::Finish()
{
    if (pageCount_ == 0)
        return;
    Append(writer_.Closing());
    if (file_.path.empty())
        return;
    // Has to come before saving, which would replace what the other program wrote.
    if (!file_.replacesOther && WouldBeLost(file_))
        throw std::runtime_error(file_.path + ": another program wrote this file meanwhile, so it was left alone");
    Vsk::SaveFile(file_.path, { reinterpret_cast<const uint8_t*>(text_.data()), text_.size() });
    // Reached only if saving did not throw.
    MarkAsOwn(file_);
}

void CDocument::Append(const std::string& text)
{
    // Flushing each time brings a write error out here.
    if (!file_.path.empty())
        text_ += text;
    else if (std::fwrite(text.data(), 1, text.size(), stdout) != text.size() || std::fflush(stdout) != 0)
        throw std::system_error(errno, std::generic_category(), "standard output");
}

} // namespace Kestrel
