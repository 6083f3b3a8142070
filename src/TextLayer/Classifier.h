// What a session has learned about the fonts of the documents that it is reading.
#pragma once

#include "Graphemes/Languages/LanguageIdSet.h"
#include "Graphemes/Translations/GlobalTranslationTable.h"
#include "TextLayer/LineGlyphs.h"
#include "TextLayer/Pattern.h"

#include <unordered_map>

namespace Kestrel {

class CXClassifier final : private CUserGraphemesCallback {
public:
    // Every page lies between these two, whether it has a layer or not. The second forgets what has long been unused.
    void BeginPage();
    void CleanUp();

    // All that follows is about this document. Without a key, nothing is learned of its glyphs.
    CFontTable& SelectDocument(const std::string& key);
    // What was learned under other languages does not count: one that has no "é" reads it as "e".
    void SelectLanguages(const CLanguageIdSet& languages);
    // Null for a font that no page has used.
    PDFFontExtendedData* FindFont(uint32_t id) const;

    bool CanLearn() const { return canLearn_; }
    bool HasPatterns() const { return !patterns_->empty(); }
    const CXPattern* FindPattern(uint64_t key) const;
    const CXPattern& Learn(const CXGlyph& glyph, CXObservation observation);

    // It has the code of a space, and has never been seen to have ink.
    bool IsBlank(const CXGlyph& glyph) const { return glyph.IsSpace() && !FindPattern(glyph.Key()); }
    // The glyphs are known so well that the line need not be recognized.
    bool IsLayerReliable(const CXLineGlyphs& line) const;
    // Gives the glyphs the text and the look that they are known to have. False when one of them is in dispute.
    bool ApplyToGlyphs(std::vector<CXGlyph>& glyphs) const;

    // Follows the lines that are recognized.
    void NoteXHeight(int height) { xHeight_ = xHeight_ ? (*xHeight_ + height) / 2 : height; }
    std::optional<int> RunningXHeight() const { return xHeight_; }

private:
    // By CXChar::Key.
    using CPatternMap = std::unordered_map<uint64_t, CXPattern>;
    struct CDocument {
        CFontTable fonts;
        std::map<CLanguageIdSet, CPatternMap> patterns;
    };

    CGridSet GetUsedUserGraphemes() const override;

    std::map<std::string, CDocument> documents_;
    CDocument* document_ = nullptr;
    CPatternMap* patterns_ = nullptr;
    bool canLearn_ = false;
    int pageCounter_ = 0;
    std::optional<int> xHeight_;
};

} // namespace Kestrel
