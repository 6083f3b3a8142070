// The syntax tree of a regular expression. RegExpCompiler.h describes the syntax.
#pragma once

#include "Platform/Machines/Machine.h"

#include <optional>

namespace RegExp {

struct CNode {
    enum class Kind { Characters, Sequence, Alternatives, Repeat };

    Kind kind = Kind::Sequence;
    std::vector<CNode> children{};

    Vsk::CUnicodeSet characters{};
    Machines::Position position = Machines::Position::Normal;

    int minCount = 0;
    std::optional<int> maxCount{};
};

// The most places that a pattern may have once its repeats are written out.
inline constexpr int MaxPlaces = 1023;

CNode Parse(std::u16string_view pattern);

} // namespace RegExp
