// Contexts of the native interface: the way to the services of a session's surroundings.

#include "native/cells.h"
#include "sessions/context_services.h"

using namespace native;

namespace {

class Context final : public Object<Context, IKZIContext, IKZIContextRuntime> {
public:
    explicit Context(Counted<context::Provider> provider) : provider_(std::move(provider)) {}

    // The requester has to be an object with a run-time instance, since the provider is asked on
    // behalf of that instance. GetInstance stands last in the condition, so it is reached only
    // when asks isn't null.
    int32_t GetContextService(IKZISession* session, IKZIString* name, IKZIInstance* requester,
                              IKZIInstance** out) override {
        const char* text = textOf(name);
        const auto asks = query<IKZIInstanceRuntime>(requester);
        ob_obinst* instance = nullptr;
        if (!provider_ || !session || !text || !asks || !out || asks->GetInstance(&instance) < 0) return KZRESULT_FAIL;
        const Place place = placeOf(session);
        if (!place) return KZRESULT_FAIL;
        // Lives until the method returns, so both the provider's lookup and the wrapping run with
        // this session current, and the earlier one comes back on the failure path too.
        const CurrentSession current(place.runtime);
        ob_obinst* const service = context::serviceFrom(*provider_.get(), place.runtime, text, instance);
        if (!service) return KZRESULT_FAIL;
        return place.runtimeOf()->WrapInstance(service, out);
    }
    int32_t GetInternalContext(context::Provider** out) override {
        // The temporary Counted takes a count of its own and detach() hands it to the caller;
        // provider_ keeps its own.
        if (!out) return KZRESULT_FAIL;
        *out = Counted(provider_).detach();
        return 0;
    }

    static constexpr bool is_shared = true;

private:
    const Counted<context::Provider> provider_;
};

}   // namespace

int32_t CreateKZIContextRuntime(context::Provider* provider, IKZIContextRuntime** out) {
    return create<Context>(out, Counted(provider));
}
