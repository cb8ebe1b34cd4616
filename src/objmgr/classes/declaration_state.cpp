// The record of what a session is declaring (declaration_state.h).

#include "objmgr/classes/declaration_state.h"

#include "objmgr/classes/prototypes.h"
#include "objmgr/session/session.h"

inline namespace declarations {

DeclarationState* declarationsOf(obThis* session) {
    if (!session->declarations) {
        auto* state = newRecord<DeclarationState>(session->heap);
        if (!state) return nullptr;
        state->lastProto = no_symbol;
        state->lastIsEvent = 1;
        state->externalEvents = no_class_id;
        session->declarations = state;
    }
    return session->declarations;
}

void beginPrototypes(obThis* session) {
    DeclarationState* state = session->declarations;
    if (!state) return;
    state->protoCount = 0;
    state->lastProto = no_symbol;
    state->lastIsEvent = 1;
}

void beginItems(obThis* session) {
    if (session->declarations) session->declarations->itemCount = 0;
}

}   // namespace declarations

void ob_reset_proto_ids(obThis* session) {
    DeclarationState* state = session->declarations;
    if (!state) return;
    session->declarations = nullptr;
    kzstg_fee(session->heap, state->protos);
    kzstg_fee(session->heap, state->protoRecords);
    kzstg_fee(session->heap, state->items);
    kzstg_fee(session->heap, state);
}
