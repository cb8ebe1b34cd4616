// A control follows its object's fields. `FN_FieldUpdate` (objmgr/upper_layers.h) is called after a script has changed one.
//
// changed_fields.cpp has a table for each class of controls: which fields, and what to do. What several classes do alike stands here.
// Each action reads the new value from the object. An action may run scripts, by the messages that it sends: then the control may be
// gone, or another window.

#pragma once

#include "window/descriptor.h"

using FieldAction = void (*)(obThis* session, FN_CTLDATA* control, uint32_t field);
struct ChangedFields {   // one, or those from `first` to `last`
    constexpr ChangedFields(uint32_t field, FieldAction action) : first(field), last(field), act(action) {}
    constexpr ChangedFields(uint32_t begin, uint32_t end, FieldAction action) : first(begin), last(end), act(action) {}

    uint32_t first, last;
    FieldAction act;
};

namespace updates {

void controlChanged(obThis* session, FN_CTLDATA* control, uint32_t field);
void windowChanged(obThis* session, FN_CTLDATA* window, uint32_t field);   // windows/changed_window_fields.cpp
void menuChanged(obThis* session, ob_obinst* menu, uint32_t field);        // menus/changed_menu_fields.cpp

// What an action needs besides.
void redraw(HWND window, bool erase);
void refill(obThis* session, FN_CTLDATA* control,
            uint32_t field);   // only the descriptor: the value is read when it is needed
void refillAndRedraw(obThis* session, FN_CTLDATA* control, uint32_t field);
void recreate(obThis* session, FN_CTLDATA* control, uint32_t field);
void restyle(obThis* session, FN_CTLDATA* control, uint32_t field);
void readOnly(obThis* session, FN_CTLDATA* control, uint32_t field);
void icons(obThis* session, FN_CTLDATA* control, uint32_t field);
// While a control is hidden, disabled or taken out of the tab order: a focus inside it goes to the first tab stop.
class FocusMoved {
public:
    FocusMoved(obThis* session, const FN_CTLDATA& control, bool goes);
    ~FocusMoved();
    FocusMoved(const FocusMoved&) = delete;
    FocusMoved& operator=(const FocusMoved&) = delete;

private:
    obThis* session_;
    HWND parent_;
    bool hadFocus_;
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
