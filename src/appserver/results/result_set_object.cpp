#include "appserver/results/result_set_object.h"

HRESULT ResultSetObject_read(IResultSet** out, CorvStream*) {   // not built yet
    *out = nullptr;
    return E_NOTIMPL;
}

HRESULT ResultSetObject_write(IResultSet*, CorvStream*, TDS::Writer*) {   // not built yet
    return E_NOTIMPL;
}
