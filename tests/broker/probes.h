// Both ends of the calls that the tests make: a probe of our own, and another broker's, in a process of its own.

#pragma once

#include <atomic>
#include <mutex>
#include <string>
#include <thread>

#include "../other_process.h"
#include "appserver/client_library/binding.h"
#include "appserver/client_library/serving.h"
#include "appserver/client_library/stub_call.h"
#include "platform/module.h"

namespace probes {

// Functions of the library that only servers use.
template <class Function>
Function* served(const char* name) {
    return reinterpret_cast<Function*>(GetProcAddress(corvane::library().library, name));
}
// The name serves twice, as the type of the function and as the text it is looked up by, so it has
// to be written exactly as it is declared and exported.
#define SERVED(name) probes::served<decltype(name)>(#name)

void serveByTcl(const std::string& options);
void serveOwnProbe();

std::string callByTcl(const std::string& options, const std::string& arguments);   // what it writes

// Every kind of value that a stream has, in the order of the operation "echo".
struct Values {
    // Several values lie at the end of their range, to show a lost sign or width. This one does
    // not, because the probe negates it, and f can be doubled to 2e300 and still be finite.
    int16_t a = -7;
    uint16_t b = 65535;
    int32_t c = INT32_MIN;
    uint32_t d = UINT32_MAX;
    float e = 0.5f;
    double f = 1e300;
    uint8_t g = 1;
    char h = 'Z';
    std::string i, j;
    corvane::Reference k;

    // The order is the format: nothing in the message tells the values apart, so read must take
    // them exactly as they are written here.
    void write(CorvStream* stream) const {
        stream->writeShort(a);
        stream->writeUnsignedShort(b);
        stream->writeLong(c);
        stream->writeUnsignedLong(d);
        stream->writeFloat(e);
        stream->writeDouble(f);
        stream->writeBoolean(g);
        stream->writeChar(h);
        stream->writeString(i.c_str());
        // Octets go with their length, so they may contain zero bytes, whereas the text i ends at
        // its first one.
        stream->writeOctets(reinterpret_cast<const uint8_t*>(j.data()), static_cast<uint32_t>(j.size()));
        stream->writeObjectRef(k.get());
    }
    void read(CorvStream* stream) {
        corvane::ReceivedText text;
        corvane::Received<uint8_t> bytes;
        uint32_t count = 0;
        stream->readShort(&a);
        stream->readUnsignedShort(&b);
        stream->readLong(&c);
        stream->readUnsignedLong(&d);
        stream->readFloat(&e);
        stream->readDouble(&f);
        stream->readBoolean(&g);
        stream->readChar(&h);
        stream->readString(text.out());
        stream->readOctets(bytes.out(), &count);
        stream->readObjectRef(k.out());
        // After a failed read the text may be missing, so i and j keep what they had. The numbers
        // before the failure may already be replaced, so callers check the status before they use
        // them.
        if (!stream->isOk()) return;
        i = text.get();
        j.assign(reinterpret_cast<const char*>(bytes.get()), count);
    }
};

// Our own probe, which answers as the other one does.
struct OwnProbe : CorvServant {
    // Held for the whole of serve, so a probe answers one call at a time, and notes and context
    // need no lock of their own.
    std::mutex guard;
    std::string notes;
    // These are counted by the callbacks below, which do not take the guard, and read by tests on
    // other threads. Hence they are atomic.
    std::atomic<int32_t> done = 0, gone = 0;
    CorvCallContext context = {};
    corvane::Reference reference;
    std::atomic<OwnProbe*> other = nullptr;
    static inline uint16_t port = 0;

    // The empty braces set the members of the base to zero, so a callback that is not assigned
    // stays null. That is how clientIsDone tells a probe with one client from the others.
    explicit OwnProbe(const char* name = nullptr, bool hasOneClient = false) : CorvServant{} {
        repositoryId = "IDL:Probe:1.0";
        // A lambda without captures can become the plain function pointer that the servant holds.
        // The probe is found again through the servant, which is its base.
        call = [](CorvServant* servant, CorvStream* stream, const char* operation) {
            static_cast<OwnProbe*>(servant)->serve(stream, operation);
        };
        if (hasOneClient) clientIsDone = [](CorvServant* servant) { ++static_cast<OwnProbe*>(servant)->done; };
        removed = [](CorvServant* servant) { ++static_cast<OwnProbe*>(servant)->gone; };
        int32_t status;
        std::lock_guard lock(guard);   // it can be called before its maker has the reference
        *reference.out() = SERVED(CorvServer_addObject)(&status, this, name);
    }

    ~OwnProbe() {
        // A test may have removed the object already, and then gone is set. Otherwise the
        // destructor waits until the server has called removed, because a call could still be
        // using these members.
        if (!gone) SERVED(CorvServer_removeObject)(this);
        while (!gone) std::this_thread::yield();
    }

    void serve(CorvStream* stream, const std::string& operation) {
        std::lock_guard lock(guard);
        // This takes the context of the thread that serves the call, before anything is answered,
        // and each call replaces the one before.
        SERVED(CorvORB_getCallContext)(&context);
        corvane::ReceivedText text;
        if (operation == "echo") {
            Values values;
            values.read(stream);
            // Arguments and results share the stream. The request ends here, so all arguments have
            // to be read before this and the results are written after it.
            stream->endRequest();
            values.a = static_cast<int16_t>(-values.a);
            values.i += "!";
            stream->writeDouble(2 * values.f);
            values.write(stream);
        } else if (operation == "fail") {
            stream->readString(text.out());
            stream->endRequest();
            if (std::string("Refused") == text.get()) {
                // The content of a user exception is its repository id and then its members in
                // order, here a text and the number 7. The status says that the body is to be read
                // this way.
                stream->beginUserException();
                stream->writeString("IDL:Probe/Refused:1.0");
                stream->writeString("Łódź");
                stream->writeLong(7);
                stream->status = corv_user_exception;
            } else {
                // A name that matches nothing keeps this status. "BAD_PARAM" is compared as
                // "CORBA_BAD_PARAM", and the loop can stop before corv_unknown because that is
                // already set.
                stream->status = corv_unknown;
                for (int32_t status = 2; status < corv_unknown; ++status)
                    if (std::string(corvErrorName(status)) == std::string("CORBA_") + text.get())
                        stream->status = status;
            }
        } else if (operation == "repeat") {
            int32_t count = 0;
            stream->readString(text.out());
            stream->readLong(&count);
            stream->endRequest();
            if (count > 10'000'000) stream->status = corv_bad_param;   // damaged messages ask for any number
            // After a failed read the text may be null, so this return has to come before the
            // loop. A count of 0 or less passes and gives an empty text.
            if (!stream->isOk()) return;
            std::string repeated;
            for (int32_t i = 0; i < count; ++i) repeated += text.get();
            stream->writeString(repeated.c_str());
        } else if (operation == "note") {
            stream->readString(text.out());
            // The notes are joined without anything between them and are kept as long as the
            // probe.
            notes += text.get();
        } else if (operation == "notes") {
            stream->writeString(notes.c_str());
        } else if (operation == "self") {   // its own reference, as a server gives that of a new object
            stream->writeObjectRef(reference.get());
        } else if (operation == "other") {
            OwnProbe& theirs = *other;
            // The constructor writes the reference under this same guard. Both guards are held
            // here, our own first, so two probes must not name each other as their other.
            std::lock_guard itsLock(theirs.guard);
            stream->writeObjectRef(theirs.reference.get());
        } else if (operation == "state") {   // how often the other's client was done, and the transaction of this call
            stream->writeLong(other.load()->done);
            stream->writeLong(context.transaction[0]);
        } else {
            stream->status = corv_bad_operation;
        }
    }
};

}   // namespace probes
