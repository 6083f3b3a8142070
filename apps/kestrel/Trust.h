// How much of what was read can be believed.
#pragma once

#include "Layout/PageLayout.h"

namespace Kestrel {

struct CCharacterCounts {
    int read = 0;
    // In words that look like their patterns, and more closely so if no dictionary knows them.
    int trusted = 0;
    // Those of them in words of a script without capitals.
    int uncased = 0;

    // Of what was read; 0 if nothing was.
    double TrustedShare() const { return double(trusted) / std::max(read, 1); }
    CCharacterCounts& operator+=(const CCharacterCounts& other);
};

CCharacterCounts CountCharacters(const CRecognizerTextLine& line);
CCharacterCounts CountCharacters(std::span<const CPageBlock> blocks);

// The letters on a page that has been read, whichever way they stand, and how much was trusted of so many.
int CountPrint(const CPageLayout& layout);
double GetTrustedShareOfPrint(const CPageLayout& layout);
inline constexpr double GoodTrustedShare = 0.7;

// Whether all but some chance words is rubbish on most of the page, whatever its headlines say. Only a longer text can
// be judged.
bool IsHopeless(std::span<const CPageBlock> blocks);

// Whether next to nothing was read though the picture plainly shows lines of print. They may be so faint or broken that
// the layout has found no letters.
bool IsPrintLost(PIX* picture, const CPageLayout& layout);

// Clears all lines but those of a hopeless page that can be believed, such as the headlines over print that is too
// small. A short line or an unknown name is believed with its block. False when there are none.
bool KeepCertainLines(std::span<CPageBlock> blocks);

} // namespace Kestrel
