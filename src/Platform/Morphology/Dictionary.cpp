/*
 * Compiles word lists into a compact automaton, and loads and walks the result. A list is sorted
 * and freed of duplicates, its words are turned into byte labels, and the dawgdic library builds
 * an array of units from them, stored behind a header and a checksum. Load reads the parts in the
 * order in which CompileDictionary writes them, so the two must change together. Follow, GetWeight
 * and GetSuccessors work directly on the stored units, and ForEachWord and TurnRound are built on
 * them.
 */
#include "Platform/Morphology/Dictionary.h"

#include "Platform/Languages/NameList.h"
#include "Platform/Vsk/Strings.h"

#include <Kestrel/Utf8.h>

#include <algorithm>
#include <dawgdic/dawg-builder.h>
#include <dawgdic/dictionary-builder.h>

namespace Morphology {
namespace {

constexpr uint32_t Magic = 0x4349444B; // "KDIC"
constexpr int FormatVersion = 1;
// In UTF-16 units. It limits the words of a list and also the depth to which ForEachWord descends.
constexpr size_t MaxWordLength = 255;

using Unit = dawgdic::DictionaryUnit;

// The automaton's labels are bytes: those of each UTF-16 unit in the manner of UTF-8, which keeps the order.
struct Labels {
    uint8_t bytes[3];
    size_t count;

    explicit Labels(char16_t unit) : count(unit < 0x80 ? 1 : unit < 0x800 ? 2 : 3)
    {
        constexpr uint8_t LeadMarks[] = { 0, 0x00, 0xC0, 0xE0 };
        // The trailing bytes are filled from the last one back, six bits each, and what is left
        // goes under the lead mark. For é, U+00E9, the count is 2: the last byte is 0x80 | 0x29 =
        // 0xA9, the rest is 3, and the first byte is 0xC3. Each half of a surrogate pair is
        // encoded alone, in three bytes.
        for (size_t i = count - 1; i > 0; --i, unit >>= 6)
            bytes[i] = 0x80 | (unit & 0x3F);
        bytes[0] = static_cast<uint8_t>(LeadMarks[count] | unit);
    }
};

// The library's own reader trusts its offsets. Outside the array this one finds a unit that matches no label.
Unit UnitAt(std::span<const uint8_t> units, uint32_t index)
{
    Unit unit;
    if (index < units.size() / sizeof(Unit))
        std::memcpy(static_cast<void*>(&unit), &units[index * sizeof(Unit)], sizeof(Unit));
    else
        unit.set_value(0);
    return unit;
}

// Takes eight bytes at a time and the remainder singly: 20 bytes make two words and four single
// steps. The rotation makes the order of the words count, and the length is the starting value.
uint64_t Checksum(std::span<const uint8_t> bytes)
{
    constexpr uint64_t Multiplier = 0x9E3779B97F4A7C15;
    uint64_t sum = bytes.size();
    for (; bytes.size() >= sizeof(sum); bytes = bytes.subspan(sizeof(sum))) {
        uint64_t word;
        std::memcpy(&word, bytes.data(), sizeof(word));
        sum = std::rotl(sum, 7) + word * Multiplier;
    }
    for (const uint8_t byte : bytes)
        sum = std::rotl(sum, 7) + byte * Multiplier;
    return sum;
}

// Sorted, and each word once with its greatest weight. There may be ten million words, so all lie in one text.
class CWordList {
public:
    struct CEntry {
        std::u16string_view word;
        int weight;
    };

    CWordList(std::string_view list, const std::string& name)
    {
        constexpr std::string_view ByteOrderMark = "\xEF\xBB\xBF";
        if (list.starts_with(ByteOrderMark))
            list.remove_prefix(ByteOrderMark.size());
        // UTF-16 never has more units than UTF-8 has bytes, so the words stay where they are.
        text_.reserve(list.size());
        entries_.reserve(std::ranges::count(list, '\n') + 1);
        while (!list.empty()) {
            // Either character ends a line, so "\r\n" yields an empty line between the two, which
            // is skipped.
            const std::string_view line = list.substr(0, list.find_first_of("\r\n"));
            list.remove_prefix(std::min(line.size() + 1, list.size()));
            if (!Vsk::Trim(line).empty())
                Add(Vsk::Trim(line), name);
        }
        std::ranges::sort(
            entries_,
            [](const CEntry& x, const CEntry& y) { return std::tie(x.word, y.weight) < std::tie(y.word, x.weight); });
        const auto haveOneWord = [](const CEntry& x, const CEntry& y) { return x.word == y.word; };
        entries_.erase(std::unique(entries_.begin(), entries_.end(), haveOneWord), entries_.end());
    }

    const std::vector<CEntry>& Entries() const { return entries_; }

private:
    void Add(std::string_view line, const std::string& name)
    {
        const size_t tab = line.find('\t');
        const std::u16string word = Vsk::FromUtf8(Vsk::Trim(line.substr(0, tab)));
        // A word without a tab gets the full weight. A weight that is not a number becomes 0 and
        // fails the check below.
        const int weight =
            tab == line.npos ? FullWeight : Languages::TryParseNumber(Vsk::Trim(line.substr(tab))).value_or(0);
        // Control characters are refused, and with them the zero unit, whose label the automaton
        // keeps for weights.
        const bool isText = std::ranges::none_of(word, [](char16_t unit) { return unit < u' ' || unit == u'\uFFFD'; });
        Vsk::Check(isText && word.size() <= MaxWordLength && weight > 0 && weight <= FullWeight, ERR_BAD_WORD_LIST,
                   name);
        const size_t start = text_.size();
        text_ += word;
        entries_.push_back({ std::u16string_view(text_).substr(start), weight });
    }

    std::u16string text_;
    std::vector<CEntry> entries_;
};

} // namespace

CDictionary::CDictionary(const std::string& path) : file_(path), path_(path)
{
    Load(file_->Bytes());
}

CDictionary::CDictionary(std::vector<uint8_t> bytes, std::string name)
    : memory_(std::move(bytes)), path_(std::move(name))
{
    Load(memory_);
}

void CDictionary::Load(std::span<const uint8_t> bytes)
{
    Vsk::CArchive archive(bytes, path_);
    archive.Require(archive.Read<uint32_t>() == Magic);
    archive.SerializeVersion(FormatVersion);
    const auto checksum = archive.Read<uint64_t>();
    // The sum covers everything after itself, and it is compared before the language, the alphabet
    // and the units are read.
    archive.Require(checksum == Checksum(bytes.subspan(archive.Position())));
    language_ = archive.Read<Languages::LanguageId>();
    alphabet_ = Vsk::CUnicodeSet(archive.ReadUnicodeString());
    units_ = archive.ReadBytes(archive.ReadCount(sizeof(Unit)) * sizeof(Unit));
}

std::optional<CDictionary::Node> CDictionary::Follow(Node node, char16_t character) const
{
    // Label 0 leads to the unit that holds a word's weight, not to a further letter.
    if (character == 0)
        return std::nullopt;
    const Labels labels(character);
    for (const uint8_t label : std::span(labels.bytes, labels.count)) {
        // A child lies at the node's index XOR its offset XOR the label. The unit there belongs to
        // this node only if it bears the same label, which is why each step is checked. A
        // character takes one to three steps, and the nodes between them are not handed out.
        node ^= UnitAt(units_, node).offset() ^ label;
        if (UnitAt(units_, node).label() != label)
            return std::nullopt;
    }
    return node;
}

int CDictionary::GetWeight(Node node) const
{
    const Unit unit = UnitAt(units_, node);
    // The weight lies where label 0 leads, at the node XOR its offset. A node without a leaf ends
    // no word and weighs 0. The cap keeps a stored value from exceeding the full weight.
    return unit.has_leaf() ? std::min(UnitAt(units_, node ^ unit.offset()).value(), FullWeight) : 0;
}

std::vector<CDictionary::CSuccessor> CDictionary::GetSuccessors(Node node) const
{
    std::vector<CSuccessor> successors;
    const auto add = [&](int character, Node next) {
        successors.push_back({ static_cast<char16_t>(character), next });
    };
    // A node has no list of its children, so every label in the range is tried and the units that
    // bear their own label are kept.
    const auto forEachLabel = [this](Node from, int first, int last, const auto& visit) {
        const Node base = from ^ UnitAt(units_, from).offset();
        for (int label = first; label <= last; ++label)
            if (UnitAt(units_, base ^ label).label() == static_cast<uint32_t>(label))
                visit(label, base ^ label);
    };
    const auto forEachLastByte = [&](int bits, Node from) {
        // The bits gathered so far move up by six and the last byte fills the gap: 3 and 0xA9 give
        // 0xE9.
        forEachLabel(from, 0x80, 0xBF, [&](int label, Node next) { add(bits << 6 | (label & 0x3F), next); });
    };
    // The ranges follow the lengths of the encoding: one byte, then a lead with five bits, then a
    // lead with four bits and a middle byte. Label 0 is left out because it marks a weight.
    // Successors thus come in ascending order of character.
    forEachLabel(node, 0x01, 0x7F, add);
    forEachLabel(
        node, 0xC0, 0xDF, [&](int lead, Node next) { forEachLastByte(lead & 0x1F, next); });
    forEachLabel(node, 0xE0, 0xEF, [&](int lead, Node next) {
        forEachLabel(next, 0x80, 0xBF,
                     [&](int middle, Node last) { forEachLastByte((lead & 0x0F) << 6 | (middle & 0x3F), last); });
    });
    return successors;
}

void CDictionary::ForEachWord(const std::function<void(std::u16string_view, int)>& visit) const
{
    std::u16string word;
    const auto descend = [&](const auto& self, Node node) -> void {
        // Damaged units could link back to an earlier node, and this check ends a descent that
        // would otherwise go on for ever.
        Vsk::Check(word.size() <= MaxWordLength, Vsk::ERR_BAD_ARCHIVE, path_);
        // A word is visited before the longer words that begin with it. The view shows the shared
        // buffer, which changes as the walk goes on, so a visitor that keeps the word must copy
        // it.
        if (const int weight = GetWeight(node); weight > 0)
            visit(word, weight);
        for (const auto& [character, next] : GetSuccessors(node)) {
            word.push_back(character);
            self(self, next);
            word.pop_back();
        }
    };
    descend(descend, Root);
}

std::vector<uint8_t> CompileDictionary(std::string_view list, Languages::LanguageId language, const std::string& name)
{
    dawgdic::DawgBuilder builder;
    Vsk::CUnicodeSet alphabet;
    const CWordList words(list, name);
    // The builder accepts keys only in ascending byte order. The list is sorted by UTF-16 unit,
    // and the labels keep that order.
    for (const CWordList::CEntry& entry : words.Entries()) {
        std::string key;
        for (const char16_t unit : entry.word) {
            const Labels labels(unit);
            key.append(labels.bytes, labels.bytes + labels.count);
        }
        VSK_ASSERT(builder.Insert(key.data(), key.size(), entry.weight));
        alphabet.Add(entry.word);
    }
    dawgdic::Dawg graph;
    dawgdic::Dictionary automaton;
    VSK_ASSERT(builder.Finish(&graph) && dawgdic::DictionaryBuilder::Build(graph, &automaton));

    // The body is written separately first, because its checksum stands before it in the file.
    Vsk::CArchive body;
    body.Write<Languages::LanguageId>(language);
    body.WriteUnicodeString(alphabet.ToString());
    // The count is in units, as Load expects, while the bytes that follow are measured by
    // total_size.
    body.Write<int32_t>(static_cast<int32_t>(automaton.size()));
    body.WriteBytes({ reinterpret_cast<const uint8_t*>(automaton.units()), automaton.total_size() });

    Vsk::CArchive file;
    file.Write<uint32_t>(Magic);
    file.SerializeVersion(FormatVersion);
    file.Write<uint64_t>(Checksum(body.Bytes()));
    file.WriteBytes(body.Bytes());
    return { file.Bytes().begin(), file.Bytes().end() };
}

std::vector<uint8_t> TurnRound(const CDictionary& dictionary)
{
    std::string list;
    // Turned words no longer come in sorted order, so they go back into a list, each with its
    // weight after a tab, and CompileDictionary sorts them afresh.
    dictionary.ForEachWord([&](std::u16string_view word, int weight) {
        list += Vsk::ToUtf8(Languages::ToPrintOrder(word, true)) + '\t' + std::to_string(weight) + '\n';
    });
    return CompileDictionary(list, dictionary.GetLanguage(), dictionary.Path());
}

} // namespace Morphology
