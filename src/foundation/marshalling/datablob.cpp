// The buffer side: room, position and size, and the writers of items.

#include "foundation/marshalling/datablob.h"

#include <algorithm>
#include <cstring>
#include <new>

#include "foundation/marshalling/network_order.h"
#include "foundation/memory/skzheap.h"

using namespace marshalling;

namespace {

// Builds a message in one growing heap buffer. Every writer goes through `append`, which has
// `Reserve` make room and then moves the position on; the bytes are filled in afterwards through
// the pointer it returned. `size_` is a high-water mark that rises as soon as room is reserved,
// while `position_` alone decides where the next item goes. Readers copy the size and an address
// when they are made, so writing has to be finished first. The exported functions at the end wrap
// the methods and add one writer for each kind of item.
constexpr uint32_t first_capacity = 4096, growth = 8192;
constexpr uint32_t header_size = 10, flag_a_offset = 8, flag_b_offset = 9;
// The second byte holds the header's own length, 10. Both flag bytes start as 0, so a blob begun
// here does not refuse characters.
constexpr uint8_t header[header_size] = {0, header_size, 'M', 'I', 'B', 'L', 'O', 'B', 0, 0};

// The reader starts with a count of 0; the reference added here is the caller's. The blob gets
// none.
DataIter* newReader(DataBlob* blob, uint32_t position) {
    auto* reader = new (std::nothrow) DataIter(blob, position);
    if (reader) reader->AddRef();
    return reader;
}

template <class Number>
void add(DataBlob* blob, Number value) {
    if (uint8_t* out = blob->append(sizeof value)) putNumber(out, value);
}

// The length and so many bytes. Their sum may need more than 32 bits; then there is no room for them.
void addCounted(DataBlob* blob, const void* bytes, uint32_t length) {
    // Without this test a length of 0xFFFFFFFE plus 4 would be narrowed to 2 in the call of
    // `append`, and the copy would run far past the room reserved.
    if (length > UINT32_MAX - sizeof length) return;
    if (uint8_t* out = blob->append(sizeof length + length)) std::memcpy(putNumber(out, length), bytes, length);
}

}   // namespace

// `capacity_` depends on `buffer_`, which is declared before it and so is set first. If the
// allocation fails, capacity 0 makes `append` fail too, and the size stays 0.
DataBlob::DataBlob()
    : CountedObject(0),
      buffer_(static_cast<uint8_t*>(KzHeap_malloc(first_capacity))),
      capacity_(buffer_ ? first_capacity : 0) {
    if (uint8_t* out = DataBlob::append(header_size)) std::memcpy(out, header, header_size);
}

DataBlob::~DataBlob() {
    KzHeap_free(buffer_);
}

void DataBlob::destroy() {   // derived classes have their own
    this->~DataBlob();
    ::operator delete(this);
}

uint32_t DataBlob::GetSize() {
    return size_;
}

DataIter* DataBlob::GetBlobIterator() {
    return newReader(this, 0);
}

// The room is counted from behind the header: `SetSize(100)` makes the size at least 110. An
// earlier, larger size is kept.
int32_t DataBlob::SetSize(uint32_t size) {
    Reset();
    return Reserve(size);
}

void DataBlob::Reset() {
    position_ = header_size;
}

// Position 0 lets the received header overwrite the one from the constructor.
void DataBlob::DoingBlockWrite() {
    blockWrite_ = 1;
    position_ = 0;
}

int32_t DataBlob::IsDoingBlockWrite() {
    return blockWrite_;
}

// Does not move the position: the caller fills the room and then calls `Advance` with the size
// written. The pointer holds only until the buffer grows.
uint8_t* DataBlob::GetBlockPointer(uint32_t size) {
    if (size != 0 && !Reserve(size)) return nullptr;
    return buffer_ + position_;
}

HRESULT DataBlob::Advance(uint32_t size) {
    return append(size) ? S_OK : E_OUTOFMEMORY;
}

DataIter* DataBlob::GetDataIterator() {
    if (!isUsable()) return nullptr;
    // The flags must be copied before the reader is made, because its constructor takes the
    // refusal of characters from `headerFlagB_`, not from the buffer.
    headerFlagA_ = buffer_[flag_a_offset];
    headerFlagB_ = buffer_[flag_b_offset];
    return newReader(this, header_size);
}

int32_t DataBlob::GetHeaderFlag() {
    return headerFlagB_ & 1;
}

int32_t DataBlob::Reserve(uint32_t size) {
    // Added in 64 bits, so that a position near the limit plus a large size cannot wrap round and
    // seem to fit.
    uint64_t end = uint64_t{position_} + size;
    if (end > capacity_) {
        // Rounds the shortage up to whole steps of 8192: with capacity 4096 and end 5000, 904
        // bytes are missing, one step is added and the capacity becomes 12288.
        uint64_t grown = capacity_ + (end - capacity_ + growth - 1) / growth * growth;
        if (!isUsable() || grown > UINT32_MAX) return 0;
        void* buffer = KzHeap_realloc(buffer_, static_cast<uint32_t>(grown));
        if (!buffer) return 0;
        buffer_ = static_cast<uint8_t*>(buffer);
        // `size_` also covers room that was reserved but never written; in the added part such
        // bytes read as zero.
        std::memset(buffer_ + capacity_, 0, grown - capacity_);
        capacity_ = static_cast<uint32_t>(grown);
    }
    size_ = std::max(size_, static_cast<uint32_t>(end));
    return 1;
}

uint8_t* DataBlob::append(uint32_t size) {
    if (!Reserve(size)) return nullptr;
    position_ += size;
    // `buffer_` is read only after `Reserve`, which may have moved it.
    return buffer_ + position_ - size;
}

DataBlob* shmi_CreateDataBlob() {
    auto* blob = new (std::nothrow) DataBlob;
    if (!blob) return nullptr;
    blob->AddRef();
    if (blob->isUsable()) return blob;
    // Gives back the only reference, so a blob without a buffer is not handed out.
    blob->Release();
    return nullptr;
}

uint32_t shmi_DataBlob_AddRef(DataBlob* blob) {
    return blob->AddRef();
}
uint32_t shmi_DataBlob_Release(DataBlob* blob) {
    return blob->Release();
}
// From here to `Reserve` the calls go to virtual methods, so the overrides of derived classes take
// effect.
uint32_t shmi_DataBlob_GetSize(DataBlob* blob) {
    return blob->GetSize();
}
DataIter* shmi_DataBlob_GetBlobIterator(DataBlob* blob) {
    return blob->GetBlobIterator();
}
int32_t shmi_DataBlob_SetSize(DataBlob* blob, uint32_t size) {
    return blob->SetSize(size);
}
void shmi_DataBlob_Reset(DataBlob* blob) {
    blob->Reset();
}
void shmi_DataBlob_DoingBlockWrite(DataBlob* blob) {
    blob->DoingBlockWrite();
}
uint8_t* shmi_DataBlob_GetBlockPointer(DataBlob* blob, uint32_t size) {
    return blob->GetBlockPointer(size);
}
HRESULT shmi_DataBlob_Advance(DataBlob* blob, uint32_t size) {
    return blob->Advance(size);
}
DataIter* shmi_DataBlob_GetDataIterator(DataBlob* blob) {
    return blob->GetDataIterator();
}
int32_t shmi_DataBlob_Reserve(DataBlob* blob, uint32_t size) {
    return blob->Reserve(size);
}

void shmi_DataBlob_addByte(DataBlob* blob, uint8_t value) {
    add(blob, value);
}
// Any value but 0 is stored as 1, the one byte that `GetBool` takes for true.
void shmi_DataBlob_addBool(DataBlob* blob, int32_t value) {
    add<uint8_t>(blob, value != 0);
}
void shmi_DataBlob_addUShort(DataBlob* blob, uint16_t value) {
    add(blob, value);
}
void shmi_DataBlob_addShort(DataBlob* blob, int16_t value) {
    add(blob, value);
}
void shmi_DataBlob_addULong(DataBlob* blob, uint32_t value) {
    add(blob, value);
}
void shmi_DataBlob_addLong(DataBlob* blob, int32_t value) {
    add(blob, value);
}
// Takes the float as its bit pattern: 1.0 arrives as 0x3F800000 and is stored as 3F 80 00 00,
// which `GetFloat` reads back.
void shmi_DataBlob_addFloat(DataBlob* blob, uint32_t bits) {
    add(blob, bits);
}
void shmi_DataBlob_addDouble(DataBlob* blob, double value) {
    add(blob, value);
}
void shmi_DataBlob_addChar(DataBlob* blob, char value) {
    add(blob, value);
}

// The NUL is counted and stored: "ab" becomes length 3 and three bytes, seven in all. An empty
// text has length 1, which keeps it apart from null, stored as the marker length alone.
void shmi_DataBlob_addString(DataBlob* blob, const char* text) {
    if (text)
        addCounted(blob, text, std::strlen(text) + 1);
    else
        add(blob, null_string_length);
}

// The field `unused` is not stored; `GetDecimal` sets it to 0.
void shmi_DataBlob_addDecimal(DataBlob* blob, const SH_DEC* value) {
    uint8_t* out = blob->append(decimal_item_size);
    if (!out) return;
    out = putNumber(putNumber(out, value->flags), value->scale);
    for (uint16_t word : value->words) out = putNumber(out, word);
}

void shmi_DataBlob_addShBlob(DataBlob* blob, const ShBlob* value) {
    addCounted(blob, value->bytes, value->length);
}

// Four bytes of microseconds, two of the year and five single bytes make the 11 reserved.
// `GetDateTime` relies on the same order.
void shmi_DataBlob_addDateTime(DataBlob* blob, const SH_TIME* value) {
    uint8_t* out = blob->append(date_time_item_size);
    if (!out) return;
    out = putNumber(putNumber(out, value->microseconds), value->year);
    for (uint8_t part : {value->month, value->day, value->hour, value->minute, value->second}) *out++ = part;
}
