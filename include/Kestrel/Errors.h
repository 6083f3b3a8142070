// The exceptions of the library. All are thrown by value and derive from std::exception; what() is one line of UTF-8.
#pragma once

#include <stdexcept>
#include <string>
#include <string_view>

namespace Vsk {

class CException : public std::runtime_error {
public:
    using std::runtime_error::runtime_error;
};

// A kind of expected failure. In the text, "%0" stands for the subject: usually the name of a file.
struct CError {
    std::string_view name;
    std::string_view text;

    bool operator==(const CError& other) const { return name == other.name; }
};

inline constexpr CError ERR_BAD_ARCHIVE{ "ERR_BAD_ARCHIVE", "%0: the file is damaged" };
inline constexpr CError ERR_BAD_ARCHIVE_VERSION{ "ERR_BAD_ARCHIVE_VERSION", "%0: the file is of another version" };
inline constexpr CError ERR_DIVIDE_ZERO{ "ERR_DIVIDE_ZERO", "division by zero" };
inline constexpr CError ERR_RATIONAL_OVERFLOW{ "ERR_RATIONAL_OVERFLOW", "a fraction is out of range" };
inline constexpr CError ERR_FILE{ "ERR_FILE", "%0" };
inline constexpr CError ERR_UNKNOWN_CLASS{ "ERR_UNKNOWN_CLASS", "no class is registered as \"%0\"" };
inline constexpr CError ERR_UNKNOWN_SETTING{ "ERR_UNKNOWN_SETTING", "unknown setting \"%0\"" };
inline constexpr CError ERR_AMBIGUOUS_SETTING{ "ERR_AMBIGUOUS_SETTING", "ambiguous setting: say %0" };
inline constexpr CError ERR_BAD_SETTING_VALUE{ "ERR_BAD_SETTING_VALUE", "wrong value for the setting %0" };

// An expected failure: bad input, a damaged file, a full disk.
class CCheckException : public CException {
public:
    CCheckException(const CError& error, std::string_view subject);

    const CError& Error() const { return error_; }

private:
    CError error_;
};

// A broken assumption, that is, a bug in the library or a call that breaks its contract.
class CInternalError : public CException {
public:
    using CException::CException;
};

// A processor fault inside a call of the library.
class CSehException : public CException {
public:
    using CException::CException;
};

[[noreturn]] void GenerateCheck(const CError& error, std::string_view subject = {});
[[noreturn]] void GenerateInternalError(const char* file, int line);

inline void Check(bool condition, const CError& error, std::string_view subject = {})
{
    if (!condition) [[unlikely]]
        GenerateCheck(error, subject);
}

} // namespace Vsk

// Both throw CInternalError, in every build type.
#define VSK_FAIL() ::Vsk::GenerateInternalError(__FILE_NAME__, __LINE__)
#define VSK_ASSERT(...) (__builtin_expect(static_cast<bool>(__VA_ARGS__), true) ? void() : VSK_FAIL())
