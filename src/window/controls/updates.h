// A control follows its object's fields. `FN_FieldUpdate` (objmgr/upper_layers.h) is called after a script has changed one.

#pragma once

#include "window/descriptor.h"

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
void FN_UpdBorder(obThis* session, FN_CTLDATA* control, uint32_t hasBorder, uint32_t isResizable, uint32_t style);
void FN_UpdChecked(obThis* session, FN_CTLDATA* control, uint32_t field, bool isThirdState);
void FN_UpdLimit(obThis* session, FN_CTLDATA* control, uint32_t field);
void FN_CtlRestyle(obThis* session, FN_CTLDATA* control);
void FN_CtlSetStyleBits(obThis* session, FN_CTLDATA* control, uint32_t value, uint32_t mask);
void FN_CtlSetExStyleBits(obThis* session, FN_CTLDATA* control, uint32_t value, uint32_t mask);
void FN_UpdReadOnlyField(obThis* session, ob_obinst* instance, uint32_t field);   // run-time error 20526

}   // namespace application
