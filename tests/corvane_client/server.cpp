#include "server.h"

#include <gtest/gtest.h>
#include <atomic>
#include <mutex>

#include "appserver/client_library/exceptions.h"
#include "appserver/client_library/serving.h"
#include "platform/module.h"

namespace {

// Functions of the client library that only servers use.
template <class Function>
Function* served(const char* name) {
    corvane::library();
    return reinterpret_cast<Function*>(GetProcAddress(GetModuleHandleA("libcvcc.dll"), name));
}
#define SERVED(name) served<decltype(name)>(#name)

std::mutex guard;
std::string asked;   // names and interfaces, a blank after each
std::atomic<int> sessions = 0, instances = 0;

void note(const std::string& name) {
    std::lock_guard lock(guard);
    asked += name + " ";
}

// Ends with its only client.
class Object : public CorvServant {
public:
    Object(const char* id, std::atomic<int>* counter) : CorvServant{}, counter_(counter) {
        repositoryId = id;
        call = [](CorvServant* servant, CorvStream* stream, const char* operation) {
            std::string plain = operation;
            static_cast<Object*>(servant)->serve(*stream, plain.substr(0, plain.find("__")), plain);
        };
        CorvServant::isA = [](CorvServant* servant, const char* one) -> int32_t {
            return static_cast<Object*>(servant)->isOne(one);
        };
        removed = [](CorvServant* servant) { delete static_cast<Object*>(servant); };
        if (counter_) ++*counter_;
    }
    virtual ~Object() {
        if (counter_) --*counter_;
    }
    void give(CorvStream& stream) {
        clientIsDone = [](CorvServant* servant) { SERVED(CorvServer_removeObject)(servant); };
        offer(nullptr);
        stream.writeObjectRef(reference_.get());
    }
    void offer(const char* name) {
        int32_t status;
        *reference_.out() = SERVED(CorvServer_addObject)(&status, this, name);
    }

protected:
    virtual bool isOne(const std::string&) { return false; }
    virtual void serve(CorvStream& stream, const std::string& operation, const std::string& whole) = 0;

private:
    corvane::Reference reference_;
    std::atomic<int>* counter_;
};

std::string readText(CorvStream& stream) {
    corvane::ReceivedText text;
    stream.readString(text.out());
    return text.get() ? text.get() : "";
}

class Instance final : public Object {
public:
    Instance() : Object("IDL:Sales/Cart:1.0", &instances) {}
    void serve(CorvStream& stream, const std::string& operation, const std::string& whole) override {
        if (operation == "add") {
            int32_t first = 0, second = 0;
            stream.readLong(&first), stream.readLong(&second);
            stream.writeLong(first + second);
        } else if (whole == "getName") {   // with that letter
            stream.writeString("Łódź");
        } else if (operation == "twice") {   // a text by reference
            const std::string text = readText(stream);
            stream.writeString((text + text).c_str());
        } else if (operation == "die") {
            _exit(1);
        } else if (operation == "other") {
            (new Instance)->give(stream);
        } else if (operation == "fail") {
            const std::string name = readText(stream);
            if (name.starts_with("IDL:")) {
                stream.beginUserException();
                stream.writeString(name.c_str());
                stream.writeLong(7);
                stream.status = corv_user_exception;
            } else {
                stream.status = corvStatusOfClass(name.c_str());
            }
        } else {
            stream.status = corv_bad_operation;
        }
    }
};

// Its homes are "IDL:<its name>Home:1.0", without the capitals that a script's names lack, and "IDL:com/shop/CartHome:1.0".
class Component final : public Object {
public:
    explicit Component(const std::string& name) : Object("IDL:Component:1.0", nullptr), name_(name) {}
    bool isOne(const std::string& id) override {
        note(id);
        return id == "IDL:SessionManager/Factory:1.0" || id == "IDL:com/shop/CartHome:1.0" ||
               id == "IDL:Sales/cartHome:1.0" || (name_ != "Sales/CartBean" && id == "IDL:" + name_ + "Home:1.0");
    }
    void serve(CorvStream& stream, const std::string&, const std::string&) override { (new Instance)->give(stream); }

private:
    std::string name_;
};

class Session final : public Object {
public:
    Session() : Object("IDL:SessionManager/Session:1.0", &sessions) {}
    void serve(CorvStream& stream, const std::string&, const std::string&) override {
        const std::string name = readText(stream);
        note(name);
        if (name.ends_with("none"))
            stream.status = corv_object_not_exist;
        else
            (new Component(name))->give(stream);
    }
};

class Manager final : public Object {
public:
    Manager() : Object("IDL:SessionManager/Manager:1.0", nullptr) {}
    void serve(CorvStream& stream, const std::string& operation, const std::string&) override {
        if (operation == "createSession") {
            const std::string user = readText(stream), password = readText(stream);
            if (user == "till" && password == "secret")
                (new Session)->give(stream);
            else
                stream.status = corv_no_permission;
        } else {
            std::lock_guard lock(guard);
            stream.writeString((std::exchange(asked, {}) + std::to_string(sessions) + " sessions, " +
                                std::to_string(instances) + " instances")
                                   .c_str());
        }
    }
};

}   // namespace

// No test, but what another process of this program does.
TEST(Server, DISABLED_Serves) {
    CorvServerSettings settings = {};
    ASSERT_EQ(SERVED(CorvServer_open)(&settings, [](const char* line) { std::fprintf(stderr, "%s\n", line); }),
              corv_ok);
    (new Manager)->offer("SessionManager");
    std::printf("iiop://127.0.0.1:%d\n", settings.port);
    std::fflush(stdout);
    char any;
    while (read(0, &any, 1) > 0) {
    }
    _exit(0);
}
