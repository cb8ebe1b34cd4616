// The ids by which objects of sessions are asked for their interfaces, from any layer.

#pragma once

#include "platform/com.h"

inline namespace sessions {

constexpr GUID sessionInterfaceId(uint8_t number) {
    return {0x6B1D4C10, 0x52A7, 0x4E0B, {0x9C, 0x31, 0x7A, 0xE2, 0x05, 0xD8, 0x4F, number}};
}

}   // namespace sessions

inline constexpr GUID IID_ob_session_object = sessionInterfaceId(1);
inline constexpr GUID IID_ob_remote_call_factory = sessionInterfaceId(2);   // of session objects and links
inline constexpr GUID IID_ob_remote_instance = sessionInterfaceId(3);
inline constexpr GUID IID_ob_message_holder = sessionInterfaceId(4);   // of a call over a connection, and its reply
inline constexpr GUID IID_ob_component_link = sessionInterfaceId(7);   // of a link to components: they get unions, too
