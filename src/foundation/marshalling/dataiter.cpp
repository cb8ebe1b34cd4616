// The reading side. What is read may come from anywhere: every length is checked against the bytes left before
// anything is read or allocated. A length that passed can be added to: blobs end some KB short of 4 GB.

#include <cstring>

#include "foundation/marshalling/datablob.h"
#include "foundation/marshalling/network_order.h"
#include "foundation/memory/skzheap.h"

using namespace marshalling;

namespace {

// Takes items out of a blob in the order in which they were written. The typed getters get their
// bytes from `take`, which checks and moves on in one step, and then decode them into the caller's
// variable; strings and byte strings are copied into memory of their own. Position and pointer
// always move together: `take` shifts both, and `MoveTo` works the pointer out anew from the
// blob's buffer. The position below is the length of the header that `DataBlob` writes, and the
// two must stay equal.
constexpr uint32_t first_item = 10;

// Where the memory comes from depends on the context, so the caller has to free a string
// accordingly: storage of the context if one was given, the heap otherwise.
void* allocate(STG_CONTEXT* context, STG_POOL* pool, uint32_t size) {
    return context ? kzstg_alc(context, size, pool) : KzHeap_malloc(size);
}

}   // namespace

// Takes no reference to the blob. The size is a copy, so items added later stay out of reach, and
// the refusal of characters is as `GetDataIterator` last noted it in the blob.
DataIter::DataIter(DataBlob* blob, uint32_t position)
    : CountedObject(0),
      blob_(blob),
      current_(blob->buffer_ + position),
      size_(blob->size_),
      position_(position),
      refusesCharacters_(blob->headerFlagB_ & 1) {}

// `blob_` is not released, since the reader never held a reference to it.
void DataIter::destroy() {   // derived classes have their own
    this->~DataIter();
    ::operator delete(this);
}

uint32_t DataIter::GetSize() {
    return size_;
}
// Fails with `blob_too_short` when the blob has a header but no items, as position 10 is then
// already the end.
HRESULT DataIter::Reset() {
    return MoveTo(first_item);
}
const uint8_t* DataIter::GetBlockPointer() {
    return current_;
}
uint32_t DataIter::GetCurrentPosition() {
    return position_;
}

uint32_t DataIter::left() const {
    // Without the comparison, position 10 in a blob of size 0 would wrap round to some 4 billion
    // bytes left.
    return position_ < size_ ? size_ - position_ : 0;
}   // it may begin after the end

// Cannot go exactly to the end, though `take` can: at position 15 of 20, `Advance(5)` fails, while
// reading five bytes succeeds and leaves the position at 20. Comparing with `left` first also
// keeps the sum from overflowing.
HRESULT DataIter::Advance(uint32_t size) {
    return size < left() ? MoveTo(position_ + size) : blob_too_short;
}

HRESULT DataIter::MoveTo(uint32_t position) {
    if (position >= size_) return blob_too_short;
    position_ = position;
    current_ = blob_->buffer_ + position;
    return S_OK;
}

// When too few bytes are left nothing moves, so the caller may still try a smaller item. Size 0
// succeeds even at the end.
const uint8_t* DataIter::take(uint32_t size) {
    if (size > left()) return nullptr;
    position_ += size;
    current_ += size;
    return current_ - size;
}

// The type of `out` decides how many bytes are taken. On failure `*out` keeps its old value.
template <class Number>
HRESULT DataIter::read(Number* out) {
    const uint8_t* bytes = take(sizeof *out);
    if (!bytes) return blob_too_short;
    getNumber(bytes, out);
    return S_OK;
}

HRESULT DataIter::GetByte(uint8_t* out) {
    return read(out);
}
HRESULT DataIter::GetShort(int16_t* out) {
    return read(out);
}
HRESULT DataIter::GetUShort(uint16_t* out) {
    return read(out);
}
HRESULT DataIter::GetLong(int32_t* out) {
    return read(out);
}
HRESULT DataIter::GetULong(uint32_t* out) {
    return read(out);
}
HRESULT DataIter::GetFloat(float* out) {
    return read(out);
}
HRESULT DataIter::GetDouble(double* out) {
    return read(out);
}
// A refusal takes no bytes, so the position stays before the character.
HRESULT DataIter::GetChar(char* out) {
    return refusesCharacters_ ? blob_refuses_characters : read(out);
}

HRESULT DataIter::GetBool(int32_t* out) {
    uint8_t byte;
    HRESULT result = read(&byte);
    // Only 1 counts as true; a byte of 2, say, gives 0.
    if (result == S_OK) *out = byte == 1;
    return result;
}

HRESULT DataIter::GetString(STG_CONTEXT* context, STG_POOL* pool, char** out) {
    if (refusesCharacters_) return blob_refuses_characters;
    uint32_t length;
    if (HRESULT result = read(&length)) return result;
    // Must come before `take`, which would find the marker, the largest 32-bit number, too long
    // for any blob.
    if (length == null_string_length) {
        *out = nullptr;
        return S_OK;
    }
    const uint8_t* bytes = take(length);
    // The length has been taken by now and is not put back: after this failure the position is
    // four bytes further on than before the call.
    if (!bytes) return blob_too_short;
    // One byte more: a text from elsewhere may lack its NUL.
    auto* text = static_cast<char*>(allocate(context, pool, length + 1));
    if (!text) return E_OUTOFMEMORY;
    std::memcpy(text, bytes, length);
    // For "ab" the length is 3 with its NUL; four bytes are allocated and the text ends in two
    // NULs. A length of 0 gives an empty text, not null.
    text[length] = 0;
    *out = text;
    return S_OK;
}

// Unlike `GetString` it needs a context and never falls back to the heap. It knows no null marker
// and ignores the refusal of characters.
HRESULT DataIter::GetShBlob(STG_CONTEXT* context, STG_POOL* pool, ShBlob** out) {
    if (!context) return E_POINTER;
    uint32_t length;
    if (HRESULT result = read(&length)) return result;
    const uint8_t* bytes = take(length);
    if (!bytes) return blob_too_short;
    auto* blob = static_cast<ShBlob*>(kzstg_alc(context, sizeof(ShBlob) + length + 1, pool));
    if (!blob) return E_OUTOFMEMORY;
    blob->length = length;
    std::memcpy(blob->bytes, bytes, length);
    // This extra byte is not counted in `length`: for two bytes of content, 4 + 2 + 1 = 7 are
    // allocated and `length` is 2.
    blob->bytes[length] = 0;
    *out = blob;
    return S_OK;
}

HRESULT DataIter::GetDecimal(SH_DEC* out) {
    // Taken in one piece, so a decimal that is cut short leaves `*out` untouched.
    const uint8_t* bytes = take(decimal_item_size);
    if (!bytes) return blob_too_short;
    bytes = getNumber(getNumber(bytes, &out->flags), &out->scale);
    for (uint16_t& word : out->words) bytes = getNumber(bytes, &word);
    // Not part of the stored item; without this the field would keep whatever the caller's
    // variable held.
    out->unused = 0;
    return S_OK;
}

HRESULT DataIter::GetDateTime(SH_TIME* out) {
    const uint8_t* bytes = take(date_time_item_size);
    if (!bytes) return blob_too_short;
    bytes = getNumber(getNumber(bytes, &out->microseconds), &out->year);
    // The list must name the parts in the order in which `shmi_DataBlob_addDateTime` writes them,
    // as nothing in the bytes tells them apart.
    for (uint8_t* part : {&out->month, &out->day, &out->hour, &out->minute, &out->second}) *part = *bytes++;
    return S_OK;
}

uint32_t shmi_DataIter_AddRef(DataIter* reader) {
    return reader->AddRef();
}
uint32_t shmi_DataIter_Release(DataIter* reader) {
    return reader->Release();
}
// From here on the calls go to virtual methods, so a derived reader's overrides are used.
uint32_t shmi_DataIter_GetSize(DataIter* reader) {
    return reader->GetSize();
}
HRESULT shmi_DataIter_Reset(DataIter* reader) {
    return reader->Reset();
}
const uint8_t* shmi_DataIter_GetBlockPointer(DataIter* reader) {
    return reader->GetBlockPointer();
}
HRESULT shmi_DataIter_Advance(DataIter* reader, uint32_t size) {
    return reader->Advance(size);
}
HRESULT shmi_DataIter_MoveTo(DataIter* reader, uint32_t position) {
    return reader->MoveTo(position);
}
uint32_t shmi_DataIter_GetCurrentPosition(DataIter* reader) {
    return reader->GetCurrentPosition();
}
HRESULT shmi_DataIter_GetChar(DataIter* reader, char* out) {
    return reader->GetChar(out);
}
// With a null `context` the text comes from the heap.
HRESULT shmi_DataIter_GetString(DataIter* reader, STG_CONTEXT* context, STG_POOL* pool, char** out) {
    return reader->GetString(context, pool, out);
}
HRESULT shmi_DataIter_GetByte(DataIter* reader, uint8_t* out) {
    return reader->GetByte(out);
}
HRESULT shmi_DataIter_GetBool(DataIter* reader, int32_t* out) {
    return reader->GetBool(out);
}
HRESULT shmi_DataIter_GetShort(DataIter* reader, int16_t* out) {
    return reader->GetShort(out);
}
HRESULT shmi_DataIter_GetUShort(DataIter* reader, uint16_t* out) {
    return reader->GetUShort(out);
}
HRESULT shmi_DataIter_GetLong(DataIter* reader, int32_t* out) {
    return reader->GetLong(out);
}
HRESULT shmi_DataIter_GetULong(DataIter* reader, uint32_t* out) {
    return reader->GetULong(out);
}
HRESULT shmi_DataIter_GetFloat(DataIter* reader, float* out) {
    return reader->GetFloat(out);
}
HRESULT shmi_DataIter_GetDouble(DataIter* reader, double* out) {
    return reader->GetDouble(out);
}
HRESULT shmi_DataIter_GetDecimal(DataIter* reader, SH_DEC* out) {
    return reader->GetDecimal(out);
}
// A null `context` gives `E_POINTER` before anything is read, so the position does not change.
HRESULT shmi_DataIter_GetShBlob(DataIter* reader, STG_CONTEXT* context, STG_POOL* pool, ShBlob** out) {
    return reader->GetShBlob(context, pool, out);
}
HRESULT shmi_DataIter_GetDateTime(DataIter* reader, SH_TIME* out) {
    return reader->GetDateTime(out);
}
