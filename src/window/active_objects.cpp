#include "window/active_objects.h"

#include <algorithm>
#include <iterator>

#include "engine/presentation_engine.h"
#include "objmgr/instances/holders.h"
#include "objmgr/instances/instance_fields.h"
#include "objmgr/instances/instances.h"
#include "objmgr/instances/local_instance.h"
#include "objmgr/session/session_parts.h"
#include "objmgr/upper_layers.h"
#include "platform/clock.h"
#include "toolkit/dialog.h"
#include "toolkit/sheets.h"
#include "toolkit/window.h"
#include "window/controls/creation.h"
#include "window/dragging/dragging.h"
#include "window/menus/menu_items.h"
#include "window/object_fields.h"
#include "window/presentations/presentations.h"
#include "window/window_layer.h"
#include "window/windows/window_data.h"

using namespace system_classes;

namespace {

constexpr size_t most_ended = 1000;   // more than the scripts of one event close

std::vector<FN_CTLDATA*>& listOf(obThis* session) {
    return partOf<ActiveObjects>(session).all;
}

bool isWindow(const FN_CTLDATA* control) {
    return control->type() == class_window;
}

// Nothing finds it any more when its object ends.
void remove(obThis* session, FN_CTLDATA* control) {
    std::erase(listOf(session), control);
    if (control->window && control->kind() != kind_shape)
        RemovePropA(control->window, window_layer::descriptorProperty());
    endDescriptor(session, control);
}

}   // namespace

inline namespace application {

void endDescriptor(obThis* session, FN_CTLDATA* control) {
    if (control->instance) ob_clear_instance_ref(session, &control->instance);
    FN_CtlFree(session, control);
    *control = {};
    auto& ended = partOf<ActiveObjects>(session).ended;
    ended.emplace_back(control);
    if (ended.size() > most_ended) ended.pop_front();
}

// ---- entering and finding

FN_CTLDATA* FN_ActObjAdd(obThis* session, FN_CTLDATA* control, HWND parent) {
    listOf(session).push_back(control);
    control->session = session;
    control->parent = parent;
    ob_obinst* instance = control->instance;
    if (control->type() == class_data_store) {
        ob_obinst_watch(instance, &control->instance);   // it ends with the script's last variable
    } else {
        ob_set_ulong_field(session, instance, GraphicObject::WindowHandle, control->window);
        ob_insert_inst_ref_dbg(session, instance, &control->instance, "fnactobj", 0);
    }
    if (control->kind() != kind_shape && control->window)
        SetPropA(control->window, window_layer::descriptorProperty(), nearAddress(control));
    return control;
}

FN_CTLDATA* FN_ActObjFindHwnd(obThis* session, HWND window) {
    FN_CTLDATA* control = FN_CtlFromHwnd(window);
    return control && control->session == session ? control : nullptr;
}

int32_t FN_ActObjHasHwnd(obThis* session, HWND window) {
    return FN_ActObjFindHwnd(session, window) != nullptr;
}

FN_CTLDATA* FN_ActObjCheck(obThis* session, FN_CTLDATA* control) {
    return std::ranges::count(listOf(session), control) ? control : nullptr;
}

FN_CTLDATA* FN_CtlFromHwnd(HWND window) {
    return window ? nearPointer<FN_CTLDATA>(GetPropA(window, window_layer::descriptorProperty())) : nullptr;
}

FN_CTLDATA* controlAround(HWND window) {
    for (; window; window = GetParent(window))
        if (FN_CTLDATA* control = FN_CtlFromHwnd(window)) return control;
    return nullptr;
}

FN_CTLDATA* FN_CtlFromInst(obThis* session, ob_obinst* instance) {
    if (!instance || instance->isRemote()) return nullptr;
    const auto& all = listOf(session);
    if (all.empty()) return nullptr;
    if (systemClassOf(session, instance) != class_data_store) {
        FN_CTLDATA* control = FN_CtlFromHwnd(ob_get_ulong_field(session, instance, GraphicObject::WindowHandle));
        if (control && control->instance == instance) return control;
    }
    const auto found = std::ranges::find_if(all, [=](const FN_CTLDATA* each) { return each->instance == instance; });
    return found == all.end() ? nullptr : *found;
}

WindowState* windowStateOf(HWND window) {
    return windowStateOf(FN_CtlFromHwnd(window));
}

obThis* FN_RtFromHwnd(HWND window) {
    const FN_CTLDATA* control = FN_CtlFromHwnd(window);
    return control ? control->session : nullptr;
}

FN_RUNTIME_DATA* FN_RtDataFromHwnd(HWND window) {
    const obThis* session = FN_RtFromHwnd(window);
    return session ? session->window_data : nullptr;
}

void* FN_GetFromHwnd(HWND window, int32_t what) {
    switch (what) {
    case 0:
    case 1: return FN_RtFromHwnd(window);
    case 2: return FN_RtDataFromHwnd(window);
    case 3:
    case 4: return FN_CtlFromHwnd(window);
    default: return nullptr;
    }
}

int32_t FN_ActObjCountWindows(obThis* session) {
    return static_cast<int32_t>(std::ranges::count_if(
        listOf(session), [](const FN_CTLDATA* each) { return each->type() != class_data_store; }));
}

int32_t FN_ActObjCountOfWindow(obThis* session, HWND window) {
    return static_cast<int32_t>(std::ranges::count_if(listOf(session), [=](const FN_CTLDATA* each) {
        return each->window == window || (!isWindow(each) && each->parent == window);
    }));
}

void FN_ActObjBroadcast(obThis* session, uint32_t type, uint32_t message, uintptr_t word, intptr_t value) {
    const std::vector<FN_CTLDATA*> all = listOf(session);
    for (FN_CTLDATA* each : all)
        if (FN_ActObjCheck(session, each) && each->type() == type && each->window)
            SendMessageA(each->window, message, word, value);
}

// The places: the look of the title and of the legend, each of the three axes with the looks of its label and its texts, and the last look.
FN_CTLDATA* FN_ActObjFindGraphPart(obThis* session, ob_obinst* part, int32_t* slot) {
    for (FN_CTLDATA* graph : listOf(session)) {
        if (graph->type() != class_graph || !graph->instance) continue;
        *slot = 0;
        const auto isPart = [&](ob_obinst* owner, uint32_t field) {
            const bool isHere = owner && ob_get_inst_field(session, owner, field) == part;
            *slot += !isHere;
            return isHere;
        };
        if (isPart(graph->instance, GraphControl::TitleAttributes) ||
            isPart(graph->instance, GraphControl::LegendAttributes))
            return graph;
        for (uint32_t field = GraphControl::CategoryAxis; field <= GraphControl::SeriesAxis; ++field) {
            ob_obinst* const axis = ob_get_inst_field(session, graph->instance, field);
            if (isPart(graph->instance, field) || isPart(axis, GrAxis::LabelAttributes) ||
                isPart(axis, GrAxis::TextAttributes))
                return graph;
        }
        if (isPart(graph->instance, GraphControl::ExtraAttributes)) return graph;
    }
    return nullptr;
}

// ---- windows

int32_t FN_ActObjRemoveWindow(obThis* session, HWND window) {
    FN_DragStopWithin(session, window);
    FN_MenuItemsRemove(session, window);
    std::vector<FN_CTLDATA*>& all = listOf(session);
    std::vector<FN_CTLDATA*> within;
    std::ranges::copy_if(all, std::back_inserter(within),
                         [=](const FN_CTLDATA* each) { return !isWindow(each) && each->parent == window; });
    for (FN_CTLDATA* each : within) {
        if (!FN_ActObjCheck(session, each)) continue;   // gone with another one
        if (each->isOpenedAtRunTime && each->instance) ob_destroy_obinst(session, each->instance);
        if (FN_ActObjCheck(session, each)) remove(session, each);
    }
    const auto own = std::ranges::find_if(all, [=](auto* each) { return isWindow(each) && each->window == window; });
    if (own != all.end()) remove(session, *own);
    return FN_ActObjCountWindows(session) == 0;
}

void FN_ActObjRemoveDataStore(obThis* session, FN_CTLDATA* control) {
    ob_obinst* instance = control->instance;
    const uint32_t object = FN_RSGetObject(session, instance);
    if (control->window)
        DestroyWindow(control->window);   // which ends the object for its parts, too
    else if (object && presentation_engine::entries().isThere)
        presentation_engine::entries().DS_Destroy(object);
    if (ob_obinst* within = ob_get_inst_field(session, instance, DataStore::Parts)) ob_destroy_obinst(session, within);
    ob_set_underlying_object(session, instance, nullptr);
    control->window = 0;
    remove(session, control);
}

std::vector<HWND> FN_WndList(obThis* session, HWND parent) {
    std::vector<HWND> result;
    for (const FN_CTLDATA* each : listOf(session))
        if (isWindow(each) && (!parent || each->parent == parent)) result.push_back(each->window);
    return result;
}

std::vector<HWND> FN_WndListByType(obThis* session, uint32_t windowKind) {
    std::vector<HWND> result;
    for (FN_CTLDATA* each : listOf(session))
        if (isWindow(each) && stateOf<WindowState>(*each).kind == windowKind) result.push_back(each->window);
    return result;
}

void FN_WndCloseAll(obThis* session, int32_t suspend) {
    session->halt = 1;
    if (suspend) session->window_data->isActive = 0;
    session->window_data->suspended = suspend;
    withinMemory(0, [&] {
        for (HWND window : FN_WndList(session, 0)) PostMessageA(window, WM_CLOSE, 0, 0);
        return 0;
    });
}

namespace {

bool isAsking(HWND window) {
    const WindowState* state = windowStateOf(window);
    const bool isMinimisedWithOwner = IsIconic(GetWindow(window, GW_OWNER));
    return state && !state->isClosing && (IsWindowVisible(window) || isMinimisedWithOwner);
}

}   // namespace

void FN_WndEnableOthers(obThis* session, HWND window, int32_t enable) {
    HWND question = 0;   // the newest one that is still open: older windows go on waiting for it
    for (const HWND each : FN_WndListByType(session, window_response))
        if (enable && each != window && isAsking(each)) question = each;
    bool waits = question != 0;
    for (HWND other : FN_WndList(session, 0)) {
        if (other == question) waits = false;
        if (waits) continue;
        FN_CTLDATA* control = FN_ActObjFindHwnd(session, other);
        if (!control || other == window || stateOf<WindowState>(*control).kind == window_sheet) continue;
        if (!enable || (control->instance && ob_get_int_field(session, control->instance, Window::Enabled)))
            platform::enableBesideDialogs(other, enable);
    }
    if (question) return;
    if (session->window_data->isPlugin) {   // the host's window around it
        const HWND top = platform::topLevelAround(window);
        if (top != window) platform::enableBesideDialogs(top, enable);
    }
    if (const HWND host = session->window_data->helperWindow) platform::enableBesideDialogs(host, enable);
}

void FN_WndResponseDisable(HWND window) {
    FN_CTLDATA* control = FN_CtlFromHwnd(window);
    const WindowState* state = windowStateOf(control);
    if (!state || state->kind != window_response) return;
    // One that a script brings to the front may wait for a newer one: else each would disable the other.
    const std::vector<HWND> all = FN_WndListByType(control->session, window_response);
    if (std::none_of(std::ranges::find(all, window) + 1, all.end(), isAsking))
        FN_WndEnableOthers(control->session, window, 0);
}

// ---- services

void FN_IdleTouch(HWND window) {
    FN_RUNTIME_DATA* data = FN_RtDataFromHwnd(window);
    if (data && data->idleInterval) data->lastActivity = GetTickCount();
}

}   // namespace application

// ---- for hosts

int32_t FN_RtHandle(obThis* session, HWND window) {
    return FN_ActObjHasHwnd(session, window);
}

HWND FN_RtActiveWnd(obThis* session) {
    return session->window_data && FN_ActObjCountWindows(session) > 0 ? session->window_data->activeWindow : 0;
}

HWND FN_RtScriptWnd(obThis* session) {
    return session->window_data && IsWindow(session->window_data->eventWindow) ? session->window_data->eventWindow : 0;
}

void* FN_RtWndProp(HWND window, int32_t what) {
    return FN_GetFromHwnd(window, what);
}

void FN_RtBroadcast(obThis* session, uint32_t type, uint32_t message, uintptr_t word, intptr_t value) {
    withinMemory(0, [&] {
        FN_ActObjBroadcast(session, type, message, word, value);
        return 0;
    });
}
