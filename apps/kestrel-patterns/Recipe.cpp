/*
 * Turns the text of a recipe into the sets that patterns and checks are made from. ReadRecipe maps
 * the file and hands the words of each line to one CRecipeReader, where a section header selects
 * the handler for the lines below it. Sections of faces, characters and shapes fill named groups,
 * and the sections of sets mix these by name, so a group must stand above its first use. Group
 * names and words are views into the mapped file, which has to outlive the reader; the finished
 * recipe holds strings of its own.
 */
#include "Recipe.h"

#include "Platform/Vsk/Files.h"
#include "Platform/Vsk/Strings.h"
#include <Kestrel/Utf8.h>

#include <algorithm>
#include <charconv>
#include <map>

namespace Kestrel {
namespace {

using CWords = std::span<const std::string_view>;
// The keys own no characters. Those of the constant tables are literals, and those of the reader's
// groups point into the recipe's text.
template <class Value>
using CNamed = std::map<std::string_view, Value>;

const CNamed<GlyphTrait> Traits = {
    { "any", GlyphTrait::Any },        { "italic", GlyphTrait::Italic }, { "one-storey", GlyphTrait::OneStorey },
    { "plain", GlyphTrait::Plain },    { "tailed", GlyphTrait::Tailed }, { "short", GlyphTrait::Short },
    { "crossed", GlyphTrait::Crossed }
};
const CNamed<GlyphForm> Forms = { { "old-style", GlyphForm::OldStyleFigure },
                                  { "lining", GlyphForm::LiningFigure },
                                  { "small-capital", GlyphForm::SmallCapital } };
const CNamed<PrintEffect> Effects = { { "none", PrintEffect::None },
                                      { "straightened", PrintEffect::Straightened },
                                      { "underlined", PrintEffect::Underlined },
                                      { "dot-matrix", PrintEffect::DotMatrix },
                                      { "fax", PrintEffect::Fax },
                                      { "joined-bars", PrintEffect::JoinedBars } };
// The tables of member pointers let ReadSetting store a value by its key, so another setting of
// the same type needs only another entry.
const CNamed<CInterval CPrintConditions::*> PrintIntervals = { { "x-height", &CPrintConditions::xHeightPixels },
                                                               { "ink-spread", &CPrintConditions::inkSpread },
                                                               { "blur", &CPrintConditions::blur },
                                                               { "threshold", &CPrintConditions::threshold },
                                                               { "grain", &CPrintConditions::grain },
                                                               { "blotches", &CPrintConditions::blotches } };
const CNamed<float CPrintConditions::*> PrintNumbers = {
    { "odd-sizes", &CPrintConditions::oddSizeShare }, { "distortion", &CPrintConditions::distortion },
    { "worn", &CPrintConditions::wornShare },         { "capital-lines", &CPrintConditions::capitalLineShare },
    { "broken", &CPrintConditions::brokenShare },     { "touching", &CPrintConditions::touchingShare },
    { "flawless", &CPrintConditions::flawlessShare }
};
// ReadSetting tries this table last and through Find, so this is where a misspelt key ends in an
// error.
const CNamed<float CSampleSet::*> SetNumbers = { { "samples", &CSampleSet::samples },
                                                 { "patterns", &CSampleSet::patterns },
                                                 { "non-characters", &CSampleSet::nonCharacters },
                                                 { "difference-patterns", &CSampleSet::differencePatterns } };

// Serves the groups as well as the constant tables, so a group that is named before it has been
// read is an unknown name.
template <class Value>
const Value& Find(const CNamed<Value>& table, std::string_view name)
{
    const auto found = table.find(name);
    if (found == table.end())
        throw std::runtime_error("unknown name \"" + std::string(name) + '"');
    return found->second;
}

std::string_view WordAt(CWords words, size_t index)
{
    if (index >= words.size())
        throw std::runtime_error("the line is too short");
    return words[index];
}

// The whole word must be a number: for "12px" parsing stops at the p, short of the end, and the
// line is refused.
float NumberAt(CWords words, size_t index)
{
    const std::string_view word = WordAt(words, index);
    float number = 0;
    if (std::from_chars(word.begin(), word.end(), number).ptr != word.end())
        throw std::runtime_error('"' + std::string(word) + "\" is not a number");
    return number;
}

std::u32string ToText(std::string_view word)
{
    const std::u16string text = Vsk::FromUtf8(word);
    return { text.begin(), text.end() };
}

// Joins the named groups, each scaled by the number after its name.
template <class Item>
std::vector<Item> Mix(const CNamed<std::vector<Item>>& groups, CWords words, float Item::*weight)
{
    // The words come in pairs of a group and a factor. With "A 2 B 0.5", an item of weight 3 in A
    // enters the mix with 6, and one of weight 4 in B with 2.
    std::vector<Item> mixed;
    for (size_t i = 0; i < words.size(); i += 2) {
        // The item is a copy, so the group keeps its own weights for the next set that names it.
        for (Item item : Find(groups, words[i])) {
            item.*weight *= NumberAt(words, i + 1);
            mixed.push_back(std::move(item));
        }
    }
    return mixed;
}

class CRecipeReader {
public:
    void ReadLine(CWords words);
    // Empties the reader, so it is called once, after the last line.
    CRecipe TakeRecipe() { return std::move(recipe_); }

private:
    using Handler = void (CRecipeReader::*)(CWords);

    CRecipe recipe_;
    // Sections that repeat a kind and a name add to the same group.
    CNamed<std::vector<CFace>> faces_;
    CNamed<std::vector<CCharacter>> characters_;
    CNamed<std::vector<CShapeRule>> shapes_;
    std::string_view sectionName_;
    // Null until the first header, which is how ReadLine knows that an entry stands outside any
    // section.
    Handler readEntry_ = nullptr;
    // Points into one of the recipe's vectors, so appending a set there can leave it dangling.
    // Both places that append assign it anew. It is null in the sections of groups, and in an
    // addition until the first "to".
    CSampleSet* set_ = nullptr;
    // The settings of an addition that hold in all the sets that it is made to.
    std::vector<std::vector<std::string_view>> commonSettings_;

    void StartSection(std::string_view kind, std::string_view name);
    void ReadFaces(CWords words);
    void ReadCharacters(CWords words);
    void ReadShapeRule(CWords words);
    void ReadSetting(CWords words);
    void ReadAddition(CWords words);
};

void CRecipeReader::ReadLine(CWords words)
{
    if (words.empty() || words[0].starts_with('#'))
        return;
    // A header is exactly two words: "[patterns Italic]" gives the kind "patterns" and the name
    // "Italic". A name therefore cannot contain a space.
    if (words.size() == 2 && words[0].starts_with('[') && words[1].ends_with(']'))
        StartSection(words[0].substr(1), words[1].substr(0, words[1].size() - 1));
    else if (readEntry_ != nullptr)
        (this->*readEntry_)(words);
    else
        throw std::runtime_error("a section must come first");
}

void CRecipeReader::StartSection(std::string_view kind, std::string_view name)
{
    static const CNamed<Handler> handlers = {
        { "faces", &CRecipeReader::ReadFaces },       { "characters", &CRecipeReader::ReadCharacters },
        { "shapes", &CRecipeReader::ReadShapeRule },  { "patterns", &CRecipeReader::ReadSetting },
        { "addition", &CRecipeReader::ReadAddition }, { "samples", &CRecipeReader::ReadSetting }
    };
    // The handler also tells the steps below whether the section describes a set. An unknown kind
    // throws here, before the state of the last section is touched.
    readEntry_ = Find(handlers, kind);
    sectionName_ = name;
    set_ = nullptr;
    commonSettings_.clear();
    // Pattern sets and sample sets are written alike and differ only in the list that they join.
    if (readEntry_ == &CRecipeReader::ReadSetting)
        set_ = &(kind == "patterns" ? recipe_.patternSets : recipe_.sampleSets)
                    .emplace_back(CSampleSet{ std::string(name) });
}

void CRecipeReader::ReadFaces(CWords words)
{
    // A line is a share, perhaps the word "narrowed", and then file names that all get that share.
    const bool isNarrowed = WordAt(words, 1) == "narrowed";
    for (const std::string_view word : words.subspan(isNarrowed ? 2 : 1)) {
        std::string fileName(word);
        // Words are split at spaces, so a file name writes its own spaces as tildes.
        std::ranges::replace(fileName, '~', ' ');
        faces_[sectionName_].push_back({ fileName, NumberAt(words, 0), isNarrowed });
    }
}

// A line is a frequency, perhaps "mark-of", and then characters. The name of a form holds for the
// characters after it up to the end of the line: in "1 a small-capital b", a is regular and b is a
// small capital.
void CRecipeReader::ReadCharacters(CWords words)
{
    GlyphForm form = GlyphForm::Regular;
    const bool isMarkOnly = WordAt(words, 1) == "mark-of";
    for (const std::string_view word : words.subspan(isMarkOnly ? 2 : 1))
        if (Forms.contains(word))
            form = Forms.at(word);
        else
            characters_[sectionName_].push_back({ ToText(word), form, NumberAt(words, 0), isMarkOnly });
}

void CRecipeReader::ReadShapeRule(CWords words)
{
    // The grapheme comes first, then the trait, then the texts. Asking for the trait proves that
    // there are two words, which the subspan below relies on.
    CShapeRule rule{ .trait = Find(Traits, WordAt(words, 1)), .grapheme = std::string(words[0]) };
    std::ranges::transform(words.subspan(2), std::back_inserter(rule.texts), ToText);
    shapes_[sectionName_].push_back(std::move(rule));
}

void CRecipeReader::ReadSetting(CWords words)
{
    const std::string_view key = words[0];
    // Copies a whole set that was read earlier, so it belongs at the top of a section: settings
    // above it are overwritten, and those below it change the copy.
    if (key == "like") {
        *set_ = recipe_.GetSet(WordAt(words, 1));
        // The copy brought the other set's name and addition along, and with them its title.
        set_->name = sectionName_;
        set_->addition.clear();
    } else if (key == "faces") {
        set_->faces = Mix(faces_, words.subspan(1), &CFace::share);
    } else if (key == "characters") {
        set_->characters = Mix(characters_, words.subspan(1), &CCharacter::frequency);
    } else if (key == "shapes") {
        // A list of shapes replaces the rules that "like" or the base of an addition brought in,
        // rather than adding to them.
        set_->shapeRules.clear();
        for (const std::string_view name : words.subspan(1))
            std::ranges::copy(Find(shapes_, name), std::back_inserter(set_->shapeRules));
    } else if (key == "seed") {
        set_->seed = static_cast<uint64_t>(NumberAt(words, 1));
    } else if (key == "effect") {
        set_->print.effect = Find(Effects, WordAt(words, 1));
    } else if (PrintIntervals.contains(key)) {
        set_->print.*PrintIntervals.at(key) = { NumberAt(words, 1), NumberAt(words, 2) };
    } else if (PrintNumbers.contains(key)) {
        set_->print.*PrintNumbers.at(key) = NumberAt(words, 1);
    } else {
        set_->*Find(SetNumbers, key) = NumberAt(words, 1);
    }
}

// Settings above the first "to" are held back and replayed for each set that the addition is made
// to; settings below a "to" change that set alone. With "samples 5", "to A", "samples 3", "to B",
// the set for A ends with 3 and the one for B with 5.
void CRecipeReader::ReadAddition(CWords words)
{
    if (words[0] == "to") {
        // GetSet may return a reference into the very vector that grows here, so the set is copied
        // before it is appended. What the addition does not set stays as in the base.
        set_ = &recipe_.patternSets.emplace_back(CSampleSet(recipe_.GetSet(WordAt(words, 1))));
        set_->addition = sectionName_;
        for (const CWords setting : commonSettings_)
            ReadSetting(setting);
    } else if (set_ != nullptr) {
        ReadSetting(words);
    } else {
        // The span ends with the caller's list of words, so the list is copied; the characters
        // stay in the mapped file.
        commonSettings_.emplace_back(words.begin(), words.end());
    }
}

} // namespace

// Pattern sets come first, so they hide a sample set of the same title, and of equal titles in one
// list the earlier wins. An addition is found only by its full title, such as Italic+Greek.
const CSampleSet& CRecipe::GetSet(std::string_view name) const
{
    for (const std::vector<CSampleSet>* sets : { &patternSets, &sampleSets })
        if (const auto found = std::ranges::find(*sets, name, &CSampleSet::GetTitle); found != sets->end())
            return *found;
    throw std::runtime_error("the recipe has no set \"" + std::string(name) + '"');
}

CRecipe ReadRecipe(const std::string& path)
{
    const Vsk::CMappedFile file(path);
    std::string_view text(reinterpret_cast<const char*>(file.Bytes().data()), file.Bytes().size());
    CRecipeReader reader;
    for (int number = 1; !text.empty(); ++number) {
        // The last line may lack its newline; find then returns npos and the line is all that
        // remains.
        const std::string_view line = text.substr(0, text.find('\n'));
        // Removes the newline too, if there is one. Blank lines pass through the loop like others,
        // which keeps the number right for error messages.
        text.remove_prefix(std::min(line.size() + 1, text.size()));
        try {
            reader.ReadLine(Vsk::Split(line));
        } catch (const std::runtime_error& error) {
            throw std::runtime_error(Vsk::Format("%s:%d: %s", path.c_str(), number, error.what()));
        }
    }
    return reader.TakeRecipe();
}

} // namespace Kestrel
