// The class TraceFile of scripts, which gives one record after the other as an object.
//
// It has a reader from the first `Open` to `Close`, whether the file could be opened or not.

#include "class_fields.h"
#include "debug/tracing/answers.h"
#include "debug/tracing/trace_names.h"
#include "objmgr/instances/instance_fields.h"
#include "objmgr/instances/instances.h"
#include "objmgr/values/assignment.h"

using namespace sysfunc;
using namespace tracing;

namespace {

// What a script's object keeps between calls. Open creates it with new and binds it to the object;
// Close deletes it, or lostObject does. It must therefore not live on the stack, and nothing may
// touch it after lostObject.
class TraceFile final : public ScriptBoundObject {
public:
    ob_class_hndl scriptClass() const override { return system_classes::TraceFile::class_code; }

    Reader reader;
    std::unique_ptr<Names> names;   // null when a library is missing
    std::string fileName;
    // Stays at done until NextActivity finds no further record. The results of Open go to the
    // script directly and are not kept here.
    int32_t lastResult = done;

private:
    void lostObject() override { delete this; }
};

TraceFile* current(obThis* session) {
    return bound_objects::current<TraceFile>(session);
}

// Only a file that is open tells of itself.
const Reader* openReader(obThis* session) {
    const TraceFile* file = current(session);
    return file && file->reader.isOpen() ? &file->reader : nullptr;
}

// The name of the file is kept only once the reader has opened it. When the names can't be had,
// the reader stays open all the same: records can still be read, and fill leaves their names
// empty.
int32_t open(obThis* session, TraceFile& file, const std::string& name) {
    const int32_t result = file.reader.open(name.c_str());
    if (result != done) return result;
    file.fileName = name;
    file.names = Names::of(session, file.reader);
    // Names::of has read the library and group tables through the same reader, so it is set back
    // before the first record is asked for.
    file.reader.reset();
    return file.names ? int32_t{done} : int32_t{libraries_missing};
}

// ---- records as objects

ob_class_hndl classFor(const Record& record) {
    // Must agree with fill, which sets the fields of the class chosen here. Creation and
    // destruction share one class and differ in the kind and phase fields. A kind without a case
    // ends at the class for garbage collection.
    switch (record.kind) {
    case trace_routine: return system_classes::TraceRoutine::class_code;
    case trace_line: return system_classes::TraceLine::class_code;
    case trace_sql: return system_classes::TraceESQL::class_code;
    case trace_create:
    case trace_destroy: return system_classes::TraceObject::class_code;
    case trace_user: return system_classes::TraceUser::class_code;
    case trace_error: return system_classes::TraceError::class_code;
    case trace_label: return system_classes::TraceBeginEnd::class_code;
    case trace_collection: break;
    }
    return system_classes::TraceGarbageCollect::class_code;
}

// Sets the fields of an object by their place: each call fills the next one, beginning with 0. The
// order of calls must be that of the fields in the class, and a field without a value still needs
// a call, or those after it move up by one.
class Fields {
public:
    Fields(obThis* session, ob_obinst* object) : session_(session), object_(object) {}

    void integer(int32_t value) { ob_set_int_field(session_, object_, next_++, value); }
    void longNumber(int32_t value) { ob_set_long_field(session_, object_, next_++, value); }
    void unsignedLong(uint32_t value) { ob_set_ulong_field(session_, object_, next_++, value); }
    void seconds(SH_DEC value) {
        ot_assign_lvalue_dec(session_, ob_get_field_data(session_, object_, next_++), &value, 0);
    }
    void text(std::string_view value) {
        // The view may belong to a temporary string, such as a name made for this one call, so the
        // field gets a copy from newText.
        char* copy = newText(session_, value.size());
        std::copy(value.begin(), value.end(), copy);
        OB_DATA_NODE cell = {{nearAddress(copy)}, pointer_flags, type_string};
        ob_set_field(session_, object_, next_++, &cell);
    }

private:
    obThis* session_;
    ob_obinst* object_;
    uint32_t next_ = 0;
};

// Kind, phase and time fill places 0 to 2 for each record; the rest depends on the kind. Missing
// names give empty texts and 0 but never leave out a call, so the places stay the same with and
// without libraries.
void fill(Fields& out, const Record& record, const TraceFile& file) {
    out.integer(record.kind);
    out.integer(record.phase);
    out.seconds(secondsOf(record.time, file.reader.header().ticksPerSecond));
    Names* names = file.names.get();
    switch (record.kind) {
    case trace_routine:
        // Types of the system have no library to show, and a routine of class_of_functions has no
        // class to show. Its signature is asked for in either case.
        out.text(names && !isOfSystem(record.type) ? names->library(record.group) : "");
        out.text(names && record.type != class_of_functions ? names->qualifiedClass(record.group, record.type) : "");
        out.text(names ? names->signature(record.group, record.type, record.row, true) : "");
        out.integer(names && names->isEvent(record.group, record.type, record.row));
        out.unsignedLong(record.value);
        break;
    case trace_line: out.unsignedLong(record.value); break;
    case trace_sql: out.text(nameOfStatement(record.value)); break;
    case trace_create:
    case trace_destroy:
        out.text(names && !isOfSystem(record.type) ? names->library(record.group) : "");
        out.text(names ? names->qualifiedClass(record.group, record.type) : "");
        out.unsignedLong(record.value);
        break;
    case trace_user:
    case trace_error:
        // The text comes before the number here, although the file has the number first. The cast
        // gives the script back its sign: FFFFFFFF in the file becomes -1.
        out.text(record.text);
        out.longNumber(static_cast<int32_t>(record.value));
        break;
    case trace_label: out.text(record.text); break;
    case trace_collection: break;
    }
}

}   // namespace

SYSTEM_FUNCTION(traceFile_Open) {
    if (session->runtime_flags & runtime_no_traces) return giveResult(session, switched_off);
    Arguments arguments(session, count);
    const std::string name(arguments.text());
    if (arguments.anyNull()) return giveResult(session, 0, true);
    // One object has one file at a time. As the TraceFile is bound before the file is opened, this
    // also holds after an Open that failed: the script has to call Close before it tries again.
    if (current(session)) return giveResult(session, file_is_open);
    auto* file = new TraceFile;
    file->bind(session, calledObject(session));
    return giveResult(session, open(session, *file, name));
}

SYSTEM_FUNCTION(traceFile_Close) {
    TraceFile* file = current(session);
    delete file;
    return giveResult(session, file ? int32_t{done} : int32_t{file_not_open});
}

SYSTEM_FUNCTION(traceFile_Reset) {
    TraceFile* file = current(session);
    if (!file || !file->reader.isOpen()) return giveResult(session, file_not_open);
    file->reader.reset();
    return giveResult(session, done);
}

SYSTEM_FUNCTION(traceFile_GetLastError) {
    const TraceFile* file = current(session);
    return giveResult(session, file ? file->lastResult : int32_t{file_not_open});
}
SYSTEM_FUNCTION(traceFile_GetNumberOfActivities) {
    const Reader* reader = openReader(session);
    return giveLong(session, reader ? reader->header().recordCount : 0);
}
SYSTEM_FUNCTION(traceFile_GetFileName) {
    // openReader gives a reader only when there is a current TraceFile, so the second lookup can't
    // be null.
    return giveText(session, openReader(session) ? current(session)->fileName : "");
}
SYSTEM_FUNCTION(traceFile_GetApplicationName) {
    const Reader* reader = openReader(session);
    return giveText(session, reader ? reader->application() : "");
}
SYSTEM_FUNCTION(traceFile_GetCollectionTime) {
    const Reader* reader = openReader(session);
    // The skew is counted in ticks, so it needs the ticks per second beside it to become a time.
    // Without an open file both are 0, and the last argument tells that there is no value.
    return giveSeconds(session, reader ? reader->header().skew : 0, reader ? reader->header().ticksPerSecond : 0,
                       !reader);
}

SYSTEM_FUNCTION(traceFile_NextActivity) {
    constexpr ob_class_hndl record_class = system_classes::TraceActivityNode::class_code;
    TraceFile* file = current(session);
    // No TraceFile and no further record look the same from here on: the script gets a null
    // object. Only in the second case is there a place to keep end_of_trace.
    const std::optional<Record> record = file ? file->reader.next() : std::nullopt;
    if (!record) {
        if (file) file->lastResult = end_of_trace;
        // A null object still needs a class, and without a record there is no kind to choose one
        // by, so the general class for activities is given.
        return giveObject(session, nullptr, record_class);
    }
    const ob_class_hndl type = classFor(*record);
    ob_obinst* object = ob_create_obinst(session, {session->typedef_group_id, type});
    // Without an object there is nothing to fill, and no result is handed over.
    if (!object) return 0;
    Fields fields(session, object);
    fill(fields, *record, *file);
    return giveObject(session, object, type);
}
