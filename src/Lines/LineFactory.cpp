/*
 * Turns the text type of a line into an initialized line object. CreateLine walks a table of rules
 * by precedence; for a type that the line has, TryKind looks up its constructor in the current
 * CLineKinds, builds the line and initializes it. A kind that rejects the line passes it on as its
 * rule says, to the next rule or to a typeset line. The constructors have to be registered before
 * lines of their types are made.
 */
#include "Lines/LineFactory.h"

#include "Lines/Kinds/FixedPitchLines.h"
#include "Lines/Kinds/IndexLine.h"
#include "Lines/Kinds/MagneticLines.h"
#include "Lines/Kinds/TypesetLine.h"
#include "Platform/Vsk/Current.h"

namespace Kestrel {

namespace {

enum class OnFailure { TryNextKind, UseTypesetLine, Fail };

struct CKindRule {
    TextType type;
    std::string_view name;
    bool hasFixedPitch;
    OnFailure onFailure;
};

// In order of precedence.
constexpr CKindRule KindRules[] = {
    { TextType::Markup, "marked-up", true, OnFailure::TryNextKind },
    { TextType::Cjk, "CJK", false, OnFailure::Fail },
    { TextType::Index, "index", false, OnFailure::Fail },
    { TextType::Printer, "dot-matrix", true, OnFailure::UseTypesetLine },
    { TextType::Typewriter, "typewritten", true, OnFailure::UseTypesetLine },
    { TextType::OcrA, "OCR-A", true, OnFailure::UseTypesetLine },
    { TextType::E13B, "E-13B", false, OnFailure::Fail },
    { TextType::Cmc7, "CMC-7", true, OnFailure::UseTypesetLine },
};

// Null when the line is not of the kind.
Vsk::CPtr<CLine> TryKind(const CKindRule& rule, CLineParams params, const CRLEImage& image,
                         const Vsk::CPtr<CTopLevelLineImage>& topLevelImage)
{
    const CLineKinds* kinds = Vsk::FindCurrent<CLineKinds>();
    const LineConstructor construct = kinds ? kinds->Find(rule.type) : nullptr;
    // A missing registry and an unregistered type end in the same error, which names the kind;
    // neither falls back to a typeset line.
    Vsk::Check(construct != nullptr, ERR_KS_UNSUPPORTED_LINE_KIND, rule.name);
    // `params` is a copy, so a flag changed here does not reach the next rule when this kind
    // rejects the line.
    if (rule.hasFixedPitch)
        params.textType.Set(TextType::FixedPitch);
    else if (rule.type == TextType::Cjk)
        params.textType.Clear(TextType::FixedPitch); // of a typewritten line before it, in which the text began
    const Vsk::CPtr<CLine> line = construct(image, params, topLevelImage);
    return line->Initialize() ? line : nullptr;
}

Vsk::CPtr<CLine> CreateTypesetLine(CLineParams params, const CRLEImage& image,
                                   const Vsk::CPtr<CTopLevelLineImage>& topLevelImage)
{
    params.textType.Clear(TextType::FixedPitch);
    Vsk::CPtr<CLine> line = ConstructLine<CTypesetLine>(image, params, topLevelImage);
    const bool isInitialized = line->Initialize();
    VSK_ASSERT(isInitialized);
    return line;
}

} // namespace

void CLineKinds::RegisterStandardKinds()
{
    // CJK has a rule but no entry here: unless something else registers it, such text ends in the
    // error of TryKind.
    Register(TextType::Markup, ConstructLine<CMonospaceMarkupLine>);
    Register(TextType::Index, ConstructLine<CIndexLine>);
    Register(TextType::Printer, ConstructLine<CDraftPrinterLine>);
    Register(TextType::Typewriter, ConstructLine<CTypewriterLine>);
    Register(TextType::OcrA, ConstructLine<COcrALine>);
    Register(TextType::E13B, ConstructLine<CE13bLine>);
    Register(TextType::Cmc7, ConstructLine<CCMC7Line>);
}

LineConstructor CLineKinds::Find(TextType type) const
{
    // The first entry of a type wins, so registering it again changes nothing.
    const auto kind = std::ranges::find(kinds_, type, [](const auto& entry) { return entry.first; });
    return kind != kinds_.end() ? kind->second : nullptr;
}

Vsk::CPtr<CLine> CreateLine(const CLineParams& params, const CRLEImage& image,
                            const Vsk::CPtr<CTopLevelLineImage>& topLevelImage)
{
    for (const CKindRule& rule : KindRules) {
        if (!params.textType.Has(rule.type))
            continue;
        // A line that is both Markup and Typewriter is tried as marked-up, then as typewritten,
        // and becomes typeset if both refuse.
        if (Vsk::CPtr<CLine> line = TryKind(rule, params, image, topLevelImage))
            return line;
        VSK_ASSERT(rule.onFailure != OnFailure::Fail);
        if (rule.onFailure == OnFailure::UseTypesetLine)
            return CreateTypesetLine(params, image, topLevelImage);
    }
    VSK_ASSERT(!params.textType.Has(TextType::FixedPitch) || params.textType.Has(TextType::Markup));
    return CreateTypesetLine(params, image, topLevelImage);
}

} // namespace Kestrel
