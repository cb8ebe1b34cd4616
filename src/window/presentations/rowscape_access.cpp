#include "window/presentations/rowscape_access.h"

#include <algorithm>
#include <cstring>
#include <iterator>

#include "engine/presentation_engine.h"
#include "ole/controls/control_functions.h"
#include "ole/native_pointers.h"
#include "platform/counted.h"
#include "platform/hand_out.h"
#include "window/active_objects.h"
#include "window/control_data.h"
#include "window/embedding/ole_controls.h"

using namespace presentation_engine;

namespace {

constexpr size_t name_size = 256;

intptr_t ask(HWND window, uint32_t request, uintptr_t word = 0, intptr_t value = 0) {
    return window && entries().rsSendMessage ? entries().rsSendMessage(window, request, word, value) : 0;
}
int32_t act(HWND window, uint32_t request, int32_t word, intptr_t value) {
    if (!window || !entries().rsSendMessage) return -1;
    return static_cast<int32_t>(entries().rsSendMessage(window, request, static_cast<uintptr_t>(word), value)) >= 0
               ? 1
               : -1;
}

int32_t handOut(const char* text, char* buffer, int32_t size) {
    std::memset(buffer, 0, static_cast<size_t>(size));
    if (!text) return 0;
    platform::handOutCut(text, buffer, static_cast<uint32_t>(size));
    return static_cast<int32_t>(std::strlen(text));
}

template <class Entry>
int32_t nameAtPointer(HWND window, Entry entry, char* buffer, int32_t size) {
    if (!buffer || size <= 0) return 0;
    char name[name_size] = "";
    const bool isThere = window && entry && entry(window, name) >= 0;
    return handOut(isThere ? name : nullptr, buffer, size);
}

bool hasType(HWND window, int32_t column, std::initializer_list<int16_t> types) {
    return window && entries().rsGetColumnType &&
           std::ranges::find(types, entries().rsGetColumnType(window, column)) != std::end(types);
}

int32_t goTo(HWND window, int32_t row, int32_t column) {
    return window && entries().rsSetCurrentRowCol && entries().rsSetCurrentRowCol(window, row, column) >= 0 ? 1 : -1;
}

}   // namespace

// ---- any object

int32_t FNX_IsVelObject(HWND window) {
    return IsWindow(window) && FN_CtlFromHwnd(window);
}

int32_t FNX_ObjectClassName(HWND window, char* buffer, int32_t size) {
    if (!buffer || size <= 0) return 0;
    const FN_CTLDATA* control = FN_CtlFromHwnd(window);
    const char* name = nullptr;
    if (control && control->session && control->instance) control->instance->getClassName(&name);
    return handOut(name, buffer, size);
}

// The caller releases it. Without an object in the control the address is 0.
int32_t FNX_ObjectIUnknown(HWND window, uint32_t* pointer) {
    FN_CTLDATA* control = FN_CtlFromHwnd(window);
    if (!pointer || !control || control->kind() != kind_ole || !control->state) return -1;
    void* found = nullptr;
    KZROI_ControlGetIUnknown(FN_OleObjectOf(control), &found);
    platform::Counted<IUnknown> object;
    *object.out() = static_cast<IUnknown*>(found);
    *pointer = object ? ole::giveNativePointer(object.get()) : 0;   // objects of other modules may lie anywhere
    return 1;
}

// ---- Rowscapes

int32_t FNX_RowscapeDescribe(HWND window, const char* request, char* buffer, int32_t size) {
    if (!request || !buffer || size <= 0) return 0;
    char* text = window && entries().rsDescribe ? entries().rsDescribe(window, request) : nullptr;
    const int32_t length = handOut(text, buffer, size);
    if (text) entries().rsStgFree(window, text);
    return length;
}

int32_t FNX_RowscapeGetBandAtPointer(HWND window, char* buffer, int32_t size) {
    return nameAtPointer(window, entries().rsGetBandUnderMouse, buffer, size);
}
int32_t FNX_RowscapeGetObjectAtPointer(HWND window, char* buffer, int32_t size) {
    return nameAtPointer(window, entries().rsGetObjectUnderMouse, buffer, size);
}

int32_t FNX_RowscapeGetChild(HWND window, const char* name) {
    return name ? static_cast<int32_t>(ask(window, child_named, 0, reinterpret_cast<intptr_t>(name))) : 0;
}
int32_t FNX_RowscapeGetCurrentRow(HWND window) {
    return static_cast<int32_t>(ask(window, current_row));
}
int32_t FNX_RowscapeGetCurrentColumn(HWND window) {
    return static_cast<int32_t>(ask(window, current_column));
}
int32_t FNX_RowscapeGetRowCount(HWND window) {
    return static_cast<int32_t>(ask(window, row_count));
}
int32_t FNX_RowscapeSetCurrentRow(HWND window, int32_t row) {
    return goTo(window, row, FNX_RowscapeGetCurrentColumn(window));
}
int32_t FNX_RowscapeSetCurrentColumn(HWND window, int32_t column) {
    return goTo(window, FNX_RowscapeGetCurrentRow(window), column);
}
int32_t FNX_RowscapeSelectRow(HWND window, int32_t row, int32_t isSelected) {
    return act(window, select_row, isSelected, row);
}

int32_t FNX_RowscapeGetItemString(HWND window, int32_t row, int32_t column, char* buffer, int32_t size) {
    const auto room = static_cast<int16_t>(size);
    if (!buffer || room <= 0 || !hasType(window, column, {1})) return -1;
    std::memset(buffer, 0, static_cast<size_t>(room));
    return entries().rsGetItemString(window, row, column, buffer, room, 0, 1) == 0 ? 1 : -1;
}
int32_t FNX_RowscapeGetItemNumber(HWND window, int32_t row, int32_t column, double* out) {
    if (!out || !hasType(window, column, {2, 10, 11, 12, 13})) return -1;
    return entries().rsGetItemDouble(window, row, column, out, 0, 1) == 0 ? 1 : -1;
}
int32_t FNX_RowscapeGetItemDateTime(HWND window, int32_t row, int32_t column, SH_TIME* out) {
    if (!out || !hasType(window, column, {3, 4, 5})) return -1;
    return entries().rsGetItemDateTime(window, row, column, out, 0, 1) == 0 ? 1 : -1;
}

int32_t FNX_RowscapeSaveAs(HWND window, int32_t type, const char* file, int32_t withHeadings) {
    constexpr int32_t last_type = 12, other = 2;
    const int32_t code = type >= 0 && type <= last_type ? type + 1 : other;
    return act(window, save_as, withHeadings ? -code : code, reinterpret_cast<intptr_t>(file));
}
int32_t FNX_RowscapeSetAllEvents(HWND window) {
    if (!window || !entries().rsSetEventFlags) return -1;
    entries().rsSetEventFlags(window, 0xFFFFFFFF, 0xFF800000, 0);
    return 1;
}

// ---- objects

HWND GR_GetHandle(obThis* session, ob_obinst* instance) {
    const FN_CTLDATA* control = FN_CtlFromInst(session, instance);
    return control ? control->window : 0;
}
int32_t GR_IsRowscape(obThis* session, ob_obinst* instance) {
    const FN_CTLDATA* control = FN_CtlFromInst(session, instance);
    return control && (control->type() == class_rowscape || control->type() == class_data_store);
}
