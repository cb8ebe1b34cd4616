// Calls of objects behind the broker, and of the library's own.

#include <cstring>
#include <memory>

#include <omniORB4/CORBA.h>
#include <omniORB4/IOP_C.h>
#include <omniORB4/callDescriptor.h>

#include "appserver/client_library/memory_stream.h"
#include "broker.h"
#include "broker_stream.h"
#include "references.h"

namespace {

struct ClientStream final : BrokerStream {
    std::string operation;
    bool isOneWay;

    ClientStream(CORBA::Object_ptr object, const char* name, bool oneWay)
        : BrokerStream(invokeIt, endIt), operation(name), isOneWay(oneWay) {
        target = CORBA::Object::_duplicate(object);
    }

    static void invokeIt(CorvStream* stream);
    static void endIt(CorvStream* stream) { delete static_cast<ClientStream*>(stream); }
};

// One journey of a message. The broker may ask for the arguments more than once, when the first try finds a closed connection.
class Journey final : public omniCallDescriptor {
public:
    explicit Journey(ClientStream& call)
        : omniCallDescriptor(nullptr, call.operation.c_str(), call.operation.size() + 1, call.isOneWay, nullptr, 0, 0),
          call_(call) {}

    void marshalArguments(cdrStream& stream) override {
        broker::calledByBroker([&] { call_.out.send(stream); });
    }
    void unmarshalReturnedValues(cdrStream& stream) override {
        broker::calledByBroker([&] { call_.in.receive(stream); });
    }
    void userException(cdrStream& stream, omni::IOP_C* connection, const char* repositoryId) override {
        broker::calledByBroker([&] {
            call_.in.receive(stream);
            call_.in.setFirstText(repositoryId);
        });
        if (connection) connection->RequestCompleted();
        hasUserException = true;
    }

    bool hasUserException = false;

private:
    ClientStream& call_;
};

void ClientStream::invokeIt(CorvStream* stream) {
    auto& call = *static_cast<ClientStream*>(stream);
    if (!call.isOk()) return;
    bool hasException = false;
    call.status = broker::guarded([&] {
        Journey journey(call);
        call.target->_PR_getobj()->_invoke(journey, 0);
        hasException = journey.hasUserException;
    });
    call.hasNoBody = call.isOneWay || !call.isOk() || call.in.isEmpty();
    if (call.isOk() && hasException) call.status = corv_user_exception;
    call.out.clear();
}

struct LocalStream final : MemoryStream {
    LocalStream(std::shared_ptr<LocalObject> object, const char* operation)
        : MemoryStream([object](CorvStream& request, const char* name) { object->call(request, name); }, operation) {
        copyReference = references::copy;
        end = [](CorvStream* stream) { delete static_cast<LocalStream*>(stream); };
    }
};

}   // namespace

CorvStream* new_CorvStream(int32_t* status, CorvObjectRef* target, int32_t isOneWay, const char* operation) {
    return broker::guarded(status, [&]() -> CorvStream* {
        if (!target || (!target->local && CORBA::is_nil(target->object)))
            throw CORBA::INV_OBJREF(0, CORBA::COMPLETED_NO);
        if (target->local) return new LocalStream(target->local, operation);
        return new ClientStream(target->target(), operation, isOneWay != 0);
    });
}
