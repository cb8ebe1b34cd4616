// What scripts call of the window layer for Rowscapes and DataStores, and the events that the engine shall tell.

#include "controls/pictures/picture.h"
#include "engine/presentation_engine.h"
#include "engine/presentation_events.h"
#include "objmgr/handlers/call.h"
#include "platform/near.h"
#include "sessions/runtime_data.h"
#include "toolkit/input.h"
#include "toolkit/layout_units.h"
#include "toolkit/window.h"
#include "window/active_objects.h"
#include "window/control_data.h"
#include "window/controls/creation.h"
#include "window/events/dispatch.h"
#include "window/events/message_events.h"
#include "window/events/running_event.h"
#include "window/object_fields.h"
#include "window/presentations/presentations.h"

using presentation_engine::entries;
using namespace sysfunc;
using namespace system_classes;

namespace {

constexpr uint32_t always_first = 0x80000080, always_second = 0x0C000000;   // bits of events that need no script

}   // namespace

inline namespace application {

uint32_t FN_RSGetHandle(obThis* session, ob_obinst* instance) {
    switch (instance ? systemClassOf(session, instance) : class_none) {
    case class_rowscape:
    case class_data_store: {
        const FN_CTLDATA* control = FN_CtlFromInst(session, instance);
        return control ? control->window : 0;
    }
    case class_rowscape_child: return ob_get_ulong_field(session, instance, RowscapeChild::Engine);
    default: return 0;
    }
}

uint32_t FN_RSGetObject(obThis* session, ob_obinst* instance) {
    return nearAddress(ob_get_underlying_object(session, instance));
}

void FN_RowscapeSetEventFlags(obThis* session, const FN_CTLDATA* control, uint32_t object) {
    uint32_t first = always_first, second = always_second;
    for (const presentation::EventBit& each : presentation::event_bits) {
        const uint32_t token = tokenOfCommand(kind_rowscape, static_cast<uint32_t>(each.event));
        if (!FN_InstHasScript(session, control->instance, token)) continue;
        first |= each.first;
        second |= each.second;
    }
    entries().rsSetEventFlags(control->window, first, second, object);
}

int32_t FN_RSDragObjectCreate(obThis* session, ob_obinst* instance, ob_obinst** part, int32_t* row) {
    const FN_CTLDATA* control = FN_CtlFromInst(session, instance);
    if (!control || !entries().rsDragObjectCreate) return 0;
    const POINT point = platform::mapped(platform::pointOf(GetMessagePos()), 0, control->window);
    return static_cast<int16_t>(entries().rsDragObjectCreate(control->window, point.x, point.y, part, row));
}

}   // namespace application

intptr_t fndsNotify(HWND, uint32_t message, uintptr_t word, HWND control, void* session) {
    return withinMemory(intptr_t{0}, [&] { return FN_DataStoreNotify(0, message, word, control, session); });
}

// ---- the life of a DataStore

SYSTEM_FUNCTION(fnDataStoreCreate) {
    ob_obinst* instance = calledObject(session);
    if (!instance || !session->window_data) return giveInteger(session, -1, !instance);
    auto control = std::make_unique<FN_CTLDATA>();
    if (!FN_CtlDescInit(session, instance, class_data_store, control.get()) ||
        !FN_CtlCreate(session, control.get(), GetDesktopWindow())) {
        FN_CtlFree(session, control.get());
        return giveInteger(session, -1);
    }
    FN_CTLDATA* added = FN_ActObjAdd(session, control.release(), 0);
    if (added->window) FN_CtlSubclass(session, added);
    return giveInteger(session, 1);
}

SYSTEM_FUNCTION(fnDataStoreDestroy) {
    ob_obinst* instance = calledObject(session);
    FN_CTLDATA* control = instance ? FN_CtlFromInst(session, instance) : nullptr;
    if (!control) return giveInteger(session, -1, !instance);
    FN_ActObjRemoveDataStore(session, control);
    return giveInteger(session, 1);
}

// ---- what scripts ask of the engine through its numbers

// (indicator or picture [, x [, y]])
SYSTEM_FUNCTION(fnSetRowFocusIndicator) {
    constexpr int32_t no_place = -1;
    Arguments arguments(session, count);
    ob_obinst* called = calledObject(session);
    OB_DATA_NODE* cell = arguments.cell();
    int32_t place = no_place;
    const auto pixels = [&](int32_t kind) { return FN_ConvertUnits(arguments.shortNumber(), kind); };
    if (arguments.hasMore()) place = pixels(horizontal_units_to_pixels) & 0xFFFF;
    if (arguments.hasMore()) place |= pixels(vertical_units_to_pixels) << 16;
    if (!called || arguments.anyNull()) return giveInteger(session, -1, true);
    uintptr_t indicator = cell->unsignedInteger;
    if (cell->style() == ptr_style) {
        FN_CTLDATA* picture = FN_CtlFromInst(session, cell->instance);
        const bool isPicture = picture && picture->type() == class_picture_box && picture->state;
        const OS_PICTURE* image = isPicture ? stateOf<PictureState>(*picture).image : nullptr;
        indicator = image ? image->bitmap : 0;
    }
    uint32_t handle = FN_RSGetHandle(session, called);
    if (!handle) handle = FN_RSGetObject(session, called);
    const bool isDone = handle && entries().isThere &&
                        entries().rsSendMessage(handle, presentation_engine::row_indicator, indicator, place) >= 0;
    return giveInteger(session, isDone ? 1 : -1);
}

// In an event of the engine it is the answer; else it is left in the Message object, where whoever fired the event looks for it.
SYSTEM_FUNCTION(fnSetActionCode) {
    Arguments arguments(session, count);
    const int32_t code = arguments.number();
    ob_obinst* called = calledObject(session);
    if (arguments.anyNull()) return giveInteger(session, -1, true);
    switch (called ? systemClassOf(session, called) : class_none) {
    case class_rowscape:
    case class_rowscape_child:
    case class_data_store: {
        const uint32_t handle = FN_RSGetHandle(session, called), object = FN_RSGetObject(session, called);
        const bool isTold = (handle || object) && entries().isThere && entries().rsSetRC(handle, code, object) >= 0;
        return giveInteger(session, isTold ? 1 : -1);
    }
    default: break;
    }
    const FN_RUNTIME_DATA* data = session->window_data;
    if (!data || !data->application || !data->message) return giveInteger(session, -1);
    running_event::tellMessage(session, {{Message::Processed, 1}, {Message::Result, code}});
    return giveInteger(session, 1);
}
