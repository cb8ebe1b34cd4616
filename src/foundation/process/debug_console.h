// Text for whoever watches the process: the debug console, and formatted text to any handle.

#pragma once

#include <cstdarg>

#include "foundation/export.h"

#include <cstdint>

// The console is the process's standard error stream. A caller may lock it to write several pieces together.
KZ_API int32_t os_dbg_console_open();
KZ_API int32_t os_dbg_console_write(const char* text);
KZ_API int32_t os_dbg_console_lock();
KZ_API int32_t os_dbg_console_unlock();

KZ_API int32_t os_vfprintf(int32_t handle, const char* format, va_list arguments);   // up to 1,024 bytes
KZ_API int32_t _os_fprintf(int32_t handle, const char* format, ...);
