// The words of a script, and how a mistake among them is told.
#pragma once

#include <Kestrel/Errors.h>

#include <utility>
#include <vector>

namespace Kestrel::Qel {

struct CSourceFile {
    std::string name;
    // In UTF-8.
    std::string text;
};

// "file:line:column: what was expected"
class CCompileError : public Vsk::CException {
public:
    using CException::CException;
};

// It points into its file.
struct CToken {
    enum class Kind { Name, Keyword, Number, Text, Sign, End };

    Kind kind = Kind::End;
    // A text has its quotes, a number its unit.
    std::string_view text;
    const CSourceFile* file = nullptr;
    int line = 0;
    int column = 0;

    [[noreturn]] void Fail(const std::string& message) const;
    [[noreturn]] void FailExpected(const std::string& expected) const;
};

// The last is of the kind End.
std::vector<CToken> Tokenize(const CSourceFile& file);

// A place among the tokens of a file. It never moves past their end.
class CTokenReader {
public:
    explicit CTokenReader(const CToken* next) : next_(next) {}

    const CToken& Peek() const { return *next_; }
    const CToken& PeekSecond() const { return next_[next_->kind != CToken::Kind::End]; }
    const CToken& Take() { return *std::exchange(next_, &PeekSecond()); }
    bool TakeIf(std::string_view text);
    const CToken& Expect(std::string_view text);
    const CToken& ExpectName();

private:
    const CToken* next_;
};

} // namespace Kestrel::Qel
