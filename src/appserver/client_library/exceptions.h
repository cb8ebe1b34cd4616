// Exceptions of calls through the broker, as C++ code of the run time meets them.
//
// A call's status becomes an exception when the call ends. They stay within `src/appserver/`: whoever is called from elsewhere turns them
// into a result.

#pragma once

#include <cstdint>

#include "appserver/client_library/stream.h"

// The broker has classes of these names too, and tests have both in one program: hence the inner namespace.
namespace CORBA {
inline namespace client_library {

class Exception {
public:
    Exception(const char* exceptionName, int32_t exceptionCode) : name(exceptionName), code(exceptionCode) {}
    virtual ~Exception() = default;

    const char* name;   // "CORBA::NO_MEMORY", "KtxSecurity::NoCertificateException"; literal
    int32_t code;       // 1 for one that an interface declares, else the status
};

class UserException : public Exception {
public:
    explicit UserException(const char* exceptionName) : Exception(exceptionName, corv_user_exception) {}
};

class SystemException : public Exception {
public:
    explicit SystemException(int32_t status);
    uint32_t minor = 0;
    int32_t completed = 1;   // no
};

}   // namespace client_library
}   // namespace CORBA

void corba_raise_system_exception(int32_t status);   // returns for 0 alone
void corba_check_reply(CorvStream* stream);          // ends the call, then raises what it ended with

// "CORBA_NO_MEMORY" and "CORBANoMemory", the class of scripts. Numbers without a row are `corv_unknown`; null for 0.
const char* corvErrorName(int32_t status);
const char* corvExceptionClass(int32_t status);
int32_t corvStatusOfClass(const char* className);   // in any case; `corv_unknown` for a class of another name
