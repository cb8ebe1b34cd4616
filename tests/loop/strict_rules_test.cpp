// A secured session refuses nothing that the compiler writes: neither a routine nor a class of any application here.

#include <filesystem>
#include <fstream>

#include "../compiler/fixture.h"
#include "engine/opcodes/member_binding.h"
#include "engine/opcodes/verifier.h"
#include "objmgr/classes/class_tables.h"
#include "objmgr/classes/strict_classes.h"
#include "objmgr/groups/constant_pool.h"

namespace {

using Sources = Compiled::Sources;

// With those of its other libraries, which lie in folders below.
Sources sourcesIn(const std::filesystem::path& folder) {
    Sources sources;
    for (const auto& file : std::filesystem::recursive_directory_iterator(folder)) {
        const std::string extension = file.path().extension();
        if (!extension.starts_with(".sr") || extension == ".srp") continue;
        std::ifstream stream(file.path());
        sources.emplace_back(file.path().filename(), std::string(std::istreambuf_iterator<char>(stream), {}));
    }
    std::ranges::sort(sources);
    return sources;
}

void load(Compiled& delivered, const Sources& sources) {
    for (const auto& [name, text] : sources) {
        uint16_t group = no_group;
        const std::string type = name.substr(0, name.find('.'));
        if (name.ends_with(".sra")) ob_set_default_appl(delivered.session(), delivered.library().c_str(), type.c_str());
        ob_search_class_in_liblist(delivered.session(), type.c_str(), &group);
    }
}

// The names of what is refused.
std::string refusedIn(obThis* session) {
    std::string refused;
    for (uint32_t id = 1; id < session->group_count; ++id) {
        OB_GROUP* group = session->groups[id].reference ? groupOf(session, static_cast<uint16_t>(id)) : nullptr;
        if (!group || !group->types || group == session->typedef_group) continue;
        opcode::settleMembers(session, *group);
        for (uint32_t i = 0; i < group->types->descriptor->usedSlots; ++i) {
            const ob_class_entry& entry = group->types->descriptor->entries[i];
            if (!entry.definition) continue;
            if (!classes::isSoundForStrangers(session, entry.runtimeClass))
                refused += std::string(entry.runtimeClass->name) + "\n";
            for (uint32_t k = 0; entry.routines && k < entry.routines->used; ++k) {
                const ob_routine& routine = entry.routines->routines[k];
                if (!routine.pcode || opcode::isSound(session, *group, entry, routine, opcode::strict)) continue;
                refused += std::string(entry.runtimeClass->name) + "." +
                           group->types->classTexts->textAt(entry.protoRecords[routine.header->prototype].name) + "\n";
            }
        }
    }
    return refused;
}

TEST(StrictRules, RefuseNothingThatTheCompilerWrites) {
    uint32_t applications = 0;
    for (const char* folder : {"/../../samples", "/../apps"}) {
        for (const auto& application : std::filesystem::directory_iterator(std::string(TEST_DATA) + folder)) {
            if (!application.is_directory()) continue;
            const Sources sources = sourcesIn(application.path());
            if (sources.empty()) continue;
            Compiled compiled(sources);
            if (!compiled.messages.empty()) continue;   // it has two entries of one name, or needs other programs
            ++applications;
            const int32_t usual = std::exchange(TestSession::usual_mode, mode_deployed);
            Compiled delivered(Compiled::already, compiled.library());
            TestSession::usual_mode = usual;
            load(delivered, sources);
            beSecured(delivered.session());
            EXPECT_EQ(refusedIn(delivered.session()), "") << application.path();
        }
    }
    EXPECT_GE(applications, 20u);
}

}   // namespace
