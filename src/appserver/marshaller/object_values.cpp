/*
 * Writes and reads objects that travel other than as structures: result sets, unions and
 * references to other servers' objects. writeObject and readObject choose the path by ObjectKind,
 * and a union hands its contents back to the ValueWriter or ValueReader that called, so the two
 * sides can recurse through each other. What is read becomes an object of the session first and
 * then, through carry, a parcel with a handle to it. Writer and reader must keep to the same
 * order, since the stream holds only counts and values and no marks between them.
 */
#include "appserver/marshaller/object_values.h"

#include <utility>

#include "appserver/client_library/broker.h"
#include "appserver/results/writer.h"
#include "appserver/session_link.h"
#include "class_fields.h"
#include "objmgr/classes/arrays.h"
#include "objmgr/classes/classes.h"
#include "objmgr/groups/group_records.h"
#include "objmgr/instances/holders.h"
#include "objmgr/instances/instance_fields.h"
#include "objmgr/instances/instances.h"
#include "objmgr/instances/result_set.h"
#include "objmgr/session/call_frames.h"
#include "objmgr/values/array_values.h"
#include "objmgr/values/values.h"
#include "platform/counted.h"
#include "sessions/process_manager.h"
#include "sessions/remote_instance.h"

namespace corvane {

namespace {

// An object of this session in a parcel, which holds it.
HRESULT carry(obThis* session, ob_obinst* instance, Parcel& out) {
    out.kind = Parcel::object;
    Parcel::Details& details = out.more();
    details.owner = ob_get_session_object(session);
    if (!details.owner) return E_FAIL;
    // Counted before the handle is asked for, so the parcel has an owner of its own even when
    // getInstanceHandle fails.
    details.owner->AddRef();
    return details.owner->getInstanceHandle(instance, &details.handle);
}

// ---- references

HRESULT writeReference(const ValueContext& context, const ValueTrace& trace, ob_obinst* instance) {
    CorvObjectRef* reference = nullptr;
    if (instance) {
        // Only a proxy has a remote id to send. An object that lives here is refused before
        // anything goes into the stream.
        if (!instance->isRemote()) {
            trace.line("Write Object Reference: Object type error");
            return E_FAIL;
        }
        auto* proxy = static_cast<ob_remote_instance*>(instance);
        // The link is only tested for its kind and not used further: the remote id is the address
        // of a CorvObjectRef only where the proxy came over such a link.
        if (!platform::query<CorvSessionLink>(proxy->getLink())) return E_NOINTERFACE;
        // Undoes what readReference did when it stored the reference's near address as the proxy's
        // id. Without an instance the pointer stays null, and a null reference is written as a
        // valid value.
        reference = nearPointer<CorvObjectRef>(static_cast<uint32_t>(proxy->getRemoteId()));
    }
    context.stream->writeObjectRef(reference);
    // The write itself gives no result, so the stream's state has to tell whether it worked.
    if (!context.stream->isOk()) {
        trace.line("Write Object Reference: failed with error code(%u)", context.stream->status);
        return E_FAIL;
    }
    trace.line("Write Object Reference: IOR(%u)", reference ? nearAddress(reference) : 0);
    return S_OK;
}

HRESULT readReference(const ValueContext& context, const ValueTrace& trace, const char* className, Parcel& out) {
    Reference reference;
    if (!context.stream->readObjectRef(reference.out())) {
        trace.line("Read Object Reference: Marshalling error");
        return E_FAIL;
    }
    out.kind = Parcel::object;
    // A null reference is a success: the parcel is of kind object and has no details, which is
    // also how beginWith leaves one.
    if (!reference) return S_OK;
    ob_session_object* own = ob_get_session_object(context.session);
    ob_obinst* proxy = nullptr;
    if (!context.link || !own) return E_FAIL;
    // The reference's address becomes the proxy's remote id, cut to 32 bits, which is what
    // writeReference turns back into a pointer.
    const HRESULT result = OB_OBJECT_REMOTE::create(
        own, context.link, static_cast<int32_t>(nearAddress(reference.get())), className, className, 1, &proxy);
    if (result < 0) return result;
    // From here the proxy answers for the reference. Detaching earlier would lose it on the
    // failure paths above, where `reference` still has to give it up.
    reference.detach();
    return carry(context.session, proxy, out);
}

// ---- result sets

// Null when the stream itself carries them. Throws.
std::unique_ptr<TDS::Writer> writerFor(CorvStream* stream) {
    if (stream->operations->carriesResultSets) return nullptr;
    // This is a lookup by name through the broker, which is why writeSets does it once and shares
    // the writer among its sets.
    return std::make_unique<TDS::Writer>(Broker().find("Corvane/TDS").narrow(TDS::writer_id));
}

HRESULT writeRows(const ValueContext& context, const ValueTrace& trace, ob_obinst* instance, TDS::Writer* writer) {
    platform::Counted<IResultSet> rows;
    *rows.out() = ob_get_result_set(context.session, instance);
    if (rows) {
        trace.line("Write ResultSet:");
        return library().writeResultSet(rows.get(), context.stream, writer);
    }
    // Without rows two zeros take their place, so the reader still finds something where a result
    // set is due.
    context.stream->writeUnsignedLong(0);
    context.stream->writeUnsignedLong(0);
    return context.stream->isOk() ? S_OK : E_FAIL;
}

HRESULT writeSets(const ValueContext& context, const ValueTrace& trace, ob_obinst* instance) {
    const auto writer = writerFor(context.stream);
    trace.line("Write ResultSet:");
    const ValueTrace::Nested nested(trace);
    uint32_t count = 0;
    ob_narray* sets =
        instance ? ob_get_array_field(context.session, instance, system_classes::ResultSets::Sets, &count) : nullptr;
    // Without an array nothing may be announced, whatever the call left in `count`.
    if (!sets) count = 0;
    context.stream->writeUnsignedLong(count);
    HRESULT result = S_OK;
    for (uint32_t i = 0; result >= 0 && i < count; ++i) {
        const OB_DATA_NODE* item = ot_array_index(context.session, sets, i);
        // A null item is still written, as an empty result set. Leaving it out would make the
        // count sent above wrong, and the reader would take the next value for a set.
        result = writeRows(context, trace, item && !item->isNull() ? item->instance.get() : nullptr, writer.get());
    }
    return result;
}

// Null stands for a failed creation as well as for one that gave a null. The instance comes back
// bare, so readSets and Union put it into a HeldObject before they go on with it.
ob_obinst* createObject(obThis* session, const char* className) {
    OB_DATA_NODE made = {};
    return ob_create_object_using(session, &made, nullptr, className) >= 0 && !made.isNull() ? made.instance.get()
                                                                                             : nullptr;
}

ob_obinst* readRows(const ValueContext& context) {
    platform::Counted<IResultSet> rows;
    if (library().readResultSet(rows.out(), context.stream) < 0 || !rows) return nullptr;
    ob_obinst* made = createObject(context.session, "ResultSet");
    // Detaching hands the rows over to the new object. If none was made, the test stops before
    // that and `rows` still releases them.
    if (made && !ob_set_result_set(context.session, made, rows.detach())) return nullptr;
    return made;
}

HRESULT readSets(const ValueContext& context, const ValueTrace& trace, Parcel& out) {
    trace.line("Read ResultSet:");
    const ValueTrace::Nested nested(trace);
    uint32_t count = 0;
    if (!context.stream->readUnsignedLong(&count)) return E_FAIL;
    const HeldObject made(context.session, createObject(context.session, "ResultSets"));
    if (!made) return E_FAIL;
    OB_DATA_NODE* sets = ob_instance_lv(context.session, made, system_classes::ResultSets::Sets);
    ob_narray* array = sets && values::holdsArray(*sets) ? sets->array.get() : nullptr;
    // A count of zero gets by without an array, and the object then goes back as it was created.
    if (count && !array) return E_FAIL;
    for (uint32_t i = 1; i <= count; ++i) {   // it grows with what has come
        ob_obinst* rows = readRows(context);
        if (!rows) return E_FAIL;
        // Keeps the new object alive while the array grows and the old item is freed, until the
        // item has its own reference.
        const HeldObject held(context.session, rows);
        OB_DATA_NODE* item = ob_array_index(context.session, array, i, nullptr);
        if (!item) return E_FAIL;
        // Whatever the item held goes first, as set would overwrite it without letting go.
        ot_free_out_node(context.session, item);
        item->set(nearAddress(rows), pointer_flags, array->type.handle);
        // Comes after set, because it registers the pointer now in the item. `held` gives up its
        // own hold at the end of each turn.
        ob_insert_local_inst_ref_dbg(context.session, rows, &item->instance, __builtin_FILE(), __LINE__);
    }
    return carry(context.session, made, out);
}

// ---- unions. The classes are generated, and have these functions

class Union {
public:
    Union(const ValueContext& context, ob_obinst* instance)
        : context_(context), instance_(context.session, instance), counted_(context.session) {}

    // Gives the result to `work`, and then frees it.
    template <class Work>
    HRESULT get(const char* function, const Work& work) {
        obThis* session = context_.session;
        OB_DATA_NODE result = null_any;
        HRESULT done = ob_invoke_dynamic(instance_, nullptr, 0, function, 0, nullptr, &result);
        // A script can fail by exception although the call itself reports success, so both are
        // checked. A negative code is passed on as it is.
        if (done < 0 || session->exception) return done < 0 ? done : E_FAIL;
        // Taken out and cleared in one step, so that no later call finds this result's entry.
        const EXPR_STACK_NODE* entry = std::exchange(session->last_return_cell, nullptr);
        // A result that points at the bytes of the session's return entry belongs to that entry.
        // Freeing it here too would free it twice.
        const bool isBorrowed = entry && !result.isArray() && result.data == entry->bytes;
        done = work(result);
        if (!isBorrowed) ot_free_out_node(session, &result);
        return done;
    }
    HRESULT set(const char* function, OB_DATA_NODE& value) {
        OB_DATA_NODE result = null_any;
        const HRESULT done = ob_invoke_dynamic(instance_, nullptr, 0, function, 1, &value, &result);
        context_.session->last_return_cell = nullptr;
        // An exception outweighs whatever code the call gave.
        return context_.session->exception ? E_FAIL : done;
    }
    HRESULT discriminatorType(uint16_t* out) {
        return get("GetDiscriminatorType", [&](const OB_DATA_NODE& type) {
            *out = type.unsignedInteger;
            return mayHave(*out) ? S_OK : E_FAIL;
        });
    }
    HRESULT memberType(uint16_t* out) {   // `type_void` without a member
        // The function answers with a text of one character whose code is the type: a single byte
        // 5 would mean type 5, if mayHave lists it. A null answer means no member, while an empty
        // or longer text is an error.
        return get("_v", [&](OB_DATA_NODE& code) -> HRESULT {
            *out = type_void;
            if (code.isNull()) return S_OK;
            if (code.type != type_string) return E_FAIL;
            const auto* text = static_cast<const char*>(ot_get_valptr(context_.session, &code));
            if (!text || !text[0] || text[1]) return E_FAIL;
            *out = static_cast<uint8_t>(text[0]);
            return mayHave(*out) ? S_OK : E_FAIL;
        });
    }

private:
    // Discriminator and member share this list. The numbers come from functions of the generated
    // class, so they are checked before a value is read or written by them.
    static bool mayHave(uint16_t type) {
        constexpr uint16_t types[] = {type_integer,         type_long,         type_real,
                                      type_double,          type_string,       type_boolean,
                                      type_unsignedinteger, type_unsignedlong, type_character};
        for (uint16_t one : types)
            if (one == type) return true;
        return false;
    }

    const ValueContext& context_;
    // Members end in reverse order, so the call stops being counted before the object is let go.
    HeldObject instance_;
    CallInProgress counted_;
};

HRESULT writeUnion(const ValueContext& context, ValueWriter& writer, ob_obinst* instance) {
    Union value(context, instance);
    // Makes the work for one type. The type is captured by value because the variable below is
    // used again for the member's.
    const auto write = [&](uint16_t type) {
        return [&context, &writer, type](const OB_DATA_NODE& cell) {
            return writer.write(cell, no_group, {context.session->current_group, type});
        };
    };
    uint16_t type = type_void;
    HRESULT result = value.discriminatorType(&type);
    // The discriminator goes out before the member's type is known, so a failure after this leaves
    // half a union in the stream.
    if (result >= 0) result = value.get("_d", write(type));
    if (result >= 0) result = value.memberType(&type);
    if (result < 0 || type == type_void) return result;   // without a member, that was all
    return value.get("GetValue", write(type));
}

HRESULT readUnion(const ValueContext& context, ValueReader& reader, const char* className, Parcel& out) {
    obThis* session = context.session;
    ob_obinst* made = createObject(session, className);
    if (!made) return E_FAIL;
    Union value(context, made);
    const auto readInto = [&](uint16_t type, const char* function) {
        const Place place = {session->current_group, type};
        Parcel content;
        OB_DATA_NODE cell = {};
        uint16_t group = no_group;
        HRESULT result = reader.read(place, content);
        if (result >= 0) result = makeCell(session, content, place, false, &cell, &group);
        return result < 0 ? result : value.set(function, cell);
    };
    uint16_t type = type_void;
    HRESULT result = value.discriminatorType(&type);
    // The discriminator has to be set before memberType is called, as until then the new object
    // has nothing to choose its member by.
    if (result >= 0) result = readInto(type, "_d");
    if (result >= 0) result = value.memberType(&type);
    if (result < 0) return result;
    if (type == type_void) {
        // Nothing more is in the stream in this case, but SetValue is still called, with a zero of
        // type long.
        OB_DATA_NODE none = {{0}, long_flags, type_long};
        result = value.set("SetValue", none);
    } else {
        result = readInto(type, "SetValue");
    }
    // `value` still holds the object while carry gets the handle, and lets go only after that.
    return result < 0 ? result : carry(session, made, out);
}

}   // namespace

HRESULT writeObject(const ValueContext& context, ValueWriter& writer, ObjectKind kind, ob_obinst* instance,
                    bool isNull) {
    const ValueTrace trace(context.trace);
    const char* missing = isNull ? "NULL" : "UNDEFINED";
    switch (kind) {
    case ObjectKind::result_set:
        if (!instance) trace.line(isNull ? "Write ResultSet: %s" : "Write ResutlSet: %s", missing);
        // The temporary writer lives until the whole expression ends, so the bare pointer is good
        // for the entire call. Without an instance no writer is looked up.
        return writeRows(context, trace, instance, instance ? writerFor(context.stream).get() : nullptr);
    case ObjectKind::result_sets:
        if (instance) return writeSets(context, trace, instance);
        trace.line("Write ResultSets: %s", missing);
        // The same zero count that writeSets sends for an object without sets.
        context.stream->writeUnsignedLong(0);
        return context.stream->isOk() ? S_OK : E_FAIL;
    case ObjectKind::variant: {
        if (!instance) {
            trace.line("Write CorbaUnion: %s", missing);
            return E_FAIL;
        }
        const ValueTrace::Nested nested(trace);
        return writeUnion(context, writer, instance);
    }
    case ObjectKind::reference:
    case ObjectKind::structure: break;
    }
    if (!instance) trace.line("Write Object Reference: %s", missing);
    return writeReference(context, trace, instance);
}

HRESULT readObject(const ValueContext& context, ValueReader& reader, ObjectKind kind, const Place& place, Parcel& out) {
    const ValueTrace trace(context.trace);
    // The group is used without a test, so `place` must have one. The name is copied, so it
    // doesn't depend on how long the session keeps its text.
    const char* found = ob_class_name(context.session, {place.group->id, place.type});
    const std::string className = found ? found : "";
    switch (kind) {
    case ObjectKind::result_set: {
        ob_obinst* rows = readRows(context);
        return rows ? carry(context.session, rows, out) : E_FAIL;
    }
    case ObjectKind::result_sets: return readSets(context, trace, out);
    case ObjectKind::variant: {
        trace.line("Read CORBAUnion:");
        const ValueTrace::Nested nested(trace);
        return readUnion(context, reader, className.c_str(), out);
    }
    // ValueReader::read deals with structures itself, so in practice only references get past the
    // switch.
    case ObjectKind::reference:
    case ObjectKind::structure: break;
    }
    return readReference(context, trace, className.c_str(), out);
}

void letGoOfObjects(Parcel& parcel) {
    if (!parcel.details) return;
    // Taking the handle out first makes a second call harmless, such as the one by ReceivedValue's
    // destructor after an explicit one. The owner stays with the parcel.
    if (ob_instance_handle* handle = std::exchange(parcel.details->handle, nullptr)) handle->Release();
    for (Parcel& item : parcel.details->items) letGoOfObjects(item);
}

}   // namespace corvane
