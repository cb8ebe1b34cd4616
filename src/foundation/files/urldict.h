// URLs as string dictionaries, and back.
//
// The dictionary holds the parts under "service", "user", "password", "host", "port" and "path"; every
// other key is a query parameter. It may hold a password in clear text: never trace or store one.

#pragma once

#include "foundation/export.h"
#include "velmorandine/utilities.h"

KZ_API HRESULT StringDictionaryFromURL(IString* url, IStringDictionary** out);
KZ_API HRESULT URLFromStringDictionary(IStringDictionary* dictionary, IString** out);
