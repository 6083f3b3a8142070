// How the codes of one document have compared with what its glyphs were read as.
#pragma once

#include <Kestrel/TextLayer.h>

#include <map>
#include <span>

namespace Kestrel {

class CCodeRecord {
public:
    // For each page, once it has been recognized.
    void AddPage(const CTextLayer& layer, std::span<const CPageBlock> blocks);

    // Its font has proved sound, and nothing speaks against this glyph.
    bool IsBelieved(const CLayerFont& font, const CLayerCharacter& character) const;

    // The letters of a glyph that the document knows as fewer; empty if it is no such ligature.
    std::u16string FindLigature(const CLayerFont& font, const CLayerCharacter& character) const;

    // Nearly everything has been read as its code says, as where the codes are right and the languages well chosen.
    bool IsMostlyConfirmed() const;

private:
    struct CGlyphRecord {
        int agreements = 0;
        // It was read as something else that cannot be a slip, such as a letter of a dictionary word.
        int refutations = 0;
        // The letters and figures among that, and how many of them were slips after all.
        std::map<char16_t, int> otherReadings;
        int slips = 0;
        char16_t code = 0;
        // What it was read as in words of a dictionary where it was several letters.
        std::map<std::u16string, int> ligatures;
        // Its code is one, and so is what it was read as.
        bool isAsianLetter = false;

        bool IsRefuted() const { return refutations - slips > agreements; }
    };
    struct CTally {
        int right = 0;
        int wrong = 0;

        void Add(const CGlyphRecord& glyph, bool readsLatin);
        bool IsEmpty() const { return right + wrong == 0; }
        bool IsSound() const { return right > 0 && right >= 4 * wrong; }
    };
    struct CFontRecord {
        std::map<uint32_t, CGlyphRecord> glyphs;
        CTally tally;

        // A font has one glyph for each character. What was read as one that has proved to be another glyph was
        // misread.
        void FindSlips();
    };

    void AddWord(const CTextLayer& layer, const CRecognizerTextWordVariant& word);
    // What was read in the place of one glyph: a ligature gives several letters.
    void AddGlyph(const CTextLayer& layer, std::span<const CTextCharacter> read,
                  const CRecognizerTextWordVariant& word);

    // As a Japanese page that is read as English. What was read is worth nothing then.
    bool IsInUnknownScript() const;

    std::map<uint32_t, CFontRecord> fonts_;
    CTally documentTally_;
    int64_t readingCount_ = 0;
    int64_t agreementCount_ = 0;
    // Letters of scripts that the languages lack, by whether they were read as part of a word in a dictionary.
    int64_t unknownScriptCount_ = 0;
    int64_t knownWordCount_ = 0;
    // Arabic alone, for one, leaves a recognizer without them.
    bool readsLatin_ = false;
};

// Corrects a recognized line by its text layer. The recognizer knows only the characters of its languages, and cannot
// tell I from l in every font; a font that has proved sound can. `runs` are those of the line from left to right, with
// its spaces.
void Proofread(CRecognizerTextLine& line, const CBlockLine& place, std::span<const CLayerRun> runs,
               const CTextLayer& layer, const CCodeRecord& codes);

} // namespace Kestrel
