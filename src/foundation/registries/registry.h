// Settings as a tree of keys. Most of it stands with the headers for programs of others.

#pragma once

#include "platform/registry.h"
#include "velmorandine/registries.h"

// The platform's registry, below one of its keys. Without a name it is that key itself, which the caller closes.
KZ_API HRESULT KZ_CreateNTRegistry(HKEY root, IString* name, uint32_t access, IRegistry** out);
