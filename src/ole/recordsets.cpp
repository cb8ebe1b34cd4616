#include "ole/recordsets.h"

HRESULT KZOLE_GetResultSetDispatch(obThis*, ob_obinst*, IDispatch** out) {
    *out = nullptr;
    return E_NOTIMPL;   // until there are recordsets
}
