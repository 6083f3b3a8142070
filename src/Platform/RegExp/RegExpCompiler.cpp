/*
 * Turns a parsed pattern into a table-driven machine. CPlaces writes the repeats out into numbered
 * places and records which may follow which; SplitIntoClasses cuts the characters into groups that
 * do not overlap; the machine's constructor then makes one node for each set of places that can be
 * reached together. CRegExpState walks that table at run time, holding a node number and the state
 * that goes on after the pattern. For a backward machine the tree is turned round first, so the
 * later steps know nothing of the direction.
 */
#include "Platform/RegExp/RegExpCompiler.h"

#include "Platform/Languages/Unicode.h"
#include "Platform/RegExp/RegExpParser.h"

#include <algorithm>
#include <bitset>
#include <unordered_map>

namespace RegExp {
namespace {

using namespace Machines;

constexpr size_t MaxStates = 4096;
// Repeats of empty groups make no places, so the work has a limit of its own.
constexpr int MaxExpansions = 100'000;

// Place 0 stands before the first character.
using PlaceSet = std::bitset<MaxPlaces + 1>;

// The pattern with its repeats written out: one place for each character that it can read, and for each place those
// that may follow it (Glushkov's automaton).
class CPlaces {
public:
    // Index 0 stands for the start and has no node. The pointers lead into the caller's tree,
    // which must outlive this object.
    std::vector<const CNode*> nodes{ nullptr };
    std::vector<PlaceSet> followers{ PlaceSet() };
    PlaceSet finals;

    explicit CPlaces(const CNode& root)
    {
        // The start acts as a place that has just been read: linking it to the pattern's first
        // places makes them its followers. If the pattern can be empty, place 0 stays among the
        // finals and the empty word matches.
        Fragment whole{ .last = PlaceSet(1), .isNullable = false };
        Append(whole, Expand(root));
        finals = whole.last;
    }

private:
    struct Fragment {
        PlaceSet first{};
        PlaceSet last{};
        bool isNullable = true;
    };

    int expansions_ = 0;

    void Link(const PlaceSet& from, const PlaceSet& to)
    {
        for (size_t place = 0; place < followers.size() && to.any(); ++place)
            if (from[place])
                followers[place] |= to;
    }

    // Joins tail behind head. For x*y, with x at place 1 and y at 2, 2 follows 1, first becomes
    // {1, 2} because x* can be skipped, and last is {2}.
    void Append(Fragment& head, const Fragment& tail)
    {
        Link(head.last, tail.first);
        if (head.isNullable)
            head.first |= tail.first;
        head.last = tail.isNullable ? head.last | tail.last : tail.last;
        head.isNullable &= tail.isNullable;
    }

    Fragment Expand(const CNode& node)
    {
        Vsk::Check(++expansions_ <= MaxExpansions, ERR_REGEXP_TOO_COMPLEX);
        Fragment fragment{ .isNullable = node.kind == CNode::Kind::Sequence };
        switch (node.kind) {
        case CNode::Kind::Characters:
            // nodes already holds the entry for place 0, so its size is the number of the new
            // place, at most 1023.
            Vsk::Check(nodes.size() <= MaxPlaces, ERR_REGEXP_TOO_COMPLEX);
            fragment.first = fragment.last.set(nodes.size());
            nodes.push_back(&node);
            followers.emplace_back();
            break;
        case CNode::Kind::Sequence:
            for (const CNode& child : node.children)
                Append(fragment, Expand(child));
            break;
        case CNode::Kind::Alternatives:
            for (const CNode& child : node.children) {
                const Fragment branch = Expand(child);
                fragment = { fragment.first | branch.first, fragment.last | branch.last,
                             fragment.isNullable || branch.isNullable };
            }
            break;
        case CNode::Kind::Repeat:
            return ExpandRepeat(node);
        }
        return fragment;
    }

    // Writes the item out copy by copy, each with places of its own. x{2,5} gives five copies, of
    // which the last three can be skipped; x{2,} gives two, the second of which may follow itself;
    // x{0} gives none and matches the empty text.
    Fragment ExpandRepeat(const CNode& node)
    {
        Fragment whole;
        const int copies = node.maxCount.value_or(std::max(node.minCount, 1));
        for (int copy = 1; copy <= copies; ++copy) {
            Fragment item = Expand(node.children.front());
            if (!node.maxCount && copy == copies)
                Link(item.last, item.first);
            item.isNullable |= copy > node.minCount;
            Append(whole, item);
        }
        return whole;
    }
};

bool ReadsOnly(const CNode& node, const Vsk::CUnicodeSet& characters)
{
    if (node.kind == CNode::Kind::Characters)
        return characters.Contains(node.characters);
    return std::ranges::all_of(node.children, [&](const CNode& child) { return ReadsOnly(child, characters); });
}

// Numbers run from left to right in every language, so they stay as they are.
void TurnRound(CNode& node)
{
    static const Vsk::CUnicodeSet signs(u".,:/+-");
    static const Vsk::CUnicodeSet numbers = signs | Vsk::CUnicodeSet(u"0123456789%$€£₪٠١٢٣٤٥٦٧٨٩۰۱۲۳۴۵۶۷۸۹");
    const auto isNumber = [](const CNode& part) { return ReadsOnly(part, numbers); };
    // A part counts as digits once it can read something besides signs, so % and $ count too.
    const auto isDigits = [](const CNode& part) { return ReadsOnly(part, numbers) && !ReadsOnly(part, signs); };
    if (isNumber(node))
        return;
    std::ranges::for_each(node.children, TurnRound);
    if (node.kind != CNode::Kind::Sequence)
        return;
    std::ranges::reverse(node.children);
    // The reversal has turned the numbers as well, so each run is turned back: ab12 becomes 21ba
    // and then 12ba.
    for (auto end = node.children.begin(); end != node.children.end();) {
        const auto start = std::find_if(end, node.children.end(), isDigits);
        end = std::find_if_not(start, node.children.end(), isNumber);
        // A sign at the edge of a number belongs to the text beside it.
        const auto behindDigits =
            std::find_if(std::reverse_iterator(end), std::reverse_iterator(start), isDigits).base();
        // a-12 has become 21-a; only 21 is turned back, which gives 12-a.
        std::reverse(start, behindDigits);
    }
}

// Characters that no part of the pattern tells apart.
struct CSymbolClass {
    Position position;
    Vsk::CUnicodeSet characters;
    PlaceSet places;
};

// Keeps the classes of one position free of overlap, so a character lies in at most one of them.
// With a-z at place 1 and a-f at place 2, g-z is split off with place 1, and a-f keeps places 1
// and 2. Characters outside the given letters drop out here, and a place left with none can never
// be read.
std::vector<CSymbolClass> SplitIntoClasses(const CPlaces& places, const CPositionSets* letters)
{
    std::vector<CSymbolClass> classes;
    for (size_t place = 1; place < places.nodes.size(); ++place) {
        const CNode& node = *places.nodes[place];
        Vsk::CUnicodeSet rest =
            letters ? node.characters & (*letters)[static_cast<int>(node.position)] : node.characters;
        // count is fixed beforehand, as the pieces split off in the loop share nothing with rest.
        for (size_t i = 0, count = classes.size(); i < count; ++i) {
            if (classes[i].position != node.position || !classes[i].characters.Intersects(rest))
                continue;
            // The split must come before the class is narrowed, or its other characters would be
            // lost.
            if (!rest.Contains(classes[i].characters))
                classes.push_back({ node.position, classes[i].characters - rest, classes[i].places });
            classes[i].characters &= rest;
            classes[i].places.set(place);
            rest -= classes[i].characters;
        }
        if (!rest.IsEmpty())
            classes.push_back({ node.position, rest, PlaceSet().set(place) });
        Vsk::Check(classes.size() <= MaxPlaces, ERR_REGEXP_TOO_COMPLEX);
    }
    return classes;
}

class CRegExpMachine final : public IMachine {
public:
    struct Transition {
        uint16_t symbolClass;
        uint16_t target;
    };

    struct Node {
        bool isFinal = false;
        std::vector<Transition> transitions;
    };

    CRegExpMachine(const CPlaces& places, const CPositionSets* letters, bool unknownMatchesAny);

    StatePtr CreateInitialState(StatePtr continuation) const override;
    bool IsDeterministic() const override { return true; }
    CPositionSets GetAllowedCharacters() const override;

    const Node& GetNode(int index) const { return nodes_[index]; }
    bool Reads(Transition transition, std::u16string_view alternatives, Position position) const;

private:
    std::vector<CSymbolClass> classes_;
    std::vector<Node> nodes_;
    bool unknownMatchesAny_;
};

// Holds the machine by reference, so the machine must outlive its states.
class CRegExpState final : public IMachineState {
public:
    CRegExpState(const CRegExpMachine& machine, int node, StatePtr continuation)
        : machine_(machine), node_(node), continuation_(std::move(continuation))
    {
    }

    void Advance(std::u16string_view alternatives, Position position, CStateSet& successors) const override
    {
        const CRegExpMachine::Node& node = machine_.GetNode(node_);
        // A cell with several alternatives can fit several transitions, and each of those gives a
        // successor.
        for (const CRegExpMachine::Transition transition : node.transitions)
            if (machine_.Reads(transition, alternatives, position))
                successors.AddState(Vsk::MakeObject<CRegExpState>(machine_, transition.target, continuation_));
        // The pattern may end before this cell, so the cell is also offered to whatever follows
        // the pattern.
        if (node.isFinal && continuation_)
            continuation_->Advance(alternatives, position, successors);
    }

    bool IsFinal() const override
    {
        return machine_.GetNode(node_).isFinal && (!continuation_ || continuation_->IsFinal());
    }
    const void* GetOwner() const override { return &machine_; }

    bool IsEqual(const IMachineState& other) const override
    {
        const auto& state = static_cast<const CRegExpState&>(other);
        return node_ == state.node_ && continuation_ == state.continuation_;
    }

private:
    const CRegExpMachine& machine_;
    int node_;
    StatePtr continuation_;
};

// Each node stands for a set of places that some text leads to.
CRegExpMachine::CRegExpMachine(const CPlaces& places, const CPositionSets* letters, bool unknownMatchesAny)
    : classes_(SplitIntoClasses(places, letters)), unknownMatchesAny_(unknownMatchesAny)
{
    // nodes_[i] belongs to sets[i]. New sets are appended while the loop runs, and it ends when
    // each has its node.
    std::vector<PlaceSet> sets{ PlaceSet(1) };
    std::unordered_map<PlaceSet, uint16_t> numbers;
    while (nodes_.size() < sets.size()) {
        // A copy, because sets may move in memory when it grows.
        const PlaceSet current = sets[nodes_.size()];
        PlaceSet reachable;
        for (size_t place = 0; place < places.followers.size(); ++place)
            if (current[place])
                reachable |= places.followers[place];
        Node& node = nodes_.emplace_back();
        node.isFinal = (current & places.finals).any();
        for (size_t symbolClass = 0; symbolClass < classes_.size(); ++symbolClass) {
            // For ab|ac, a leads to places 1 and 3 at once, so both branches share one node and
            // the next character decides between them.
            const PlaceSet target = reachable & classes_[symbolClass].places;
            if (target.none())
                continue;
            // The start set is not entered in numbers: no class contains place 0, so nothing leads
            // back to it.
            const auto [entry, isNew] = numbers.try_emplace(target, static_cast<uint16_t>(sets.size()));
            if (isNew)
                sets.push_back(target);
            node.transitions.push_back({ static_cast<uint16_t>(symbolClass), entry->second });
        }
        // This limit also keeps the node numbers within uint16_t.
        Vsk::Check(sets.size() <= MaxStates, ERR_REGEXP_TOO_COMPLEX);
    }
}

StatePtr CRegExpMachine::CreateInitialState(StatePtr continuation) const
{
    return Vsk::MakeObject<CRegExpState>(*this, 0, std::move(continuation));
}

CPositionSets CRegExpMachine::GetAllowedCharacters() const
{
    CPositionSets allowed;
    for (const CSymbolClass& symbolClass : classes_) {
        Vsk::CUnicodeSet& characters = allowed[static_cast<int>(symbolClass.position)];
        characters |= symbolClass.characters;
        if (unknownMatchesAny_)
            characters.Add(Unicode::UnknownSymbol);
    }
    return allowed;
}

bool CRegExpMachine::Reads(Transition transition, std::u16string_view alternatives, Position position) const
{
    const CSymbolClass& symbolClass = classes_[transition.symbolClass];
    return symbolClass.position == position
           && (symbolClass.characters.HasOneOf(alternatives)
               || (unknownMatchesAny_ && alternatives.find(Unicode::UnknownSymbol) != alternatives.npos));
}

} // namespace

MachinePtr Compile(std::u16string_view pattern, const CPositionSets* letters, bool unknownMatchesAny, bool isBackward)
{
    CNode tree = Parse(pattern);
    // Must come before the places are numbered, since the followers are taken from the order of
    // the tree.
    if (isBackward)
        TurnRound(tree);
    // The tree need only live through this call: the machine keeps its own character sets and no
    // pointers to nodes.
    return Vsk::MakeObject<CRegExpMachine>(CPlaces(tree), letters, unknownMatchesAny);
}

} // namespace RegExp
