#include "window/descriptor.h"

#include <algorithm>
#include <iterator>

#include "objmgr/instances/instance_fields.h"
#include "sessions/runtime_data.h"
#include "window/control_data.h"
#include "window/controls/filling.h"
#include "window/pictures/drawing.h"

namespace {

// False for what other programs show.
bool fill(filling::Fields& fields, obThis* session) {
    switch (fields.control().type) {
    case class_user_object: filling::userObject(fields); return true;
    case class_window: filling::window(fields); return true;
    case class_picture_box:
    case class_link_picture: filling::pictureBox(fields); return true;
    case class_label:
    case class_link_label: filling::label(fields); return true;
    case class_check_button: filling::checkButton(fields); return true;
    case class_push_button: filling::pushButton(fields); return true;
    case class_drop_down_list:
    case class_picture_drop_down_list: filling::dropDownList(fields); return true;
    case class_group_frame: filling::groupFrame(fields); return true;
    case class_horizontal_progress_bar:
    case class_vertical_progress_bar: filling::progressBar(fields); return true;
    case class_horizontal_scroll_bar:
    case class_vertical_scroll_bar: filling::scrollBar(fields); return true;
    case class_horizontal_track_bar:
    case class_vertical_track_bar: filling::trackBar(fields); return true;
    case class_line: filling::line(fields); return true;
    case class_text_list:
    case class_picture_list: filling::textList(fields); return true;
    case class_list_view: filling::listView(fields); return true;
    case class_sheet_area: filling::sheetArea(fields); return true;
    case class_text_area: filling::textArea(fields); return true;
    case class_oval:
    case class_rectangle: filling::closedShape(fields); return true;
    case class_option_button: filling::optionButton(fields); return true;
    case class_round_rectangle: filling::roundRectangle(fields); return true;
    case class_text_field: filling::textField(fields); return true;
    case class_tab_control: filling::tabControl(fields); return true;
    case class_tree_view: filling::treeView(fields); return true;
    case class_masked_field: filling::maskedField(fields); return true;
    case class_picture_button: filling::pictureButton(fields); return true;
    case class_graph: filling::graph(fields, session); return true;
    case class_rowscape: filling::rowscape(fields); return true;
    case class_data_store: filling::dataStore(fields); return true;
    case class_rich_text: filling::richText(fields); return true;
    default: return false;
    }
}

constexpr FN_SYSCLASS drawn_by_parent[] = {class_picture_box,    class_label,       class_graph,
                                           class_ole_document,   class_ole_control, class_link_label,
                                           class_picture_button, class_link_picture};

}   // namespace

inline namespace application {

int32_t FN_CtlDescInit(obThis* session, ob_obinst* instance, uint32_t type, FN_CTLDATA* control) {
    *control = FN_CTLDATA();
    control->instance = instance;
    control->type = static_cast<FN_SYSCLASS>(type & 0xFFFF);
    return FN_CtlFill(session, control);
}

int32_t FN_CtlFill(obThis* session, FN_CTLDATA* control) {
    filling::Fields fields(session, *control);
    return fill(fields, session);
}

int32_t FN_CtlRefill(obThis* session, FN_CTLDATA* control) {
    return FN_CtlFill(session, control);   // the state is made only when there is none
}

void FN_CtlFreeExtra(obThis* session, FN_CTLDATA* control) {
    if (std::ranges::find(drawn_by_parent, control->type) != std::end(drawn_by_parent)) FN_OwnerFree(session, control);
    control->windowClass.clear();
    control->data.reset();
    control->state.reset();
}

}   // namespace application

int32_t FN_FieldGetCtl(obThis* session, ob_obinst* instance, uint32_t type, FN_CTLDATA* control) {
    return withinMemory(0, [&] { return FN_CtlDescInit(session, instance, type, control); });
}

int32_t FN_FieldGetUO(obThis* session, ob_obinst* instance, FN_CTLDATA* control) {
    return FN_FieldGetCtl(session, instance, class_user_object, control);
}

int32_t FN_FieldGetWN(obThis* session, ob_obinst* instance, FN_CTLDATA* control) {
    return FN_FieldGetCtl(session, instance, class_window, control);
}

const char* FN_FieldGetAppString(obThis* session, uint32_t field) {
    const FN_RUNTIME_DATA* data = session->window_data;
    if (!data || !data->isActive || !data->application) return nullptr;
    return static_cast<const char*>(ob_get_ptr_field(session, data->application, field));
}
