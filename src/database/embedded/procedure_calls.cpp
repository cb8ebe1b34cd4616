// Stored procedures that a script calls like functions of its connection.
//
// The driver gets a record for each argument and one for the result. Arguments by reference come back in their records and are
// assigned with the usual conversion. A failure of the database is told by the status of the transaction, as for any statement;
// what can't be passed at all is a run-time error.

#include <cstring>

#include "database/embedded/host_variables.h"
#include "database/memory.h"
#include "database/request.h"
#include "database/statements.h"
#include "foundation/dates/datetime.h"
#include "foundation/decimals/decimal.h"
#include "objmgr/classes/arrays.h"
#include "objmgr/session/session_memory.h"
#include "objmgr/values/arguments.h"
#include "objmgr/values/conversion.h"
#include "objmgr/values/references.h"
#include "objmgr/values/values.h"

using namespace database;
using namespace embedded_sql;

namespace {

constexpr int32_t error_no_procedures = 25006, error_no_arrays = 25007, error_empty_blob = 25008,
                  error_size_exceeded = 25009;
constexpr int32_t longest_text = 32767, moment_size = 44;

// A call while it is prepared: the records, and what they own.
class ProcedureCall {
public:
    ProcedureCall(obThis* session, DBI_TRANS_BLOCK* block, const char* name, const DBI_CALL_ABILITIES& abilities)
        : session_(session), block_(block), name_(name), abilities_(abilities) {
        records_ = newList(block->storage);
    }
    ~ProcedureCall() {
        for (auto* record : itemsOf<DBI_CALL_ARGUMENT>(records_))
            for (void* piece : {record->data, record->nulls, record->lengths}) kzstg_fee(block_->storage, piece);
        shlist_deleteFree(records_);
        kzstg_fee(block_->storage, result_.data);
    }
    ProcedureCall& operator=(ProcedureCall&&) = delete;

    // False when an error was raised.
    bool add(OB_DATA_NODE& argument) {
        const bool byReference = argument.isReference();
        OB_DATA_NODE* value = byReference ? references::target(session_, argument.reference) : &argument;
        if (!value) return false;
        const bool isArray = value->isArray() && !value->isNull();
        if (isArray && !abilities_.arrays) return fail(error_no_arrays);
        if (isArray && !canBePassed(*value)) return fail(error_dll_argument);
        if (value->isClassType() && value->style() == ptr_style) return fail(error_dll_argument);
        auto* record = piece<DBI_CALL_ARGUMENT>(block_->storage);
        if (!shlist_insert(records_, record)) throw std::bad_alloc();
        record->type = typeOf(value->type);
        record->byReference = byReference;
        record->indicator = value->isNull() ? indicator_null : 0;
        if (isArray) return takeArray(*record, *value->array);
        return value->isNull() ? takeEmpty(*record) : take(*record, *value);
    }

    void setResult(uint16_t type) {
        if (!type) return;
        result_.type = typeOf(type);
        result_.size = std::max(sizeOf(result_.type), moment_size);
        if (!sizeOf(result_.type)) result_.size = longest_text;
        result_.data = allocate(static_cast<uint32_t>(result_.size));
    }

    void run() { callProcedure(block_, name_, records_, result_.data ? &result_ : nullptr); }

    void assignOutputs(OB_DATA_NODE* arguments) const {
        OB_DATA_NODE* argument = arguments;
        for (auto* record : itemsOf<DBI_CALL_ARGUMENT>(records_)) {
            if (record->byReference && record->isArray) {
                takeItemsBack(*record, *references::target(session_, argument->reference)->array);
            } else if (record->byReference) {
                int32_t indicator = record->indicator;
                DBI_SELECT_ITEM item = {record->data, &indicator, record->length, record->type, {}, true, 0};
                const uint16_t flags = 0;
                OB_DATA_NODE target = *argument;
                target.type = references::target(session_, argument->reference)->type;
                Outputs(session_, &target, &flags, 1).assign(&item);
            }
            ++argument;
        }
    }

    void giveResult(uint16_t type) const;

private:
    bool fail(int32_t error) const { return _rt_formatted_error(session_, error, name_), false; }
    void* allocate(uint32_t size) const {
        void* data = kzstg_alc(block_->storage, size, block_->statementPool);
        return data ? std::memset(data, 0, size) : throw std::bad_alloc();
    }
    bool takeEmpty(DBI_CALL_ARGUMENT& record) const {
        record.length = std::max(sizeOf(record.type), moment_size);
        record.data = allocate(static_cast<uint32_t>(record.length));
        return true;
    }
    bool take(DBI_CALL_ARGUMENT& record, OB_DATA_NODE& value) const {
        if (value.type == type_blob) return takeBlob(record, value.blob);
        if (const int32_t size = sizeOf(record.type)) {
            takeEmpty(record);
            const bool inCell = value.isClassType() || arrays::isPlainNumber(value.type);
            std::memcpy(record.data, inCell ? &value.value : ot_get_valptr(session_, &value),
                        static_cast<size_t>(size));
            if (value.type == type_decimal) record.precision = MagnitudeOfDecimal(static_cast<SH_DEC*>(record.data));
            return true;
        }
        char single[2] = {static_cast<char>(value.character), 0};
        const char* text =
            value.type != type_character ? static_cast<const char*>(ot_get_valptr(session_, &value)) : single;
        char* characters = value.isArray() ? ot_get_string_from_chararray(session_, value.array) : nullptr;
        if (characters) text = characters;
        record.length = static_cast<int32_t>(std::strlen(text) + 1);
        record.data =
            std::memcpy(allocate(static_cast<uint32_t>(record.length)), text, static_cast<size_t>(record.length));
        ob_free_value(session_, characters);
        return true;
    }
    // ---- arrays: their items lie one after the other, with a mark for each null and a length for each

    static bool canBePassed(const OB_DATA_NODE& array) {
        const bool isValue = array.type >= type_integer && array.type <= type_datetime && array.type != type_any &&
                             array.type != type_blob;
        return isValue && array.array && array.array->dimensions <= 1;
    }
    static void mark(void* marks, uint32_t width, uint32_t item, uint32_t value) {
        std::memcpy(static_cast<char*>(marks) + size_t{item} * width, &value, width);
    }
    const void* dataOf(OB_DATA_NODE& item) const {
        return arrays::isPlainNumber(item.type) ? &item.value : ot_get_valptr(session_, &item);
    }
    bool takeArray(DBI_CALL_ARGUMENT& record, ob_narray& array) const {
        const uint32_t count = array.itemCount();
        auto width = static_cast<size_t>(sizeOf(record.type));
        if (width > sizeof(double)) width = moment_size;   // also decimals
        const bool isText = !width;
        for (uint32_t i = 0; isText && i < count; ++i)
            if (!array.cellAt(i)->isNull())
                width = std::max(width, std::strlen(static_cast<const char*>(dataOf(*array.cellAt(i)))));
        width += isText;
        const size_t size = width * count;
        if (abilities_.limitsArrays ? size > abilities_.maximumArray : size > INT32_MAX) {
            _rt_formatted_error(session_, error_size_exceeded, "array", static_cast<long>(abilities_.maximumArray),
                                static_cast<long>(size), name_);
            return false;
        }
        record.isArray = true;
        record.itemCount = count;
        record.length = static_cast<int32_t>(width);
        record.data = allocate(static_cast<uint32_t>(std::max(size, width)));
        const uint32_t markWidth = abilities_.nullArrays ? std::min(abilities_.nullIndicatorWidth, 4u) : 0,
                       lengthWidth = abilities_.lengthArrays ? std::min(abilities_.lengthWidth, 4u) : 0;
        if (markWidth) record.nulls = allocate((count + 1) * markWidth);
        if (lengthWidth) record.lengths = allocate((count + 1) * lengthWidth);
        for (uint32_t i = 0; i < count; ++i) {
            OB_DATA_NODE& item = *array.cellAt(i);
            if (lengthWidth) mark(record.lengths, lengthWidth, i, static_cast<uint32_t>(width));
            if (item.isNull()) {
                if (markWidth) mark(record.nulls, markWidth, i, UINT32_MAX);
                continue;
            }
            const auto* data = static_cast<const char*>(dataOf(item));
            std::memcpy(static_cast<char*>(record.data) + i * width, data,
                        isText ? std::strlen(data) : static_cast<size_t>(sizeOf(record.type)));
        }
        return true;
    }
    void takeItemsBack(const DBI_CALL_ARGUMENT& record, ob_narray& array) const {
        const uint32_t markWidth = record.nulls ? std::min(abilities_.nullIndicatorWidth, 4u) : 0;
        for (uint32_t i = 0; i < std::min(record.itemCount, array.itemCount()); ++i) {
            uint32_t isNull = 0;
            const uint32_t all = markWidth < 4 ? (1u << 8 * markWidth) - 1 : UINT32_MAX;
            if (markWidth)
                std::memcpy(&isNull, static_cast<const char*>(record.nulls) + size_t{i} * markWidth, markWidth);
            int32_t indicator = markWidth && isNull == all ? indicator_null : 0;
            DBI_SELECT_ITEM item = {static_cast<char*>(record.data) + i * size_t(record.length),
                                    &indicator,
                                    record.length,
                                    record.type,
                                    {},
                                    true,
                                    0};
            OB_DATA_NODE target = {};
            target.type = array.type.handle;
            target.reference = ot_build_simple_refpak(session_, array.cellAt(i), no_group);
            const uint16_t flags = output_packet_is_ours;
            const Outputs outputs(session_, &target, &flags, 1);
            outputs.assign(&item);
            outputs.release();
        }
    }

    bool takeBlob(DBI_CALL_ARGUMENT& record, OB_BLOB* blob) const {
        if (!abilities_.blobs) return fail(error_dll_argument);
        if (!blob || !blob->length) return fail(error_empty_blob);
        if (abilities_.limitsBlobs && blob->length > abilities_.maximumBlob) {
            _rt_formatted_error(session_, error_size_exceeded, "blob", static_cast<long>(abilities_.maximumBlob),
                                static_cast<long>(blob->length), name_);
            return false;
        }
        const uint32_t size = blob->length + static_cast<uint32_t>(sizeof *blob);
        record.length = static_cast<int32_t>(size);
        record.data = std::memcpy(allocate(size), blob, size);
        return true;
    }

    obThis* session_;
    DBI_TRANS_BLOCK* block_;
    const char* name_;
    const DBI_CALL_ABILITIES& abilities_;
    SH_LIST* records_;
    DBI_CALL_RESULT result_ = {};
};

void ProcedureCall::giveResult(uint16_t type) const {
    if (!result_.data) return;
    const bool isNull = result_.indicator == indicator_null;
    OB_DATA_NODE cell = {};
    const auto give = [&](uint32_t value, uint16_t flags) {
        cell.set(value, flags | (isNull ? cell_null : 0), type);
        ot_set_return_val(session_, &cell);
    };
    const auto address = [](void* data) { return static_cast<uint32_t>(reinterpret_cast<uintptr_t>(data)); };
    uint32_t word = 0;
    switch (type) {
    case type_double: return ot_set_return_double(session_, static_cast<double*>(result_.data), isNull);
    case type_decimal:
        return ot_set_return_dec(session_, ob_dup_dec(session_, static_cast<SH_DEC*>(result_.data)), isNull);
    case type_date:
    case type_time:
    case type_datetime: return give(address(ob_dup_time(session_, static_cast<SH_TIME*>(result_.data))), pointer_flags);
    case type_string: return give(address(ob_dup_string(session_, static_cast<char*>(result_.data))), pointer_flags);
    case type_real: std::memcpy(&word, result_.data, sizeof word); return give(word, float_flags);
    case type_long:
    case type_unsignedlong: std::memcpy(&word, result_.data, sizeof word); return give(word, long_flags);
    case type_character: word = *static_cast<uint8_t*>(result_.data); return give(word, short_flags);
    default: std::memcpy(&word, result_.data, sizeof(uint16_t)); return give(word, short_flags);
    }
}

}   // namespace

int32_t ot_run_rpcfunccall(obThis* session, ob_obinst* transaction, OB_GROUP*, ob_class_hndl, const char* name,
                           OB_DATA_NODE* arguments, int32_t argumentCount, ob_proto_entry* prototype,
                           const char* alias) {
    return withinMemory(session, 0, [&] {
        const RTDB_TRANS_ENTRY* entry = find(session, transaction);
        if (!entry) return rt_error(session, error_not_connected), 0;
        DBI_TRANS_BLOCK* block = entry->block;
        DBI_CALL_ABILITIES abilities = {};
        block->argument2 = &abilities;
        if (!query(block, DBI_REQUEST::procedure_abilities))
            return _rt_formatted_error(session, error_no_procedures, name), 0;
        ProcedureCall call(session, block, alias ? alias : name, abilities);
        for (int32_t i = 0; i < argumentCount; ++i)
            if (!call.add(arguments[i])) return 0;
        const uint16_t type = prototype->proto->return_type;
        if (type == type_blob) return _rt_formatted_error(session, error_dll_argument, name), 0;
        call.setResult(type);
        call.run();
        succeeded(session, block, transaction, false);
        call.giveResult(type);
        call.assignOutputs(arguments);
        return 1;
    });
}
