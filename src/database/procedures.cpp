// How scripts declare the stored procedures of a database, for tools.

#include <cstdio>
#include <string>

#include "database/catalogue.h"
#include "database/memory.h"
#include "database/request.h"
#include "database/sql_text.h"
#include "database/statements.h"
#include "foundation/text/storage_text.h"
#include "platform/within_memory.h"

using namespace database;

namespace {

// The code lists a database's stored procedures by name and writes the script declaration of a
// single one. Both requests go through `eachProcedure`, which fetches the directory, hands the
// records to a callback until that returns something else than 0, and frees the directory
// afterwards. They compare and print the same `qualifiedName`, so a line of the listing, without
// its line end, is the name to ask a declaration for. A declaration joins the words for the types
// with the alias that the database knows the procedure by, and the alias can also be built alone.
const char* typeWord(DBI_TYPE_CODE type) {
    switch (type) {
    case dbi_double: return "double ";
    case dbi_decimal: return "decimal ";
    case dbi_long:
    case dbi_short:
    case dbi_small:
    case dbi_ushort:
    case dbi_ulong:
    case dbi_long_cell: return "long ";
    case dbi_date: return "date ";
    case dbi_time: return "time ";
    case dbi_datetime: return "datetime ";
    case dbi_blob: return "blob ";
    case dbi_real: return "real ";
    case dbi_char:
    case dbi_varchar:
    case dbi_string:
    case dbi_timestamp:
    case dbi_bit:
    // These go to scripts as text, and so does a code that the switch doesn't list. Each word ends
    // in a blank, because the name of an argument or function is appended directly.
    case dbi_money: break;
    }
    return "string ";
}

// With its owner, unless that is who is connected.
std::string qualifiedName(const DBI_TRANS_BLOCK* block, const DBI_PROCEDURE* procedure) {
    const std::string owner = procedure->owner ? procedure->owner : "";
    // The comparison is exact, with case. Connected as "kim", "kim.pay" is listed as "pay" and
    // "lee.pay" in full; a record without an owner counts as own.
    const bool own = owner.empty() || owner == (block->user ? block->user : "");
    return own ? procedure->name : owner + "." + procedure->name;
}

// As the database needs it, and within double quotes of a script: "~" stands before each delimiter.
std::string quotedName(DBI_TRANS_BLOCK* block, const char* name) {
    const char delimiter = block->delimiter ? block->delimiter : '"';
    std::string out;
    for (const char character : delimitedWord(block, name)) {
        // With '"' as the delimiter, a word "my proc" in such quotes becomes ~"my proc~", which
        // can stand inside the quoted ALIAS text without ending it.
        if (character == delimiter) out += '~';
        out += character;
    }
    return out;
}

// The owner is a parameter of its own because DBI_BuildRPCAlias takes it from its caller. Null or
// empty leaves the name alone.
std::string aliasOf(DBI_TRANS_BLOCK* block, const char* owner, const DBI_PROCEDURE* procedure) {
    const std::string before = owner && *owner ? quotedName(block, owner) + "." : "";
    return before + quotedName(block, procedure->name);
}

// Empty after a failure of the database.
std::string declarationOf(DBI_TRANS_BLOCK* block, DBI_PROCEDURE* procedure) {
    SH_LIST* arguments = nullptr;
    block->describesProcedure = true;
    DBI_ProcDescribe(block, procedure, &arguments);
    // The flag holds for this one call, so it must be taken back before a return.
    block->describesProcedure = false;
    block->columns = nullptr;
    if (block->databaseCode) return {};
    std::string text =
        procedure->returnsValue ? std::string("function ") + typeWord(procedure->returnType) : "subroutine ";
    text += std::string(procedure->name) + "(";
    const char* separator = "";
    for (auto* argument : itemsOf<DBI_PROCEDURE_ARGUMENT>(arguments)) {
        // For a long `id` and an output varchar `note` of a subroutine `p` the text grows to
        // "subroutine p(long id,ref string note".
        text.append(separator).append(argument->isOutput ? "ref " : "").append(typeWord(argument->type));
        text += argument->name;
        separator = ",";
        // The name is a piece of its own. It goes once it is copied into the text, since the list
        // that leads to it is deleted next.
        kzstg_fee(block->storage, argument->name);
    }
    if (arguments) shlist_deleteFree(arguments);
    return text + ") RPCFUNC ALIAS FOR \"" + aliasOf(block, procedure->owner, procedure) + "\"";
}

// All procedures, which `work` gets one after the other until it returns something else than 0.
template <class Work>
int32_t eachProcedure(DBI_TRANS_BLOCK* block, intptr_t kind, Work work) {
    SH_LIST* procedures = nullptr;
    DBI_ProcInfo(block, &procedures, kind);
    if (block->databaseCode) return block->databaseCode;
    const int32_t result = withinMemory(procedure_buffer_too_small, [&] {
        for (auto* procedure : itemsOf<DBI_PROCEDURE>(procedures))
            if (const int32_t ended = work(procedure)) return ended;
        return 0;
    });
    // Behind the walk, so that an early end frees the directory too. Records are gone after this:
    // a callback must copy what it wants to keep.
    DBI_DeleteProcDir(block->storage, procedures);
    return result;
}

}   // namespace

KZ_API int32_t DBI_PubProcList(DBI_TRANS_BLOCK* block, char* buffer, int32_t size) {
    size_t length = 0;
    if (size > 0) buffer[0] = 0;
    return eachProcedure(block, 0, [&](DBI_PROCEDURE* procedure) {
        const std::string line = qualifiedName(block, procedure) + "\r\n";
        // The sum must stay below the size to leave room for the closing zero. With size 10, "abc"
        // takes 5 bytes with its line end; a second such line makes 10 and is refused, while the
        // first stays in the buffer. A negative size counts as 0 instead of becoming huge.
        if (length + line.size() >= static_cast<size_t>(std::max(size, 0))) return procedure_buffer_too_small;
        std::memcpy(buffer + length, line.c_str(), line.size() + 1);
        length += line.size();
        return 0;
    });
}

KZ_API int32_t DBI_PubProcRPCSyntax(DBI_TRANS_BLOCK* block, const char* name, char* buffer, int32_t size) {
    // Ends the walk once the declaration is written, as 0 would go on to the next procedure. The
    // caller gets 0 for it.
    constexpr int32_t done = -1;
    if (size > 0) buffer[0] = 0;
    const int32_t result = eachProcedure(block, 2, [&](DBI_PROCEDURE* procedure) -> int32_t {
        if (qualifiedName(block, procedure) != name) return 0;
        const std::string declaration = declarationOf(block, procedure);
        // A declaration has at least its first word, so an empty one means that the database code
        // is set.
        if (declaration.empty()) return block->databaseCode;
        if (declaration.size() >= static_cast<size_t>(std::max(size, 0))) return procedure_buffer_too_small;
        std::memcpy(buffer, declaration.c_str(), declaration.size() + 1);
        return done;
    });
    // A 0 from the walk means that no name matched.
    return result == done ? 0 : result ? result : procedure_not_found;
}

KZ_API int32_t DBI_BuildRPCAlias(DBI_TRANS_BLOCK* block, const char* owner, DBI_PROCEDURE* procedure, char** text) {
    return withinMemory(0, [&] {
        const std::string extended = (*text ? *text : "") + aliasOf(block, owner, procedure);
        // The copy is made before the old text goes, so without one `*text` stays as it was.
        if (char* copy = kzstg_strdup(block->storage, extended.c_str(), nullptr)) {
            kzstg_fee(block->storage, *text);
            *text = copy;
        }
        return 0;
    });
}

// Frees the two texts of each record before the list, which is the only way to reach them.
KZ_API int32_t DBI_DeleteProcDir(STG_CONTEXT* storage, SH_LIST* procedures) {
    for (auto* procedure : itemsOf<DBI_PROCEDURE>(procedures)) {
        kzstg_fee(storage, procedure->name);
        kzstg_fee(storage, procedure->owner);
    }
    if (procedures) shlist_deleteFree(procedures);
    return 0;
}
