/*
 * Turns one line of text into glyph numbers and positions. ICU splits the line into runs of one
 * direction in the order in which they are seen, and HarfBuzz shapes each run. A pen carried
 * across the runs adds up the advances, so that places come out from left to right for either
 * direction.
 */
#include "Rendering/Shaping.h"

#include <hb-ft.h>
#include <unicode/ubidi.h>

#include <memory>
#include <stdexcept>

namespace Kestrel {
namespace {

using CFont = std::unique_ptr<hb_font_t, decltype(&hb_font_destroy)>;
using CBuffer = std::unique_ptr<hb_buffer_t, decltype(&hb_buffer_destroy)>;

struct CRun {
    int start = 0;
    int length = 0;
    bool isRightToLeft = false;
};

// The stretches of one direction, from left to right.
std::vector<CRun> FindRuns(std::u16string_view text)
{
    UErrorCode status = U_ZERO_ERROR;
    const icu::LocalUBiDiPointer bidi(ubidi_open());
    ubidi_setPara(bidi.getAlias(), text.data(), static_cast<int>(text.size()), UBIDI_DEFAULT_LTR, nullptr, &status);
    // The count is negative on failure; raising it to 0 keeps the vector constructible until the
    // status is checked.
    std::vector<CRun> runs(std::max(ubidi_countRuns(bidi.getAlias(), &status), 0));
    if (U_FAILURE(status))
        throw std::runtime_error("the directions of a line cannot be told");
    for (int index = 0; CRun & run : runs)
        run.isRightToLeft = ubidi_getVisualRun(bidi.getAlias(), index++, &run.start, &run.length) == UBIDI_RTL;
    return runs;
}

CFont OpenFont(FT_FaceRec_& face)
{
    hb_face_t* const tables = hb_ft_face_create_cached(&face);
    CFont font(hb_font_create(tables), hb_font_destroy);
    // The font holds its own reference to the face, so this gives up only the local one.
    hb_face_destroy(tables);
    return font;
}

} // namespace

std::vector<CGlyphPlace> ShapeLine(FT_FaceRec_& face, std::u16string_view text)
{
    const CFont font = OpenFont(face);
    std::vector<CGlyphPlace> places;
    int pen = 0;
    for (const CRun& run : FindRuns(text)) {
        const CBuffer buffer(hb_buffer_create(), hb_buffer_destroy);
        // Passing the whole line with the run's range lets letters join according to their
        // neighbours outside the run, and makes clusters count from the start of the line.
        hb_buffer_add_utf16(buffer.get(), reinterpret_cast<const uint16_t*>(text.data()), static_cast<int>(text.size()),
                            run.start, run.length);
        hb_buffer_set_direction(buffer.get(), run.isRightToLeft ? HB_DIRECTION_RTL : HB_DIRECTION_LTR);
        // Or it would be that of the process's locale.
        hb_buffer_set_language(buffer.get(), hb_language_from_string("und", -1));
        // Fills in only what is still unset, here the script, so it must follow the direction and
        // language.
        hb_buffer_guess_segment_properties(buffer.get());
        hb_shape(font.get(), buffer.get(), nullptr, 0);

        const hb_glyph_info_t* const glyphs = hb_buffer_get_glyph_infos(buffer.get(), nullptr);
        const hb_glyph_position_t* const positions = hb_buffer_get_glyph_positions(buffer.get(), nullptr);
        for (unsigned i = 0; i < hb_buffer_get_length(buffer.get()); ++i) {
            // Offsets move this glyph alone, while advances move the pen: after an advance of 500,
            // a mark with offset -200 and no advance stands at 300, and the next glyph starts from
            // 500.
            places.push_back({ glyphs[i].codepoint, glyphs[i].cluster, pen + positions[i].x_offset,
                               positions[i].y_offset, positions[i].x_advance });
            pen += positions[i].x_advance;
        }
    }
    return places;
}

} // namespace Kestrel
