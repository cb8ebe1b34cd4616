#include "objmgr/session/parents.h"

#include <utility>

#include "foundation/memory/skzheap.h"
#include "foundation/process/trace.h"
#include "platform/lock.h"

namespace {

void letGo(obThis* record) {
    while (record && __atomic_sub_fetch(&partOf<Parentage>(record).users, 1, __ATOMIC_ACQ_REL) == 0) {
        if (partOf<Parentage>(record).ownsTrace) sh_dbg_term(record->trace_ctx);
        if (record->lock) DeleteCriticalSection(record->lock);
        KzHeap_free(record->lock);
        session_parts::freeSession(std::exchange(record, record->parent));
    }
}

}   // namespace

void sessions::setParent(obThis* session, obThis* parent) {
    __atomic_add_fetch(&partOf<Parentage>(parent).users, 1, __ATOMIC_RELAXED);
    letGo(std::exchange(session->parent, parent));
}

void sessions::endRecord(obThis* session) {
    session_parts::endSession(session);
    __atomic_store_n(&partOf<Parentage>(session).hasEnded, 1, __ATOMIC_RELEASE);
    letGo(session);
}
