// The events of presentations: what the engine tells scripts, and the run time which of them have one.

#pragma once

#include <cstdint>

namespace presentation {

enum class Event : uint16_t {
    item_changed = 256,            // row, part, text
    item_validation_error = 512,   // the same
    retrieve_start = 768,
    retrieve_end = 769,   // rows
    retrieve_row = 770,   // row
    update_start = 1024,
    update_end = 1025,       // inserted, updated, deleted
    double_clicked = 1280,   // x, y, row, part; so the other mouse events
    clicked = 1281,
    right_double_clicked = 1282,
    db_error = 1536,            // code, text, statement, buffer, row
    item_change_focus = 1792,   // row, part
    row_changed = 2048,         // row
    row_changing = 2050,        // row, new row
    tab_out = 2304,
    back_tab_out = 2305,
    tab_up_out = 2306,
    tab_down_out = 2307,
    process_enter = 2308,
    focus_lost = 2309,
    focus_gained = 2310,
    mouse_move = 2311,
    left_button_up = 2313,
    right_pressed = 2314,
    right_button_up = 2315,
    edit_change = 2316,         // row, part, text
    scroll_horizontal = 2317,   // position, pane
    scroll_vertical = 2318,     // position
    sql_sending = 2319,         // request, kind, statement, buffer, row
    resize = 2320,              // kind, width, height
    mnemonic = 2322,
    print_start = 2323,   // pages
    print_page = 2324,    // page, copy
    print_end = 2325,     // pages
    key = 2326,           // key, flags
    drop_down = 2327,
    graph_create = 2328,
    print_margin_change = 2329,
    message_text = 2338,      // text
    button_clicking = 2355,   // row, part
    button_clicked = 2356,    // row, answer, part
    drag_drop = 2560,
    drag_enter = 2561,
    drag_leave = 2562,
    drag_within = 2563,
    html_context_applied = 3072,   // action
};

// The bits by which the engine knows the events that have a script (`rsSetEventFlags`).
struct EventBit {
    Event event;
    uint32_t first, second = 0;
};
inline constexpr EventBit event_bits[] = {
    {Event::edit_change, 0x40000000},
    {Event::db_error, 0x20000000},
    {Event::drag_drop, 0x10000000},
    {Event::drag_enter, 0x08000000},
    {Event::drag_leave, 0x04000000},
    {Event::drag_within, 0x02000000},
    {Event::drop_down, 0x01000000},
    {Event::graph_create, 0x00800000},
    {Event::scroll_horizontal, 0x00400000},
    {Event::item_changed, 0x00200000},
    {Event::item_change_focus, 0x00100000},
    {Event::item_validation_error, 0x00080000},
    {Event::key, 0x00040000},
    {Event::focus_lost, 0x00020000},
    {Event::clicked, 0x00010000},
    {Event::double_clicked, 0x00008000},
    {Event::left_button_up, 0x00004000},
    {Event::message_text, 0x00002000},
    {Event::mouse_move, 0x00001000},
    {Event::print_end, 0x00000800},
    {Event::print_margin_change, 0x00000400},
    {Event::print_page, 0x00000200},
    {Event::print_start, 0x00000100},
    {Event::right_double_clicked, 0x00000040},
    {Event::right_pressed, 0x00000020},
    {Event::right_button_up, 0x00000010},
    {Event::resize, 0x00000008},
    {Event::retrieve_end, 0x00000004},
    {Event::retrieve_row, 0x00000002},
    {Event::retrieve_start, 0x00000001},
    {Event::row_changed, 0, 0x80000000},
    {Event::focus_gained, 0, 0x40000000},
    {Event::sql_sending, 0, 0x20000000},
    {Event::tab_down_out, 0, 0x10000000},
    {Event::update_end, 0, 0x02000000},
    {Event::update_start, 0, 0x01000000},
    {Event::scroll_vertical, 0, 0x00800000},
    {Event::row_changing, 0, 0x00400000},
    {Event::html_context_applied, 0, 0x00200000},
};

}   // namespace presentation
