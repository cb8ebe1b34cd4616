// What goes wrong with distributed objects: codes within, numbers and texts for scripts.

#pragma once

#include <cstdarg>
#include <string>

#include "objmgr/values/cell.h"
#include "platform/com.h"
#include "platform/lock.h"

enum SMI_CODE : HRESULT {
    smi_internal = static_cast<HRESULT>(0x80042001),
    smi_incomplete = static_cast<HRESULT>(0x80042002),   // a message
    smi_no_memory = static_cast<HRESULT>(0x80042003),
    smi_busy = static_cast<HRESULT>(0x80042004),
    smi_not_found = static_cast<HRESULT>(0x80042005),   // the server
    smi_shutting_down = static_cast<HRESULT>(0x80042006),
    smi_not_connected = static_cast<HRESULT>(0x80042007),
    smi_ended_abnormally = static_cast<HRESULT>(0x80042008),   // a request
    smi_bad_header = static_cast<HRESULT>(0x80042009),
    smi_connected_already = static_cast<HRESULT>(0x8004200A),
    smi_listening_already = static_cast<HRESULT>(0x8004200B),
    smi_not_listening = static_cast<HRESULT>(0x8004200C),
    smi_communication = static_cast<HRESULT>(0x8004200D),
    smi_general = static_cast<HRESULT>(0x8004200E),
    smi_bad_message = static_cast<HRESULT>(0x8004200F),
    smi_unknown_version = static_cast<HRESULT>(0x80042010),
    smi_no_administrator = static_cast<HRESULT>(0x80042011),
    smi_local_driver = static_cast<HRESULT>(0x80042012),   // can't do it
    smi_refused = static_cast<HRESULT>(0x80042013),
    smi_unknown_connection = static_cast<HRESULT>(0x80042014),
    smi_wide_characters = static_cast<HRESULT>(0x80042015),
    smi_no_session_made = static_cast<HRESULT>(0x80042016),
    smi_property_missing = static_cast<HRESULT>(0x80042017),
    smi_unknown_class = static_cast<HRESULT>(0x80042064),
    smi_unknown_enumeration = static_cast<HRESULT>(0x80042065),
    smi_field_count = static_cast<HRESULT>(0x80042066),
    smi_no_object_made = static_cast<HRESULT>(0x80042067),
    smi_field_refused = static_cast<HRESULT>(0x80042068),
    smi_no_session = static_cast<HRESULT>(0x80042069),
    smi_session_already = static_cast<HRESULT>(0x8004206A),
    smi_no_object = static_cast<HRESULT>(0x8004206B),
    smi_forced_disconnect = static_cast<HRESULT>(0x8004206C),
    smi_timed_out = static_cast<HRESULT>(0x8004206D),
    smi_connection_lost = static_cast<HRESULT>(0x8004206E),
    smi_header_length = static_cast<HRESULT>(0x8004212D),   // these three without a text of their own
    smi_header_signature = static_cast<HRESULT>(0x8004212E),
    smi_no_header = static_cast<HRESULT>(0x8004212F),
    smi_unknown_driver = static_cast<HRESULT>(0x80042131),
    smi_unknown_listener = static_cast<HRESULT>(0x80042132),
    smi_error_of_server = static_cast<HRESULT>(0x80042135),   // stands in the error record
    smi_wait_ended = static_cast<HRESULT>(0x80042136),

    smi_driver_replaced = 0x00042130,   // successes
    smi_no_waiter = 0x00042133,
    smi_error_ignored = 0x00042134,   // by the script's event Error
};

uint32_t errorNumberOf(HRESULT code);   // as scripts see it: 50 to 92

// The last error of a connection or listener. Transport threads write it while the session reads: it has a lock of its own, and
// texts that were handed out last until some more errors have come.
class SMI_ERROR_INFO {
public:
    void set(HRESULT code, ...);   // and what the code's text is filled with; a success clears the record
    void setV(HRESULT code, va_list arguments);
    void set(const RT_ERROR_STRUCT& error);     // copied; the code becomes E_FAIL
    void getInfo(RT_ERROR_STRUCT* out) const;   // its texts stay here

    HRESULT code() const;
    uint32_t number() const;    // as scripts see it: 50 to 92
    const char* text() const;   // null for none

private:
    struct Texts {
        std::string text, window, object, event;
    };

    void put(HRESULT code, uint32_t number, uint16_t line, Texts* texts);   // null for none

    mutable CRITICAL_SECTION lock_;
    HRESULT code_ = S_OK;
    uint32_t number_ = 0;
    uint16_t line_ = 0;
    bool hasText_ = false;
    Texts texts_[4];   // the current one and those before it
    uint32_t current_ = 0;
};
