// The record of what a session is declaring (declaration_state.h).

#include "objmgr/classes/declaration_state.h"

#include "objmgr/classes/prototypes.h"
#include "objmgr/session/session_parts.h"

inline namespace declarations {

DeclarationState& declarationsOf(obThis* session) {
    return partOf<DeclarationState>(session);
}

void beginPrototypes(obThis* session) {
    DeclarationState& state = declarationsOf(session);
    state.protoCount = 0;
    state.lastProto = no_symbol;
    state.lastIsEvent = 1;
}

void beginItems(obThis* session) {
    partOf<DeclarationState>(session).itemCount = 0;
}

}   // namespace declarations

void ob_reset_proto_ids(obThis* session) {
    DeclarationState& state = partOf<DeclarationState>(session);
    kzstg_fee(session->heap, state.protos);
    kzstg_fee(session->heap, state.protoRecords);
    kzstg_fee(session->heap, state.items);
    state = {};
}
