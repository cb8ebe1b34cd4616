// Procedures of a database that are called like functions. There is no connection: each call gets as far as that.

#include "../compiler/fixture.h"
#include "database/embedded/transactions.h"

namespace {

// Each call fails with error 709, which the catch appends to s, so the loop turns "abc" into
// "abc709709709". The last two digits are n and list[2], still 5 and 2: a call that fails leaves
// its reference arguments as they were. The three rounds cover a function with a converted
// argument, a subroutine with an array, and a call by name.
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
        STG_STATISTICS statistics;
        return kzstg_stat(session->heap, &statistics);
    };
    EXPECT_EQ(application.call("n_server", "Run"), "abc70970970952");
    // Measured after a first run, so that what is allocated once and kept doesn't count. From then
    // on each run must give back what its three failed calls took, copied texts and arrays
    // included.
    const uint32_t before = usedBytes();
    for (int i = 0; i < 10; ++i) application.call("n_server", "Run");
    EXPECT_EQ(usedBytes(), before);
    EXPECT_EQ(session->active_calls, 0);
}

// A driver that takes arrays, unlike those of ODBC. It tells what it gets, and changes the first one.
std::string heard;

// The meaning of argument2 depends on the request: a record to fill in when abilities are asked
// for, the list of arguments when a procedure is called. Other requests get result 0 and no error.
int32_t takesArrays(DBI_TRANS_BLOCK* block) {
    block->databaseCode = block->sqlCode = 0;
    block->result = 0;
    if (block->request == DBI_REQUEST::procedure_abilities) {
        auto& abilities = *static_cast<DBI_CALL_ABILITIES*>(block->argument2);
        abilities.arrays = abilities.nullArrays = abilities.limitsArrays = true;
        // The script's 50 longs exceed this 100, so the limit doesn't count items. The "(2" in the
        // expected text would fit 200, for 50 times 4 bytes.
        abilities.maximumArray = 100;
        abilities.nullIndicatorWidth = 2;
        block->result = 1;
    }
    if (block->request != DBI_REQUEST::call_procedure) return 0;
    heard += static_cast<const char*>(block->argument3);
    for (auto* argument : itemsOf<DBI_CALL_ARGUMENT>(static_cast<SH_LIST*>(block->argument2)))
        for (uint32_t i = 0; i < argument->itemCount; ++i) {
            // The items lie one after another, each taking length bytes, so item i begins at i *
            // length.
            char* item = static_cast<char*>(argument->data) + i * static_cast<size_t>(argument->length);
            // One indicator for each item; the type has to agree with the width of 2 given among
            // the abilities.
            auto* nulls = static_cast<int16_t*>(argument->nulls);
            int32_t number = 0;
            if (argument->type == dbi_long_cell) std::memcpy(&number, item, sizeof number);
            // The indicator is looked at first, since a null item still has bytes. Number stays 0
            // for a text, which is then added as it stands.
            heard += nulls[i] ? " null" : " " + (number ? std::to_string(number) : item);
            if (!argument->byReference) continue;
            // Turns 1 into 15, and the null item, whose bytes are 0, into 5. The next lines clear
            // the second item's null and make the third null, so the script must see "15 5 true":
            // both values and indicators travel back.
            const int32_t changed = 10 * number + 5;
            std::memcpy(item, &changed, sizeof changed);
            nulls[i] = i == 2 ? -1 : 0;
        }
    return 0;
}

TEST(RemoteProcedures, PassArraysWhereTheDriverTakesThem) {
    Compiled application(Compiled::Sources{{"n_server.sru", R"(global type n_server from Transaction
end type
external prototypes
   subroutine Store (ref long numbers[], string names[]) rpcfunc
   subroutine Grid (long numbers[]) rpcfunc
   subroutine Files (blob files[]) rpcfunc
end prototypes
public function string Run ()
   long numbers[] = {1, 2, 3}, many[50]
   string names[] = {"Ann", "Łódź"}, text
   blob files[2]
   SetNull(numbers[2])
   Store(numbers, names)
   text = String(numbers[1]) + " " + String(numbers[2]) + " " + String(IsNull(numbers[3]))
   try
      Grid(many)
   catch (RuntimeError e)
      text += " " + Left(e.GetText(), 25)
   end try
   try
      Files(files)
   catch (RuntimeError f)
      text += " " + Left(f.GetText(), 25)
   end try
   return text
end function
)"}});
    ASSERT_EQ(application.messages, "");
    obThis* session = application.session();
    uint16_t group = no_group;
    const ob_class_hndl type = ob_search_class_in_liblist(session, "n_server", &group);
    ob_obinst* created = nullptr;
    ASSERT_TRUE(rt_create_obinst(session, "n_server", &created));
    const HeldObject object(session, created);
    // Stands in for a connection: the block names the driver's function directly, so the script
    // needs no connect statement.
    DBI_TRANS_BLOCK block = {};
    block.entry = takesArrays;
    block.storage = session->heap;
    ASSERT_TRUE(rtdb_set_transaction(session, created, &block, 1));
    ASSERT_EQ(rtRoutineExecByName(session, "Run", {group, type}, created, class_of_instance, 0, nullptr, 0, 0, 1), 0);
    EXPECT_EQ(application.show(*rtReturnValGet(session)),
              "15 5 true Maximum array size 100 (2 Unsupported argument type");
    // Grid and Files leave no trace here, because both are refused before the driver is called.
    EXPECT_EQ(heard, "store 1 null 3 Ann Łódź");
    rtReturnValFree(session);
    // The object is declared before block and so outlives it; the transaction is taken off while
    // block still exists.
    rtdb_set_transaction(session, created, nullptr, 0);
}

// A driver is a library: a secured session can't name one.
TEST(Connections, OfSecuredSessionsNameNoDriver) {
    Compiled application(Compiled::Sources{{"n_client.sru", R"(global type n_client from NonVisualObject
end type
public function string Run ()
   Transaction server
   server = create Transaction
   server.DBMS = "ODBC"
   server.DBParm = "ConnectString='Driver=SQLite3;Database=:memory:'"
   connect using server;
   string text
   text = Left(server.ErrorText, 17)
   disconnect using server;
   return String(server.StatusCode) + text
end function
)"}});
    ASSERT_EQ(application.messages, "");
    // The error text is saved right after the connect and the status is read after the disconnect,
    // so a bare "0" means that neither went wrong.
    EXPECT_EQ(application.call("n_client", "Run"), "0");
    // The same compiled application runs again, so this setting alone makes the difference. The
    // expected text is -1 followed by the first 17 characters of the message.
    application.session()->secured = secured_printing;
    EXPECT_EQ(application.call("n_client", "Run"), "-1A secured session");
}

}   // namespace
