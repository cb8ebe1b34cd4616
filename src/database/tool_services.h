// Small services that tools and drivers share: lists for combo boxes, texts with escapes, dialogs, registered vendors.

#pragma once

#include "database/driver.h"
#include "toolkit/dialog.h"
#include "velmorandine/utilities.h"

// ---- lists for combo boxes, by the control's number. Texts from the process heap are the caller's

KZ_API int32_t DBI_ComboList(int32_t control, HWND dialog);   // fills the box
KZ_API SH_LIST* DBI_BuildComboList(STG_CONTEXT* storage, int32_t control);
KZ_API HRESULT DBI_DataTypeListString(int32_t control, char** out);   // "Count=2\tItems=Yes|No"
KZ_API int32_t DBI_FindComboString(int32_t control, uint32_t number,
                                   HWND dialog);   // chooses the word with this number
KZ_API HRESULT DBI_FindComboListString(int32_t control, uint32_t number, char** out);
KZ_API int32_t DBI_MatchCombo(int32_t control, HWND dialog, uint32_t* out);   // the number of the chosen word
KZ_API int32_t DBI_MatchString(int32_t control, const char* text, uint32_t* out);

// ---- texts; new ones lie in the block's storage

KZ_API int32_t DBI_DoubleTheQuotes(DBI_TRANS_BLOCK* block, const char* text, char** out);
// Replaces each `search`. What begins with `skip` is stepped over; that may be null.
KZ_API int32_t DBI_SearchReplace(DBI_TRANS_BLOCK* block, const char* text, const char* search, const char* replace,
                                 const char* skip, char** out);
KZ_API int32_t DBI_CtrlChars2Text(DBI_TRANS_BLOCK* block, const char* text, char** out);   // line ends become ~r and ~n
KZ_API int32_t DBI_Text2CtrlChars(DBI_TRANS_BLOCK* block, const char* text, char** out);

// ---- dialogs

KZ_API int32_t DBI_DialogBoxCenter(HWND window);
KZ_API int32_t DBI_KZC_DialogBox(HMODULE instance, uint32_t dialog, HWND parent, DLGPROC procedure, intptr_t* out);
KZ_API int32_t DBI_KZC_DialogBoxParam(HMODULE instance, uint32_t dialog, HWND parent, DLGPROC procedure, intptr_t value,
                                      intptr_t* out);
KZ_API int32_t DBI_KZC_ShowWindow(HWND window, int32_t command);

// ---- a control of a database dialog, as an object that tools pass around

class DatabaseControl : public IUnknown {
public:
    static constexpr GUID id = {0x5a1f0c52, 0x7d36, 0x4b0e, {0x9c, 0x41, 0x2e, 0x88, 0x6b, 0xd3, 0x10, 0x74}};
    virtual HRESULT GetAttached(IUnknown** out) = 0;
    virtual HRESULT Attach(IUnknown* object) = 0;
    virtual HRESULT GetKind(int32_t* out) = 0;
    virtual HRESULT GetFirstText(IString** out) = 0;
    virtual HRESULT GetSecondText(IString** out) = 0;
    virtual HRESULT GetObject(IUnknown** out) = 0;
    virtual HRESULT GetValue(int32_t* out) = 0;
    virtual HRESULT GetPair(int32_t* number, IUnknown** first, IUnknown** second) = 0;
    virtual HRESULT InitObject(IUnknown* object) = 0;                                  // kind 1
    virtual HRESULT InitValue(int32_t value) = 0;                                      // kind 2
    virtual HRESULT InitPair(int32_t number, IUnknown* first, IUnknown* second) = 0;   // kind 3; `second` may be null

protected:
    ~DatabaseControl() = default;
};
KZ_API HRESULT KZ_CreateDBControl(int32_t kind, const char* first, const char* second, DatabaseControl** out);

// ---- makers of drivers, in the registry

KZ_API HRESULT DBI_RegisterVendor(const char* vendor, const char* value);
KZ_API HRESULT DBI_UnRegisterVendor(const char* vendor);
