// Sources in a library: compiling keeps each part beside what was made of it, and what is stored compiles again.

#include "fixture.h"
#include "objmgr/classes/class_tables.h"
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
   function long Add (long n)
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
        for (const char* part : {"// Counts what it is given.", "shared variables",
                                 "forward prototypes\r\npublic function long Add (long n)\r\n"
                                 "public function long Twice ()\r\nend prototypes\r\n",
                                 "// The only way in.\npublic function long Add (long n)\n   Sum += n"})
            EXPECT_NE(stored.find(part), std::string::npos) << part << "\n--- is not in\n" << stored;
        EXPECT_EQ(round ? stored : before, before);   // nothing grows
        before = stored;
        EXPECT_EQ(application.call("n_tally", "Twice"), "8");
    }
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
