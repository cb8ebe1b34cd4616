#include "distrib/transport/message.h"

#include <cstring>
#include <iterator>
#include <new>

#include "distrib/transport/errors.h"
#include "foundation/marshalling/network_order.h"
#include "foundation/process/sequence.h"
#include "platform/clock.h"

using namespace marshalling;

namespace {

constexpr uint16_t header_length = 18;
constexpr char signature[] = {'S', 'M', 'I', 'M', 'S', 'G'};
constexpr uint8_t reply_flag = 1, second_flag = 2, more_flag = 4;

class PayloadReader final : public DataIter {
public:
    explicit PayloadReader(SMIMSG* message) : DataIter(message, message_payload_offset) {}

    void destroy() override { delete this; }
    HRESULT Reset() override {
        return GetCurrentPosition() == message_payload_offset ? S_OK : MoveTo(message_payload_offset);
    }
};

}   // namespace

void SMIMSG::destroy() {
    delete this;
}

void SMIMSG::Reset() {
    DataBlob::Reset();
    append(header_length);
}

HRESULT SMIMSG::readHeader() {
    if (header_ == Header::valid) return S_OK;
    if (!IsDoingBlockWrite()) return smi_no_header;
    DataIter* reader = GetDataIterator();
    if (!reader) return E_OUTOFMEMORY;
    const auto read = [&]() -> HRESULT {
        uint16_t length;
        if (const HRESULT result = reader->GetUShort(&length)) return result;
        if (length != header_length) return smi_header_length;
        for (const char letter : signature) {
            uint8_t byte;
            if (const HRESULT result = reader->GetByte(&byte)) return result;
            if (byte != static_cast<uint8_t>(letter)) return smi_header_signature;
        }
        if (const HRESULT result = reader->GetByte(&flags_)) return result;
        if (const HRESULT result = reader->GetByte(&service_)) return result;
        if (const HRESULT result = reader->GetULong(&sequenceNumber_)) return result;
        return reader->GetULong(&timeStamp_);
    };
    const HRESULT result = read();
    reader->Release();
    if (result == S_OK) header_ = Header::valid;
    return result;
}

HRESULT SMIMSG::GetFlags(int32_t* isReply, int32_t* second, int32_t* more) {
    const HRESULT result = readHeader();
    const uint8_t flags = result == S_OK ? flags_ : 0;
    *isReply = (flags & reply_flag) != 0;
    *second = (flags & second_flag) != 0;
    if (more) *more = (flags & more_flag) != 0;
    return result;
}

HRESULT SMIMSG::GetServiceId(uint8_t* out) {
    const HRESULT result = readHeader();
    *out = result == S_OK ? service_ : 0;
    return result;
}

HRESULT SMIMSG::GetSequenceNumber(uint32_t* out) {
    const HRESULT result = readHeader();
    *out = result == S_OK ? sequenceNumber_ : 0;
    return result;
}

HRESULT SMIMSG::GetTimeStamp(uint32_t* out) {
    const HRESULT result = readHeader();
    *out = result == S_OK ? timeStamp_ : 0;
    return result;
}

HRESULT SMIMSG::CreatePayloadReader(DataIter** out) {
    *out = nullptr;
    if (const HRESULT result = readHeader()) return result;
    *out = new (std::nothrow) PayloadReader(this);
    if (!*out) return E_OUTOFMEMORY;
    (*out)->AddRef();
    return S_OK;
}

HRESULT SMIMSG::writeHeader(uint8_t flags, uint8_t service, uint32_t sequenceNumber) {
    DataBlob::Reset();
    uint8_t* out = append(header_length);
    if (!out) return E_OUTOFMEMORY;
    flags_ = flags;
    service_ = service;
    sequenceNumber_ = sequenceNumber ? sequenceNumber : sh_get_next_sequence_number();
    timeStamp_ = GetTickCount();   // the service manager's time
    header_ = Header::valid;
    out = std::copy(std::begin(signature), std::end(signature), putNumber(out, header_length));
    *out++ = flags_;
    *out++ = service_;
    putNumber(putNumber(out, sequenceNumber_), timeStamp_);
    return S_OK;
}

HRESULT SMIMSG::InitRequest(uint8_t service, uint32_t sequenceNumber) {
    return writeHeader(0, service, sequenceNumber);
}

HRESULT SMIMSG::InitReply(uint8_t service, int32_t second, uint32_t sequenceNumber, int32_t more) {
    const int flags = reply_flag | (second ? second_flag : 0) | (more ? more_flag : 0);
    return writeHeader(static_cast<uint8_t>(flags), service, sequenceNumber);
}
