// Makes the line that suits a text type.
#pragma once

#include "Lines/Line.h"

namespace Kestrel {

inline constexpr Vsk::CError ERR_KS_UNSUPPORTED_LINE_KIND{ "ERR_KS_UNSUPPORTED_LINE_KIND", "%0 text cannot be read" };

// Makes a line that is not initialized yet.
using LineConstructor = Vsk::CPtr<CLine> (*)(const CRLEImage&, const CLineParams&,
                                             const Vsk::CPtr<CTopLevelLineImage>&);

template <class Line>
Vsk::CPtr<CLine> ConstructLine(const CRLEImage& image, const CLineParams& params,
                               const Vsk::CPtr<CTopLevelLineImage>& topLevelImage)
{
    return Vsk::MakeObject<Line>(image, params, topLevelImage);
}

// Print that has neither Arabic letters nor ideographs, whatever the languages are.
inline constexpr TextTypes LatinPrintTypes{ TextType::Index, TextType::OcrA, TextType::OcrB,
                                            TextType::E13B,  TextType::Cmc7, TextType::Gothic };

// What the monospaced lines of a session have shown so far.
struct CPitchHistory {
    // Lines of the block that looked like text and had no pitch. A printed letterhead says nothing about the letter.
    int failedLines = 0;
    // In inches, of the last long line that had one.
    std::optional<Vsk::rational> lastPitch;
};

// The kinds of line besides the typeset one. The factory uses those that are current.
class CLineKinds {
public:
    CPitchHistory pitchHistory;

    // All the kinds of this layer.
    void RegisterStandardKinds();
    void Register(TextType type, LineConstructor construct) { kinds_.emplace_back(type, construct); }
    // Null when the type has no kind of its own.
    LineConstructor Find(TextType type) const;

private:
    std::vector<std::pair<TextType, LineConstructor>> kinds_;
};

// An initialized line; never null. A line that turns out not to have the fixed pitch of its type becomes a typeset one.
Vsk::CPtr<CLine> CreateLine(const CLineParams& params, const CRLEImage& image,
                            const Vsk::CPtr<CTopLevelLineImage>& topLevelImage = nullptr);

} // namespace Kestrel
