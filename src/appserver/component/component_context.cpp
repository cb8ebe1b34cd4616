/*
 * Lets scripts read the properties of their component. `createService` makes a ContextKeyword
 * instance in the session and stores in it the address of the `Keywords` part, whose `getKeywords`
 * looks a property up in the definition and returns it in an array. That part passes its reference
 * counting on to the context, so a holder of either keeps both alive.
 */
#include "appserver/component/component_context.h"

#include <new>

#include "class_fields.h"
#include "engine/calls/routine_execution.h"
#include "foundation/text/names.h"
#include "objmgr/instances/instance_fields.h"
#include "objmgr/instances/instances.h"
#include "objmgr/session/session_memory.h"
#include "objmgr/values/array_values.h"
#include "objmgr/values/assignment.h"
#include "platform/counted.h"
#include "platform/near.h"

namespace {

class ComponentContext final : public platform::CountedObject<ComponentContext, context::Provider> {
public:
    explicit ComponentContext(const KZ_Component& definition) : definition_(definition), keywords_(*this) {}

    HRESULT createService(obThis* session, const char* name, ob_obinst*, ob_obinst** out) override {
        *out = nullptr;
        if (!text::isSameName(name, "Keyword") || !rt_create_obinst(session, "ContextKeyword", out) || !*out)
            return E_FAIL;
        // The instance stores a bare number, which counts nothing by itself, so its reference has
        // to be added by hand.
        AddRef();   // the service object's
        // The cast decides which address is stored: whoever reads the number back must take it for
        // a `context::Keywords*`.
        ob_set_ulong_field(session, *out, system_classes::ContextKeyword::HostObject,
                           nearAddress(static_cast<context::Keywords*>(&keywords_)));
        return S_OK;
    }

private:
    // Lives and ends with the context.
    struct Keywords final : context::Keywords {
        // Only binds the reference, because the context is still being constructed at this point.
        explicit Keywords(ComponentContext& owner) : context(owner) {}
        HRESULT QueryInterface(const GUID& id, void** out) override { return context.QueryInterface(id, out); }
        uint32_t AddRef() override { return context.AddRef(); }
        uint32_t Release() override { return context.Release(); }
        HRESULT getKeywords(obThis* session, const char* keyword, ob_narray** out) override {
            const std::string* value = context.definition_.valueOf(keyword);
            // An unknown property and an array that can't be made both end in E_FAIL, with `out`
            // untouched.
            ob_narray* array = value ? ot_array_create_unbounded(session, {no_group, type_string}, 0) : nullptr;
            if (!array) return E_FAIL;
            OB_DATA_NODE text;
            text.set(nearAddress(ob_dup_string(session, value->c_str())), pointer_flags, type_string);
            OB_DATA_NODE* item = ot_array_index(session, array, 0);
            if (item && text.value) ot_set_lvalue(session, no_group, item, &text, 0);
            *out = array;
            return S_OK;
        }
        ComponentContext& context;
    };

    const KZ_Component& definition_;   // lasts as long as the server
    Keywords keywords_;
};

}   // namespace

context::Provider* makeComponentContext(const KZ_Component& definition) {
    return new (std::nothrow) ComponentContext(definition);
}
