// Groups as the debug trace shows them.

#include "development/dump.h"

#include <fstream>
#include <sstream>

#include "../compiler/fixture.h"
#include "objmgr/session/session_memory.h"

namespace {

std::string dump(obThis* session, const std::string& file, const char* entry, int32_t level) {
    std::remove(file.c_str());
    sh_dbg_outfile(session->trace_ctx, file.c_str());
    sh_dbg_header(session->trace_ctx, 0);
    sh_dbg_on(session->trace_ctx);
    OB_DATA_NODE arguments[] = {{{nearAddress(ob_dup_string(session, entry))}, pointer_flags, type_string},
                                {{static_cast<uint32_t>(level)}, long_flags, type_long}};
    ot_set_arglist(session, arguments, nullptr);
    EXPECT_EQ(ob_extern_dump_group(session, level ? 2 : 1), 1);
    for (int32_t id : {43, 44, 45}) EXPECT_FALSE(sh_dbg_query(session->trace_ctx, id));
    sh_dbg_off(session->trace_ctx);
    std::ostringstream text;
    text << std::ifstream(file, std::ios::binary).rdbuf();
    return text.str();
}

TEST(DumpTest, ShowsAsMuchAsIsAsked) {
    Compiled application(
        Compiled::Sources{{"n_test.sru",
                           "global type n_test from NonVisualObject\n   double Half = 0.5\nend type\n"
                           "forward prototypes\npublic:\n   function long Twice (long n)\nend prototypes\n"
                           "public function long Twice (long n)\n   return n * 2\nend function\n"}});
    ASSERT_EQ(application.messages, "");
    uint16_t group = no_group;   // the search loads it
    EXPECT_NE(ob_search_class_in_liblist(application.session(), "n_test", &group), no_class);
    const testing_platform::TemporaryFolder folder;
    const std::string file = folder.path() + "/trace.txt";
    const std::string brief = dump(application.session(), file, "n_test.udo", 0);
    EXPECT_EQ(brief.substr(0, 17), "Group n_test.udo(");
    EXPECT_EQ(brief.find('\n'), brief.size() - 1);

    const std::string classes = dump(application.session(), file, "n_test.udo", 1);
    const std::string code = dump(application.session(), file, "n_test.udo", 2);
    for (const char* line : {"Global Reference to class nonvisualobject\r\n", "Global Declaration of class n_test\r\n",
                             "Direct reference to half, field id: 0\r\n", "twice (long) RoutId(0) ", " args(1) LL\r\n",
                             "value: 0.500000\r\n"}) {
        EXPECT_NE(classes.find(line), std::string::npos) << line;
        EXPECT_NE(code.find(line), std::string::npos) << line;
    }
    EXPECT_EQ(classes.find("opcode:"), std::string::npos);
    EXPECT_NE(code.find("Direct reference to n\r\n"), std::string::npos);
    EXPECT_NE(code.find("Max Stack 3.\r\n"), std::string::npos) << code;
    EXPECT_NE(code.find("@000 (SM_"), std::string::npos);
    EXPECT_EQ(code.find("bad opcode"), std::string::npos);
    EXPECT_EQ(dump(application.session(), file, "none.udo", 2), "");
}

}   // namespace
