// The objects that the caller of a procedure hands in: what scripts read of them and leave in them.
#include "Script/Library/Bind.h"
#include "Script/Library/Library.h"
#include "Script/Objects/CalligraphAnalyzerContext.h"
#include "Script/Objects/DiffFeaturesVector.h"
#include "Script/Objects/StructFirstLevelDecision.h"

namespace Kestrel::Qel {

namespace {

using Context = CCalligraphAnalyzerContext;

// A context has one style name, so at most one of the seven style conditions holds. With a name
// outside the list they are all false.
template <const char16_t* Style>
Boolean HasStyle(const Context& context)
{
    return context.GetStyleName() == Style;
}

// The names are arrays at namespace scope because a string literal cannot be a template argument,
// whereas the address of such an array can.
constexpr char16_t Normal[] = u"Normal";
constexpr char16_t Bold[] = u"Bold";
constexpr char16_t Underline[] = u"Underline";
constexpr char16_t Italic[] = u"Italic";
constexpr char16_t Fax[] = u"Fax";
constexpr char16_t Printer[] = u"Printer";
constexpr char16_t Typewriter[] = u"Typewriter";

// Takes the context by non-const reference, since the mark is left in the caller's object as a
// property with text for both its name and its value.
void MarkSelected(Context& context)
{
    context.AddProperty(u"Selected", u"True");
}

template <auto Compare>
Number CompareVariants(const CDiffFeaturesVector& pair)
{
    // The pair carries its own context, so the script passes one operand. Compare is a member
    // function of that context and receives the two variants in their stored order.
    return (pair.GetContext().*Compare)(pair.GetFirstVariant(), pair.GetSecondVariant());
}

// Used for Integer, Boolean and Direction.
template <class Whole>
void AppendWhole(ResultFeatureVector features, Whole value)
{
    // The value goes through CFixedNumber first, so a 3 is stored as the raw form of the
    // fixed-point number 3 and not as the bare integer 3.
    features->AddFeature(CFixedNumber(value).Raw());
}

void AppendAngle(ResultFeatureVector features, Angle angle)
{
    // Converted in the same way as in AppendWhole, but handed to the vector as an angle feature.
    // Directions do not come this way; their row uses AppendWhole.
    features->AddAngleFeature(CFixedNumber(angle).Raw());
}

void AppendNumber(ResultFeatureVector features, Number value)
{
    // A Number already has a raw form, so no conversion is needed, and the fraction is kept.
    features->AddScaledFeature(value.Raw());
}

// Bound as a conversion, so the compiler applies it unasked, and a script can pass a decision to
// "Probability" or "HasName" directly.
ProbableGraphemes GraphemesOf(FirstLevelDecision decision)
{
    return *decision;
}

// The object works with double and scripts with Number, so the value is converted here on the way
// out and in SetProbability on the way in.
Number Probability(ProbableGraphemes graphemes, const String& name)
{
    return Number::FromDouble(graphemes->GetProbability(name));
}

void SetProbability(ProbableGraphemes graphemes, const String& name, Number probability)
{
    graphemes->SetProbability(name, ToDouble(probability));
}

// The five "Append" rows are told apart by the type of the second operand. Statement codes 96 to
// 101 fill the gap that ConstructFunctions leaves between FeatureVector, which ends at 95, and
// ResultFeatureVector, which begins at 102. Code 100 also serves "HasName", which yields a Boolean
// and so lies in another table.
constexpr CFunction Functions[] = {
    // The context
    Bind<HasStyle<Normal>>(81, "IsNormal"),
    Bind<HasStyle<Bold>>(82, "IsBold"),
    Bind<HasStyle<Underline>>(83, "IsUnderline"),
    Bind<HasStyle<Italic>>(84, "IsItalic"),
    Bind<HasStyle<Fax>>(85, "IsFax"),
    Bind<HasStyle<Printer>>(86, "IsPrinter"),
    Bind<HasStyle<Typewriter>>(87, "IsTypewriter"),
    Bind<MarkSelected>(108, "MarkSelected"),
    Bind<&Context::SetResultValue>(109, "SetResultValue"),

    // The pair of readings and its features
    Bind<&CDiffFeaturesVector::GetFirstVariant>(4, "FirstVariant"),
    Bind<&CDiffFeaturesVector::GetSecondVariant>(5, "SecondVariant"),
    Bind<CompareVariants<&Context::CompareByOmnifont>>(36, "OmnifontComparison"),
    Bind<CompareVariants<&Context::CompareByContour>>(37, "ContourComparison"),
    Bind<AppendWhole<Integer>>(96, "Append"),
    Bind<AppendWhole<Boolean>>(97, "Append"),
    Bind<AppendAngle>(98, "Append"),
    Bind<AppendWhole<Direction>>(99, "Append"),
    Bind<AppendNumber>(100, "Append"),
    Bind<&CDiffFeaturesVector::AddUndefinedFeature, Statement(ResultFeatureVector)>(101, "AppendUndefined"),

    // The probable graphemes of a decision
    BindConversion<GraphemesOf>(1),
    Bind<Probability>(40, "Probability"),
    Bind<&CStructPatternsProbableGraphemes::ContainsName, Boolean(ProbableGraphemes, String)>(100, "HasName"),
    Bind<SetProbability>(148, "SetProbability"),
    Bind<&CStructPatternsProbableGraphemes::AddName>(149, "AddName"),
};

} // namespace

CFunctionGroup GetContextFunctions()
{
    return Functions;
}

} // namespace Kestrel::Qel
