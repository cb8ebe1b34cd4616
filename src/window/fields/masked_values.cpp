// What a field with a mask holds, as a value of a script.

#include <memory>
#include <optional>

#include "controls/masks/edit_mask.h"
#include "controls/masks/values.h"
#include "objmgr/instances/instance_fields.h"
#include "window/called_control.h"
#include "window/controls/creation.h"

using namespace sysfunc;
using namespace system_classes;

namespace {

constexpr int32_t failed = -1;

bool suits(int32_t mask, uint16_t variable) {
    switch (mask) {
    case mask_string: return variable == type_string;
    case mask_number:
    case mask_decimal: return variable == type_double || variable == type_decimal;
    case mask_date: return variable == type_date;
    case mask_time: return variable == type_time;
    case mask_datetime: return variable == type_datetime;
    default: return false;
    }
}

void assign(obThis* session, OT_REFPAK* variable, const void* data) {
    const auto* text = static_cast<const char*>(data);
    switch (variable->type) {
    case type_string: return assignText(session, variable, text);
    case type_double: return ot_assign_ref_double(session, variable, masks::doubleOf(text), 0);
    case type_decimal: {
        const SH_DEC value = masks::decimalOf(text);
        return ot_assign_ref_dec(session, variable, made(ob_dup_dec(session, &value)), 0);
    }
    default: {
        SH_TIME* moment = made(ob_dup_time(session, static_cast<const SH_TIME*>(data)));
        const auto store = variable->type == type_date   ? ot_assign_ref_date
                           : variable->type == type_time ? ot_assign_ref_time
                                                         : ot_assign_ref_datetime;
        return store(session, variable, moment, 0);
    }
    }
}

// A field that has no window yet is read by one that is made of its object for this moment, and that nobody sees.
class ReadingWindow {
public:
    ReadingWindow(obThis* session, ob_obinst* field) : session_(session) {
        if (!session->window_data || !FN_CtlDescInit(session, field, class_masked_field, &control_)) return;
        control_.style &= ~WS_VISIBLE;
        FN_CtlCreate(session, &control_, GetDesktopWindow());
    }
    ~ReadingWindow() {
        if (control_.window) DestroyWindow(control_.window);
        FN_CtlFree(session_, &control_);
    }
    ReadingWindow& operator=(ReadingWindow&&) = delete;

    HWND window() const { return control_.window; }

private:
    obThis* session_;
    FN_CTLDATA control_;
};

}   // namespace

SYSTEM_FUNCTION(fnEDITGetData) {
    Arguments arguments(session, count);
    OT_REFPAK* variable = arguments.variable();
    const CalledControl field(session);
    if (field.isNull()) return giveNull(session, type_integer);
    std::optional<ReadingWindow> own;
    const HWND window = field.isOpen() ? field.window() : own.emplace(session, calledObject(session)).window();
    if (!variable || !suits(KZE_FmtGetDataType(window), variable->type)) return giveInteger(session, failed);
    const auto release = [=](void* data) { kzstg_fee(session->heap, data); };
    const std::unique_ptr<void, decltype(release)> data(KZE_FmtGetData(window), release);
    if (!data) return giveInteger(session, failed);
    assign(session, variable, data.get());
    return giveInteger(session, 1);
}

SYSTEM_FUNCTION(fnEDITSetMask) {
    Arguments arguments(session, count);
    const int32_t type = arguments.item();
    const std::string_view mask = arguments.text();
    const CalledControl field(session);
    return field.giveInteger(arguments, [&] {
        if (!field.isOpen()) return failed;
        ob_set_int_field(session, field->instance, MaskedField::EntryKind, type);
        ob_set_ptr_field(session, field->instance, MaskedField::Mask, made(ob_dup_string(session, mask.data())));
        KZE_FmtSetMask(field.window(), mask.data(), type);
        return 1;
    });
}
