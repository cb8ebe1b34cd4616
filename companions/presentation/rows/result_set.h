// Rows that leave the presentation: a copy behind an interface, which other parts of the system read column by column.

#pragma once

#include "platform/com.h"
#include "presentation.h"
#include "velmorandine/utilities.h"

namespace presentation {

// Rows and columns count from 1; what is beyond them, or of another type, is E_INVALIDARG. A null item is a null object.
class IResultSet : public IUnknown {
public:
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
inline constexpr GUID IID_IResultSet = {0x6D1F0E52, 0x93C4, 0x4B7A, {0x8E, 0x21, 0x5A, 0x0B, 0x77, 0xC9, 0x14, 0xD3}};

// With one reference, and below 4 GB, since objects of scripts hold its address. Null without memory.
IResultSet* makeResultSet(const Presentation& presentation, Buffer buffer);
// A presentation of these columns, as a grid, with all rows, which are unchanged. What went wrong, or "".
std::string takeResultSet(Presentation& presentation, IResultSet& source);

}   // namespace presentation
