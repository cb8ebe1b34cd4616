// Values in network order: the buffer that they are written to, and the reader that takes them out again.
//
// A blob begins with a header of ten bytes; items follow back to back, most significant byte first and without
// tags, so writer and reader must agree on their sequence. The messages of distributed objects are blobs: their
// classes derive from these two, add slots after the last one here, and override `destroy` and `Reset`.
//
// First write, then read: a reader sees the bytes that were there when it was made, and a blob that grows moves
// them. The blob must outlive its readers. References to a blob may be counted on any thread; everything else
// belongs to one thread at a time.

#pragma once

#include "foundation/dates/datetime.h"
#include "foundation/decimals/decimal.h"
#include "foundation/memory/storage.h"
#include "platform/counted.h"

inline constexpr HRESULT blob_too_short = static_cast<HRESULT>(0x80042801);
inline constexpr HRESULT blob_refuses_characters = static_cast<HRESULT>(0x80042802);

// Items that are not numbers of their own size.
inline constexpr uint32_t decimal_item_size = 14, date_time_item_size = 11, null_string_length = UINT32_MAX;

struct ShBlob {   // a counted byte string, in one block
    uint32_t length;
    uint8_t bytes[];
};

class DataIter;

class DataBlob : public platform::CountedObject<DataBlob, IUnknown> {
public:
    DataBlob();   // without a reference; check `isUsable`
    ~DataBlob();
    DataBlob& operator=(DataBlob&&) = delete;

    void withoutReferences() { destroy(); }
    virtual void destroy();
    virtual uint32_t GetSize();               // the most that was ever in use, header included
    virtual DataIter* GetBlobIterator();      // reads from the header on
    virtual int32_t SetSize(uint32_t size);   // starts over with room for so much
    virtual void Reset();                     // writes after the header next; the size stays
    virtual void DoingBlockWrite();           // takes in a received message, header and all
    virtual int32_t IsDoingBlockWrite();
    virtual uint8_t* GetBlockPointer(uint32_t size);   // room for so much at the position; null when there is none
    virtual HRESULT Advance(uint32_t size);
    virtual DataIter* GetDataIterator();      // reads the items
    virtual int32_t GetHeaderFlag();          // the sender refuses characters
    virtual int32_t Reserve(uint32_t size);   // 0 when the buffer cannot grow: then nothing has changed

    bool isUsable() const { return buffer_ != nullptr; }
    uint8_t* append(uint32_t size);   // reserves and advances: where to write, or null

private:
    friend class DataIter;

    uint8_t* buffer_;   // owned
    uint32_t size_ = 0;
    uint32_t capacity_;
    uint32_t position_ = 0;
    int32_t blockWrite_ = 0;
    uint8_t headerFlagB_ = 0;   // as the buffer had them when a reader of items was made
    uint8_t headerFlagA_ = 0;
};

class DataIter : public platform::CountedObject<DataIter, IUnknown> {
public:
    DataIter(DataBlob* blob, uint32_t position);   // without a reference

    void withoutReferences() { destroy(); }
    virtual void destroy();
    virtual uint32_t GetSize();
    virtual HRESULT Reset();   // to the first item
    virtual const uint8_t* GetBlockPointer();
    virtual HRESULT Advance(uint32_t size);
    virtual HRESULT MoveTo(uint32_t position);   // must be before the end
    virtual uint32_t GetCurrentPosition();
    virtual HRESULT GetChar(char* out);
    virtual HRESULT GetString(STG_CONTEXT* context, STG_POOL* pool, char** out);   // the caller's; may be null
    virtual HRESULT GetByte(uint8_t* out);
    virtual HRESULT GetBool(int32_t* out);
    virtual HRESULT GetShort(int16_t* out);
    virtual HRESULT GetUShort(uint16_t* out);
    virtual HRESULT GetLong(int32_t* out);
    virtual HRESULT GetULong(uint32_t* out);
    virtual HRESULT GetFloat(float* out);
    virtual HRESULT GetDouble(double* out);
    virtual HRESULT GetDecimal(SH_DEC* out);
    virtual HRESULT GetShBlob(STG_CONTEXT* context, STG_POOL* pool, ShBlob** out);
    virtual HRESULT GetDateTime(SH_TIME* out);

private:
    uint32_t left() const;
    const uint8_t* take(uint32_t size);   // moves on; null when fewer are left
    template <class Number>
    HRESULT read(Number* out);

    DataBlob* blob_;
    const uint8_t* current_;
    uint32_t size_;
    uint32_t position_;
    int32_t refusesCharacters_;
};

KZ_API DataBlob* shmi_CreateDataBlob();   // with one reference; null when there is no memory
KZ_API uint32_t shmi_DataBlob_AddRef(DataBlob* blob);
KZ_API uint32_t shmi_DataBlob_Release(DataBlob* blob);
KZ_API uint32_t shmi_DataBlob_GetSize(DataBlob* blob);
KZ_API DataIter* shmi_DataBlob_GetBlobIterator(DataBlob* blob);
KZ_API int32_t shmi_DataBlob_SetSize(DataBlob* blob, uint32_t size);
KZ_API void shmi_DataBlob_Reset(DataBlob* blob);
KZ_API void shmi_DataBlob_DoingBlockWrite(DataBlob* blob);
KZ_API uint8_t* shmi_DataBlob_GetBlockPointer(DataBlob* blob, uint32_t size);
KZ_API HRESULT shmi_DataBlob_Advance(DataBlob* blob, uint32_t size);
KZ_API DataIter* shmi_DataBlob_GetDataIterator(DataBlob* blob);
KZ_API int32_t shmi_DataBlob_Reserve(DataBlob* blob, uint32_t size);

// An item is written whole or, when the buffer cannot grow, not at all.
KZ_API void shmi_DataBlob_addByte(DataBlob* blob, uint8_t value);
KZ_API void shmi_DataBlob_addBool(DataBlob* blob, int32_t value);
KZ_API void shmi_DataBlob_addUShort(DataBlob* blob, uint16_t value);
KZ_API void shmi_DataBlob_addShort(DataBlob* blob, int16_t value);
KZ_API void shmi_DataBlob_addULong(DataBlob* blob, uint32_t value);
KZ_API void shmi_DataBlob_addLong(DataBlob* blob, int32_t value);
KZ_API void shmi_DataBlob_addFloat(DataBlob* blob, uint32_t bits);
KZ_API void shmi_DataBlob_addDouble(DataBlob* blob, double value);
KZ_API void shmi_DataBlob_addChar(DataBlob* blob, char value);
KZ_API void shmi_DataBlob_addString(DataBlob* blob, const char* text);   // null too
KZ_API void shmi_DataBlob_addDecimal(DataBlob* blob, const SH_DEC* value);
KZ_API void shmi_DataBlob_addShBlob(DataBlob* blob, const ShBlob* value);
KZ_API void shmi_DataBlob_addDateTime(DataBlob* blob, const SH_TIME* value);

KZ_API uint32_t shmi_DataIter_AddRef(DataIter* reader);
KZ_API uint32_t shmi_DataIter_Release(DataIter* reader);
KZ_API uint32_t shmi_DataIter_GetSize(DataIter* reader);
KZ_API HRESULT shmi_DataIter_Reset(DataIter* reader);
KZ_API const uint8_t* shmi_DataIter_GetBlockPointer(DataIter* reader);
KZ_API HRESULT shmi_DataIter_Advance(DataIter* reader, uint32_t size);
KZ_API HRESULT shmi_DataIter_MoveTo(DataIter* reader, uint32_t position);
KZ_API uint32_t shmi_DataIter_GetCurrentPosition(DataIter* reader);
KZ_API HRESULT shmi_DataIter_GetChar(DataIter* reader, char* out);
KZ_API HRESULT shmi_DataIter_GetString(DataIter* reader, STG_CONTEXT* context, STG_POOL* pool, char** out);
KZ_API HRESULT shmi_DataIter_GetByte(DataIter* reader, uint8_t* out);
KZ_API HRESULT shmi_DataIter_GetBool(DataIter* reader, int32_t* out);
KZ_API HRESULT shmi_DataIter_GetShort(DataIter* reader, int16_t* out);
KZ_API HRESULT shmi_DataIter_GetUShort(DataIter* reader, uint16_t* out);
KZ_API HRESULT shmi_DataIter_GetLong(DataIter* reader, int32_t* out);
KZ_API HRESULT shmi_DataIter_GetULong(DataIter* reader, uint32_t* out);
KZ_API HRESULT shmi_DataIter_GetFloat(DataIter* reader, float* out);
KZ_API HRESULT shmi_DataIter_GetDouble(DataIter* reader, double* out);
KZ_API HRESULT shmi_DataIter_GetDecimal(DataIter* reader, SH_DEC* out);
KZ_API HRESULT shmi_DataIter_GetShBlob(DataIter* reader, STG_CONTEXT* context, STG_POOL* pool, ShBlob** out);
KZ_API HRESULT shmi_DataIter_GetDateTime(DataIter* reader, SH_TIME* out);
