// The plug-in host's values of keywords: two parallel arrays in the object, names and values.
//
// A keyword may be there several times, in any case; all its values are given. What the object doesn't know is looked up
// by its ancestor, which asks the environment.

#include "engine/system_classes/compiled_body.h"
#include "engine/system_classes/group_scripts.h"
#include "objmgr/classes/class_tables.h"
#include "objmgr/handlers/call.h"
#include "objmgr/instances/instances.h"

namespace {

constexpr ob_class_hndl ancestor_type = 0x8000, keyword_type = 0x8001;
constexpr uint16_t lookup_row = 22;
constexpr uint32_t names_field = 4, values_field = 5;

// The array in a field or variable; null when there is none.
ob_narray* arrayIn(const OB_DATA_NODE* cell) {
    return cell && cell->isArray() && !cell->isNull() ? cell->array.get() : nullptr;
}

const char* textOf(obThis* session, OB_DATA_NODE* cell) {
    return cell && !cell->isNull() ? static_cast<const char*>(ot_get_valptr(session, cell)) : nullptr;
}

// The texts of an array of strings.
class Texts {
public:
    Texts(obThis* session, ob_obinst* object, uint32_t field)
        : session_(session),
          array_(arrayIn(ob_instance_lv(session, object, field))),
          count_(array_ ? ot_array_num_items(session, array_) : 0) {}

    uint32_t count() const { return count_; }
    const char* operator[](uint32_t i) const {
        return i < count_ ? textOf(session_, ot_array_index(session_, array_, i)) : nullptr;
    }

private:
    obThis* session_;
    ob_narray* array_;
    uint32_t count_;
};

void store(obThis* session, ob_narray* array, uint32_t index, const char* value) {
    OB_DATA_NODE* item = ot_array_index(session, array, index);
    if (!item) return;
    ot_free_out_node(session, item);
    char* copy = value ? ob_dup_string(session, value) : nullptr;
    item->set(nearAddress(copy), pointer_flags | (copy ? 0 : cell_null), type_string);
}

// integer GetContextKeywords (string keyword, ref string values[]): 1, or -1 when nobody knows the keyword.
int32_t lookUp(obThis* session, int32_t) {
    OB_GROUP* group = group_scripts::registeredGroup(session, group_scripts::context_keyword);
    CompiledBody body(session, group, keyword_type << 16 | lookup_row);
    uint16_t* ignored;
    OB_DATA_NODE* keyword = ot_get_next_evaled_arg_no_convert(session);
    const OB_DATA_NODE* values = ot_get_next_lvalue_arg(session, &ignored);
    ob_obinst* object = body.object();
    if (!object && !body.mayGoOn()) return 0;

    uint32_t found = 0;
    if (object && keyword && values) {
        const char* wanted = textOf(session, keyword);
        const Texts names(session, object, names_field), known(session, object, values_field);
        ob_narray* out = arrayIn(references::target(session, values->reference));
        for (uint32_t i = 0; i < names.count(); ++i)
            if (wanted && names[i] && lstrcmpiA(wanted, names[i]) == 0 && out) store(session, out, found++, known[i]);
        if (!found) {
            char* copy = wanted ? ob_dup_string(session, wanted) : nullptr;
            OB_DATA_NODE result, arguments[2] = {{{nearAddress(copy)}, pointer_flags, type_string}, *values};
            arguments[0].setNull(!copy);
            if (!body.call(lookup_row, &result, arguments, 2, ob_get_runtime_class(session, group, ancestor_type)))
                return 0;
            found = !result.isNull() && result.integer != -1;
        }
    }
    return sysfunc::giveInteger(session, found ? 1 : -1);
}

constexpr OB_VTABLE_INFO_ENTRY rows[] = {{0, nullptr}, {lookup_row, lookUp}};
constexpr OB_VTABLE_CLASS_INFO classes[] = {{keyword_type, 1, 1, 2, 0}};

}   // namespace

constinit const OB_VTABLE_INFO group_scripts::context_keyword = {rows, classes};
