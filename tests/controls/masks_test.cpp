// Edit masks without a window: which masks there are, what they show of a value, and which value a shown text is.

#include <fstream>

#include "../foundation/regional_settings.h"
#include "controls/masks/reading.h"
#include "foundation/files/settings.h"
#include "platform/text.h"

namespace {

using namespace masks;

std::string textOf(const Mask& mask) {
    return bytesOf(mask.text());
}

class Masks : public WithRegion {
protected:
    // By the function that others call.
    static std::string format(const char* mask, int32_t type, const void* value, const char* codes = nullptr) {
        // Text, flags and caret are copied while the context is open, because result is only a
        // pointer to what was made with it.
        STG_CONTEXT* context = kzstg_begin(0);
        // Codes and their style bits go together. Without codes the style stays zero, and the
        // value is shown by the mask alone.
        const uint32_t style = codes ? mask_spin | mask_uses_codes : 0;
        const KZE_CREATEINFO info{context, nullptr, 0, mask, type, nullptr, nullptr, 1, codes, style};
        const KZE_FMTRESULT* result = KZE_FmtFormatData_NoWinHandle(&info, value);
        const std::string text = result->text;
        flags = result->flags;
        caret = result->caret;
        kzstg_end(context);
        return text;
    }
    static std::string format(const char* mask, double value) { return format(mask, mask_number, &value); }
    static std::string format(const char* mask, int32_t type, const SH_TIME& value) {
        return format(mask, type, static_cast<const void*>(&value));
    }
    static std::string read(const char* mask, int32_t type, const char* shown) {   // a date as year-month-day
        // No value gives "null". A part that is missing keeps a mark of its own: a year of no_date
        // is printed as 0 and an hour of no_time as 99. A time alone thus reads "0-01-00 00:05",
        // where the 01 is just month 0 plus one.
        const std::optional<SH_TIME> value = timeOf(Mask(mask, type), lettersOf(shown));
        if (!value) return "null";
        char text[60];
        wsprintfA(text, "%d-%02d-%02d %02d:%02d", value->year == no_date ? 0 : fullYear(*value), value->month + 1,
                  value->day, value->hour == no_time ? 99 : value->hour, value->minute);
        return text;
    }
    // Turns an ordinary date into the stored form: 3 February 2001 becomes year 101, month 1, day
    // 3. Without an hour the value is a date alone.
    static SH_TIME dateOf(int32_t year, int32_t month, int32_t day, int32_t hour = no_time, int32_t minute = 0) {
        return {0,
                static_cast<int16_t>(year - 1900),
                static_cast<uint8_t>(month - 1),
                static_cast<uint8_t>(day),
                static_cast<uint8_t>(hour),
                static_cast<uint8_t>(minute),
                0};
    }

    // Both hold what the latest call of format returned, so a test has to look at them before it
    // calls format again.
    static inline uint32_t flags;
    static inline int32_t caret;
};

TEST_F(Masks, WhatIsNoMaskBecomesTheUsualOneOfItsType) {
    const std::string longOne(256, '#');
    // A date needs at least two parts that belong together: DD/MM and JJJ/YY stay, while MM or JJJ
    // alone does not. A time without hours, a second percent place or a second decimal point is
    // refused as well, and so are 256 characters. For strings the usual mask is empty.
    const struct {
        const char* text;
        int32_t type;
        const char* becomes;   // null: it stays
    } cases[] = {
        {"DD/MM", mask_date, nullptr},
        {"JJJ/YY", mask_date, nullptr},
        {"MM", mask_date, "mm/dd/yy"},
        {"JJJ", mask_date, "mm/dd/yy"},
        {"MM/DD/YYY", mask_date, "mm/dd/yy"},
        {"HH", mask_time, nullptr},
        {"hh:mm am/pm", mask_time, nullptr},
        {"MM:SS", mask_time, "HH:MM:SS:FFF"},
        {"MM/YYYY HH:MM", mask_datetime, nullptr},
        {"DD HH:MM", mask_datetime, "mm/dd/yy HH:MM:SS:FFF"},
        {"$#,##0.00", mask_number, nullptr},
        {"##%#", mask_number, "#,#.00"},
        {"#.#,#", mask_decimal, "#,#.00"},
        {"", mask_number, "#,#.00"},
        {longOne.c_str(), mask_string, ""},
    };
    for (const auto& [text, type, becomes] : cases) {
        const Mask mask(text, type);
        EXPECT_EQ(textOf(mask), becomes ? becomes : text);
        EXPECT_EQ(mask.isOwn(), !becomes) << text;
    }
}

TEST_F(Masks, FormatsAreMasksWithTheSameParts) {
    // Single letters are doubled, so d becomes dd, and a weekday is dropped together with its
    // comma. Quoted text becomes plain text of the mask; a letter that would be a place for input
    // gets a ~ before it, as the h in "hh:mm ~h".
    for (const auto& [format, type, mask] : {std::tuple{"d.m.yyyy", mask_date, "dd.mm.yyyy"},
                                             {"d. mmm yy", mask_date, "dd. mmm yy"},
                                             {"ddd, dd.mm.yy", mask_date, "dd.mm.yy"},
                                             {"yyyy-m-d h:mm", mask_datetime, "yyyy-mm-dd hh:mm"},
                                             {"h:mm 'h'", mask_time, "hh:mm ~h"},
                                             {"#,##0.00 \"kg\"", mask_number, "#,##0.00 kg"},
                                             {"'No. '000", mask_number, "No. 000"},
                                             {"dd.mm.yyyy 'at' hh:mm", mask_datetime, "dd.mm.yyyy at hh:mm"}})
        EXPECT_EQ(textOf(Mask(format, type)), mask);
    set({{"sShortDate", "dd.mm.yy"}});
    EXPECT_EQ(textOf(Mask("", mask_date)), "dd.mm.yy") << "and no American one";
    set({{"sShortDate", ""}});
    // With no picture in the region to follow, the keyword falls back on a built-in date mask.
    EXPECT_EQ(textOf(Mask("[date]", mask_date)), "MM/DD/YY");
}

TEST_F(Masks, KeywordsFollowTheRegion) {
    // The picture has to be set before the Mask is made, since the keyword is replaced by it then.
    // Its capital D also shows that the case of a keyword does not matter.
    const auto date = [](const char* picture) {
        set({{"sShortDate", picture}});
        return textOf(Mask("[Date]", mask_date));
    };
    EXPECT_EQ(date("d/M/yyyy"), "dd/mm/yyyy");
    EXPECT_EQ(date("dddd, MMMM dd, yyyy"), "mm dd, yyyy") << "the weekday is left out";
    // One part that cannot be used discards the whole picture, not just the year.
    EXPECT_EQ(date("d/M/yyy"), "MM/DD/YY") << "a year has two digits or four";
    set({{"sShortDate", "d 'de' M yyyy"}});
    // The quoted "de" stays text, although its d would otherwise be a place for the day.
    EXPECT_EQ(format("[date]", mask_date, dateOf(2001, 2, 3)), "03 de 02 2001");
    set({{"sShortDate", "d/M/yy"}, {"iTime", "0"}});
    // The keywords touch, yet a blank stands between date and time. With iTime at 0 the clock has
    // twelve hours, so 13:05 is shown as 01:05 PM.
    EXPECT_EQ(format("[date][time]", mask_datetime, dateOf(2001, 2, 3, 13, 5)), "03/02/01 01:05 PM");

    // The number in brackets counts all digits, decimals included: seven before the point and two
    // after it make 9. Below, three and two make 5, and a sMonGrouping of 0 leaves out the
    // separators.
    EXPECT_EQ(textOf(Mask("[currency(9)]", mask_number)), "$#,###,###.00");
    set({{"iCurrency", "3"}, {"sCurrency", "€"}, {"sMonGrouping", "0"}});
    EXPECT_EQ(textOf(Mask("[currency(5)]", mask_number)), "###.00 €");
    EXPECT_EQ(format("[currency(5)]", 12.5), "12.50 €");
    // Without its closing bracket this is no keyword, and the text stays as it is.
    EXPECT_EQ(textOf(Mask("[currency", mask_string)), "[currency");
}

TEST_F(Masks, TextsStandInTheirPlaces) {
    constexpr const char* phone = "(###) ###-####";
    EXPECT_EQ(format(phone, mask_string, "5551234567"), "(555) 123-4567");
    // The caret starts at the first place for input, behind the opening bracket at 0.
    EXPECT_EQ(caret, 1);
    EXPECT_EQ(flags, 1 | format_has_literals | format_literal_after_input);
    // Places without a character are shown as blanks, so the literals keep their positions.
    EXPECT_EQ(format(phone, mask_string, nullptr), "(   )    -    ");
    EXPECT_EQ(dataOf(Mask(phone, mask_string), U"(555) 123-4567"), "5551234567");

    EXPECT_EQ(format("!!!!!", mask_string, "abc"), "ABC") << "no literal, so no blanks";
    // The ! makes ä a capital and the ^ makes Ö small, while the hyphen is put in without using up
    // a character of the value. Both places of A take what is left, a letter or a digit.
    EXPECT_EQ(format("!^-AA", mask_string, "äÖß7"), "Äö-ß7") << "letters of every language";
    EXPECT_EQ(format("~##", mask_string, "5"), "#5");
    EXPECT_EQ(format("", mask_string, "free text"), "free text");
    // Codes are pairs of shown text and value, with a tab inside a pair and a slash between pairs:
    // the value N is shown as "No". A doubled slash, as in the next case, is one slash of the
    // text.
    EXPECT_EQ(format("X", mask_string, "N", "Yes\tY/No\tN"), "No");
    EXPECT_EQ(format("X", mask_string, "1", "a//b\t1"), "a/b");
}

TEST_F(Masks, NumbersComeBack) {
    // Each value is shown and its text is read back as digits. A percentage keeps the number as
    // shown: 0.25 becomes "25%" and is read as "25", and hundredthOf brings it back to 0.25. In
    // "0.0 kg~." the ~ keeps the last point from being a decimal point.
    const struct {
        const char* mask;
        double value;
        const char* shown;
        const char* number;
    } cases[] = {
        {"#,##0.00", 1234.5, "1,234.50", "1234.50"}, {"##%", 0.25, "25%", "25"},
        {"$#,##0.00", -5, "$-5.00", "-5.00"},        {"###-##-####", 123456789, "123-45-6789", "123456789"},
        {"0.0 kg~.", 7.5, "7.5 kg.", "7.5"},         {"#0 ä", 15, "15 ä", "15"},
    };
    for (const auto& [mask, value, shown, number] : cases) {
        EXPECT_EQ(format(mask, value), shown);
        EXPECT_EQ(numberOf(Mask(mask, mask_number), lettersOf(shown)), number);
    }
    for (const auto& [percent, number] : std::initializer_list<std::pair<const char*, const char*>>{
             {"25", "0.25"}, {"-5", "-0.05"}, {"100", "1"}, {"12.5", "0.125"}, {"0", "0"}, {"1234", "12.34"}})
        EXPECT_EQ(hundredthOf(percent), number);

    set({{"sDecimal", ","}, {"sThousand", "."}});
    EXPECT_EQ(format("#,##0.00", 1234.5), "1.234,50");
    EXPECT_EQ(doubleOf(numberOf(Mask("#,##0.00", mask_number), U"1.234,50")), 1234.5);
    // The decimal sign is a comma here, but a point is still understood by what follows it: in
    // 12.50 it is the decimal point, in 1.250 it separates thousands. The point of "kr." is
    // dropped with its word.
    for (const auto& [written, own] : std::initializer_list<std::pair<const char*, const char*>>{
             {"12.50", "12,50"}, {"-.5", "-0,5"}, {"12,5", "12,5"}, {"1.250", "1250"}, {"kr. 1250", "1250"}})
        EXPECT_EQ(numberIn(Mask("#,##0.00", mask_number), lettersOf(written)), own);
}

TEST_F(Masks, DatesAndTimesAreShown) {
    const SH_TIME afternoon = dateOf(1999, 12, 31, 13, 5), night = dateOf(2004, 2, 29, 0, 30);
    EXPECT_EQ(format("MM/DD/YYYY", mask_date, nullptr), "00/00/0000");
    // Without a date, numbers are shown as zeros but the name of a month as three blanks; the
    // fourth blank belongs to the mask.
    EXPECT_EQ(format("MMM DD, YYYY", mask_date, nullptr), "    00, 0000");
    EXPECT_EQ(format("mmm dd, yyyy", mask_date, afternoon), "DEC 31, 1999");
    // The day of the year counts the leap day: 31 days of January and 29 of February make 60.
    EXPECT_EQ(format("JJJ/YY", mask_date, night), "060/04");
    EXPECT_EQ(format("HH:MM AM/PM", mask_time, afternoon), "01:05 PM");
    EXPECT_EQ(format("HH:MM AM/PM", mask_time, night), "12:30 AM");
    EXPECT_EQ(format("MM/DD/YY HH:MM:SS:FFF", mask_datetime, night), "02/29/04 00:30:00:000");
}

TEST_F(Masks, DatesAndTimesAreRead) {
    // Two digits up to 49 mean 2000 and later, from 50 on the years after 1900. A day that the
    // mask lacks becomes the first, and a month of 00 becomes January. Day 366 exists in 2000 but
    // not in 2001. At 12 AM the hour is 0, while 00:00 PM is no time at all.
    const struct {
        const char* mask;
        int32_t type;
        const char* shown;
        const char* value;
    } cases[] = {
        {"MM/DD/YY", mask_date, "12/31/49", "2049-12-31 99:00"},
        {"MM/DD/YY", mask_date, "12/31/50", "1950-12-31 99:00"},
        {"MM/DD/YYYY", mask_date, "00/00/0000", "null"},
        {"MM/DD/YYYY", mask_date, "02/31/2001", "null"},
        {"YYYY-MM-DD", mask_date, "0026-04-05", "null"},   // of 2026
        {"MMM DD, YYYY", mask_date, "feb 29, 2000", "2000-02-29 99:00"},
        {"JJJ/YYYY", mask_date, "366/2000", "2000-12-31 99:00"},
        {"JJJ/YYYY", mask_date, "366/2001", "null"},
        {"MM/YYYY", mask_date, "02/2000", "2000-02-01 99:00"},
        {"MM/YYYY", mask_date, "00/2000", "2000-01-01 99:00"},
        {"HH:MM", mask_time, "00:00", "0-01-00 00:00"},
        {"HH:MM AM/PM", mask_time, "12:05 AM", "0-01-00 00:05"},
        {"HH:MM AM/PM", mask_time, "12:05 PM", "0-01-00 12:05"},
        {"HH:MM AM/PM", mask_time, "00:00 AM", "0-01-00 00:00"},
        {"HH:MM AM/PM", mask_time, "00:00 PM", "null"},
        {"MM/DD/YY HH:MM", mask_datetime, "12/31/49 23:59", "2049-12-31 23:59"},
        {"MM/DD/YY HH:MM", mask_datetime, "00/00/00 00:00", "null"},
    };
    for (const auto& [mask, type, shown, value] : cases) EXPECT_EQ(read(mask, type, shown), value) << shown;

    const testing_platform::TemporaryFolder folder;   // of the product's settings
    // The stream is a temporary and closes at the end of this statement, so the settings are on
    // disk before the calls below.
    std::ofstream(folder.path() + "/kz.ini") << "[Edit Mask Behaviors]\nAutoCompleteDates=no\n";
    OS_UtilPutInitPath(folder.path().c_str());
    kzshr_intl();
    // The same text was January 2000 above; with completion switched off, a month of 00 leaves no
    // date.
    EXPECT_EQ(read("MM/YYYY", mask_date, "00/2000"), "null");
}

TEST_F(Masks, WrittenTextsAreUnderstoodInSeveralForms) {
    const auto parsed = [](const char* mask, int32_t type, const char* text) {
        // parseTime returns a value even when it understood nothing. Showing it through one fixed
        // mask makes such a part visible as zeros, so 31 February gives "0000-00-00 00:00" and is
        // not moved into March.
        const SH_TIME value = parseTime(Mask(mask, type), text);
        return bytesOf(show(Mask("YYYY-MM-DD HH:MM", mask_datetime), &value).text);
    };
    EXPECT_EQ(parsed("DD/MM/YYYY", mask_date, "03/02/2001"), "2001-02-03 00:00");
    EXPECT_EQ(parsed("DD/MM/YYYY", mask_date, "2001-02-03"), "2001-02-03 00:00");
    EXPECT_EQ(parsed("HH:MM AM/PM", mask_time, "01:05 PM"), "0000-00-00 13:05");
    // An hour of 13 is accepted although the mask has only twelve and expects AM or PM.
    EXPECT_EQ(parsed("HH:MM AM/PM", mask_time, "13:05"), "0000-00-00 13:05");
    EXPECT_EQ(parsed("DD/MM/YYYY", mask_date, "31/02/2001"), "0000-00-00 00:00");
    EXPECT_EQ(parsed("DD/MM/YYYY", mask_date, "nonsense"), "0000-00-00 00:00");
    set({{"iDate", "1"}});
    // The two texts differ in their separators and mean the same day. The one with points follows
    // iDate, so 05 is the day; the one with slashes follows the mask, so 04 is the month.
    EXPECT_EQ(parsed("MM/DD/YYYY", mask_date, "05.04.2026"), "2026-04-05 00:00");   // as the country writes it
    EXPECT_EQ(parsed("MM/DD/YYYY", mask_date, "04/05/2026"), "2026-04-05 00:00");
}

}   // namespace
