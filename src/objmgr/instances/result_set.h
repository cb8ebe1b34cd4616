// Rows of a script's ResultSet: an interface that other parts of the system read column by column, wherever the rows come from.

#pragma once

#include "objmgr/instances/instance.h"
#include "velmorandine/utilities.h"

// Rows and columns count from 1; what is beyond them, or of another type, is E_INVALIDARG. A null item is a null object.
class IResultSet : public IUnknown {
public:
    static constexpr GUID id = {0x6D1F0E52, 0x93C4, 0x4B7A, {0x8E, 0x21, 0x5A, 0x0B, 0x77, 0xC9, 0x14, 0xD3}};
    virtual HRESULT GetRowCount(uint32_t* out) = 0;
    virtual HRESULT GetColumnCount(uint32_t* out) = 0;
    // The type is one of scripts (OB_SIMPLE_TYPE), the size that of a text, or the places of a decimal. Each result may be left out.
    virtual HRESULT GetColumnInfo(uint32_t column, IString** name, IString** label, uint16_t* type, uint32_t* size,
                                  uint32_t* reserved) = 0;
    virtual HRESULT GetString(uint32_t row, uint32_t column, IString** out) = 0;
    virtual HRESULT GetDateTime(uint32_t row, uint32_t column, IDateTime** out) = 0;
    virtual HRESULT GetDate(uint32_t row, uint32_t column, IDate** out) = 0;
    virtual HRESULT GetTime(uint32_t row, uint32_t column, ITime** out) = 0;
    virtual HRESULT GetNumber(uint32_t row, uint32_t column, double* out, int32_t* isNull) = 0;
    virtual HRESULT GetDecimal(uint32_t row, uint32_t column, IDecimal** out) = 0;
    virtual HRESULT CopyFrom(IResultSet* source) = 0;
    virtual void destroy(int32_t withMemory) = 0;

protected:
    ~IResultSet() = default;
};

// The rows of an object of the class ResultSet, which keeps their address in a field. Scripts can write that, too, so it counts only
// when it was stored here. With a reference for the caller, since the object's session may let go of them meanwhile. Null for none.
KZ_API IResultSet* ob_get_result_set(obThis* session, ob_obinst* instance);
// Takes over the reference to the rows, which lie below 4 GB, and releases those before. Null is none. 0 without memory, and then
// there are none, either.
KZ_API int32_t ob_set_result_set(obThis* session, ob_obinst* instance, IResultSet* rows);

namespace result_sets {

// Of a column's name or an item; "" for null. It lasts as long as the object.
inline const char* textOf(IString* text) {
    const char* characters = nullptr;
    return text && text->GetText(&characters) >= 0 && characters ? characters : "";
}

// For an object whose fields were copied from another one: when that has rows, the copy holds them, too.
void holdCopied(obThis* session, ob_obinst* copy, const OB_RUNTIME_CLASS* type);

}   // namespace result_sets
