// Files and directories.
//
// Sharing is kept among all programs of this system: opening a file whose other holders do not allow
// it fails with ERROR_SHARING_VIOLATION, and so does deleting or moving one that is open. A file that is
// marked read-only is neither written nor deleted. Paths are taken in either form (platform/path.h).

#pragma once

#include <string>
#include <string_view>

#include "platform/types.h"
#include "platform/wait.h"   // CloseHandle

inline constexpr uint32_t GENERIC_READ = 0x80000000;
inline constexpr uint32_t GENERIC_WRITE = 0x40000000;
// With GENERIC_WRITE: each write goes to the end, in one piece, unless another place was sought last.
inline constexpr uint32_t FILE_APPEND_DATA = 4;
inline constexpr uint32_t FILE_SHARE_READ = 1;
inline constexpr uint32_t FILE_SHARE_WRITE = 2;
inline constexpr uint32_t CREATE_NEW = 1;   // fails with ERROR_FILE_EXISTS
inline constexpr uint32_t CREATE_ALWAYS = 2;
inline constexpr uint32_t OPEN_EXISTING = 3;
inline constexpr uint32_t OPEN_ALWAYS = 4;
// As CREATE_ALWAYS, but what is written comes in the old file's place only with `FinishFile`. Closed before, it leaves no trace.
inline constexpr uint32_t CREATE_SUCCESSOR = 6;
inline constexpr uint32_t FILE_FLAG_WRITE_THROUGH = 0x80000000;
inline constexpr uint32_t FILE_FLAG_GATHER_WRITES = 1;   // small ones reach the file together, after moments

HANDLE CreateFileA(const char* path, uint32_t access, uint32_t share, uint32_t disposition, uint32_t flags = 0);
int32_t ReadFile(HANDLE file, void* buffer, uint32_t size, uint32_t* read);           // 1; at the end 1 with 0 read
int32_t WriteFile(HANDLE file, const void* data, uint32_t size, uint32_t* written);   // 0 when not all was written
int32_t FinishWrites(HANDLE file);   // what was gathered is in the file; 0 when something could not be written
int32_t FinishFile(HANDLE file);     // 1 also for files that were opened otherwise; nothing may be written afterwards
inline constexpr uint32_t FILE_BEGIN = 0, FILE_CURRENT = 1, FILE_END = 2;
uint32_t SetFilePointer(HANDLE file, int32_t distance, uint32_t from);   // new position, 0xFFFFFFFF on failure
int32_t SetEndOfFile(HANDLE file);                                       // cuts or extends at the position
uint32_t GetFileSize(HANDLE file);                                       // 0xFFFFFFFF on failure or from 4 GB
int32_t FlushFileBuffers(HANDLE file);                                   // returns when the disk has it

// The same at a place of their own; the file's position stays where it is.
int32_t ReadFileAt(HANDLE file, uint32_t position, void* buffer, uint32_t size, uint32_t* read);
int32_t WriteFileAt(HANDLE file, uint32_t position, const void* data, uint32_t size, uint32_t* written);

// Numbered locks that every opening of a file shares, in this process and others. They mean what their users
// agree on, keep nobody from reading or writing, and end with the handle. A shared lock needs a file that is open
// for reading, an exclusive one a file open for writing.
inline constexpr uint32_t LOCKFILE_FAIL_IMMEDIATELY = 1;   // otherwise it waits for the others
inline constexpr uint32_t LOCKFILE_EXCLUSIVE_LOCK = 2;
int32_t LockFileEx(HANDLE file, uint32_t flags, uint32_t number);
int32_t UnlockFileEx(HANDLE file, uint32_t number);

// Another number whenever the bytes have changed; 0 for a moment after a change, while one more might not show.
uint64_t GetFileChangeStamp(HANDLE file);

inline constexpr uint32_t FILE_ATTRIBUTE_READONLY = 0x01;
inline constexpr uint32_t FILE_ATTRIBUTE_HIDDEN = 0x02;
inline constexpr uint32_t FILE_ATTRIBUTE_SYSTEM = 0x04;
inline constexpr uint32_t FILE_ATTRIBUTE_DIRECTORY = 0x10;
inline constexpr uint32_t FILE_ATTRIBUTE_ARCHIVE = 0x20;

uint32_t GetFileAttributesA(const char* path);   // 0xFFFFFFFF when there is none
#pragma GCC visibility push(default)             // modules beside the library call these, too
int32_t DeleteFileA(const char* path);
#pragma GCC visibility pop
int32_t MoveFileA(const char* from, const char* to);   // fails when the target exists; a folder stays on its device
// Puts a finished file in the place of another, which need not exist, and keeps that one's owner and rights.
// Whoever opens the target finds the old text or the new one, also after a power failure. Those who read the
// old one meanwhile, and let others write, keep it.
#pragma GCC visibility push(default)
int32_t ReplaceFileA(const char* target, const char* replacement);
#pragma GCC visibility pop
int32_t CopyFileA(const char* from, const char* to, int32_t failIfExists);
namespace platform {

std::string pathOfOpenFile(HANDLE file);   // leads to it in this process, whatever has its name

// A whole file anew: the old one stays when that fails.
#pragma GCC visibility push(default)
bool writeFile(const char* path, std::string_view bytes);
#pragma GCC visibility pop
int32_t allowToRun(const char* path);   // for all who may read the file; a new file cannot be started before

}   // namespace platform
int32_t CreateDirectoryA(const char* path);
int32_t RemoveDirectoryA(const char* path);
// Creates an empty file `<directory>\<prefix><number>.TMP` when `unique` is 0, for its owner alone, and
// returns the number; otherwise only makes up the name. 0 on failure.
uint32_t GetTempFileNameA(const char* directory, const char* prefix, uint32_t unique, char* buffer /* path_size */);

struct WIN32_FIND_DATAA {
    uint32_t attributes;
    uint32_t modified;   // seconds since 1970
    uint32_t size;
    char fileName[path_size];   // the long name, without its directory
};

// `pattern` is a path whose last component may hold * and ?. -1 when nothing matches.
HANDLE FindFirstFileA(const char* pattern, WIN32_FIND_DATAA* found);
int32_t FindNextFileA(HANDLE search, WIN32_FIND_DATAA* found);
int32_t FindClose(HANDLE search);
