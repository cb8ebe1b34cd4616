// Rows of a script go out as recordsets, and recordsets of others come in as rows.

#include "ole/recordsets.h"
#include "../presentation/fixture.h"
#include "class_fields.h"
#include "sessions/process_manager.h"
#include "sessions/shared_objects.h"
#include "velmorandine/automation_objects.h"

namespace {

using namespace automation;

// Runs short scripts against a store of two rows and compares the text that each returns. A shared
// opening turns the rows into a ResultSet, hands it to a RecordSetResult and takes a recordset
// from that, so a case only adds what it is about. Tests that need scripts or sessions of their
// own compile them separately, and one reads a recordset written in C++ through the calls of the
// runtime.
class Recordsets : public Stores {
protected:
    // A failed conversion returns "not set" or "not given", so it can't be mistaken for a wrong
    // value in a case. Both full dates lie before 1899-12-30, the zero of OLE dates. There the day
    // is negative but the time still counts forward from midnight: 1850-03-01 18:15:30 is day
    // -18201 with a fraction of about .76, so -18201.76.
    void expectRows(const std::vector<Case>& cases) const {
        expectStores(
            "column(name=id type=long) column(name=customer) column(name=total type=decimal scale=2)"
            " column(name=due type=date) column(name=at type=time) column(name=seen type=datetime)",
            cases,
            "store.ImportString(\"1~tÄpfel~t10.50~t1899-12-29~t06:30:00~t1850-03-01 18:15:30~n2~t~t-7~t~t~t\")\n"
            "ResultSet rows\n RecordSetResult result\n OleObject recordset\n string text\n"
            "store.GenerateResultSet(rows)\n"
            "result = create RecordSetResult\n recordset = create OleObject\n"
            "if result.SetResultSet(rows) <> 1 then return \"not set\"\n"
            "if result.GetRecordSet(recordset) <> 1 then return \"not given\"\n");
    }
};

TEST_F(Recordsets, GoOutAndComeBack) {
    // The row count, five fields of the first row, then true for the empty date of the second row
    // and its total, joined without separators.
    const std::string expected = "2Äpfel10.501899-12-2906:30:001850-03-01 18:15:30true-7";
    // Explicit formats keep the text independent of default ones; "0.00" makes 10.50 of the total
    // 10.5.
    const std::string readBack =
        "return String(other.RowCount()) + other.GetItemString(1, 2) + String(other.GetItemNumber(1, 3), \"0.00\") + "
        "String(other.GetItemDate(1, 4), \"yyyy-mm-dd\") + String(other.GetItemTime(1, 5), \"hh:mm:ss\") + "
        "String(other.GetItemDateTime(1, 6), \"yyyy-mm-dd hh:mm:ss\") + String(IsNull(other.GetItemDate(2, 4))) + "
        "String(other.GetItemNumber(2, 3))";
    // Fields of a recordset are found in either case and count from 0, while columns of a store
    // count from 1. The added row reaches the other store though nothing hands it back, so result
    // and recordset share their rows; its id "3" has become a number, hence 3 + 1 = 4. The last
    // case destroys the first result before reading, so the second must keep the rows alive by
    // itself.
    expectRows({
        {"while not recordset.EOF\n text = text + String(recordset.Fields(\"TOTAL\").Value) + \";\"\n"
         "recordset.MoveNext()\n end while\n return text + String(recordset.Fields.Count)",
         "10.5;-7;6"},
        {"recordset.AddNew()\n recordset.Fields(0).Value = \"3\"\n recordset.Fields.Item(1).Value = \"new\"\n"
         "other.CreateFrom(result)\n return String(other.GetItemNumber(3, 1) + 1) + other.GetItemString(3, 2)",
         "4new"},
        {"other.CreateFrom(result)\n " + readBack, expected},
        {"store.ImportString(\"4000000000\")\n store.GenerateResultSet(rows)\n"   // more than a long has
         "text = String(result.SetResultSet(rows)) + \" \"\n other.CreateFrom(result)\n"
         "return text + String(other.GetItemNumber(3, 1)) + \" \" + String(other.GetItemNumber(1, 1))",
         "1 4000000000 1"},
        {"RecordSetResult second\n second = create RecordSetResult\n text = String(second.SetRecordSet(recordset))\n"
         "destroy result\n other.CreateFrom(second)\n if text <> \"1\" then return text\n " +
             readBack,
         expected},
    });
}

// The copy must hold the rows in its own right, since the first object gives them up before they
// are read. The two sets differ in size, so the answer tells them apart: rows was made before the
// deletion and has 2, fewer has 1.
TEST_F(Recordsets, CopiesOfTheirObjectKeepTheRows) {
    Compiled application(
        {{"n_rows.sru", "global type n_rows from RecordSetResult autoinstantiate\nend type\n"},
         {"n_test.sru",
          "global type n_test from NonVisualObject\nend type\npublic function string f ()\n"
          "DataStore store, other\n ResultSet rows, fewer\n n_rows first, second, third\n store = create DataStore\n"
          "other = create DataStore\n store.Create(\"column(name=id type=long)\")\n"
          "other.Create(\"column(name=id type=long)\")\n store.ImportString(\"1~n2\")\n store.GenerateResultSet(rows)\n"
          "store.DeleteRow(1)\n store.GenerateResultSet(fewer)\n first.SetResultSet(rows)\n second = first\n"
          "first.DestroyResult()\n third.SetResultSet(fewer)\n"   // where the first ones would have lain
          "other.CreateFrom(second)\n return String(other.RowCount())\n"
          "end function\n"}});
    ASSERT_EQ(application.messages, "");
    FN_Init(application.session(), application.session()->heap, 0, 1);
    EXPECT_EQ(application.call("n_test", "f"), "2");
    FN_Uninit(application.session());
}

// A set that was never filled, an object without a recordset and a changed Result number all give
// -1. The changed ResultSet must also survive its destroy. The recordset has six fields, 0 to 5,
// so Fields(6) is the first one past the end and raises an error that scripts can catch.
TEST_F(Recordsets, RefuseWhatIsNone) {
    expectRows({
        {"OleObject nothing\n nothing = create OleObject\n text = String(result.SetRecordSet(nothing))\n"
         "return text + String(result.GetRecordSet(recordset))",
         "-1-1"},
        {"rows.Result = rows.Result + 8\n text = String(result.SetResultSet(rows))\n destroy rows\n return text", "-1"},
        {"ResultSet none\n none = create ResultSet\n return result.SetResultSet(none)", "-1"},
        {"try\n recordset.Fields(6).Value = 1\n catch (RuntimeError e)\n return \"error\"\n end try\n return \"\"",
         "error"},
    });
}

// A recordset of another program, with one row.
class Other final : public Automated<Other> {
public:
    struct Item {
        int32_t type;
        Value value;
    };
    // Holds its own copy of the item, so it stays valid if the recordset goes first.
    class Field final : public Automated<Field> {
    public:
        explicit Field(const Item& item) : item_(item) {}
        int32_t type() const { return item_.type; }
        Value value() const { return item_.value; }
        // The names under which callers find the members. The array is static because the span
        // only points to it.
        static std::span<const Member> members() {
            static constexpr Member all[] = {property<&Field::type>("Type"), property<&Field::value>("Value")};
            return all;
        }

    private:
        const Item item_;
    };

    explicit Other(std::vector<Item> items) : items_(std::move(items)) {}
    int32_t recordCount() const { return 1; }
    // The recordset is its own collection of fields, which is why Count and Item are members of
    // this class too.
    Object fields() { return Object(this); }
    int32_t count() const { return static_cast<int32_t>(items_.size()); }
    // Positions count from 0, and at() throws for one that is out of range. Each call makes a new
    // Field.
    Object item(int32_t position) const {
        Counted<IDispatch> made;
        *made.out() = new Field(items_.at(static_cast<size_t>(position)));
        return Object(made.get());
    }
    // With a single row there is nowhere to go.
    void move(int32_t, int32_t) {}
    // There is no EOF or MoveNext here, so whoever reads this recordset has to manage with the row
    // count and Move.
    static std::span<const Member> members() {
        static constexpr Member all[] = {property<&Other::recordCount>("RecordCount"),
                                         property<&Other::fields>("Fields"), property<&Other::count>("Count"),
                                         property<&Other::item>("Item"), method<&Other::move>("Move")};
        return all;
    }

private:
    const std::vector<Item> items_;
};

// The type that a field declares decides which getter may read its column. Making the result set
// succeeds even with a type that can't be read; only reading that column fails.
TEST_F(Recordsets, OfOthersAreReadByTheTypesOfTheirFields) {
    // The script has no functions, as only the session is needed.
    const Compiled::Sources sources = {{"n_test.sru", "global type n_test from NonVisualObject\nend type\n"}};
    Compiled application(sources);
    VARIANT money = {};
    money.type = VT_CY;
    // This is 2^53 + 1, the first whole number that a double can't hold. Currency counts
    // ten-thousandths, so it reads as 900719925474.0993.
    money.currency = 90'071'992'547'409'93;   // more digits than a double has
    Counted<IDispatch> other;
    *other.out() = new Other({{6, Value(money)}, {6, Value::null()}, {3, 7}, {11, true}, {999, 1}, {20, int64_t{1}}});
    ob_obinst* const instance = KZADO_CreateResultSetFromDISPATCH(application.session(), other.get());
    Counted<IResultSet> rows;
    *rows.out() = ob_get_result_set(application.session(), instance);
    ASSERT_TRUE(rows);
    ob_set_result_set(application.session(), instance, nullptr);   // whoever reads them has them

    Counted<IDecimal> decimal;
    Counted<IString> text;
    ASSERT_EQ(rows->GetDecimal(1, 1, decimal.out()), S_OK);
    ASSERT_EQ(query<IPrintable>(decimal.get())->ToString(text.out()), S_OK);
    const char* characters = nullptr;
    text->GetText(&characters);
    EXPECT_STREQ(characters, "900719925474.0993");
    // A null is no error: the call succeeds and leaves the pointer empty, even though it held the
    // amount before.
    EXPECT_EQ(rows->GetDecimal(1, 2, decimal.out()), S_OK);
    EXPECT_FALSE(decimal);

    double number = 0;
    // Starts as 1, so that the sum below is 7 only if the call really sets it to 0.
    int32_t isNull = 1;
    EXPECT_EQ(rows->GetNumber(1, 3, &number, &isNull), S_OK);
    EXPECT_EQ(number + isNull, 7);
    EXPECT_EQ(rows->GetNumber(1, 4, &number, &isNull), S_OK);
    // True is -1 as a number, as in a VARIANT.
    EXPECT_EQ(number, -1);
    EXPECT_EQ(rows->GetString(1, 3, text.out()), E_INVALIDARG);
    EXPECT_EQ(rows->GetNumber(1, 1, &number, &isNull), E_INVALIDARG);   // a double would lose digits
    // The unknown type 999 has a code of its own; a getter that doesn't fit, or a place outside
    // the rows, gives E_INVALIDARG.
    EXPECT_EQ(rows->GetNumber(1, 5, &number, &isNull), E_FAIL);
    EXPECT_EQ(rows->GetNumber(1, 6, &number, &isNull), E_INVALIDARG);
    // Rows and columns count from 1, so row 2, row 0 and column 7 lie just outside one row of six
    // columns.
    EXPECT_EQ(rows->GetNumber(2, 3, &number, &isNull), E_INVALIDARG);
    EXPECT_EQ(rows->GetNumber(0, 3, &number, &isNull), E_INVALIDARG);
    EXPECT_EQ(rows->GetNumber(1, 7, &number, &isNull), E_INVALIDARG);
}

// Another session sees the same rows, as long as the ResultSet has them.
TEST_F(Recordsets, AreSharedBetweenSessions) {
    const char* const create = "store = create DataStore\n store.Create(\"column(name=id type=long)\")\n";
    // The reader keeps the ResultSet that it was given. Setting the caller's variable to null
    // leaves the kept one readable, but DestroyResult on the caller's side takes the rows from
    // both. So f collects 27 from the first Read, 27 from Again, 27 from the new set, and "none"
    // after the destroy.
    Compiled application(Compiled::Sources{
        {"n_application.sra", "global type n_application from Application\nend type\n"},
        {"n_reader.sru", std::string("global type n_reader from NonVisualObject\n ResultSet Kept\nend type\n"
                                     "public function string Read (ResultSet rows)\n DataStore store\n Kept = rows\n") +
                             create +
                             "if store.CreateFrom(rows) <> 1 then return \"none\"\n"
                             "return String(store.GetItemNumber(2, 1))\nend function\n"
                             "public function string Again ()\n return Read(Kept)\nend function\n"},
        {"n_test.sru", std::string("global type n_test from NonVisualObject\nend type\n"
                                   "public function string f ()\n n_reader reader\n DataStore store\n"
                                   "ResultSet rows\n string text\n") +
                           create +
                           "store.ImportString(\"1~n27\")\n store.GenerateResultSet(rows)\n"
                           "SharedObjectRegister(\"n_reader\", \"reader\")\n SharedObjectGet(\"reader\", reader)\n"
                           "text = reader.Read(rows)\n SetNull(rows)\n text += \" \" + reader.Again()\n"
                           "store.GenerateResultSet(rows)\n text += \" \" + reader.Read(rows)\n rows.DestroyResult()\n"
                           "return text + \" \" + reader.Again()\nend function\n"}});
    ASSERT_EQ(application.messages, "");
    obThis* session = application.session();
    ASSERT_EQ(ob_register_runtime_thread(session), 1);
    FN_Init(session, session->heap, 0, 1);
    EXPECT_EQ(application.call("n_test", "f"), "27 27 27 none");
    // The shared object goes while the session is still initialized, and the process manager goes
    // last.
    ob_shared_object_cleanup(session);
    FN_Uninit(session);
    ob_destroy_process_mgr();
}

}   // namespace
