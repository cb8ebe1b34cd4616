// Documents and controls of other programs in the windows of applications.
//
// Each place for one (classes 16539 and 16540) has a control (ole/controls/control.h) and a site (control_site.cpp), by which the
// control asks for its window. What a person does comes to the object here first: keys, clicks, a change of the focus or of the active
// window. One object at a time is in place in a session, and it leaves when the person goes elsewhere.
//
// Sources: control_site.cpp (the site), creation.cpp (making and filling controls), activation.cpp (in and out of place), keys.cpp,
// menu_groups.cpp, printing.cpp, document_functions.cpp (what scripts call of documents), presentations.cpp (objects within rows).

#pragma once

#include "ole/controls/control_functions.h"
#include "toolkit/message.h"
#include "window/descriptor.h"

// ---- making them

void FN_OleSiteCreate(FN_CTLDATA& descriptor, obThis* session, IROIControlSite** out);   // null without memory
void FN_OleControlCreate(obThis* session, FN_CTLDATA& descriptor);
int32_t FN_OleStoredDataLoad(obThis* session, FN_CTLDATA& descriptor, const char* library, const char* group,
                             int32_t index);
KZROICONTROL* FN_OleObjectOf(const FN_CTLDATA* control);   // null for none, and for controls of all other classes

// ---- in place. `window` is whose objects are to leave; 0 for all

int32_t FN_OleActivate(KZROICONTROL* control, int32_t activation, const MSG* message = nullptr);   // by which it is
void FN_OleLeave(HWND window);   // the person has clicked beside what is edited in place
bool FN_OleInPlaceDeactivate(obThis* session, HWND window, bool onlyOnce, intptr_t value);   // false: asked again later
void FN_OleInPlaceActivated(obThis* session, HWND control, bool active);
void FN_OleFocusLost(obThis* session, HWND control);         // by the window of its object in place
HWND FN_OlePointInIPWindow(obThis* session, POINT screen);   // the object's window there; 0 for none
void FN_OleResizeBorder(obThis* session, bool ofFrame);
void FN_OleWindowActivated(obThis* session, HWND window, bool isFrame, bool active);
bool FN_OleTakesFocus(const FN_CTLDATA& control);            // true for controls of all other classes
bool FN_OleEats(const FN_CTLDATA* control, uintptr_t key);   // Enter or Escape; false for controls of all other classes
// A control of the window has got the keys from `from`, by whatever way: if that is a part of an ActiveX control, it leaves, and its scripts
// hear of that. False when they have sent the keys elsewhere.
bool FN_OleKeysTaken(HWND taker, HWND from);
bool FN_OleTranslateAccelerator(const MSG& message);   // true: it was the object's
bool FN_OleIsEdited(obThis* session, HWND window);     // is it that of a document, where a person types?
int32_t FN_OleDoDragDrop(obThis* session, ob_obinst* instance);

// What a control's own window gets: true when that was the object's, or the layer's own. And afterwards: the control got the focus, or
// was clicked twice.
bool FN_OleControlMessage(FN_CTLDATA& control, uint32_t message, uintptr_t word, intptr_t value, intptr_t* answer);
void FN_OleControlUsed(const MSG& message);
// Before a window closes: documents in it leave, and rows get what was typed in theirs. False when an object refuses; it is
// asked again, and then closes the window.
bool FN_OleWindowMayClose(obThis* session, HWND window);
inline uint32_t closingMessage() {   // sent to all that lies in the window then
    static const uint32_t number = RegisterWindowMessageA("OCM_ActiveXDocClose");
    return number;
}

// Draws the documents in a window, which is `printed` or lies in it, onto the page's picture of that one, in pixels of the page.
void FN_OlePrint(HWND window, HWND printed, HDC page, const RECT& paper);

int32_t FN_OleMenuGroupCount(obThis* session, HWND control);
void FN_OleMenuGroups(obThis* session, HWND control, ROIMENUGROUP* out);

// ---- objects within a presentation, which tells of them by notices (2342 to 2345, 2352)

// The presentation engine's record of its object in place.
struct RSOLECONTROLINFO {
    uint32_t reserved[2];
    uint32_t frame;   // of the host; 0 for none
    uint32_t unused[2];
    int32_t menuGroupCount;
    Near<ROIMENUGROUP> menuGroups;   // with room for them
    int32_t hasFrame;
};
static_assert(offsetof(RSOLECONTROLINFO, frame) == 8 && offsetof(RSOLECONTROLINFO, menuGroupCount) == 20 &&
              offsetof(RSOLECONTROLINFO, menuGroups) == 24 && offsetof(RSOLECONTROLINFO, hasFrame) == 28);

int32_t FN_OleRsDeactivate(obThis* session);   // 1 when there is none
void FN_OleRsIPActivated(HWND presentation);
void FN_OleRsIPDeactivated(HWND presentation);
void FN_OleRsMenuGroupCount(HWND presentation);
void FN_OleRsMenuGroups(HWND presentation);
void FN_OleRsFrameInfo(HWND presentation);
