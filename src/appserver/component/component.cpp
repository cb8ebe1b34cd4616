// What the server calls: each of these does its work on a near stack, lets no exception out, and says in the log what went wrong.

#include "appserver/component/component.h"

#include <new>
#include <string>

#include "appserver/component/failures.h"
#include "appserver/component/instance.h"
#include "appserver/transactions/hosting_server.h"
#include "platform/near_stack.h"
#include "platform/user.h"
#include "platform/within_memory.h"

namespace {

// False when it failed for a reason that no script has: the server's process may end then.
template <class Work>
bool guarded(const KZ_Component& component, const char* purpose, Work work) {
    platform::workUnseen();
    std::exception_ptr problem;
    const bool hasRun = onNearStack([&] {
        try {
            work();
        } catch (...) {
            // Caught on the near stack itself, so that nothing is thrown across the change of
            // stacks. It serves only as a sign of failure: its kind isn't looked at.
            problem = std::current_exception();
        }
    });
    if (hasRun && !problem) return true;
    KZCorvLog("Fatal Error Occurs %s%s/%s.", purpose, component.packageName(), component.componentName());
    corvane::handleFatalError();
    return false;
}

// The same for what a stream is told of.
template <class Work>
void guarded(const KZ_Component& component, CorvStream* stream, const char* purpose, const char* kindOfError,
             Work work) {
    // An exception or a missing stack replaces any status with `corv_internal`. A status that the
    // work left behind is logged but kept for the caller, and a user exception isn't logged, since
    // it is an answer that the client gets to read.
    if (!guarded(component, purpose, work)) {
        stream->status = corv_internal;
    } else if (stream->status != corv_ok && stream->status != corv_user_exception) {
        KZCorvLog("%s Occurs %s%s/%s.", kindOfError, purpose, component.packageName(), component.componentName());
        corvane::handleRuntimeError();
    }
}

void control(CKZ_Object& object, CorvStream* stream, int32_t code) {
    const KZ_Component& component = object.definition();
    constexpr const char* error = "Runtime Error";
    switch (code) {
    case component_activate:
    case component_activate_again:
        guarded(component, stream, "when try to activate KZ Component ", error, [&] {
            // A stream that already carries a status keeps it, and the object isn't called.
            if (stream->isOk()) object.activate(stream);
        });
        return;
    case component_deactivate:
    case component_deactivate_again:
        guarded(component, stream, "when try to deActivate KZ Component ", error, [&] {
            if (stream->isOk()) object.deactivate(stream);
        });
        return;
    case component_can_reuse: {
        // Stays 0, which means not reusable, when the stream already has a status or `canReuse`
        // throws.
        int32_t answer = 0;
        guarded(component, stream, "when try to determine resuability of KZ Component ", error, [&] {
            if (stream->isOk()) answer = object.canReuse(stream);
        });
        stream->endRequest();
        // Only the low byte counts: 0x0100 is written as false, 0x0101 as true.
        stream->writeBoolean((answer & 0xFF) != 0);
        return;
    }
    case component_call: stream->status = corv_bad_operation; return;   // a client asks for what is the server's alone
    }
}

void dispatch(CorvInstance* instance, CorvStream* stream, const CorvOperation* operation, int32_t code) {
    const std::string_view name = operation->name;
    CKZ_Object& object = *instance->object;
    const KZ_Component& component = object.definition();
    // The status that `initialise` returns goes to the stream as it is. Only when it throws or
    // can't run is `corv_internal` put there. The name is empty for this code, so neither branch
    // below is taken.
    if (code == component_initialise &&
        !guarded(component, "when try to initialize KZ Object ", [&] { stream->status = object.initialise(); })) {
        stream->status = corv_internal;
        return;
    }
    if (name.starts_with('$')) {
        control(object, stream, code);
    } else if (!name.empty()) {
        // Completes the log line, such as "Fatal Error Occurs when try to invoke KZ method add in
        // Sales/Cart." The string must outlive the call, which borrows its characters.
        const std::string purpose = "when try to invoke KZ method " + std::string(name) + " in ";
        guarded(component, stream, purpose.c_str(), "CORBA Runtime Error",
                [&] { object.invoke(stream, operation->name, code); });
    }
    if (code == component_destroy) {
        // Without a stack a session can't end, and goes on for nobody.
        if (!guarded(component, "when try to destroy KZ Component ", [&] { object.end(); })) return;
        // The object goes first, since it is reached through the instance. Afterwards neither may
        // be touched, and the caller goes on with the stream alone.
        delete instance->object;
        delete instance;
    }
}

void obcorv_dispatch(CorvInstance* instance, CorvStream* stream, const CorvOperation* operation, int32_t code) {
    if (!operation->name) return;
    // The lambda answers true whenever `dispatch` returns, so false means that the work was cut
    // short for want of memory. A status that was set before then is kept.
    const bool hasMemory = withinMemory(false, [&] { return dispatch(instance, stream, operation, code), true; });
    if (!hasMemory && stream->isOk()) stream->status = corv_no_memory;
}

CorvInstance* createInstance(CorvDefinition* definition) {
    corvane::lookForTracing();
    KZ_Component& component = *definition->component;
    auto* object = new (std::nothrow) CKZ_Object(component);
    // Without an object no instance is tried, so a null `instance` stands for either failure.
    // Deleting a null object does nothing, which lets one line clean up after both.
    auto* instance = object ? new (std::nothrow) CorvInstance{obcorv_dispatch, object} : nullptr;
    if (!instance) delete object;
    if (corvane::isTracing && instance)
        KZCorvLog("KZ_Component::create: created KZ_Object for %s", component.className());
    else if (corvane::isTracing)
        KZCorvLog("KZ_Component::create: failed KZ_Object creation '%.120s'", component.className());
    return instance;
}

}   // namespace

CorvDefinition* new_CorvComponent(const CorvComponentName* wanted) {
    KZROI_TxnServerFigureOutWhich();   // the library may have been there before the server was
    return withinMemory<CorvDefinition*>(nullptr, [&] {
        auto component = std::make_unique<KZ_Component>(wanted->name);
        if (!guarded(*component, "When try to load KZ Component: ", [&] { component->load(); }))
            return static_cast<CorvDefinition*>(nullptr);
        // `component` still owns the definition's component during this allocation, so a throw
        // here frees it. Ownership passes on only once the record exists.
        auto* definition = new CorvDefinition{createInstance, component.get()};
        component.release();
        return definition;
    });
}
