/*
 * Leads a client from its login to a component. The one static manager checks name and password
 * and gives out a Session. That finds components by name: "lookup" gives a Factory, which makes
 * objects on request, and "create" makes a ComponentObject directly. Failures go into the stream's
 * status, except for an unknown component, which is answered with a null reference.
 */
#include "session_manager.h"

#include <strings.h>
#include <string>

#include "appserver/client_library/client_library.h"
#include "client.h"
#include "common/log.h"
#include "component_object.h"
#include "definition.h"
#include "users.h"

namespace server {

namespace {

// Makes instances of one component. For a client that looks up the component's home it is that, too.
class Factory final : public ClientObject {
public:
    // The definition found at the lookup is kept. If the component's properties change later, this
    // factory goes on with the old one until the client looks it up again.
    Factory(const std::shared_ptr<Client>& client, const std::shared_ptr<Definition>& definition)
        : ClientObject("IDL:SessionManager/Factory:1.0", client), definition_(definition) {}

private:
    void serve(CorvStream* stream, std::string_view operation) override {
        stream->endRequest();
        if (operation == "create")
            ComponentObject::create(client_, definition_, stream);
        else   // also those with arguments, which no component here has a use for
            stream->status = operation.starts_with("create__") ? corv_no_implement : corv_bad_operation;
    }
    // Of a name with several parts the last two count. Classes of scripts have theirs in lower case.
    bool isOf(std::string_view id) override {
        const std::string& name = definition_->name();
        const size_t last = name.rfind('/');
        // "Sales/Europe/Cart" has its last slash at 12 and the one before at 5, which gives
        // "IDL:Europe/CartHome:1.0"; "Cart" gives "IDL:CartHome:1.0". A slash at 0 is left out of
        // the second search, as last - 1 would wrap around and find the same slash again.
        const size_t before = last && last != name.npos ? name.rfind('/', last - 1) : name.npos;
        const std::string home = "IDL:" + name.substr(before == name.npos ? 0 : before + 1) + "Home:1.0";
        // The lengths are compared first, since strncasecmp looks at no more than id.size()
        // characters and would accept a mere beginning.
        return home.size() == id.size() && strncasecmp(home.c_str(), id.data(), id.size()) == 0;
    }

    const std::shared_ptr<Definition> definition_;
};

// Exists for clients that have logged in; createSession is where it is made.
class Session final : public ClientObject {
public:
    explicit Session(const std::shared_ptr<Client>& client) : ClientObject("IDL:SessionManager/Session:1.0", client) {}

private:
    void serve(CorvStream* stream, std::string_view operation) override {
        const bool isLookup = operation == "lookup";
        if (!isLookup && operation != "create") {
            stream->status = corv_bad_operation;
            return;
        }
        // The argument has to be read before the request is ended. If that fails, the stream
        // already has the status.
        const std::string name = readText(stream);
        stream->endRequest();
        if (!stream->isOk()) return;
        const std::shared_ptr<Definition> definition = Definition::find(name);
        if (!definition) {
            server_log::write(client_->user()->name + " asks for the component \"" + name + "\", which isn't there.");
            stream->writeObjectRef(nullptr);
        } else if (isLookup) {
            // A lookup takes no instance yet, so lack of room shows at the factory's "create".
            give(std::make_unique<Factory>(client_, definition), stream);
        } else {
            ComponentObject::create(client_, definition, stream);
        }
    }
};

void createSession(CorvStream* stream) {
    // The order counts: declarators are evaluated from left to right, so the name is read first
    // and the password second.
    const std::string name = readText(stream), password = readText(stream);
    stream->endRequest();
    if (!stream->isOk()) return;
    const std::string address = CorvServer_clientAddress();
    // An empty address means a caller in this server, as the log line below puts it. Only then is
    // logInByWord tried; when it finds nobody, the usual login follows, so an ordinary password
    // works there, too.
    std::shared_ptr<const User> user = address.empty() ? logInByWord(name, password) : nullptr;
    if (!user) user = logIn(name, password);
    if (user) {
        ClientObject::give(std::make_unique<Session>(Client::make(std::move(user))), stream);
    } else {
        // The log gets the name and the address, but not the password.
        server_log::write("The login of \"" + name + "\" from " + (address.empty() ? "this server" : address) +
                          " is refused: the name is unknown or the password wrong.");
        stream->status = corv_no_permission;
    }
}

// Exceptions stop here and reach the client as corv_no_memory, instead of passing into the library
// that made the call.
void serveManager(CorvServant*, CorvStream* stream, const char* operation) try {
    if (std::string_view(operation) == "createSession")
        createSession(stream);
    else if (std::string_view(operation) != "ping")
        stream->status = corv_bad_operation;
} catch (const std::exception&) {
    stream->status = corv_no_memory;
}

// All that strangers can send a message to.
CorvServant manager = {.repositoryId = "IDL:SessionManager/Manager:1.0",
                       .call = serveManager,
                       .isA = nullptr,
                       .clientIsDone = nullptr,
                       .clientLives = nullptr,
                       .removed = nullptr,
                       .mostBytes = 65536,
                       .reserved = nullptr};

}   // namespace

int32_t offerSessionManager() {
    int32_t status;
    // The reference that comes back isn't needed and is deleted. The servant itself is static, so
    // it is there for as long as the process serves.
    delete_CorvObjectRef(CorvServer_addObject(&status, &manager, "SessionManager"));
    return status;
}

}   // namespace server
