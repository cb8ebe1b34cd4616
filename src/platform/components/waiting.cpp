// Waiting for another program's answer, while the thread's message filter keeps the windows alive and watches the time.

#include "platform/clock.h"
#include "platform/components/thread_state.h"
#include "platform/wait.h"

using namespace platform;

namespace {

constexpr uint32_t between_questions = 50;   // milliseconds

}   // namespace

HRESULT CoRegisterMessageFilter(IMessageFilter* given, IMessageFilter** before) {
    ThreadState* own = threadState();
    if (!own) return E_OUTOFMEMORY;
    Counted<IMessageFilter> old = std::exchange(own->filter, Counted(given));
    if (before) *before = old.detach();
    return S_OK;
}

HRESULT CoWaitForReply(int descriptor) {
    const HANDLE reply = watchDescriptor(descriptor);
    if (!reply) return E_OUTOFMEMORY;
    const uint32_t begin = GetTickCount();
    HRESULT result = S_OK;
    while (true) {
        const ThreadState* own = threadState();
        const Counted<IMessageFilter> asked = own ? own->filter : Counted<IMessageFilter>();
        const uint32_t ended = WaitForSingleObject(reply, asked ? between_questions : INFINITE);
        if (ended == WAIT_OBJECT_0) break;
        if (ended != WAIT_TIMEOUT)
            result = E_FAIL;
        else if (asked && asked->MessagePending(GetTickCount() - begin) == PENDINGMSG_CANCELCALL)
            result = RPC_E_CALL_CANCELED;
        if (result < 0) break;
    }
    CloseHandle(reply);
    return result;
}
