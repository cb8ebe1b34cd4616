// Values go out to a module and come back.

#include "ole/values.h"
#include "fixture.h"
#include "objmgr/values/array_values.h"
#include "objmgr/values/conversion.h"

// A row is tested by a script that assigns `value` to x, sends x through `Echo` and returns two
// things: the form in which x went out, and the text of what came back in y. So a failure shows at
// once whether the way out or the way back is wrong. As y is `any`, the result doesn't have to fit
// x's own type: a date comes back with a time of 00:00:00.
TEST_F(Automation, ValuesGoOutAndComeBack) {
    struct Case {
        const char *declaration, *value, *form,
            *back;   // the variable's type; how it arrives; what `String` says of it afterwards
    };
    // Several rows stand on both sides of a limit. 7 goes as i2, but 40000 is above 32767 and
    // needs i4; 4000000000 is above 2147483647 and needs i8. 17.25 goes as r8 without loss, while
    // 1234567890123456.78 has more digits than a double keeps and must stay a decimal. The date of
    // 1850 lies before 1899-12-30, day zero of an automation date, so its day number is negative
    // while its time of day still counts forwards.
    const Case cases[] = {
        {"integer", "-7", "i2", "-7"},
        {"unsignedinteger", "7", "i2", "7"},
        {"unsignedinteger", "40000", "i4", "40000"},
        {"long", "-70000", "i4", "-70000"},
        {"unsignedlong", "4000000000", "i8", "4000000000"},
        {"real", "0.5", "r4", "0.5"},
        {"double", "1234.5", "r8", "1234.5"},
        {"decimal", "17.25", "r8", "17.25"},
        {"decimal", "1234567890123456.78", "decimal", "1234567890123456.78"},
        {"string", "\"Größe 東京\"", "text", "Größe 東京"},
        {"boolean", "TRUE", "bool", "true"},
        {"datetime", "DateTime(Date(\"2026-12-24\"), Time(\"18:30:15\"))", "date", "2026-12-24 18:30:15"},
        {"datetime", "DateTime(Date(\"1850-03-01\"), Time(\"06:00:00\"))", "date", "1850-03-01 06:00:00"},
        {"date", "Date(\"2026-12-24\")", "date", "2026-12-24 00:00:00"},
        {"date", "Date(DateTime(Date(\"2026-12-24\"), Time(\"18:30:15\")))", "date", "2026-12-24 00:00:00"},
        {"time", "Time(DateTime(Date(\"2026-12-24\"), Time(\"18:30:15\")))", "date", "1899-12-30 18:30:15"},
        {"time", "Time(8, 30, 0)", "date", "1899-12-30 08:30:00"},
        {"blob", "Blob(\"abc\")", "ui1[0 to 2]", "abc"},
        {"character", "\"x\"", "ui1", "x"},
    };
    for (const Case& one : cases) {
        const std::string declared =
            std::string(one.declaration) + " x\nany y\nx = " + one.value + "\ny = sample.Echo(x)\n";
        const std::string type = one.declaration;
        // "date" as a beginning matches `datetime` too. The format asks for both halves even where
        // the type has one, which makes the filled-in half visible: midnight for a date,
        // 1899-12-30 for a time.
        const std::string shown =
            type.starts_with("date") || type == "time" ? "String(y, \"yyyy-mm-dd hh:mm:ss\")" : "String(y)";
        EXPECT_EQ(run(declared + "return sample.Form(x) + \" \" + " + shown), std::string(one.form) + " " + one.back)
            << one.declaration << " " << one.value;
    }
}

// Records of scripts may hold more than their type says.
TEST_F(Automation, DatesHaveNoTimeAndTimesNoDate) {
    // Today and Now differ with each run, so the script prints just the half that the type lacks,
    // and the expected text stays fixed. The variable `none` is never assigned and arrives as
    // midnight of day zero.
    EXPECT_EQ(run("date day\ntime hour, none\nday = Today()\nhour = Now()\n"
                  "return String(sample.Echo(day), \"hh:mm:ss\") + String(sample.Echo(hour), \" yyyy-mm-dd\") + "
                  "String(sample.Echo(none), \" yyyy-mm-dd hh:mm\")"),
              "00:00:00 1899-12-30 1899-12-30 00:00");
}

TEST_F(Automation, NumbersThatScriptsDontHaveArrive) {
    // The values are chosen to break when they pass through too narrow a type. 40000 and
    // 4000000000 would turn negative in signed 16 and 32 bits. -9007199254740993 is one beyond
    // 2^53 in size, so a double would round it to an even neighbour, and 9000000000000000001 would
    // lose its last digit in the same way.
    const std::pair<int, const char*> cases[] = {{VT_I1, "-5"},
                                                 {VT_UI2, "40000"},
                                                 {VT_UI4, "4000000000"},
                                                 {VT_I8, "-9007199254740993"},
                                                 {VT_UI8, "9000000000000000001"},
                                                 {VT_CY, "-12.5"},
                                                 {VT_DECIMAL, "1234567890123456.78"}};
    for (const auto& [type, text] : cases)
        EXPECT_EQ(run("return String(sample.Number(" + std::to_string(type) + "))"), text) << type;
}

TEST_F(Automation, TinyNumbersInTextsAreNotNothing) {
    // 1.5e-40 lies below the smallest normal float, about 1.18e-38, but a double holds it in full
    // precision. The comparison gives "true" only if the text became neither zero nor a rounded
    // float. The second half makes sure that a text which does mean zero still arrives as 0.
    EXPECT_EQ(run("double x\nsample.Rate = \"1.5e-40\"\nx = sample.Rate\nsample.Rate = \"0.0\"\n"
                  "return String(x = 1.5e-40) + String(sample.Rate)"),
              "true0");
}

TEST_F(Automation, ArraysKeepTheirItemsInOrder) {
    // The number of items is kept but the script's lower bound is not: 5 to 7 goes out as 0 to 2.
    EXPECT_EQ(run("long x[5 to 7]\nreturn sample.Form(x)"), "i4[0 to 2]");
    EXPECT_EQ(run("any x[], y\nx[1] = 7\nx[2] = \"b\"\ny = sample.Echo(x)\nx = y\n"
                  "return sample.Form(x) + \" \" + String(x[1]) + x[2]"),
              "variant[0 to 1] 7b");
    EXPECT_EQ(run("string x[]\nx = {\"a\", \"b\", \"ö\"}\nreturn sample.Joined(x)"), "a;b;ö;");
    // The numbers name their own places: 21 stands at [2, 1] and 12 at [1, 2]. If the two
    // dimensions were exchanged on one of the ways, the items would land elsewhere and the text
    // would differ.
    EXPECT_EQ(run("long x[2, 3]\nany y\nx[2, 1] = 21\nx[1, 2] = 12\ny = sample.Echo(x)\nx = y\n"
                  "return sample.Form(x) + \" \" + String(x[2, 1]) + \" \" + String(x[1, 2])"),
              "i4[0 to 1][0 to 2] 21 12");
    // Here too an item is ten times its first index plus its second, so the expected text reads
    // 11, 21, 12, 23.
    EXPECT_EQ(run("long x[1 to 2, 1 to 3]\nx = sample.Grid()\n"
                  "return String(x[1, 1]) + String(x[2, 1]) + String(x[1, 2]) + String(x[2, 3])"),
              "11211223");
}

TEST_F(Automation, ItemsOfArraysLoseNothing) {
    // This text is put behind a declaration of x, which must have items 1 to 3. It prints the
    // array's form first and then the items, with nulls written out as a word.
    const std::string show =
        "any y[]\ny = sample.Echo(x)\nlong i\nstring all\nall = sample.Form(x)\nfor i = 1 to 3\n"
        "if IsNull(y[i]) then\nall += \" null\"\nelse\nall += \" \" + String(y[i])\nend if\n"
        "end for\nreturn all";
    // An array of doubles would spoil the second item: near 1.2e15 doubles are 0.25 apart, so .78
    // would become .75. That is why the whole array goes as variants, although 1.25 and 3 would
    // fit a double.
    EXPECT_EQ(run("decimal x[]\nx = {1.25, 1234567890123456.78, 3}\n" + show),
              "variant[0 to 2] 1.25 1234567890123456.78 3");
    // An array of i4 or r8 has no room for a null. With null items even `long` therefore goes out
    // as variants, while the array without nulls in the test above goes as i4.
    for (const char* type : {"long", "double", "date", "string", "decimal", "unsignedlong"})
        EXPECT_EQ(run(std::string(type) + " x[3]\nSetNull(x[1])\nSetNull(x[2])\nSetNull(x[3])\n" + show),
                  "variant[0 to 2] null null null")
            << type;

    // From others: each number as it is alone, in an array that has one type.
    const TestSession session;
    // The rows below take the first `count` of these. 7 fits `long`, 3000000000 fits only
    // `unsignedlong` of the two, and the last is 2^53 + 1, which a double can't hold.
    const int64_t wide[] = {7, 3'000'000'000, 9'007'199'254'740'993};
    // The array's type must suit its largest item: VT_I8 with 7 alone becomes `long`, but with
    // 3000000000 it becomes `decimal`, and the same numbers as VT_UI8 become `unsignedlong`. VT_CY
    // counts ten-thousandths, so 9007199254740993 reads as 900719925474.0993.
    for (const auto& [type, count, expected, last] : {std::tuple(VT_I8, 1, type_long, "7"),
                                                      {VT_I8, 2, type_decimal, "3000000000"},
                                                      {VT_UI8, 2, type_unsignedlong, "3000000000"},
                                                      {VT_CY, 3, type_decimal, "900719925474.0993"}}) {
        const SAFEARRAYBOUND bound = {static_cast<uint32_t>(count), 0};
        VARIANT array = {};
        array.type = static_cast<VARTYPE>(VT_ARRAY | type);
        array.array = SafeArrayCreate(type, 1, &bound);
        // One source array serves all three types because VT_I8, VT_UI8 and VT_CY are each stored
        // as a 64-bit integer.
        for (int32_t i = 0; i < count; ++i) SafeArrayPutElement(array.array, &i, &wide[i]);
        OB_DATA_NODE cell = {};
        ASSERT_EQ(KZOLE_VariantToObData(session, &array, &cell, 0), 0) << type;
        EXPECT_EQ(cell.type, expected) << type;
        // The last item is the one that decides the type, and the index here starts at 0, unlike
        // in the scripts.
        const OB_DATA_NODE* item = ot_array_index(session, cell.array, static_cast<uint32_t>(count - 1));
        SH_DEC decimal;
        char text[64] = "";
        // Reading each result as a decimal lets one text comparison do for `long`, `unsignedlong`
        // and `decimal`.
        ASSERT_TRUE(conversion::readDecimal(session, *item, &decimal));
        ConvDecimalToAscii(text, &decimal);
        EXPECT_STREQ(text, last) << type;
        ot_free_out_node(session, &cell);
        // The type carries VT_ARRAY, so this also destroys the array made by SafeArrayCreate.
        VariantClear(&array);
    }
}

TEST_F(Automation, ArgumentsByReferenceComeBack) {
    // `Change` adds one to the number and "!" to the text: 4 and "ab" become 5 and "ab!".
    EXPECT_EQ(run("long n = 4\nstring s = \"ab\"\nsample.Change(ref n, ref s)\nreturn String(n) + s"), "5ab!");
    // A single item can be passed by reference as well. The untouched n[3] goes from 0 to 1, and
    // s[2] is written back into an array without fixed bounds.
    EXPECT_EQ(run("long n[3]\nstring s[]\ns[2] = \"b\"\nsample.Change(ref n[3], ref s[2])\nreturn String(n[3]) + s[2]"),
              "1b!");
    EXPECT_EQ(run("any a\nsample.Fill(ref a)\nreturn String(a)"), "3.5");
    // Like an assignment: what the array doesn't get is empty.
    for (const auto& [count, items] : {std::pair("2", "120"), {"0", "000"}})
        EXPECT_EQ(run("long n[3]\nn = {7, 8, 9}\nsample.List(" + std::string(count) +
                      ", ref n)\nreturn String(n[1]) + String(n[2]) + String(n[3])"),
                  items);
}

TEST_F(Automation, NothingIsNullAndMayBeAssigned) {
    for (const char* type : {"string", "double", "decimal", "long", "boolean", "datetime", "blob", "OleObject"})
        EXPECT_EQ(run(std::string(type) + " x\nx = sample.None\nif IsNull(x) then return \"null\"\nreturn \"a value\""),
                  "null")
            << type;
    // The other direction: a null `long` must go out as null and not as an i4 of 0.
    EXPECT_EQ(run("long x\nSetNull(x)\nreturn sample.Form(x)"), "null");
}

// As cells that nobody has filled.
TEST_F(Automation, NothingMayStandInEveryArray) {
    // The values are assigned to `one` first and compared with it later. Otherwise Now() could
    // give two different moments and the datetime row would fail by chance.
    const std::pair<const char*, const char*> cases[] = {
        {"string", "\"text\""}, {"long", "7"}, {"decimal", "7.25"}, {"datetime", "DateTime(Today(), Now())"}};
    for (const auto& [type, value] : cases)
        for (const char* bounds : {"[]", "[3]"})
            EXPECT_EQ(run("any cells[]\n" + std::string(type) + " x" + bounds + ", one\none = " + value +
                          "\ncells[1] = sample.None\ncells[2] = one\ncells[3] = sample.None\nx = sample.Echo(cells)\n"
                          "string all\nall = String(IsNull(x[1])) + String(x[2] = one) + String(IsNull(x[3]))\n"
                          "x[3] = one\nreturn all + String(x[3] = one)"),
                      "truetruetruetrue")
                << type << bounds;
}

// Converts a text cell for a declared parameter directly, without a script. "17" becomes an i4,
// while "many" is no number and stays a text, still with result 0. An out parameter or a pointer
// to a double adds VT_BYREF; a pointer to a VARIANT leaves the value as it is and sets
// `wantsVariant` instead.
TEST_F(Automation, ParametersGetTheTypeThatTheyDeclare) {
    const TestSession session;
    const TYPEDESC number = {.type = VT_R8}, any = {.type = VT_VARIANT};
    const struct {
        ELEMDESC parameter;
        const char* text;
        VARTYPE type;
        int32_t byVariant;
    } cases[] = {
        {{{.type = VT_I4}, PARAMFLAG_FIN}, "17", VT_I4, 0},
        {{{.type = VT_UI1}, PARAMFLAG_FIN}, "xyz", VT_UI1, 0},
        {{{.type = VT_I4}, PARAMFLAG_FIN}, "many", VT_BSTR, 0},   // the object may still take it
        {{{.type = VT_BSTR}, PARAMFLAG_FOUT}, "x", VT_BSTR | VT_BYREF, 0},
        {{{.type = VT_PTR, .pointed = &number}, PARAMFLAG_FIN}, "2.5", VT_R8 | VT_BYREF, 0},
        {{{.type = VT_PTR, .pointed = &any}, PARAMFLAG_FIN}, "x", VT_BSTR, 1},
    };
    for (const auto& [parameter, text, type, byVariant] : cases) {
        OB_DATA_NODE cell = {{0}, pointer_flags, type_string};
        cell.text = ob_dup_string(session, text);
        VARIANT value;
        int32_t wantsVariant = 0;
        EXPECT_EQ(KZOLE_ObDataToTypedVariant(session, &cell, &value, &parameter, &wantsVariant), 0);
        EXPECT_EQ(value.type, type) << text;
        EXPECT_EQ(wantsVariant, byVariant);
        // VariantClear doesn't free what a VT_BYREF value refers to. Without the flag, the text of
        // the out parameter is released too.
        value.type &= ~VT_BYREF;
        VariantClear(&value);
        ot_free_out_node(session, &cell);
    }
}
