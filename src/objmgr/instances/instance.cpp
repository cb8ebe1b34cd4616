// What all objects have in common: the operations that a kind of object leaves out, and the move of holders.

#include "objmgr/instances/holders.h"
#include "objmgr/instances/local_instance.h"

namespace {

template <class Out>
HRESULT refuse(Out* out) {
    *out = nullptr;
    return ob_not_supported;
}

}   // namespace

HRESULT OB_OBJECT::QueryInterface(const GUID&, void** out) {
    *out = nullptr;
    return E_NOINTERFACE;
}

HRESULT OB_OBJECT::getRuntimeClass(OB_RUNTIME_CLASS** out) {
    return refuse(out);
}
HRESULT OB_OBJECT::getParent(ob_obinst** out) {
    return refuse(out);
}

HRESULT OB_OBJECT::destroy(int32_t, int32_t) {
    return ob_not_supported;
}
HRESULT OB_OBJECT::getClassName(const char**) {
    return ob_not_supported;
}
HRESULT OB_OBJECT::getFieldCount(uint32_t*) {
    return ob_not_supported;
}
HRESULT OB_OBJECT::getSystemImageSize(uint32_t*) {
    return ob_not_supported;
}
HRESULT OB_OBJECT::getField(uint32_t, OB_DATA_NODE*) {
    return ob_not_supported;
}
HRESULT OB_OBJECT::getFirstField(uint32_t, OB_DATA_NODE*) {
    return ob_not_supported;
}
HRESULT OB_OBJECT::getFieldCell(uint32_t, OB_DATA_NODE**) {
    return ob_not_supported;
}
HRESULT OB_OBJECT::reserved13() {
    return ob_not_supported;
}
HRESULT OB_OBJECT::setField(uint32_t, OB_DATA_NODE*) {
    return ob_not_supported;
}
HRESULT OB_OBJECT::reserved15() {
    return ob_not_supported;
}
HRESULT OB_OBJECT::invokeDynamic(OB_RUNTIME_CLASS*, int32_t, const char*, int32_t, OB_DATA_NODE*, OB_DATA_NODE*) {
    return ob_not_supported;
}
HRESULT OB_OBJECT::invokeStatic(OB_RUNTIME_CLASS*, ob_vtable_id, int32_t, OB_DATA_NODE*, OB_DATA_NODE*) {
    return ob_not_supported;
}
HRESULT OB_OBJECT::invokeDynamicAsync(OB_RUNTIME_CLASS*, int32_t, const char*, int32_t, OB_DATA_NODE*) {
    return ob_not_supported;
}
HRESULT OB_OBJECT::invokeStaticAsync(OB_RUNTIME_CLASS*, ob_vtable_id, int32_t, OB_DATA_NODE*) {
    return ob_not_supported;
}
HRESULT OB_OBJECT::reserved25() {
    return ob_not_supported;
}
int32_t OB_OBJECT::fieldLvalue(uint32_t, OB_DATA_NODE**) {
    return 1;
}
HRESULT OB_OBJECT::reserved29(void*, void*, void*, void*, void*, void*) {
    return 0;
}

// ---- for the collector

HRESULT OB_OBJECT::markUsed() {
    mark = 1;
    return S_OK;
}
HRESULT OB_OBJECT::clearMark() {
    mark = 0;
    return S_OK;
}
HRESULT OB_OBJECT::markIfExternal() {
    if (holders.externalCount()) markUsed();
    return S_OK;
}

// ---- holders

HRESULT OB_OBJECT::moveReferences(ob_obinst* target) {
    holders.forEach([&](Near<ob_obinst>* holder, bool external) {
        *holder = target;
        baseOf(target)->holders.add(holder, external);
    });
    holders.forgetAll();
    return S_OK;
}
