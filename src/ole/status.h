// What the functions of this layer answer.
//
// Within the layer a result is 0 or a negative code. Each has a text in the library's table: 6000 less the code above -6000, 5000 less
// the code from there on. An exported function packs the code into the high half of its status, and into the low one the number that a
// script sees.

#pragma once

#include <cstdint>
#include <span>

namespace ole {

enum Code : int32_t {
    done = 0,

    // connecting
    not_begun = -4004,
    unknown_loader = -4011,   // of the class browser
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
    no_control = -4008,   // null
    no_object = -4105,    // the control is empty
    no_memory_for_control = -6013,
    not_implemented = -4109,   // the object doesn't do this
    still_in_place = -4149,    // the object refuses to leave
    bad_activation = -6055,
    binding_refused = -4124,   // of a link whose source has become another kind
    no_such_part = -4107,
    no_verbs = -4108,
    verb_failed = -4110,
    verb_not_done = -4106,
    no_pages = -6176,
    pages_not_told = -6177,
    class_id_not_told = -6142,
    no_automation = -6204,
    no_interface = -6248,

    // what the site doesn't tell
    no_control_window = -4019,
    no_frame_window = -4020,
    no_rectangle = -4021,
    no_scrolled_rectangle = -4022,
    no_clipping_rectangle = -4024,
    no_document_window = -4104,

    // making, loading and saving objects
    no_such_source = -4094,
    no_such_item = -4095,
    no_such_class = -4101,
    object_not_made = -6077,
    not_a_link = -6115,
    data_refused = -6116,
    dialog_failed = -6004,
    control_not_made = -6197,
    no_storage_of_control = -6198,
    control_not_run = -6200,
    no_object_interface = -6205,
    not_a_storage_file = -4057,
    not_converted = -4058,
    file_missing = -4126,
    storage_closed = -4071,
    member_not_opened = -6031,
    file_not_read = -6073,
    object_not_loaded = -6165,
    no_control_class = -6170,
    control_not_loaded = -6172,
    no_default_handler = -6196,
    properties_not_loaded = -6214,
    properties_not_saved = -6213,
    object_without_storage = -6027,
    object_not_saved = -6028,
    no_image_block = -6133,
    image_damaged = -6130,
    image_not_opened = -6131,
    member_not_made = -6166,
    storage_not_made = -6167,
    no_outer_storage = -6207,
    inner_storage_failed = -6208,
    target_closed = -6064,
    target_not_made = -6065,
    target_not_copied = -6066,
    target_file_not_made = -6069,
    target_file_not_copied = -6070,
    target_file_not_committed = -6071,
    target_without_name = -4144,
    file_without_name = -4145,

    // sizes, data, names
    extent_differs = -6215,
    no_data_interface = -6193,
    no_data_object = -6141,
    data_not_given = -6194,
    no_interface_to_set = -6185,
    no_block_for_data = -6186,
    data_not_taken = -6188,
    no_full_type = -6123,
    no_short_type = -6124,
    no_help_file = -6141,
    help_not_shown = -6119,

    // clipboard and dragging
    copy_not_made = -1,
    nothing_to_paste = -4033,
    paste_dialog_failed = -4111,
    not_in_this_window = -4155,
    no_clipboard = -6057,
    clipboard_refused = -6059,
    no_window_for_drops = -6081,
    not_dragged = -6085,
    drag_cancelled = 4001,   // these two are no failures
    drag_moved = 4002,

    // events and properties of controls
    properties_unavailable = -6146,
    properties_not_told = -6147,
    properties_not_described = -6148,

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
// The number that a script gets for a code, unless it is the ordinary one.
struct Number {
    int32_t code, number;
};
constexpr int32_t statusFor(int32_t code, std::span<const Number> numbers) {
    for (const Number& one : numbers)
        if (one.code == code) return status(code, one.number);
    return status(code);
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
