/*
 * Turns result codes into the number and text that a script gets, and keeps the last error under a
 * lock. The catalogue names the texts of a code; `setV` fills them and hands them to `put`, which
 * stores code, number, line and texts in one step. Readers get pointers into the current slot of a
 * ring of texts, not copies.
 */
#include "distrib/transport/errors.h"

#include <utility>

#include "platform/resources.h"
#include "platform/text.h"

namespace {

struct Row {
    HRESULT code;
    uint16_t outer;   // the text that a script gets; its number follows from it
    uint16_t inner;   // what that is filled with; 0: with what belongs to the code
};

constexpr uint16_t service_error = 20550, first_number = 20500, general = 26006;

constexpr Row catalogue[] = {
    {smi_internal, service_error, 26001},
    {smi_no_memory, service_error, 26002},
    {smi_bad_header, service_error, 26008},
    {smi_connected_already, service_error, 26003},
    {smi_listening_already, service_error, 26004},
    {smi_not_listening, service_error, 26005},
    {smi_general, service_error, general},
    {smi_bad_message, service_error, 26007},
    {smi_unknown_version, service_error, 26009},
    {smi_unknown_class, service_error, 26010},
    {smi_unknown_enumeration, service_error, 26011},
    {smi_field_count, service_error, 26012},
    {smi_no_object_made, service_error, 26013},
    {smi_field_refused, service_error, 26014},
    {smi_no_session, service_error, 26015},
    {smi_session_already, service_error, 26016},
    {smi_no_administrator, service_error, 26017},
    {smi_local_driver, service_error, 26018},
    {smi_unknown_driver, service_error, 26019},
    {smi_unknown_listener, service_error, 26019},
    {smi_refused, service_error, 26020},
    {smi_unknown_connection, service_error, 26021},
    {smi_wide_characters, service_error, 26022},
    {smi_no_session_made, service_error, 26023},
    {smi_property_missing, 20592, 26024},
    {E_NOTIMPL, service_error, 26025},
    {smi_communication, 20552, 0},
    {smi_not_found, 20553, 0},
    {smi_shutting_down, 20554, 0},
    {smi_ended_abnormally, 20555, 0},
    {smi_incomplete, 20556, 0},
    {smi_not_connected, 20557, 0},
    {smi_no_object, 20558, 0},
    {smi_busy, 20562, 0},
    {smi_forced_disconnect, 20575, 0},
    {smi_timed_out, 20580, 0},
    {smi_connection_lost, 20587, 0},
};

const Row* find(HRESULT code) {
    for (const Row& row : catalogue)
        if (row.code == code) return &row;
    return nullptr;
}

std::string fillV(uint16_t text, va_list arguments) {
    const char* format = platform::findString(text);
    if (!format) return "<no message found>";
    char filled[1024 + 1];
    const int32_t length = wvsprintfA(filled, format, arguments);
    return {filled, static_cast<size_t>(length)};
}

// `text` is an int because `va_start` must not be given a parameter whose type promotion changes,
// as it does `uint16_t`.
std::string fill(int text, ...) {
    va_list arguments;
    va_start(arguments, text);
    std::string filled = fillV(static_cast<uint16_t>(text), arguments);
    va_end(arguments);
    return filled;
}

// A code without a row is itself put into the general text, and that into the service error; the
// arguments stay unread. With an inner text, the arguments fill that one and the result fills the
// outer; without, they go straight into the outer.
std::string textOf(HRESULT code, const Row* row, va_list arguments) {
    if (!row) return fill(service_error, fill(general, code).c_str());
    if (!row->inner) return fillV(row->outer, arguments);
    return fill(row->outer, fillV(row->inner, arguments).c_str());
}

std::string copied(const char* text) {
    return text ? text : "";
}
char* orNull(const std::string& text) {
    return text.empty() ? nullptr : const_cast<char*>(text.c_str());
}

}   // namespace

// The number is the outer text's distance from 20500: `smi_busy` has text 20562, so its number is
// 62. Codes under `service_error`, and those without a row, share 50.
uint32_t errorNumberOf(HRESULT code) {
    const Row* row = find(code);
    return (row ? row->outer : service_error) - uint32_t{first_number};
}

void SMI_ERROR_INFO::put(HRESULT code, uint32_t number, uint16_t line, Texts* texts) {
    Locked locked(lock_);
    code_ = code;
    number_ = number;
    line_ = line;
    hasText_ = texts != nullptr;
    if (!texts) return;
    // Only an error with texts moves the ring on. A pointer lent out earlier stays good until its
    // slot comes round again, so whoever needs a text for longer must copy it.
    current_ = (current_ + 1) % std::size(texts_);
    std::swap(texts_[current_], *texts);   // the old one is freed after the lock
}

void SMI_ERROR_INFO::setV(HRESULT code, va_list arguments) {
    if (code >= 0) return put(code, 0, 0, nullptr);
    const uint32_t number = errorNumberOf(code);
    // The texts are made before `put` takes the lock. If that fails, code and number are still
    // recorded, and `text` gives null.
    const bool isTold = withinMemory(false, [&] {
        Texts texts{textOf(code, find(code), arguments), {}, {}, {}};
        put(code, number, 0, &texts);
        return true;
    });
    if (!isTold) put(code, number, 0, nullptr);
}

void SMI_ERROR_INFO::set(HRESULT code, ...) {
    va_list arguments;
    va_start(arguments, code);
    setV(code, arguments);
    va_end(arguments);
}

// An error in this form brings its own number, which is cut to 16 bits and not looked up. A line
// of -1 is stored as 65535, and `getInfo` turns it back into -1.
void SMI_ERROR_INFO::set(const RT_ERROR_STRUCT& error) {
    const auto number = static_cast<uint16_t>(error.number), line = static_cast<uint16_t>(error.line);
    const bool isTold = withinMemory(false, [&] {
        Texts texts{copied(error.text), copied(error.window), copied(error.object), copied(error.event)};
        put(E_FAIL, number, line, &texts);
        return true;
    });
    if (!isTold) put(E_FAIL, number, line, nullptr);
}

void SMI_ERROR_INFO::getInfo(RT_ERROR_STRUCT* out) const {
    Locked locked(lock_);
    *out = {};
    out->number = static_cast<int16_t>(number_);
    out->line = static_cast<int16_t>(line_);
    if (!hasText_) return;
    const Texts& texts = texts_[current_];
    out->text = const_cast<char*>(texts.text.c_str());
    // An empty window, object or event comes out as null, while an empty text stays an empty
    // string.
    out->window = orNull(texts.window);
    out->object = orNull(texts.object);
    out->event = orNull(texts.event);
}

HRESULT SMI_ERROR_INFO::code() const {
    Locked locked(lock_);
    return code_;
}

uint32_t SMI_ERROR_INFO::number() const {
    Locked locked(lock_);
    return number_;
}

const char* SMI_ERROR_INFO::text() const {
    Locked locked(lock_);
    return hasText_ ? texts_[current_].text.c_str() : nullptr;
}
