// What windows, the clipboard and dragging ask about objects and the data that is offered: descriptors, names, formats.

#pragma once

#include <string>

#include "toolkit/embedding.h"

// Blocks that are handed out are the caller's; 0 for none.
HGLOBAL KZOLE_MakeObjectDescriptor(const GUID& classId, uint32_t aspect, SIZE size, POINT point, uint32_t status,
                                   const char16_t* type, const char16_t* source);   // both may be null
HGLOBAL KZOLE_GetDataInFormat(IDataObject* data, uint32_t format, uint32_t aspect, STGMEDIUM* medium);
// `format` tells what the descriptor was made of: "Object Descriptor", "OwnerLink" or "FileName".
HGLOBAL KZOLE_GetObjectDescriptorData(IDataObject* data, STGMEDIUM* medium, uint32_t* format);
HGLOBAL KZOLE_ObjectDescriptorFromOleObject(IUnknown* object, const char16_t* source, uint32_t aspect, POINT point,
                                            const SIZE* extent);
uint32_t KZOLE_GetUserTypeOfClass(const GUID& classId, std::string* out);   // "Unknown Type" for an unknown one
int32_t KZOLE_SameRectSize(const RECT& one, const RECT& other);             // 0 when they are, else -1
