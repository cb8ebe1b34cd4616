#include "objmgr/handlers/call.h"

#include <cstring>

#include "objmgr/errors.h"
#include "objmgr/session/session.h"
#include "objmgr/values/array_values.h"
#include "objmgr/values/references.h"
#include "objmgr/values/texts.h"
#include "objmgr/values/types.h"

namespace sysfunc {

namespace {

constexpr int32_t error_refused = 20569;   // "Function %s cannot be called from a secured runtime session"

int32_t giveWord(obThis* session, uint32_t word, uint16_t flags, uint16_t type, bool null) {
    OB_DATA_NODE cell = {{word}, static_cast<uint16_t>(flags | (null ? cell_null : 0)), type};
    ot_set_return_val(session, &cell);
    return 1;
}

int32_t givePointer(obThis* session, void* data, uint16_t type, bool null) {
    return giveWord(session, nearAddress(data), pointer_flags, type, null);
}

void* newData(obThis* session, size_t size) {
    return made(size > UINT32_MAX ? nullptr
                                  : kzstg_alc(session->heap, static_cast<uint32_t>(size), session->lvalue_pool));
}

char* copyOf(obThis* session, std::string_view text) {
    char* copy = newText(session, text.size());
    std::memcpy(copy, text.data(), text.size());
    return copy;
}

}   // namespace

// ---- arguments

// A function that takes any number of arguments gets them as they are: an address is read only of what has one.
void* Arguments::data(uint16_t type) {
    OB_DATA_NODE* cell = ot_get_next_evaled_arg(session_);
    null_ = !cell || cell->isNull();
    if (null_) return nullptr;
    if (cell->type == type && !cell->isArray() && !cell->isReference()) return ot_get_valptr(session_, cell);
    null_ = 1;
    _rt_formatted_error(session_, error_argument_list,
                        ot_get_class_name(session_, session_->current_group, cell->type));
    return nullptr;
}

const char* Arguments::textOrNull() {
    return read(static_cast<const char*>(data(type_string)));
}

std::string_view Arguments::text() {
    const char* text = textOrNull();
    if (!text || lastWasNull_) return "";
    return {text, texts::length(text)};
}

OB_BLOB* Arguments::blob() {
    return read(static_cast<OB_BLOB*>(data(type_blob)));
}

double Arguments::real() {
    double value = 0;
    ot_get_doublearg(session_, &value, &null_);
    return read(value);
}

ob_obinst* Arguments::object() {
    ob_obinst* instance = nullptr;
    ot_get_obinstarg(session_, &instance, &null_);
    return read(instance);
}

OB_DATA_NODE* Arguments::cell() {
    OB_DATA_NODE* cell = ot_get_next_evaled_arg_no_convert(session_);
    null_ = !cell || cell->isNull();
    return read(cell);
}

OB_DATA_NODE* Arguments::cellWithText() {
    OB_DATA_NODE* cell = ot_get_next_evaled_arg(session_);
    null_ = !cell || cell->isNull();
    return read(cell);
}

OT_REFPAK* Arguments::variable() {
    const OB_DATA_NODE* cell = ot_get_next_lvalue_arg(session_, nullptr);
    OT_REFPAK* const variable = cell && cell->isReference() ? cell->reference.get() : nullptr;
    null_ = !variable;
    return read(variable);
}

OT_REFPAK* Arguments::variableWithValue() {
    const OB_DATA_NODE* cell = ot_get_next_lvalue_arg(session_, nullptr);
    null_ = !cell || cell->isNull();
    return read(cell && cell->isReference() ? cell->reference.get() : nullptr);
}

std::string_view bytesOf(obThis* session, OB_DATA_NODE* cell) {
    if (!cell || cell->isNull() || (cell->type != type_string && cell->type != type_blob)) return {};
    void* data = ot_get_valptr(session, cell);
    if (!data) return {};
    if (cell->type == type_string) {
        const auto* text = static_cast<const char*>(data);
        return {text, texts::length(text)};
    }
    OB_BLOB* blob = static_cast<OB_BLOB*>(data);
    return {reinterpret_cast<const char*>(blob->bytes()), blob->length};
}

ob_narray* arrayIn(obThis* session, OB_DATA_NODE* cell) {
    if (cell && cell->isReference()) cell = cell->reference ? references::target(session, cell->reference) : nullptr;
    return cell && cell->isArray() ? cell->array.get() : nullptr;
}

// ---- variables

void assignText(obThis* session, OT_REFPAK* variable, std::string_view text) {
    ot_assign_ref_string(session, variable, copyOf(session, text), 0);
}

ob_narray* newTexts(obThis* session, const std::vector<std::string>& texts) {
    ob_narray* array = made(ot_array_create_unbounded(session, {no_group, type_string}, 0));
    uint32_t index = 0;
    for (const std::string& text : texts) {
        char* copy = copyOf(session, text);
        OB_DATA_NODE* item = made(ot_array_index(session, array, index++));
        ot_free_out_node(session, item);
        item->set(nearAddress(copy), pointer_flags, type_string);
    }
    return array;
}

void assignTexts(obThis* session, OT_REFPAK* variable, const std::vector<std::string>& texts) {
    ot_assign_ref_array(session, variable, newTexts(session, texts), 0, type_string);
}

void assignBlob(obThis* session, OT_REFPAK* variable, const void* bytes, uint32_t length) {
    ot_assign_ref_blob(session, variable, newBlob(session, bytes, length), 0);
}

// ---- results

char* newText(obThis* session, size_t length) {
    auto* text = static_cast<char*>(newData(session, length + 1));
    text[length] = '\0';
    return text;
}

int32_t takeText(obThis* session, char* text, bool null) {
    if (null && text) {   // nobody frees what a null cell has
        kzstg_fee(session->heap, text);
        text = nullptr;
    }
    return givePointer(session, text, type_string, null);
}

int32_t giveText(obThis* session, std::string_view text) {
    return takeText(session, copyOf(session, text));
}

int32_t giveNullText(obThis* session) {
    return takeText(session, nullptr, true);
}

int32_t giveLong(obThis* session, int64_t value, bool null) {
    return giveWord(session, static_cast<uint32_t>(value), long_flags, type_long, null);
}

int32_t giveUnsignedLong(obThis* session, uint32_t value, bool null) {
    return giveWord(session, value, long_flags, type_unsignedlong, null);
}

int32_t giveInteger(obThis* session, int32_t value, bool null) {
    return giveWord(session, static_cast<uint16_t>(value), short_flags, type_integer, null);
}

int32_t giveBoolean(obThis* session, bool value, bool null) {
    return giveWord(session, value, short_flags, type_boolean, null);
}

int32_t giveCharacter(obThis* session, uint8_t value, bool null) {
    return giveWord(session, value, short_flags, type_character, null);
}

int32_t giveReal(obThis* session, double value, bool null) {
    ot_set_return_double(session, &value, null);
    return 1;
}

OB_BLOB* newBlob(obThis* session, const void* bytes, uint32_t length) {
    auto* blob = static_cast<OB_BLOB*>(newData(session, sizeof(OB_BLOB) + length + 1));
    blob->length = length;
    if (length) std::memcpy(blob->bytes(), bytes, length);
    blob->bytes()[length] = 0;
    return blob;
}

int32_t giveBlob(obThis* session, const void* bytes, uint32_t length) {
    return givePointer(session, newBlob(session, bytes, length), type_blob, false);
}

int32_t giveTime(obThis* session, const SH_TIME& value, uint16_t type, bool null) {
    if (null) return givePointer(session, nullptr, type, true);   // nobody frees what a null cell has
    auto* copy = made(newRecord<SH_TIME>(session->heap, session->lvalue_pool));
    *copy = value;
    return givePointer(session, copy, type, false);
}

int32_t giveItem(obThis* session, int32_t value, uint16_t enumeration, bool null) {
    return giveWord(session, static_cast<uint16_t>(value), short_flags | cell_enum, enumeration, null);
}

ob_obinst* calledObject(obThis* session) {
    ob_obinst* instance = nullptr;
    int32_t null = 0;
    return *ot_get_curr_obinst_expr(session, &instance, &null);
}

int32_t giveObject(obThis* session, ob_obinst* instance, uint16_t type) {
    return givePointer(session, instance, type, !instance);
}

int32_t giveNoObject(obThis* session, uint16_t type) {
    return givePointer(session, nullptr, type, false);
}

int32_t giveNull(obThis* session, uint16_t type) {
    ot_set_null_return_val(session, type);
    return 1;
}

// ---- errors

int32_t fail(obThis* session, int32_t error) {
    rt_error(session, error);
    return 0;
}

bool refuses(obThis* session, const char* function, uint32_t restrictions) {
    if (!(session->secured & restrictions)) return false;
    _rt_formatted_error(session, error_refused, function);
    return true;
}

}   // namespace sysfunc
