// The kinds of monospaced line. They differ in which pitches they try.
#pragma once

#include "Lines/Kinds/MonospaceLine.h"

namespace Kestrel {

// About ten characters to the inch.
class CTypewriterLine : public CMonospaceLine {
public:
    CTypewriterLine(CRLEImage image, const CLineParams& params, Vsk::CPtr<CTopLevelLineImage> topLevelImage)
        : CMonospaceLine(std::move(image), params, std::move(topLevelImage), TextType::Typewriter)
    {
    }

private:
    std::optional<CCharacterGrid> FindGrid(std::optional<Vsk::rational> hint) const override;
    int GetMaxPitch() const override;
};

// Dot-matrix print at 10, 12 or 17 characters to the inch.
class CDraftPrinterLine : public CMonospaceLine {
public:
    CDraftPrinterLine(CRLEImage image, const CLineParams& params, Vsk::CPtr<CTopLevelLineImage> topLevelImage)
        : CMonospaceLine(std::move(image), params, std::move(topLevelImage), TextType::Printer)
    {
    }

private:
    std::optional<CCharacterGrid> FindGrid(std::optional<Vsk::rational> hint) const override;
    int GetMaxPitch() const override { return (params_.resolution / 10).Ceil(); }
    std::optional<CCharacterGrid> Search(std::optional<Vsk::rational> hint, int minGapWidth) const;
};

// The pitch follows from the height of the characters.
class COcrALine : public CMonospaceLine {
public:
    COcrALine(CRLEImage image, const CLineParams& params, Vsk::CPtr<CTopLevelLineImage> topLevelImage);

private:
    std::optional<CCharacterGrid> FindGrid(std::optional<Vsk::rational> hint) const override;
    int GetMaxPitch() const override;

    int bandHeight_;
};

// The host says that it is written in printed cells, of any width.
class CMonospaceMarkupLine : public CMonospaceLine {
public:
    CMonospaceMarkupLine(CRLEImage image, const CLineParams& params, Vsk::CPtr<CTopLevelLineImage> topLevelImage)
        : CMonospaceLine(std::move(image), params, std::move(topLevelImage), TextType::Markup)
    {
    }

private:
    std::optional<CCharacterGrid> FindGrid(std::optional<Vsk::rational> hint) const override;
    int GetMaxPitch() const override { return 5 * XHeight(); }
};

} // namespace Kestrel
