// Compiles source texts into a library, as the tools do, and runs what came out.
//
//   Compiled application({{"n_test.sru", "global type n_test from NonVisualObject …"}});
//   EXPECT_EQ(application.messages, "");
//   EXPECT_EQ(application.call("n_test", "f"), "7");

#pragma once

#include <algorithm>
#include <utility>

#include "../session_fixture.h"
#include "development/compile.h"
#include "engine/calls/routine_execution.h"
#include "objmgr/classes/name_search.h"
#include "objmgr/errors.h"
#include "objmgr/groups/compiler_library.h"
#include "objmgr/groups/entry_io.h"
#include "objmgr/groups/groups.h"
#include "objmgr/instances/holders.h"
#include "objmgr/instances/instance.h"
#include "objmgr/values/arguments.h"
#include "objmgr/values/values.h"
#include "platform/module.h"

// Its scripts are a stranger's from now on.
inline void beSecured(obThis* session) {
    session->design_time = 0;   // while an application is developed, it is trusted
    session->secured = secured_plugin;
}

class Compiled {
public:
    using Sources = std::vector<std::pair<std::string, std::string>>;   // name of the entry, text

    // While the clock stands still. Code calls classes by name that are newer than itself.
    static inline uint32_t secondsForEntry = 0;

    // Has the files that sources name, such as a document; empty for none.
    static inline std::string sourceFolder;

    explicit Compiled(const Sources& sources) : library_(libraries_.add("test.kzl")), session_({library_}) {
        openSystemClasses();
        if (!sourceFolder.empty()) ob_set_source_folder(session_, library_.c_str(), sourceFolder.c_str());
        for (const auto& [name, text] : sources) {
            write(name, text);
            if (name.ends_with(".sra"))
                ob_set_default_appl(session_, library_.c_str(), name.substr(0, name.size() - 4).c_str());
        }
        // All types first, twice, since they refer to each other.
        for (int round = 0; round < 2; ++round)
            for (const auto& [name, text] : sources)
                if (!ob_compile_lib_typedefs(session_, library_.c_str(), compiledName(name).c_str()) && round == 0)
                    ob_free_compiler_messages(session_);
        for (const auto& [name, text] : sources) {
            if (messages.empty() && !ob_compile_lib_entry(session_, library_.c_str(), compiledName(name).c_str(), 0))
                messages = takeMessages();
            if (secondsForEntry) testing_platform::advanceClock(1000 * secondsForEntry);
        }
        if (messages.empty()) ob_begin_run(session_);
    }
    // What was compiled before into that library.
    enum Already { already };
    Compiled(Already, const std::string& library) : library_(library), session_({library_}) {
        openSystemClasses();
        ob_begin_run(session_);
    }

    // Compiles an entry once more and stores its source as the development tools do: part by part.
    bool compileWithSource(const std::string& source) {
        return ob_compile_lib_entry_3_pass(session_, library_.c_str(), compiledName(source).c_str());
    }
    std::string sourceOf(const std::string& name) {
        EXPECT_EQ(ob_open_lib_for_read(session_, library_.c_str()), 0);
        EXPECT_EQ(ob_open_entry_for_read(session_, name.c_str()), 0);
        EntryReader reader(session_);
        std::string text(reader.left(), 0);
        reader.read(text.data(), reader.left());
        ob_close_entry(session_);
        ob_close_lib(session_);
        return text;
    }
    // A source, as somebody has written it.
    void write(const std::string& name, const std::string& text) {
        ASSERT_EQ(ob_open_lib_for_write(session_, library_.c_str()), 0);
        ASSERT_EQ(ob_open_entry_for_write(session_, name.c_str(), nullptr), 0);
        ASSERT_EQ(ob_write(session_, text.data(), static_cast<uint32_t>(text.size())), 0);
        ob_close_entry(session_);
        ob_close_lib(session_);
    }

    // "main.win" for "main.srw"
    static std::string compiledName(const std::string& source) {
        static const std::pair<char, const char*> kinds[] = {{'a', "apl"}, {'u', "udo"}, {'w', "win"}, {'m', "men"},
                                                             {'s', "str"}, {'f', "fun"}, {'x', "xxy"}};
        for (const auto& [letter, extension] : kinds)
            if (source.back() == letter) return source.substr(0, source.rfind('.') + 1) + extension;
        return source;
    }

    obThis* session() { return session_; }
    const std::string& library() const { return library_; }

    // What a function without arguments gives, as text. Without an object it is a global function.
    std::string call(const std::string& className, const std::string& function) {
        uint16_t groupId = no_group;
        const ob_class_hndl type = ob_search_class_in_liblist(session_, className.c_str(), &groupId);
        if (type == no_class) return "no class " + className;
        ob_obinst* created = nullptr;
        const bool isGlobal = className == function;
        if (!isGlobal && !rt_create_obinst(session_, className.c_str(), &created)) return "not created";
        const HeldObject object(session_, created);
        const int32_t status = rtRoutineExecByName(session_, function.c_str(), {groupId, type}, created,
                                                   isGlobal ? class_function : class_of_instance, 0, nullptr, 0, 0, 1);
        if (status) return "status " + std::to_string(status);
        OB_DATA_NODE* result = rtReturnValGet(session_);
        if (!result) return "nothing";
        const std::string text = show(*result);
        rtReturnValFree(session_);
        return text;
    }

    std::string messages;

    std::string show(OB_DATA_NODE& value) {
        if (value.isNull()) return "null";
        char number[40] = "";
        switch (value.type) {
        case type_string: return static_cast<const char*>(ot_get_valptr(session_, &value));
        case type_integer: return std::to_string(value.integer);
        case type_boolean: return value.unsignedInteger ? "true" : "false";
        case type_double: snprintf(number, sizeof number, "%g", *value.number); return number;
        case type_decimal: return ConvDecimalToAscii(number, value.decimal);
        default: return std::to_string(value.longValue);
        }
    }

private:
    void openSystemClasses() {
        const std::string classes = platform::programFolder() + "../system_classes.kzl";
        EXPECT_TRUE(ob_open_typedef_group(session_, classes.c_str(), "_typedef.grp", 1));
    }

    // "n_test.sru:3: message" a line each
    std::string takeMessages() {
        std::string all;
        CM_ERROR one;
        for (uint32_t i = 0; ob_get_compiler_message(session_, i, &one); ++i)
            all += std::string(one.file) + ":" + std::to_string(one.line) + ": " + one.message + "\n";
        ob_free_compiler_messages(session_);
        return all.empty() ? "failed without a message\n" : all;
    }

    TestLibraries libraries_;
    std::string library_;
    TestSession session_;
};
