// What is done to a picture until its letters stand out. CScan takes these steps, but for WhitenDesk
// and SmoothRaggedPrint, which CPageReader tries on a page that was read badly. Each is in the file of its subject.
#pragma once

#include "Layout/Ink/Blob.h"

#include <optional>

namespace Kestrel {

// Shades: a gray picture has paper of any shade under any light, with print that is black in one place and faded in the
// next. Evened out, its paper is white and its ink black everywhere. Light print on a dark ground is inverted. Print of
// the other side is bleached, unless stems that are hairlines would look like it. A noisy picture may be softened a
// little where that leaves more letters whole.
CPix EvenOut(const CPix& gray, bool hasHairlineStems, bool mayBeSoftened);
// Whether an 8-bit picture has more than two shades.
bool HasShades(const CPix& gray);
// Takes out the blur of a camera or a coarse scan.
CPix Sharpen(const CPix& gray);
// For an evened picture: the shade of the fainter of its strokes.
int FindFaintStroke(const CPix& even);

// Desk: the picture of a sheet on a dark desk, whose grain would pass for faint print, with the desk as light as the
// paper. Null when there is no desk.
CPix WhitenDesk(PIX* picture);

// Enlargement: small print, enlarged to where its letters keep their shape, by linear interpolation between the pixels.
// The scale is at least 1.
CPix Enlarge(const CPix& gray, float scale);

// Legibility: how well the letters of a page have come out of binarization. 1 if every piece of ink is a whole letter;
// less for each that is a crumb of one, and for letters that run together.
double RateLetters(std::span<const CBlob> blobs, int letterSize);
// Whether one version of an evened picture has more letters whole than the other.
bool IsMoreLegible(const CPix& one, const CPix& other);

// Panels: the headings of tables, the bands of slides and leaflets, and whole pages that are white on black. The gray
// picture with the print on such panels, light or dark, as black on white.
CPix FlattenPanels(const CPix& gray);
// A mask of the black areas that hold white text. Null when there are none.
CPix FindInvertedPanels(const CPix& bilevel, std::span<const CBlob> blobs);

// MatrixPrint: the blobs of a page with the dots of each letter joined, if that is how the page is printed.
std::optional<std::vector<CBlob>> JoinDots(const CPix& bilevel, std::span<const CBlob> blobs);

// Textures: halftones, tints and noise are thousands of blobs that are no text, though some of them always line up.
// Whitens the blobs of an evened picture that have no dark core, if they are by far the most: the grain of rough paper,
// which would pass for faint strokes. Returns whether they are.
bool WhitenGrain(const CPix& even, std::span<const CBlob> blobs);
// The image without its single pixels.
CPix RemoveLonePixels(const CPix& bilevel);
// For print that was copied in black and white again and again, which is ragged and strewn with specks: the picture
// with smooth strokes and without the specks. Only a gray one stays gray.
CPix SmoothRaggedPrint(PIX* picture);
// Drops the dots of tints.
void RemoveScreens(std::vector<CBlob>& blobs, const CRect& page);
// Drops the blobs of the areas that are packed with them. Text always leaves white between its lines.
void RemoveTextures(std::vector<CBlob>& blobs, const CRect& page);
// Whether the ink lies about by chance, and not in lines. It may take minutes to read, and gives no word.
bool ShowsOnlyNoise(std::span<const CBlob> blobs, const CRect& page, int letterSize);

} // namespace Kestrel
