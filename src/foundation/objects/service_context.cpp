#include "velmorandine/utilities.h"

#include "foundation/objects/counted.h"

using namespace objects;

namespace {

constexpr uint32_t bucket_count = 17;

struct Service {
    GUID id;
    Counted<IUnknown> object;
    Service* next = nullptr;
};

class ServiceContext final : public CountedObject<ServiceContext, IServiceContext> {
public:
    ServiceContext(IServiceContext* parent, Counted<IEnumerable> observers) noexcept
        : parent_(parent), observers_(std::move(observers)) {}

    // The observers may still ask the parent while they are told.
    ~ServiceContext() { ClearServices(); }

    HRESULT GetService(const GUID& id, IUnknown** out) override {
        if (!out) return E_INVALIDARG;
        if (Service* service = find(id)) return handOut(service->object.get(), out);
        *out = nullptr;
        return parent_ ? parent_->GetService(id, out) : E_FAIL;
    }

    HRESULT SetService(const GUID& id, IUnknown* object) override {
        if (!object) return E_INVALIDARG;
        if (Service* service = find(id)) {
            service->object = Counted(object);
            return S_OK;
        }
        Service* service = heapNew<Service>(id, Counted(object));
        if (!service) return E_OUTOFMEMORY;
        bucketOf(id).append(service);
        return S_OK;
    }

    HRESULT RemoveService(const GUID& id) override {
        Chain<Service> removed;
        auto matches = [&](const Service& service) { return service.id == id; };
        return bucketOf(id).moveTo(removed, 1, matches) ? S_OK : E_FAIL;
    }

    HRESULT ClearServices() override {
        tellObservers();
        for (Chain<Service>& bucket : buckets_) Chain<Service> ended = std::move(bucket);
        return S_OK;
    }

    HRESULT AddObject(IServiceObserver* object) override { return observers_->AddTail(object); }
    HRESULT RemoveObject(IServiceObserver* object) override { return observers_->Remove(object); }

    HRESULT Lock() override {
        EnterCriticalSection(&lock_);
        return S_OK;
    }

    HRESULT Unlock() override {
        LeaveCriticalSection(&lock_);
        return S_OK;
    }

    HRESULT GetParent(IServiceContext** out) override {
        if (!out) return E_INVALIDARG;
        handOut(parent_.get(), out);
        return *out ? S_OK : E_FAIL;
    }

private:
    Chain<Service>& bucketOf(const GUID& id) {
        uint32_t words[4];
        std::memcpy(words, &id, sizeof words);
        return buckets_[(words[0] ^ words[1] ^ words[2] ^ words[3]) % bucket_count];
    }

    Service* find(const GUID& id) {
        Service* service = bucketOf(id).first();
        while (service && !(service->id == id)) service = service->next;
        return service;
    }

    // Walks a copy of the list, in which the objects are held: any of them may leave the list meanwhile.
    void tellObservers() {
        Counted<IUnknownEnumerator> observers;
        Counted<IUnknown> observer;
        if (observers_->GetEnumerator(observers.out()) < 0) return;
        while (observers->Next(1, observer.out(), nullptr) == S_OK)
            static_cast<IServiceObserver*>(observer.get())->ServicesCleared();
    }

    Counted<IServiceContext> parent_;
    Counted<IEnumerable> observers_;
    Chain<Service> buckets_[bucket_count];
    CRITICAL_SECTION lock_;
};

}   // namespace

HRESULT KZ_CreateContext(IServiceContext** out) {
    return KZ_CreateNestedContext(nullptr, out);
}

HRESULT KZ_CreateNestedContext(IServiceContext* parent, IServiceContext** out) {
    if (!out) return E_INVALIDARG;
    *out = nullptr;
    Counted<IEnumerable> observers;
    HRESULT result = CreateList(observers.out());
    return result < 0 ? result : createObject<ServiceContext>(out, parent, std::move(observers));
}
