// Session objects, and the links and handles that they give out.
//
// The lists of a session object are guarded by its lock; nothing is called under it that may run a script or wait. A
// session that ends tells its object, which lives on for those who still hold it.

#include "sessions/session_object.h"

#include <algorithm>
#include <new>
#include <unordered_map>
#include <utility>
#include <vector>

#include "foundation/process/sequence.h"
#include "objmgr/classes/class_tables.h"
#include "objmgr/classes/function_tables.h"
#include "objmgr/groups/groups.h"
#include "objmgr/instances/holders.h"
#include "objmgr/instances/instances.h"
#include "objmgr/instances/local_instance.h"
#include "objmgr/session/session.h"
#include "objmgr/session/session_parts.h"
#include "objmgr/session/session_state.h"
#include "objmgr/upper_layers.h"
#include "platform/thread.h"
#include "sessions/dispatch.h"
#include "sessions/interface_ids.h"
#include "sessions/process_manager.h"
#include "sessions/proxy_list.h"
#include "sessions/request_queue.h"
#include "sessions/session_calls.h"
#include "sessions/unfinished.h"

namespace {

template <class Item>
void removeFrom(std::vector<Item*>& list, Item* item) {
    const auto found = std::find(list.begin(), list.end(), item);
    if (found != list.end()) list.erase(found);
}

template <class Item>
HRESULT addTo(std::vector<Item*>& list, Item* item) {
    return withinMemory([&] {
        list.push_back(item);
        return S_OK;
    });
}

// ---- handles: an object that other sessions use

class InstanceHandle final : public platform::CountedObject<InstanceHandle, ob_instance_handle> {
public:
    InstanceHandle(ob_session_object* owner, ob_obinst* instance, uint32_t id)
        : owner_(owner), instance_(instance), address_(instance), id_(id) {
        ob_obinst_add_ref(instance, &instance_, 0, __FILE__, __LINE__);
    }
    ~InstanceHandle() {
        owner_->removeInstanceHandle(this);
        obThis* session = owner_->getSession();
        if (instance_ && session) ob_clear_instance_ref(session, &instance_);
    }

    using CountedObject::addReferenceWhileAlive;
    uint32_t getId() override { return id_; }
    void setId(uint32_t id) override;
    ob_obinst* getInstance() override { return instance_; }
    const ob_obinst* address() const { return address_; }   // also when the object has ended
    HRESULT destroyInstance() override { return instance_ ? instance_->destroy(0, 0) : S_OK; }

private:
    const platform::Counted<ob_session_object> owner_;
    Near<ob_obinst> instance_;   // registered as an external holder
    const ob_obinst* address_;
    uint32_t id_;
};

// ---- telling another session that this one uses it

class PeerRequest final : public Request {
public:
    PeerRequest(ob_session_object* peer, bool isAdded) : peer_(peer), isAdded_(isAdded) {}
    HRESULT execute(obThis* session) override {
        ob_session_object* own = ob_get_session_object(session);
        if (!own) return E_OUTOFMEMORY;
        return isAdded_ ? own->addPeer(peer_.get()) : own->removePeer(peer_.get());
    }
    bool isUpkeep() const override { return true; }

private:
    const platform::Counted<ob_session_object> peer_;
    bool isAdded_;
};

void tellPeer(ob_session_object* other, ob_session_object* self, bool isAdded) {
    const platform::Counted<ob_request> request(new (std::nothrow) PeerRequest(self, isAdded));
    if (request) other->postRequest(request.get());
}

class Link final : public platform::CountedObject<Link, ob_session_link> {
public:
    Link(ob_session_object* owner, ob_session_object* other) : owner_(owner), other_(other) {}

    using CountedObject::addReferenceWhileAlive;
    HRESULT QueryInterface(const GUID& id, void** out) override { return other_->QueryInterface(id, out); }
    void withoutReferences() {
        unlink();
        deleteThis(1);
    }
    void deleteThis(int32_t flags) override { platform::deleteObject(this, flags); }
    void* self() override { return this; }
    int32_t isBusy() override { return other_->isBusy(); }
    HRESULT unlink() override {
        tellPeer(other_.get(), owner_.get(), false);
        return owner_->removeLink(this);
    }
    HRESULT createObject(const char* className, ob_obinst** out) override {
        return other_->createObject(className, out);
    }
    HRESULT postRequest(ob_request* request) override { return other_->postRequest(request); }
    HRESULT endCall() override { return S_OK; }
    HRESULT addRemote(ob_remote_instance* proxy) override {
        Locked locked(lock_);
        return remotes_.add(proxy);
    }
    HRESULT removeRemote(ob_remote_instance* proxy) override {
        Locked locked(lock_);
        remotes_.remove(proxy);
        return S_OK;
    }
    HRESULT destroyRemotes() override {
        for (;;) {   // each one leaves the list when it ends
            ob_remote_instance* proxy;
            {
                Locked locked(lock_);
                proxy = remotes_.takeLast();
            }
            if (!proxy) return S_OK;
            proxy->destroy(1, 1);
        }
    }
    HRESULT releaseRemotes() override { return S_OK; }
    void* getOther() override { return other_.get(); }
    ob_remote_instance* findRemote(int32_t remoteId) override {
        Locked locked(lock_);
        return remotes_.find(remoteId);
    }

private:
    const platform::Counted<ob_session_object> owner_, other_;
    ProxyList remotes_;
    CRITICAL_SECTION lock_;
};

// ---- the session object

enum EndingState : int32_t { alive = 0, terminated = 1, session_gone = 2 };

// Without references it stays while its session does, and ends a session that it has made.
class SessionObject final : public platform::CountedObject<SessionObject, ob_session_object> {
public:
    SessionObject() : CountedObject(0) {}
    ~SessionObject() {
        if (factory_) factory_->Release();
        if (heap_) kzstg_end(heap_);
    }

    void bind(obThis* session) {
        session_ = session;
        session->session_object = this;
    }
    // The object made the session, and ends it.
    void own(obThis* session, STG_CONTEXT* heap) {
        ownsSession_ = true;
        heap_ = heap;
        bind(session);
    }

    HRESULT QueryInterface(const GUID& id, void** out) override {
        *out = nullptr;
        if (id == IID_ob_session_object) *out = static_cast<ob_session_object*>(this);
        if (id == IID_ob_remote_call_factory) *out = factory();
        if (!*out) return E_NOINTERFACE;
        static_cast<IUnknown*>(*out)->AddRef();
        return S_OK;
    }
    uint32_t Release() override {
        bool isUnused;
        Ending ending;
        {
            Locked locked(lock_);
            const bool isLast = dropReference() == 0;
            isUnused = isLast && !session_;
            if (isLast && ownsSession_) ending = beginEnd();   // others live as long as their session
        }
        if (isUnused) deleteThis(1);
        ending.goOn();   // another thread may have deleted this object by now
        return 0;
    }
    void deleteThis(int32_t flags) override { platform::deleteObject(this, flags); }
    ob_session_object* self() override { return this; }
    int32_t isBusy() override { return session_ && session_->request_queue->isBusy(); }
    HRESULT terminate() override;
    HRESULT createObject(const char* className, ob_obinst** out) override {
        OB_DATA_NODE cell = {};
        const HRESULT result = ob_create_object_using(session_, &cell, nullptr, className);
        *out = result < 0 ? nullptr : cell.instance.get();
        return result;
    }
    HRESULT postRequest(ob_request* request) override {
        obThis* session;
        bool isElsewhere;   // then the request waits in the queue, and this doesn't take long
        {
            Locked locked(lock_);
            if (!session_ || isClosed_) return E_FAIL;
            session = session_;
            isElsewhere = ob_is_off_session_thread(session);
            posting_ += isElsewhere;
        }
        const HRESULT result = ob_add_request(session, request);
        Locked locked(lock_);
        posting_ -= isElsewhere;
        return result;
    }
    bool hasThread() {
        Locked locked(lock_);
        if (!session_) return false;
        SessionLocked sessionLocked(session_);
        return session_->thread_id != -1;
    }
    // The session's queue goes. Returns when no other thread is adding to it.
    void close() {
        for (;;) {
            {
                Locked locked(lock_);
                isClosed_ = true;
                if (!posting_) return;
            }
            Sleep(0);
        }
    }
    HRESULT reserved9() override { return S_OK; }
    HRESULT reserved10() override { return S_OK; }
    HRESULT reserved11() override { return S_OK; }
    void disconnectLinks() override {
        // From the last one on, since links leave the list when they end.
        for (size_t next = SIZE_MAX; next > 0;) {
            platform::Counted<ob_session_link> link;
            {
                Locked locked(lock_);
                next = std::min(next, links_.size());
                if (next > 0 && links_[--next]->addReferenceWhileAlive()) *link.out() = links_[next];
            }
            if (link) link->destroyRemotes();
        }
    }
    obThis* getSession() override {
        Locked locked(lock_);
        return session_;
    }
    HRESULT activate() override {
        isActivated_ = ob_activate_session(session_) >= 0;
        return S_OK;
    }
    void sessionEnded() override;

    HRESULT findInstanceHandle(uint32_t id, ob_instance_handle** out) override {
        Locked locked(lock_);
        const auto known = handles_.find(id);
        *out = known != handles_.end() && known->second->addReferenceWhileAlive() ? known->second : nullptr;
        return *out ? S_OK : ob_no_such_handle;
    }
    HRESULT getInstanceHandle(ob_obinst* instance, ob_instance_handle** out) override {
        *out = nullptr;
        Locked locked(lock_);
        return withinMemory([&] {
            InstanceHandle*& known = handleOf_[instance];
            // One that has ended may have left its address to another.
            if (!known || known->getInstance() != instance || !known->addReferenceWhileAlive()) {
                const uint32_t id = sh_get_next_sequence_number();
                InstanceHandle*& place = handles_[id];
                place = known = new InstanceHandle(this, instance, id);
            }
            *out = known;
            return S_OK;
        });
    }
    HRESULT removeInstanceHandle(ob_instance_handle* handle) override {
        Locked locked(lock_);
        handles_.erase(handle->getId());
        const auto known = handleOf_.find(static_cast<InstanceHandle*>(handle)->address());
        if (known != handleOf_.end() && known->second == handle) handleOf_.erase(known);
        return S_OK;
    }
    void changeId(InstanceHandle* handle, uint32_t id) {
        Locked locked(lock_);
        withinMemory([&] {
            handles_.emplace(id, handle);
            handles_.erase(handle->getId());
            return S_OK;
        });
    }

    HRESULT pushReplyWait(uint32_t sequenceNumber) override { return ob_push_reply_wait(session_, sequenceNumber); }
    HRESULT waitForReply(ob_request** out) override { return ob_wait_for_reply(session_, out); }
    HRESULT endWaits() override { return ob_end_session_waits(session_); }
    void lock() override { EnterCriticalSection(&lock_); }
    void unlock() override { LeaveCriticalSection(&lock_); }

    HRESULT connect(ob_session_object* other, ob_session_link** out) override {
        *out = nullptr;
        void* known = nullptr;
        if (other->QueryInterface(IID_ob_session_object, &known) < 0) return S_OK;
        {
            Locked locked(lock_);
            for (Link* link : links_)
                if (!*out && link->getOther() == other && link->addReferenceWhileAlive()) *out = link;
            if (*out)
                known = nullptr;
            else
                withinMemory([&] {
                    links_.reserve(links_.size() + 1);
                    *out = links_.emplace_back(new Link(this, other));
                    return S_OK;
                });
        }
        if (known && *out) tellPeer(other, this, true);
        other->Release();
        return *out ? S_OK : E_OUTOFMEMORY;
    }
    HRESULT removeLink(ob_session_link* link) override {
        Locked locked(lock_);
        removeFrom(links_, static_cast<Link*>(link));
        return S_OK;
    }
    HRESULT addPeer(ob_session_object* other) override {
        Locked locked(lock_);
        return addTo(peers_, other);
    }
    HRESULT removePeer(ob_session_object* other) override {
        Locked locked(lock_);
        removeFrom(peers_, other);
        return S_OK;
    }
    int32_t getEndingState() override {
        Locked locked(lock_);
        return ending_;
    }
    HRESULT getRuntimeClassByName(const char* name, OB_RUNTIME_CLASS** out) override {
        int32_t isEnumeration = 0;
        const ob_group_class_id type = ob_get_class_from_name(session_, name, &isEnumeration);
        if (type.handle != no_class && !isEnumeration)
            *out = ob_get_runtime_class(session_, groupOf(session_, type.group), type.handle);
        return S_OK;
    }

private:
    // The session that this object made, once it was decided that it ends.
    struct Ending {
        obThis* session = nullptr;
        bool hasThread = false;

        void goOn() const {
            if (session && hasThread)
                ob_deactivate_session(session, destroy_announced);
            else if (session)
                FN_RuntimeDestroy(session);
        }
    };
    Ending beginEnd() {   // with the lock held; nothing from the second time on
        if (ending_ != alive || !session_) return {};
        ending_ = terminated;
        if (isActivated_) beginUnfinished(this);
        return {session_, isActivated_};
    }

    ob_remote_call_factory* factory() {   // most sessions are never called
        Locked locked(lock_);
        if (!factory_) factory_ = session_calls::makeFactory(this);
        return factory_;
    }

    obThis* session_ = nullptr;
    bool ownsSession_ = false, isActivated_ = false, isClosed_ = false;
    int32_t posting_ = 0;   // other threads that are adding a request
    int32_t ending_ = alive;
    STG_CONTEXT* heap_ = nullptr;                             // of a session of its own
    std::unordered_map<uint32_t, InstanceHandle*> handles_;   // by id
    std::unordered_map<const ob_obinst*, InstanceHandle*> handleOf_;
    std::vector<Link*> links_;
    std::vector<ob_session_object*> peers_;
    ob_remote_call_factory* factory_ = nullptr;   // counted
    CRITICAL_SECTION lock_;
};

void InstanceHandle::setId(uint32_t id) {
    static_cast<SessionObject*>(owner_.get())->changeId(this, id);
    id_ = id;
}

HRESULT SessionObject::terminate() {
    Ending ending;
    {
        Locked locked(lock_);
        if (ownsSession_) {
            ending = beginEnd();
        } else if (ending_ == alive && session_) {
            ending_ = terminated;
            session_->session_object = nullptr;
            session_ = nullptr;
        }
    }
    ending.goOn();
    return S_OK;
}

void SessionObject::sessionEnded() {
    // From here on nobody gets a new reference from the manager's list.
    ob_process_mgr* manager = nullptr;
    if (ownsSession_ && ob_get_process_mgr(&manager) >= 0) manager->unregisterSession(this);
    bool isUnused;
    {
        Locked locked(lock_);
        session_ = nullptr;
        isUnused = !isReferred();
        if (!isUnused) ending_ = session_gone;
    }
    if (isUnused) deleteThis(1);
}

}   // namespace

void sessions::closeToOthers(ob_session_object* object) {
    static_cast<SessionObject*>(object)->close();
}

bool sessions::hasThread(ob_session_object* object) {
    return static_cast<SessionObject*>(object)->hasThread();
}

ob_session_object* ob_get_session_object(obThis* session) {
    if (!session->session_object)
        if (auto* object = new (std::nothrow) SessionObject) object->bind(session);
    return session->session_object;
}

HRESULT ob_create_session_object(HMODULE module, const char* application, const char* const* libraries,
                                 int32_t libraryCount, int32_t runtimeKind, ob_session_object* parent,
                                 ob_session_object** out) {
    *out = nullptr;
    STG_CONTEXT* heap = kzstg_begin_nofast(parent ? 0x4000 : 0);
    if (!heap) return E_FAIL;
    int32_t status = 0;
    obThis* session = FN_RuntimeCreate(module, application, libraries, libraryCount, heap, runtimeKind,
                                       parent ? parent->getSession() : nullptr, &status);
    if (!session) {
        kzstg_end(heap);
        return E_FAIL;
    }
    auto* object = new (std::nothrow) SessionObject;
    if (!object) {
        FN_RuntimeDestroy(session);
        kzstg_end(heap);
        return E_OUTOFMEMORY;
    }
    object->own(session, heap);
    *out = platform::Counted<ob_session_object>(object).detach();
    return S_OK;
}

// ---- for hosts and components

HRESULT ob_create_object_for_component(OB_RUNTIME_CLASS* type, ob_session_object* host, ob_obinst** out) {
    *out = nullptr;
    return OB_OBJECT_LOCAL::create(host->getSession(), type->group, type->handle, nullptr, out);
}

HRESULT ob_find_vtable_entry_by_name(ob_session_object* caller, ob_obinst* instance, const char* name, OB_GROUP** group,
                                     ob_proto_entry** out, int32_t publicOnly) {
    return classes::findRoutineByName(caller->getSession(), instance, name, group, out, publicOnly);
}

int32_t ob_find_vtable_entry_by_signature(ob_session_object* caller, ob_obinst* instance, const char* name,
                                          const char* signature, OB_GROUP** group, ob_proto_entry** out,
                                          int32_t publicOnly) {
    return classes::findRoutineBySignature(caller->getSession(), instance, name, signature, group, out, publicOnly);
}
