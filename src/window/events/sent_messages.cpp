// Messages that scripts send and post to windows by number: Send waits for the answer, Post doesn't.
//
// The last parameter is a number, or a text whose address the window gets. It lives until the message has been handled.

#include <string>

#include "objmgr/handlers/call.h"
#include "objmgr/values/conversion.h"
#include "toolkit/controls.h"
#include "toolkit/list_controls.h"
#include "toolkit/window.h"
#include "window/events/believed_values.h"

using namespace sysfunc;

namespace {

struct SentMessage {
    HWND window = 0;
    uint32_t number = 0;
    uintptr_t word = 0;
    int32_t value = 0;
    std::string text;
    bool hasText = false, canBeSent = false, isNull = false;   // one of its parts
};

SentMessage readMessage(obThis* session, int32_t count) {
    Arguments arguments(session, count);
    SentMessage message;
    message.window = static_cast<HWND>(arguments.number());
    message.number = static_cast<uint32_t>(arguments.number()) & 0xFFFF;
    message.word = static_cast<uint32_t>(arguments.number());
    if (message.number == EM_GETSEL || message.number == CB_GETEDITSEL) message.word = 0;   // an address, too
    OB_DATA_NODE* value = arguments.cell();
    message.isNull = arguments.anyNull();
    if (message.isNull) return message;
    message.hasText = value->type == type_string;
    if (message.hasText)
        message.text = bytesOf(session, value);
    else
        message.value = ot_get_long_value(session, value);
    message.canBeSent = message.window == HWND_BROADCAST || IsWindow(message.window);
    return message;
}

}   // namespace

SYSTEM_FUNCTION(fnSend) {
    SentMessage message = readMessage(session, count);
    if (!message.canBeSent) return giveLong(session, -1, message.isNull);
    message.text.reserve(32);   // lies in the heap then, and not beside this record
    const intptr_t value = message.hasText ? reinterpret_cast<intptr_t>(message.text.data()) : message.value;
    const believed_values::NumberOfScript number(message.hasText ? 0 : value);
    return giveLong(session, static_cast<int32_t>(SendMessageA(message.window, message.number, message.word, value)));
}

SYSTEM_FUNCTION(fnPost) {
    const SentMessage message = readMessage(session, count);
    const bool isPosted =
        message.canBeSent &&
        (message.hasText ? platform::postText(message.window, message.number, message.word, message.text)
                         : PostMessageA(message.window, message.number, message.word, message.value) != 0);
    return giveBoolean(session, isPosted, message.isNull);
}
