/*
 * Cuts a script into tokens and lets parsers walk over them. Tokenize goes line by line, gives
 * CutWord the rest of the line at each word, and moves on by the length that was cut. Tokens hold
 * views into the file's text and a pointer to the file, so it must stay in place while they are
 * used. The End token closes the list, and the reader relies on it to stop.
 */
#include "Scripts/Tokens.h"

#include <algorithm>
#include <cctype>

namespace Kestrel::Qel {

namespace {

using enum CToken::Kind;

constexpr std::string_view Keywords[] = { "module", "use", "const", "void", "let", "if", "else", "return" };
constexpr std::string_view LongSigns[] = { "==", "!=", "<=", ">=", "&&", "||", "::" };
constexpr std::string_view ShortSigns = "+-*/<>=!?:.,;(){}";

bool IsDigit(std::string_view text, size_t index)
{
    // An index past the end is no digit, so callers may look ahead freely. The cast is needed
    // since isdigit is undefined for negative values.
    return index < text.size() && std::isdigit(static_cast<unsigned char>(text[index]));
}

size_t FindEndOfWord(std::string_view text, size_t start)
{
    // Whatever is not ASCII counts as a letter.
    const auto isLetter = [](unsigned char byte) { return byte >= 0x80 || std::isalnum(byte) || byte == '_'; };
    return std::find_if_not(text.begin() + start, text.end(), isLetter) - text.begin();
}

// Cuts the token's text, which is the rest of its line, to its first word.
CToken CutWord(CToken token)
{
    const std::string_view rest = token.text;
    const auto cut = [&](CToken::Kind kind, size_t length) {
        token.kind = kind;
        token.text = rest.substr(0, length);
        return token;
    };

    const size_t word = FindEndOfWord(rest, 0);
    // A dot belongs to the number only if a digit follows: "1.5px" is one token, but "2.F" is a
    // number, a dot and a name.
    if (IsDigit(rest, 0))
        return cut(Number, IsDigit(rest, word + 1) && rest[word] == '.' ? FindEndOfWord(rest, word + 1) : word);
    if (word > 0)
        return cut(std::ranges::count(Keywords, rest.substr(0, word)) > 0 ? Keyword : Name, word);
    // Before the short signs, or "<=" would be cut into "<" and "=".
    if (std::ranges::count(LongSigns, rest.substr(0, 2)) > 0)
        return cut(Sign, 2);
    if (ShortSigns.find(rest[0]) != std::string_view::npos)
        return cut(Sign, 1);
    if (rest[0] != '"')
        token.Fail("expected a name, a number, a text or a sign");
    // A backslash takes the next character with it, so an escaped quote does not close the text.
    for (size_t i = 1; i < rest.size() && rest[i] != 0; i += rest[i] == '\\' ? 2 : 1)
        if (rest[i] == '"')
            return cut(Text, i + 1);
    token.Fail("expected a closing quote on this line");
}

} // namespace

void CToken::Fail(const std::string& message) const
{
    throw CCompileError(file->name + ':' + std::to_string(line) + ':' + std::to_string(column) + ": " + message);
}

void CToken::FailExpected(const std::string& expected) const
{
    Fail("expected " + expected + ", found " + (kind == End ? "the end of the file" : '\'' + std::string(text) + '\''));
}

std::vector<CToken> Tokenize(const CSourceFile& file)
{
    std::vector<CToken> tokens;
    std::string_view rest = file.text;
    for (int number = 1;; ++number) {
        const std::string_view line = rest.substr(0, rest.find('\n'));
        const auto tokenAt = [&](size_t start) {
            const auto startsCharacter = [](char byte) { return (byte & 0xC0) != 0x80; };
            // Counts characters, not bytes: UTF-8 continuation bytes are left out, so a two-byte
            // letter moves the column by one.
            const int column = 1 + static_cast<int>(std::ranges::count_if(line.substr(0, start), startsCharacter));
            return CToken{ End, line.substr(start), &file, number, column };
        };
        // At the end of the line the search gives npos, which is not below the size and ends the
        // loop. Each cut token has at least one byte, so the loop moves on.
        for (size_t start = 0; (start = line.find_first_not_of(" \t\r", start)) < line.size();) {
            if (line.substr(start).starts_with("//"))
                break;
            start += tokens.emplace_back(CutWord(tokenAt(start))).text.size();
        }
        // No line break is left, so this was the last line. An empty file gives a single End token
        // at 1:1.
        if (line.size() == rest.size()) {
            tokens.push_back(tokenAt(line.size()));
            return tokens;
        }
        rest.remove_prefix(line.size() + 1);
    }
}

// The text must not be empty, as it would match the End token and step past it. A quoted text
// keeps its quotes and so never matches a sign.
bool CTokenReader::TakeIf(std::string_view text)
{
    const bool isThere = next_->text == text;
    next_ += isThere;
    return isThere;
}

const CToken& CTokenReader::Expect(std::string_view text)
{
    if (next_->text != text)
        next_->FailExpected('\'' + std::string(text) + '\'');
    return Take();
}

const CToken& CTokenReader::ExpectName()
{
    if (next_->kind != Name)
        next_->FailExpected("a name");
    return Take();
}

} // namespace Kestrel::Qel
