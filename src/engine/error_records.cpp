#include "engine/error_records.h"

#include <cstdarg>
#include <cstdio>
#include <cstring>

#include "engine/values/types.h"
#include "foundation/text/storage_text.h"
#include "objmgr/classes/class_tables.h"
#include "objmgr/classes/variables.h"
#include "objmgr/groups/group_records.h"
#include "objmgr/instances/instance_fields.h"
#include "objmgr/session/session_memory.h"
#include "platform/resources.h"
#include "platform/text.h"

namespace errors {

Place placeOf(obThis* session, uint32_t level) {
    Place place{"<no group>", "<no class>", "<no rout>", false, 0, false};
    frames::Level frame;
    if (!session->interpreter || !session->interpreter->registers || !frames::level(session, level, &frame))
        return place;
    OB_GROUP* group = frame.code->group;
    place.known = true;
    place.line = frame.line;
    place.window = group->nameText();
    if (const char* name = ot_get_class_name(session, group, frame.code->type.handle)) place.object = name;
    const ob_class_entry* entry = ob_get_class_entry(session, &group, frame.code->type.handle);
    uint16_t prototype = frame.code->routine->header->prototype;
    if (entry && entry->definition && prototype < entry->definition->prototypeCount) {
        const ob_proto& declared = entry->protoRecords[prototype];
        place.isEvent = declared.isEvent();
        place.routine = group->types->classTexts->textAt(declared.name);
        if (*place.routine == '+') ++place.routine;
    }
    return place;
}

namespace {

// Text that stops at its limit.
class Text {
public:
    Text() { *text_ = 0; }
    void add(const char* format, va_list arguments) {
        int written = std::vsnprintf(text_ + length_, sizeof text_ - length_, format, arguments);
        if (written > 0) length_ += std::min(static_cast<size_t>(written), sizeof text_ - 1 - length_);
    }
    void format(const char* format, ...) {
        va_list arguments;
        va_start(arguments, format);
        add(format, arguments);
        va_end(arguments);
    }
    void add(const char* text) {
        const size_t length = strnlen(text, sizeof text_ - 1 - length_);
        std::memcpy(text_ + length_, text, length);
        text_[length_ += length] = 0;
    }
    const char* get() const { return text_; }

private:
    char text_[longest_text];
    size_t length_ = 0;
};

const char* message(int32_t number) {
    const char* text = platform::findString(static_cast<uint32_t>(number));
    return text ? text : "";
}

RT_ERROR_STRUCT* build(obThis* session, int32_t number, va_list arguments) {
    Text text;
    text.add(message(number), arguments);
    return makeRecord(session, text.get(), number, placeOf(session, 0), session->script_flags & populating_error);
}

char* copy(obThis* session, const char* text) {
    return kzstg_strdup(session->heap, text ? text : "", session->work_pool);
}

ob_obinst* errorObject(obThis* session) {
    const uint32_t* word = ob_get_global_var_data(session, "error");
    return word ? nearPointer<ob_obinst>(*word) : nullptr;
}

// The fields of the script's error object.
enum ErrorField : uint32_t {
    field_number = 1,
    field_text = 2,
    field_window = 3,
    field_object = 4,
    field_event = 5,
    field_line = 6,
};

}   // namespace

namespace {

// The text, and where it happened.
void describe(Text& out, const char* text, int32_t number, const Place& place, bool asGiven) {
    out.add(text);
    if (asGiven || !place.known || number >= 25000) return;
    out.format(message(place.isEvent ? 20104 : 20105), place.line, place.routine);
    if (lstrcmpiA(place.object, place.window))
        out.format(message(20106), place.object, place.window);
    else
        out.format(message(20107), place.object);
}

int16_t shownNumber(obThis* session, int32_t number, bool asGiven) {
    return static_cast<int16_t>(asGiven ? number : rt_normalize_error_id(session, number));
}

}   // namespace

RT_ERROR_STRUCT* makeRecord(obThis* session, const char* text, int32_t number, const Place& place, bool asGiven) {
    auto* record = newRecord<RT_ERROR_STRUCT>(session->heap, session->work_pool);
    if (!record) return nullptr;
    Text full;
    describe(full, text, number, place, asGiven);
    record->session = session;
    record->text = copy(session, full.get());
    record->number = shownNumber(session, number, asGiven);
    record->line = static_cast<int16_t>(place.line);
    record->window = copy(session, place.window);
    record->object = copy(session, place.object);
    record->event = copy(session, place.routine);
    return record;
}

}   // namespace errors

// Lower numbers are a script's own.
int32_t rt_normalize_error_id(obThis*, int32_t number) {
    return number > 24999 ? number - 24999 : number > 20500 ? number - 20500 : number;
}

char* rt_load_error_string(obThis* session, int32_t number, STG_POOL* pool) {
    return kzstg_strdup(session->heap, errors::message(number), pool);
}

RT_ERROR_STRUCT* _rt_build_error_struct(obThis* session, int32_t number, ...) {
    va_list arguments;
    va_start(arguments, number);
    RT_ERROR_STRUCT* record = errors::build(session, number, arguments);
    va_end(arguments);
    return record;
}

int32_t _rt_formatted_error(obThis* session, int32_t number, ...) {
    va_list arguments;
    va_start(arguments, number);
    errors::Record record(session, errors::build(session, number, arguments));
    va_end(arguments);
    return record ? rt_error_using_struct(session, record.get(), nullptr) : 0;
}

int32_t rt_error(obThis* session, int32_t number) {
    // A debugger compiles an expression while its script stands still: that must not disturb the script.
    if (session->mode == mode_compiling && (session->breakpoints || session->watchpoints)) return 0;
    // The routine that runs keeps the names, so the record needs no copies.
    const errors::Place place = errors::placeOf(session, 0);
    const bool asGiven = session->script_flags & populating_error;
    errors::Text text;
    errors::describe(text, errors::message(number), number, place, asGiven);
    RT_ERROR_STRUCT record{session,
                           const_cast<char*>(text.get()),
                           errors::shownNumber(session, number, asGiven),
                           static_cast<int16_t>(place.line),
                           const_cast<char*>(place.window),
                           const_cast<char*>(place.object),
                           const_cast<char*>(place.routine)};
    return rt_error_using_struct(session, &record, nullptr);
}

void rt_free_error_struct(obThis* session, RT_ERROR_STRUCT* error) {
    if (!error) return;
    for (char* text : {error->text, error->window, error->object, error->event}) kzstg_fee(session->heap, text);
    kzstg_fee(session->heap, error);
}

void rt_populate_error(obThis* session, RT_ERROR_STRUCT* out, const char* text, int32_t number) {
    errors::Place place = errors::placeOf(session, 0);
    *out = {session,
            const_cast<char*>(text),
            static_cast<int16_t>(number),
            static_cast<int16_t>(place.line),
            const_cast<char*>(place.window),
            const_cast<char*>(place.object),
            const_cast<char*>(place.routine)};
}

// ---- the script's error object

void rt_set_error_object(obThis* session, const RT_ERROR_STRUCT* error, int32_t convert) {
    ob_obinst* object = errors::errorObject(session);
    if (!object) return;
    auto setText = [&](uint32_t field, const char* text) {
        ob_set_ptr_field(session, object, field, ob_dup_string(session, text ? text : ""));
    };
    ob_set_int_field(session, object, errors::field_number,
                     convert ? rt_normalize_error_id(session, error->number) : error->number);
    setText(errors::field_text, error->text);
    setText(errors::field_window, error->window);
    setText(errors::field_object, error->object);
    setText(errors::field_event, error->event);
    ob_set_int_field(session, object, errors::field_line, error->line);
}

RT_ERROR_STRUCT* _rt_get_current_error_struct(obThis* session, obThis* owner) {
    ob_obinst* object = errors::errorObject(session);
    if (!object) return nullptr;
    int32_t number = ob_get_int_field(session, object, errors::field_number);
    auto* record = number ? newRecord<RT_ERROR_STRUCT>(owner->heap, owner->work_pool) : nullptr;
    if (!record) return nullptr;
    auto text = [&](uint32_t field) {
        return errors::copy(owner, static_cast<const char*>(ob_get_ptr_field(session, object, field)));
    };
    record->session = session;
    record->number = static_cast<int16_t>(number);
    record->line = static_cast<int16_t>(ob_get_int_field(session, object, errors::field_line));
    record->text = text(errors::field_text);
    record->window = text(errors::field_window);
    record->object = text(errors::field_object);
    record->event = text(errors::field_event);
    return record;
}
