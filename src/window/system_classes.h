// The system classes by number. What a control is and does goes by the first system class among its ancestors
// (`ob_get_obinst_system_class`), and the window layer branches on it everywhere.
//
// `classes/` declares these classes with their fields. Where the window layer reads a field, it names it by a constant beside the
// code that uses it: the numbers differ from class to class.

#pragma once

#include "objmgr/groups/group_records.h"

enum FN_SYSCLASS : uint32_t {
    class_none = 0,
    class_graph_attributes = 16486,
    class_user_object = 16487,
    class_application = 16488,
    class_graph_axis = 16489,
    class_rowscape = 16494,
    class_data_store = 16495,
    class_window = 16496,
    class_transaction = 16497,
    class_pipeline = 16507,
    class_rowscape_child = 16512,
    class_picture_box = 16513,
    class_label = 16514,
    class_check_button = 16515,
    class_push_button = 16516,
    class_rowscape_object = 16517,
    class_drop_down_list = 16519,
    class_picture_drop_down_list = 16520,
    class_graph = 16521,
    class_group_frame = 16522,
    class_horizontal_progress_bar = 16523,
    class_horizontal_scroll_bar = 16524,
    class_horizontal_track_bar = 16525,
    class_line = 16526,
    class_text_list = 16527,
    class_picture_list = 16528,
    class_list_view = 16530,
    class_sheet_area = 16531,   // the client area of a frame, in which its sheets lie
    class_menu = 16532,
    class_sub_menu = 16533,
    class_text_area = 16534,
    class_oval = 16535,
    class_ole_document = 16539,
    class_ole_control = 16540,
    class_option_button = 16541,
    class_rectangle = 16542,
    class_rich_text = 16543,
    class_round_rectangle = 16544,
    class_text_field = 16545,
    class_link_label = 16546,
    class_tab_control = 16547,
    class_tree_view = 16549,
    class_vertical_progress_bar = 16550,
    class_vertical_scroll_bar = 16551,
    class_vertical_track_bar = 16552,
    class_masked_field = 16553,
    class_picture_button = 16554,
    class_link_picture = 16555,
};

// What does not need the exact class goes by the kind.
enum FN_CTLKIND : uint32_t {
    kind_other = 0,   // windows, group frames, sheet areas
    kind_button = 1,
    kind_rowscape = 2,
    kind_drop_down = 3,
    kind_edit = 4,
    kind_list = 5,
    kind_bar = 6,   // scroll and track bars
    kind_user_object = 7,
    kind_shape = 8,   // lines, ovals and rectangles, which have no window
    kind_ole = 9,
    kind_tab = 10,
    kind_rich_text = 11,
    kind_list_view = 12,
    kind_tree_view = 13,
    kind_progress = 14,
};
