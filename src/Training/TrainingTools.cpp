/*
 * Turns the text given for a letter into a grapheme and a pattern label, and a label back into
 * text and styles. GraphemeForName searches the known translations through GraphemesForText, and
 * unless exactly one grapheme remains it goes on to AddUserGraphemeWithConfirmation, which may ask
 * before it adds one. MakeUserLabel then packs the grapheme, text and styles together, with
 * SetLabelStyles and GetLabelStyles converting the styles in the two directions.
 */
#include "Training/TrainingTools.h"

#include "Graphemes/Languages/ActiveParams.h"
#include "Graphemes/Languages/CharacterTools.h"
#include "Graphemes/Translations/GlobalTranslationTable.h"
#include "Graphemes/Translations/GridToNameConverter.h"
#include "Platform/Languages/UnicodeScripts.h"

#include <Kestrel/UserPattern.h>
#include <Kestrel/Utf8.h>

#include <algorithm>

namespace Kestrel {
namespace {

GridId Refuse(TrainingMessage reason, ITrainingMessages* messages)
{
    if (messages)
        messages->Tell(reason);
    return NoGrid;
}

bool ServesCurrentText(const CTranslation& translation)
{
    // Without active parameters there is nothing to narrow the search, so each translation passes.
    // Otherwise the kind of print has to fit, and at least one of the languages.
    const CActiveParams* const active = Vsk::FindCurrent<CActiveParams>();
    return !active
           || (translation.ServesTextStyle(static_cast<int>(active->params.textStyle))
               && translation.ServesAnyLanguage(active->languageIds));
}

} // namespace

const CGridSet& ExcludedGraphemes()
{
    return "UNKNOWN NewLine"_grids;
}

CGridSet GraphemesForText(std::u16string_view text, bool isUserOnly)
{
    const auto isText = [text](const CTranslation& translation) {
        return translation.text == text && translation.ServesCase(false) && translation.IsProper()
               && ServesCurrentText(translation);
    };
    // A host may name a letter of a language that nothing has been read in yet.
    AddCharacterGraphemes(Vsk::CUnicodeSet(text));
    const CTranslationTable& table = GetGlobalTranslationTable();
    CGridSet graphemes;
    // One fitting translation is enough for a grapheme to be added, whatever else it may be read
    // as.
    for (const GridId grid : table.Graphemes() - ExcludedGraphemes())
        if ((!isUserOnly || IsUserGrid(grid)) && std::ranges::any_of(table.GetTranslations(grid), isText))
            graphemes.Add(grid);
    return graphemes;
}

GridId AddUserGraphemeWithConfirmation(std::u16string_view text, ITrainingMessages* messages)
{
    // Checked before the question, so that nobody is asked to confirm a ligature that would then
    // be refused.
    if (std::ssize(text) > MaxLigatureLength)
        return Refuse(TrainingMessage::LigatureIsTooLong, messages);
    // Text of a single code unit is added without a question, and so is longer text when there is
    // no one to ask. A declined question returns NoGrid with no further message.
    if (text.size() > 1 && messages && !messages->Ask(TrainingQuestion::CreateNewLigature, Vsk::ToUtf8(text)))
        return NoGrid;
    const GridId grapheme = AddUserGrapheme(text);
    return grapheme != NoGrid ? grapheme : Refuse(TrainingMessage::GraphemesLimitExceeded, messages);
}

GridId GraphemeForName(std::u16string_view name, LabelStyles style, bool isUserOnly, ITrainingMessages* messages)
{
    if (name.empty() || SpecialCharacters().HasOneOf(name))
        return Refuse(TrainingMessage::CharacterIsNotAllowed, messages);
    CGridSet candidates = GraphemesForText(name, isUserOnly || style.Has(LabelStyle::Italic));
    // Several matches are narrowed to the user's own graphemes. If three graphemes read as "a" and
    // one of them is a user grapheme, that one is returned; with none or two of them, the name
    // goes on to be added.
    if (candidates.GetCount() > 1)
        candidates = GraphemesForText(name, true);
    return candidates.GetCount() == 1 ? *candidates.begin() : AddUserGraphemeWithConfirmation(name, messages);
}

CCachePatternLabel MakeUserLabel(GridId grapheme, std::u16string_view name, CPatternStyles styles)
{
    // The text may be empty, in which case GetLabelName falls back on the name of the grapheme.
    CCachePatternLabel label{
        .grid = grapheme, .text = std::u16string(name), .isUser = true, .reliability = LabelReliability::Full
    };
    SetLabelStyles(label, styles);
    return label;
}

CPatternStyles GetLabelStyles(const CCachePatternLabel& label)
{
    return CPatternStyles()
        .Set(PatternStyle::Bold, label.style.Has(LabelStyle::Bold))
        .Set(PatternStyle::Italic, label.IsItalic())
        .Set(PatternStyle::Subscript, label.position == ScriptPosition::Subscript)
        .Set(PatternStyle::Superscript, label.position == ScriptPosition::Superscript);
}

void SetLabelStyles(CCachePatternLabel& label, CPatternStyles styles)
{
    // A label holds a single position, so it could not keep both styles.
    VSK_ASSERT(!styles.HasAll({ PatternStyle::Subscript, PatternStyle::Superscript }));
    // Replaces the whole style, so it has to come before italic is set. A missing bold is recorded
    // as NotBold, not left open.
    label.style = styles.Has(PatternStyle::Bold) ? LabelStyle::Bold : LabelStyle::NotBold;
    label.style.Set(LabelStyle::Italic, styles.Has(PatternStyle::Italic));
    label.position = styles.Has(PatternStyle::Subscript)     ? ScriptPosition::Subscript
                     : styles.Has(PatternStyle::Superscript) ? ScriptPosition::Superscript
                                                             : ScriptPosition::Normal;
}

std::u16string GetLabelName(const CCachePatternLabel& label, const Vsk::CUnicodeSet& characters)
{
    // Only the first character of the label's text is compared with the set. If it is not there,
    // or the text is empty, the name is made from the grapheme within the given characters, in the
    // label's letter case where possible.
    if (!label.text.empty() && characters.Has(label.text.front()))
        return label.text;
    CGridToNameConverter converter;
    converter.SetCharacters(characters);
    converter.SetPreferredCase(label.letterCase);
    return converter.GetName(label.grid);
}

Vsk::CUnicodeSet GetPatternNameCharacters()
{
    return LettersSets::GraphicalCharacters() - SpecialCharacters();
}

std::vector<CUnicodeBlock> ListUnicodeBlocks()
{
    std::vector<CUnicodeBlock> blocks;
    // The display name is looked up by the first character of the range and stands for the whole
    // of it.
    for (const UnicodeScripts::CRange& range : UnicodeScripts::GetRanges())
        blocks.push_back({ range.first, range.last, UnicodeScripts::GetDisplayName(range.first) });
    return blocks;
}

} // namespace Kestrel
