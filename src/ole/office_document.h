// How the module for embedded documents gets the object that scripts use: office80.dll has the connection to LibreOffice.

#pragma once

#include "velmorandine/automation.h"

// The document that an office has open, by the address at which that one listens. The office belongs to somebody else.
KZ_API HRESULT OfficeDocument(const char* connection, IDispatch** out);
