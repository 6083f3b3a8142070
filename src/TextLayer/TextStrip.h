// The text layer of one line, as the lower layers see it.
#pragma once

#include "TextLayer/Classifier.h"

namespace Kestrel {

class CXTextStrip final : public ILineLayer {
public:
    // The line has glyphs. The classifier, and the preprocessor that they came from, must outlive its use.
    CXTextStrip(CXLineGlyphs line, CXClassifier& classifier) : line_(std::move(line)), classifier_(classifier) {}

    // Every ILineLayer is one.
    static const CXTextStrip& Of(const ILineLayer& layer) { return static_cast<const CXTextStrip&>(layer); }
    const CXLineGlyphs& Line() const { return line_; }

    std::optional<CLineLevels> Binarize(const CGrayImage& image, const CLineImageInfo& info) const override;
    CLayerMatch Match(const CLine& line, std::vector<CGap>& gaps) override;
    void AdjustSpaces(const CLine& line, std::vector<CGap>& gaps) override;
    bool HasTextBetween(const CLine& line, int left, int right) const override;
    bool HasGlyphForCell(const CLine& line, const CRect& cell, int gapAfter) override;
    std::optional<int> ClassifyCell(CImageRecognizer& cell, const CGridSet& allowed, CRecResult& result) override;
    void LearnFromCell(const CImageRecognizer& cell, const CLayerReading& reading) override;
    void NoteCharacter(std::uint64_t textLayerId, char16_t character) override;
    bool HasReadings() const override { return classifier_.HasPatterns(); }
    std::vector<const CLayerReading*> GetReadings(std::uint64_t textLayerId) const override;
    bool IsGlyphKnown(int glyph) const override;
    bool IsFontTrusted(int glyph) const override { return line_.glyphs.at(glyph).Font().IsTrusted(); }
    std::optional<bool> IsFontSlanted(int glyph) const override;

private:
    std::optional<int> FindGlyph(const CLine& line, const CRect& pageRect, int gapAfter);
    // One of which something can be learned.
    std::optional<int> FindGlyphToLearn(const CImageRecognizer& cell, const CRect& pageRect);

    const CXLineGlyphs line_;
    CXClassifier& classifier_;
    CGlyphFinder finder_{ line_.glyphs };
};

} // namespace Kestrel
