// The functions that drive controls: not there yet.

#include "ole/controls/control_functions.h"

#include "ole/controls/control.h"

namespace {

constexpr int32_t not_there = ole::status(ole::not_implemented);

}   // namespace

int32_t KZROI_ControlCreate(const ROICONTROLCREATEINFO*, KZROICONTROL**) {
    return not_there;
}
int32_t KZROI_ControlDestroy(KZROICONTROL*) {
    return not_there;
}
int32_t KZROI_ControlSetNotify(KZROICONTROL*, ROINOTIFYPROC*, void*) {
    return not_there;
}
int32_t KZROI_ControlSetIROIClientSite(KZROICONTROL*, IROIControlSite*) {
    return 0;
}
int32_t KZROI_ControlGetIROIControlSite(KZROICONTROL*, IROIControlSite** out) {
    *out = nullptr;
    return 0;
}
int32_t KZROI_ControlGetDispatcher(KZROICONTROL*, KZROIDISPATCHER**) {
    return not_there;
}
int32_t KZROI_ControlGetDispatchObInst(KZROICONTROL*, obThis*, ob_obinst**) {
    return not_there;
}
int32_t KZROI_ControlGetIUnknown(KZROICONTROL*, void**) {
    return not_there;
}
int32_t KZROI_ControlSetDisplayType(KZROICONTROL*, int32_t) {
    return not_there;
}
int32_t KZROI_ControlGetDisplayType(KZROICONTROL*, int32_t*) {
    return not_there;
}
int32_t KZROI_ControlSetContentsAllowed(KZROICONTROL*, int32_t) {
    return not_there;
}
int32_t KZROI_ControlGetContentsAllowed(KZROICONTROL*, int32_t*) {
    return not_there;
}
int32_t KZROI_ControlSetLinkUpdateOptions(KZROICONTROL*, int32_t) {
    return not_there;
}
int32_t KZROI_ControlGetLinkUpdateOptions(KZROICONTROL*, int32_t*) {
    return not_there;
}
int32_t KZROI_ControlSetSizeMode(KZROICONTROL*, int32_t) {
    return not_there;
}
int32_t KZROI_ControlSetIsDropTarget(KZROICONTROL*, int32_t) {
    return not_there;
}
int32_t KZROI_ControlSetDisplayName(KZROICONTROL*, const char*) {
    return not_there;
}
int32_t KZROI_ControlAttributeChanged(KZROICONTROL*, int32_t) {
    return 0;
}
int32_t KZROI_ControlWindowAttributeChanged(KZROICONTROL*, int32_t) {
    return 0;
}
int32_t KZROI_ControlDisplayAsDefault(KZROICONTROL*, int32_t) {
    return 0;
}
int32_t KZROI_ControlFreezeEvents(KZROICONTROL*, int32_t) {
    return not_there;
}
int32_t KZROI_ControlSetResized(KZROICONTROL*, int32_t) {
    return not_there;
}
int32_t KZROI_ControlActivate(KZROICONTROL*, ROIACTIVATEINFO*) {
    return not_there;
}
int32_t KZROI_ControlDoVerb(KZROICONTROL*, int32_t) {
    return not_there;
}
int32_t KZROI_ControlUIActivate(KZROICONTROL*) {
    return not_there;
}
int32_t KZROI_ControlUIDeactivate(KZROICONTROL*) {
    return not_there;
}
int32_t KZROI_ControlAddVerbsToMenu(KZROICONTROL*, const ROIVERBMENUINFO*) {
    return not_there;
}
int32_t KZROI_ControlSelect(KZROICONTROL*, const ROIVERBMENUINFO*) {
    return not_there;
}
int32_t KZROI_ControlInPlaceDeactivate(KZROICONTROL*) {
    return not_there;
}
int32_t KZROI_ControlInPlaceWindowActivated(KZROICONTROL*, int32_t, int32_t) {
    return not_there;
}
int32_t KZROI_ControlInPlaceResizeBorder(KZROICONTROL*, int32_t, const RECT*) {
    return not_there;
}
int32_t KZROI_ControlInPlaceSetObjectRects(KZROICONTROL*, const RECT*, const RECT*) {
    return not_there;
}
int32_t KZROI_ControlInPlaceTranslateAccel(KZROICONTROL*, const MSG*) {
    return 0;
}
int32_t KZROI_ControlTranslateAccelerator(KZROICONTROL*, const MSG*) {
    return 0;
}
int32_t KZROI_ControlPointInIPWindow(KZROICONTROL*, int32_t, int32_t) {
    return 0;
}
int32_t KZROI_ControlForwardMessage(ROIFORWARDINFO*) {
    return 0;
}
intptr_t KZROI_OLEIPSubClass(HWND, uint32_t, uintptr_t, intptr_t) {
    return 0;
}
int32_t KZROI_ControlGetOKToSetFocus(KZROICONTROL*, int32_t*) {
    return not_there;
}
int32_t KZROI_ControlEatsEscape(KZROICONTROL*, int32_t*) {
    return not_there;
}
int32_t KZROI_ControlEatsReturn(KZROICONTROL*, int32_t*) {
    return not_there;
}
int32_t KZROI_ControlGetIsButton(KZROICONTROL*, int32_t*) {
    return not_there;
}
int32_t KZROI_ControlGetIsOCX(KZROICONTROL*, int32_t*) {
    return not_there;
}
int32_t KZROI_ControlGetIsExclusive(KZROICONTROL*, int32_t*) {
    return not_there;
}
int32_t KZROI_ControlGetIsTriState(KZROICONTROL*, int32_t*) {
    return not_there;
}
int32_t KZROI_ControlGetInvisibleAtRuntime(KZROICONTROL*, int32_t*) {
    return not_there;
}
int32_t KZROI_ControlShow(KZROICONTROL*, const ROIDRAWINFO*) {
    return not_there;
}
int32_t KZROI_ControlClear(KZROICONTROL*) {
    return not_there;
}
int32_t KZROI_ControlInsert(KZROICONTROL*, ROIINSERTINFO*) {
    return not_there;
}
int32_t KZROI_ControlInsertClass(KZROICONTROL*, const ROIINSERTCLASSINFO*) {
    return not_there;
}
int32_t KZROI_ControlDialog(ROIDIALOGINFO*) {
    return not_there;
}
int32_t KZROI_ControlInsertFromDialogResult(KZROICONTROL*, const KZROI_OLEUIINSERTOBJECT*, uint32_t) {
    return not_there;
}
int32_t KZROI_ControlFreeDialogResult(KZROI_OLEUIINSERTOBJECT*) {
    return not_there;
}
int32_t KZROI_ControlOpen(KZROICONTROL*, const ROIOPENINFO*) {
    return not_there;
}
int32_t KZROI_ControlSave(KZROICONTROL*) {
    return not_there;
}
int32_t KZROI_ControlSaveSameStorage(KZROICONTROL*, int32_t) {
    return not_there;
}
int32_t KZROI_ControlSaveAs(KZROICONTROL*, const ROISAVEASINFO*) {
    return not_there;
}
int32_t KZROI_ControlClipboardCut(KZROICONTROL*) {
    return not_there;
}
int32_t KZROI_ControlClipboardCopy(KZROICONTROL*) {
    return not_there;
}
int32_t KZROI_ControlClipboardPaste(KZROICONTROL*) {
    return not_there;
}
int32_t KZROI_ControlClipboardPasteLink(KZROICONTROL*) {
    return not_there;
}
int32_t KZROI_ControlClipboardPasteSpecial(KZROICONTROL*, const ROIPASTEINFO*) {
    return not_there;
}
int32_t KZROI_ControlCanPaste(KZROICONTROL*, int32_t*) {
    return not_there;
}
int32_t KZROI_ControlCanPasteLink(KZROICONTROL*, int32_t*) {
    return not_there;
}
int32_t KZROI_ControlCanPasteSpecial(KZROICONTROL*, int32_t*) {
    return not_there;
}
int32_t KZROI_ControlDoDragDrop(KZROICONTROL*) {
    return not_there;
}
int32_t KZROI_ControlSetBinary(KZROICONTROL*, const void*) {
    return not_there;
}
int32_t KZROI_ControlGetBinary(KZROICONTROL*, ROIBINARY*) {
    return not_there;
}
int32_t KZROI_ControlFreeBinary(KZROICONTROL*, ROIBINARY*) {
    return not_there;
}
int32_t KZROI_ControlHasBinary(KZROICONTROL*, int32_t*) {
    return not_there;
}
int32_t KZROI_ControlsysGetOleIDataObject(KZROICONTROL*, void**) {
    return not_there;
}
int32_t KZROI_ControlBrowseClass(KZROICONTROL*, HWND) {
    return not_there;
}
int32_t KZROI_ControlEnumSyntax(KZROICONTROL*, KZOLE_ENUMREQUEST*) {
    return not_there;
}
int32_t KZROI_ControlListBox(KZROICONTROL*, const ROILISTINFO*) {
    return not_there;
}
int32_t KZROI_ControlUserClassName(KZROICONTROL*, char*, int32_t) {
    return not_there;
}
int32_t KZROI_ControlRunHelp(KZROICONTROL*, HWND) {
    return not_there;
}
int32_t KZROI_ControlGetPropertyForRS(KZROICONTROL*, obThis*, const char*) {
    return 0;
}
int32_t KZROI_ControlInvokeKZMethod(KZROICONTROL*, obThis*) {
    return 0;
}
namespace ole {
uint32_t numberOfControl(KZROICONTROL*) {
    return 0;
}
KZROICONTROL* controlOf(obThis*, ob_obinst*) {
    return nullptr;
}
}   // namespace ole
