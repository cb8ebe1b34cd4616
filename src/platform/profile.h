// Profile files: sections, keys and values in plain text.
//
// Names count without regard to case. A name without a directory lives in the settings root
// (platform/testing.h moves it); `win.ini` is the user's own profile there. Every change is written
// under a lock that holds between processes, so two writers at once lose nothing.

#pragma once

#include "platform/types.h"

#pragma GCC visibility push(default)   // modules beside the library call these, too

// Returns the length copied; a value that does not fit is cut to size - 1 characters. A null key
// lists the keys of the section and a null section the sections, each with a NUL and one more at the end.
uint32_t GetPrivateProfileStringA(const char* section, const char* key, const char* fallback, char* buffer,
                                  uint32_t size, const char* file);
int32_t GetPrivateProfileIntA(const char* section, const char* key, int32_t fallback, const char* file);

#pragma GCC visibility pop

// A null value deletes the key, a null key the section.
int32_t WritePrivateProfileStringA(const char* section, const char* key, const char* value, const char* file);

#pragma GCC visibility push(default)   // modules beside the library call these, too
uint32_t GetProfileStringA(const char* section, const char* key, const char* fallback, char* buffer, uint32_t size);
int32_t GetProfileIntA(const char* section, const char* key, int32_t fallback);
#pragma GCC visibility pop
int32_t WriteProfileStringA(const char* section, const char* key, const char* value);
