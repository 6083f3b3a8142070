/*
 * Answers from one table which data names each kind of store accepts, which of them the normal
 * data serves, and what the file is called. A requested name should go through MapPatternsDataName
 * first, and the name it returns then goes to GetPatternsFileName, which does no mapping or
 * checking itself. Stores inside others get a dotted name made of the owner's kind and their own
 * name.
 */
#include "Patterns/Stores/PatternsKind.h"

#include "Platform/Vsk/Setup.h"
#include "Platform/Vsk/Strings.h"

#include <algorithm>

namespace Kestrel {
namespace {

const Vsk::CCacheSetup<bool> MapTypewriterToNormal("Kestrel\\Control", "MapTypewriterToNormal", false);

constexpr std::string_view NormalName = "Normal";
constexpr size_t MaxFileStemLength = 8;

struct CKindDescription {
    std::string_view name;
    std::string_view extension;
    // Lists of data names. A kind that lists its own data has no other.
    std::optional<std::string_view> own;
    std::string_view servedByNormal;
    std::string_view refused;
};

constexpr std::nullopt_t AnyData = std::nullopt;

// In the order of PatternsKind.
constexpr CKindDescription Kinds[PatternsKindCount] = {
    { "Arabic", "arabic", "Normal" },
    { "CjkCollection", "ccjk", "Normal Korean" },
    { "CjkFont", "fcjk", "Normal Korean" },
    { "Cjk", "cjk", "Normal Korean" },
    { "Contour", "ptc", AnyData, "", "Part Korean" },
    { "EuroCjk", "ecjk", "Normal Korean" },
    { "Geometry", "geo", "" },
    { "GeneralRaster", "rast", "" },
    { "DiffItalic", "pdi", AnyData, "Bold Underline Italic Fax Printer Typewriter Index OCR_A OCR_B E13B CMC7",
      "Part Korean" },
    { "Neighbours", "nei", "" },
    { "Omnifont", "pat", AnyData, "", "Korean" },
    { "Raster", "pts", AnyData, "Bold Underline", "Korean" },
    { "SecondLevel", "slp", "Normal Part Korean" },
    { "Ssc", "ssc", "Normal Part Korean" },
    { "StructCode", "spt", AnyData, "Bold Italic Typewriter Underline Fax", "Part Korean" },
    { "Structural", "str", AnyData, "", "Part Korean" },
    { "ZeroLevel", "zlv", "" },
};

const CKindDescription& Describe(PatternsKind kind)
{
    return Kinds[static_cast<int>(kind)];
}

// Compares whole words, so "OCR" is not found in a list that has "OCR_A".
bool IsListed(std::string_view name, std::string_view list)
{
    return std::ranges::count(Vsk::Split(list), name) > 0;
}

} // namespace

std::string_view GetPatternsKindName(PatternsKind kind)
{
    return Describe(kind).name;
}

std::string GetPatternsFileName(PatternsKind kind, std::string_view dataName)
{
    // Names that agree in their first eight characters lead to the same file for a kind.
    return std::string(dataName.substr(0, MaxFileStemLength)).append(".").append(Describe(kind).extension);
}

std::optional<std::string_view> MapPatternsDataName(PatternsKind kind, std::string_view name)
{
    // This comes before the lists are consulted, so the replaced name is the one that is refused
    // or accepted.
    if (name == "Typewriter" && MapTypewriterToNormal.Get())
        name = NormalName;
    const CKindDescription& description = Describe(kind);
    // For Raster, "Korean" gives nothing, "Bold" gives "Normal" and "Italic" stays itself. For
    // Cjk, "Bold" gives nothing because the kind lists its own data. An unchanged name is returned
    // as a view of the caller's text and must not outlive it.
    if (IsListed(name, description.refused) || (description.own && !IsListed(name, *description.own)))
        return std::nullopt;
    return IsListed(name, description.servedByNormal) ? NormalName : name;
}

std::string MakeEmbeddedPatternsName(PatternsKind owner, std::string_view name)
{
    return std::string(GetPatternsKindName(owner)).append(".").append(name);
}

bool IsPartPatternsData(PatternsKind kind, std::string_view name)
{
    // Without a dot, rfind gives npos and adding 1 wraps to 0, so the whole name is compared.
    // "Contour.Part" and "Part" thus both match.
    return (kind == PatternsKind::Omnifont || kind == PatternsKind::Ssc)
           && name.substr(name.rfind('.') + 1) == PartPatternsName;
}

} // namespace Kestrel
