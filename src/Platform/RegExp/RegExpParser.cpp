/*
 * A recursive-descent parser that turns a pattern into a tree of nodes. Alternatives hold
 * sequences, sequences hold items, and a group starts again at the alternatives, with next_ as the
 * one reading point that they all move on. position_ is the superscript or subscript state of the
 * group being read and is stamped on each character node. Mistakes in the syntax go through
 * Require, which adds the place where reading stands, counted from 1.
 */
#include "Platform/RegExp/RegExpParser.h"

#include "Platform/Languages/Unicode.h"
#include "Platform/RegExp/RegExpCompiler.h"

#include <utility>

namespace RegExp {
namespace {

using Kind = CNode::Kind;
using Machines::Position;

constexpr int MaxDepth = 64;
constexpr std::u16string_view SpecialCharacters = u"\\.[](){}|*+?-^";
constexpr std::u16string_view RepeatSigns = u"*+?{";

Vsk::CUnicodeSet Range(char16_t first, char16_t last)
{
    Vsk::CUnicodeSet set;
    set.AddRange(first, last);
    return set;
}

Vsk::CUnicodeSet AnyCharacter()
{
    // Characters below the space and U+FFFD to U+FFFF stay out, so no negated class contains them
    // either.
    return Range(u' ', u'\uFFFC');
}

class CParser {
public:
    explicit CParser(std::u16string_view pattern) : pattern_(pattern) {}

    CNode ParsePattern()
    {
        CNode node = ParseAlternatives();
        // ParseSequence stops at a ) without taking it, so one that closes no group is still there
        // at this point.
        Require(AtEnd(), "unmatched )");
        return node;
    }

private:
    std::u16string_view pattern_;
    size_t next_ = 0;
    int depth_ = 0;
    int placeCount_ = 0;
    Position position_ = Position::Normal;

    bool AtEnd() const { return next_ == pattern_.size(); }
    bool AtOneOf(std::u16string_view signs) const { return !AtEnd() && signs.find(pattern_[next_]) != signs.npos; }

    bool Skip(std::u16string_view text)
    {
        const bool isThere = pattern_.substr(next_).starts_with(text);
        next_ += isThere ? text.size() : 0;
        return isThere;
    }

    void Require(bool isSound, const char* problem) const
    {
        if (!isSound)
            Vsk::GenerateCheck(ERR_BAD_REGEXP, problem + (" at position " + std::to_string(next_ + 1)));
    }

    CNode ParseAlternatives()
    {
        CNode node{ Kind::Alternatives };
        // Runs at least once, so an empty pattern or branch gives an empty sequence.
        do
            node.children.push_back(ParseSequence());
        while (Skip(u"|"));
        return node;
    }

    CNode ParseSequence()
    {
        CNode node{ Kind::Sequence };
        while (!AtEnd() && !AtOneOf(u"|)")) {
            CNode item = ParseItem();
            // Takes one repeat for each item: in x** the second star reaches ParseItem, which
            // reports it.
            node.children.push_back(AtOneOf(RepeatSigns) ? ParseRepeat(std::move(item)) : std::move(item));
        }
        return node;
    }

    CNode ParseItem()
    {
        Require(!AtOneOf(RepeatSigns), "nothing to repeat");
        if (Skip(u"("))
            return ParseGroup();
        Vsk::Check(++placeCount_ <= MaxPlaces, ERR_REGEXP_TOO_COMPLEX);
        CNode node{ .kind = Kind::Characters, .position = position_ };
        node.characters = Skip(u"[") ? ParseClass() : Skip(u".") ? AnyCharacter() : ParseCharacter();
        return node;
    }

    CNode ParseGroup()
    {
        // Bounds the recursion here and in the later walks over the tree.
        Vsk::Check(++depth_ <= MaxDepth, ERR_REGEXP_TOO_COMPLEX);
        const Position outer = position_;
        position_ = Skip(u"?^") ? Position::Superscript : Skip(u"?_") ? Position::Subscript : outer;
        CNode node = ParseAlternatives();
        Require(Skip(u")"), "missing )");
        // An inner plain group takes over the position of the outer one, which holds again behind
        // the closing parenthesis.
        position_ = outer;
        --depth_;
        return node;
    }

    CNode ParseRepeat(CNode item)
    {
        CNode node{ Kind::Repeat };
        node.children.push_back(std::move(item));
        if (Skip(u"+")) {
            node.minCount = 1;
        } else if (Skip(u"?")) {
            node.maxCount = 1;
        } else if (!Skip(u"*") && Skip(u"{")) {
            // For {3} both counts are 3; for {2,} the maximum is taken away again; {2,5} reads a
            // second count.
            node.maxCount = node.minCount = ParseCount();
            if (Skip(u","))
                node.maxCount = AtOneOf(u"}") ? std::nullopt : std::optional(ParseCount());
            Require(node.minCount <= node.maxCount.value_or(MaxPlaces), "the counts are out of order");
            Require(Skip(u"}"), "missing }");
        }
        return node;
    }

    int ParseCount()
    {
        constexpr std::u16string_view Digits = u"0123456789";
        Require(AtOneOf(Digits), "missing count");
        int count = 0;
        while (AtOneOf(Digits)) {
            count = count * 10 + pattern_[next_++] - u'0';
            // Checked after each digit, so count is at most 1023 before the next multiplication
            // and cannot overflow.
            Vsk::Check(count <= MaxPlaces, ERR_REGEXP_TOO_COMPLEX);
        }
        return count;
    }

    Vsk::CUnicodeSet ParseClass()
    {
        const bool isNegated = Skip(u"^");
        Require(!AtOneOf(u"]"), "empty class");
        Vsk::CUnicodeSet set;
        while (!Skip(u"]")) {
            Require(!AtEnd(), "missing ]");
            const Vsk::CUnicodeSet first = ParseCharacter();
            set |= first;
            // A hyphen makes a range only if something other than ] follows it: [a-z] is a range,
            // while [a-] holds a and the hyphen.
            if (pattern_.substr(next_) != u"-" && !pattern_.substr(next_).starts_with(u"-]") && Skip(u"-")) {
                const Vsk::CUnicodeSet last = ParseCharacter();
                // A named class cannot be the end of a range, so [\d-z] is refused.
                Require(first.Count() == 1 && last.Count() == 1 && *first.begin() <= *last.begin(), "wrong range");
                set.AddRange(*first.begin(), *last.begin());
            }
        }
        return isNegated ? AnyCharacter() - set : set;
    }

    // One character, or a named class.
    Vsk::CUnicodeSet ParseCharacter()
    {
        if (Skip(u"\\d"))
            return Range(u'0', u'9');
        if (Skip(u"\\l"))
            return LettersSets::Letters();
        if (Skip(u"\\w"))
            return LettersSets::Letters() | Range(u'0', u'9');
        // The named classes are tried first, because d, l and w are not special characters and
        // would fail here.
        if (Skip(u"\\"))
            Require(AtOneOf(SpecialCharacters), "unknown escape");
        // Signs such as - or ] that have no meaning at this point stand for themselves.
        return Vsk::CUnicodeSet(pattern_.substr(next_++, 1));
    }
};

} // namespace

CNode Parse(std::u16string_view pattern)
{
    return CParser(pattern).ParsePattern();
}

} // namespace RegExp
