// Damages compiled classes, then runs them or reads what they declare: a number or a few of a group as it is stored, words of
// routines, or whole instructions. Every other application is a stranger's, in a secured session.
//
//   fuzz_groups ROUNDS [SEED [DAMAGES]]   each round takes another application, and damages it in so many ways
//   fuzz_groups show SEED NUMBER          one of them, in this process; tells what it damages
//
// Whatever the file says, nothing may crash. A routine that runs for ever is no fault: damaged code may well say so.

#include <cstring>
#include <fstream>
#include <memory>
#include <random>

#include "../compiler/fixture.h"
#include "engine/opcodes/effects.h"
#include "fuzzer.h"
#include "native/object.h"
#include "objmgr/classes/class_tables.h"
#include "objmgr/groups/source.h"
#include "script_maker.h"
#include "velmorandine/definitions.h"

namespace {

using native::Counted;

constexpr uint32_t usual_damages = 60;   // of each application
constexpr unsigned seconds_for_a_run = 3;

std::mt19937 dice;
uint32_t upTo(size_t limit) {
    return dice() % static_cast<uint32_t>(limit);
}

// A number as damaged files have them: near the old one, one of its neighbours, or anything.
template <class Number>
Number strange(Number old, const Number* others, size_t count) {
    constexpr uint32_t numbers[] = {0, 1, 2, 0x7FFF, 0x8000, 0xFFFF, 0x7FFFFFFF, 0x80000000, 0xFFFFFFFF};
    switch (upTo(5)) {
    case 0: return static_cast<Number>(numbers[upTo(std::size(numbers))]);
    case 1: return static_cast<Number>(old + 1 + upTo(4));
    case 2: return static_cast<Number>(old - 1 - upTo(4));
    case 3: return others[upTo(count)];
    default: return static_cast<Number>(dice() >> upTo(32));
    }
}

// ---- code

std::vector<ob_pcode_blk*> routinesOf(obThis* session) {
    std::vector<ob_pcode_blk*> all;
    for (uint32_t id = 1; id < session->group_count; ++id) {
        OB_GROUP* group = groupOf(session, static_cast<uint16_t>(id));
        if (!group || !group->types) continue;
        const ob_type_descript& types = *group->types->descriptor;
        for (uint32_t i = 0; i < types.usedSlots; ++i) {
            const ob_routlist* list = types.entries[i].routines;
            for (uint32_t routine = 0; list && routine < list->used; ++routine)
                if (ob_pcode_blk* code = list->routines[routine].pcode; code && code->codeLength) all.push_back(code);
        }
    }
    return all;
}

// Where the instructions of a routine begin.
std::vector<uint16_t*> instructionsOf(const ob_pcode_blk& code) {
    std::vector<uint16_t*> all;
    for (uint16_t* word = code.code; word < code.code + code.codeLength / sizeof(uint16_t);) {
        if (*word >= opcode_count) break;   // damaged before
        all.push_back(word);
        word += 1 + opcode::operand_words[*word];
    }
    return all;
}

// An instruction of any routine takes the place of one that is as long, mostly of one that is like it: so it does another thing
// with what it finds, which more rules let pass than a number that makes no sense.
void replaceInstruction(const std::vector<ob_pcode_blk*>& all) {
    const auto any = [&]() -> uint16_t* {
        const std::vector<uint16_t*> instructions = instructionsOf(*all[upTo(all.size())]);
        return instructions.empty() ? nullptr : instructions[upTo(instructions.size())];
    };
    uint16_t* const damaged = any();
    const bool isLike = upTo(3);
    for (uint32_t tries = 1000; damaged && --tries;) {
        const uint16_t* other = any();
        if (!other || opcode::operand_words[*other] != opcode::operand_words[*damaged]) continue;
        if (isLike && std::strcmp(opcode::entries[*other], opcode::entries[*damaged]) != 0) continue;
        if (std::equal(other, opcode::next(other), damaged)) continue;
        std::fprintf(stderr, "%s becomes %s\n", rt_pcode_name_index(*damaged), rt_pcode_name_index(*other));
        std::copy(other, opcode::next(other), damaged);
        return;
    }
}

void damageCode(obThis* session) {
    const std::vector<ob_pcode_blk*> all = routinesOf(session);
    if (all.empty()) return;
    if (upTo(2)) return replaceInstruction(all);
    const ob_pcode_blk& code = *all[upTo(all.size())];
    const uint32_t length = code.codeLength / sizeof(uint16_t);
    const uint32_t at = upTo(length);
    const uint16_t before = code.code[at];
    uint32_t begin = 0;   // of the instruction in which the word lies
    for (uint32_t next = 0; next <= at && code.code[next] < opcode_count;
         next += 1 + opcode::operand_words[code.code[next]])
        begin = next;
    code.code[at] = strange(before, code.code, length);
    std::fprintf(stderr, "word %u of %u, operand %u of %s: %u becomes %u\n", at, length, at - begin,
                 rt_pcode_name_index(at == begin ? before : code.code[begin]), before, code.code[at]);
}

// ---- stored groups

std::string entryOf(const std::string& library, char* name) {
    STG_CONTEXT* heap = kzstg_begin(0);
    std::string bytes;
    if (LMI_LIBRARY* opened = LMI_OpenLibrary(heap, library.c_str(), lmi_read, 0)) {
        if (LMI_OpenEntry(opened, name, lmi_read, nullptr) >= 0) {
            char piece[4096];
            for (int32_t read; (read = LMI_ReadEntry(opened, piece, sizeof piece)) > 0;) bytes.append(piece, read);
            LMI_CloseEntry(opened);
        }
        LMI_CloseLibrary(opened);
    }
    kzstg_end(heap);
    return bytes;
}

void write(const std::string& library, char* name, std::string& bytes) {
    STG_CONTEXT* heap = kzstg_begin(0);
    if (LMI_LIBRARY* opened = LMI_OpenLibrary(heap, library.c_str(), lmi_write, 0)) {
        if (LMI_OpenEntry(opened, name, lmi_write, nullptr) >= 0) {
            LMI_WriteEntry(opened, bytes.data(), static_cast<int32_t>(bytes.size()));
            LMI_CloseEntry(opened);
        }
        LMI_CloseLibrary(opened);
    }
    kzstg_end(heap);
}

void damageGroup(const std::string& library, std::string name) {
    std::string bytes = entryOf(library, name.data());
    if (bytes.size() < 8) return;
    const size_t at = upTo(bytes.size() - 4) & ~size_t{1};
    if (upTo(2)) {
        uint16_t number;
        std::memcpy(&number, &bytes[at], sizeof number);
        number = strange(number, reinterpret_cast<const uint16_t*>(bytes.data()), bytes.size() / 2);
        std::memcpy(&bytes[at], &number, sizeof number);
    } else {
        uint32_t number;
        std::memcpy(&number, &bytes[at], sizeof number);
        number = strange(number, reinterpret_cast<const uint32_t*>(bytes.data()), bytes.size() / 4);
        std::memcpy(&bytes[at], &number, sizeof number);
    }
    std::fprintf(stderr, "byte %zu of %s\n", at, name.c_str());
    write(library, name.data(), bytes);
}

// ---- what C++ programs and development tools read of a class

constexpr int32_t most_members = 200;   // a damaged class may say that it has more than anybody can wait for

// Asks each of the functions, which give a text, a number or a value.
template <class Definition, class... Answers>
void ask(Definition* definition, int32_t (Definition::*... getters)(Answers*)) {
    const auto one = [&]<class Answer>(int32_t (Definition::*getter)(Answer*)) {
        if constexpr (std::is_pointer_v<Answer>) {
            Counted<std::remove_pointer_t<Answer>> answer;
            (definition->*getter)(answer.out());
        } else {
            Answer answer{};
            (definition->*getter)(&answer);
        }
    };
    (one(getters), ...);
}
// Calls `look` with each of the things that a function gives by their number.
template <class Definition, class Item, class Look>
void askEach(Definition* definition, int32_t (Definition::*count)(int32_t*),
             int32_t (Definition::*get)(int32_t, Item**), Look look) {
    int32_t all = 0;
    (definition->*count)(&all);
    for (int32_t i = 0; i < std::min(all, most_members); ++i)
        if (Counted<Item> item; (definition->*get)(i, item.out()) >= 0 && item) look(item.get());
}

void lookAt(IKZITypeDef* type) {
    using Type = IKZITypeDef;
    ask(type, &Type::GetName, &Type::GetLibraryName, &Type::GetDataTypeOf, &Type::GetCategory, &Type::GetIsStructure);
}
void lookAt(IKZIVariableDef* variable) {
    using Variable = IKZIVariableDef;
    ask(variable, &Variable::GetName, &Variable::GetNumDimensions, &Variable::GetInitialValue, &Variable::GetReadAccess,
        &Variable::GetOverridesAncestorValue, &Variable::GetIsUserDefined, &Variable::GetArgumentKind);
    int32_t lower, upper;
    for (int32_t dimension = 1; dimension <= 3; ++dimension) variable->GetBounds(dimension, &lower, &upper);
    if (Counted<IKZITypeDef> type; variable->GetTypeInfo(type.out()) >= 0 && type) lookAt(type.get());
}
void lookAt(IKZIScriptDef* script) {
    using Script = IKZIScriptDef;
    ask(script, &Script::GetName, &Script::GetSignature, &Script::GetReturnType, &Script::GetSource,
        &Script::GetExternalUserFunction, &Script::GetAliasName, &Script::GetEventIdName,
        &Script::GetIsLocallyScripted);
    const auto look = [](IKZIVariableDef* variable) { lookAt(variable); };
    askEach(script, &Script::GetNumArguments, &Script::GetArgument, look);
    askEach(script, &Script::GetNumLocals, &Script::GetLocalVariable, look);
    askEach(script, &Script::GetNumThrownExceptions, &Script::GetThrownException, [](auto* type) { lookAt(type); });
}
void lookAt(IKZIClassDef* type) {
    using Class = IKZIClassDef;
    ask(type, &Class::GetAncestor, &Class::GetWithinClass, &Class::GetIsAutoinstantiate, &Class::GetEntryHexText,
        &Class::GetVariableList, &Class::GetScriptList, &Class::GetNestedClassList);
    askEach(type, &Class::GetNumVariables, &Class::GetVariable, [](auto* variable) { lookAt(variable); });
    askEach(type, &Class::GetNumScripts, &Class::GetScript, [](auto* script) { lookAt(script); });
    askEach(type, &Class::GetNumNestedClasses, &Class::GetNestedClass, [](auto* nested) { lookAt(nested); });
}

void lookAtAll(const std::string& library, const std::vector<std::string>& entries) {
    const auto text = [](const std::string& characters) {
        Counted<IKZIString> made;
        CreateKZIString(characters.c_str(), made.out());
        return made;
    };
    for (const std::string& entry : entries) {
        const auto name = text(entry.substr(0, entry.find('.'))), path = text(library);
        Counted<IKZITypeDef> type;
        Counted<IKZIClassDef> definition;
        Counted<IKZIScriptDef> function;
        if (CreateKZITypeDef(name.get(), path.get(), type.out()) >= 0) lookAt(type.get());
        if (CreateKZIClassDef(name.get(), path.get(), definition.out()) >= 0) lookAt(definition.get());
        if (CreateKZIScriptDef(name.get(), path.get(), function.out()) >= 0) lookAt(function.get());
    }
}

void loadAll(obThis* session, const std::vector<std::string>& entries) {
    uint16_t group = 0;
    for (const std::string& entry : entries)
        ob_search_class_in_liblist(session, entry.substr(0, entry.find('.')).c_str(), &group);
}

void listAll(obThis* session, const std::vector<std::string>& entries) {
    loadAll(session, entries);
    for (uint32_t id = 1; id < session->group_count; ++id) {
        OB_GROUP* group = groupOf(session, static_cast<uint16_t>(id));
        if (!group || !group->types) continue;
        const ob_type_descript& types = *group->types->descriptor;
        for (uint32_t i = 0; i < types.usedSlots; ++i) {
            const ob_group_class_id type = {static_cast<uint16_t>(id), types.slots[i].handle};
            uint32_t count;
            for (const int32_t all : {0, 1}) {
                for (const int32_t byRow : {0, 1}) ob_get_function_vtable_ids(session, type, all, byRow, &count);
                ob_get_event_vtable_ids(session, type, all, &count);
                ob_get_function_vtable_ids_for_ide(session, type, all, 0, &count);
            }
            ob_get_routine_name(session, type, ob_vtable_id{0});
        }
    }
}

// ---- runs

struct Application {
    Compiled compiled;
    std::vector<std::string> entries;   // of compiled groups
    std::string bytes;                  // of the library
    testing_platform::TemporaryFolder folder;
    const bool isSecured;   // every other one runs as a stranger's

    explicit Application(uint32_t seed) : Application(makeScripts(seed), seed % 2) {}
    bool isSound() const { return compiled.messages.empty(); }

private:
    Application(Sources sources, bool isStrangers) : compiled(silent(sources, isStrangers)), isSecured(isStrangers) {
        for (const auto& [name, text] : sources) entries.push_back(Compiled::compiledName(name));
        std::ifstream file(compiled.library(), std::ios::binary);
        bytes.assign(std::istreambuf_iterator<char>(file), {});
    }
    // A secured session would end with the first line that is printed, since that calls another library.
    static const Sources& silent(Sources& sources, bool isStrangers) {
        for (auto& [name, text] : sources)
            for (size_t at; isStrangers && (at = text.find("\n      print(")) != text.npos;)
                text.erase(at, text.find('\n', at + 1) - at);
        return sources;
    }
};

void runDamaged(Application& application, uint32_t number) {
    const bool isSecured = application.isSecured;
    const int32_t isDeveloped = !isSecured && upTo(2);   // deployed applications rely on more of what the file says
    const uint32_t damages = upTo(3) ? 1 : 2 + upTo(3);
    if (number % 3 == 0) {
        obThis* session = application.compiled.session();
        for (uint32_t i = 0; i < damages; ++i) damageCode(session);
        session->design_time = isDeveloped;
        if (isSecured) beSecured(session);
        application.compiled.call("n_test", "run");
        return;
    }
    const std::string library = application.folder.path() + "/damaged.kzl";
    std::ofstream(library, std::ios::binary) << application.bytes;
    for (uint32_t i = 0; i < damages; ++i) damageGroup(library, application.entries[upTo(application.entries.size())]);
    if (number % 3 == 1) {
        lookAtAll(library, application.entries);
        listAll(Compiled(Compiled::already, library).session(), application.entries);
        return;
    }
    TestSession::usual_mode = isDeveloped ? mode_idle : mode_deployed;
    Compiled damaged(Compiled::already, library);
    if (upTo(2)) {   // what the file says of names, and the code that relies on it
        loadAll(damaged.session(), application.entries);
        damageCode(damaged.session());
    }
    if (isSecured) beSecured(damaged.session());
    damaged.call("n_test", "run");
}

int work(const fuzzer::Words& words) {
    const auto runOne = [](Application& application, uint32_t seed, uint32_t number) {
        dice.seed(seed * 1000 + number);
        runDamaged(application, number);
    };
    if (words.text(1) == "show") {
        Application application(words.seed());
        runOne(application, words.seed(), words.number(3, 0));
        return 0;
    }
    return fuzzer::countCrashes(
        words, words.number(3, usual_damages), [](uint32_t seed) { return std::make_unique<Application>(seed); },
        [&](Application& application, uint32_t seed, uint32_t number) {
            return killerOf(seconds_for_a_run, false, [&] { runOne(application, seed, number); });
        });
}

}   // namespace

int main(int count, char** words) {
    return fuzzer::run(count, words, work);
}
