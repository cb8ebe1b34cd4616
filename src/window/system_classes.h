// The system classes by number. What a control is and does goes by the first system class among its ancestors
// (`ob_get_obinst_system_class`), and the window layer branches on it everywhere.
//
// `classes/` declares these classes with their fields, and class_fields.h, which the build makes of it, has the names:
// `PushButton::CancelButton`, or `PushButton::X`, which is its ancestor's.

#pragma once

#include "class_fields.h"
#include "objmgr/groups/group_records.h"

enum FN_SYSCLASS : uint32_t {
    class_none = 0,
    class_graph_attributes = system_classes::GrDispAttr::class_code,
    class_user_object = system_classes::UserObject::class_code,
    class_application = system_classes::Application::class_code,
    class_graph_axis = system_classes::GrAxis::class_code,
    class_rowscape = system_classes::Rowscape::class_code,
    class_data_store = system_classes::DataStore::class_code,
    class_window = system_classes::Window::class_code,
    class_transaction = system_classes::Transaction::class_code,
    class_pipeline = system_classes::Pipeline::class_code,
    class_rowscape_child = system_classes::RowscapeChild::class_code,
    class_picture_box = system_classes::PictureBox::class_code,
    class_label = system_classes::Label::class_code,
    class_check_button = system_classes::CheckButton::class_code,
    class_push_button = system_classes::PushButton::class_code,
    class_rowscape_object = system_classes::RowscapeObject::class_code,
    class_drop_down_list = system_classes::DropDownList::class_code,
    class_picture_drop_down_list = system_classes::PictureDropDownList::class_code,
    class_graph = system_classes::GraphControl::class_code,
    class_group_frame = system_classes::GroupFrame::class_code,
    class_horizontal_progress_bar = system_classes::HorizontalProgressBar::class_code,
    class_horizontal_scroll_bar = system_classes::HorizontalScrollBar::class_code,
    class_horizontal_track_bar = system_classes::HorizontalTrackBar::class_code,
    class_line = system_classes::LineShape::class_code,
    class_text_list = system_classes::TextList::class_code,
    class_picture_list = system_classes::PictureList::class_code,
    class_list_view = system_classes::ListViewControl::class_code,
    class_sheet_area = system_classes::SheetArea::class_code,   // the client area of a frame, in which its sheets lie
    class_menu = system_classes::Menu::class_code,
    class_sub_menu = system_classes::SubMenu::class_code,
    class_text_area = system_classes::TextArea::class_code,
    class_oval = system_classes::OvalShape::class_code,
    class_ole_document = system_classes::OleDocumentControl::class_code,
    class_ole_control = system_classes::ActiveXControl::class_code,
    class_option_button = system_classes::OptionButton::class_code,
    class_rectangle = system_classes::RectangleShape::class_code,
    class_rich_text = system_classes::RichTextControl::class_code,
    class_round_rectangle = system_classes::RoundRectangleShape::class_code,
    class_text_field = system_classes::TextField::class_code,
    class_link_label = system_classes::LinkLabel::class_code,
    class_tab_control = system_classes::TabControl::class_code,
    class_tree_view = system_classes::TreeViewControl::class_code,
    class_vertical_progress_bar = system_classes::VerticalProgressBar::class_code,
    class_vertical_scroll_bar = system_classes::VerticalScrollBar::class_code,
    class_vertical_track_bar = system_classes::VerticalTrackBar::class_code,
    class_masked_field = system_classes::MaskedField::class_code,
    class_picture_button = system_classes::PicturePushButton::class_code,
    class_link_picture = system_classes::LinkPicture::class_code,
};

// What does not need the exact class goes by the kind.
enum FN_CTLKIND : uint32_t {
    kind_other = 0,    // windows, sheet areas
    kind_button = 1,   // also labels, pictures, group frames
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
