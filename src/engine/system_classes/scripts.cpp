// The constructors and destructors of system classes, and functions that only read or write a field.
//
// Most constructors make the native object of the script's object with one function of the class and keep its
// handle in a field; the destructor ends it with another. The rows are those of the declarations in classes/. Sessions
// with and without machine code run the same bodies: one finds them in the tables of native methods, the other by name.

#include "engine/calls/system_functions.h"
#include "engine/system_classes/compiled_body.h"
#include "objmgr/instances/instances.h"
#include "objmgr/values/values.h"

namespace {

constexpr uint16_t class_name_row = 2;   // of every object

class Script : CompiledBody {
public:
    Script(obThis* session, uint32_t id) : CompiledBody(session, session->typedef_group, id) {}

    int32_t call(uint16_t row) {
        OB_DATA_NODE result;
        return CompiledBody::call(row, &result) && done();
    }

    int32_t callBoth(uint16_t first, uint16_t second) {
        OB_DATA_NODE result;
        return CompiledBody::call(first, &result) && CompiledBody::call(second, &result) && done();
    }

    int32_t callWithClassName(uint16_t row) {
        OB_DATA_NODE name, result;
        if (!CompiledBody::call(class_name_row, &name)) return 0;
        name.set(name.value, pointer_flags | (name.isNull() ? cell_null : 0), type_string);
        return CompiledBody::call(row, &result, &name, 1) && done();
    }

    int32_t keepHandle(uint16_t row, uint32_t field, OB_SIMPLE_TYPE type) {
        if (!object()) return mayGoOn() && done();
        FieldPlace place(session(), object(), field);
        OB_DATA_NODE handle;
        if (!CompiledBody::call(row, &handle)) return 0;
        if (type == type_long)
            ot_assign_ref_long(session(), place.packet(), handle.longValue, handle.isNull());
        else
            ot_assign_ref_ulong(session(), place.packet(), handle.value, handle.isNull());
        return done();
    }

    int32_t callWithField(uint16_t row, uint32_t field) {
        if (!object()) return mayGoOn() && done();
        FieldPlace place(session(), object(), field);
        OB_DATA_NODE argument = place.argument(), result;
        return CompiledBody::call(row, &result, &argument, 1) && done();
    }

    int32_t setUnsignedInteger(uint32_t field) {
        return set(field, [&](OT_REFPAK* packet, const OB_DATA_NODE& value) {
            ot_assign_ref_uint(session(), packet, value.unsignedInteger, value.isNull());
        });
    }
    int32_t setString(uint32_t field) {
        return set(field, [&](OT_REFPAK* packet, OB_DATA_NODE& value) {
            const char* text = value.isNull() ? nullptr : static_cast<const char*>(ot_get_valptr(session(), &value));
            ot_assign_ref_string(session(), packet, text ? ob_dup_string(session(), text) : nullptr, !text);
        });
    }
    int32_t setAny(uint32_t field) {
        return set(field, [&](OT_REFPAK* packet, const OB_DATA_NODE& value) {
            OB_DATA_NODE copy = copyOf(value);
            ot_assign_ref_any(session(), packet, &copy, type_any);
        });
    }

    int32_t get(uint32_t field) {
        if (!object()) return mayGoOn() && done();
        OB_DATA_NODE copy = copyOf(*ob_instance_lv(session(), object(), field));
        ot_set_return_val(session(), &copy);
        return 1;
    }

private:
    int32_t done() {
        ot_no_return_val(session());
        return 1;
    }

    // With data of its own. An object is not held.
    OB_DATA_NODE copyOf(const OB_DATA_NODE& value) {
        OB_DATA_NODE copy = value;
        copy.flags &= ~cell_passing;
        if (value.isNull()) return copy;
        ot_copy_value(session(), no_group, &copy, 1, 0, 0);
        if (value.style() == stack_style) copy.setStyle(ptr_style);
        return copy;
    }

    template <class Store>
    int32_t set(uint32_t field, Store store) {
        OB_DATA_NODE* value = ot_get_next_evaled_arg_no_convert(session());
        if (!value || !object()) return mayGoOn() && done();
        FieldPlace place(session(), object(), field);
        store(place.packet(), *value);
        return done();
    }
};

}   // namespace

#define SCRIPT(name, type, row, work)                      \
    KZ_API int32_t name(obThis* session, int32_t) {        \
        return Script(session, (type) << 16 | (row)).work; \
    }

SCRIPT(DataStore_create, 16495, 0, call(21))
SCRIPT(DataStore_destroy, 16495, 1, call(22))
SCRIPT(OleObjectBase_create, 16504, 0, callWithClassName(26))
SCRIPT(OleObjectBase_destroy, 16504, 1, call(27))
SCRIPT(OleStorageBase_create, 16505, 0, keepHandle(21, 1, type_long))
SCRIPT(OleStorageBase_destroy, 16505, 1, call(22))
SCRIPT(OleStreamBase_create, 16506, 0, keepHandle(21, 1, type_long))
SCRIPT(OleStreamBase_destroy, 16506, 1, call(22))
SCRIPT(Pipeline_create, 16507, 0, keepHandle(21, 1, type_long))
SCRIPT(Pipeline_destroy, 16507, 1, call(22))
SCRIPT(RowscapeObject_destroy, 16517, 1, call(26))
SCRIPT(ResultSet_destroy, 16518, 1, call(21))
SCRIPT(ClassDefinitionObject_destroy, 16561, 1, call(19))
SCRIPT(Connection_create, 16569, 0, callWithClassName(33))
SCRIPT(Connection_destroy, 16569, 1, call(34))
SCRIPT(TransportListener_create, 16570, 0, callWithClassName(33))
SCRIPT(TransportListener_destroy, 16570, 1, call(34))
SCRIPT(Profiling_destroy, 16577, 1, callBoth(27, 23))
SCRIPT(TraceTree_destroy, 16586, 1, call(26))
SCRIPT(TraceFile_destroy, 16588, 1, call(25))
SCRIPT(ContextKeyword_destroy, 16611, 1, call(21))
SCRIPT(Inet_destroy, 16612, 1, call(21))
SCRIPT(ContextInformation_destroy, 16613, 1, call(21))
SCRIPT(TransactionServer_create, 16614, 0, keepHandle(21, 2, type_unsignedlong))
SCRIPT(TransactionServer_destroy, 16614, 1, call(22))
SCRIPT(ErrorLogging_create, 16615, 0, keepHandle(21, 2, type_unsignedlong))
SCRIPT(ErrorLogging_destroy, 16615, 1, call(22))
SCRIPT(IntervalTimer_create, 16616, 0, callWithField(21, 2))
SCRIPT(IntervalTimer_destroy, 16616, 1, call(23))
SCRIPT(CORBAObject_create, 16617, 0, call(21))
SCRIPT(ORBBase_create, 16620, 0, keepHandle(21, 1, type_unsignedlong))
SCRIPT(ORBBase_destroy, 16620, 1, call(22))
SCRIPT(SSLProvider_create, 16622, 0, keepHandle(21, 2, type_unsignedlong))
SCRIPT(SSLProvider_destroy, 16622, 1, call(22))
SCRIPT(SSLCallbackBase_create, 16623, 0, keepHandle(21, 1, type_unsignedlong))
SCRIPT(SSLCallbackBase_destroy, 16623, 1, call(22))
SCRIPT(CORBACurrent_create, 16625, 0, call(21))
SCRIPT(CORBACurrent_destroy, 16625, 1, call(22))
SCRIPT(RuntimeError_create, 16628, 0, call(23))

SCRIPT(CORBAUnionValue_SetDiscriminator, 16618, 21, setUnsignedInteger(2))
SCRIPT(CORBAUnionValue_SetValue, 16618, 22, setAny(1))
SCRIPT(CORBAUnionValue_GetDiscriminator, 16618, 23, get(2))
SCRIPT(CORBAUnionValue_GetValue, 16618, 24, get(1))
SCRIPT(ThrownObject_GetText, 16626, 21, get(1))
SCRIPT(ThrownObject_SetText, 16626, 22, setString(1))

TextAccess compiled_bodies::textAccessOf(OB_NATIVE_FUNC function) {
    if (function == fnObjClassName) return gives_class_name;
    return function == ThrownObject_GetText ? 2 : function == ThrownObject_SetText ? 3 : 0;
}
