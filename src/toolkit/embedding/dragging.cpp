// Dragging of objects: not there yet.

#include "toolkit/embedding.h"

HRESULT DoDragDrop(IDataObject*, IDropSource*, uint32_t, uint32_t*) {
    return E_NOTIMPL;
}
HRESULT RegisterDragDrop(HWND, IDropTarget*) {
    return E_NOTIMPL;
}
HRESULT RevokeDragDrop(HWND) {
    return E_NOTIMPL;
}
