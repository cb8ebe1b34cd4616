// Messages as every transport carries them: the bytes of a `DataBlob`, a header, and the payload of the service that it is for.
//
//     offset  0  the blob's own header of ten bytes
//            10  the length of the next header, 18, and "SMIMSG"
//            18  flags, service, sequence number, when it was sent
//            28  the payload
//
// A request and its replies have the same sequence number. The header is written once, or read when a received message is first asked
// for something.

#pragma once

#include "foundation/marshalling/datablob.h"

inline constexpr uint32_t message_payload_offset = 28;

class SMIMSG final : public DataBlob {
public:
    void destroy() override;
    void Reset() override;   // writes the payload next

    // These give `smi_no_header` when there is none, or what is wrong with it.
    virtual HRESULT GetFlags(int32_t* isReply, int32_t* second, int32_t* more /* or null */);
    virtual HRESULT GetServiceId(uint8_t* out);
    virtual HRESULT GetSequenceNumber(uint32_t* out);
    virtual HRESULT GetTimeStamp(uint32_t* out);
    virtual HRESULT CreatePayloadReader(DataIter** out);   // counted; begins at the payload, also when it is reset
    virtual HRESULT InitRequest(uint8_t service, uint32_t sequenceNumber /* 0: a new one */);
    virtual HRESULT InitReply(uint8_t service, int32_t second, uint32_t sequenceNumber,
                              int32_t more);   // of the request

    // Of a request that nobody answers, so that nobody keeps its number for the reply.
    void expectNoReply() { isAnswered_ = false; }
    bool isAnswered() const { return isAnswered_; }

private:
    enum class Header : uint8_t { none, valid };

    HRESULT readHeader();
    HRESULT writeHeader(uint8_t flags, uint8_t service, uint32_t sequenceNumber);

    Header header_ = Header::none;
    bool isAnswered_ = true;
    uint8_t flags_ = 0;
    uint8_t service_ = 0;
    uint32_t sequenceNumber_ = 0;
    uint32_t timeStamp_ = 0;
};
