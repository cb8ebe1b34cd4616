// A library with a class, and sessions over it.

#pragma once

#include <filesystem>

#include "../compiler/fixture.h"
#include "native/object.h"
#include "velmorandine/native.h"

using native::Counted;
using native::query;

inline Counted<IKZIString> text(const std::string& characters) {
    Counted<IKZIString> made;
    CreateKZIString(characters.c_str(), made.out());
    return made;
}
inline std::string read(IKZIString* string) {
    const char* characters = native::textOf(string);
    return characters ? characters : "(null)";
}
inline std::string read(const Counted<IKZIString>& string) {
    return read(string.get());
}

// Compiled before the first session, since the process has the system classes of one library alone.
const std::string& compiledLibrary();

class NativeSession : public testing::Test {
protected:
    NativeSession() {
        EXPECT_EQ(CreateKZISession(text("tellers").get(), text(compiledLibrary()).get(), session_pcode, nullptr,
                                   session.out()),
                  0);
        EXPECT_EQ(session->CreateInstance(text("n_account").get(), instance.out()), 0);
    }

    Counted<IKZISession> session;
    Counted<IKZIInstance> instance;
};
