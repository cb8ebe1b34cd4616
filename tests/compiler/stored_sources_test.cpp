// Sources in a library: compiling keeps each part beside what was made of it, and what is stored compiles again.

#include <cstring>
#include <tuple>

#include "fixture.h"
#include "foundation/text/storage_text.h"
#include "objmgr/classes/class_tables.h"
#include "objmgr/groups/group_changes.h"
#include "objmgr/groups/source.h"

namespace {

const char source[] = R"(// Counts what it is given.
global type n_tally from NonVisualObject
   long Sum
   event long Changed (long by)
end type

shared variables
   long Uses
end variables

forward prototypes
public:
   function long Add (long n)   // the only one
end prototypes

// The only way in.
public function long Add (long n)
   Sum += n
   Uses++
   return event Changed(n)
end function

event long Changed (long by)
   return Sum
end event

public function long Twice ()
   Add(4)
   return Add(4)
end function
)";

TEST(StoredSourcesTest, AreWrittenInPartsAndCompileAgain) {
    Compiled application(Compiled::Sources{{"n_tally.sru", source}});
    ASSERT_EQ(application.messages, "");
    EXPECT_EQ(application.call("n_tally", "Twice"), "8");
    std::string before;
    for (int round = 0; round < 3; ++round) {
        ASSERT_TRUE(application.compileWithSource("n_tally.sru"));
        const std::string stored = application.sourceOf("n_tally.sru");
        for (const char* part :
             {"// Counts what it is given.", "shared variables",
              "forward prototypes\npublic:\n   function long Add (long n)   // the only one\nend prototypes",
              "// The only way in.\npublic function long Add (long n)\n   Sum += n"})
            EXPECT_NE(stored.find(part), std::string::npos) << part << "\n--- is not in\n" << stored;
        EXPECT_EQ(round ? stored : before, before);   // nothing grows
        before = stored;
        EXPECT_EQ(application.call("n_tally", "Twice"), "8");
    }
}

// A routine with a text of its own for everything that is stored beside it: what the compiler adds has none.
const char several[] = R"(global type n_many from NonVisualObject
   event long Told (long n)
end type
type n_inner from NonVisualObject within n_many
end type

external prototypes
   function long strlen (readonly string text) library "libc.so.6"
end prototypes

event long Constructor   // has no arguments
   return 1
end event

public function long Last ()
   return inner() + 1
end function

public function long Of (string text)
   return strlen(text)
end function

forward prototypes
public:
   function long n_inner.Own ()   // of the inner class
end prototypes

forward prototypes
   public function long Last ()   // of the main class
end prototypes

// with another argument
public function long Of (long n)
   return n
end function

event long n_inner.Constructor ()
   return 2
end event

public function long n_inner.Own ()
   return 3
end function

event long Told (long n)
   return n
end event

private function long inner ()
   return Of("four") + Of(5) + event Told(6)
end function
)";

// From the functions' rows, in a session that has only loaded the class.
std::string sourceOfRoutine(obThis* session, ob_group_class_id type, const std::string& name, int which = 0) {
    for (uint16_t row = 0; ob_is_valid_event_index(session, type, ob_vtable_id{row}); ++row)
        if (name == ob_get_routine_name(session, type, ob_vtable_id{row}))
            if (const char* text = ob_get_routine_src(session, type, ob_vtable_id{row}); text && !which--) return text;
    return "";
}

TEST(StoredSourcesTest, BelongToTheirRoutinesAndStayWhenTheClassIsSaved) {
    Compiled application(Compiled::Sources{{"n_many.sru", several}});
    ASSERT_EQ(application.messages, "");
    const std::string library = application.library();
    const auto open = [&](obThis* session) {
        const std::string classes = platform::programFolder() + "../system_classes.kzl";
        EXPECT_TRUE(ob_open_typedef_group(session, classes.c_str(), "_typedef.grp", 1));
        uint16_t group = no_group;
        const ob_class_hndl type = ob_search_class_in_liblist(session, "n_many", &group);
        return ob_group_class_id{group, type};
    };
    const auto expectTexts = [&] {
        TestSession reading({library});
        const ob_group_class_id type = open(reading);
        for (const auto& [name, which, text] : {std::tuple{"constructor", 0, "return 1"},
                                                {"last", 0, "return inner() + 1"},
                                                {"of", 0, "strlen(text)"},
                                                {"of", 1, "return n\n"},
                                                {"told", 0, "return n\n"},
                                                {"inner", 0, "event Told(6)"}}) {
            const std::string source = sourceOfRoutine(reading, type, name, which);
            EXPECT_NE(source.find(text), std::string::npos) << name << " has\n" << source;
        }
    };
    expectTexts();   // as a person wrote them
    ASSERT_TRUE(application.compileWithSource("n_many.sru"));
    expectTexts();
    const std::string stored = application.sourceOf("n_many.sru");
    {
        TestSession saving({library});
        EXPECT_EQ(ob_group_save(saving, open(saving).group, library.c_str(), ""), 1);
    }
    EXPECT_EQ(application.sourceOf("n_many.sru"), stored);
    {
        TestSession editing({library});   // in which nobody has read the other texts
        const ob_group_class_id type = open(editing);
        constexpr std::string_view text = "\r\nevent long Told (long n)\r\n   return n + 1\r\nend event";
        uint16_t row = 0;
        while (std::string("told") != ob_get_routine_name(editing, type, ob_vtable_id{row})) ++row;
        char* given = kzstg_strdup(editing->heap, std::string(text).c_str(), editing->work_pool);
        EXPECT_EQ(ob_store_routine_src(editing, type, ob_vtable_id{row}, given, text.size()), ob_vtable_id{row});
        EXPECT_EQ(ob_group_save(editing, type.group, library.c_str(), ""), 1);
    }
    std::string expected = stored;
    expected.replace(expected.find("   return n\nend event"), 11, "   return n + 1");
    std::string edited = application.sourceOf("n_many.sru");
    std::erase(edited, '\r');
    std::erase(expected, '\r');
    EXPECT_EQ(edited, expected);
    ASSERT_TRUE(application.compileWithSource("n_many.sru"));
    EXPECT_EQ(application.call("n_many", "last"), "17");
}

// A tool changes one function after the other. In between the class is compiled and run, and its entry gets another name or goes to
// another library: nothing that was written is lost.
TEST(StoredSourcesTest, StayWhateverHappensBetweenTwoChanges) {
    Compiled application(Compiled::Sources{{"n_tally.sru", source}});
    ASSERT_EQ(application.messages, "");
    ASSERT_TRUE(application.compileWithSource("n_tally.sru"));
    obThis* session = application.session();
    TestLibraries others;
    const std::string library = application.library(), other = others.add("other.kzl");
    const auto open = [&] {
        ob_group_class_id type{no_group, no_class};
        type.handle = ob_search_class_in_liblist(session, "n_tally", &type.group);
        return type;
    };
    const auto change = [&](const char* name, const char* text) {
        const ob_group_class_id type = open();
        for (uint16_t row = 0; ob_is_valid_event_index(session, type, ob_vtable_id{row}); ++row) {
            const char* found = ob_get_function_name(session, type, ob_vtable_id{row});
            if (!found || std::string(name) != found) continue;
            ob_store_function_src(session, type, ob_vtable_id{row}, kzstg_strdup(session->heap, text, nullptr),
                                  static_cast<uint32_t>(std::strlen(text)));
        }
    };
    const auto expectAll = [&](const std::string& entry) {
        const std::string text = application.sourceOf(entry);
        for (const char* part : {"return 100", "return 200", "return Sum", "long Uses"})
            EXPECT_NE(text.find(part), std::string::npos) << part << " is not in " << entry << ":\n" << text;
    };

    change("add", "public function long Add (long n)\n   return 100\nend function");
    ASSERT_EQ(ob_group_save(session, open().group, library.c_str(), ""), 1);
    ASSERT_TRUE(application.compileWithSource("n_tally.sru"));
    change("twice", "public function long Twice ()\n   return 200\nend function");
    ASSERT_EQ(ob_group_save(session, open().group, library.c_str(), ""), 1);
    expectAll("n_tally.sru");

    EXPECT_EQ(application.call("n_tally", "Twice"), "100");   // as it was compiled
    ob_end_run(session);
    ob_begin_run(session);
    ASSERT_EQ(ob_group_save(session, open().group, library.c_str(), ""), 1);
    expectAll("n_tally.sru");

    ob_end_run(session);
    const uint16_t renamed = open().group;
    EXPECT_EQ(ob_rename_group(session, renamed, "n_sum"), 1);
    EXPECT_EQ(ob_group_save(session, renamed, library.c_str(), ""), 1);
    expectAll("n_sum.sru");

    const uint16_t moved = open().group;
    ASSERT_NE(moved, renamed);
    const char* added = other.c_str();
    ob_add_liblist(session, &added, 1);
    EXPECT_EQ(ob_move_group(session, moved, other.c_str()), 1);
    EXPECT_EQ(ob_group_save(session, moved, other.c_str(), ""), 1);
    EXPECT_TRUE(ob_copy_group_with_name(session, "n_tally.udo", other.c_str(), library.c_str()));
    expectAll("n_tally.sru");
}

// Somebody has written a function that isn't compiled yet. A tool that knows the compiled class alone doesn't save over it.
TEST(StoredSourcesTest, StayWhenTheyHaveMoreThanTheClass) {
    Compiled application(Compiled::Sources{{"n_tally.sru", source}});
    ASSERT_TRUE(application.compileWithSource("n_tally.sru"));
    obThis* session = application.session();
    const std::string library = application.library();
    const std::string newer = std::string(source) + "\npublic function long Thrice ()\n   return 3\nend function\n";
    application.write("n_tally.sru", newer);
    uint16_t group = no_group;
    ASSERT_NE(ob_search_class_in_liblist(session, "n_tally", &group), no_class);
    EXPECT_EQ(ob_group_save(session, group, library.c_str(), ""), 0);
    EXPECT_EQ(application.sourceOf("n_tally.sru"), newer);

    ASSERT_TRUE(application.compileWithSource("n_tally.sru"));
    ASSERT_NE(ob_search_class_in_liblist(session, "n_tally", &group), no_class);
    ob_copy_group(session, group, "n_tally", library.c_str());   // onto itself
    EXPECT_EQ(ob_group_save(session, group, library.c_str(), ""), 1);
    EXPECT_NE(application.sourceOf("n_tally.sru").find("return 3"), std::string::npos);
}

// The first script of an event that every class has.
TEST(StoredSourcesTest, TheEventsOfALifeGetScripts) {
    Compiled application(Compiled::Sources{{"n_tally.sru", source}});
    ASSERT_TRUE(application.compileWithSource("n_tally.sru"));
    obThis* session = application.session();
    ob_group_class_id type{no_group, no_class};
    type.handle = ob_search_class_in_liblist(session, "n_tally", &type.group);
    const auto given = [&](const char* text) { return kzstg_strdup(session->heap, text, nullptr); };
    EXPECT_EQ(ob_store_create_src(session, type, given("event Create ()\nend event"), 25), 1);
    EXPECT_EQ(ob_store_destroy_src(session, type, given("event Destroy ()\nend event"), 26), 1);
    EXPECT_NE(sourceOfRoutine(session, type, "create"), "");
    EXPECT_NE(sourceOfRoutine(session, type, "destroy"), "");
}

// A class without a script for an event any more has its ancestor's again, and may get another one.
TEST(StoredSourcesTest, ADeletedScriptGivesWayToTheAncestors) {
    Compiled application(
        Compiled::Sources{{"n_below.sru",
                           "global type n_below from NonVisualObject\n   event long Told ()\nend type\n"
                           "event long Told ()\n   return 1\nend event\n"},
                          {"n_above.sru",
                           "global type n_above from n_below\n   event long Own ()\nend type\n"
                           "event long Told ()\n   return 2\nend event\nevent long Own ()\n   return 2\nend event\n"
                           "public function long Ask ()\n   return event Told()\nend function\n"
                           "public function long AskOwn ()\n   return event Own()\nend function\n"}});
    ASSERT_EQ(application.messages, "");
    ASSERT_TRUE(application.compileWithSource("n_above.sru"));
    obThis* session = application.session();
    const char* library = application.library().c_str();
    ob_group_class_id type{no_group, no_class};
    const auto row = [&](const std::string& event) {
        type.handle = ob_search_class_in_liblist(session, "n_above", &type.group);
        uint16_t found = 0;
        while (event != ob_get_routine_name(session, type, ob_vtable_id{found})) ++found;
        return ob_vtable_id{found};
    };
    const auto store = [&](const std::string& event, const std::string& text) {
        const ob_vtable_id at = row(event);
        char* given = kzstg_strdup(session->heap, text.c_str(), nullptr);
        EXPECT_EQ(ob_store_routine_src(session, type, at, given, static_cast<uint32_t>(text.size())), at);
    };
    EXPECT_EQ(application.call("n_above", "Ask"), "2");
    ob_end_run(session);
    for (const char* event : {"told", "own"}) {
        const ob_vtable_id at = row(event);
        ob_delete_routine(session, type, at);
        EXPECT_EQ(ob_get_routine_src(session, type, at), nullptr);
    }
    const char* inherited = ob_get_function_src(session, type, row("told"));
    EXPECT_TRUE(inherited && std::strstr(inherited, "return 1")) << inherited;
    EXPECT_EQ(ob_get_function_src(session, type, row("classname")), nullptr);   // a built-in one
    ASSERT_EQ(ob_group_save(session, type.group, library, ""), 1);
    {
        Compiled saved(Compiled::already, library);
        EXPECT_EQ(saved.call("n_above", "Ask"), "1");
        EXPECT_EQ(saved.call("n_above", "AskOwn"), "null");
    }

    store("told", "event long Told ()\r\n   return 3\r\nend event");
    store("own", "event long Own ()\r\n   return 4\r\nend event");
    ASSERT_EQ(ob_group_save(session, type.group, library, ""), 1);
    ASSERT_TRUE(application.compileWithSource("n_above.sru"));
    EXPECT_EQ(application.call("n_above", "Ask") + application.call("n_above", "AskOwn"), "34");
}

TEST(StoredSourcesTest, MissingOnesAreReportedByName) {
    Compiled application(Compiled::Sources{});
    EXPECT_EQ(ob_compile_lib_entry(application.session(), application.library().c_str(), "n_gone.udo", 0), 0);
    CM_ERROR message;
    ASSERT_EQ(ob_get_compiler_message(application.session(), 0, &message), 1);
    EXPECT_STREQ(message.file, "n_gone.sru");
    EXPECT_EQ(ob_get_compiler_message(application.session(), 1, &message), 0);
    int32_t present = 1;
    EXPECT_EQ(ob_is_vers2_obj(application.session(), application.library().c_str(), "n_gone.udo", &present), 0);
    EXPECT_EQ(present, 0);
}

}   // namespace
