// Library files: the exported face.
//
// A library holds an application's compiled classes, sources and properties as named entries. Everything else in
// the system reaches library files through these functions. A library is opened, one entry of it at a time is
// opened, read or written, and closed. Results are 0 or more, or one of the codes below.
//
// What is written to an entry counts from its closing on; until then everyone finds the old one. One opening at
// a time may write to a library. Others may read meanwhile, and an entry that they have open does not change
// under them.
//
// Entry names are lower-cased where the caller keeps them. Only bytes that change are written, so a literal in
// lower case may be handed in. Names of library files are left as they are.

#pragma once

#include "foundation/dates/datetime.h"
#include "foundation/memory/storage.h"
#include "platform/types.h"

struct LMI_LIBRARY;
struct obThis;   // the session record

inline constexpr int32_t lmi_not_written = -1, lmi_exists = -2, lmi_file_error = -3, lmi_no_buffer = -4,
                         lmi_no_length = -5, lmi_no_library = -6, lmi_no_record = -7, lmi_bad_pattern = -8,
                         lmi_bad_type = -9, lmi_bad_name = -10, lmi_short_bitmap = -11, lmi_no_entry = -12,
                         lmi_none_open = -13, lmi_not_reading = -14, lmi_not_writing = -15, lmi_entry_open = -16,
                         lmi_disk_full = -17, lmi_bad_node = -18, lmi_no_context = -19, lmi_checked_out = -20,
                         lmi_no_session = -21, lmi_registered = -22, lmi_no_executable = -23;

inline constexpr int32_t lmi_read = 1, lmi_read_write = 2, lmi_write = 3;   // entries know the first and the last

// ---- libraries

KZ_API int32_t LMI_CreateLibrary(STG_CONTEXT* context, const char* name, const char* comment);
KZ_API int32_t LMI_DeleteLibrary(STG_CONTEXT* context, const char* name);
// Null when there is none or someone else writes to it. A buffer size of 0 is the usual one.
KZ_API LMI_LIBRARY* LMI_OpenLibrary(STG_CONTEXT* context, const char* path, int32_t mode, int32_t bufferSize);
KZ_API int32_t LMI_CloseLibrary(LMI_LIBRARY* library);

inline constexpr int32_t lmi_type_unknown = 0, lmi_type_development = 1, lmi_type_deployed = 2, lmi_type_temporary = 3;
KZ_API int32_t LMI_GetLibraryType(STG_CONTEXT* context, const char* name);

struct LMI_LIBRARY_INFO {
    uint32_t registryLength;
    uint32_t created;
    const char* comment;   // the library's, until it is closed
};
KZ_API int32_t LMI_LibraryInformation(LMI_LIBRARY* library, LMI_LIBRARY_INFO* out);
KZ_API int32_t LMI_ModifyLibrary(LMI_LIBRARY* library, const LMI_LIBRARY_INFO* changed);   // the comment alone

// Walks everything that the library holds. Calls `report` with a sentence for each fault, and returns how many
// there are; 0 for a sound library.
KZ_API int32_t LMI_CheckLibrary(LMI_LIBRARY* library, void (*report)(const char* fault, void* user), void* user);

// What happens to an opened library between these two calls comes about as one: all of it when the second one answers
// 0, else nothing. Others find the old state until then, and the disk is waited for once. One change that fails ends
// all, and closing the library without the second call takes them back, as `keep` 0 does. The second call closes an entry
// that is still open.
KZ_API int32_t LMI_BeginChanges(LMI_LIBRARY* library);
KZ_API int32_t LMI_EndChanges(LMI_LIBRARY* library, int32_t keep);

// ---- entries

KZ_API int32_t LMI_OpenEntry(LMI_LIBRARY* library, char* name, int32_t type, const char* comment);
KZ_API int32_t LMI_ReadEntry(LMI_LIBRARY* library, void* buffer, int32_t length);
KZ_API int32_t LMI_WriteEntry(LMI_LIBRARY* library, const void* data, int32_t length);
KZ_API int32_t LMI_CloseEntry(LMI_LIBRARY* library);
KZ_API int32_t LMI_EntryExists(LMI_LIBRARY* library, char* name);
KZ_API int32_t LMI_FindEntry(STG_CONTEXT* context, char* name, const char* path);
KZ_API int32_t LMI_ModifyEntry(LMI_LIBRARY* library, char* name, const char* comment);
KZ_API int32_t LMI_DeleteEntry(LMI_LIBRARY* library, char* name);

struct LMI_ENTRY_INFO {
    uint32_t modified;
    uint32_t size;      // of the content
    const char* name;   // the library's, until its next call
};
KZ_API int32_t LMI_EntryInformation(LMI_LIBRARY* library, char* name, LMI_ENTRY_INFO* out);

struct LMI_ENTRY_INFO_EXTENDED {
    char comment[256];
    uint32_t modified;
    uint32_t size;
    const char* name;
    char status;   // of a listed entry: 'x'
};
KZ_API int32_t LMI_EntryInfoExtended(LMI_LIBRARY* library, char* name, LMI_ENTRY_INFO_EXTENDED* out);   // no status

// Patterns are regular expressions (foundation/text/regexpr.h). Records live only during the call.
using LMI_LIST_ENTRY = void (*)(const LMI_ENTRY_INFO* entry, void* user);
using LMI_LIST_ENTRY_EXTENDED = void (*)(const LMI_ENTRY_INFO_EXTENDED* entry, void* user);
KZ_API int32_t LMI_ListEntries(LMI_LIBRARY* library, const char* pattern, LMI_LIST_ENTRY visit, void* user);
KZ_API int32_t LMI_ListEntriesExtended(LMI_LIBRARY* library, const char* pattern, LMI_LIST_ENTRY_EXTENDED visit,
                                       void* user);
KZ_API int32_t LMI_ListEntryExists(LMI_LIBRARY* library, const char* pattern, int32_t* found);

struct LMI_LIST_BOX {
    HWND window;
    const char* dateFormat;   // compiled masks (foundation/formats/display_format.h)
    const char* timeFormat;
};
namespace library {

SH_TIME localTime(uint32_t modified);   // of an entry, for people

}   // namespace library
KZ_API int32_t LMI_GetLibEntryListInfo(const LMI_ENTRY_INFO_EXTENDED* entry, const LMI_LIST_BOX* box);

// Without a target these copy or rename within the source; without a new name the name stays.
KZ_API int32_t LMI_CopyEntry(STG_CONTEXT* context, char* name, char* newName, const char* source, const char* target);
KZ_API int32_t LMI_MoveEntry(STG_CONTEXT* context, char* name, char* newName, const char* source, const char* target);
// Also finds an entry that stands at a wrong place of the directory.
KZ_API int32_t LMI_CopyEntrySequential(STG_CONTEXT* context, char* name, char* newName, const char* source,
                                       const char* target);

// The entry as text that a source file can carry; from `context`, and the caller's.
KZ_API int32_t LMI_GetHexAsciiForEntry(LMI_LIBRARY* library, char* name, STG_CONTEXT* context, char** text);
KZ_API int32_t LMI_EntryFromHexAscii(LMI_LIBRARY* library, char* name, const char* text, int32_t length);

// ---- the check-out registry: who works on which entry

inline constexpr char lmi_status_checked_out = 'd', lmi_status_source = 's', lmi_status_registered = 'r';

struct LMI_CHECK_OUT {
    uint8_t status;
    const char* name;
    const char* otherLibrary;
    const char* user;
};

KZ_API int32_t LMI_CheckOutEntry(STG_CONTEXT* context, char* name, const char* source, const char* target,
                                 const char* user);
KZ_API int32_t LMI_CheckOutWithMode(STG_CONTEXT* context, const char* library, char* name, const char* user,
                                    char status);
KZ_API int32_t LMI_CheckInEntry(STG_CONTEXT* context, char* name, const char* source,
                                char* otherLibrary /* path_size */, const char* user, int32_t keepGoing);
KZ_API int32_t LMI_CheckClearRegEntry(STG_CONTEXT* context, const char* library, char* name);
KZ_API int32_t LMI_CheckRegisterEntry(STG_CONTEXT* context, const char* library, char* name);
KZ_API int32_t LMI_IsEntryCheckedOut(LMI_LIBRARY* library, char* name, char* user, char* status, char* otherLibrary);
KZ_API int32_t LMI_GetCheckOutEntries(LMI_LIBRARY* library, void* buffer);
KZ_API int32_t LMI_SetCheckOutEntries(STG_CONTEXT* context, const char* library, const void* data, int32_t length);
KZ_API int32_t LMI_ListCheckOutEntries(STG_CONTEXT* context, const char* library,
                                       void (*visit)(const LMI_CHECK_OUT* entry, void* user), void* user);

// ---- what a running session reads from (runtime_cache.h)

// Between start and stop the session's libraries stay open; a work unit's end closes their files.
KZ_API int32_t LMI_StartRuntimeSession(obThis* session, STG_CONTEXT* context);
KZ_API int32_t LMI_StopRuntimeSession(obThis* session, STG_CONTEXT* context);
KZ_API int32_t LMI_StartRuntimeWorkUnit(obThis* session, STG_CONTEXT* context);
KZ_API int32_t LMI_StopRuntimeWorkUnit(obThis* session, STG_CONTEXT* context);
KZ_API LMI_LIBRARY* LMI_OpenRuntimeLibrary(obThis* session, STG_CONTEXT* context, const char* name);   // to be closed
// The whole text of an entry, `context`'s. Of a library that came with the application it stays as it was read first.
KZ_API int32_t LMI_ReadRuntimeText(obThis* session /* may be null */, STG_CONTEXT* context, const char* library,
                                   const char* entry, char** text);
// The first library of the session's list that can open the entry, with it open. Null when there is none.
KZ_API LMI_LIBRARY* LMI_SearchForRuntimeLibrary(obThis* session, STG_CONTEXT* context, char* entry, int32_t type,
                                                const char* comment);
KZ_API void LMI_RefreshRuntimeLibList(obThis* session);                      // the session has another list now
KZ_API void LMI_RemoveLibraryHashEntry(obThis* session, const char* name);   // that it changes itself

// ---- executables that carry their libraries

struct KZ_BUILD_PARAMETERS;

// A temporary library for what the executable is to hold; null when the build cannot begin. `LMI_CloseExecutable`
// closes it and moves its entries into the executable.
KZ_API LMI_LIBRARY* LMI_CreateExecutable(STG_CONTEXT* context, const KZ_BUILD_PARAMETERS* build, int32_t bufferSize);
KZ_API int32_t LMI_CloseExecutable(LMI_LIBRARY* library);
// The executable changes as a whole, at the end.
KZ_API int32_t LMI_AppendExecutable(STG_CONTEXT* context, const char* executable, const char* library);
KZ_API void LMI_AppendExecutableList(const LMI_ENTRY_INFO* entry, void* list);   // adds the name to an SH_LIST

// Copies the resources that a text names, one a line, into a library that is open, or else into the named one. A line
// is a file, or `library(object)` for an object's compiled data.
KZ_API int32_t LMI_CopyResourceFileBuffer(STG_CONTEXT* context, HWND window, LMI_LIBRARY* target,
                                          const char* targetPath, const char* text, int32_t length);
