// Rows of a component's reply behind the interface that a script's ResultSet has.

#pragma once

#include "appserver/results/tabular_results.h"
#include "objmgr/instances/result_set.h"

namespace TDS {
class Writer;
}

// Reads one result set; counted. Throws NO_MEMORY.
HRESULT ResultSetObject_read(IResultSet** out, CorvStream* stream);
// Any rows, to the stream or, if there is one, the writer.
HRESULT ResultSetObject_write(IResultSet* source, CorvStream* stream, TDS::Writer* writer);
