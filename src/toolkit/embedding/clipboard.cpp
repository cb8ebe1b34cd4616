// The clipboard as an object: not there yet.

#include "toolkit/embedding.h"

HRESULT OleSetClipboard(IDataObject*) {
    return E_NOTIMPL;
}
HRESULT OleGetClipboard(IDataObject**) {
    return E_NOTIMPL;
}
HRESULT OleIsCurrentClipboard(IDataObject*) {
    return E_NOTIMPL;
}
HRESULT OleFlushClipboard() {
    return E_NOTIMPL;
}
