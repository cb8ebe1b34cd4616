/*
 * Answers what a component asks while it works: who its user is, and how its transaction stands.
 * CurrentCall objects form a stack for each thread, linked through outer_, so a nested call hides
 * the outer one until it returns. Votes go to the thread's current TransactionWork instead.
 * Outside a call the questions are answered with 0 and votes have no effect.
 */
#include "current_call.h"

#include <cstring>

#include "appserver/server_libraries.h"
#include "common/log.h"
#include "platform/com.h"
#include "platform/text.h"
#include "transactions.h"
#include "velmorandine/counted.h"

namespace server {

namespace {

// The innermost call of this thread. Other threads have their own, so no lock is needed.
thread_local CurrentCall* current = nullptr;

std::string textOf(const char16_t* wide) {
    // Three bytes for each UTF-16 unit, the most that UTF-8 takes, and one for the end: 4 units
    // get 13 bytes.
    std::string text(3 * platform::wideLength(wide) + 1, 0);
    text.resize(platform::narrowText(text.data(), wide, static_cast<uint32_t>(text.size())));
    // Going through c_str() cuts the text at its first zero byte, so that no terminator counts as
    // part of it.
    return text.c_str();
}

int32_t give(const std::string& text, char* buffer, uint32_t size, uint32_t* length) {
    constexpr int32_t too_long = 1001;
    // The terminator needs a byte, too: a text of 8 bytes fits into 9, but not into 8. When it is
    // too long, buffer and length stay as they were.
    if (text.size() >= size) return too_long;
    std::memcpy(buffer, text.c_str(), text.size() + 1);
    *length = static_cast<uint32_t>(text.size());
    return corv_user_given;
}

// What a component server has for each call.
class CallContext final : public automation::CountedObject<CallContext, ObjectContext> {
public:
    HRESULT SetComplete() override { return CorvCompleteWork(), S_OK; }
    HRESULT SetAbort() override { return CorvRollbackWork(), S_OK; }
    HRESULT EnableCommit() override { return CorvContinueWork(), S_OK; }
    HRESULT DisableCommit() override { return CorvDisallowCommit(), S_OK; }
    int32_t IsInTransaction() override { return CorvInTransaction(); }
    int32_t IsSecurityEnabled() override { return 1; }   // nobody gets in without a login
    HRESULT IsCallerInRole(const char16_t* role, int32_t* out) override {
        *out = 0;
        const std::shared_ptr<const User>* const user = CurrentCall::user();
        if (!user) return E_FAIL;
        return withinMemory([&] { return *out = (*user)->isInRole(textOf(role)), S_OK; });
    }
};

}   // namespace

// user_ is a reference to the caller's pointer, which must outlive this object. The objects must
// go in reverse order on the thread that made them, or current would point to one that is gone.
CurrentCall::CurrentCall(const std::shared_ptr<const User>& user) : user_(user), outer_(current) {
    current = this;
}
CurrentCall::~CurrentCall() {
    current = outer_;
}
const std::shared_ptr<const User>* CurrentCall::user() {
    return current ? &current->user_ : nullptr;
}

}   // namespace server

using server::CurrentCall;

int32_t CorvInCorvane() {
    return 1;   // nobody else loads this module
}

void CorvLog(int32_t, const char* line) {
    if (line) server_log::write(line);
}

int32_t CorvGetUserName(char* buffer, uint32_t size, uint32_t* length) {
    const auto* user = CurrentCall::user();
    return user ? server::give((*user)->name, buffer, size, length) : 0;
}

int32_t CorvGetPassword(char* buffer, uint32_t size, uint32_t* length) {
    return withinMemory(0, [&] {
        const auto* user = CurrentCall::user();
        const std::string word = user ? server::wordFor(*user) : "";
        // An empty word gives 0, the same answer as having no user.
        return word.empty() ? 0 : server::give(word, buffer, size, length);
    });
}

HRESULT GetObjectContext(IUnknown** out) {
    *out = nullptr;
    // The context has no state of its own. Its methods look up the current call when they are
    // used, so one that is kept speaks for whatever call its thread is in by then.
    return withinMemory([&] { return *out = new server::CallContext, S_OK; });
}

// ---- votes, which only count within a call

void CorvCompleteWork() {
    if (auto* work = TransactionWork::current()) work->voteComplete();
}
void CorvRollbackWork() {
    if (auto* work = TransactionWork::current()) work->voteRollback();
}
void CorvContinueWork() {
    if (auto* work = TransactionWork::current()) work->voteContinue();
}
void CorvDisallowCommit() {
    if (auto* work = TransactionWork::current()) work->disallowCommit();
}
int32_t CorvInTransaction() {
    const auto* work = TransactionWork::current();
    return work && work->isInTransaction();
}
int32_t CorvIsRollbackOnly() {
    const auto* work = TransactionWork::current();
    return work && work->isRollbackOnly();
}
