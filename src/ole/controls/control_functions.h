// The functions by which windows and presentations drive an embedded object or a control: one for each operation of KZROICONTROL.
//
// They answer 0 or a status (ole/status.h), but for those that say otherwise. A null control is never an accident: it gives an error.
// Functions that scripts call by themselves (`KZROI_Controlsys…`) are no part of this; classes/ole-controls.txt declares them.

#pragma once

#include "ole/controls/records.h"
#include "velmorandine/com.h"
#include "velmorandine/export.h"

struct KZOLE_ENUMREQUEST;
class KZROIDISPATCHER;

// ---- life. The control begins with one reference, which `Destroy` gives back: 0 when that was the last one

KZ_API int32_t KZROI_ControlCreate(const ROICONTROLCREATEINFO* info, KZROICONTROL** out);
KZ_API int32_t KZROI_ControlDestroy(KZROICONTROL* control);
KZ_API int32_t KZROI_ControlSetNotify(KZROICONTROL* control, ROINOTIFYPROC* procedure, void* data);   // 0 or a code
KZ_API int32_t KZROI_ControlSetIROIClientSite(KZROICONTROL* control, IROIControlSite* site);          // always 0
KZ_API int32_t KZROI_ControlGetIROIControlSite(KZROICONTROL* control, IROIControlSite** out);         // always 0
KZ_API int32_t KZROI_ControlGetDispatcher(KZROICONTROL* control, KZROIDISPATCHER** out);
KZ_API int32_t KZROI_ControlGetDispatchObInst(KZROICONTROL* control, obThis* session, ob_obinst** out);
KZ_API int32_t KZROI_ControlGetIUnknown(KZROICONTROL* control, void** out);   // 0 or a code

// ---- settings, with the numbers that scripts write

KZ_API int32_t KZROI_ControlSetDisplayType(KZROICONTROL* control, int32_t type);
KZ_API int32_t KZROI_ControlGetDisplayType(KZROICONTROL* control, int32_t* out);
KZ_API int32_t KZROI_ControlSetContentsAllowed(KZROICONTROL* control, int32_t value);
KZ_API int32_t KZROI_ControlGetContentsAllowed(KZROICONTROL* control, int32_t* out);
KZ_API int32_t KZROI_ControlSetLinkUpdateOptions(KZROICONTROL* control, int32_t value);
KZ_API int32_t KZROI_ControlGetLinkUpdateOptions(KZROICONTROL* control, int32_t* out);
KZ_API int32_t KZROI_ControlSetSizeMode(KZROICONTROL* control, int32_t mode);
KZ_API int32_t KZROI_ControlSetIsDropTarget(KZROICONTROL* control, int32_t flag);
KZ_API int32_t KZROI_ControlSetDisplayName(KZROICONTROL* control, const char* name);   // 0 or a code
// The index of a field that was changed, of the control or of its window. 0 or a code; so are the next two.
KZ_API int32_t KZROI_ControlAttributeChanged(KZROICONTROL* control, int32_t field);
KZ_API int32_t KZROI_ControlWindowAttributeChanged(KZROICONTROL* control, int32_t field);
KZ_API int32_t KZROI_ControlDisplayAsDefault(KZROICONTROL* control, int32_t flag);
KZ_API int32_t KZROI_ControlFreezeEvents(KZROICONTROL* control, int32_t flag);
int32_t KZROI_ControlSetResized(KZROICONTROL* control, int32_t flag);

// ---- activation, and use in place

KZ_API int32_t KZROI_ControlActivate(KZROICONTROL* control, ROIACTIVATEINFO* info);
int32_t KZROI_ControlDoVerb(KZROICONTROL* control, int32_t verb);
int32_t KZROI_ControlUIActivate(KZROICONTROL* control);
int32_t KZROI_ControlUIDeactivate(KZROICONTROL* control);
KZ_API int32_t KZROI_ControlAddVerbsToMenu(KZROICONTROL* control, const ROIVERBMENUINFO* info);
KZ_API int32_t KZROI_ControlSelect(KZROICONTROL* control, const ROIVERBMENUINFO* info);
KZ_API int32_t KZROI_ControlInPlaceDeactivate(KZROICONTROL* control);   // the code `still_in_place` when it refuses
KZ_API int32_t KZROI_ControlInPlaceWindowActivated(KZROICONTROL* control, int32_t isFrame, int32_t active);
KZ_API int32_t KZROI_ControlInPlaceResizeBorder(KZROICONTROL* control, int32_t isFrame, const RECT* rectangle);
KZ_API int32_t KZROI_ControlInPlaceSetObjectRects(KZROICONTROL* control, const RECT* position, const RECT* visible);
// These answer 1 or 0. The point is in the document window.
KZ_API int32_t KZROI_ControlInPlaceTranslateAccel(KZROICONTROL* control, const MSG* message);
KZ_API int32_t KZROI_ControlTranslateAccelerator(KZROICONTROL* control, const MSG* message);
KZ_API int32_t KZROI_ControlPointInIPWindow(KZROICONTROL* control, int32_t x, int32_t y);
int32_t KZROI_ControlForwardMessage(ROIFORWARDINFO* info);
KZ_API intptr_t KZROI_OLEIPSubClass(HWND window, uint32_t message, uintptr_t word, intptr_t value);

KZ_API int32_t KZROI_ControlGetOKToSetFocus(KZROICONTROL* control, int32_t* out);
KZ_API int32_t KZROI_ControlEatsEscape(KZROICONTROL* control, int32_t* out);   // 0 or a code
KZ_API int32_t KZROI_ControlEatsReturn(KZROICONTROL* control, int32_t* out);   // 0 or a code
KZ_API int32_t KZROI_ControlGetIsButton(KZROICONTROL* control, int32_t* out);
KZ_API int32_t KZROI_ControlGetIsOpen(KZROICONTROL* control, int32_t* out);   // in a window of its program
KZ_API int32_t KZROI_ControlGetIsOCX(KZROICONTROL* control, int32_t* out);
KZ_API int32_t KZROI_ControlGetIsExclusive(KZROICONTROL* control, int32_t* out);
KZ_API int32_t KZROI_ControlGetIsTriState(KZROICONTROL* control, int32_t* out);
KZ_API int32_t KZROI_ControlGetInvisibleAtRuntime(KZROICONTROL* control, int32_t* out);
KZ_API int32_t KZROI_ControlShow(KZROICONTROL* control, const ROIDRAWINFO* info);   // paints it

// ---- what it holds

KZ_API int32_t KZROI_ControlClear(KZROICONTROL* control);
KZ_API int32_t KZROI_ControlInsert(KZROICONTROL* control,
                                   ROIINSERTINFO* info);   // the number 1 when the person cancels
KZ_API int32_t KZROI_ControlInsertClass(KZROICONTROL* control, const ROIINSERTCLASSINFO* info);
KZ_API int32_t KZROI_ControlDialog(ROIDIALOGINFO* info);
// `eventClass` gets the control's events as events of its own; 0 for none.
KZ_API int32_t KZROI_ControlInsertFromDialogResult(KZROICONTROL* control, const KZROI_OLEUIINSERTOBJECT* result,
                                                   uint32_t eventClass);
KZ_API int32_t KZROI_ControlFreeDialogResult(KZROI_OLEUIINSERTOBJECT* result);
KZ_API int32_t KZROI_ControlOpen(KZROICONTROL* control, const ROIOPENINFO* info);
KZ_API int32_t KZROI_ControlSave(KZROICONTROL* control);
KZ_API int32_t KZROI_ControlSaveSameStorage(KZROICONTROL* control, int32_t sameStorage);
KZ_API int32_t KZROI_ControlSaveAs(KZROICONTROL* control, const ROISAVEASINFO* info);
KZ_API int32_t KZROI_ControlClipboardCut(KZROICONTROL* control);
KZ_API int32_t KZROI_ControlClipboardCopy(KZROICONTROL* control);
KZ_API int32_t KZROI_ControlClipboardPaste(KZROICONTROL* control);
KZ_API int32_t KZROI_ControlClipboardPasteLink(KZROICONTROL* control);
KZ_API int32_t KZROI_ControlClipboardPasteSpecial(KZROICONTROL* control, const ROIPASTEINFO* info);
KZ_API int32_t KZROI_ControlCanPaste(KZROICONTROL* control, int32_t* out);
KZ_API int32_t KZROI_ControlCanPasteLink(KZROICONTROL* control, int32_t* out);
KZ_API int32_t KZROI_ControlCanPasteSpecial(KZROICONTROL* control, int32_t* out);
KZ_API int32_t KZROI_ControlDoDragDrop(KZROICONTROL* control);   // the numbers 1 when cancelled, 2 when moved
// Stored objects. 0 or a code. The image begins with its length; null or an empty one only clears.
KZ_API int32_t KZROI_ControlSetBinary(KZROICONTROL* control, const void* image);
KZ_API int32_t KZROI_ControlGetBinary(KZROICONTROL* control, ROIBINARY* out);   // the bytes alone
KZ_API int32_t KZROI_ControlFreeBinary(KZROICONTROL* control, ROIBINARY* binary);
KZ_API int32_t KZROI_ControlHasBinary(KZROICONTROL* control, int32_t* out);
KZ_API int32_t KZROI_ControlsysGetOleIDataObject(KZROICONTROL* control, void** out);

// ---- names and help

KZ_API int32_t KZROI_ControlBrowseClass(KZROICONTROL* control, HWND window);
KZ_API int32_t KZROI_ControlEnumSyntax(KZROICONTROL* control, KZOLE_ENUMREQUEST* request);
KZ_API int32_t KZROI_ControlListBox(KZROICONTROL* control, const ROILISTINFO* list);            // its members as lines
KZ_API int32_t KZROI_ControlUserClassName(KZROICONTROL* control, char* buffer, int32_t size);   // 0 or a code
KZ_API int32_t KZROI_ControlRunHelp(KZROICONTROL* control, HWND window);                        // 0 or a code

// ---- for objects within presentations: what a script says behind the name of such a column. 1 when there was an answer, which is then
// the session's return value

KZ_API int32_t KZROI_ControlGetPropertyForRS(KZROICONTROL* control, obThis* session, const char* name);
KZ_API int32_t KZROI_ControlInvokeKZMethod(KZROICONTROL* control, obThis* session);

namespace ole {

// Field 11 of a script's control has a number for it (ole/numbers.h).
uint32_t numberOfControl(KZROICONTROL* control);
KZROICONTROL* controlOf(obThis* session, ob_obinst* instance);   // null for none

}   // namespace ole
