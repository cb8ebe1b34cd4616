// Starting from an executable: finding the application in the library that is appended to the program.
//
// The entry "ob.exe" tells the application, the libraries that were delivered beside the program, and the names of all
// groups in the order of their ids. Its bytes:
//
//   u8 flag; application entry, NUL; u16 count of libraries, each with NUL; u16 count of groups, each with NUL
//
// A flag of 0 forbids trace files and profiles. Counts and names that run past the entry's end are a failure.

#pragma once

#include "objmgr/session/session.h"

// Sets the list of libraries, the groups, the system classes and the default application. The application's class;
// `no_class` on failure, with a run-time error unless the program has no library at all.
KZ_API ob_group_class_id ob_init_executable(obThis* session, const char* path);

inline namespace startup {   // within the library

ob_group_class_id ob_init_executable_from_entry(obThis* session, const char* path, const char* bytes, uint32_t length);
// *goOn is 0 when the search ended at a group that could not be loaded.
uint16_t ob_find_application_in_liblist(obThis* session, const char* application, int32_t* goOn);

inline constexpr int32_t error_no_application = 25000;
// Raises the error. `no_class_id`.
ob_group_class_id failToStart(obThis* session, int32_t error, const char* name);

}   // namespace startup
