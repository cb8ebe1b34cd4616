// Opcodes of texts and of the functions that are compiled without a call.

#include "script.h"

namespace {

TEST(Opcodes, KnowTheBuiltInFunctions) {
    Script s;
    check({{{s.D(32767.9), SM_INT}, "int 32767"},
           {{s.D(32768), SM_INT}, "int 0"},
           {{s.D(-2.5), SM_INT}, "int -3"},
           {{L(INT32_MIN), SM_ABS_LONG}, "long -2147483648"},
           {{s.S("\351"), SM_ASC, 0}, "int 233"},
           {{s.S(""), SM_ASC, 0}, "int 0"},
           {{s.D(2.1), SM_CEILING}, "double 3"},
           {{I(5), SM_FACT}, "double 120"},
           {{I(-5), SM_FACT}, "double 1"},
           {{I(171), SM_FACT}, "null double"},
           {{L(0x12345678), SM_INTHIGH}, "int 4660"},
           {{L(0x12345678), SM_INTLOW}, "int 22136"},
           {{s.S("1998-12-31"), SM_ISDATE, 0}, "bool 1"},
           {{s.S("nonsense"), SM_ISDATE, 0}, "bool 0"},
           {{s.S("10:20"), SM_ISTIME, 0}, "bool 1"},
           {{s.S("12.5"), SM_ISNUMBER, 0}, "bool 1"},
           {{s.S(""), SM_ISNUMBER, 0}, "bool 0"},
           {{null(type_string), SM_ISNUMBER, 0}, "null bool"},
           {{null(type_long), SM_ISNULL}, "bool 1"},
           {{s.S("  a b \t "), SM_TRIM, 0}, "string a b \t"},
           {{s.S("  a "), SM_LEFTTRIM, 0}, "string a "},
           {{s.S(" a  "), SM_RIGHTTRIM, 0}, "string  a"},
           {{s.S("aBc"), SM_UPPER, 0}, "string ABC"},
           {{s.S("aBc"), SM_LOWER, 0}, "string abc"},
           {{s.S("abc"), SM_LEN_STRING, 0}, "long 3"},
           {{null(type_string), SM_LEN_STRING, 0}, "null long"},
           {{s.S("abcd"), SM_BLOB, 0, SM_LEN_BINARY, 1}, "long 4"},
           {{s.D(0), SM_LOGTEN}, "double 0"},
           {{s.D(100), SM_LOGTEN}, "double 2"},
           {{s.D(9), SM_SQRT}, "double 3"},
           {{L(INT32_MIN), L(-1), SM_MOD_LONG}, "long 0"},
           {{L(-7), L(3), SM_MOD_LONG}, "long -1"},
           {{null(type_long), L(0), SM_MOD_LONG}, "null long"},
           {{s.M("7.5"), s.M("2"), SM_MOD_DEC}, "dec 1.5"},
           {{UL(1), UL(4294967295), SM_MAX_ULONG}, "ulong 4294967295"},
           {{s.M("7.5"), s.M("2"), SM_MIN_DEC}, "dec 2"},
           {{s.D(7.5), s.D(2), SM_MIN_DOUBLE}, "double 2"}},
          s);
}

TEST(Opcodes, LookAfterTheStack) {
    Script s;
    check({{{L(1), L(2), SM_POP}, "long 1"},
           {{s.S("ab"), s.S("cd"), SM_CAT_STRING, SM_POP_POP}, "string abcd"},
           {{s.S("ab"), SM_COPY_CONST_STRING, 1, s.S("cd"), SM_CAT_STRING, SM_POP_FREE}, "string abcd"},
           {{s.S("ab"), SM_COPY_CONST_STRING, 1, s.S("cd"), SM_COPY_CONST_STRING, 1, SM_CAT_STRING, SM_FREE_FREE},
            "string abcd"},
           {{s.S("ab"), null(type_string), SM_CAT_STRING, SM_POP_POP}, "null string"},
           {{null(type_string), SM_COPY_LVALUE_STRING, 1}, "null string"},
           {{L(1), L(2), L(3), SM_POP_N_TIMES, 3}, "void"}},   // no call has left a result
          s);
}

}   // namespace
