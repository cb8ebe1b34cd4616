#include "ole/script_objects.h"

HRESULT ole::wrapScriptObject(obThis*, ob_obinst*, IDispatch** out) {
    *out = nullptr;
    return E_NOTIMPL;   // until there is the automation server
}
