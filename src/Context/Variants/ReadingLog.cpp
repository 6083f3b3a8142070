/*
 * Turns readings, cells and search paths into lines of text and writes them to standard error.
 * Each of the two log functions looks at its own setting first and does nothing when that is off.
 * LogWord builds its text from one description for each cell and one for each reading, and both
 * logs show letters through DescribeLetters, so that a path and a finished reading can be compared
 * by eye. Nothing here changes the word that is logged.
 */
#include "Context/Variants/ReadingLog.h"

#include "Context/Fragments/ContextFragment.h"
#include "Context/Models/Model.h"
#include "Lines/Graph/ImageSplitter.h"
#include "Platform/Vsk/Setup.h"
#include "Platform/Vsk/Strings.h"

#include <Kestrel/Utf8.h>

#include <cstdio>

namespace Kestrel {

namespace {

const Vsk::CCacheSetup<bool> DumpPaths("Kestrel\\Logs", "DumpMachinesInGenerator", false);
const Vsk::CCacheSetup<bool> DumpWords("Kestrel\\Logs", "FullAddTransationsDump", false);

// A refinement comes before the class that it refines.
constexpr std::pair<ModelClass, const char*> ModelNames[] = {
    { ModelClass::ParWord, "word with parentheses" },
    { ModelClass::Word, "word" },
    { ModelClass::Abbreviations, "abbreviation" },
    { ModelClass::Number, "number" },
    { ModelClass::ArabicNumber, "Arabic number" },
    { ModelClass::PrefixPlusNumber, "amount" },
    { ModelClass::NumberPlusSuffix, "number with suffix" },
    { ModelClass::PhoneNumber, "phone number" },
    { ModelClass::RomanNumber, "Roman numeral" },
    { ModelClass::MRZ, "passport line" },
    { ModelClass::JournalIndex, "citation" },
    { ModelClass::LegalRule, "legal rule" },
    { ModelClass::FilePath, "file path" },
    { ModelClass::URL, "address" },
    { ModelClass::RegExp, "regular expression" },
    { ModelClass::MixedWithDigits, "word with inner number" },
    { ModelClass::DualLangWord, "word of two alphabets" },
    { ModelClass::LangDigitWord, "word and number" },
    { ModelClass::PunctString, "punctuation" },
    { ModelClass::UnmodelWord, "code" },
    { ModelClass::MixedUnmodelWord, "listed code" },
    { ModelClass::Emergency, "emergency" },
};

// A reading can carry several of these flags; the names are appended in the order of this table.
constexpr std::pair<ReadingFlag, const char*> FlagNames[] = {
    { ReadingFlag::DictionaryWord, "in dictionary" },
    { ReadingFlag::CompoundWord, "compound" },
    { ReadingFlag::AlternateCase, "small capitals" },
    { ReadingFlag::OldStyleDigits, "old-style digits" },
    { ReadingFlag::BadLeadingPunctuation, "odd leading punctuation" },
    { ReadingFlag::BadTrailingPunctuation, "odd trailing punctuation" },
    { ReadingFlag::Suspicious, "suspicious" },
    { ReadingFlag::MaybeProhibited, "maybe prohibited" },
};

// A normal position gets no mark, so ordinary text appears unchanged in the log.
const char* GetPositionMark(ScriptPosition position)
{
    return position == ScriptPosition::Superscript ? "^" : position == ScriptPosition::Subscript ? "_" : "";
}

// Gives the place of the cell between its cuts, its box and descent, and then each answer with its
// script mark and quality, in the order in which the recognizer holds them.
std::string DescribeCell(const CImageRecognizer& cell)
{
    const CRect& box = cell.Box();
    std::string text = Vsk::Format("cell %d-%d at %d,%d size %dx%d descent %d%s:", cell.StartCut().number,
                                   cell.EndCut().number, box.left, box.top, box.Width(), box.Height(),
                                   cell.Summary().descent, cell.HasInkCut() ? " cut through ink" : "");
    for (const CRecVariant& variant : cell.result) {
        text += Vsk::Format("  %s%s %d", GetPositionMark(variant.GetScriptPosition()),
                            GetGridNameUtf8(variant.grid).c_str(), variant.quality);
    }
    return text;
}

std::string DescribeReading(const CContextVariant& variant)
{
    // The first row whose class the model answers to supplies the name. The result is used
    // directly, so a model class that can reach the log needs a row in ModelNames.
    const auto model = std::ranges::find_if(ModelNames, [&](const auto& row) { return variant.model->Is(row.first); });
    // Shows the total beside the three parts that it is reported as: the estimate from the
    // letters, the weight for the length and the bonus from the rules.
    std::string text =
        Vsk::Format("%s  %d = letters %d + length %d + rules %d; path %d, %s, %s", DescribeLetters(variant).c_str(),
                    variant.Score(), variant.estimate, variant.lengthWeight, variant.bonus, variant.ordinal,
                    model->second, std::string(Languages::GetName(variant.model->GetLanguageId())).c_str());
    for (const auto& [flag, name] : FlagNames)
        if (variant.Has(flag))
            text += std::string(", ") + name;
    return text;
}

} // namespace

std::string DescribeLetters(const CContextVariant& variant)
{
    std::string text;
    for (const CLetter& letter : variant.letters) {
        // A line break is written as a visible \n, because a real one would split the entry over
        // two lines. It takes the place of the letter's other alternatives too.
        const std::string characters = letter.Offers(Unicode::NewLineSymbol) ? "\\n" : Vsk::ToUtf8(letter.alternatives);
        // The script mark stands before the bracket: a superscript letter that may be a or o comes
        // out as ^[ao].
        text += GetPositionMark(letter.Position()) + (letter.IsAmbiguous() ? '[' + characters + ']' : characters);
    }
    return text;
}

void LogOfferedPath(const CContextVariant& variant, std::string_view processor, std::string_view pass)
{
    // The setting is tested before any text is built, so a search that offers many paths pays
    // little while the log is off.
    if (DumpPaths.Get()) {
        // The string views are copied into strings because %s needs a closing zero, which a view
        // does not promise.
        std::fprintf(stderr, "path %d of %s, %s: %s  %d\n", variant.ordinal, std::string(processor).c_str(),
                     std::string(pass).c_str(), DescribeLetters(variant).c_str(), variant.estimate);
    }
}

void LogWord(const CContextFragment& word)
{
    if (!DumpWords.Get())
        return;
    // A word may have no readings; Best() is asked only when there is one, and the title is empty
    // otherwise.
    std::string text =
        Vsk::Format("word \"%s\", small letters %d high\n",
                    word.variants.empty() ? "" : Vsk::ToUtf8(word.Best().Text()).c_str(), word.XHeight());
    // The range excludes endCut: with startCut 2 and endCut 5, the cells of cuts 2, 3 and 4 are
    // listed.
    for (const CImageSplitter* cut : word.Cuts().subspan(word.startCut, word.endCut - word.startCut))
        for (const CImageRecognizer& cell : cut->Cells())
            text += "    " + DescribeCell(cell) + '\n';
    for (const CContextVariant& variant : word.variants)
        text += "  " + DescribeReading(variant) + '\n';
    std::fputs(text.c_str(), stderr);
}

} // namespace Kestrel
