// Services of the platform when memory has run out: each fails with its own word for it, and works again afterwards.

#include <gtest/gtest.h>

#include <fstream>
#include <functional>
#include <span>

#include "no_memory.h"
#include "platform/com.h"
#include "platform/compound.h"
#include "platform/environment.h"
#include "platform/file.h"
#include "platform/global.h"
#include "platform/module.h"
#include "platform/path.h"
#include "platform/profile.h"
#include "platform/registry.h"
#include "platform/testing.h"
#include "platform/thread.h"
#include "platform/user.h"
#include "platform/wait.h"
#include "toolkit/common_dialogs.h"
#include "toolkit/message.h"
#include "toolkit/user.h"

using namespace platform;

namespace {

TEST(OutOfMemory, IsAFailureLikeAnyOther) {
#ifdef KZ_SANITIZE
    GTEST_SKIP() << "the sanitizers need memory of their own";
#endif
    testing_platform::TemporaryFolder folder;
    const std::string existing = folder.path() + "/a file with a name that is not short.txt", missing = existing + "x";
    std::ofstream(existing) << "text";
    const char *path = existing.c_str(), *other = missing.c_str();
    WriteProfileStringA("section of some length", "a key of some length", "a value of some length");
    HKEY key, opened;
    RegCreateKeyA(HKEY_CURRENT_USER, "a key of some length", &key);
    HANDLE source = RegisterEventSourceA("a source of some length");
    char text[260];
    WIN32_FIND_DATAA found;
    OPENFILENAMEA dialog = {};
    GUID id;
    IStorage* storage;

    const struct {
        const char* name;
        std::function<int64_t()> call;
        int64_t failure;
    } services[] = {
        {"CreateFileA", [&] { return CreateFileA(path, GENERIC_READ, 0, OPEN_EXISTING); }, INVALID_HANDLE_VALUE},
        {"GetFileAttributesA", [&] { return GetFileAttributesA(path); }, 0xFFFFFFFF},
        {"allowToRun", [&] { return allowToRun(path); }, 0},
        {"MoveFileA", [&] { return MoveFileA(path, other); }, 0},
        {"CopyFileA", [&] { return CopyFileA(path, other, 0); }, 0},
        {"ReplaceFileA", [&] { return ReplaceFileA(other, path); }, 0},
        {"DeleteFileA", [&] { return DeleteFileA(path); }, 0},
        {"CreateDirectoryA", [&] { return CreateDirectoryA(other); }, 0},
        {"RemoveDirectoryA", [&] { return RemoveDirectoryA(path); }, 0},
        {"GetTempFileNameA", [&] { return GetTempFileNameA(folder.path().c_str(), "x", 0, text); }, 0},
        {"FindFirstFileA", [&] { return FindFirstFileA(path, &found); }, INVALID_HANDLE_VALUE},
        {"GetFullPathNameA", [&] { return GetFullPathNameA(path, sizeof text, text, nullptr); }, 0},
        {"SearchPathA", [&] { return SearchPathA(nullptr, path, nullptr, sizeof text, text, nullptr); }, 0},
        {"SetCurrentDirectoryA", [&] { return SetCurrentDirectoryA(folder.path().c_str()); }, 0},
        {"GetPrivateProfileStringA",
         [&] { return GetPrivateProfileStringA("section", "key", "default", text, sizeof text, path); }, 7},
        {"GetPrivateProfileIntA", [&] { return GetPrivateProfileIntA("section", "key", 5, path); }, 5},
        {"WritePrivateProfileStringA", [&] { return WritePrivateProfileStringA("section", "key", "value", path); }, 0},
        {"RegCreateKeyA", [&] { return RegCreateKeyA(key, "another key of some length", &opened); },
         ERROR_NOT_ENOUGH_MEMORY},
        {"RegSetValueExA", [&] { return RegSetValueExA(key, "a", REG_SZ, path, 40); }, ERROR_NOT_ENOUGH_MEMORY},
        {"LoadLibraryA", [&] { return LoadLibraryA("a library of some length.dll") != nullptr; }, 0},
        {"GetModuleFileNameA", [&] { return GetModuleFileNameA(nullptr, text, sizeof text); }, 0},
        {"SetEnvironmentVariableA", [&] { return SetEnvironmentVariableA("A_VARIABLE_OF_SOME_LENGTH", "x"); }, 0},
        {"RegisterEventSourceA", [&] { return RegisterEventSourceA("another source of some length"); }, 0},
        {"ReportEventA", [&] { return ReportEventA(source, 0, 0, 0, 1, &path); }, 0},
        {"GetOpenFileNameA", [&] { return GetOpenFileNameA(&dialog); }, 0},
        {"GlobalAlloc", [&] { return GlobalAlloc(GMEM_MOVEABLE, 100 << 20); }, 0},
        {"MessageBoxA", [&] { return MessageBoxA(0, path, "a", MB_YESNO); }, IDNO},
        {"MessageBoxA, longer characters", [&] { return MessageBoxA(0, "表", "a", MB_YESNO); }, IDNO},
        {"CoCreateGuid", [&] { return CoCreateGuid(&id); }, S_OK},
        {"StgCreateDocfile", [&] { return StgCreateDocfile(nullptr, STGM_READWRITE, &storage); }, E_OUTOFMEMORY},
    };
    int64_t results[std::size(services)] = {};
    {
        NoMemory outside;
        for (size_t i = 0; i < std::size(services); ++i) try {
                results[i] = services[i].call();
            } catch (...) {
                results[i] = -100;
            }
    }
    for (size_t i = 0; i < std::size(services); ++i) EXPECT_EQ(results[i], services[i].failure) << services[i].name;
    EXPECT_EQ(GetFileAttributesA(path), FILE_ATTRIBUTE_ARCHIVE);
    EXPECT_EQ(GetProfileStringA("section of some length", "a key of some length", "", text, sizeof text), 22u);
    EXPECT_EQ(RegCreateKeyA(key, "another key of some length", &opened), ERROR_SUCCESS);
}

TEST(OutOfMemory, IsToldByWaitsThreadsMessagesAndWindows) {
#ifdef KZ_SANITIZE
    GTEST_SKIP() << "the sanitizers need memory of their own";
#endif
    static MSG message;
    static const char name[] = "a name that is too long to be kept inside a string object";
    static HWND window;
    struct Case {
        const char* service;
        uint32_t (*use)();
    };
    constexpr Case withoutQueue[] = {
        {"PeekMessage", [] { return uint32_t(PeekMessageA(&message, 0, 0, 0, 0)); }},
        {"GetMessage", [] { return uint32_t(GetMessageA(&message, 0, 0, 0)); }},
        {"PostMessage to itself", [] { return uint32_t(PostMessageA(0, WM_USER, 0, 0)); }},
        {"SetTimer", [] { return SetTimer(0, 0, 10, nullptr); }},
        {"MsgWait", [] { return MsgWaitForMultipleObjects(0, nullptr, 0) + 1; }},   // -1 is its failure
        {"CreateWindow", [] { return CreateWindowA("C", "", 0, nullptr); }},
        {"CreateEvent", [] { return uint32_t(CreateEventA(0, 0)); }},
        {"CreateSemaphore", [] { return uint32_t(CreateSemaphoreA(0, 1)); }},
        {"beginThread", [] { return uint32_t(beginThread([](void*) { return 0u; }, nullptr)); }},
        {"RegisterClass",
         [] {
             WNDCLASSA windowClass{name, DefWindowProcA, 0};
             return uint32_t(RegisterClassA(&windowClass));
         }},
        {"RegisterWindowMessage", [] { return RegisterWindowMessageA(name); }},
    };
    constexpr Case withQueue[] = {
        {"CreateWindow", [] { return CreateWindowA("C", name, window, nullptr); }},
        {"SetProp", [] { return uint32_t(SetPropA(window, name, 1)); }},
        {"SetTimer", [] { return SetTimer(0, 0, 10, nullptr); }},
        {"PostMessage",
         [] {   // there may be room for some
             for (int i = 0; i < 1000; ++i)
                 if (!PostMessageA(window, WM_USER, 0, 0)) return 0u;
             return 1u;
         }},
    };
    auto expectFailures = [](std::span<const Case> cases) {
        uint32_t results[20], errors[20];   // looked at when there is memory for it again
        {
            NoMemory here;
            for (size_t i = 0; i < cases.size(); ++i) {
                SetLastError(0);
                results[i] = cases[i].use();
                errors[i] = GetLastError();
            }
        }
        for (size_t i = 0; i < cases.size(); ++i) {
            EXPECT_EQ(results[i], 0u) << cases[i].service;
            EXPECT_EQ(errors[i], ERROR_NOT_ENOUGH_MEMORY) << cases[i].service;
        }
    };
    WNDCLASSA windowClass{"C", DefWindowProcA, 0};
    RegisterClassA(&windowClass);
    expectFailures(withoutQueue);
    window = CreateWindowA("C", "", 0, nullptr);
    expectFailures(withQueue);
    EXPECT_EQ(DestroyWindow(window), 1);
    EXPECT_EQ(UnregisterClassA("C"), 1);   // no window is left in the count
}

}   // namespace
