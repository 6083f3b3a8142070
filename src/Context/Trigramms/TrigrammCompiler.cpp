#include "Context/Trigramms/TrigrammCompiler.h"

#include "Context/Trigramms/MappedBase32.h"
#include "Graphemes/Languages/CharacterTools.h"
#include "Graphemes/Translations/GlobalTranslationTable.h"
#include "Patterns/Stores/FileMaker.h"
#include "Platform/Vsk/Strings.h"

#include <algorithm>
#include <limits>

namespace Kestrel {
namespace {

using enum TrigrammPlace;

Vsk::CUnicodeSet CloseUnderConversions(Vsk::CUnicodeSet letters, LanguageId language)
{
    for (Vsk::CUnicodeSet before; before != letters;) {
        before = letters;
        for (const char16_t letter : before)
            for (const std::u16string& form : GetWrittenForms(letter, language))
                letters.Add(form);
    }
    return letters;
}

} // namespace

void CTrigrammCompiler::OnTrigram(std::u16string_view text, TrigrammPlace place)
{
    VSK_ASSERT(text.size() == 3);
    if (trigrams_.at(static_cast<int>(place)).insert(std::u16string(text)).second)
        used_.Add(text);
}

std::vector<uint8_t> CTrigrammCompiler::Compile() &&
{
    BuildCharacterSets();
    codes_.Build(counter_, equivalence_, used_ | joiners_ | letters_);
    substitutions_ = BuildSubstitutionRelation(equivalence_, codes_);
    BuildGraphemeStrings();
    BuildTables();
    BuildClasses();
    return Save();
}

void CTrigrammCompiler::BuildCharacterSets()
{
    letters_ = CloseUnderConversions(used_ | (Languages::GetAlphabet(language_) - "."_symbols), language_);
    equivalence_.AddCaseEquivalences(letters_, language_);
    used_ |= "NewLine -"_symbols;
    joiners_ = WordJoiners();
    for (Vsk::CUnicodeSet* set : { &used_, &joiners_, &letters_ })
        equivalence_.ExtendSet(*set);
    // What no word holds needs no code of its own.
    equivalence_.JoinAll(joiners_ - used_);
    equivalence_.JoinAll(letters_ - used_ - joiners_);
}

// A grapheme with several readings gets, at each position, a code that stands for all their letters.
void CTrigrammCompiler::BuildGraphemeStrings()
{
    // The table has the Thai stacks only once they were asked for.
    AddCharacterGraphemes(codes_.Letters());
    const CTranslationTable& table = GetGlobalTranslationTable();
    for (const GridId grid : table.Graphemes()) {
        std::vector<CodeSet> positions;
        for (const CTranslation& translation : table.GetTranslations(grid)) {
            if (IsUserGrid(grid) || translation.flags.Has(TranslationFlag::TextLayerOnly)
                || !translation.ServesLanguage(language_) || !translation.LiesIn(codes_.Letters()))
                continue;
            positions.resize(translation.text.size());
            for (size_t i = 0; i < positions.size(); ++i)
                positions[i].set(codes_[translation.text[i]]);
        }
        for (const CodeSet& codes : positions)
            graphemeCodes_.GetOrCreate(grid) += static_cast<char>(FindOrAddSubstitute(codes));
    }
}

LetterCode CTrigrammCompiler::FindOrAddSubstitute(const CodeSet& codes)
{
    for (LetterCode code = 1; code < counter_.GetCount(); ++code)
        if (codes.count() == 1 ? codes[code] : codes == substitutions_[code])
            return code;
    const LetterCode code = counter_.Allocate();
    substitutions_[code] = codes;
    return code;
}

void CTrigrammCompiler::BuildTables()
{
    for (int place = 0; place < TrigrammPlaceCount; ++place)
        for (const std::u16string& trigram : trigrams_[place])
            tables_[place].AddTrigramms(codes_.Encode(trigram));
    Table(Inner).Merge(Table(First));
    Table(Inner).Merge(Table(Last));
    AddSeparatorTrigrams();
    for (CTrigrammTable& table : tables_) {
        table.AddRepresentations(codes_, language_);
        table.InheritCodes(substitutions_);
    }
}

void CTrigrammCompiler::AddSeparatorTrigrams()
{
    const CodeSet joiner = codes_.GetReprMask(joiners_);
    const CodeSet inWord = codes_.GetReprMask(letters_);
    const CodeSet letter = inWord & ~joiner;
    const CodeSet any = codes_.GetReprMask(used_) | joiner | inWord;
    const CodeSet hyphen = codes_.GetReprMask("-"_symbols);
    const CodeSet newLine = codes_.GetReprMask("NewLine"_symbols);

    const struct {
        TrigrammPlace place;
        const CodeSet &first, &second, &third;
    } rules[] = {
        { Inner, letter, joiner, letter },  { Inner, joiner, letter, any },    { Inner, any, letter, joiner },
        { First, letter, joiner, letter },  { First, letter, letter, joiner }, { Last, joiner, letter, letter },
        { Last, letter, joiner, letter },   { Inner, newLine, inWord, any },   { Inner, hyphen, newLine, inWord },
        { Inner, letter, hyphen, newLine }, { Inner, any, letter, hyphen },    { Inner, inWord, newLine, inWord },
        { Inner, any, inWord, newLine },
    };
    for (const auto& rule : rules)
        Table(rule.place).AddClassTrigramms(rule.first, rule.second, rule.third);
}

void CTrigrammCompiler::BuildClasses()
{
    for (LetterCode code = 0; code < counter_.GetCount(); ++code) {
        const auto same = std::ranges::find_if(codeOfClass_, [&](LetterCode other) {
            return std::ranges::all_of(
                tables_, [&](const CTrigrammTable& table) { return table.AreCodesEquivalent(code, other); });
        });
        classOfCode_[code] = static_cast<uint8_t>(same - codeOfClass_.begin());
        if (same == codeOfClass_.end())
            codeOfClass_.push_back(code);
    }
}

std::vector<uint8_t> CTrigrammCompiler::PackTable(const CTrigrammTable& table, size_t size) const
{
    std::vector<uint8_t> bits(size);
    size_t index = 0;
    for (const LetterCode first : codeOfClass_) {
        for (const LetterCode second : codeOfClass_) {
            for (const LetterCode third : codeOfClass_) {
                bits[index / 8] |= table.Has(first, second, third) << index % 8;
                ++index;
            }
        }
    }
    return bits;
}

std::vector<uint8_t> CTrigrammCompiler::Save() const
{
    std::vector<uint8_t> strings;
    std::vector<uint16_t> stringOffsets;
    for (const GridId grid : graphemeCodes_.Keys()) {
        stringOffsets.resize(grid, CTrigrammHeader::NoClassString);
        stringOffsets.push_back(static_cast<uint16_t>(strings.size()));
        for (const char code : graphemeCodes_[grid])
            strings.push_back(classOfCode_[code]);
        strings.push_back(0);
    }
    VSK_ASSERT(!strings.empty() && strings.size() <= std::numeric_limits<int16_t>::max());
    Vsk::CArchive graphemeTable;
    graphemeTable.WriteArray<uint16_t>(stringOffsets);
    std::vector<uint8_t> characterClasses(CTrigrammHeader::CharacterCount);
    for (const char16_t letter : codes_.Letters())
        characterClasses[letter] = classOfCode_[codes_[letter]];

    CTrigrammHeader header{ .language = language_,
                            .checkValue = CTrigrammHeader::CalculateCheckValue(language_),
                            .classCount = static_cast<int32_t>(codeOfClass_.size()),
                            .graphemeCount = static_cast<int32_t>(stringOffsets.size()) };
    CMappedBase32Builder file;
    const std::string banner = Vsk::Format("\r\n\r\nLanguage data file. Do not edit!\r\n%s build version: %s\r\n\r\n",
                                           FileMaker.product, FileMaker.version);
    file.Append({ reinterpret_cast<const uint8_t*>(banner.data()), banner.size() });
    file.rootOffset = file.Allocate(CTrigrammHeader::Size);
    header.classStrings = file.Append(strings);
    header.graphemeTable = file.Append(graphemeTable.Bytes());
    for (const TrigrammPlace place : { Inner, First, Last }) {
        const int index = static_cast<int>(place);
        header.tables[index] = file.Append(PackTable(tables_[index], header.GetTableSize()));
    }
    header.characterClasses = file.Append(characterClasses);

    Vsk::CArchive record;
    header.Write(record);
    file.Fill(file.rootOffset, record.Bytes());
    return std::move(file).Finish();
}

std::vector<uint8_t> CompileTrigramms(const Morphology::CDictionary& dictionary)
{
    constexpr int MinWeight = 75;
    const LanguageId language = dictionary.GetLanguage();
    const Vsk::CUnicodeSet alphabet = Languages::GetAlphabet(language) | "' -"_symbols;
    CTrigrammCompiler compiler(language);
    const bool isRightToLeft = Languages::IsRightToLeft(language);
    // Some dictionaries trust none of their words fully.
    int highest = 0;
    dictionary.ForEachWord([&](std::u16string_view, int weight) { highest = std::max(highest, weight); });
    const int minWeight = MinWeight * highest / Morphology::FullWeight;
    dictionary.ForEachWord([&](std::u16string_view listed, int weight) {
        const std::u16string turned = Languages::ToPrintOrder(listed, isRightToLeft);
        const std::u16string_view word = turned;
        if (word.size() < 3 || weight < minWeight || !alphabet.HasAllOf(word)
            || LettersSets::UppercaseLetters().HasOneOf(word.substr(1)))
            return;
        compiler.OnTrigram(word.substr(0, 3), First);
        for (size_t start = 1; start + 3 < word.size(); ++start)
            compiler.OnTrigram(word.substr(start, 3), Inner);
        compiler.OnTrigram(word.substr(word.size() - 3), Last);
    });
    return std::move(compiler).Compile();
}

} // namespace Kestrel
