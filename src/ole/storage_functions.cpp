// OleStorage and OleStream: what scripts call.
//
// Field 1 of such an object has a number, which scripts can write, too. So it is looked up among those that the session gave out.

#include <algorithm>
#include <memory>

#include "class_fields.h"
#include "objmgr/errors.h"
#include "objmgr/handlers/call.h"
#include "objmgr/instances/instance_fields.h"
#include "objmgr/session/session_memory.h"
#include "objmgr/session/session_parts.h"
#include "objmgr/values/array_values.h"
#include "objmgr/values/references.h"
#include "ole/numbers.h"
#include "ole/status.h"
#include "ole/storages.h"

using namespace sysfunc;
using namespace system_classes;
using ole::storageOf;
using platform::Held;

namespace {

// What scripts get when no status describes the outcome: -99 when the number in field 1 finds no
// native object, -100 when a read succeeds but brings no byte, and -1 for other failed reads.
constexpr int32_t no_native_object = -99, end_of_stream = -100, read_failed = -1;
constexpr uint32_t longest_read = 32767;   // its length is an integer

// Native objects that the session's scripts have made and not yet ended, under the numbers that
// the scripts hold. Each entry stands for one reference: end() gives it back, and the destructor
// does so for what is left.
struct OpenStorages {   // of a session
    ole::Numbers<KZROISTORAGE> storages;
    ole::Numbers<KZROISTREAM> streams;
    ~OpenStorages() {   // streams end before the storages that they lie in
        streams.forEach([](KZROISTREAM* left) { left->release(); });
        storages.forEach([](KZROISTORAGE* left) { left->release(); });
    }
};
// handleOf() reads the number with the storage's field constant for streams too, so both classes
// must keep it in the same field.
static_assert(OleStorageBase::Handle == +OleStreamBase::Handle);

// A null object counts as number 0, which is also what a failed create answers and what fnSTGClear
// writes into the field.
int32_t handleOf(obThis* session, ob_obinst* object) {
    return object ? ob_get_long_field(session, object, OleStorageBase::Handle) : 0;
}
// Storages and streams have separate tables, so a number found here can't lead to a storage that
// is then used as a stream.
KZROISTREAM* streamOf(obThis* session, ob_obinst* object) {
    return partOf<OpenStorages>(session).streams.find(static_cast<uint32_t>(handleOf(session, object)));
}

template <class Native>
void end(obThis* session, ob_obinst* object, ole::Numbers<Native>& all, Native* native) {
    // The number goes out of the table before the release, which may delete the object. In the
    // other order a lookup could meet a pointer to freed memory.
    all.remove(static_cast<uint32_t>(handleOf(session, object)));
    native->release();
}

// Status 0 is success and stays 0. Any other status is turned into the number that scripts know
// for it.
int32_t giveStatus(obThis* session, int32_t status) {
    return giveInteger(session, status ? ole::numberOf(status) : 0);
}

// Calls a function of storages or streams for the object whose function the script has called.
template <class Call>
int32_t withStorage(obThis* session, Call call) {
    KZROISTORAGE* storage = storageOf(session, calledObject(session));
    // The -99 is given as it is. It isn't a status, so it mustn't pass through ole::numberOf.
    return storage ? giveStatus(session, call(storage)) : giveInteger(session, no_native_object);
}
template <class Call>
int32_t withStream(obThis* session, Call call) {
    KZROISTREAM* stream = streamOf(session, calledObject(session));
    return stream ? giveStatus(session, call(stream)) : giveInteger(session, no_native_object);
}

// Puts one byte into each element from index 0 on, after resetting the array's old values. The
// cast to uint8_t keeps high bytes positive: 0xE9 becomes character 233, not -23. Where
// ot_array_index gives no element the byte is skipped, and the null flag is taken off those that
// are set.
void setCharacters(obThis* session, ob_narray* characters, std::string_view bytes) {
    ot_array_reset_values(session, characters, 1);
    for (uint32_t i = 0; i < bytes.size(); ++i)
        if (OB_DATA_NODE* item = ot_array_index(session, characters, i))
            item->set(static_cast<uint8_t>(bytes[i]), item->flags & ~cell_null, type_character);
}

}   // namespace

// Gives null when the object's number isn't in this session's table. Most callers here answer that
// with -99, but fnOpenStm passes the null on and KZROISTREAM::open refuses it.
KZROISTORAGE* ole::storageOf(obThis* session, ob_obinst* object) {
    return partOf<OpenStorages>(session).storages.find(static_cast<uint32_t>(handleOf(session, object)));
}

// This is the bare field without a lookup. It can be a number whose storage has ended, so it has
// to be looked up before use.
int32_t FN_StgGetHandle(obThis* session, ob_obinst* object) {
    return handleOf(session, object);
}

// ---- storages

SYSTEM_FUNCTION(fnstgCreate) {
    KZROISTORAGE* storage = nullptr;
    // The status isn't needed, because the pointer stays null on each failure and the script then
    // gets 0 in place of a number.
    KZROI_StorageCreate(nullptr, &storage);
    // From here on the table owns the new object's reference.
    return giveLong(session, storage ? partOf<OpenStorages>(session).storages.add(storage) : 0);
}

// Gives up the script's reference without saving. Streams and storages that are open inside hold
// their parent, so the native storage lives on until the last of them is closed.
SYSTEM_FUNCTION(fnstgDestroy) {
    ob_obinst* object = calledObject(session);
    KZROISTORAGE* storage = storageOf(session, object);
    if (!storage) return giveInteger(session, no_native_object);
    end(session, object, partOf<OpenStorages>(session).storages, storage);
    return giveInteger(session, 0);
}

SYSTEM_FUNCTION(KZROI_StoragesysGetDocName) {
    const KZROISTORAGE* storage = storageOf(session, calledObject(session));
    return giveText(session, storage ? storage->name() : "");
}

// Later calls find no native object.
SYSTEM_FUNCTION(fnSTGClear) {
    ob_obinst* object = calledObject(session);
    KZROISTORAGE* storage = storageOf(session, object);
    if (!storage) return giveInteger(session, no_native_object);
    // This closes all that is open in the storage without saving it. If it fails, the number stays
    // in the table and the script can still use the object.
    const int32_t status = KZROI_StorageClear(storage);
    if (!status) {
        // end() reads the number from the field, so the field may become 0 only after it.
        end(session, object, partOf<OpenStorages>(session).storages, storage);
        ob_set_long_field(session, object, OleStorageBase::Handle, 0);
    }
    return giveStatus(session, status);
}

// Saves first and closes only if that worked. The number stays in the table, so the same object
// can open another storage later.
SYSTEM_FUNCTION(fnCloseStg) {
    return withStorage(session, KZROI_StorageClose);
}

SYSTEM_FUNCTION(fnSTGSave) {
    return withStorage(session, KZROI_StorageSave);
}

SYSTEM_FUNCTION(fnOpenStg) {
    Arguments arguments(session, count);
    KZROI_STORAGE_OPENING opening;
    opening.name = arguments.textOrNull();
    if (arguments.hasMore()) opening.access = arguments.item();
    if (arguments.hasMore()) opening.share = arguments.item();
    // Kept apart from opening.parent, which is also null when the given object has no native
    // storage.
    const bool isMember = arguments.hasMore();
    if (isMember) opening.parent = storageOf(session, arguments.object());
    if (arguments.anyNull()) return giveInteger(session, 0, true);
    // Only files are asked about, as a member lies in a storage that is open already. This -1 is
    // the function's own return value; given through giveInteger it would read as no_storage_file.
    if (!isMember && refuses(session, "Open")) return -1;   // it reads and makes files
    // KZROI_StorageOpen takes a null parent to mean a file. Without this check the member's name
    // would be used as a path, and the question above would have been passed over.
    if (isMember && !opening.parent) return giveInteger(session, no_native_object);
    return withStorage(session, [&](KZROISTORAGE* storage) { return KZROI_StorageOpen(storage, &opening); });
}

SYSTEM_FUNCTION(fnSTGSaveAs) {
    Arguments arguments(session, count);
    KZROI_STORAGE_COPY copy;
    copy.name = arguments.textOrNull();
    const bool isMember = arguments.hasMore();
    if (isMember) copy.parent = storageOf(session, arguments.object());
    if (arguments.anyNull()) return giveInteger(session, 0, true);
    // As in fnOpenStg, a null parent would turn the member's name into the path of a file.
    if (isMember && !copy.parent) return giveInteger(session, no_native_object);
    return withStorage(session, [&](KZROISTORAGE* storage) { return KZROI_StorageSaveAs(storage, &copy); });
}

SYSTEM_FUNCTION(fnMemberDelete) {
    Arguments arguments(session, count);
    const char* name = arguments.textOrNull();
    if (arguments.anyNull()) return giveInteger(session, 0, true);
    return withStorage(session, [&](KZROISTORAGE* storage) { return KZROI_StorageMemberDelete(storage, name); });
}

SYSTEM_FUNCTION(fnMemberRename) {
    Arguments arguments(session, count);
    const char* name = arguments.textOrNull();
    const char* newName = arguments.textOrNull();
    if (arguments.anyNull()) return giveInteger(session, 0, true);
    return withStorage(session,
                       [&](KZROISTORAGE* storage) { return KZROI_StorageMemberRename(storage, name, newName); });
}

// The answer is the status, so 0 means that the search worked and not that the member is there.
// Whether it exists goes into the variable, which stays as it was on failure.
SYSTEM_FUNCTION(fnMemberExists) {
    Arguments arguments(session, count);
    const char* name = arguments.textOrNull();
    OT_REFPAK* variable = arguments.variable();
    if (arguments.anyNull()) return giveInteger(session, 0, true);
    return withStorage(session, [&](KZROISTORAGE* storage) {
        int32_t exists = 0;
        const int32_t status = KZROI_StorageMemberExists(storage, name, &exists);
        if (!status && variable) ot_assign_ref_bool(session, variable, static_cast<uint16_t>(exists), 0);
        return status;
    });
}

// ---- streams

SYSTEM_FUNCTION(fnstmCreate) {
    KZROISTREAM* stream = nullptr;
    KZROI_StreamCreate(&stream);
    return giveLong(session, stream ? partOf<OpenStorages>(session).streams.add(stream) : 0);
}

SYSTEM_FUNCTION(fnstmDestroy) {
    ob_obinst* object = calledObject(session);
    KZROISTREAM* stream = streamOf(session, object);
    if (!stream) return giveInteger(session, no_native_object);
    end(session, object, partOf<OpenStorages>(session).streams, stream);
    return giveInteger(session, 0);
}

// Closing a stream keeps its name, so this still gives the last one afterwards. A storage loses
// its name when it is closed.
SYSTEM_FUNCTION(KZROI_StreamsysGetName) {
    const KZROISTREAM* stream = streamOf(session, calledObject(session));
    return giveText(session, stream ? stream->name() : "");
}

SYSTEM_FUNCTION(fnCloseStm) {
    return withStream(session, [&](KZROISTREAM* stream) {
        const int32_t status = KZROI_StreamClose(stream);
        // The field refers to the storage object as long as the stream is open. After a failed
        // close it is left alone.
        if (!status) ob_set_obinst_field(session, calledObject(session), OleStreamBase::Storage, nullptr);
        return status;
    });
}

SYSTEM_FUNCTION(fnOpenStm) {
    Arguments arguments(session, count);
    KZROI_STREAM_OPENING opening;
    ob_obinst* storage = arguments.object();
    opening.name = arguments.textOrNull();
    if (arguments.hasMore()) opening.access = arguments.item();
    if (arguments.hasMore()) opening.share = arguments.item();
    if (arguments.anyNull()) return giveInteger(session, 0, true);
    // A storage that isn't found stays null, which KZROISTREAM::open answers with no_storage.
    opening.parent = storageOf(session, storage);
    return withStream(session, [&](KZROISTREAM* stream) {
        const int32_t status = KZROI_StreamOpen(stream, &opening);
        if (!status) ob_set_obinst_field(session, calledObject(session), OleStreamBase::Storage, storage);
        return status;
    });
}

SYSTEM_FUNCTION(fnLength) {
    Arguments arguments(session, count);
    OT_REFPAK* variable = arguments.variable();
    return withStream(session, [&](KZROISTREAM* stream) {
        uint32_t size = 0;
        const int32_t status = KZROI_StreamLength(stream, &size);
        // The size goes into the variable and the status is the answer, so a script must look at
        // the answer first.
        if (!status && variable) ot_assign_ref_long(session, variable, static_cast<int32_t>(size), 0);
        return status;
    });
}

SYSTEM_FUNCTION(fnSeek) {
    Arguments arguments(session, count);
    // Without a second argument the distance counts from origin 0, the start of the stream.
    KZROI_STREAM_PLACE place{arguments.number(), 0};
    if (arguments.hasMore()) place.from = arguments.item();
    if (arguments.anyNull()) return giveInteger(session, 0, true);
    return withStream(session, [&](KZROISTREAM* stream) { return KZROI_StreamSeek(stream, &place); });
}

SYSTEM_FUNCTION(fnRead) {
    Arguments arguments(session, count);
    OT_REFPAK* variable = arguments.variable();
    OB_DATA_NODE* target = variable ? references::target(session, variable) : nullptr;
    // Null unless the variable refers to an array, which then takes the bytes one by one.
    ob_narray* characters = target && target->isArray() ? target->array.get() : nullptr;
    uint32_t wanted = longest_read;
    // A negative length turns into a huge unsigned one and is cut as well: -1 becomes 4294967295
    // and then 32767.
    if (arguments.hasMore()) wanted = std::min(static_cast<uint32_t>(arguments.number()), longest_read);
    if (arguments.anyNull()) return giveInteger(session, 0, true);
    KZROISTREAM* stream = streamOf(session, calledObject(session));
    if (!stream) return giveInteger(session, no_native_object);
    // Frees the blob on each way out, unless release() has handed it to the script's variable.
    const auto free = [session](OB_BLOB* blob) { ob_free_value(session, blob); };
    std::unique_ptr<OB_BLOB, decltype(free)> blob(made(ob_alloc_blob(session, wanted)), free);
    // This byte lies just behind the wanted ones, so ob_alloc_blob has to leave room for it.
    blob->bytes()[wanted] = 0;
    KZROI_STREAM_TRANSFER transfer{wanted, blob->bytes(), 0};
    // The variable is tested first, so that without one nothing is read and the stream's position
    // stays. All failures become -1 here, a closed stream included.
    if (!variable || KZROI_StreamRead(stream, &transfer)) return giveInteger(session, read_failed);
    if (transfer.done == 0) return giveInteger(session, end_of_stream);
    const std::string_view bytes(reinterpret_cast<const char*>(blob->bytes()), transfer.done);
    // The blob itself can go to the variable only when it is full, since it was made for the
    // wanted size. With 32767 wanted and 100 read, assignBlob gets just those 100 bytes.
    if (characters)
        setCharacters(session, characters, bytes);
    else if (variable->type == type_string)
        assignText(session, variable, bytes);
    else if (transfer.done == wanted)
        ot_assign_ref_blob(session, variable, blob.release(), 0);
    else
        assignBlob(session, variable, blob->bytes(), transfer.done);
    return giveInteger(session, static_cast<int32_t>(transfer.done));
}

// The answer is a long, as the number of bytes written isn't held to the limit that fnRead has. A
// negative answer is a failure.
SYSTEM_FUNCTION(fnWrite) {
    Arguments arguments(session, count);
    const std::string_view bytes = bytesOf(session, arguments.cellWithText());
    if (arguments.anyNull()) return giveLong(session, 0, true);
    KZROISTREAM* stream = streamOf(session, calledObject(session));
    if (!stream) return giveLong(session, no_native_object);
    // Reads use the same structure, so its pointer is to bytes that can change. A write just hands
    // them to the stream.
    KZROI_STREAM_TRANSFER transfer{static_cast<uint32_t>(bytes.size()), const_cast<char*>(bytes.data()), 0};
    const int32_t status = KZROI_StreamWrite(stream, &transfer);
    // After a failure the script gets its number, even if some bytes were written before it.
    return giveLong(session, status ? ole::numberOf(status) : static_cast<int32_t>(transfer.done));
}
