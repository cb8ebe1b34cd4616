// The door to the presentation engine, `vezuv80.dll`: what the run time calls of it by itself. Functions of scripts find their entries
// by name.
//
// A presentation has a number, its object; with a window that one's number leads to it, too. `handle` is either of them.
//
// The engine is loaded with the first control or DataStore that needs it and stays for the process. Without its file every pointer is
// null, and so is that of an entry that it lacks: what needs one asks `isThere`, or the pointer itself.

#pragma once

#include "objmgr/session/session.h"
#include "platform/types.h"
#include "velmorandine/dates.h"

namespace presentation_engine {

// What a presentation is asked for by number, through `rsSendMessage` or as a message to its window.
enum Request : uint32_t {
    first_request = 1301,
    escape = 1302,
    print_into = 1303,
    save_as = 1305,
    add_row = 1312,
    current_row = 1313,
    current_column = 1314,
    row_count = 1320,
    changed_rows = 1323,
    go_to_first_row = 1324,
    go_to_first_field = 1325,   // also before Tab brings the focus. With 1, before Shift+Tab does, it is the last one
    go_to_last_row = 1326,
    go_to_last_field = 1327,
    empty = 1329,
    select_row = 1333,
    accept_text = 1338,
    row_indicator = 1345,
    close_lists = 1346,
    which_letter = 1347,
    take_letter = 1349,
    connection_ends = 1350,
    cancel_printing = 1351,
    rolled_back = 1353,   // what the transaction object in the value had written
    child_named = 1355,
    last_request = 1360,
};

// What its windows post to themselves. Scripts don't hear of it: some of these messages wait for the end of a script.
inline constexpr uint32_t first_own_message = 0x0B00, last_own_message = 0x0B0F;

using NotifyFunction = intptr_t(HWND window, uint32_t message, uintptr_t word, HWND control, void* session);

// name, result, parameters
#define PRESENTATION_ENGINE_ENTRIES(ENTRY)                                                                             \
    /* presentations, and their windows */                                                                             \
    ENTRY(rsCompile, uint32_t, (const char* text, char* error, obThis* session, uint32_t))                             \
    ENTRY(rsSetLibrary, void, (uint32_t object, const char* const* names, int32_t count))                              \
    ENTRY(rsCreateWindowEx, HWND,                                                                                      \
          (uint32_t extendedStyle, const char* windowClass, const char* text, uint32_t style, int32_t x, int32_t y,    \
           int32_t width, int32_t height, HWND parent, uint32_t id, HMODULE instance, uint32_t object))                \
    ENTRY(rsCreateWindow, HWND,                                                                                        \
          (const char* windowClass, const char* text, uint32_t style, int32_t x, int32_t y, int32_t width,             \
           int32_t height, HWND parent, uint32_t id, HMODULE instance, uint32_t object))                               \
    ENTRY(rsCreateObjectStorage, uint32_t, (HWND window, ob_obinst * instance, obThis * session))                      \
    ENTRY(DS_SetNotifyFunc, void, (uint32_t object, NotifyFunction * function))                                        \
    ENTRY(DS_Destroy, void, (uint32_t object))                                                                         \
    ENTRY(rsLoadFile, uint32_t, (const char16_t* file, obThis* session))                                               \
    ENTRY(rsLoadLibrary, uint32_t, (const char* const* names, int32_t count, const char* object, obThis* session))     \
    ENTRY(rsLoadData, int32_t, (const char16_t* file, HWND window))                                                    \
    ENTRY(rsLoadDataProg, int32_t, (const char16_t* file, uint32_t object))                                            \
    ENTRY(rsStyleChange, void, (HWND window, uint32_t style))                                                          \
    /* events */                                                                                                       \
    ENTRY(rsSetEventFlags, void, (HWND window, uint32_t first, uint32_t second, uint32_t object))                      \
    ENTRY(rsGetNotifyArgs, uint32_t*, (HWND window, uint32_t object))                                                  \
    ENTRY(rsSetRC, int32_t, (HWND window, int32_t answer, uint32_t object))                                            \
    ENTRY(rsDragObjectCreate, int32_t, (HWND window, int32_t x, int32_t y, ob_obinst * *part, int32_t * row))          \
    ENTRY(rsDragObjectDestroy, void, (HWND window, ob_obinst * part))                                                  \
    /* items, rows, requests */                                                                                        \
    ENTRY(rsGetColumnType, int16_t, (uint32_t handle, int32_t column))                                                 \
    ENTRY(rsGetItemString, int16_t,                                                                                    \
          (uint32_t handle, int32_t row, int32_t column, char* out, int32_t size, int32_t, int32_t))                   \
    ENTRY(rsGetItemDouble, int16_t, (uint32_t handle, int32_t row, int32_t column, double* out, int32_t, int32_t))     \
    ENTRY(rsGetItemDateTime, int16_t, (uint32_t handle, int32_t row, int32_t column, SH_TIME * out, int32_t, int32_t)) \
    ENTRY(rsGetItemLength, int32_t, (uint32_t handle, int32_t row, int32_t column, int32_t, int32_t))                  \
    ENTRY(rsSetItemString, int32_t, (uint32_t handle, int32_t row, int32_t column, const char* text))                  \
    ENTRY(rsSetItemDouble, int32_t, (uint32_t handle, int32_t row, int32_t column, const double* value))               \
    ENTRY(rsSetItemStatus, int32_t, (uint32_t handle, int32_t row, int32_t column, int32_t buffer, int32_t state))     \
    ENTRY(rsGetNextModifiedRow, int32_t, (uint32_t handle, int32_t row, int32_t buffer))                               \
    ENTRY(rsRowsDiscard, int32_t, (uint32_t handle, int32_t first, int32_t last, int32_t buffer))                      \
    ENTRY(rsSetCurrentRowCol, int16_t, (uint32_t handle, int32_t row, int32_t column))                                 \
    ENTRY(rsSendMessage, intptr_t, (uint32_t handle, uint32_t request, uintptr_t word, intptr_t value))                \
    /* asking */                                                                                                       \
    ENTRY(rsDescribe, char*, (uint32_t handle, const char* path))                                                      \
    ENTRY(rsStgFree, void, (uint32_t handle, char* text))                                                              \
    ENTRY(rsGetBandUnderMouse, int32_t, (HWND window, char* out))                                                      \
    ENTRY(rsGetObjectUnderMouse, int32_t, (HWND window, char* out))                                                    \
    /* texts and libraries */                                                                                          \
    ENTRY(rsSyntaxFromDesc, char*,                                                                                     \
          (STG_CONTEXT * context, STG_POOL * pool, const void* columns, uint32_t, uint32_t, const char* prefix,        \
           void* out))                                                                                                 \
    ENTRY(rsSyntaxFree, void, (STG_CONTEXT * context, char* text))                                                     \
    ENTRY(rsModify, int32_t, (uint32_t handle, const char* text))                                                      \
    ENTRY(rsFree, void, (uint32_t object))                                                                             \
    ENTRY(rsSaveLibrary, int32_t, (uint32_t object, const char* library, const char* entry))                           \
    ENTRY(rsInfoResourceNames, SH_LIST*,                                                                               \
          (STG_CONTEXT * context, STG_POOL * pool, const char* library, const char* object))                           \
    /* printing */                                                                                                     \
    ENTRY(rsPrintObject, int32_t, (uint32_t object, int32_t job, HDC context))                                         \
    /* objects of other programs */                                                                                    \
    ENTRY(rsOleIPactivate, void, (HWND window, int32_t active))                                                        \
    ENTRY(rsOleDeactivate, int32_t, (HWND window, int32_t, int32_t value))                                             \
    ENTRY(rsOleGetControlInfo, void*, (HWND window))                                                                   \
    ENTRY(rsOleIPResize, void, (HWND window))                                                                          \
    /* graphs: a value is a number, a colour, or the address of a text or a record */                                  \
    ENTRY(BGR_ReCreateGraph, uint32_t, (obThis * session, STG_CONTEXT * context, const void* record))                  \
    ENTRY(BGR_DestroyGraph, void, (uint32_t graph))                                                                    \
    ENTRY(BGR_ShowGraph, void,                                                                                         \
          (uint32_t graph, HDC context, int32_t left, int32_t top, int32_t right, int32_t bottom))                     \
    ENTRY(BGR_SetAxisValues, void, (uint32_t graph, int32_t axis, const void* record))                                 \
    ENTRY(BGR_SetDisplayAttributes, void, (uint32_t graph, int32_t number, const void* record))                        \
    ENTRY(BGR_SetBkColor, void, (uint32_t graph, uintptr_t value))                                                     \
    ENTRY(BGR_SetCategorySort, void, (uint32_t graph, uintptr_t value))                                                \
    ENTRY(BGR_SetColor, void, (uint32_t graph, uintptr_t value))                                                       \
    ENTRY(BGR_SetDepth, void, (uint32_t graph, uintptr_t value))                                                       \
    ENTRY(BGR_SetElevation, void, (uint32_t graph, uintptr_t value))                                                   \
    ENTRY(BGR_SetGap, void, (uint32_t graph, uintptr_t value))                                                         \
    ENTRY(BGR_SetGraphType, void, (uint32_t graph, uintptr_t value))                                                   \
    ENTRY(BGR_SetLegend, void, (uint32_t graph, uintptr_t value))                                                      \
    ENTRY(BGR_SetOverlap, void, (uint32_t graph, uintptr_t value))                                                     \
    ENTRY(BGR_SetPerspective, void, (uint32_t graph, uintptr_t value))                                                 \
    ENTRY(BGR_SetRotation, void, (uint32_t graph, uintptr_t value))                                                    \
    ENTRY(BGR_SetSeriesSort, void, (uint32_t graph, uintptr_t value))                                                  \
    ENTRY(BGR_SetShadeColor, void, (uint32_t graph, uintptr_t value))                                                  \
    ENTRY(BGR_SetTitle, void, (uint32_t graph, uintptr_t value))

struct Entries {
#define ENTRY(name, result, parameters) result(*name) parameters = nullptr;
    PRESENTATION_ENGINE_ENTRIES(ENTRY)
#undef ENTRY
    bool isThere = false;
};

const Entries& entries();   // loads the engine when it isn't yet
bool isLoaded();

}   // namespace presentation_engine
