// What the functions of this layer answer.
//
// Within the layer a result is 0 or a negative code. Each has a text in the library's table: 6000 less the code above -6000, 5000 less
// the code from there on. An exported function packs the code into the high half of its status, and into the low one the number that a
// script sees.

#pragma once

#include <cstdint>

namespace ole {

enum Code : int32_t {
    done = 0,

    // connecting
    not_begun = -4004,
    is_of_control = -4102,
    unknown_class = -4116,
    not_created = -4117,
    not_dispatchable = -4118,
    open_unknown_class = -4119,
    open_not_created = -4120,
    open_not_dispatchable = -4121,
    not_running = -4122,
    no_such_file = -4123,
    file_not_opened = -4124,
    not_of_files = -4125,
    file_refused = -6122,
    no_server_name = -4169,
    remote_not_dispatchable = -4170,
    server_unavailable = -4180,
    source_not_connected = -4181,
    source_no_object = -4182,
    source_no_automation = -4183,
    no_transaction = -4184,
    not_in_transaction = -4185,

    // controls
    no_control = -4008,        // null
    no_object = -4105,         // the control is empty
    not_implemented = -4109,   // the object doesn't do this
    still_in_place = -4149,    // the object refuses to leave

    // calling
    no_dispatcher = -4072,
    null_request = -4074,
    no_list = -4075,
    not_connected = -4076,
    method_without_name = -4077,
    method_unknown = -4078,
    method_failed = -4079,
    argument_not_converted = -4080,
    put_without_name = -4081,
    put_unknown = -4082,
    put_failed = -4083,
    get_without_name = -4085,
    get_unknown = -4086,
    get_failed = -4087,
    no_argument_array = -4097,
    argument_missing = -4098,
    put_bad_count = -4129,
    put_bad_type = -4130,
    get_bad_count = -4131,
    method_bad_count = -4132,
    method_bad_type = -4133,
    no_native_pointer = -6195,
    nothing_to_list = -6101,

    no_type_library = -4150,
    type_library_not_loaded = -4151,

    // values
    unsupported_value = -6113,
    not_converted_back = -6247,
    array_not_made = -6232,
    safe_array_not_made = -6236,
    no_array = -6240,
    item_not_read = -6229,
    item_not_written = -6225,
    out_of_memory = -4147,
};

inline constexpr int32_t ordinary_failure = -9, not_for_controls = -1, not_begun_failure = -99;

constexpr int32_t status(int32_t code, int32_t number = ordinary_failure) {
    return code ? static_cast<int32_t>(static_cast<uint32_t>(code) << 16 | (number & 0xFFFF)) : 0;
}
constexpr int32_t codeOf(int32_t status) {
    return status >> 16;
}
constexpr int32_t numberOf(int32_t status) {
    return static_cast<int16_t>(status);
}
static_assert(codeOf(status(not_connected)) == not_connected && numberOf(status(not_connected)) == ordinary_failure);

// ---- the numbers of the functions that connect an object

enum class ConnectForm { newObject, open, newRemote, openRemote };

// What a script gets for a failure.
constexpr int32_t connectNumber(ConnectForm form, int32_t code) {
    switch (code) {
    case done: return 0;
    case is_of_control: return -1;
    case no_server_name: return -11;
    case remote_not_dispatchable: return -12;
    case server_unavailable: return -14;
    case no_transaction: return -15;
    case not_in_transaction: return -16;
    default: break;
    }
    if (form == ConnectForm::newObject || form == ConnectForm::newRemote) {
        switch (code) {
        case unknown_class: return -2;
        case not_created: return -3;
        case not_dispatchable: return -4;
        default: return ordinary_failure;
        }
    }
    switch (code) {
    case open_unknown_class: return -2;
    case open_not_created: return -3;
    case open_not_dispatchable: return -4;
    case not_running: return -5;
    case no_such_file: return -6;
    case file_not_opened: return -7;
    case not_of_files: return -8;
    default: return ordinary_failure;
    }
}

}   // namespace ole
