#include "Context/Corrections/KanaForms.h"

#include "Context/Analyzer/ContextAnalyzer.h"
#include "Graphemes/Cjk/CjkSets.h"
#include "Lines/Line.h"

#include <algorithm>

namespace Kestrel {

namespace {

bool IsAmong(char16_t character, std::u16string_view characters)
{
    return characters.find(character) != characters.npos;
}

// The mean of the width and the height of the large form, in percent of the height of an ideograph. The small form has
// four fifths of that. The sizes come from the original tuning, together with the two limits in LooksSmall.
struct CKanaPair {
    char16_t large;
    char16_t small;
    int size;
    // What the small form usually follows; empty when that may be anything.
    std::u16string_view after{};
};

constexpr std::u16string_view HiraganaInI = u"きしちにひみりぎじぢびぴ";
constexpr std::u16string_view KatakanaInI = u"キシチニヒミリギジヂビピテデフヴ";
constexpr CKanaPair KanaPairs[] = {
    { u'あ', u'ぁ', 90, u"なまさ" },
    { u'い', u'ぃ', 81, u"て" },
    { u'う', u'ぅ', 79, u"ふ" },
    { u'え', u'ぇ', 89, u"ねへち" },
    { u'お', u'ぉ', 90, u"ふ" },
    { u'つ', u'っ', 78 },
    { u'や', u'ゃ', 95, HiraganaInI },
    { u'ゆ', u'ゅ', 90, HiraganaInI },
    { u'よ', u'ょ', 84, HiraganaInI },
    { u'わ', u'ゎ', 92, u"ぐ" },
    { u'ア', u'ァ', 85, u"フヴツ" },
    { u'イ', u'ィ', 84, u"テデフウヴ" },
    { u'ウ', u'ゥ', 86, u"トド" },
    { u'エ', u'ェ', 77, u"シジチフウヴ" },
    { u'オ', u'ォ', 90, u"フウヴク" },
    { u'ツ', u'ッ', 83 },
    { u'ヤ', u'ャ', 90, KatakanaInI },
    { u'ユ', u'ュ', 78, KatakanaInI },
    { u'ヨ', u'ョ', 73, KatakanaInI },
    { u'ワ', u'ヮ', 80, u"グ" },
    { u'ケ', u'ヶ', 90, u"0123456789一二三四五六七八九十数" },
};

// A small kana also stands low in its line, and to the right in a column.
bool LooksSmall(const CImageRecognizer& cell, const CKanaPair& pair, char16_t previous)
{
    constexpr int SizeBetween = 90;
    constexpr int ShiftBetween = 7;
    const CMetricImage& image = cell.Image();
    const int size = 5000 * (image.Width() + image.Height()) / (image.xHeight * pair.size);
    const int rise =
        (100 * cell.Line().Params().baseLine - 50 * (image.rect.top + image.rect.bottom)) / image.xHeight - 50;
    const int shift = cell.Line().Params().flags.Has(LineFlag::VerticalCjk) ? rise : -rise;
    const int habit = pair.after.empty() ? 0 : IsAmong(previous, pair.after) ? 3 : -14;
    return SizeBetween - size + 2 * (shift - ShiftBetween) + habit > 0;
}

struct CTwins {
    char16_t katakana;
    char16_t other;
};

constexpr char16_t ProlongationMark = u'ー';
constexpr CTwins Twins[] = { { u'カ', u'力' }, { u'ロ', u'口' },

                             { u'エ', u'工' }, { u'ニ', u'二' }, { u'タ', u'夕' }, { u'ト', u'卜' },
                             { u'ハ', u'八' }, { u'オ', u'才' }, { u'チ', u'千' }, { ProlongationMark, u'一' },
                             { u'ヘ', u'へ' }, { u'ベ', u'べ' }, { u'ペ', u'ぺ' }, { u'リ', u'り' } };

const CTwins* FindTwins(char16_t character)
{
    const auto found = std::ranges::find_if(
        Twins, [&](CTwins twins) { return twins.katakana == character || twins.other == character; });
    return found != std::end(Twins) ? found : nullptr;
}

enum class Kind { Katakana, Hiragana, Ideograph, Other };

Kind KindOf(char16_t character)
{
    if (KanaChars().Has(character))
        return character >= u'ァ' ? Kind::Katakana : Kind::Hiragana;
    return CjkIdeographChars().Has(character) ? Kind::Ideograph : Kind::Other;
}

// The ideograph for one begins these words.
constexpr std::u16string_view AfterOne = u"覧般致つっ";

// What may be the mark that prolongs a vowel, whatever it was read as.
bool StartsWithProlongation(std::u16string_view ahead)
{
    return ahead.starts_with(ProlongationMark)
           || (ahead.starts_with(u'一') && !(ahead.size() > 1 && IsAmong(ahead[1], AfterOne)));
}

// The kind of the next character; twins are looked past, unless there is nothing behind them but what they seem.
Kind FindKindAhead(std::u16string_view ahead)
{
    const auto plain = std::ranges::find_if_not(ahead, FindTwins);
    if (plain != ahead.begin() && (plain == ahead.end() || KindOf(*plain) != Kind::Katakana))
        return KindOf(ahead.front());
    return plain != ahead.end() ? KindOf(*plain) : Kind::Other;
}

// `read` is what the recognizers took the cell for. It stands where a word of either kind might end or begin.
char16_t ChooseTwin(const CTwins& twins, char16_t read, char16_t previous, std::u16string_view ahead)
{
    const Kind before = KindOf(previous);
    const Kind after = FindKindAhead(ahead);
    const Kind own = KindOf(twins.other);
    // A number, as in 二二時 or 一二四 after a particle.
    if (IsAmong(twins.other, u"一二") && before != Kind::Katakana && ahead.size() > 1 && IsAmong(ahead[0], u"ニ二")
        && KindOf(ahead[1]) == Kind::Ideograph)
        return twins.other;
    if (twins.katakana == ProlongationMark) {
        const bool beginsWord = !ahead.empty() && IsAmong(ahead.front(), AfterOne);
        const bool prolongs = before == Kind::Katakana ? previous != ProlongationMark
                                                       : before == Kind::Hiragana && after != Kind::Ideograph;
        return prolongs && !beginsWord ? twins.katakana : twins.other;
    }
    const bool isBegun = !ahead.empty() && IsAmong(ahead.front(), u"ーッャュョン");
    if (isBegun || (before == Kind::Katakana && (after == Kind::Katakana || StartsWithProlongation(ahead))))
        return twins.katakana;
    if (before != Kind::Katakana && after != Kind::Katakana)
        return previous == 0 || ahead.empty() ? read : twins.other;
    // A word in katakana hardly ends in ヘ, while the particle へ often follows one.
    if (twins.other == u'へ' && after != Kind::Katakana)
        return twins.other;
    // 卜 is too rare to stand beside one.
    if (twins.other == u'卜')
        return twins.katakana;
    return before == own || (after == own && own == Kind::Ideograph) ? read : twins.katakana;
}

} // namespace

void SettleKanaForms(std::span<CContextFragment* const> words)
{
    std::vector<CLetter*> letters;
    std::u16string text;
    for (CContextFragment* word : words) {
        for (CLetter& letter : word->Best().letters) {
            letters.push_back(&letter);
            text += letter.Character();
        }
    }
    const Vsk::CUnicodeSet& alphabet = words.front()->Analyzer().Alphabets().allCharacters;
    for (std::size_t i = 0; i < text.size(); ++i) {
        const char16_t previous = i > 0 ? text[i - 1] : 0;
        char16_t form = text[i];
        if (const CTwins* twins = FindTwins(form))
            form = ChooseTwin(*twins, form, previous, std::u16string_view(text).substr(i + 1));
        const auto pair = std::ranges::find_if(
            KanaPairs, [&](const CKanaPair& kana) { return kana.large == form || kana.small == form; });
        if (pair != std::end(KanaPairs) && letters[i]->cell->Has(CellFlag::HasImage))
            form = LooksSmall(*letters[i]->cell, *pair, previous) ? pair->small : pair->large;
        if (form != text[i] && alphabet.Has(form))
            letters[i]->alternatives = text[i] = form;
    }
}

} // namespace Kestrel
