// Whether secured sessions would run a compiled application: every routine of it is checked as theirs are.

#pragma once

#include "engine/opcodes/member_binding.h"
#include "engine/opcodes/opcodes.h"
#include "engine/opcodes/verifier.h"
#include "fixture.h"
#include "objmgr/classes/class_tables.h"

// The routines that are refused, a line each. Session and groups are those of an application that was delivered.
inline std::string refusedStrictly(const std::string& library, const Compiled::Sources& sources) {
    // The mode is given here for this session alone; TestSession::usual_mode stays as it is.
    TestSession session({library}, mode_deployed);
    const std::string classes = platform::programFolder() + "../system_classes.kzl";
    // The text returned here isn't empty, so a caller that expects "" fails instead of taking
    // unchecked routines for sound ones.
    if (!ob_open_typedef_group(session, classes.c_str(), "_typedef.grp", 1)) return "no system classes\n";
    // The name without its last four characters is the application: "shop.sra" sets "shop".
    for (const auto& [name, text] : sources)
        if (name.ends_with(".sra"))
            ob_set_default_appl(session, library.c_str(), name.substr(0, name.size() - 4).c_str());
    ob_begin_run(session);
    std::string refused;
    for (const auto& [name, text] : sources) {
        OB_GROUP* group =
            ob_load_group(session, library.c_str(), Compiled::compiledName(name).c_str(), group_unlocked, 0);
        // A class that can't be loaded counts as refused, and the others are still checked.
        if (!group) {
            refused += name + " isn't loaded\n";
            continue;
        }
        const ob_type_descript& types = *group->types->descriptor;
        for (uint32_t i = 0; i < types.usedSlots; ++i) {
            const ob_class_entry& entry = types.entries[i];
            for (uint32_t number = 0; entry.routines && number < entry.routines->used; ++number) {
                const ob_routine& routine = entry.routines->routines[number];
                // Without a body or pcode there is nothing to verify.
                if (!routine.header->hasBody || !routine.pcode) continue;
                // Binding comes first, and a routine that can't be bound is refused without asking
                // isSound. `routine` refers to the same element, so isSound sees whatever binding
                // has changed in it.
                if (opcode::bindMembers(session, *group, entry.routines->routines[number]) &&
                    opcode::isSound(session, *group, entry, routine, opcode::strict))
                    continue;
                // The name comes from the prototype, so refused overloads give equal lines.
                const ob_proto& prototype = entry.protoRecords[routine.header->prototype];
                refused += name + ": " + group->types->classTexts->textAt(prototype.name) + "\n";
            }
        }
    }
    return refused;
}
