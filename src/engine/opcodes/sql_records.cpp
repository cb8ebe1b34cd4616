#include "engine/opcodes/sql_records.h"

namespace {

bool lies(const OB_CONPOOL* constants, uint32_t position, uint64_t length) {
    return (position & position_bits) + length <= constants->dataUsed;
}

}   // namespace

const RTDB_STATEMENT* sql_records::statementAt(const OB_CONPOOL* constants, uint32_t position) {
    const auto* statement = constantOf<RTDB_STATEMENT>(constants, position & position_bits, constant_db_statement);
    constexpr uint64_t place_size = 2 * sizeof(uint16_t);
    const bool isSound = statement && !statement->group && lies(constants, statement->text, 1) &&
                         lies(constants, statement->name, 1) &&
                         lies(constants, statement->placeholders, statement->inputCount * place_size);
    return isSound ? statement : nullptr;
}

const RTDB_RESULT* sql_records::resultAt(const OB_CONPOOL* constants, uint32_t position) {
    const auto* result = constantOf<RTDB_RESULT>(constants, position & position_bits, constant_db_statement);
    const bool isSound = result && (!result->count || result->flags) &&
                         lies(constants, result->flags, result->count * uint64_t{sizeof(uint16_t)});
    return isSound ? result : nullptr;
}

const uint16_t* sql_records::flagsOf(const OB_CONPOOL* constants, const RTDB_RESULT& result) {
    return constants->at<const uint16_t>(result.flags & position_bits);
}
