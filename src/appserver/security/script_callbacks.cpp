#include "appserver/security/script_callbacks.h"

#include <chrono>
#include <condition_variable>
#include <cstring>
#include <functional>
#include <mutex>
#include <optional>

#include "appserver/connection/client_session.h"
#include "appserver/security/ssl_provider.h"
#include "class_fields.h"
#include "distrib/connections/dkz_connection.h"
#include "engine/calls/routine_execution.h"
#include "foundation/process/tasks.h"
#include "objmgr/handlers/call.h"
#include "objmgr/instances/holders.h"
#include "objmgr/session/call_frames.h"
#include "objmgr/upper_layers.h"
#include "objmgr/values/texts.h"
#include "platform/near_stack.h"
#include "sessions/dispatch.h"
#include "sessions/process_manager.h"
#include "sessions/session_calls.h"

using KtxSecurity::SSLSessionInfo;
using KtxSecurity::UserAbortedException;
using platform::Counted;

namespace {

// ---- who answers

constexpr char mark[] = "KZ80SSLCB:";

struct SSLCB_RECORD {
    obThis* session;
    std::string className;
    uint32_t number;   // each has its own, so an old text names none
};
std::mutex guard;   // of the next two; held while a request is added to the session's queue, but not while it runs
std::optional<SSLCB_RECORD> registered;
uint32_t lastNumber = 0;

std::string userDataOf(uint32_t number) {
    char digits[16];
    std::snprintf(digits, sizeof digits, "%8.8x", number);
    return mark + std::string(digits);
}

// The one that `userData` names.
std::optional<SSLCB_RECORD> findCallback() {
    std::vector<std::string> values;
    if (kzsslsp_get_global_property("userData", &values) != ssl_done) return std::nullopt;
    std::lock_guard lock(guard);
    return registered && values[0] == userDataOf(registered->number) ? registered : std::nullopt;
}

// ---- on its thread

// Work for the session's thread, while another one waits. A session that waits for a reply does it, too; one that is busy otherwise may
// never come to it, so nobody waits for its beginning for long.
class Question final : public Request {
public:
    explicit Question(const std::function<void()>& work) : work_(work) {}

    HRESULT execute(obThis*) override {
        {
            std::lock_guard lock(guard_);
            if (state_ != waiting) return S_OK;
            state_ = running;
        }
        work_();
        end(done);
        return S_OK;
    }
    HRESULT abort(obThis*) override { return end(done), E_FAIL; }
    void cancel(obThis*) override { end(given_up); }
    bool isUpkeep() const override { return true; }

    bool wait() {
        std::unique_lock lock(guard_);
        changed_.wait_for(lock, std::chrono::seconds(30), [this] { return state_ != waiting; });
        if (state_ == waiting) state_ = given_up;
        changed_.wait(lock, [this] { return state_ != running; });
        return state_ == done;
    }

private:
    enum State { waiting, running, done, given_up };

    void end(State state) {
        std::lock_guard lock(guard_);
        state_ = state;
        changed_.notify_all();
    }

    const std::function<void()>& work_;   // the waiting thread's
    std::mutex guard_;
    std::condition_variable changed_;
    State state_ = waiting;
};

// False when it wasn't done.
bool onThreadOf(const SSLCB_RECORD& callback, const std::function<void()>& work) {
    Counted<Question> question;
    {
        std::lock_guard lock(guard);
        if (!registered || registered->number != callback.number) return false;
        if (ob_is_off_session_thread(callback.session)) {
            question = Counted<Question>(new Question(work));
            if (ob_add_request(callback.session, question.get()) < 0) return false;
        }
    }
    if (question) return question->wait();
    work();
    return true;
}

// ---- the call of the script

class ScriptRuns {
public:
    explicit ScriptRuns(obThis* session) : before_(rt_get_current_this()), errors_(session), counted_(session) {
        rt_add_task(session);
    }
    ~ScriptRuns() { rt_add_task(before_); }
    ScriptRuns& operator=(ScriptRuns&&) = delete;

private:
    obThis* before_;
    session_calls::ErrorsReturned errors_;
    CallInProgress counted_;
};

// What a script sees of the connection that begins. Null when that fails.
ob_obinst* makeProxy(ob_session_object* host, const SSLSessionInfo& info) {
    Counted<CorvConnection> connection;
    Counted<CorvClientSession> client;
    if (CorvConnection_Create(host, connection.out(), client.out(), nullptr) < 0) return nullptr;
    connection->settings()->properties.SetProperty(property_driver, "corvane");
    ob_obinst* made = nullptr;
    client->makeProxy(SSLSessionInfo(info).detach(), "CORBAObject", "CORBAObject", &made);
    return made;
}

enum class Outcome { answered, nobody, threw, failed };

// `arguments` come after the proxy. `take` gets the value that the function returned.
using TakeValue = std::function<void(obThis* session, OB_DATA_NODE& value)>;
Outcome callFunction(const SSLCB_RECORD& callback, const SSLSessionInfo& info, const char* function,
                     const std::function<std::vector<OB_DATA_NODE>(obThis*)>& arguments, const TakeValue& take) {
    obThis* session = callback.session;
    ob_session_object* host = ob_get_session_object(session);
    if (session->exception || !host || host->getSession() != session) return Outcome::nobody;
    const ScriptRuns runs(session);
    ob_obinst* made = nullptr;
    if (host->createObject(callback.className.c_str(), &made) < 0 || !made) return Outcome::nobody;
    const HeldObject object(session, made), proxy(session, makeProxy(host, info));
    if (!proxy) return Outcome::nobody;

    OB_DATA_NODE first;
    first.set(nearAddress(static_cast<ob_obinst*>(proxy)), pointer_flags, system_classes::CORBAObject::class_code);
    std::vector<OB_DATA_NODE> cells = arguments(session);
    cells.insert(cells.begin(), first);
    const int32_t status = rtRoutineExecByName(session, function, no_class_id, object, class_of_instance, 1,
                                               cells.data(), static_cast<int32_t>(cells.size()), 0, 1);
    if (session->exception) {
        ob_clear_instance_ref(session, &session->exception);
        return status == call_done ? Outcome::threw : Outcome::failed;
    }
    if (status != call_done) return Outcome::failed;
    if (OB_DATA_NODE* value = rtReturnValGet(session)) take(session, *value);
    rtReturnValFree(session);
    return Outcome::answered;
}

// False when nobody is there to answer.
bool ask(const SSLSessionInfo& info, const char* function,
         const std::function<std::vector<OB_DATA_NODE>(obThis*)>& arguments, const TakeValue& take) {
    const std::optional<SSLCB_RECORD> callback = findCallback();
    if (!callback) return false;
    Outcome outcome = Outcome::nobody;
    const bool isDone = onThreadOf(*callback, [&] {
        onNearStack([&] {
            outcome =
                withinMemory(Outcome::failed, [&] { return callFunction(*callback, info, function, arguments, take); });
        });
    });
    if (!isDone) return false;
    if (outcome == Outcome::threw) throw UserAbortedException();
    if (outcome == Outcome::failed) throw CORBA::SystemException(corv_no_implement);
    return outcome == Outcome::answered;
}

OB_DATA_NODE cellOf(uint32_t value, uint16_t flags, uint16_t type) {
    OB_DATA_NODE made;
    made.set(value, flags, type);
    return made;
}
OB_DATA_NODE cellOf(obThis* session, const std::vector<std::string>& texts) {
    return cellOf(nearAddress(sysfunc::newTexts(session, texts)), array_flags, type_string);
}

void takeText(std::string& out, const OB_DATA_NODE& value) {
    if (value.type == type_string && !value.isNull() && value.text) out = value.text.get();
}

}   // namespace

namespace corvane {

std::string registerCallback(obThis* session, const char* className) {
    std::lock_guard lock(guard);
    registered = SSLCB_RECORD{session, className, ++lastNumber};
    return userDataOf(lastNumber);
}

bool forgetCallback() {
    const std::optional<SSLCB_RECORD> named = findCallback();
    std::lock_guard lock(guard);
    if (!named || !registered || registered->number != named->number) return false;
    registered.reset();
    return true;
}

std::string getCertificateLabel(const SSLSessionInfo& info, const std::vector<std::string>& labels) {
    std::string chosen;
    const bool isAnswered = ask(
        info, "getCertificateLabel", [&](obThis* session) { return std::vector{cellOf(session, labels)}; },
        [&](obThis*, OB_DATA_NODE& value) { takeText(chosen, value); });
    if (!isAnswered) throw UserAbortedException();
    return chosen;
}

void getPin(const SSLSessionInfo& info, bool wasWrong, KtxSecurity::OctetSeq& out) {
    const bool isAnswered = ask(
        info, "getPin", [&](obThis*) { return std::vector{cellOf(wasWrong, short_flags, type_boolean)}; },
        [&](obThis* session, OB_DATA_NODE& value) {
            if (value.type != type_string || value.isNull() || !value.text) return;
            char* pin = texts::own(session, value.text);   // a variable of the script's may have the same text
            if (!pin) throw std::bad_alloc();
            value.text = pin;
            const auto length = static_cast<uint32_t>(std::strlen(pin));
            out = KtxSecurity::OctetSeq(length + 1);
            std::memcpy(out.buffer, pin, length);
            out.length = length;
            explicit_bzero(pin, length);
        });
    if (!isAnswered) throw UserAbortedException();
}

std::string getCredentialAttribute(const SSLSessionInfo& info, int32_t attribute,
                                   const std::vector<std::string>& values) {
    std::string chosen;
    const bool isAnswered = ask(
        info, "getCredentialAttribute",
        [&](obThis* session) {
            return std::vector{cellOf(static_cast<uint32_t>(attribute), long_flags, type_long),
                               cellOf(session, values)};
        },
        [&](obThis*, OB_DATA_NODE& value) { takeText(chosen, value); });
    if (!isAnswered) throw UserAbortedException();
    return chosen;
}

int32_t trustVerify(const SSLSessionInfo& info, int32_t reason) {
    int32_t decision = not_trusted;
    ask(
        info, "trustVerify",
        [&](obThis*) { return std::vector{cellOf(static_cast<uint32_t>(reason), long_flags, type_long)}; },
        [&](obThis*, OB_DATA_NODE& value) {
            if (value.type == type_long && !value.isNull()) decision = value.longValue;
        });
    return decision;
}

}   // namespace corvane

void upper_layers::forgetQuestions(obThis* session) {
    std::lock_guard lock(guard);
    if (registered && registered->session == session) registered.reset();
}
