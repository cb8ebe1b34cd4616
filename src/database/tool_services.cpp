/*
 * Offers database tools and drivers a set of small services: escaping of texts, dialogs, a control
 * object and the registration of vendors. The text functions all run through `replaced` and hand
 * out copies from the block's storage by way of `give`. The dialog functions prefer the product's
 * own control library and fall back to the system's calls. ControlObject carries an object, a
 * value or a pair between components, and the vendor functions write values under one registry
 * key.
 */
#include "database/tool_services.h"

#include <cstring>
#include <string>

#include "foundation/objects/counted.h"
#include "foundation/text/storage_text.h"
#include "platform/module.h"
#include "platform/registry.h"
#include "platform/within_memory.h"
#include "toolkit/window.h"

// ---- texts

namespace {

// One pass from left to right: `search` becomes `replace`, while `skip` is copied whole so that no
// match can start inside it. What was put in is not searched again, so doubling a quote ends. With
// a null or empty `search`, or a null `replace`, the text comes back unchanged. `text` itself must
// not be null.
std::string replaced(const char* text, const char* search, const char* replace, const char* skip) {
    std::string out;
    const size_t length = search ? std::strlen(search) : 0;
    const size_t skipped = length && skip && skip[0] == search[0] ? std::strlen(skip) : 0;   // others begin nothing
    for (const char* at = text; *at;) {
        if (length && replace && std::strncmp(at, search, length) == 0) {
            out += replace;
            at += length;
        } else if (skipped && std::strncmp(at, skip, skipped) == 0) {
            out += skip;
            at += skipped;
        } else {
            out += *at++;
        }
    }
    return out;
}

// Returns 0 in any case, so callers have to look at `out`, which is null if there was no memory.
// The copy belongs to the block's storage.
template <class Make>
int32_t give(DBI_TRANS_BLOCK* block, char** out, Make make) {
    *out = nullptr;
    return withinMemory(0, [&] { return *out = kzstg_strdup(block->storage, make().c_str(), nullptr), 0; });
}

}   // namespace

KZ_API int32_t DBI_DoubleTheQuotes(DBI_TRANS_BLOCK* block, const char* text, char** out) {
    return give(block, out, [&] { return replaced(text ? text : "", "'", "''", nullptr); });
}
KZ_API int32_t DBI_SearchReplace(DBI_TRANS_BLOCK* block, const char* text, const char* search, const char* replace,
                                 const char* skip, char** out) {
    return give(block, out, [&] { return replaced(text, search, replace, skip); });
}
KZ_API int32_t DBI_CtrlChars2Text(DBI_TRANS_BLOCK* block, const char* text, char** out) {
    return give(block, out, [&] {
        // Tildes must be doubled first, or those of the new "~n" and "~r" would be doubled too. A
        // tilde followed by a line feed becomes "~~~n".
        const std::string tildes = replaced(text, "~", "~~", nullptr);
        return replaced(replaced(tildes.c_str(), "\n", "~n", nullptr).c_str(), "\r", "~r", nullptr);
    });
}
KZ_API int32_t DBI_Text2CtrlChars(DBI_TRANS_BLOCK* block, const char* text, char** out) {
    return give(block, out, [&] {
        // The reverse of DBI_CtrlChars2Text. Skipping "~~" keeps an escaped tilde before an n from
        // being read as a line feed: "~~n" passes both steps untouched and ends as "~n". The pairs
        // may shrink only at the end, since the earlier steps need them to tell the two cases
        // apart.
        const std::string returns = replaced(text, "~r", "\r", "~~"),
                          lines = replaced(returns.c_str(), "~n", "\n", "~~");
        return replaced(lines.c_str(), "~~", "~", nullptr);
    });
}

// ---- dialogs

namespace {

// A function of the library that draws the product's own controls. Where that is loaded, dialogs go through it.
template <class Function>
Function* ofControls(const char* name) {
    // This finds the module only if the process has loaded it already. It is asked on each call,
    // so a library loaded later is used from then on.
    const HMODULE module = GetModuleHandleA("KZCTL80");
    return module ? reinterpret_cast<Function*>(GetProcAddress(module, name)) : nullptr;
}

// Windows takes a name pointer below 65536 for a resource number, hence the cut to 16 bits.
const char* resourceName(uint32_t number) {
    return reinterpret_cast<const char*>(uintptr_t{number & 0xFFFF});
}

}   // namespace

KZ_API int32_t DBI_DialogBoxCenter(HWND window) {
    const RECT place = platform::windowPlace(window);
    const int32_t width = place.right - place.left, height = place.bottom - place.top;
    // On a screen 1920 wide, a window of 400 goes to 960 - 200 = 760. The size stays, and the last
    // argument asks for no repainting. The result is that of MoveWindow, so here 0 means failure.
    return MoveWindow(window, GetSystemMetrics(SM_CXSCREEN) / 2 - width / 2,
                      GetSystemMetrics(SM_CYSCREEN) / 2 - height / 2, width, height, 0);
}
KZ_API int32_t DBI_KZC_DialogBoxParam(HMODULE instance, uint32_t dialog, HWND parent, DLGPROC procedure, intptr_t value,
                                      intptr_t* out) {
    auto* own = ofControls<intptr_t(HMODULE, uint32_t, HWND, DLGPROC, intptr_t)>("KZC_DIALOGBOXPARAM");
    *out = own ? own(instance, dialog, parent, procedure, value)
               : DialogBoxParamA(instance, resourceName(dialog), parent, procedure, value);
    return 0;
}
// The dialog's own result goes to `out`; the return value says nothing about it. The fallback
// passes 0 as the value for the procedure.
KZ_API int32_t DBI_KZC_DialogBox(HMODULE instance, uint32_t dialog, HWND parent, DLGPROC procedure, intptr_t* out) {
    auto* own = ofControls<intptr_t(HMODULE, uint32_t, HWND, DLGPROC)>("KZC_DIALOGBOX");
    *out = own ? own(instance, dialog, parent, procedure)
               : DialogBoxParamA(instance, resourceName(dialog), parent, procedure, 0);
    return 0;
}
KZ_API int32_t DBI_KZC_ShowWindow(HWND window, int32_t command) {
    if (auto* own = ofControls<int32_t(HWND, int32_t)>("KZC_SHOWWINDOW"))
        own(window, command);
    else
        ShowWindow(window, command);
    return 0;
}

// A view of values for people who debug drivers: there is none, but drivers link to it.
KZ_API void DBGVW_AddINT() {}
KZ_API void DBGVW_AddLPTSTR() {}
KZ_API void DBGVW_Remove() {}
KZ_API void DBGVW_Show() {}
// For a dialog procedure, 0 says that the message was not handled.
KZ_API intptr_t DBGVW_DlgProc(HWND, uint32_t, uintptr_t, intptr_t) {
    return 0;
}

// ---- the control

namespace {

using objects::Counted;

// `kind_` tells which content is current: 1 an object, 2 a value, 3 a pair. Each Init function
// replaces the kind given at creation but leaves fields it doesn't use, so an object from
// InitObject is still there after InitValue; ask GetKind before choosing a getter. InitObject and
// the first half of InitPair share `object_`. The attached object is independent of all this.
class ControlObject final : public objects::CountedObject<ControlObject, DatabaseControl> {
public:
    ControlObject(int32_t kind, Counted<IString> first, Counted<IString> second) noexcept
        : kind_(kind), first_(std::move(first)), second_(std::move(second)) {}

    HRESULT GetAttached(IUnknown** out) override { return handOut(attached_, out); }
    HRESULT Attach(IUnknown* object) override {
        if (!object) return E_INVALIDARG;
        attached_ = Counted(object);
        return S_OK;
    }
    HRESULT GetKind(int32_t* out) override { return objects::give(kind_, out); }
    HRESULT GetFirstText(IString** out) override { return handOut(first_, out); }
    HRESULT GetSecondText(IString** out) override { return handOut(second_, out); }
    HRESULT GetObject(IUnknown** out) override { return handOut(object_, out); }
    HRESULT GetValue(int32_t* out) override { return objects::give(value_, out); }
    HRESULT GetPair(int32_t* number, IUnknown** first, IUnknown** second) override {
        // All three places are checked before anything is written, so a refused call changes none
        // of them.
        if (!number || !first || !second) return E_INVALIDARG;
        *number = number_;
        handOut(object_, first);
        return handOut(other_, second);
    }
    HRESULT InitObject(IUnknown* object) override {
        if (!object) return E_INVALIDARG;
        kind_ = 1;
        object_ = Counted(object);
        return S_OK;
    }
    HRESULT InitValue(int32_t value) override {
        // 0 is what `value_` holds before any call, so it is not accepted as a content.
        if (!value) return E_INVALIDARG;
        kind_ = 2;
        value_ = value;
        return S_OK;
    }
    // Only the first object is required; the second may be null.
    HRESULT InitPair(int32_t number, IUnknown* first, IUnknown* second) override {
        if (!first) return E_INVALIDARG;
        kind_ = 3;
        number_ = number;
        object_ = Counted(first);
        other_ = Counted(second);
        return S_OK;
    }

private:
    template <class Interface>
    static HRESULT handOut(const Counted<Interface>& held, Interface** out) {
        return out ? objects::handOut(held.get(), out) : E_INVALIDARG;
    }

    int32_t kind_, value_ = 0, number_ = 0;
    Counted<IString> first_, second_;
    Counted<IUnknown> attached_, object_, other_;
};

}   // namespace

// A null text creates no string, and its reference stays empty. If the second string fails, the
// first is released as `texts` goes out of scope, and `out` is still null.
KZ_API HRESULT KZ_CreateDBControl(int32_t kind, const char* first, const char* second, DatabaseControl** out) {
    *out = nullptr;
    Counted<IString> texts[2];
    if (first && CreateString(first, texts[0].out()) < 0) return E_OUTOFMEMORY;
    if (second && CreateString(second, texts[1].out()) < 0) return E_OUTOFMEMORY;
    return objects::createObject<ControlObject>(out, kind, std::move(texts[0]), std::move(texts[1]));
}

// ---- vendors

namespace {

struct Vendors : platform::OpenKey {
    Vendors() : OpenKey(HKEY_LOCAL_MACHINE, "Software\\Talvex\\Velmorandine\\8.0\\Vendors", creates) {}
};

}   // namespace

// The vendor is the name of a registry value, and an empty name would mean the key's default
// value, so it is refused. A null `value` is stored as an empty text.
KZ_API HRESULT DBI_RegisterVendor(const char* vendor, const char* value) {
    if (!vendor || !*vendor) return E_INVALIDARG;
    return withinMemory([&] { return platform::storeText(Vendors(), vendor, value ? value : "") ? E_FAIL : S_OK; });
}
// The temporary key lives until the whole expression is done, so it is open during the deletion. A
// vendor that isn't registered gives E_FAIL.
KZ_API HRESULT DBI_UnRegisterVendor(const char* vendor) {
    if (!vendor || !*vendor) return E_INVALIDARG;
    return withinMemory([&] { return RegDeleteValueA(Vendors(), vendor) ? E_FAIL : S_OK; });
}
