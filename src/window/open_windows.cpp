// What hosts and debuggers ask about the windows that are open.

#include <cstring>
#include <vector>

#include "objmgr/classes/variables.h"
#include "objmgr/instances/instance_fields.h"
#include "platform/within_memory.h"
#include "toolkit/menu.h"
#include "window/active_objects.h"
#include "window/menus/menu_items.h"
#include "window/runtime.h"
#include "window/windows/window_data.h"

using namespace system_classes;

namespace {

// One record for each open window, by the name that `nameOf` gives for it: that of a global variable which holds an object.
template <class NameOf>
OB_VAR_INFO* describe(obThis* session, uint32_t* count, const char* kind, NameOf nameOf) {
    std::vector<OB_VAR_INFO> found;
    for (HWND window : FN_WndList(session, 0)) {
        const FN_CTLDATA* control = FN_ActObjFindHwnd(session, window);
        const char* name = control && control->instance ? nameOf(control->instance.get()) : nullptr;
        const uint32_t* variable = name && *name ? ob_get_global_var_data(session, name) : nullptr;
        if (!variable || !*variable) continue;
        OB_VAR_INFO info{};
        info.name = name;
        info.typeName = kind;
        std::memcpy(&info.value, variable, sizeof info.value);
        found.push_back(info);
    }
    *count = static_cast<uint32_t>(found.size());
    if (found.empty()) return nullptr;
    auto* result = static_cast<OB_VAR_INFO*>(
        kzstg_alc(session->heap, static_cast<uint32_t>(found.size() * sizeof(OB_VAR_INFO)), session->result_pool));
    std::memcpy(result, found.data(), found.size() * sizeof(OB_VAR_INFO));
    return result;
}

}   // namespace

OB_VAR_INFO* FN_RtWndInfo(obThis* session, uint32_t* count) {
    *count = 0;
    return withinMemory<OB_VAR_INFO*>(nullptr, [&] {
        return describe(session, count, "window", [](ob_obinst* window) {
            const char* name = nullptr;
            window->getClassName(&name);
            return name;
        });
    });
}

OB_VAR_INFO* FN_RtMenuInfo(obThis* session, uint32_t* count) {
    *count = 0;
    return withinMemory<OB_VAR_INFO*>(nullptr, [&] {
        return describe(session, count, "menu", [&](ob_obinst* window) {
            return static_cast<const char*>(ob_get_ptr_field(session, window, Window::MenuName));
        });
    });
}

HACCEL FN_RtWndAccel(HWND window) {
    const HMENU menu = FN_RtWndMenu(window);
    return menu ? withinMemory(HACCEL{0}, [&] { return shortcutsOf(FN_RtFromHwnd(window), menu); }) : 0;
}

HMENU FN_RtWndMenu(HWND window) {
    const WindowState* state = windowStateOf(window);
    return state ? state->menu : 0;
}

const char* FN_RtWndMenuSelect(HWND window, uint32_t word, HMENU menu) {
    constexpr uint32_t menu_closed = 0xFFFF0000;
    obThis* session = FN_RtFromHwnd(window);
    const uint32_t flags = word >> 16;
    if (!session || flags & MF_SEPARATOR || word >= menu_closed) return nullptr;
    const MenuItem* item = flags & MF_POPUP ? FN_MenuItemFindPopup(session, window, GetSubMenu(menu, word & 0xFFFF))
                                            : FN_MenuItemFindId(session, word & 0xFFFF);
    if (!item || !item->instance) return nullptr;
    return static_cast<const char*>(ob_get_ptr_field(session, item->instance, Menu::MicroHelp));
}

void FN_RunSetHelperWindow(obThis* session, HWND window) {
    session->window_data->helperWindow = window;
}
