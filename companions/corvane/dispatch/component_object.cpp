/*
 * Serves a client's calls on an instance borrowed from a Definition. A call takes its turn, opens
 * the transaction work, makes sure of an active instance, dispatches to it, and then the votes
 * decide whether the client keeps that instance. Deactivation happens while the transaction is
 * still open; the instance goes back to the Definition after it has ended. Closing and destruction
 * take the same way through leave.
 */
#include "component_object.h"

#include <utility>

#include "common/log.h"
#include "current_call.h"

namespace server {

void ComponentObject::create(const std::shared_ptr<Client>& client, const std::shared_ptr<Definition>& definition,
                             CorvStream* stream) {
    std::unique_ptr<ComponentObject> made(
        new ComponentObject(client, definition, "IDL:" + definition->name() + ":1.0"));
    // Taking an instance may initialise it, and the component may ask for its user already then.
    const CurrentCall call(client->user());
    int32_t status;
    made->instance_ = definition->take(&status);
    if (made->instance_) {
        give(std::move(made), stream);
        return;
    }
    server_log::write("There is no room for another " + definition->name() + ", or it can't be made.");
    stream->status = status;
}

ComponentObject::ComponentObject(const std::shared_ptr<Client>& client, const std::shared_ptr<Definition>& definition,
                                 std::string repositoryId)
    : ClientObject(nullptr, client), id_(std::move(repositoryId)), definition_(definition) {
    // The base is constructed before id_, so it starts with a null id and gets the real one here.
    // The text belongs to id_, which is const and stays in place.
    setRepositoryId(id_.c_str());
}

ComponentObject::~ComponentObject() {
    leave();
}

void ComponentObject::serve(CorvStream* stream, std::string_view operation) {
    if (operation.empty()) {   // which means something else to an instance
        stream->status = corv_bad_operation;
        return;
    }
    if (!turn_.begin()) {
        stream->status = corv_transient;
        return;
    }
    // Declared before the call and the work, so it is destroyed after them: the turn lasts until
    // both are gone, on early exits, too.
    struct End {
        Turn& turn;
        ~End() { turn.end(); }
    } end{turn_};

    const CurrentCall call(client_->user());
    TransactionWork work(definition_->demand(), this);
    int32_t status = work.status();
    if (status == corv_ok) status = prepare();
    if (status == corv_ok) {
        const std::string name(operation);
        const CorvOperation wanted = {nullptr, name.c_str()};
        instance_->dispatch(instance_, stream, &wanted, component_call);
        status = stream->status;
    }
    // An error votes for a rollback, too. Without a transaction there is none, and the component keeps what it knows.
    isDone_ |= work.isDone() && (status == corv_ok || work.isInTransaction());
    // After a status above corv_user_exception the instance is asked whether it still works. If
    // not, isClosed_ makes later calls fail with corv_object_not_exist.
    if (status > corv_user_exception && instance_ && turn_.isOutermost() && hasEnded()) isClosed_ = isDone_ = true;
    // An inner call leaves isDone_ set for the outermost one, because the outer call still runs in
    // the same instance.
    const bool hasFinished = isDone_ && turn_.isOutermost();
    if (hasFinished && std::exchange(isActive_, false)) control(instance_, component_deactivate);
    stream->status = work.end(status);
    // Comes after the work's end, so that no other client gets the instance while this transaction
    // is open.
    if (hasFinished) finish();
}

int32_t ComponentObject::prepare() {
    if (isClosed_) return corv_object_not_exist;
    int32_t status = corv_ok;
    if (!instance_ && !(instance_ = definition_->take(&status))) return status;
    // An instance kept from the last call is active already. If activation fails, the instance
    // stays and the next call tries again.
    if (isActive_) return corv_ok;
    status = control(instance_, component_activate);
    isActive_ = status == corv_ok;
    return status;
}

bool ComponentObject::hasEnded() const {
    return control(instance_, component_initialise) != corv_ok;
}

void ComponentObject::finish() {
    if (CorvInstance* instance = std::exchange(instance_, nullptr)) definition_->giveBack(instance);
    isDone_ = false;
}

void ComponentObject::close() {
    if (!turn_.begin()) return;   // its owner waits for this thread, so the destructor comes later
    isClosed_ = true;
    leave();
    turn_.end();
}

void ComponentObject::leave() {
    // The flag is cleared first, so a second leave, as from the destructor after close, doesn't
    // deactivate again.
    if (std::exchange(isActive_, false)) {
        const CurrentCall call(client_->user());
        TransactionWork work(definition_->demand(), this);
        if (work.status() == corv_ok) control(instance_, component_deactivate);
        work.end(corv_ok);
    }
    finish();
}

}   // namespace server
