// Values that say their type: freeing and copying them (conversions.cpp converts them).

#include <cstring>
#include <utility>

#include "platform/components/elements.h"

using namespace platform;

namespace {

constexpr int32_t most_references = 8;   // one to the next: more is a circle

}   // namespace

uint32_t platform::sizeOfElement(VARTYPE type) {
    switch (static_cast<AutomationType>(type)) {
    case VT_I1:
    case VT_UI1: return 1;
    case VT_I2:
    case VT_UI2:
    case VT_BOOL: return 2;
    case VT_I4:
    case VT_UI4:
    case VT_INT:
    case VT_UINT:
    case VT_R4:
    case VT_ERROR: return 4;
    case VT_I8:
    case VT_UI8:
    case VT_R8:
    case VT_CY:
    case VT_DATE:
    case VT_BSTR:
    case VT_DISPATCH:
    case VT_UNKNOWN: return 8;
    case VT_DECIMAL:
    case VT_VARIANT: return sizeof(VARIANT);
    case VT_EMPTY:
    case VT_NULL:
    case VT_VOID:
    case VT_HRESULT:
    case VT_PTR:
    case VT_SAFEARRAY:
    case VT_CARRAY:
    case VT_USERDEFINED:
    case VT_LPSTR:
    case VT_LPWSTR:
    case VT_FILETIME:
    case VT_BLOB:
    case VT_STREAM:
    case VT_STORAGE:
    case VT_STREAMED_OBJECT:
    case VT_STORED_OBJECT:
    case VT_BLOB_OBJECT:
    case VT_CLSID: break;
    }
    return 0;
}

HRESULT platform::ownElement(VARTYPE type, void* place) {
    if (type & VT_ARRAY) {
        SAFEARRAY*& array = *static_cast<SAFEARRAY**>(place);
        const SAFEARRAY* from = std::exchange(array, nullptr);
        return from ? SafeArrayCopy(from, &array) : S_OK;
    }
    if (type == VT_BSTR) {
        BSTR& text = *static_cast<BSTR*>(place);
        if (!text) return S_OK;
        text = SysAllocStringLen(text, SysStringLen(text));
        return text ? S_OK : E_OUTOFMEMORY;
    }
    if (type == VT_DISPATCH || type == VT_UNKNOWN) {
        if (IUnknown* object = *static_cast<IUnknown**>(place)) object->AddRef();
    } else if (type == VT_VARIANT) {
        auto& value = *static_cast<VARIANT*>(place);
        const VARIANT from = value;
        VariantInit(&value);
        return VariantCopy(&value, &from);
    }
    return S_OK;
}

void platform::releaseElement(VARTYPE type, void* place) {
    if (type & VT_ARRAY) {
        SafeArrayDestroy(std::exchange(*static_cast<SAFEARRAY**>(place), nullptr));
    } else if (type == VT_BSTR) {
        SysFreeString(std::exchange(*static_cast<BSTR*>(place), nullptr));
    } else if (type == VT_DISPATCH || type == VT_UNKNOWN) {
        if (IUnknown* object = std::exchange(*static_cast<IUnknown**>(place), nullptr)) object->Release();
    } else if (type == VT_VARIANT) {
        VariantClear(static_cast<VARIANT*>(place));
    }
}

void VariantInit(VARIANT* value) {
    *value = {};
}

HRESULT VariantClear(VARIANT* value) {
    if (!value) return E_INVALIDARG;
    VARIANT old = std::exchange(*value, VARIANT{});   // whoever is told that an object goes may look at the value
    if (!(old.type & VT_BYREF)) releaseElement(old.type, &old.reference);
    return S_OK;
}

HRESULT VariantCopy(VARIANT* out, const VARIANT* source) {
    if (!out || !source) return E_INVALIDARG;
    VARIANT copy = *source;
    if (!(copy.type & VT_BYREF))
        if (const HRESULT result = ownElement(copy.type, &copy.reference); result < 0) return result;
    VariantClear(out);
    *out = copy;
    return S_OK;
}

HRESULT VariantCopyInd(VARIANT* out, const VARIANT* source) {
    if (!out || !source) return E_INVALIDARG;
    for (int32_t i = 0; source->type == (VT_BYREF | VT_VARIANT); ++i) {
        if (i == most_references || !source->variant) return E_INVALIDARG;
        source = source->variant;
    }
    if (!(source->type & VT_BYREF)) return VariantCopy(out, source);
    const auto type = static_cast<VARTYPE>(source->type & ~VT_BYREF);
    const uint32_t size = type & VT_ARRAY ? sizeof(SAFEARRAY*) : sizeOfElement(type);
    if (!size) return DISP_E_BADVARTYPE;
    if (!source->reference) return E_INVALIDARG;
    VARIANT value = {};
    if (type == VT_DECIMAL)
        value = *source->variant;
    else
        std::memcpy(&value.reference, source->reference, size);
    value.type = type;
    return VariantCopy(out, &value);
}

HRESULT VariantPutInd(const VARIANT* reference, const VARIANT* value) {
    if (!reference || !value || !(reference->type & VT_BYREF) || !reference->reference) return E_INVALIDARG;
    if (reference->type == (VT_BYREF | VT_VARIANT)) return VariantCopyInd(reference->variant, value);
    const auto type = static_cast<VARTYPE>(reference->type & ~VT_BYREF);
    const uint32_t size = type & VT_ARRAY ? sizeof(SAFEARRAY*) : sizeOfElement(type);
    if (!size) return DISP_E_BADVARTYPE;
    VARIANT converted = {};
    if (const HRESULT result = VariantChangeType(&converted, value, type); result < 0) return result;
    releaseElement(type, reference->reference);
    if (type == VT_DECIMAL)
        *reference->variant = converted;
    else
        std::memcpy(reference->reference, &converted.reference, size);
    return S_OK;
}
