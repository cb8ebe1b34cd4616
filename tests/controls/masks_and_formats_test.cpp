// What String writes is read by masked fields: in several countries, with the built-in formats and the usual ones.

#include "../foundation/regional_settings.h"
#include "control_fixture.h"
#include "controls/masks/edit_mask.h"
#include "controls/masks/values.h"
#include "foundation/formats/display_format.h"
#include "toolkit/controls/control.h"

namespace {

using Settings = std::vector<OwnRegion::Setting>;
// Each row names only what differs from the usual region, and the tests lay it over a fresh
// OwnRegion. The seven countries have seven different iNegCurr values (1, 5, 2, 7, 3, 4 and 6), so
// that negative amounts are written in another way in each of them. Keep them distinct when a row
// is changed.
const std::pair<const char*, Settings> countries[] = {
    {"usual", {}},
    {"US", {{"iNegCurr", "1"}, {"sShortDate", "m/d/yyyy"}, {"sTimeFormat", "h:mm:ss tt"}, {"iTime", "1"}}},
    {"DE",
     {{"sDecimal", ","},
      {"sThousand", "."},
      {"sCurrency", "€"},
      {"iCurrency", "3"},
      {"iNegCurr", "5"},
      {"sShortDate", "dd.mm.yyyy"},
      {"sTimeFormat", "HH:mm:ss"}}},
    {"CH", {{"sThousand", "’"}, {"sCurrency", "Fr."}, {"iCurrency", "2"}, {"iNegCurr", "2"}, {"sShortDate", "d.m.yy"}}},
    {"SE",
     {{"sDecimal", ","},
      {"sThousand", " "},
      {"sCurrency", "kr"},
      {"iCurrency", "1"},
      {"iNegCurr", "7"},
      {"sShortDate", "yyyy-mm-dd"},
      {"sTime", "."}}},
    {"GB", {{"sCurrency", "£"}, {"iNegCurr", "3"}, {"sShortDate", "dd/mm/yyyy"}}},
    {"IN", {{"iCurrency", "1"}, {"iNegCurr", "4"}}},
    {"JP", {{"iCurrency", "1"}, {"iNegCurr", "6"}, {"sShortDate", "yy/mm/dd"}}},
};

class MasksAndFormats : public ControlTest {
protected:
    // The context has to exist first, because the control gets it through info. That structure is
    // local: CreateWindowExA passes its address on while the window is being made, and it is gone
    // once the constructor returns.
    MasksAndFormats() : context_(kzstg_begin(0)) {
        KZE_CREATEINFO info{.context = context_};
        control = CreateWindowExA(0, "KZEDIT80", "", WS_CHILD | WS_VISIBLE | ES_AUTOHSCROLL, 10, 10, 200, 24, parent, 7,
                                  nullptr, &info);
    }
    // The control is a child of parent and is destroyed with it. It was created with this context,
    // so the context ends only after the window is gone.
    ~MasksAndFormats() override {
        DestroyWindow(parent);
        kzstg_end(context_);
    }

    // Tells how the text that it gives is written again: after it was read, and after that was read from what the field shows.
    template <class Write>
    void expectSame(const std::string& given, const Write& write) {
        // The field gets the written text first and then its own display of it. The second result
        // is compared with read and not with given, so it tells of a loss between showing and
        // reading even where the first comparison has failed. KZE_FmtGetData gives null for a text
        // without a value, so write has to turn null into some text, too.
        KZE_FmtSetDataString(control, given.c_str());
        const std::string shown = platform::controls::textOf(control), read = write(KZE_FmtGetData(control));
        EXPECT_EQ(read, given) << "shown as " << shown;
        KZE_FmtSetDataString(control, shown.c_str());
        EXPECT_EQ(write(KZE_FmtGetData(control)), read) << "shown as " << shown;
    }

    STG_CONTEXT* context_;
};

// The format is compiled first, and the value is then written by the compiled form. A compiling
// call that returns anything but zero ends in "no format". The length given to shformatDecimal is
// one less than the buffer.
std::string written(const char* format, const SH_DEC& value) {
    char compiled[256], text[256];
    if (shformatCmplNumericMask(compiled, format, sizeof compiled)) return "no format";
    shformatDecimal(text, sizeof text - 1, compiled, &value, format_by_value);
    return text;
}

// Dates and times go through the same two steps. The type of the value picks the overload.
std::string written(const char* format, const SH_TIME& value) {
    char compiled[256], text[256];
    if (shformatCmplDateTimeMask(compiled, format, sizeof compiled)) return "no format";
    shformatDateTime(text, sizeof text - 1, compiled, &value, format_by_value);
    return text;
}

TEST_F(MasksAndFormats, NumbersAreReadAsTheyWereWritten) {
    struct Case {
        const char* format;
        // A case with one string uses it for writing and as the mask. With two strings, a field
        // has to understand a text of another form, such as one written by "[currency]" in a field
        // with "#,##0.00".
        const char* mask = format;
    };
    constexpr Case cases[] = {{"[currency]", "[currency(9)]"},
                              {"[currency]", "#,##0.00"},
                              {"0.0000", "#,##0.0000"},
                              {"#,##0.00"},
                              {"0.0000"},
                              {"#,##0"},
                              {"0,000"},
                              {"0.00;[RED]-0.00"},
                              {"#,##0.00;(#,##0.00)"},
                              {"#,##0.00;#,##0.00-"},
                              {"0.00;(0.00)"},
                              {"0.00;0.00-"},
                              {"+0.00;-0.00"},
                              {"$#,##0.00"},
                              {"$#,##0.00;($#,##0.00)"},
                              {"#,##0.00;[RED]-#,##0.00"},
                              {"#,##0.00 'EUR'"},
                              {"#,##0.00 'EUR';#,##0.00- 'EUR'"},
                              {"#,##0.00 'EUR';#,##0.00 'EUR'-"},
                              {"#,##0.00 kg"},
                              {"Fr. #,##0.00"},
                              {"0.00%"},
                              {"0.00 %"},
                              {"#,##0.00 'm.'"},
                              {"#,##0.00 'x 2.5 m'"},
                              {"'No. 7: '#,##0.00 '%'"},
                              {"0.00%;(0.00%)"}};
    for (const auto& [country, settings] : countries) {
        const OwnRegion region;
        for (const OwnRegion::Setting& setting : settings) OwnRegion::set({setting});
        for (const auto& [format, mask] : cases) {
            // The mask is set again for each country, after its settings, because a keyword such
            // as [currency(9)] takes its sign and its separators from the region.
            KZE_FmtSetMask(control, mask, mask_decimal);
            // These have both signs, values below one, and one or two groups of thousands. A
            // format may drop digits: "#,##0" has no place for the .89 of the last number. That
            // does no harm, as texts written by the same format are compared and not the values.
            for (const char* number : {"0", "12.5", "-12.5", "0.75", "-0.75", "1234", "-1234", "-1234567.89"}) {
                SCOPED_TRACE(std::string(country) + " " + format + " " + mask + " " + number);
                SH_DEC value;
                // ConvAsciiToDecimal is given a pointer to changeable characters, so it gets a
                // copy and not the literal.
                std::string digits = number;
                ConvAsciiToDecimal(&value, digits.data());
                expectSame(written(format, value), [&](const void* data) -> std::string {
                    // Null becomes "none", which is unlike any written number, so a text that the
                    // field could not read fails the comparison.
                    return data ? written(format, masks::decimalOf(static_cast<const char*>(data))) : "none";
                });
            }
        }
    }
}

TEST_F(MasksAndFormats, DatesAndTimesAreReadAsTheyWereWritten) {
    struct Case {
        int32_t type;
        const char* format;
        const char* mask = format;
    };
    constexpr Case cases[] = {{mask_date, "[shortdate]", "[date]"},
                              {mask_date, "[shortdate]", "dd.mm.yyyy"},
                              {mask_date, "[longdate]", "dd.mm.yyyy"},
                              {mask_date, "dd.mm.yyyy"},
                              {mask_date, "d.m.yyyy"},
                              {mask_date, "m/d/yy"},
                              {mask_date, "d/m/yy"},
                              {mask_date, "yyyy-mm-dd"},
                              {mask_date, "d. mmmm yyyy"},
                              {mask_date, "mmm dd, yyyy"},
                              {mask_date, "ddd, d.m.yyyy"},
                              {mask_time, "[time]"},
                              {mask_time, "hh:mm:ss"},
                              {mask_time, "h:mm"},
                              {mask_time, "h:mm:ss AM/PM"},
                              {mask_time, "hh:mm:ss:ffffff"},
                              {mask_datetime, "[shortdate] [time]", "[date] [time]"},
                              {mask_datetime, "d.m.yyyy h:mm:ss"},
                              {mask_datetime, "yyyy-mm-dd hh:mm:ss"},
                              {mask_datetime, "dd.mm.yyyy 'at' hh:mm:ss"},
                              {mask_datetime, "d.m.yyyy 'um' h:mm:ss 'Uhr'"}};
    // Years count from 1900 and months from 0, so these are 4 March 2026 at 15:04:05, 31 December
    // 1999 at midnight and 29 February 2000 at 12:30. Midnight and half past noon are both 12
    // o'clock with AM and PM. A year of two digits comes back in its own century for 26, 99 and
    // 00; 1931 would not.
    const SH_TIME moments[] = {{0, 126, 2, 4, 15, 4, 5}, {250'000, 99, 11, 31, 0, 0, 0}, {0, 100, 1, 29, 12, 30, 0}};
    for (const auto& [country, settings] : countries) {
        const OwnRegion region;
        OwnRegion::set({{"sTimeFormat", "hh:mm:ss"}});   // else fields have no seconds
        // A country with its own sTimeFormat, such as US, replaces the one set just before, so
        // this order matters.
        for (const OwnRegion::Setting& setting : settings) OwnRegion::set({setting});
        for (const auto& [type, format, mask] : cases) {
            KZE_FmtSetMask(control, mask, type);
            // The text that the field shows while it is empty goes back in as data. In a date
            // field it must be no value, but zeros in a time field can be midnight, so there both
            // answers are accepted.
            KZE_FmtSetDataString(control, platform::controls::textOf(control).c_str());
            const bool isNone = !KZE_FmtGetData(control);
            EXPECT_TRUE(isNone || type == mask_time) << mask;
            for (const SH_TIME& moment : moments) {
                const std::string text = written(format, moment);
                SCOPED_TRACE(std::string(country) + " " + format + " " + mask + " " + text);
                expectSame(text, [&](const void* data) {
                    return data ? written(format, *static_cast<const SH_TIME*>(data)) : "";
                });
            }
        }
    }
}

TEST_F(MasksAndFormats, WhatWouldBecomeAnotherValueIsNone) {
    // Each text could be taken for a value that it does not spell out in the form of its mask.
    // With two digits for the year, 1931 would come back as 2031. The last string is that other
    // value written plainly.
    for (const auto& [mask, type, text, corrected] : {std::tuple{"#,##0.00", mask_decimal, "1E+05", "100000"},
                                                      {"#,##0.00", mask_number, "12 x 5", "60"},
                                                      {"0.00E+00", mask_number, "1.25E+03", "1250"},
                                                      {"dd.mm.yy", mask_date, "04.03.1931", "04.03.2031"}}) {
        KZE_FmtSetMask(control, mask, type);
        // In the second round the field already shows the refused text. It must again leave the
        // text as it is and give no value.
        for (int32_t times = 0; times < 2; ++times) {
            KZE_FmtSetDataString(control, text);
            EXPECT_EQ(platform::controls::textOf(control), text);
            EXPECT_EQ(KZE_FmtGetData(control), nullptr) << text;
        }
        // A refused text must not spoil the field: the plain form gives a value right after it.
        KZE_FmtSetDataString(control, corrected);
        EXPECT_NE(KZE_FmtGetData(control), nullptr) << text;
    }
}

}   // namespace
