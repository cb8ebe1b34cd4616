// Workbooks and letters as a whole: opening, saving, printing and closing them. `corrections.h` tells about the functions for uses.

#pragma once

#include <com/sun/star/frame/XStorable.hpp>

#include "corrections.h"

namespace office {

using Document = Reference<com::sun::star::frame::XStorable>;

Document documentOf(Office& office, const Target& object);   // the workbook or letter itself
// The active one, as `object` sees it: for the desktop there is none while its windows are hidden.
Document activeDocument(Office& office, const Target& object);
Any open(Office& office, const Target& application, const OUString& path);
void saveSeen(Office& office, const Target& object, bool endsTyping);   // as a person does it in the window

bool quit(const Use& use);
bool tellVisible(const Use& use);
bool show(const Use& use);
bool tellUpdating(const Use& use);
bool keepUpdating(const Use& use);
bool openFile(const Use& use);
bool add(const Use& use);
bool save(const Use& use);
bool saveAs(const Use& use);
bool saveCopy(const Use& use);
bool tellFullName(const Use& use);
bool print(const Use& use);
bool activate(const Use& use);
bool close(const Use& use);
bool leaveOpen(const Use& use);

}   // namespace office
