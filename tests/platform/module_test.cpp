// Modules by name, and calls with arguments that are put together at run time.

#include "platform/module.h"

#include <gtest/gtest.h>

#include <filesystem>
#include <fstream>
#include <stdexcept>

#include "foundation/skzheap.h"
#include "platform/path.h"
#include "platform/testing.h"

namespace {

std::string fileNameOf(HMODULE module) {
    char path[260];
    return {path, GetModuleFileNameA(module, path, sizeof path)};
}

int resultOf(HMODULE module, const char* name) {
    auto function = reinterpret_cast<int (*)()>(GetProcAddress(module, name));
    return function ? function() : -1;
}

TEST(Module, IsAbsentLoadableOrLoaded) {
    EXPECT_EQ(LoadLibraryA("missing80.dll"), nullptr);
    EXPECT_EQ(GetLastError(), ERROR_MOD_NOT_FOUND);

    testing_platform::TemporaryFolder elsewhere;
    SetCurrentDirectoryA(elsewhere.path().c_str());
    std::ofstream("broken80.dll") << "no module";
    EXPECT_EQ(LoadLibraryA("broken80"), nullptr);
    EXPECT_EQ(GetLastError(), ERROR_BAD_EXE_FORMAT);

    std::ofstream("sample80.dll") << "one beside the program comes first";
    EXPECT_EQ(GetModuleHandleA("sample80.dll"), nullptr);
    HMODULE module = LoadLibraryA("SAMPLE80.DLL");
    ASSERT_NE(module, nullptr);
    EXPECT_EQ(GetModuleHandleA("sample80"), module);
    EXPECT_EQ(LoadLibraryA(PROGRAMS "/sample80.dll"), module);
    EXPECT_EQ(fileNameOf(module), systemPath(PROGRAMS "/Sample80.dll"));
    FreeLibrary(module);
    EXPECT_EQ(resultOf(module, "seven"), 7);
    FreeLibrary(module);
    EXPECT_EQ(GetModuleHandleA("sample80"), nullptr);
}

TEST(Module, MayBeALibraryOfTheMachine) {
    HMODULE module = LoadLibraryA("libutil.so.1");   // part of every C library here, and used by nobody
    EXPECT_EQ(FreeLibrary(module), 1);
}

TEST(Module, FindsExportedNamesAlsoWithoutTheirDecoration) {
    HMODULE module = LoadLibraryA("sample80.dll");
    const struct {
        const char* name;
        int result;
    } cases[] = {
        {"seven", 7},
        {"_getVtableInfo_first@12", 1},
        {"_getVtableInfo_second@12", 2},
        {"_getVtableInfo_second", -1},   // nothing is taken off a name that is not decorated
        {"Seven", -1},
        {"printf", -1},   // belongs to a library that the module uses
    };
    for (const auto& one : cases) EXPECT_EQ(resultOf(module, one.name), one.result) << one.name;
}

TEST(Module, KnowsTheProgramAndThisLibraryInIt) {
    HMODULE program = GetModuleHandleA(nullptr);
    ASSERT_NE(program, nullptr);
    EXPECT_EQ(fileNameOf(program), systemPath(std::filesystem::read_symlink("/proc/self/exe").string()));
    EXPECT_EQ(fileNameOf(nullptr), fileNameOf(program));
    EXPECT_EQ(GetModuleHandleA("TEST_platform"), nullptr);   // its name has no extension, so this asks for a library

    HMODULE library = LoadLibraryA("Rari80.dll");
    EXPECT_EQ(GetModuleHandleA("rari80"), library);
    EXPECT_EQ(GetProcAddress(library, "KzHeap_malloc"), reinterpret_cast<void*>(&KzHeap_malloc));
    EXPECT_EQ(FreeLibrary(library), 1);
}

// ---- calls -----------------------------------------------------------------------------------------

#define REMOVES_ITS_ARGUMENTS __attribute__((stdcall))

struct Arguments {
    int32_t first;
    double second;
    int16_t third, padding;
};
static_assert(sizeof(Arguments) == 16);

constexpr Arguments arguments = {-3, 2.5, 7, 0};

REMOVES_ITS_ARGUMENTS int32_t sum(int32_t a, double b, int32_t c) {
    return a + static_cast<int32_t>(2 * b) + c;
}
REMOVES_ITS_ARGUMENTS int64_t wide(int32_t a, double, int32_t) {
    return a * 0x1'0000'0000LL;
}
REMOVES_ITS_ARGUMENTS double product(int32_t a, double b, int32_t c) {
    return a * b * c;
}
REMOVES_ITS_ARGUMENTS float half(int32_t, double b, int32_t) {
    return static_cast<float>(b) / 2;
}
int32_t leaving(int32_t a, double, int32_t c) {
    return a * c;
}
REMOVES_ITS_ARGUMENTS int32_t tooMany(int32_t a, double, int32_t, int32_t extra) {
    volatile int32_t* own = &extra;   // a function may change its own copies
    *own = 1;
    return a;
}
REMOVES_ITS_ARGUMENTS int32_t tooFew(int32_t a) {
    return a;
}
REMOVES_ITS_ARGUMENTS int32_t misalignment(int32_t a, double, int32_t) {
    return static_cast<int32_t>(reinterpret_cast<uintptr_t>(&a) % 16);
}
REMOVES_ITS_ARGUMENTS int32_t throwing(int32_t, double, int32_t) {
    throw std::runtime_error("from inside");
}

template <class Function>
CallResult call(Function* function, bool floating = false, uint32_t size = sizeof arguments) {
    return callWithArguments(reinterpret_cast<const void*>(function), &arguments, size, floating);
}

TEST(Call, HandsOverTheBlockAndTellsWhetherItWasTaken) {
    const struct {
        const char* name;
        CallResult result;
        int32_t integer;
        bool removed;
    } cases[] = {
        {"sum", call(sum), 9, true},
        {"leaving", call(leaving), -21, false},
        {"tooMany", call(tooMany), -3, false},
        {"tooFew", call(tooFew), -3, false},
        {"exactly one", call(tooFew, false, 4), -3, true},
        {"misalignment", call(misalignment), 0, true},
    };
    for (const auto& one : cases) {
        EXPECT_EQ(static_cast<int32_t>(one.result.integer), one.integer) << one.name;
        EXPECT_EQ(one.result.argumentsRemoved, one.removed) << one.name;
    }
    EXPECT_EQ(call(wide).integer, 0xFFFFFFFD'00000000);
    EXPECT_EQ(call(product, true).floating, -52.5);
    EXPECT_EQ(call(half, true).floating, 1.25);
}

TEST(Call, LetsExceptionsThrough) {
    int caught = 0;
    for (int i = 0; i < 3; ++i) try {
            call(throwing);
        } catch (const std::runtime_error&) {
            ++caught;
        }
    EXPECT_EQ(caught, 3);
}

// The processor has room for eight such results; one that is left over spoils later arithmetic.
TEST(Call, LeavesNoFloatingPointResultBehind) {
    for (int i = 0; i < 9; ++i) call(product);
    volatile long double one = 1;
    EXPECT_EQ(one + one, 2);
}

}   // namespace
