// Documents and controls of other programs that a window begins with.
//
//     type prices from OleDocumentControl within order
//        string DataEntry = "prices.ods"
//     end type
//
// The file lies beside the source. A class name makes a new document, or a control. The object is made here, as a tool would do it in
// which people draw windows: stored, it becomes a block of the library's entry "order.bin", and the type says where. The events that a
// control has belong to its type, as if they stood there.

#pragma once

#include "group_names.h"
#include "life_events.h"

namespace compiler {

// Before events are looked up; the types are declared.
void storeObjects(SourceFile& file, GroupNames& names, const std::vector<DeclaredType>& types);

}   // namespace compiler
