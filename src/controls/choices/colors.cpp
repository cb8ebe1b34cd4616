/*
 * Holds the table of colours that people choose from and turns colour numbers into RGB. colorAt
 * gives the number of a table entry and puts in the person's own colour where the entry is a
 * custom one, so its answer can change between calls. FN_ResGetColor goes on from such a number:
 * its high bits decide whether the system, the short list of links or the number itself supplies
 * the colour.
 */
#include "controls/choices/colors.h"

#include "controls/dialog_helpers.h"
#include "toolkit/window.h"

namespace {

constexpr uint16_t custom_name = 620;
// Custom entries start here, so index 20 is custom colour 0 and index 35 is 15. An entry added
// before them must move this number too.
constexpr size_t first_custom = 20;

// Plain numbers have blue in the high byte and red in the low one, so 0x0000FF is red. no_color
// must stay last, because shInitColorCombo leaves it out by shortening its count by one.
constexpr choices::NamedColor colors[] = {
    {0x000000, 600},   // black, white, red, fuchsia
    {0xFFFFFF, 601},
    {0x0000FF, 602},
    {0xFF00FF, 603},
    {0x00FF00, 604},   // lime, yellow, blue, aqua
    {0x00FFFF, 605},
    {0xFF0000, 606},
    {0xFFFF00, 607},
    {0x000080, 608},   // maroon, purple, green, olive
    {0x800080, 609},
    {0x008000, 610},
    {0x008080, 611},
    {0x800000, 612},   // navy, teal, gray, silver
    {0x808000, 613},
    {0x808080, 614},
    {0xC0C0C0, 615},
    {0xC0DCC0, 616},   // mint, sky, cream, medium gray
    {0xF0CAA6, 617},
    {0xF0FBFF, 618},
    {0xA4A0A0, 619},

    {color_custom, custom_name},
    {color_custom, custom_name},
    {color_custom, custom_name},
    {color_custom, custom_name},
    {color_custom, custom_name},
    {color_custom, custom_name},
    {color_custom, custom_name},
    {color_custom, custom_name},
    {color_custom, custom_name},
    {color_custom, custom_name},
    {color_custom, custom_name},
    {color_custom, custom_name},
    {color_custom, custom_name},
    {color_custom, custom_name},
    {color_custom, custom_name},
    {color_custom, custom_name},

    {color_window, 625},
    {color_window_text, 623},
    {color_workspace, 622},
    {color_button_face, 624},

    {color_of_system + COLOR_SCROLLBAR, 626},
    {color_of_system + COLOR_BACKGROUND, 627},
    {color_of_system + COLOR_ACTIVECAPTION, 628},
    {color_of_system + COLOR_INACTIVECAPTION, 629},
    {color_of_system + COLOR_MENU, 630},
    {color_of_system + COLOR_WINDOWFRAME, 631},
    {color_of_system + COLOR_MENUTEXT, 632},
    {color_of_system + COLOR_CAPTIONTEXT, 633},
    {color_of_system + COLOR_ACTIVEBORDER, 634},
    {color_of_system + COLOR_INACTIVEBORDER, 635},
    {color_of_system + COLOR_HIGHLIGHT, 636},
    {color_of_system + COLOR_HIGHLIGHTTEXT, 637},
    {color_of_system + COLOR_BTNSHADOW, 638},
    {color_of_system + COLOR_GRAYTEXT, 639},
    {color_of_system + COLOR_BTNTEXT, 640},
    {color_of_system + COLOR_INACTIVECAPTIONTEXT, 641},
    {color_of_system + COLOR_BTNHIGHLIGHT, 642},
    {color_of_system + COLOR_3DDKSHADOW, 643},
    {color_of_system + COLOR_3DLIGHT, 644},
    {color_of_system + COLOR_INFOTEXT, 645},
    {color_of_system + COLOR_INFOBK, 646},
    {color_of_system + 128, 647},   // links: usual, with the pointer, pressed, visited
    {color_of_system + 129, 649},
    {color_of_system + 130, 650},
    {color_of_system + 131, 648},

    {no_color, 621},
};
static_assert(std::size(colors) == choices::color_count);

}   // namespace

std::span<const choices::NamedColor, choices::color_count> choices::namedColors() {
    return colors;
}

// The index must be below color_count. Index 22 asks for custom colour 2; if that is 0x123456, the
// result is 0x01123456.
uint32_t choices::colorAt(size_t index) {
    const uint32_t color = colors[index].color;
    return color == color_custom ? color | shGetCustomColor(static_cast<int32_t>(index - first_custom)) : color;
}

COLORREF FN_ResGetColor(uint32_t color) {
    // In the order of the indices from 128 on: usual, with the pointer, pressed, visited.
    constexpr COLORREF links[] = {0xFF0000, 0x0000FF, 0x800080, 0x800080};
    constexpr uint32_t first_link = 128;
    if (color & color_window) return GetSysColor(COLOR_WINDOW);
    if (color & color_window_text) return GetSysColor(COLOR_WINDOWTEXT);
    if (color & color_workspace) return GetSysColor(COLOR_APPWORKSPACE);
    if (color & color_button_face) return GetSysColor(COLOR_BTNFACE);
    const uint32_t index = color & 0xFFFFFF;
    // Custom and plain colours end here, without their top byte: 0x01123456 gives 0x123456.
    // no_color has no bit that was tested before, so it comes out as white, 0xFFFFFF.
    if (!(color & color_of_system)) return index;
    if (index < first_link) return GetSysColor(static_cast<int32_t>(index));
    // Index 129 gives links[1], red; from 132 on the answer is white.
    return index - first_link < std::size(links) ? links[index - first_link] : 0xFFFFFF;
}
