/*
 * Ranks two variants, checks that the fields of a variant agree with its flags, and folds a weaker
 * occurrence into a better one. The flags say which fields mean anything, so a field is compared,
 * checked or taken over only after a look at its flag. Tables that pair flags with a member
 * pointer drive the last tie-breaks and the validity check. Merge gathers the answers first and
 * has the common percent and kind calculated at the end.
 */
#include "Graphemes/Results/RecVariant.h"

#include "Graphemes/Cjk/DrawingManners.h"
#include "Graphemes/Results/ClassifierPlacement.h"

#include <Kestrel/Errors.h>

#include <algorithm>

namespace Kestrel {
namespace {

using enum VariantFlag;

constexpr int MaxPercent = 255;
constexpr int MaxAttribute = 100;
// A weaker reading that was composed from a letter and a mark marks the merged one only when it is this close.
constexpr int AccentedMarkTolerance = 5;

// Both flags of a pair fill the same answer field, so a variant can hold only one of the two
// answers. IsValid refuses a variant that mixes the scripts.
constexpr VariantFlags GeneralFlags{ Cjk, SimpleScript };
constexpr VariantFlags GeneralRasterFlags{ GeneralRaster, SimpleScriptRaster };

struct AnswerPlace {
    VariantFlags flags;
    CClassifierAnswer CRecVariant::*answer;
};

// In the order in which their distances break a tie.
constexpr AnswerPlace TieBreakers[] = {
    { CjkFont, &CRecVariant::cjkFont },
    { Contour, &CRecVariant::contour },
    { Raster, &CRecVariant::raster },
    { CjkFontRaster, &CRecVariant::cjkFontRaster },
};

// The cache answer has a type of its own and cannot stand here; IsValid checks it separately.
constexpr AnswerPlace AllAnswers[] = {
    { Omnifont, &CRecVariant::omnifont },
    { Raster, &CRecVariant::raster },
    { Contour, &CRecVariant::contour },
    { GeneralFlags, &CRecVariant::general },
    { GeneralRasterFlags, &CRecVariant::generalRaster },
    { CjkFont, &CRecVariant::cjkFont },
    { CjkFontRaster, &CRecVariant::cjkFontRaster },
};

// An absent answer passes whatever its fields hold. The kind is checked only for classifiers that
// carry one, so a raster answer passes with any kind.
bool IsAnswerValid(const CRecVariant& variant, const AnswerPlace& place)
{
    const CClassifierAnswer& answer = variant.*place.answer;
    return !variant.flags.HasAny(place.flags)
           || (answer.distance >= 0 && answer.patternNumber >= 0
               && (!place.flags.HasAny(KindCarryingFlags) || answer.kind < DrawingManners::Count));
}

// Only classifiers that answered for both variants are compared, and the first shared one mostly
// decides. Different pairs may thus be judged by different classifiers: x beats y by contour, y
// beats z by raster, and z may still beat x by a third. That is why the order is not transitive.
bool IsBetterByClassifiers(const CRecVariant& x, const CRecVariant& y)
{
    const VariantFlags shared = x.flags & y.flags;
    if (shared.Has(Cache))
        return x.cache.distance < y.cache.distance;
    if (shared.Has(Omnifont))
        return x.omnifont.distance < y.omnifont.distance;
    // The flag must be common to both: a Cjk answer is not compared with a SimpleScript one,
    // although they lie in the same field. The lower confidence value wins, and equal values pass
    // the decision on.
    if (shared.HasAny(GeneralFlags) && x.general.pair.confidence != y.general.pair.confidence)
        return x.general.pair.confidence < y.general.pair.confidence;
    if (shared.HasAny(GeneralRasterFlags) && x.generalRaster.pair.confidence != y.generalRaster.pair.confidence)
        return x.generalRaster.pair.confidence < y.generalRaster.pair.confidence;
    for (const AnswerPlace& place : TieBreakers)
        if (shared.HasAny(place.flags))
            return (x.*place.answer).distance < (y.*place.answer).distance;
    return false;
}

// Copies a field, or several, that come with a flag.
template <class... Fields>
void TakeOver(CRecVariant& target, const CRecVariant& source, VariantFlag flag, Fields... fields)
{
    // An answer that the target already has stays, even if the source has a smaller distance.
    if (source.Has(flag) && !target.Has(flag)) {
        target.flags |= flag;
        ((target.*fields = source.*fields), ...);
    }
}

void TakeOverEuropeanAnswers(CRecVariant& target, const CRecVariant& source)
{
    // This has to be known before the raster answer is taken over below, which sets the flag. A
    // new raster answer brings its attribute along: a target with attribute 40 and no raster
    // answer gets 70 from a source that has both.
    const bool bringsRaster = source.Has(Raster) && !target.Has(Raster);
    if (source.Has(Attribute) && (!target.Has(Attribute) || target.attribute == UnknownAttribute || bringsRaster)) {
        target.flags |= Attribute;
        target.attribute = source.attribute;
    }
    // The classifiers never saw a merged variant as a whole, so it must not look as if they had.
    if (target.Has(Merged))
        return;
    if (!target.Has(SmallPunctuation))
        TakeOver(target, source, Omnifont, &CRecVariant::omnifont);
    TakeOver(target, source, Raster, &CRecVariant::raster);
    TakeOver(target, source, Contour, &CRecVariant::contour);
}

} // namespace

void CRecVariant::SetScriptPosition(ScriptPosition position)
{
    // Both flags are written each time, so the former position is cleared and a normal position
    // leaves neither.
    flags.Set(Subscript, position == ScriptPosition::Subscript);
    flags.Set(Superscript, position == ScriptPosition::Superscript);
}

bool CRecVariant::IsBetterThan(const CRecVariant& other) const
{
    if (quality != other.quality)
        return quality > other.quality;
    // A percent counts only when both variants have one. At equal quality, 10 beats 20, but
    // against a variant without a percent the secondary quality decides.
    if (flags.HasAny(PercentCarryingFlags) && other.flags.HasAny(PercentCarryingFlags) && percent != other.percent)
        return percent < other.percent;
    // A missing secondary quality counts as 0, so it beats a negative one.
    const int secondary = Has(SecondaryQuality) ? secondaryQuality : 0;
    const int otherSecondary = other.Has(SecondaryQuality) ? other.secondaryQuality : 0;
    if (secondary != otherSecondary)
        return secondary > otherSecondary;
    return IsBetterByClassifiers(*this, other);
}

bool CRecVariant::IsValid() const
{
    constexpr LabelStyles knownStyles{ LabelStyle::Bold, LabelStyle::NotBold, LabelStyle::Italic };
    // A style may have no bits beyond the known ones. The label matters only with Cache or
    // Trained, so the result is used under that condition below.
    const bool isLabelValid = letterCase <= Unicode::SymbolCase::Title && knownStyles.HasAll(style)
                              && !style.HasAll({ LabelStyle::Bold, LabelStyle::NotBold });
    const bool mixesScripts =
        flags.HasAny({ Cjk, GeneralRaster }) && flags.HasAny({ SimpleScript, SimpleScriptRaster });

    return IsValidGrid(grid) && !mixesScripts && (!flags.HasAny(KindCarryingFlags) || kind < DrawingManners::Count)
           && (!flags.HasAny(PercentCarryingFlags) || (percent >= 0 && percent <= MaxPercent))
           && (!Has(Cache) || cache.distance >= 0) && (!flags.HasAny({ Cache, Trained }) || isLabelValid)
           && std::ranges::all_of(AllAnswers, [this](const AnswerPlace& place) { return IsAnswerValid(*this, place); })
           && (!Has(Structural) || verdict <= StructuralVerdict::Approved)
           && (!Has(SmallPunctuation) || (punctuationDistance >= 0 && punctuationPattern >= -1))
           && (!Has(Attribute) || attribute <= MaxAttribute || attribute == UnknownAttribute);
}

void CRecVariant::Merge(const CRecVariant& weaker)
{
    VSK_ASSERT(weaker.quality <= quality && weaker.grid == grid);
    // The same grapheme in another script position or rotation passes the assertion but is a
    // different variant, and nothing is taken from it.
    if (!IsSameVariant(weaker))
        return;

    // The kind and the percent are copied before the classifier answers, because those bring flags
    // that would make this variant look as if it had its own.
    if (!flags.HasAny(KindCarryingFlags) && weaker.flags.HasAny(KindCarryingFlags))
        kind = weaker.kind;
    if (!flags.HasAny(PercentCarryingFlags) && weaker.flags.HasAny(PercentCarryingFlags))
        percent = weaker.percent;
    TakeOverEuropeanAnswers(*this, weaker);
    // At quality 80, a weaker variant of 75 passes its mark on and one of 74 does not.
    if (weaker.quality >= quality - AccentedMarkTolerance)
        flags |= weaker.flags & Accented;
    TakeOver(*this, weaker, Structural, &CRecVariant::verdict, &CRecVariant::probableGroups);
    for (const VariantFlag classifier :
         { Cjk, GeneralRaster, SimpleScript, SimpleScriptRaster, CjkFont, CjkFontRaster })
        if (weaker.Has(classifier))
            CClassifierPlacement::CopyAnswer(classifier, *this, weaker);
    TakeOver(*this, weaker, Geometry, &CRecVariant::geometryPenalty);
    TakeOver(*this, weaker, TextLayer, &CRecVariant::textLayerId, &CRecVariant::textLayerQuality);
    TakeOver(*this, weaker, SecondaryQuality, &CRecVariant::secondaryQuality);
    // These come last, when the answers of both occurrences are together.
    CalculateVariantPercent(*this);
    CalculateVariantKind(*this);
}

} // namespace Kestrel
