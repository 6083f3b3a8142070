// A D-feature is one measurement in a small window of a character: the place where two look-alikes differ. With a
// weight it is one term of a difference pattern.
#pragma once

#include "Graphemes/Graphemes.h"
#include <Kestrel/Rect.h>

#include <span>
#include <vector>

namespace Vsk {
class CArchive;
}

namespace Kestrel {

class COmnifontPatterns;
class CRecognizerImage;
class IImageInspector;

// Pattern files store these values.
enum class DFeatureKind : uint8_t {
    Density,
    Concavity,
    Slope,
    EmptyBand,
    Convexity,
    MaxStep,
    Breaks,
    LongestRun,
    CentreOfMass,
    Skew,
    GraphemePair,
    Triangle,
    WhiteBay,
    BlackBay,
    MildCjk,
    Fourier,
    CjkRoot,
    Holes,
    RootGraphemePair,
};

// What the parameter of a kind holds.
enum class DFeatureParamGroup {
    None,
    Axis,         // 0 to 3, of which most kinds see only whether it is odd
    Side,         // a WindowSide
    GraphemePair, // two 16-bit ids, the first in the low half
    Harmonic,     // the axis in the lowest byte, the order in the next
    Grapheme,     // an id in the low 18 bits
};

DFeatureParamGroup GetDFeatureParamGroup(DFeatureKind kind);

struct CDFeature {
    // Windows are given in a frame of this size, whatever the size of the image.
    static constexpr int FrameSize = 256;
    static constexpr int RecordSize = 12;
    static constexpr int OldRecordSize = 14;
    static constexpr int RootMannerShift = 20;
    static constexpr int RootSidesShift = 24;

    CRect window{ 0, 0, FrameSize, FrameSize };
    DFeatureKind kind = DFeatureKind::Density;
    uint32_t parameter = 0;
    int16_t weight = 0;
    // The value when the feature cannot be measured.
    uint8_t defaultValue = 0;
    // Asks for the cell as it is, not normalized.
    bool usesOriginalImage = false;

    GridId GetFirstGrapheme() const { return static_cast<int16_t>(parameter); }
    GridId GetSecondGrapheme() const { return static_cast<int16_t>(parameter >> 16); }
    // Of a CjkRoot: the root, the drawing manner in which it is sought, and two bits for each side of the window.
    GridId GetRootGrapheme() const { return parameter % (1 << 18); }
    int GetRootManner() const { return parameter >> RootMannerShift & 0xF; }
    int GetRootSideKind(int side) const { return parameter >> (RootSidesShift + 2 * side) & 3; }
    bool IsValid() const;
    bool operator==(const CDFeature&) const = default;

    // The forms of a fixed size that the omnifont and the italic patterns use, now and in their older files.
    static CDFeature ReadRecord(Vsk::CArchive& archive);
    static CDFeature ReadOldRecord(Vsk::CArchive& archive);
    void WriteRecord(Vsk::CArchive& archive) const;
    // The form that takes no more bytes than the kind needs.
    static CDFeature Read(Vsk::CArchive& archive);
    void Write(Vsk::CArchive& archive) const;
    // A count, and each in that form.
    static std::vector<CDFeature> ReadArray(Vsk::CArchive& archive);
    static void WriteArray(Vsk::CArchive& archive, std::span<const CDFeature> features);
};

// The value, 0 to 30, of a feature that measures the image which the inspector shows.
int CalculateInspectedDFeature(const IImageInspector& inspector, const CRecognizerImage& cell,
                               const CDFeature& feature);
// The value of a feature of any kind on the cell's grapheme image. The patterns of letter parts judge between the two
// graphemes of a GraphemePair.
int CalculateDFeature(const CDFeature& feature, const CRecognizerImage& cell, const COmnifontPatterns* partPatterns);

} // namespace Kestrel
