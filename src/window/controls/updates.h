// A control follows its object's fields. `FN_FieldUpdate` (objmgr/upper_layers.h) is called after a script has changed one.
//
// Each class of controls has a table of fields and actions (`ChangedFields`). What several classes do alike stands here.

#pragma once

#include "objmgr/instances/instance_fields.h"
#include "window/descriptor.h"

namespace updates {

void controlChanged(obThis* session, FN_CTLDATA* control, uint32_t field);
void menuChanged(obThis* session, ob_obinst* menu, uint32_t field);   // menus/changed_menu_fields.cpp

// What an action needs besides.
inline int32_t numberOf(obThis* session, const FN_CTLDATA* control, uint32_t field) {
    return ob_get_int_field(session, control->instance, field);
}
inline bool isSet(obThis* session, const FN_CTLDATA* control, uint32_t field) {
    return numberOf(session, control, field) != 0;
}
void redraw(HWND window, bool erase);
bool chooseItem(HWND dropDownList, const char* text);     // which it is, and not one that only begins so; else none
void showResized(obThis* session, FN_CTLDATA& control);   // with its picture in the new size
void refill(obThis* session, FN_CTLDATA* control,
            uint32_t field);   // only the descriptor: the value is read when it is needed
void refillAndRedraw(obThis* session, FN_CTLDATA* control, uint32_t field);   // with its background
void redrawRefilled(obThis* session, FN_CTLDATA* control, uint32_t field);    // without
void recreate(obThis* session, FN_CTLDATA* control, uint32_t field);
void restyle(obThis* session, FN_CTLDATA* control, uint32_t field);
void readOnly(obThis* session, FN_CTLDATA* control, uint32_t field);
void icons(obThis* session, FN_CTLDATA* control, uint32_t field);
void accelerator(obThis* session, FN_CTLDATA* control, uint32_t field);
// While a control is hidden, disabled or taken out of the tab order: a focus inside it goes to the first tab stop. Scripts disable a child
// window while they save: the focus waits for their end, and goes there unless the window has it again by then.
class FocusMoved {
public:
    FocusMoved(obThis* session, FN_CTLDATA& control, bool goes);
    ~FocusMoved();
    FocusMoved& operator=(FocusMoved&&) = delete;

private:
    obThis* session_;
    HWND parent_;
    bool hadFocus_, isWindow_;
};

}   // namespace updates

inline namespace application {   // within the library

void FN_UpdVisible(obThis* session, FN_CTLDATA* control, uint32_t field);
void FN_UpdGeometry(obThis* session, FN_CTLDATA* control, uint32_t field);
void FN_UpdTabOrder(obThis* session, FN_CTLDATA* control, uint32_t field);
void FN_UpdDragIcon(obThis* session, FN_CTLDATA* control, uint32_t field);
void FN_UpdBringToTop(obThis* session, FN_CTLDATA* control, uint32_t field);
void FN_UpdFont(obThis* session, FN_CTLDATA* control, uint32_t field);
void FN_UpdPointer(obThis* session, FN_CTLDATA* control, uint32_t field);
void FN_UpdEnabled(obThis* session, FN_CTLDATA* control, uint32_t field);
void FN_UpdText(obThis* session, FN_CTLDATA* control, uint32_t field);
void FN_UpdTextColor(obThis* session, FN_CTLDATA* control, uint32_t field);
void FN_UpdBackColor(obThis* session, FN_CTLDATA* control, uint32_t field);
inline constexpr uint32_t no_field = 0;
void FN_UpdBorder(obThis* session, FN_CTLDATA* control, uint32_t hasBorder, uint32_t isResizable, uint32_t style);
void FN_UpdChecked(obThis* session, FN_CTLDATA* control, uint32_t field, bool isThirdState);
void FN_UpdLimit(obThis* session, FN_CTLDATA* control, uint32_t field);
void FN_CtlRestyle(obThis* session, FN_CTLDATA* control);
void FN_CtlSetStyleBits(obThis* session, FN_CTLDATA* control, uint32_t value, uint32_t mask);
void FN_CtlSetExStyleBits(obThis* session, FN_CTLDATA* control, uint32_t value, uint32_t mask);
void FN_UpdReadOnlyField(obThis* session, ob_obinst* instance, uint32_t field);   // run-time error 20526

}   // namespace application

namespace updates {

template <uint32_t has_border, uint32_t style, uint32_t is_resizable = no_field>
void border(obThis* session, FN_CTLDATA* control, uint32_t) {
    FN_UpdBorder(session, control, has_border, is_resizable, style);
}

// The fields from FontHeight to Enabled, which all classes with a text declare in the same order.
template <class Class>
void appearance(obThis* session, FN_CTLDATA* control, uint32_t field) {
    switch (field) {
    case Class::Pointer: return FN_UpdPointer(session, control, field);
    case Class::TextColor: return FN_UpdTextColor(session, control, field);
    case Class::BackColor: return FN_UpdBackColor(session, control, field);
    case Class::Enabled: return FN_UpdEnabled(session, control, field);
    default: FN_UpdFont(session, control, field);
    }
}

}   // namespace updates
