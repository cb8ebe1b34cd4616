// Result sets, references and unions as values, and what a ResultSet of another source becomes.

#include "appserver/results/result_set_object.h"
#include "fixture.h"
#include "objmgr/instances/result_set.h"

namespace {

// One column of whole numbers, as a DataStore has it, one of texts, one of bytes, and one of another size.
class Source final : public platform::CountedObject<Source, IResultSet> {
public:
    HRESULT QueryInterface(const GUID& id, void** out) override {
        *out = id == IResultSet::id ? this : nullptr;
        if (*out) AddRef();
        return *out ? S_OK : E_NOINTERFACE;
    }
    HRESULT GetRowCount(uint32_t* out) override { return *out = 3, S_OK; }
    HRESULT GetColumnCount(uint32_t* out) override { return *out = 5, S_OK; }
    HRESULT GetColumnInfo(uint32_t column, IString** name, IString** label, uint16_t* type, uint32_t* size,
                          uint32_t*) override {
        constexpr uint16_t types[] = {type_long, type_string, type_blob, type_string, type_datetime};
        *type = types[column - 1];
        *size = column == 4 ? 256 : 255;
        *label = nullptr;
        return column == 3 ? (*name = nullptr, S_OK) : CreateString("named", name);
    }
    HRESULT GetString(uint32_t row, uint32_t, IString** out) override {
        return row == 2 ? (*out = nullptr, S_OK) : CreateString("Łódź", out);
    }
    HRESULT GetDateTime(uint32_t, uint32_t, IDateTime** out) override {
        return CreateDateTimeFromLPTSTR("2026-12-25 01:02:03", out);
    }
    HRESULT GetDate(uint32_t, uint32_t, IDate**) override { return E_INVALIDARG; }
    HRESULT GetTime(uint32_t, uint32_t, ITime**) override { return E_INVALIDARG; }
    HRESULT GetNumber(uint32_t row, uint32_t, double* out, int32_t* isNull) override {
        constexpr double numbers[] = {-5, 0, 4294967295.0};
        *out = numbers[row - 1];
        *isNull = row == 2;
        return S_OK;
    }
    HRESULT GetDecimal(uint32_t, uint32_t, IDecimal**) override { return E_INVALIDARG; }
    HRESULT CopyFrom(IResultSet*) override { return E_NOTIMPL; }
    void destroy(int32_t) override {}
};

class Rows : public testing::Test {
protected:
    void SetUp() override {
        MemoryStream stream;
        Source* source = new Source;
        EXPECT_EQ(ResultSetObject_write(source, &stream, nullptr), S_OK);
        source->Release();
        stream.invoke(&stream);
        ASSERT_EQ(ResultSetObject_read(rows_.out(), &stream), S_OK);
    }
    platform::Counted<IResultSet> rows_;
};

TEST_F(Rows, ArriveAsTheyWere) {
    constexpr uint16_t types[] = {type_decimal, type_string, type_blob, type_string, type_datetime};
    for (uint32_t column = 1; column <= 5; ++column) {
        platform::Counted<IString> name;
        uint16_t type = 0;
        EXPECT_EQ(rows_->GetColumnInfo(column, name.out(), nullptr, &type, nullptr, nullptr), S_OK);
        EXPECT_EQ(type, types[column - 1]) << column;
        const char* text = nullptr;
        name->GetText(&text);
        EXPECT_STREQ(text, column == 3 ? "col3" : "named");
    }
    double number = 0;
    platform::Counted<IDecimal> decimal;
    for (const auto& [row, expected] : {std::pair{1u, -5.0}, {3u, 4294967295.0}}) {
        EXPECT_EQ(rows_->GetDecimal(row, 1, decimal.out()), S_OK);
        ASSERT_TRUE(decimal);
        decimal->ToDouble(&number);
        EXPECT_EQ(number, expected);
    }
    EXPECT_EQ(rows_->GetDecimal(2, 1, decimal.out()), S_OK);
    EXPECT_FALSE(decimal);
    platform::Counted<IString> text;
    const char* characters = nullptr;
    EXPECT_EQ(rows_->GetString(3, 2, text.out()), S_OK);
    text->GetText(&characters);
    EXPECT_STREQ(characters, "Łódź");
    EXPECT_EQ(rows_->GetString(2, 2, text.out()), S_OK);
    EXPECT_FALSE(text);
    platform::Counted<IDateTime> moment;
    SH_TIME time = {};
    EXPECT_EQ(rows_->GetDateTime(1, 5, moment.out()), S_OK);
    CopyDateTimeToPSH_TIME(moment.get(), &time);
    EXPECT_EQ(std::tuple(time.year, time.day, time.hour, time.second), std::tuple(126, 25, 1, 3));
}

TEST_F(Rows, RefuseWhatIsNotThere) {
    platform::Counted<IString> text;
    platform::Counted<IDate> date;
    double number = 0;
    EXPECT_EQ(rows_->GetString(0, 2, text.out()), E_INVALIDARG);
    EXPECT_EQ(rows_->GetString(4, 2, text.out()), E_INVALIDARG);
    EXPECT_EQ(rows_->GetString(1, 6, text.out()), E_INVALIDARG);
    EXPECT_EQ(rows_->GetDate(1, 2, date.out()), E_INVALIDARG);
    EXPECT_EQ(rows_->GetNumber(1, 2, &number, nullptr), E_INVALIDARG);
    EXPECT_EQ(rows_->GetString(1, 3, text.out()), E_FAIL);   // bytes
}

// ---- objects in calls of scripts

class Objects : public MarshallerTest {
protected:
    static std::string client(const char* type, std::initializer_list<std::pair<const char*, const char*>> functions) {
        std::string text =
            std::string("global type n_client from NonVisualObject\npublic:\n   ") + type + " server\nend type\n";
        for (const auto& [name, body] : functions)
            text += std::string("public function string ") + name + " ()\n   " + body + "\nend function\n";
        return text;
    }
    void TearDown() override {
        for (auto& [target, saved] : saved_) *target = saved;
        MarshallerTest::TearDown();
    }
    std::vector<std::pair<void**, void*>> saved_;
};

TEST_F(Objects, NullsTravelWhereTheNameAsksForThem) {
    begin({{"n_server.sru",
            "global type n_server from NonVisualObject\nend type\n"
            "public function long Nulls (long list[], string text, ref string back)\n"
            "   long i, found\n   for i = 1 to UpperBound(list)\n      if IsNull(list[i]) then found += i\n   end for\n"
            "   if IsNull(text) then found += 100\n   if IsNull(back) then found += 1000\n"
            "   back = \"x\"\n   SetNull(back)\n   return found\nend function\n"},
           {"n_remote.sru",
            "global type n_remote from NonVisualObject\nend type\n"
            "external prototypes\n   function long Nulls (long list[], string text, ref string back) rpcfunc alias for "
            "\"nulls__N\"\nend prototypes\n"},
           {"n_client.sru",
            client("n_remote", {{"f_nulls",
                                 "long l[] = {1, 2, 3}\n   string t, b = \"b\"\n   SetNull(l[2])\n   SetNull(t)\n"
                                 "   t = String(server.Nulls(l, t, b))\n   if IsNull(b) then t += \" null\"\n"
                                 "   return t"}})}});
    if (HasFatalFailure()) return;
    proxyClass_ = "n_remote";
    EXPECT_EQ(call("f_nulls"), "102 null");
    EXPECT_EQ(operations_, std::vector<std::string>{"nulls__N"});
}

TEST_F(Objects, ReferencesBecomeProxies) {
    begin({{"n_server.sru",
            "global type n_server from NonVisualObject\nend type\n"
            "public function n_server Same (n_server other)\n   return other\nend function\n"
            "public function boolean Missing (n_server other)\n   return IsNull(other) or not "
            "IsValid(other)\nend function\n"
            "public event string Ready (long count)\n   return \"ready\" + String(count)\nend event\n"},
           {"n_client.sru",
            client("n_server", {{"f_same",
                                 "n_server found\n   found = server.Same(server)\n"
                                 "   return event found.Ready(3)"},
                                {"f_missing", "n_server none\n   return String(server.Missing(none))"},
                                {"f_local",
                                 "n_server own\n   own = create n_server\n   try\n      "
                                 "server.Missing(own)\n   catch (RuntimeError e)\n      return \"refused\"\n"
                                 "   end try\n   return \"sent\""}})}});
    if (HasFatalFailure()) return;
    EXPECT_EQ(call("f_same"), "ready3");
    ob_run_dispatch_loop(session_, 0, 1);
    EXPECT_EQ(deleted_, 3);   // of the client's variable, the argument and the result
    EXPECT_EQ(operations_.back(), "KZEVT_ready__SL");
    EXPECT_EQ(call("f_missing"), "true");
    EXPECT_EQ(call("f_local"), "refused");
}

TEST_F(Objects, KindsAreAskedForWithoutARequest) {
    begin(
        {{"n_server.sru", "global type n_server from NonVisualObject\nend type\n"},
         {"n_client.sru",
          client("CORBAObject", {{"f_is", "return String(server._is_a(\"Sales/Cart\"))"},
                                 {"f_id", "return String(server._is_a(\"idl:Sales/Cart:2.0\"))"},
                                 {"f_narrow",
                                  "n_server found\n   long r\n   r = server._narrow(found, \"Sales/Cart\")\n"
                                  "   return String(r) + ClassName(found)"},
                                 {"f_other", "n_server found\n   return String(server._narrow(found, \"Other\"))"}})}});
    if (HasFatalFailure()) return;
    proxyClass_ = "CORBAObject";
    CorvClientBinding& library = corvane::library();
    saved_ = {
        {reinterpret_cast<void**>(&library.CorvObjectRef_isa), reinterpret_cast<void*>(library.CorvObjectRef_isa)},
        {reinterpret_cast<void**>(&library.CorvObjectRef_narrow),
         reinterpret_cast<void*>(library.CorvObjectRef_narrow)}};
    library.CorvObjectRef_isa = [](int32_t* status, CorvObjectRef*, const char* id) -> int32_t {
        *status = 0;
        return !strcmp(id, "IDL:Sales/Cart:1.0") || !strcmp(id, "IDL:Sales/Cart:2.0");
    };
    library.CorvObjectRef_narrow = [](int32_t* status, CorvObjectRef* object, const char* id) -> CorvObjectRef* {
        *status = 0;
        return strcmp(id, "IDL:Sales/Cart:1.0") ? nullptr : object;
    };
    EXPECT_EQ(call("f_is"), "true");
    EXPECT_EQ(call("f_id"), "true");
    EXPECT_EQ(call("f_narrow"), "0n_server");
    EXPECT_EQ(call("f_other"), "1");
    EXPECT_TRUE(operations_.empty());
}

TEST_F(Objects, UnionsHaveTheMemberThatTheirNumberNames) {
    begin({{"u_value.sru",
            "global type u_value from CORBAUnionValue\npublic:\n   long Which\nend type\n"
            "public function integer GetDiscriminatorType ()\n   return 2\nend function\n"
            "public function long _d ()\n   return Which\nend function\n"
            "public subroutine _d (long number)\n   Which = number\nend subroutine\n"
            "public function string _v ()\n   string code\n   if Which = 1 then return Char(6)\n"
            "   if Which = 2 then return Char(4)\n   if Which = 3 then return Char(5)\n   SetNull(code)\n"
            "   return code\nend function\n"},
           {"n_server.sru",
            "global type n_server from NonVisualObject\nend type\n"
            "public function u_value Same (u_value v)\n   return v\nend function\n"},
           {"n_client.sru",
            client("n_server", {{"f_text",
                                 "u_value v\n   v = create u_value\n   v._d(1)\n   v.SetValue(\"text\")\n"
                                 "   v = server.Same(v)\n   return String(v._d()) + String(v.GetValue())"},
                                {"f_double",
                                 "u_value v\n   double d = 2.5\n   v = create u_value\n   v._d(2)\n"
                                 "   v.SetValue(d)\n   v = server.Same(v)\n   return String(v.GetValue())"},
                                {"f_none",
                                 "u_value v\n   v = create u_value\n   v._d(9)\n   v = server.Same(v)\n"
                                 "   return String(v._d()) + String(v.GetValue())"},
                                {"f_decimal",
                                 "u_value v\n   v = create u_value\n   v._d(3)\n   try\n"
                                 "      server.Same(v)\n   catch (RuntimeError e)\n      return "
                                 "\"refused\"\n   end try\n   return \"sent\""}})}});
    if (HasFatalFailure()) return;
    EXPECT_EQ(call("f_text"), "1text");
    EXPECT_EQ(call("f_double"), "2.5");
    EXPECT_EQ(call("f_none"), "90");
    EXPECT_EQ(call("f_decimal"), "refused");
}

TEST_F(Objects, ResultSetsKeepTheirRows) {
    begin({{"n_server.sru",
            "global type n_server from NonVisualObject\nend type\n"
            "public function ResultSet Same (ResultSet rows)\n   return rows\nend function\n"
            "public function ResultSets Both (ResultSet rows)\n   ResultSets all\n"
            "   all = create ResultSets\n   all.Sets[1] = rows\n   all.Sets[2] = rows\n   return all\n"
            "end function\n"},
           {"n_client.sru",
            "global type n_client from NonVisualObject\npublic:\n   ResultSet found\n   ResultSet last\n   n_server "
            "server\n"
            "end type\n"
            "public function string f_same ()\n   found = create ResultSet\n   found = server.Same(found)\n"
            "   return ClassName(found)\nend function\n"
            "public function string f_sets ()\n   ResultSets all\n   found = create ResultSet\n"
            "   all = server.Both(found)\n   return String(UpperBound(all.Sets))\nend function\n"}});
    if (HasFatalFailure()) return;
    EXPECT_EQ(call("f_same"), "resultset");
    EXPECT_EQ(call("f_sets"), "2");
}

TEST_F(Objects, ExceptionsAreFoundByTheirPackageFirst) {
    const std::string oops = " from ApplicationException\npublic:\n   long Code\nend type\n";
    begin({{"oops.sru", "global type oops" + oops},
           {"sales_oops.sru", "global type sales_oops" + oops},
           {"n_server.sru",
            "global type n_server from NonVisualObject\nend type\n"
            "public subroutine Fail () throws oops\n   oops o\n   o = create oops\n   o.Code = 7\n"
            "   throw o\nend subroutine\n"},
           {"n_client.sru",
            client("n_server", {{"f_fail",
                                 "try\n      server.Fail()\n   catch (sales_oops e)\n      return "
                                 "\"package\" + String(e.Code)\n   catch (oops o)\n      return \"plain\"\n"
                                 "   end try\n   return \"none\""}})}});
    if (HasFatalFailure()) return;
    EXPECT_EQ(call("f_fail"), "package7");
}

}   // namespace
