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

}   // namespace
