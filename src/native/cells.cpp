/*
 * Copies value cells so that an object of the native interface owns its data, and ties such data
 * to the session it came from. A copy passes through copyValue, which gives it its own data, and
 * then through values::holdFromOutside when a program keeps it; freeCell ends it. Followers is a
 * list inside the session, whose destructor tells the remaining members that the session ends.
 * CurrentSession brackets work that needs another session to be the thread's current one.
 */
#include "native/cells.h"

#include "foundation/process/tasks.h"
#include "objmgr/instances/holders.h"
#include "objmgr/session/session_parts.h"
#include "objmgr/values/array_values.h"
#include "objmgr/values/references.h"
#include "objmgr/values/types.h"
#include "objmgr/values/value_data.h"
#include "objmgr/values/values.h"

namespace native {

struct Followers {
    Follower* first = nullptr;

    ~Followers() {
        // The head is read anew each round, as leave() moves it on. Leaving comes before
        // sessionEnds(), so the follower is already out of the list when its own code runs.
        while (Follower* one = first) {
            one->leave();
            one->sessionEnds();
        }
    }
};

Follower::Follower(obThis* session) {
    if (!session) return;
    list_ = &partOf<Followers>(session);
    next_ = list_->first;
    // place_ is the address of the pointer that leads here, either the head or the previous next_,
    // so leaving needs no walk and no case for the first.
    place_ = &list_->first;
    if (next_) next_->place_ = &next_;
    list_->first = this;
}
void Follower::leave() {
    // Clearing list_ makes a second call do nothing, such as the destructor's after the session
    // has ended.
    if (!std::exchange(list_, nullptr)) return;
    *place_ = next_;
    if (next_) next_->place_ = place_;
}

void holdObject(obThis* session, OB_DATA_NODE* cell, ob_obinst* instance) {
    cell->instance = instance;
    ob_insert_inst_ref_dbg(session, instance, &cell->instance, __FILE__, __LINE__);
}

bool copyValue(obThis* session, OB_DATA_NODE* to, const OB_DATA_NODE* from) {
    if (from->isReference()) from = from->reference ? references::target(session, from->reference) : nullptr;
    if (!from) return false;
    *to = *from;
    to->flags &= static_cast<uint16_t>(~cell_passing);
    if (!types::hasData(*to)) return true;
    if (to->isNull()) {
        to->value = 0;   // what a null still has in its word isn't its own
        return true;
    }
    if (to->style() == ptr_style) values::copyData(session, no_group, to);
    to->flags &= static_cast<uint16_t>(~cell_passing);
    // The source had data but the copy got none, so the copy becomes a null instead of a value
    // with an empty word.
    if (from->value && !to->value) {
        to->setNull(true);
        return false;
    }
    return true;
}

bool copyCell(obThis* session, OB_DATA_NODE* to, const OB_DATA_NODE* from) {
    const bool isCopied = copyValue(session, to, from);
    if (isCopied) values::holdFromOutside(session, to);
    return isCopied;
}

void freeCell(obThis* session, OB_DATA_NODE* cell) {
    // The word is zeroed afterwards, so freeing the same cell twice releases its data once.
    if (cell->value && types::hasData(*cell)) rtDataFree(session, cell);
    cell->value = 0;
}

Place placeOf(IKZISession* session) {
    const auto runtimeOf = query<IKZISessionRuntime>(session);
    obThis* runtime = nullptr;
    if (!runtimeOf || runtimeOf->GetRuntime(&runtime) < 0 || !runtime) return {};
    return withinMemory(Place(), [&] { return Place(Counted(session), runtimeOf.get(), runtime); });
}

bool cellOf(IKZIValue* value, OB_DATA_NODE** out) {
    const auto cell = query<IKZIValueCell>(value);
    *out = nullptr;
    return cell && cell->GetCell(out) >= 0 && *out;
}

uint16_t groupOfType(IKZIValue* value, const OB_DATA_NODE& cell) {
    const auto typed = cell.isClassType() ? query<TypedCell>(value) : Counted<TypedCell>();
    return typed ? typed->groupOfType() : no_group;
}

CurrentSession::CurrentSession(obThis* session) : before_(rt_get_current_this()), isOther_(before_ != session) {
    if (isOther_) rt_add_task(session);
}
CurrentSession::~CurrentSession() {
    if (isOther_ && before_) rt_add_task(before_);   // none needn't come back: the next call is quicker then
}

}   // namespace native
