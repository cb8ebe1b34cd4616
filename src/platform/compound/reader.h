// Reads the tree of a compound file. Streams stay where they are until someone asks for their bytes.

#pragma once

#include "platform/compound/element.h"

namespace compound {

// Fills the empty `root`. STG_E_INVALIDHEADER for a file of another kind, STG_E_DOCFILECORRUPT for a damaged one.
HRESULT readTree(std::shared_ptr<const Source> file, Element& root);

}   // namespace compound
