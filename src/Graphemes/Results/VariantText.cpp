/*
 * Writes a variant as text, part by part. GetDescription starts with the grapheme's name, the
 * rotation mark and the drawing manner, then appends the pattern numbers behind a slash and the
 * qualities in round brackets. The flags decide which parts appear, so a classifier that gave no
 * answer leaves no trace. One table supplies the marks of most classifiers to both parts, which
 * keeps a pattern number and its qualities recognizable by the same letters.
 */
#include "Graphemes/Results/VariantText.h"

#include "Graphemes/Cjk/DrawingManners.h"
#include "Graphemes/Results/ClassifierPlacement.h"
#include "Graphemes/Shapes/ProbableGraphemes.h"

#include <Kestrel/Utf8.h>

#include <sstream>

namespace Kestrel {

namespace {

using enum VariantFlag;

struct CMark {
    VariantFlag flag;
    std::string_view text;
};

// In the order of the text; the omnifont and the contour classifier stand apart from these.
constexpr CMark ClassifiersWithKind[] = {
    { Cjk, "j" },    { GeneralRaster, "jr" }, { SimpleScript, "js" },  { SimpleScriptRaster, "rs" },
    { Raster, "r" }, { CjkFont, "jf" },       { CjkFontRaster, "rf" },
};
constexpr CMark OriginMarks[] = {
    { Assigned, "t55" }, { Trained, "u55" }, { Substituted, "i" }, { Merged, "m" }, { Accented, "a" },
};

std::string GetKindText(int kind)
{
    return '(' + std::string(DrawingManners::GetMannerName(kind)) + ')';
}

// Only where the pattern's drawing manner adds something to the variant's.
std::string GetKindSuffix(const CRecVariant& variant, const CClassifierAnswer& answer)
{
    // With a variant of kind 4, a pattern of kind 4 or 0 adds nothing, while one of kind 7 adds
    // its name in brackets.
    return answer.kind != 0 && answer.kind != variant.kind ? GetKindText(answer.kind) : "";
}

std::ostream& operator<<(std::ostream& text, CPercentPair pair)
{
    // The plus signs turn the one-byte numbers into int; a stream would print them as characters.
    // Confidence 5 and percent 12 give "5,12%".
    return text << +pair.confidence << ',' << +pair.percent << '%';
}

void WriteAnswer(std::ostream& text, const CRecVariant& variant, const CMark& classifier)
{
    if (!variant.Has(classifier.flag))
        return;
    const CClassifierPlacement placement(classifier.flag);
    const CClassifierAnswer& answer = placement.GetAnswer(variant);
    text << ", " << classifier.text;
    // Where the placement has a percent pair, the pair stands in for the confidence. Otherwise the
    // pair follows at the end, and only with PercentPairs: a raster answer with confidence 70,
    // distance 120 and the pair 5 and 12 becomes ", r70:120:5,12%".
    if (placement.HasPercentPair())
        text << answer.pair;
    else
        text << answer.confidence;
    text << ':' << answer.distance << GetKindSuffix(variant, answer);
    if (!placement.HasPercentPair() && variant.Has(PercentPairs))
        text << ':' << answer.pair;
}

} // namespace

std::string GetDescription(const CRecVariant& variant)
{
    // The names and table lookups that follow rely on a valid variant, such as a kind below the
    // number of manners. The two functions called at the end do not check this themselves.
    VSK_ASSERT(variant.IsValid());
    std::string text = GetGridNameUtf8(variant.grid);
    if (variant.Has(Rotated))
        text += "(R)";
    if (variant.flags.HasAny(KindCarryingFlags) && variant.kind != 0)
        text += GetKindText(variant.kind);
    return text + GetPatternIdsText(variant) + GetQualitiesText(variant);
}

std::string GetPatternIdsText(const CRecVariant& variant)
{
    std::ostringstream text;
    text << (variant.Has(Subscript) ? "-" : "") << (variant.Has(Superscript) ? "+" : "");
    // The halves of the id are written in hexadecimal without leading zeros, so 0x100000002 gives
    // ",x#1:2". The stream stays hexadecimal until told otherwise, hence the return to decimal for
    // the pattern numbers.
    if (variant.Has(TextLayer))
        text << ",x#" << std::hex << (variant.textLayerId >> 32) << ':' << (variant.textLayerId & UINT32_MAX)
             << std::dec;
    if (variant.Has(Cache))
        text << ",c#" << variant.cache.patternId;
    for (const auto& [flag, mark] : ClassifiersWithKind) {
        const CClassifierAnswer& answer = CClassifierPlacement(flag).GetAnswer(variant);
        if (variant.Has(flag))
            text << ',' << mark << answer.patternNumber << GetKindSuffix(variant, answer);
    }
    if (variant.Has(Omnifont))
        text << ",o" << variant.omnifont.patternNumber;
    if (variant.Has(Contour))
        text << ",C" << variant.contour.patternNumber;
    if (variant.Has(SmallPunctuation))
        text << ",p" << variant.punctuationPattern;

    // Each pattern entry begins with a comma, but a script sign does not. So ",o3" becomes "/o3",
    // "-,o3" becomes "/-,o3", and a variant without any entries gets no slash.
    const std::string ids = text.str();
    return ids.empty() ? ids : '/' + ids.substr(ids.starts_with(',') ? 1 : 0);
}

std::string GetQualitiesText(const CRecVariant& variant)
{
    std::ostringstream text;
    // Quality 80 with percent 12 and secondary quality 3 begins as "(80,12% 3".
    text << '(' << variant.quality;
    if (variant.flags.HasAny(PercentCarryingFlags))
        text << ',' << variant.percent << '%';
    if (variant.Has(SecondaryQuality))
        text << ' ' << variant.secondaryQuality;
    if (variant.Has(SecondLevel))
        text << "sl:" << +variant.secondLevelQuality;
    if (variant.Has(TextLayer))
        text << ", x" << variant.textLayerQuality;
    if (variant.Has(Cache))
        text << ", c" << variant.cache.confidence << ':' << variant.cache.distance;
    // The omnifont answer stands before the table's classifiers here, but after them among the
    // pattern numbers.
    WriteAnswer(text, variant, { Omnifont, "o" });
    for (const CMark& classifier : ClassifiersWithKind)
        WriteAnswer(text, variant, classifier);
    if (variant.Has(Geometry))
        text << ", g" << variant.geometryPenalty;
    WriteAnswer(text, variant, { Contour, "C" });
    if (variant.Has(Structural))
        text << ", s" << GetStructuralText(variant.probableGroups, variant.grid, variant.verdict);
    if (variant.Has(SmallPunctuation))
        text << ", p" << variant.punctuationDistance;
    // Converting to a string keeps the one-byte attribute from being printed as a character.
    if (variant.Has(Attribute))
        text << ", f" << (variant.attribute == UnknownAttribute ? "?" : std::to_string(variant.attribute));
    for (const auto& [flag, mark] : OriginMarks)
        if (variant.Has(flag))
            text << ", " << mark;
    text << ')';
    return text.str();
}

std::string GetStructuralText(std::uint8_t probableGroups, GridId grid, StructuralVerdict verdict)
{
    // The verdict is an index into the three signs below, so a larger value would read past them.
    VSK_ASSERT(verdict <= StructuralVerdict::Approved);
    const std::string sign(1, "-?+"[static_cast<int>(verdict)]);
    std::string probable = Vsk::ToUtf8(GetProbableGraphemes(grid, probableGroups).ToString());
    // The dots stand for graphemes that the groups cannot name. An approved verdict gives "+{...}"
    // when they are all there is, and a bare "+" when nothing is probable.
    if ((probableGroups & OtherGraphemesProbable) != 0)
        probable += probable.empty() ? "..." : " ...";
    return probable.empty() ? sign : sign + '{' + probable + '}';
}

} // namespace Kestrel
