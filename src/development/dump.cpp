// Printing groups, their classes and their code (dump.h).

#include "development/dump.h"

#include <cstdio>
#include <cstring>
#include <string>

#include "engine/opcodes/opcodes.h"
#include "foundation/process/trace.h"
#include "objmgr/classes/class_records.h"
#include "objmgr/classes/classes.h"
#include "objmgr/groups/group_table.h"
#include "objmgr/groups/groups.h"
#include "objmgr/groups/name_tables.h"
#include "objmgr/session/session_memory.h"
#include "objmgr/values/arguments.h"
#include "platform/within_memory.h"

namespace {

constexpr const char* reference_labels[] = {"Direct reference", "Global reference", "Argument reference",
                                            "Argument reference (read-only)"};
constexpr const char* slot_labels[] = {"Class",     "Enum",      "Init_Source",   "Indirect",
                                       "Var_Block", "Inherited", "<UNKNOWN!!!!>", "<UNKNOWN!!!!>"};
constexpr const char* cell_labels[] = {"CLASS",    "INT",    "LONG", "FLOAT", "DOUBLE", "DEC",   "STRING",
                                       "BOOL",     "ANY",    "UINT", "ULONG", "BINARY", "DATE",  "TIME",
                                       "DATETIME", "CURSOR", "PROC", "BASIC", "CHAR",   "HANDLE"};

const char* kindWord(const OB_GLBSYM_ENTRY& symbol) {
    constexpr const char* words[] = {"variable", "class", "function"};
    return symbol.kind() < std::size(words) ? words[symbol.kind()] : "<unknown>";
}

uint32_t flagPair(const OB_LOOKUP_ENTRY& entry) {
    return entry.cell.flags >> 6 & 3;
}

template <class Visit>
void forEachEntry(const OB_LOOKSYM& table, Visit visit) {
    for (uint32_t i = 0; table.lookup && i < table.lookup->count; ++i)
        if (const OB_LOOKUP_ENTRY& entry = table.lookup->entries[i]; entry.isInUse()) visit(i, entry);
}

class Dump {
public:
    Dump(obThis* session, OB_GROUP* group) : session_(session), group_(group), types_(group->types) {}

    void all() {
        TRACE(dump_headers, "****** Global Symbols ******\n");
        for (uint32_t i = 0; group_->globals && i < group_->globals->count; ++i) {
            const OB_GLBSYM_ENTRY& symbol = group_->globals->entries[i];
            constexpr const char* labels[] = {"Global Reference to", "Global Declaration of", "<unknown>", "<unknown>"};
            TRACE(dump_headers, "%s %s %s\n", labels[symbol.scope()], kindWord(symbol),
                  textIn(group_->constants, symbol.name));
        }
        TRACE(dump_headers, "****** Shared Symbol Table ******\n");
        names(group_->sharedVariables, "Shared symbel table constant pool", dump_headers);
        dumpConstants(group_->constants, group_->constants, "group constant pool", dump_headers);
        if (!types_) return;   // only the header is loaded
        typeSymbols();
        dumpConstants(types_->classTexts, types_->classTexts, "typedef constant pool", dump_headers);
        dumpConstants(types_->argumentTexts, types_->classTexts, "typedef argument constant pool", dump_headers);
        TRACE(dump_headers, "****** Type details ******\n");
        if (!types_->descriptor || !types_->descriptor->usedSlots) TRACE(dump_classes, "<none>\n");
        for (uint32_t i = 0; types_->descriptor && i < types_->descriptor->usedSlots; ++i) {
            const ob_class_slot& slot = types_->descriptor->slots[i];
            if (!slot.isInUse()) continue;
            if (slot.kind() == slot_class)
                type(types_->descriptor->entries[i], slot);
            else
                TRACE(dump_headers, "%s %s\n", slot_labels[slot.kind()], nameOf(slot.handle));
        }
    }

    void routine(const ob_class_entry& entry, const ob_proto& prototype, const ob_routine* routine, int32_t id) {
        const char *kind = prototype.isEvent() ? "Event" : "Function", *type = nameOf(entry.slot->handle),
                   *name = textIn(types_->classTexts, prototype.name);
        TRACE(id, "%s %s::%s()\n", kind, type, name);
        {
            TraceIndent indent(session_->trace_ctx);
            source(routine, id);
            if (routine && routine->pcode)
                body(*routine, id);
            else
                TRACE(id, "No routine body.\n");
        }
        TRACE(id, "End of %s %s::%s()\n", kind, type, name);
    }

private:
    const char* nameOf(ob_class_hndl type) {
        const char* name = ob_class_name_not_indirect(session_, {group_->id, type});
        return name ? name : "";
    }

    void names(const OB_LOOKSYM& table, const char* title, int32_t id) {
        forEachEntry(table, [&](uint32_t, const OB_LOOKUP_ENTRY& entry) {
            TRACE(id, "%s to %s\n", reference_labels[flagPair(entry)], textIn(table.names, entry.name));
        });
        TraceIndent indent(session_->trace_ctx);
        dumpConstants(table.names, table.names, title, id);
    }

    void typeSymbols() {
        TRACE(dump_headers, "****** Type symbol table ******\n");
        if (!types_->types.lookup || !types_->types.lookup->count) TRACE(dump_classes, "<none>\n");
        forEachEntry(types_->types, [&](uint32_t i, const OB_LOOKUP_ENTRY& entry) {
            const uint32_t form = flagPair(entry), target = entry.target();
            if (form == 1 && group_->globals && target < group_->globals->count) {
                const OB_GLBSYM_ENTRY& symbol = group_->globals->entries[target];
                TRACE(dump_headers, "(%04x)* Indirect through %d for %s %s\n", i | 0x8000, target, kindWord(symbol),
                      textIn(group_->constants, symbol.name));
            } else if (form == 0 || form == 2) {
                const ob_class_slot* slot = types_->descriptor && target < types_->descriptor->usedSlots
                                                ? types_->descriptor->slots + target
                                                : nullptr;
                if (slot && slot->isInUse())
                    TRACE(dump_headers, "(%x)  %s %s\n", slot->handle, nameOf(slot->handle), slot_labels[slot->kind()]);
                else
                    TRACE(dump_headers, "(%04x) Unused class entry.\n", i);
            }
        });
    }

    void type(const ob_class_entry& entry, const ob_class_slot& slot) {
        const ob_class_def& definition = *entry.definition;
        TRACE(dump_classes, "Class %s  Super(%x) Nested(%x) %s\n", nameOf(slot.handle), definition.super,
              definition.nested, slot.flags & slot_autoinstantiate ? "Autoinstantiate" : "");
        TraceIndent indent(session_->trace_ctx);
        TRACE(dump_classes, "Num instance Image\t: %d\n", definition.imageCount);
        TRACE(dump_classes, "Num vtab routs\t\t: %d\n", definition.rowCount);
        TRACE(dump_classes, "Num prototypes\t\t: %d\n", definition.prototypeCount);
        TRACE(dump_classes, "Num functions\t\t: %d\n", definition.functionCount);
        TRACE(dump_classes, "Num events\t\t\t: %d\n", definition.eventCount);
        TRACE(dump_classes, "****** Instance Image ******\n");
        {
            TraceIndent cells(session_->trace_ctx);
            for (uint32_t i = 0; entry.image && i < definition.imageCount; ++i) {
                const uint16_t type = entry.image[i].type;
                TRACE(dump_classes, "%i: %s\n", i, cell_labels[type < std::size(cell_labels) ? type : 0]);
            }
        }
        TRACE(dump_classes, "****** Fields ******\n");
        members(entry.fields, "%s to %s, field id: %d\n", "Field symbol table constant pool");
        TRACE(dump_classes, "****** Modules ******\n");
        members(entry.modules, "%s to %s, module id: %d\n", "Module symbol table constant pool");
        TRACE(dump_classes, "****** Prototypes ******\n");
        if (!definition.prototypeCount) TRACE(dump_classes, "<none>\n");
        for (uint32_t i = 0; i < definition.prototypeCount; ++i)
            TRACE(dump_classes, "%s\n", describe(*entry.protos[i].proto, i).c_str());
        routines(entry);
    }

    void members(const OB_LOOKSYM& table, const char* line, const char* title) {
        forEachEntry(table, [&](uint32_t i, const OB_LOOKUP_ENTRY& entry) {
            if (flagPair(entry))
                TRACE(dump_classes, "Wrong symbol type\n");
            else
                TRACE(dump_classes, line, reference_labels[0], textIn(table.names, entry.name), i);
        });
        dumpConstants(table.names, table.names, title, dump_classes);
    }

    std::string describe(const ob_proto& prototype, uint32_t index) {
        const OB_CONPOOL *texts = types_->classTexts, *arguments = types_->argumentTexts;
        std::string line = std::string(textIn(texts, prototype.name)) + " ";
        const auto add = [&](const char* label, auto value) { line += label + ("(" + std::to_string(value) + ") "); };
        if (prototype.return_type) line += std::string("(") + returnType(prototype.return_type) + ") ";
        const std::string library = textIn(arguments, prototype.library);
        switch (prototype.kind()) {
        case routine_script:
            add("RoutId", prototype.routine_id == ob_routine_id::none ? 65535 : routineIndexOf(prototype.routine_id));
            break;
        case routine_dll: line += "Dll(" + library + ") "; break;
        case routine_system_definition: add("System", prototype.sysfunc_no); break;
        case routine_remote: line += "Rpc "; break;
        case routine_system_dll: line += "SysDll(" + library + ") "; break;
        default: break;
        }
        add("vtab", static_cast<uint16_t>(prototype.vtable_id));
        add("mod", prototype.module_id);
        add("proto", index);
        add("args", prototype.argumentCount());
        if (prototype.isEvent()) add("eventID", prototype.token_id);
        if (prototype.attrs & proto_obsolete) line += "Obsolete ";
        if (prototype.attrs & proto_local) line += "Local ";
        if (prototype.attrs & proto_external) line += "External ";
        return line + textIn(arguments, prototype.signature);
    }

    std::string returnType(uint16_t type) {
        const OB_DATA_NODE cell = {{0}, 0, type};
        const char* name = isClass(type) ? nameOf(type) : ob_get_type_name(session_, &cell);
        return name ? name : "";
    }

    void routines(const ob_class_entry& entry) {
        TRACE(dump_classes, "****** Routines ******\n");
        const ob_routlist* list = entry.routines;
        if (!list || !list->used) TRACE(dump_classes, "<none>\n");
        for (uint32_t i = 0; list && i < list->used; ++i) {
            const ob_routine& routine = list->routines[i];
            if (!routine.header || routine.header->hasBody != 1) continue;
            const uint16_t index = routine.header->prototype;
            if (index >= entry.definition->prototypeCount) continue;
            const ob_proto& prototype = *entry.protos[index].proto;
            TRACE(dump_classes, "%s routId(%d) protoId(%d) modId(%d)\n", textIn(types_->classTexts, prototype.name), i,
                  index, prototype.module_id);
            if (!sh_dbg_query(session_->trace_ctx, dump_routines)) continue;
            TraceIndent first(session_->trace_ctx), second(session_->trace_ctx);
            source(&routine, dump_routines);
            if (routine.pcode) body(routine, dump_routines);
        }
    }

    void source(const ob_routine* routine, int32_t id) {
        TRACE(id, "Source code:\n");
        if (routine && routine->source)
            TRACE(id, "%s\n", std::string(routine->source, ::strnlen(routine->source, routine->sourceLength)).c_str());
        else
            TRACE(id, "Empty\n");
    }

    void body(const ob_routine& routine, int32_t id) {
        TRACE(id, "****** Routine Symbol Table ******\n");
        names(routine.names, "Routine symbol table constant pool", id);
        dumpConstants(routine.constants, routine.constants, "Routine Local Constant Pool", id);
        const ob_pcode_blk& block = *routine.pcode;
        TRACE(id, "Line Table: (%d)\n", block.lineCount);
        {
            TraceIndent indent(session_->trace_ctx);
            for (uint32_t i = 0; block.lines && i < block.lineCount; ++i)
                TRACE(id, "Line %d @%03u\n", block.lines[i].line, block.lines[i].offset);
        }
        TRACE(id, "Max Stack %u.\n", block.maximumStack);
        code(block, id);
    }

    void code(const ob_pcode_blk& block, int32_t id) {
        for (uint32_t at = 0; block.code && at + 2 <= block.codeLength;) {
            const uint16_t* instruction = block.code + at / 2;
            const uint16_t opcode = *instruction;
            if (opcode >= opcode_count) {
                TRACE(id, "(dumpRoutine) bad opcode: %u at offset: %u.\n", opcode, at);
                return;
            }
            const uint32_t operands = rt_semfun_args_index(opcode);
            std::string text = rt_pcode_name_index(opcode);
            if (operands > 5 || at + 2 + 2 * operands > block.codeLength) {
                TRACE(id, "@%u\t(%s Invalid args), opcode: %u\n", at, text.c_str(), opcode);
            } else {
                for (uint32_t i = 1; i <= operands; ++i) text += " " + std::to_string(instruction[i]);
                TRACE(id, "@%03u (%s), opcode: %u\n", at, text.c_str(), opcode);
            }
            at += 2 + 2 * operands;
        }
    }

    obThis* session_;
    OB_GROUP* group_;
    ob_typedef* types_;
};

}   // namespace

int32_t dumps::ob_dump_group(obThis* session, OB_GROUP* group) {
    const char* library = ob_get_group_lib(session, group->id);
    const char* entry = group->id < session->group_count ? session->groups[group->id].name : group->entryName;
    TRACE(dump_headers, "Group %s(%s): %d\n", entry ? entry : "", library ? library : "", group->id);
    TraceIndent indent(session->trace_ctx);
    if (isTraceHeard() && sh_dbg_query(session->trace_ctx, dump_classes))
        withinMemory(0, [&] {
            Dump(session, group).all();
            return 0;
        });
    return 0;
}

void dumps::ob_dump_routine(obThis* session, OB_GROUP* group, ob_class_entry* entry, ob_proto* prototype,
                            ob_routine* routine, int32_t traceSwitch) {
    if (isTraceHeard()) Dump(session, group).routine(*entry, *prototype, routine, traceSwitch);
}

KZ_API int32_t ob_extern_dump_group(obThis* session, int32_t argumentCount) {
    int32_t isNull = 0;
    auto* entry = static_cast<char*>(ot_get_valptr_arg(session, &isNull));
    const int32_t level = argumentCount > 1 ? ot_get_longarg(session, &isNull) : 0;
    SH_DBG* trace = session->trace_ctx;
    sh_dbg_set(trace, dump_headers);
    if (level >= 1) sh_dbg_set(trace, dump_classes);
    if (level >= 2) sh_dbg_set(trace, dump_routines);
    if (OB_GROUP* group = entry ? ob_load_group_by_name(session, entry) : nullptr) ob_dump_group(session, group);
    for (int32_t one : {dump_headers, dump_routines, dump_classes}) sh_dbg_del(trace, one);
    OB_DATA_NODE result = {{0}, long_flags, type_long};
    ot_set_return_val(session, &result);
    return 1;
}
