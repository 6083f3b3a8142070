// What the host is told of the words and characters that a text layer has given or has helped to read.
#pragma once

#include <Kestrel/RecognizedText.h>

namespace Kestrel {

class CImageRecognizer;
class CXLine;
struct CXWord;

CRecognizerTextWordVariant CreateTextLayerWordVariant(const CXLine& line, const CXWord& word);

// The layer knows in which colour the cell's character is painted.
bool HasLayerColor(const CImageRecognizer& cell);
// For a character that was read from a cell with a glyph: its place in the layer, its colour and the style of its font.
void DescribeLayerGlyph(const CImageRecognizer& cell, CTextCharacter& record);

} // namespace Kestrel
