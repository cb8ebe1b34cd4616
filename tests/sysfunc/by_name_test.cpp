// The functions on texts, numbers and dates as calls by name reach them. Compiled scripts have instructions of their own
// for many of them, which may differ in detail.

#include <variant>

#include "fixture.h"
#include "objmgr/session/session.h"

namespace {

constexpr ob_class_hndl system_functions = 16565;

struct Null {};
struct Integer {
    int16_t value;
};
struct Argument {
    std::variant<Null, Integer, int32_t, double, std::string> value;
    Argument(Null) : value(Null{}) {}
    Argument(Integer integer) : value(integer) {}
    Argument(int32_t number) : value(number) {}
    Argument(double number) : value(number) {}
    Argument(const char* text) : value(std::string(text)) {}

    OB_DATA_NODE cell(obThis* session) const {
        if (const auto* integer = std::get_if<Integer>(&value))
            return {{static_cast<uint16_t>(integer->value)}, short_flags, type_integer};
        if (const auto* number = std::get_if<int32_t>(&value))
            return {{static_cast<uint32_t>(*number)}, long_flags, type_long};
        const auto* real = std::get_if<double>(&value);
        const auto* text = std::get_if<std::string>(&value);
        if (!real && !text) return {{0}, pointer_flags | cell_null, type_string};
        const size_t size = real ? sizeof *real : text->size() + 1;
        void* data = kzstg_alc(session->heap, static_cast<uint32_t>(size), session->lvalue_pool);
        std::memcpy(data, real ? static_cast<const void*>(real) : text->c_str(), size);
        return {{nearAddress(data)}, pointer_flags, static_cast<uint16_t>(real ? type_double : type_string)};
    }
};

struct Call {
    const char* name;
    std::vector<Argument> arguments;
    std::string result;
};

void expectCalls(const std::vector<Call>& calls) {
    Compiled application({});
    obThis* session = application.session();
    for (const Call& call : calls) {
        std::vector<OB_DATA_NODE> cells;
        std::string shown = call.name;
        for (const Argument& argument : call.arguments) {
            cells.push_back(argument.cell(session));
            shown += " " + application.show(cells.back());
        }
        const int32_t status =
            rtRoutineExecByName(session, call.name, {session->typedef_group_id, system_functions}, nullptr,
                                class_function, 1, cells.data(), static_cast<int32_t>(cells.size()), 0, 0);
        const bool hasRun = status == call_done || status == call_failed;
        std::string result = hasRun ? "" : "status " + std::to_string(status);
        if (OB_DATA_NODE* value = hasRun ? rtReturnValGet(session) : nullptr) {
            result = application.show(*value);
            rtReturnValFree(session);
        }
        EXPECT_EQ(result, call.result) << shown;
    }
}

TEST(ByNameTest, Texts) {
    expectCalls({
        {"Mid", {"abc", 0}, "abc"},
        {"MidW", {"abc", 0}, ""},
        {"Mid", {"abcdef", 3, 2}, "cd"},
        {"Mid", {"abc", 9}, ""},
        {"Pos", {"abc", "b", 4}, "0"},
        {"Pos", {"abc", "b", 0}, "0"},
        {"Pos", {"abcabc", "b", 3}, "5"},
        {"Left", {"abc", -1}, ""},
        {"Right", {"abc", -1}, ""},
        {"Right", {"abc", 2}, "bc"},
        {"Fill", {"ab", 5}, "ababa"},
        {"Fill", {"", 5}, ""},
        {"LastPos", {"abcabc", "bc"}, "5"},
        {"LastPos", {"abcabc", "bc", 4}, "2"},
        {"Replace", {"abcdef", 0, 2, "X"}, "Xcdef"},
        {"Replace", {"abc", 10, 1, "X"}, "abcX"},
        {"WordCap", {"hELLO wORLD\tx"}, "Hello World\tx"},
        {"Asc", {Null()}, "null"},
        {"Asc", {"ä"}, "195"},
        {"Len", {Null()}, "null"},
        {"Match", {"abc", "[a"}, "false"},
        {"Match", {"abc", "^ab"}, "true"},
        {"Trim", {"  a b "}, "a b"},
        {"Upper", {"aäß"}, "AÄß"},
        {"Lower", {"ÀŁΩЖ"}, "àłωж"},
        {"WordCap", {"élan VITAL"}, "Élan Vital"},
        {"Match", {"Müller", "^M.ller$"}, "true"},
        {"Match", {"Müller", "M[a-z]ller"}, "false"},
    });
}

TEST(ByNameTest, TextsByCharacter) {
    expectCalls({
        {"Left", {"あい", 4}, "あ\xE3"},
        {"LeftC", {"あい", 4}, "あ"},
        {"LeftC", {"あい", 6}, "あい"},
        {"LeftW", {"Özlem", 2}, "Öz"},
        {"RightC", {"あい", 5}, "い"},
        {"RightW", {"Çö", 1}, "ö"},
        {"MidW", {"あ😀x", 2, 1}, "😀"},
        {"MidC", {"aあz", 3}, "あz"},
        {"MidC", {"aあz", 3, 3}, "あ"},
        {"MidC", {"aあz", 1, 2}, "a"},
        {"LenW", {"Özlem"}, "5"},
        {"LenW", {"a😀"}, "2"},
        {"PosW", {"あいx", "x"}, "3"},
        {"ReplaceW", {"あいx", 2, 1, "y"}, "あyx"},
        {"TrimW", {"　 a 　"}, "a"},
        {"FillW", {"あx", 3}, "あxあ"},
        {"FillC", {"あx", 6}, "あx"},
        {"MatchW", {"あx", "^.x"}, "true"},
    });
}

TEST(ByNameTest, Numbers) {
    expectCalls({
        {"Int", {70000.5}, "4464"},
        {"Int", {-3.2}, "-4"},
        {"Abs", {Integer{-32768}}, "32768"},
        {"Fact", {Integer{171}}, "null"},
        {"Fact", {Integer{-5}}, "1"},
        {"Fact", {Integer{5}}, "120"},
        {"Mod", {7, -3}, "1"},
        {"Mod", {-7, 3}, "-1"},
        {"Mod", {7.5, 2}, "1.5"},
        {"Max", {3, 4.5}, "4.5"},
        {"Min", {Null(), 4}, "null"},
        {"LogTen", {0}, "0"},
        {"LogTen", {1000}, "3"},
        {"Rand", {1}, "1"},
        {"Rand", {-5}, "0"},
        {"Randomize", {Integer{0}}, "1"},
        {"IntHigh", {65536}, "1"},
        {"IntLow", {65537}, "1"},
        {"Sign", {-0.5}, "-1"},
        {"Round", {2.345, 2}, "2.35"},
        {"Truncate", {-2.349, 2}, "-2.34"},
        {"Pi", {2}, "6.28319"},
        {"Integer", {"3.7"}, "3"},
        {"Integer", {"70000"}, "4464"},
        {"Integer", {"abc"}, "0"},
        {"Long", {"1,234"}, "1234"},
        {"Long", {Integer{1}, Integer{2}}, "131073"},
        {"Dec", {"1.50"}, "1.50"},
        {"Char", {65.9}, "65"},
        {"Char", {"x"}, "120"},
        {"String", {1234.5, "#,##0.00"}, "1,234.50"},
        {"String", {Null()}, "null"},
        {"ClassName", {5}, "long"},
    });
}

// An error has been raised then, and the call has a result all the same.
TEST(ByNameTest, NumbersThatAFunctionRefuses) {
    expectCalls({{"Mod", {5, 0}, "null"}, {"Sqrt", {-4}, "-4"}, {"Log", {0}, "0"}});
    EXPECT_EQ(testing_platform::takeBoxes().size(), 3u);
}

}   // namespace
