// The numbers by which records name the calls they stand for.

#pragma once

#include <cstdint>

namespace platform::drawing {

enum class Call : uint16_t {
    end = 0,
    save = 0x001E,
    realize_palette = 0x0035,
    create_palette = 0x00F7,
    set_back_mode = 0x0102,
    set_map_mode = 0x0103,
    set_mix_mode = 0x0104,
    set_fill_mode = 0x0106,
    set_stretch_mode = 0x0107,
    set_character_extra = 0x0108,
    restore = 0x0127,
    invert_region = 0x012A,
    paint_region = 0x012B,
    select_clip = 0x012C,
    select = 0x012D,
    set_text_align = 0x012E,
    create_pattern_brush = 0x0142,
    delete_object = 0x01F0,
    create_old_pattern_brush = 0x01F9,
    set_back_color = 0x0201,
    set_text_color = 0x0209,
    set_justification = 0x020A,
    set_window_origin = 0x020B,
    set_window_extent = 0x020C,
    set_viewport_origin = 0x020D,
    set_viewport_extent = 0x020E,
    offset_window_origin = 0x020F,
    offset_viewport_origin = 0x0211,
    line_to = 0x0213,
    move_to = 0x0214,
    offset_clip = 0x0220,
    fill_region = 0x0228,
    select_palette = 0x0234,
    create_pen = 0x02FA,
    create_font = 0x02FB,
    create_brush = 0x02FC,
    polygon = 0x0324,
    polyline = 0x0325,
    scale_window_extent = 0x0410,
    scale_viewport_extent = 0x0412,
    exclude_clip = 0x0415,
    intersect_clip = 0x0416,
    ellipse = 0x0418,
    rectangle = 0x041B,
    set_pixel = 0x041F,
    frame_region = 0x0429,
    text_out = 0x0521,
    polygons = 0x0538,
    round_rectangle = 0x061C,
    fill_pattern = 0x061D,
    escape = 0x0626,
    create_region = 0x06FF,
    arc = 0x0817,
    pie = 0x081A,
    chord = 0x0830,
    copy_dib = 0x0940,
    extended_text_out = 0x0A32,
    stretch_copy_dib = 0x0B41,
    set_dib_to_device = 0x0D33,
    stretch_dib = 0x0F43,
};

inline constexpr int32_t escape_comment = 15;
inline constexpr uint16_t pattern_of_context = 3, pattern_of_dib = 5;   // whose colours a pattern brush has

// Parameters of 32 bits take two words.
constexpr int32_t lowWord(uint32_t value) {
    return static_cast<int16_t>(value);
}
constexpr int32_t highWord(uint32_t value) {
    return static_cast<int16_t>(value >> 16);
}

}   // namespace platform::drawing
