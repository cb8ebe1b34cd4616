// How the library's own objects read texts and throw the exceptions of the module KtxSecurity.

#pragma once

#include <initializer_list>
#include <string>

#include "appserver/client_library/client_library.h"

namespace security {

inline std::string takeText(CorvStream& call) {
    char* text = nullptr;
    call.readString(&text);
    const std::string taken = text ? text : "";
    CorvMemory__free(text, 1);
    return taken;
}

// The name without the module's, as in "InvalidPropertyException".
inline void throwException(CorvStream& call, const std::string& name, std::initializer_list<std::string> texts) {
    if (!call.isOk() || !call.beginUserException()) return;
    call.writeString(("IDL:KtxSecurity/" + name + ":1.0").c_str());
    for (const std::string& text : texts) call.writeString(text.c_str());
    if (call.isOk()) call.status = corv_user_exception;
}

}   // namespace security
