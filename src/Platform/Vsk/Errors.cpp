/*
 * Throws a check exception, whose message joins an error's text and a subject, or an internal
 * error that names a source position.
 */
#include <Kestrel/Errors.h>

namespace Vsk {
namespace {

std::string MessageOf(const CError& error, std::string_view subject)
{
    constexpr std::string_view Placeholder = "%0";
    std::string text(error.text);
    // The first placeholder is replaced; a text without one drops the subject.
    if (const size_t position = text.find(Placeholder); position != std::string::npos)
        text.replace(position, Placeholder.size(), subject);
    return text;
}

} // namespace

CCheckException::CCheckException(const CError& error, std::string_view subject)
    : CException(MessageOf(error, subject)), error_(error)
{
}

void GenerateCheck(const CError& error, std::string_view subject)
{
    throw CCheckException(error, subject);
}

void GenerateInternalError(const char* file, int line)
{
    throw CInternalError(std::string("internal error at ") + file + ':' + std::to_string(line));
}

} // namespace Vsk
