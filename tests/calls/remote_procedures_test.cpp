// Procedures of a database that are called like functions. There is no connection: each call gets as far as that.

#include "../compiler/fixture.h"

namespace {

TEST(RemoteProcedures, AreCalledUpToTheDatabase) {
    Compiled application(Compiled::Sources{{"n_server.sru", R"(global type n_server from Transaction
end type
external prototypes
   function long Total (string customer, ref long count, decimal limit) rpcfunc alias for "dbo.total"
   subroutine Note (string text, long numbers[]) rpcfunc
end prototypes
public function string Run ()
   long list[] = {1, 2}, n = 5, i
   string s = "abc"
   any x
   for i = 1 to 3
      try
         if i = 1 then n = Total(s + "d", n, 1.5)
         if i = 2 then Note(s, list)
         if i = 3 then x = dynamic this.Total("x", n, 2)
      catch (RuntimeError e)
         s += String(e.Number)
      end try
   end for
   return s + String(n) + String(list[2])
end function
)"}});
    ASSERT_EQ(application.messages, "");
    obThis* session = application.session();
    auto usedBytes = [&] {
        STG_STATISTICS statistics{};
        kzstg_stat(session->heap, &statistics);
        return statistics.usedBytes;
    };
    EXPECT_EQ(application.call("n_server", "Run"), "abc70970970952");
    const uint32_t before = usedBytes();
    for (int i = 0; i < 10; ++i) application.call("n_server", "Run");
    EXPECT_EQ(usedBytes(), before);
    EXPECT_EQ(session->active_calls, 0);
}

}   // namespace
