#include "Graphemes/Languages/ActiveParams.h"

#include "Platform/Vsk/Setup.h"

namespace Kestrel {
namespace {

const Vsk::CCacheSetup<bool> ForceFaxTextStyle("Kestrel\\Control", "ForceFaxTextStyle", false);

constexpr int MinCellsOfMarkup = 10;

struct StyleRow {
    TextStyle style;
    std::string_view name;
    TextTypes textType;
};

constexpr StyleRow Styles[] = {
    { TextStyle::Normal, "Normal", {} },
    { TextStyle::Typewriter, "Typewriter", TextType::Typewriter },
    { TextStyle::Matrix, "Matrix", TextType::Printer },
    { TextStyle::Index, "Index", TextType::Index },
    { TextStyle::Handprinted, "Handprinted", {} },
    { TextStyle::OcrA, "OCR-A", TextType::OcrA },
    { TextStyle::OcrB, "OCR-B", TextType::OcrB },
    { TextStyle::E13B, "E-13B", TextType::E13B },
    { TextStyle::Cmc7, "CMC-7", TextType::Cmc7 },
    { TextStyle::Gothic, "Gothic", TextType::Gothic },
};

const StyleRow& RowOf(TextStyle style)
{
    const auto row = std::ranges::find(Styles, style, &StyleRow::style);
    VSK_ASSERT(row != std::end(Styles));
    return *row;
}

TextTypes TextTypeOf(BlockKind kind)
{
    switch (kind) {
    case BlockKind::Text:
        return {};
    case BlockKind::TableCell:
        return TextType::TableCell;
    case BlockKind::RuledText:
        return TextType::RuledText;
    case BlockKind::Verbatim:
        return TextType::NoSpacingRules;
    }
    VSK_FAIL();
}

} // namespace

CLanguageSwitches::CLanguageSwitches(const CLanguageIdSet& languages)
    : thai(languages.Intersects(ThaiLanguages())),
      arabic(languages.Intersects(ArabicLanguages())),
      cjk(languages.Intersects(CjkLanguages())),
      chinese(languages.Intersects(ChineseLanguages())),
      chineseTaiwan(languages.Intersects(ChineseTaiwanLanguages())),
      japanese(languages.Intersects(JapaneseLanguages())),
      korean(languages.Intersects(KoreanLanguages())),
      vietnamese(languages.Intersects(VietnameseLanguages()))
{
}

CActiveParams::CActiveParams(CRecognizerParams recognizerParams)
    : params(std::move(recognizerParams)),
      languageIds(GetLanguageIds(params.textLanguage)),
      languages(languageIds),
      keepsCharacterVariants(Has(ParamsFlag::CharacterVariants)),
      keepsWordVariants(Has(ParamsFlag::WordVariants))
{
}

CLanguageIdSet GetLanguageIds(const CTextLanguage& textLanguage)
{
    CLanguageIdSet ids;
    for (const CRecognitionLanguage& language : textLanguage.languages) {
        // A language that the host made up, such as one of a regular expression, has no id.
        if (Languages::IsValidId(language.id))
            ids.Add(language.id);
    }
    return ids;
}

TextTypes GetTextStyleFlags(BlockKind kind, bool isCleanPaper, const CRecognizerParams& params)
{
    VSK_ASSERT(params.textStyle != TextStyle::Handprinted);
    TextTypes textType = ForceFaxTextStyle.Get() ? TextType::Fax : RowOf(params.textStyle).textType;
    textType |= TextTypeOf(kind);
    textType.Set(TextType::Markup, params.markedCellCount >= MinCellsOfMarkup);
    textType.Set(TextType::CleanPaper, isCleanPaper);
    return textType;
}

bool IsTextStyle(TextStyle style)
{
    return std::ranges::count(Styles, style, &StyleRow::style) > 0;
}

std::string_view GetTextStyleName(TextStyle style)
{
    return RowOf(style).name;
}

} // namespace Kestrel
