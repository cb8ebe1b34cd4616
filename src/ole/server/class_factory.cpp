#include "ole/server/class_factory.h"

#include <algorithm>

#include "ole/application.h"
#include "ole/delivered.h"
#include "ole/server/property_page.h"
#include "ole/server/server_session.h"
#include "platform/near_stack.h"

using namespace ole;
using platform::Counted;

namespace {

// A thread has one for each class, as long as somebody holds it.
class ClassFactory final : public platform::CountedObject<ClassFactory, IClassFactory> {
public:
    explicit ClassFactory(const GUID& classId) : classId_(classId) {}
    ~ClassFactory() {
        if (Application* own = currentApplication())
            std::erase_if(own->factories, [&](const auto& one) { return one.second == this; });
    }

    HRESULT CreateInstance(IUnknown* outer, const GUID& id, void** out) override {
        if (outer) return CLASS_E_NOAGGREGATION;
        if (!out) return E_POINTER;
        *out = nullptr;
        HRESULT answer = E_OUTOFMEMORY;
        onNearStack([&] {
            answer = withinMemory([&] {
                if (classId_ == property_page_class) return createPropertyPage(id, out);
                Counted<IDispatch> made;
                auto* server = new ServerSession;
                *made.out() = server;
                if (classId_ != application_class) {
                    const Counted<IDispatch> held = made;
                    if (server->createRegistered(classId_, &made) < 0) return E_OUTOFMEMORY;
                }
                return made->QueryInterface(id, out);
            });
        });
        return answer;
    }
    HRESULT LockServer(int32_t lock) override {
        Application* own = application();
        if (own && lock) ++own->serverLocks;
        if (own && !lock && own->serverLocks) --own->serverLocks;
        return S_OK;
    }

private:
    const GUID classId_;
};

}   // namespace

HRESULT DllGetClassObject(const GUID& classId, const GUID& id, void** out) {
    if (!out) return E_POINTER;
    *out = nullptr;
    return withinMemory([&] {
        if (classId != application_class && classId != property_page_class &&
            platform::classesText("CLSID\\" + platform::idText(classId) + "\\Velmorandine\\ClassName").empty())
            return E_FAIL;
        if (id != IID_IUnknown && id != IClassFactory::id) return E_NOINTERFACE;
        const bool isBegun = currentApplication();
        Application* own = application();
        if (!own) return E_FAIL;
        own->isBegunByServer |= !isBegun;
        const auto known = std::ranges::find(own->factories, classId, &std::pair<GUID, IClassFactory*>::first);
        if (known != own->factories.end()) return known->second->QueryInterface(id, out);
        Counted<IClassFactory> made;
        own->factories.reserve(own->factories.size() + 1);
        *made.out() = new ClassFactory(classId);
        own->factories.emplace_back(classId, made.get());
        return made->QueryInterface(id, out);
    });
}

HRESULT DllCanUnloadNow() {
    if (Application* own = currentApplication()) {
        if (!own->canUnload()) return S_FALSE;
        if (std::exchange(own->isBegunByServer, false)) KZROI_Term();
    }
    return native::hasTemplateSessions() ? S_FALSE : S_OK;
}
