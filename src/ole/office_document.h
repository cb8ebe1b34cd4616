// How the module for embedded documents gets the object that scripts use: office80.dll has the connection to LibreOffice.

#pragma once

#include "velmorandine/automation.h"

// The document that an office has open, by the address at which that one listens. The office belongs to somebody else. For a document in
// a window `file` is that of a link, or "" where the window stores it: a script's Save writes there, and Close leaves it open.
KZ_API HRESULT OfficeDocument(const char* connection, const char* file, IDispatch** out);
