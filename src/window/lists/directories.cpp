// Lists of files, folders and drives, and what a person chooses from them.

#include <cstdio>

#include "foundation/files/osdialog.h"
#include "platform/path.h"
#include "window/called_control.h"
#include "window/lists/lists.h"

using namespace sysfunc;

namespace {

bool dropsDown(const CalledControl& list) {
    return list->kind() == kind_drop_down;
}

// A label that is to show the directory. It has an id of its own meanwhile, so that filling the list finds just this one; it may
// also lie in another window than the list.
class PathLabel {
public:
    PathLabel(HWND label, HWND parent) : label_(label) {
        if (!label_) return;
        id_ = GetDlgCtrlID(label_);
        SetWindowLongA(label_, GWL_ID, -1);
        const auto instance = reinterpret_cast<HMODULE>(GetWindowLongA(label_, GWL_HINSTANCE));
        hidden_ = CreateWindowExA(0, "static", "", WS_CHILD, 0, 0, 480, 0, parent, static_cast<uint32_t>(id_), instance,
                                  nullptr);
    }
    ~PathLabel() {
        if (!label_) return;
        if (hidden_) DestroyWindow(hidden_);
        SetWindowLongA(label_, GWL_ID, id_);
    }
    PathLabel& operator=(PathLabel&&) = delete;

    int32_t id() const { return label_ ? id_ : 0; }
    void show() const {
        char path[long_path_size] = "";
        if (!hidden_) return;
        GetWindowTextA(hidden_, path, sizeof path);
        SetWindowTextA(label_, path);
    }

private:
    HWND label_, hidden_ = 0;
    int32_t id_ = 0;
};

}   // namespace

SYSTEM_FUNCTION(fnDirList) {
    Arguments arguments(session, count);
    const std::string_view specification = arguments.text();
    const auto types = static_cast<uint16_t>(arguments.shortNumber());
    ob_obinst* shown = count > 2 ? arguments.object() : nullptr;
    const CalledControl list(session);
    if (list.isNull() || arguments.anyNull()) return giveNull(session, type_boolean);
    if (!list.isOpen() || specification.size() >= long_path_size) return giveBoolean(session, false);
    const FN_CTLDATA* label = shown ? FN_CtlFromInst(session, shown) : nullptr;
    const PathLabel path(label ? label->window : 0, list->parent);
    char changed[long_path_size];
    std::snprintf(changed, sizeof changed, "%s", specification.data());
    const auto fill = dropsDown(list) ? osDlgDirListComboBox : osDlgDirList;
    const bool isFilled = fill(list->parent, changed, GetDlgCtrlID(list.window()), path.id(), types);
    if (isFilled) path.show();
    return giveBoolean(session, isFilled);
}

SYSTEM_FUNCTION(fnDirSelect) {
    Arguments arguments(session, count);
    OT_REFPAK* variable = arguments.variable();
    const CalledControl list(session);
    if (list.isNull()) return giveNull(session, type_boolean);
    if (!list.isOpen() || !variable) return giveBoolean(session, false);
    char selected[long_path_size] = "";
    const auto select = dropsDown(list) ? DlgDirSelectComboBoxExA : DlgDirSelectExA;
    const bool isFolder = select(list->parent, selected, sizeof selected, GetDlgCtrlID(list.window()));
    assignText(session, variable, selected);
    return giveBoolean(session, isFolder);
}
