// Objects of a server: what comes for them from the broker goes to their makers' functions.
//
// Clients may be anybody. Connections that say nothing hold no thread, and a message that stops half-way is given up after a time.

#include <sys/random.h>
#include <sys/resource.h>
#include <atomic>
#include <chrono>
#include <condition_variable>
#include <cstring>
#include <mutex>

#include <omniORB4/CORBA.h>
#include <omniORB4/callDescriptor.h>
#include <omniORB4/callHandle.h>
#include <omniORB4/omniIOR.h>

#include "appserver/client_library/serving.h"
#include "broker.h"
#include "broker_stream.h"
#include "call_context.h"
#include "places.h"
#include "platform/meanwhile.h"
#include "references.h"
#include "security/transport.h"
#include "server_lines.h"

namespace {

// CorvServer_open sets isOpen before anything else and nothing sets it back, so a second opening
// in the same process is refused, even after the first one failed. isClosing stays set in the same
// way.
std::mutex guard;   // of all here
std::condition_variable callEnded;
bool isOpen = false, isClosing = false;
uint32_t runningCalls = 0;
// Null until CorvServer_open has made them, which CorvServer_addObject checks. They are never
// released, so they last as long as the process.
PortableServer::POA_ptr unnamedPlace, namedPlace;

// Set for the time of one call by dispatch(). It points into the address that the call's handle
// gives, so it holds no text of its own.
thread_local const char* clientAddress = "";
// The exception that a call throws; the broker asks for the list of those that are allowed when the call is over.
thread_local std::string thrownId;
// The descriptor of a call gets this array when it is made, before anybody knows how the call will
// end. The entry is filled in just before the throw. Each thread has its own, so calls in
// different threads don't mix up their exceptions.
thread_local const char* allowedExceptions[1];

// Carries any user exception of a servant without a class generated for it: the members are
// already written, and the id is the thread's thrownId. So it has to be sent by the thread that
// threw it, before that thread throws another.
class ThrownException final : public CORBA::UserException {
public:
    explicit ThrownException(const values::Writer& members) : members_(members) {}

    void _raise() const override { throw *this; }
    const char* _name() const override { return "UserException"; }
    const char* _rep_id() const override { return thrownId.c_str(); }

private:
    CORBA::Exception* _NP_duplicate() const override { return new ThrownException(*this); }
    const char* _NP_typeId() const override { return "Exception/UserException/Thrown"; }
    // The size includes the final zero: "IDL:X:1.0" has 9 characters and gives 10.
    const char* _NP_repoId(int* size) const override {
        *size = static_cast<int>(thrownId.size() + 1);
        return thrownId.c_str();
    }
    void _NP_marshal(cdrStream& stream) const override { members_.send(stream, true); }

    values::Writer members_;
};

struct ServerStream final : BrokerStream {
    // Its end is the server's, and so is the moment when the reply leaves.
    ServerStream() : BrokerStream([](CorvStream*) {}, [](CorvStream*) {}) { isServer = true; }
};

// One call that has come, while the broker works on it.
class Arrival final : public omniCallDescriptor {
public:
    // The address has two uses: null stands for a call from within the process, and anything else
    // both marks the call as one from outside and is kept in the stream.
    Arrival(CorvServant* servant, const char* operation, const char* reachedAt)
        : omniCallDescriptor(serve, operation, std::strlen(operation) + 1, false, allowedExceptions, 1, true),
          servant_(servant),
          isFromOutside_(reachedAt) {
        if (reachedAt) stream_.reachedAt = reachedAt;
    }

    void unmarshalArguments(cdrStream& stream) override {
        // A servant with mostBytes of 0 sets no limit of its own, so SIZE_MAX is passed on.
        broker::calledByBroker(
            [&] { stream_.in.receive(stream, servant_->mostBytes ? servant_->mostBytes : SIZE_MAX); });
    }
    void marshalReturnedValues(cdrStream& stream) override {
        broker::calledByBroker([&] { stream_.out.send(stream); });
    }

private:
    // The broker runs this between unmarshalArguments and marshalReturnedValues. If it throws, the
    // latter is skipped and the exception is the reply.
    static void serve(omniCallDescriptor* descriptor, omniServant*) {
        auto& arrival = *static_cast<Arrival*>(descriptor);
        ServerStream& stream = arrival.stream_;
        {
            call_context::OfRequest context(arrival.isFromOutside_);
            arrival.servant_->call(arrival.servant_, &stream, arrival.op());
        }
        // A status above corv_user_exception wins even when the servant has also written a user
        // exception. A lower one that isn't zero is raised only when there is no such exception;
        // with one, the code below throws that instead.
        if (stream.status > corv_user_exception || (stream.status && !stream.hasUserException))
            broker::raise(stream.status);
        if (!stream.hasUserException) return;
        // The first text of the output is the exception's repository id. The pointer in the list
        // has to be taken again after each assignment, since the string may move its characters.
        thrownId = stream.out.firstText();
        if (thrownId.empty()) broker::raise(corv_unknown);
        allowedExceptions[0] = thrownId.c_str();
        throw ThrownException(stream.out);
    }

    CorvServant* servant_;
    bool isFromOutside_;
    ServerStream stream_;
};

// Counts the call, as long as the server takes any. Those that still run may call others within the process.
class RunningCall {
public:
    // Takes the same lock as CorvServer_close, so no call slips in between its setting of
    // isClosing and its look at the count. A refused call never gets to the destructor, so it must
    // throw before it counts. COMPLETED_NO tells the client that nothing was done.
    explicit RunningCall(bool isFromOutside) {
        std::lock_guard lock(guard);
        if (isClosing && isFromOutside) throw CORBA::TRANSIENT(0, CORBA::COMPLETED_NO);
        ++runningCalls;
    }
    ~RunningCall() {
        std::lock_guard lock(guard);
        if (--runningCalls == 0) callEnded.notify_all();
    }
    RunningCall& operator=(RunningCall&&) = delete;
};

// Takes every operation by its name and hands it to the servant's functions. The broker counts the
// references to it and deletes it with the last one; only then does `removed` tell the maker, and
// this object doesn't use the servant afterwards.
class ServedObject final : public PortableServer::ServantBase {
public:
    ServedObject(CorvServant* servant, bool isForStrangers) : servant_(servant), isForStrangers_(isForStrangers) {}
    ~ServedObject() override {
        if (servant_->removed) servant_->removed(servant_);
    }

    CORBA::Boolean _dispatch(omniCallHandle& handle) override {
        bool isKnown = false;
        broker::calledByBroker([&] { isKnown = dispatch(handle); });
        return isKnown;
    }

    // Without an isA function, just the servant's own id and that of the general CORBA object are
    // accepted.
    CORBA::Boolean _is_a(const char* id) override {
        return std::strcmp(id, servant_->repositoryId) == 0 || std::strcmp(id, CORBA::Object::_PD_repoId) == 0 ||
               (servant_->isA && servant_->isA(servant_, id));
    }
    const char* _mostDerivedRepoId() override { return servant_->repositoryId; }

private:
    static void ignore(omniCallDescriptor*, omniServant*) {}

    // The broker says "giop:tcp:10.0.0.7:40112", and nothing for a call within the process.
    static const char* plainAddress(const char* address) {
        if (!address) return "";
        const char* found = std::strstr(address, "tcp:");
        if (!found) found = std::strstr(address, "ssl:");
        return found ? found + 4 : address;
    }

    bool dispatch(omniCallHandle& handle) {
        const char* operation = handle.operation_name();
        for (const char* ofBroker : {"_is_a", "_non_existent", "_interface", "_component", "_repository_id"})
            if (std::strcmp(operation, ofBroker) == 0) return false;   // whoever called this answers them
        const bool isFromOutside = handle.iop_s() != nullptr;
        // Only an object without a name has a random id, so a call to a named one proves nothing
        // about the client and leaves its connection a stranger's.
        if (isFromOutside && !isForStrangers_) server_lines::isNoStranger(handle.iop_s());
        for (const char* ofClients : {references::is_shared, references::client_is_done, references::client_lives}) {
            if (std::strcmp(operation, ofClients) != 0) continue;
            // Though there is nothing to do, the broker has to finish the message, and is_shared
            // needs its reply, as the client waits for it. These messages aren't counted as
            // running calls, so they still come through while the server closes.
            omniCallDescriptor nothing(ignore, operation, 0, false, nullptr, 0, true);
            handle.upcall(this, nothing);
            // Comparing the pointers is enough here, since the loop variable holds the address of
            // one of these three arrays.
            isShared_ = isShared_ || ofClients == references::is_shared;
            isDone_ = isDone_ || ofClients == references::client_is_done;
            if (ofClients == references::client_lives && servant_->clientLives) servant_->clientLives(servant_);
            tellWhenDone();
            return true;
        }
        // The order matters, as these go in reverse: the client's address is restored first, then
        // Use may report that the client is done, and the call is uncounted last. So
        // CorvServer_close also waits for that report.
        const RunningCall running(isFromOutside);
        const Use use(*this);
        const platform::Meanwhile called(clientAddress, plainAddress(handle.peeraddress()));
        Arrival arrival(servant_, operation, isFromOutside ? handle.myaddress() : nullptr);
        handle.upcall(this, arrival);
        return true;
    }

    // One-way calls may still run when the client's last message comes: that waits for them.
    struct Use {
        explicit Use(ServedObject& object) : object_(object) { ++object_.calls_; }
        // Counts down before it asks, so that the last call finds zero. With two calls running
        // when the client's last message comes, nothing is told at 2 or at 1, but at 0 it is.
        ~Use() {
            --object_.calls_;
            object_.tellWhenDone();
        }
        Use& operator=(Use&&) = delete;
        ServedObject& object_;
    };
    // The exchange comes last, so wasTold_ is set only when all else holds. When two threads get
    // here at once, one of them tells the servant and the other doesn't.
    void tellWhenDone() {
        if (isDone_ && !isShared_ && calls_ == 0 && servant_->clientIsDone && !wasTold_.exchange(true))
            servant_->clientIsDone(servant_);
    }

    CorvServant* servant_;
    const bool isForStrangers_;   // who find it by its name
    std::atomic<uint32_t> calls_ = 0;
    std::atomic<bool> isShared_ = false, isDone_ = false, wasTold_ = false;
};

std::string randomDigits() {
    uint8_t bytes[16];
    size_t known = 0;
    // The system may give fewer bytes than asked for, or fail when a signal interrupts it, so this
    // goes on until all 16 are there.
    while (known < sizeof bytes) {
        const ssize_t got = getrandom(bytes + known, sizeof bytes - known, 0);
        if (got > 0) known += static_cast<size_t>(got);
    }
    std::string digits;
    for (const uint8_t byte : bytes) {
        // The high half comes first: byte 0xa7 gives "a7", and 16 bytes give 32 digits.
        digits += "0123456789abcdef"[byte >> 4];
        digits += "0123456789abcdef"[byte & 15];
    }
    return digits;
}

// The port that references of this process name.
uint16_t portOf(CORBA::Object_ptr object) {
    omniIOR_var ior = object->_PR_getobj()->_getIOR();
    const IOP::TaggedProfileList& profiles = ior->iopProfiles();
    for (CORBA::ULong i = 0; i < profiles.length(); ++i) {
        if (profiles[i].tag != IOP::TAG_INTERNET_IOP) continue;
        IIOP::ProfileBody body;
        IIOP::unmarshalProfile(profiles[i], body);
        // With TLS the profile itself may name port 0, and the real one is in a component. 0 is
        // returned when no profile names any.
        if (body.address.port) return body.address.port;
        for (CORBA::ULong k = 0; k < body.components.length(); ++k) {
            if (body.components[k].tag != IOP::TAG_SSL_SEC_TRANS) continue;
            cdrEncapsulationStream secured(body.components[k].component_data.get_buffer(),
                                           body.components[k].component_data.length(), true);
            // The port is the third value in the component, so the two before it must be read to
            // get there.
            CORBA::UShort supported, required, port;
            supported <<= secured;
            required <<= secured;
            port <<= secured;
            return port;
        }
    }
    return 0;
}

PortableServer::POA_ptr makePlace(PortableServer::POA_ptr root, PortableServer::POAManager_ptr manager) {
    // The random name changes with each start, so references from an earlier run don't lead to
    // objects of this one. With USER_ID, CorvServer_addObject chooses the ids itself.
    places::thisServer = places::server_mark + randomDigits();
    CORBA::PolicyList policies;
    policies.length(2);
    policies[0] = root->create_lifespan_policy(PortableServer::PERSISTENT);
    policies[1] = root->create_id_assignment_policy(PortableServer::USER_ID);
    return root->create_POA(places::thisServer.c_str(), manager, policies);
}

}   // namespace

int32_t CorvServer_open(CorvServerSettings* settings, void (*log)(const char* line)) {
    return broker::guarded([&] {
        {
            std::lock_guard lock(guard);
            if (std::exchange(isOpen, true)) throw CORBA::BAD_INV_ORDER(0, CORBA::COMPLETED_NO);
        }
        // Comes before the certificate is loaded, so that a fault in it can be logged.
        broker::logTo(log);
        if (settings->certificate) {
            const std::string fault = security::serveWith(settings->certificate, settings->key, settings->authorities);
            if (!fault.empty()) {
                broker::log(fault.c_str());
                throw CORBA::BAD_PARAM(0, CORBA::COMPLETED_NO);
            }
        }
        rlimit files;
        // Each connection needs a file descriptor, so the process takes as many as its hard limit
        // allows. If that fails, the server goes on with what it has.
        if (getrlimit(RLIMIT_NOFILE, &files) == 0) {
            files.rlim_cur = files.rlim_max;
            setrlimit(RLIMIT_NOFILE, &files);
        }
        const uint32_t seconds = settings->callSeconds ? settings->callSeconds : 30;
        // The broker must know this transport before it reads the end point, which names it when
        // there is no certificate.
        server_lines::install(seconds);
        const std::string address = settings->address ? settings->address : "127.0.0.1",
                          transport = settings->certificate ? "giop:ssl" : server_lines::plain_transport,
                          endPoint = transport + ":" + address + ":" + std::to_string(settings->port),
                          patience = std::to_string(seconds * 1000), idleSeconds = std::to_string(seconds);
        const char* const options[][2] = {
            {"endPoint", endPoint.c_str()},
            {"endPointPublish", "all(addr)"},   // clients may come from several networks
            {"inConScanPeriod",
             idleSeconds.c_str()},   // a message that stops in its header counts as silence; clients connect again
            {"serverCallTimeOutPeriod", patience.c_str()},   // for as long as a line stands still (server_lines.h)
            {"sslAcceptTimeOut", patience.c_str()},
            // With a thread of its own, a connection has the quickest answers. Beyond a hundred they share threads, and silent ones hold none.
            {"threadPerConnectionPolicy", "1"},
            {"threadPerConnectionUpperLimit", "100"},
            {"threadPerConnectionLowerLimit", "50"},
            {"threadPoolWatchConnection", "1"},
            {"maxServerThreadPoolSize", "4000"},   // each half of a message holds one for a while
        };
        if (!broker::configure(options, std::size(options))) throw CORBA::BAD_INV_ORDER(0, CORBA::COMPLETED_NO);

        CORBA::Object_var found = broker::orb()->resolve_initial_references("RootPOA");
        PortableServer::POA_var root = PortableServer::POA::_narrow(found);
        PortableServer::POAManager_var manager = root->the_POAManager();
        unnamedPlace = makePlace(root, manager);
        found = broker::orb()->resolve_initial_references("omniINSPOA");
        namedPlace = PortableServer::POA::_narrow(found);
        PortableServer::POAManager_var namedManager = namedPlace->the_POAManager();
        manager->activate();
        namedManager->activate();
        // No object has this id. The reference is made only to read from it the port that the
        // system chose, which goes back to the caller in the settings.
        PortableServer::ObjectId_var anyId = PortableServer::string_to_ObjectId("none");
        found = unnamedPlace->create_reference_with_id(anyId, "");
        settings->port = portOf(found);
    });
}

int32_t CorvServer_close(uint32_t milliseconds) {
    std::unique_lock lock(guard);
    isClosing = true;
    // The wait gives up the lock, so calls can end meanwhile. A call that closes the server itself
    // is among those counted, so it would wait for the whole time. After a timeout, calls from
    // outside are still refused.
    const bool ended =
        callEnded.wait_for(lock, std::chrono::milliseconds(milliseconds), [] { return runningCalls == 0; });
    return ended ? corv_ok : corv_no_response;
}

CorvObjectRef* CorvServer_addObject(int32_t* status, CorvServant* servant, const char* name) {
    return broker::guarded(status, [&] {
        if (!unnamedPlace) throw CORBA::BAD_INV_ORDER(0, CORBA::COMPLETED_NO);
        PortableServer::POA_ptr place = name ? namedPlace : unnamedPlace;
        // The mark makes the client's side report when it drops the object, so only a servant that
        // wants to hear of that gets it.
        const std::string id = name ? name : (servant->clientIsDone ? references::mark : "") + randomDigits();
        PortableServer::ObjectId_var objectId = PortableServer::string_to_ObjectId(id.c_str());
        auto* object = new ServedObject(servant, name != nullptr);
        servant->reserved = object;
        // Activation fails, for example, when the name is already taken. `removed` is cleared
        // first because dropping the only reference runs the destructor, which would call it.
        try {
            place->activate_object_with_id(objectId, object);
        } catch (...) {
            servant->removed = nullptr;   // it never was there
            object->_remove_ref();
            throw;
        }
        object->_remove_ref();   // now it is the broker's
        CORBA::Object_var reference = place->id_to_reference(objectId);
        // The function keeps a reference of its own and duplicates it each time it is asked. It
        // has to be made before _retn() below empties the variable.
        if (name)
            local_objects::offer(name, [reference] { return references::make(CORBA::Object::_duplicate(reference)); });
        return references::make(reference._retn());
    });
}

void CorvServer_removeObject(CorvServant* servant) {
    broker::guarded([&] {
        auto* object = static_cast<ServedObject*>(servant->reserved);
        for (PortableServer::POA_ptr place : {unnamedPlace, namedPlace}) {
            try {
                // Throws when the object isn't in this place, which leads on to the next.
                // Deactivation doesn't wait for running calls: the object goes after the last of
                // them, and `removed` tells when.
                PortableServer::ObjectId_var id = place->servant_to_id(object);
                place->deactivate_object(id);
                return;
            } catch (const CORBA::UserException&) {   // it is in the other one
            }
        }
    });
}

// Of use only in the thread that runs a call, and only until that call returns. It is empty for a
// call from within the process.
const char* CorvServer_clientAddress() {
    return clientAddress;
}
