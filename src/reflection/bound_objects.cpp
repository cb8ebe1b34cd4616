#include "reflection/bound_objects.h"

#include <unordered_map>
#include <utility>

#include "objmgr/instances/holders.h"
#include "objmgr/instances/instance_fields.h"
#include "objmgr/instances/instances.h"
#include "objmgr/session/session_parts.h"

struct BoundObjects {
    std::unordered_map<const ob_obinst*, ScriptBoundObject*> natives;
    uint32_t lastNumber = 0;

    // Forgets the pair. The native object, or null when there was none.
    ScriptBoundObject* part(const ob_obinst* instance) {
        const auto found = natives.find(instance);
        if (found == natives.end()) return nullptr;
        ScriptBoundObject* native = found->second;
        natives.erase(found);
        native->key_ = nullptr;
        obThis* session = std::exchange(native->session_, nullptr);
        if (native->object_ && native->holdsFirmly_) ob_clear_instance_ref(session, &native->object_);
        native->object_ = nullptr;
        return native;
    }
    bool isNative(const ScriptBoundObject& native, obThis* session, ob_obinst* instance) const {
        return native.object_ == instance && ob_get_ulong_field(session, instance, 0) == native.number_;
    }
    static void loseObject(ScriptBoundObject* native) { native->lostObject(); }
};

ScriptBoundObject::~ScriptBoundObject() {
    bind(session_, nullptr);
}

ob_obinst* ScriptBoundObject::scriptObject(obThis* session) {
    if (!object_)
        if (ob_obinst* made = ob_create_obinst(session, {session->typedef_group_id, scriptClass()}))
            bind(session, made);
    return object_;
}

void ScriptBoundObject::bind(obThis* session, ob_obinst* instance) {
    if (instance && instance == object_) return;
    if (key_) {
        obThis* before = session_;
        if (object_) ob_set_ulong_field(before, object_, 0, 0);
        partOf<BoundObjects>(before).part(key_);
    }
    if (!instance) return;
    auto& objects = partOf<BoundObjects>(session);
    if (ScriptBoundObject* other = objects.part(instance)) BoundObjects::loseObject(other);
    objects.natives[instance] = this;
    session_ = session;
    number_ = ++objects.lastNumber ? objects.lastNumber : ++objects.lastNumber;
    if (holdsFirmly_) ob_insert_instance_ref(session, instance, &object_);
    object_ = key_ = instance;
    ob_set_ulong_field(session, instance, 0, number_);
}

ScriptBoundObject* bound_objects::nativeOf(obThis* session, ob_obinst* instance) {
    const auto& objects = partOf<BoundObjects>(session);
    const auto found = objects.natives.find(instance);
    return found != objects.natives.end() && objects.isNative(*found->second, session, instance) ? found->second
                                                                                                 : nullptr;
}

void bound_objects::release(obThis* session, ob_obinst* instance) {
    if (ScriptBoundObject* native = partOf<BoundObjects>(session).part(instance)) BoundObjects::loseObject(native);
}

void bound_objects::releaseAll(obThis* session) {
    const auto& natives = partOf<BoundObjects>(session).natives;
    while (!natives.empty()) release(session, const_cast<ob_obinst*>(natives.begin()->first));
}
