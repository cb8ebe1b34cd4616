// An object with fields that runs no scripts, for tests of cells that hold objects.

#pragma once

#include <vector>

#include "objmgr/instances/holders.h"
#include "objmgr/instances/local_instance.h"
#include "objmgr/values/assignment.h"
#include "objmgr/values/values.h"

inline constexpr uint16_t some_class = 0x8001;

struct Sample final : OB_OBJECT {
    Sample(obThis* session, std::vector<OB_DATA_NODE> fields) : session(session), fields(std::move(fields)) {
        type.imageCount = static_cast<uint32_t>(this->fields.size());
        type.image = this->fields.data();
        ++alive;
    }
    ~Sample() { --alive; }
    void deleteThis(int32_t) override { delete this; }
    HRESULT clone(ob_obinst**) override { return ob_not_supported; }
    HRESULT destroy(int32_t, int32_t) override {
        ob_obinst_clear_references(this);
        for (OB_DATA_NODE& field : fields) ot_free_out_node(session, &field);
        deleteThis(1);
        return 0;
    }
    HRESULT getRuntimeClass(OB_RUNTIME_CLASS** out) override {
        *out = &type;
        return 0;
    }
    HRESULT getFieldCount(uint32_t* out) override {
        *out = type.imageCount;
        return 0;
    }
    HRESULT getField(uint32_t index, OB_DATA_NODE* out) override {
        if (index >= fields.size()) return E_FAIL;
        *out = fields[index];
        return 0;
    }
    HRESULT getFieldCell(uint32_t index, OB_DATA_NODE** out) override {
        if (index < fields.size()) *out = &fields[index];
        return 0;
    }
    HRESULT setField(uint32_t index, OB_DATA_NODE* source) override {
        return ot_set_lvalue(session, no_group, &fields[index], source, 0) ? 0 : E_FAIL;
    }

    obThis* session;
    OB_RUNTIME_CLASS type{};
    std::vector<OB_DATA_NODE> fields;
    static inline int alive = 0;
};
