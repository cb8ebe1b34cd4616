// Property sheets: a dialog with a page for each tab, and wizards, whose pages come one after another.
//
// A page is a dialog template with a procedure of its own. It is made when it is first shown, tells the sheet that something
// has changed (PSM_CHANGED), and is told what happens by WM_NOTIFY. OK and Apply ask every page to store its values.
//
// `KZPropertySheet` returns when the person has finished, or at once with PSH_MODELESS. Page handles that a sheet has been
// given belong to it, also when it could not be made; header and descriptions are copied, with their texts.

#pragma once

#include "foundation/export.h"
#include "toolkit/controls.h"
#include "toolkit/dialog.h"
#include "toolkit/window.h"

struct PropSheetPage;   // a page's handle

// ---- what a sheet is made of ----------------------------------------------------------------------------------------

inline constexpr uint32_t PSP_DLGINDIRECT = 0x1, PSP_USEHICON = 0x2, PSP_USEICONID = 0x4, PSP_USETITLE = 0x8,
                          PSP_HASHELP = 0x20, PSP_USEREFPARENT = 0x40, PSP_USECALLBACK = 0x80;
struct PROPSHEETPAGEA {
    uint32_t size = sizeof(PROPSHEETPAGEA);   // must be this
    uint32_t flags = 0;
    HMODULE instance = nullptr;
    const void* dialog = nullptr;   // name or number of the template; with PSP_DLGINDIRECT the template itself
    union {
        HICON iconHandle = 0;   // PSP_USEHICON; it stays the caller's
        const char* iconName;   // PSP_USEICONID: name or number
    };
    const char* title = nullptr;   // text, or number of one. Without PSP_USETITLE it is that of the template
    DLGPROC procedure = nullptr;   // the value of WM_INITDIALOG is a copy of this record
    intptr_t value = 0;            // the program's own
    uint32_t (*callback)(HWND page, uint32_t what, PROPSHEETPAGEA* description) = nullptr;   // PSP_USECALLBACK
    int32_t* references = nullptr;   // PSP_USEREFPARENT: one more while the page exists
};
inline constexpr uint32_t PSPCB_RELEASE = 1, PSPCB_CREATE = 2;   // what a page's callback is told

inline constexpr uint32_t PSH_PROPTITLE = 0x1, PSH_USEHICON = 0x2, PSH_USEICONID = 0x4, PSH_PROPSHEETPAGE = 0x8,
                          PSH_WIZARD = 0x20, PSH_USEPSTARTPAGE = 0x40, PSH_NOAPPLYNOW = 0x80, PSH_USECALLBACK = 0x100,
                          PSH_HASHELP = 0x200, PSH_MODELESS = 0x400;
struct PROPSHEETHEADERA {
    uint32_t size = sizeof(PROPSHEETHEADERA);   // must be this
    uint32_t flags = 0;
    HWND owner = 0;
    HMODULE instance = nullptr;
    union {
        HICON iconHandle = 0;   // PSH_USEHICON
        const char* iconName;   // PSH_USEICONID
    };
    const char* caption = nullptr;   // text, or number of one
    uint32_t pageCount = 0;
    union {
        uint32_t startPage = 0;
        const char* startTitle;   // PSH_USEPSTARTPAGE
    };
    union {
        PropSheetPage* const* pages = nullptr;
        const PROPSHEETPAGEA* descriptions;   // PSH_PROPSHEETPAGE
    };
    int32_t (*callback)(HWND sheet, uint32_t what, intptr_t value) = nullptr;   // PSH_USECALLBACK
};
inline constexpr uint32_t PSCB_INITIALIZED = 1, PSCB_PRECREATE = 2;   // what a sheet's callback is told

// ---- functions ------------------------------------------------------------------------------------------------------

KZ_API PropSheetPage* KZCreatePropertySheetPage(const PROPSHEETPAGEA* description);   // null when its size is wrong
KZ_API int32_t KZDestroyPropertySheetPage(PropSheetPage* page);   // one that no sheet has been given

// 1, 0 after Cancel, 2 or 3 when a page has asked for a restart, -1 when there is no sheet. With PSH_MODELESS the window.
KZ_API intptr_t KZPropertySheet(const PROPSHEETHEADERA* header);

// For a page's procedure. The first one sends PSM_CHANGED when the message tells that a person has changed a control.
KZ_API int32_t KZPropSheet_ChangeFilter(HWND page, uint32_t message, uintptr_t word, intptr_t value);
KZ_API int32_t KZPropSheet_PagesCreated(HWND page);
KZ_API int32_t KZPropSheet_IsApplyEnabled(HWND page);

KZ_API intptr_t KZPSProc(HWND sheet, uint32_t message, uintptr_t word, intptr_t value);
KZ_API intptr_t KZPSPProc(HWND page, uint32_t message, uintptr_t word, intptr_t value);

// ---- messages to a sheet ----------------------------------------------------------------------------------------------

// Pages are named by their index as word, or by their handle as value.
inline constexpr uint32_t PSM_SETCURSEL = WM_USER + 101, PSM_REMOVEPAGE = WM_USER + 102, PSM_ADDPAGE = WM_USER + 103,
                          PSM_CHANGED = WM_USER + 104,   // word: the page's window, as in PSM_UNCHANGED
    PSM_RESTARTWINDOWS = WM_USER + 105, PSM_REBOOTSYSTEM = WM_USER + 106,
                          PSM_CANCELTOCLOSE = WM_USER + 107,   // what a page did can't be undone
    PSM_QUERYSIBLINGS = WM_USER + 108,                         // to all pages, until one answers
    PSM_UNCHANGED = WM_USER + 109, PSM_APPLY = WM_USER + 110, PSM_SETTITLEA = WM_USER + 111,
                          PSM_SETWIZBUTTONS = WM_USER + 112, PSM_PRESSBUTTON = WM_USER + 113,
                          PSM_SETCURSELID = WM_USER + 114, PSM_SETFINISHTEXTA = WM_USER + 115,
                          PSM_GETTABCONTROL = WM_USER + 116, PSM_ISDIALOGMESSAGE = WM_USER + 117,   // value: a MSG
    PSM_GETCURRENTPAGEHWND = WM_USER + 118;
inline constexpr uint32_t SHTM_ENABLEPAGE = WM_USER + 200, SHTM_DISABLEPAGE = WM_USER + 201,
                          SHTM_HIDEPAGE = WM_USER + 202, SHTM_SHOWPAGE = WM_USER + 203, SHTM_PAGEINDEX = WM_USER + 204;

inline constexpr uint32_t PSWIZB_BACK = 1, PSWIZB_NEXT = 2, PSWIZB_FINISH = 4;   // PSM_SETWIZBUTTONS
inline constexpr uint32_t PSBTN_BACK = 0, PSBTN_NEXT = 1, PSBTN_FINISH = 2, PSBTN_OK = 3, PSBTN_APPLYNOW = 4,
                          PSBTN_CANCEL = 5, PSBTN_HELP = 6;   // PSM_PRESSBUTTON

// ---- what pages are told ------------------------------------------------------------------------------------------------

// By WM_NOTIFY; a page answers with its DWL_MSGRESULT. PSN_KILLACTIVE and PSN_APPLY: 1 refuses. PSN_WIZBACK and PSN_WIZNEXT: -1
// stays. PSN_WIZFINISH: 0 closes the wizard. PSN_QUERYCANCEL: another answer than 0 keeps the sheet.
inline constexpr int32_t PSN_SETACTIVE = -200, PSN_KILLACTIVE = -201, PSN_APPLY = -202, PSN_RESET = -203,
                         PSN_HELP = -205, PSN_WIZBACK = -206, PSN_WIZNEXT = -207, PSN_WIZFINISH = -208,
                         PSN_QUERYCANCEL = -209;
struct PSHNOTIFY {
    NMHDR header;     // the sheet, 0, the code
    intptr_t value;   // PSN_APPLY: 1 for OK, 0 for Apply. PSN_RESET: 1 unless PSM_CANCELTOCLOSE came
};
