#include "sessions/runtime_data.h"

#include "objmgr/session/session.h"

FN_RUNTIME_DATA* FN_Init(obThis* session, STG_CONTEXT* context, HMODULE executable, int32_t isInProcess) {
    auto* data = newRecord<FN_RUNTIME_DATA>(session->heap);
    data->isInProcess = isInProcess;
    data->showCommand = -1;
    data->executable = executable;
    data->context = context;
    session->window_data = data;
    // A host in whose process the session runs has a message loop of its own.
    if (!isInProcess) session->script_flags |= yield_dispatches;
    return data;
}

int32_t FN_Uninit(obThis* session) {
    kzstg_fee(session->heap, session->window_data);
    session->window_data = nullptr;
    return 1;
}
