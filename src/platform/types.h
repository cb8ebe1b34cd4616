// The words in which the platform layer speaks: handles, result codes, ids. What every function of the platform owes its caller: no
// exception leaves it, its result tells a failure, and it may be called on any thread, unless its header says otherwise. Whoever opens
// something closes it. Scripts run only through objects of other modules (platform/components.h).
//
// Handles are small numbers or opaque pointers of 32 bits, as value cells, drivers and stored records carry them. Everything that is opened
// and closed shares one number space: 0 to 2 are the standard streams, 0 also reads as "closed", -1 as "failed"; the first real handle is 3.

#pragma once

#include <cstddef>
#include <cstdint>

#pragma GCC visibility push(default)   // modules beside the library call these, too

using HANDLE = int32_t;
inline constexpr HANDLE INVALID_HANDLE_VALUE = -1;

struct LoadedModule;
using HMODULE = LoadedModule*;   // a library or program in this process; null is the program itself

using HWND = uint32_t;      // a window's number; 0 is none
using HGLOBAL = uint32_t;   // a global memory block's number; never its address

// What is drawn with and on. All come from one number space (toolkit/drawing.h); 0 is none.
using HGDIOBJ = uint32_t;
using HDC = uint32_t;
using HBITMAP = uint32_t;
using HBRUSH = uint32_t;   // 1 to 25 also stand for a system colour, plus 1
using HPEN = uint32_t;
using HFONT = uint32_t;
using HRGN = uint32_t;
using HPALETTE = uint32_t;
using HICON = uint32_t;
using HCURSOR = uint32_t;   // an icon with a hot spot
using HMENU = uint32_t;
using HACCEL = uint32_t;
using COLORREF = uint32_t;   // red in the lowest byte, then green and blue

// Error numbers, as `GetLastError` gives them for the calling thread.
inline constexpr uint32_t ERROR_SUCCESS = 0;
inline constexpr uint32_t ERROR_FILE_NOT_FOUND = 2;
inline constexpr uint32_t ERROR_PATH_NOT_FOUND = 3;
inline constexpr uint32_t ERROR_TOO_MANY_OPEN_FILES = 4;
inline constexpr uint32_t ERROR_ACCESS_DENIED = 5;
inline constexpr uint32_t ERROR_INVALID_HANDLE = 6;
inline constexpr uint32_t ERROR_NOT_ENOUGH_MEMORY = 8;
inline constexpr uint32_t ERROR_NOT_SAME_DEVICE = 17;
inline constexpr uint32_t ERROR_NO_MORE_FILES = 18;
inline constexpr uint32_t ERROR_SHARING_VIOLATION = 32;
inline constexpr uint32_t ERROR_LOCK_VIOLATION = 33;
inline constexpr uint32_t ERROR_FILE_EXISTS = 80;
inline constexpr uint32_t ERROR_INVALID_PARAMETER = 87;
inline constexpr uint32_t ERROR_DISK_FULL = 112;
inline constexpr uint32_t ERROR_BUFFER_OVERFLOW = 111;
inline constexpr uint32_t ERROR_INVALID_NAME = 123;
inline constexpr uint32_t ERROR_MOD_NOT_FOUND = 126;
inline constexpr uint32_t ERROR_PROC_NOT_FOUND = 127;
inline constexpr uint32_t ERROR_DIR_NOT_EMPTY = 145;
inline constexpr uint32_t ERROR_ALREADY_EXISTS = 183;
inline constexpr uint32_t ERROR_BAD_EXE_FORMAT = 193;
inline constexpr uint32_t ERROR_ENVVAR_NOT_FOUND = 203;
inline constexpr uint32_t ERROR_MORE_DATA = 234;
inline constexpr uint32_t ERROR_NO_MORE_ITEMS = 259;

uint32_t GetLastError();
void SetLastError(uint32_t error);
namespace platform {

inline int32_t refuse(uint32_t error) {   // 0 is the word for failure of most services
    SetLastError(error);
    return 0;
}

}   // namespace platform

inline constexpr uint32_t path_size = 260;         // the bytes that buffers and records have for a path, with its NUL
inline constexpr uint32_t INFINITE = 0xFFFFFFFF;   // a wait without an end

#pragma GCC visibility pop
