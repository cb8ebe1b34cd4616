/*
 * Turns status numbers into exceptions and names through one table, indexed by the status itself.
 * Raising, error names and script classes all go through the same row lookup, which sends numbers
 * outside the table to its last row.
 */
#include "appserver/client_library/exceptions.h"

#include <cstring>
#include <iterator>

#include <strings.h>

#include "class_fields.h"

namespace {

struct Row {
    const char *exception, *error, *scriptClass;
};
// A class that scripts don't have doesn't compile.
#define NAME_OF(scriptClass, name) (scriptClass::class_code ? name : nullptr)
// The order matters: a row's place is its status, with 0 first and the user exception second.
constexpr Row rows[] = {
    {nullptr, nullptr, nullptr},
    {"CORBA::UNKNOWN", "CORBA_USER_EXCEPTION", NAME_OF(system_classes::CORBAUserException, "CORBAUserException")},
#define ROW(status, exception, scriptClass, number) \
    {"CORBA::" #exception, "CORBA_" #exception, NAME_OF(system_classes::CORBA##scriptClass, "CORBA" #scriptClass)},
    CORV_SYSTEM_EXCEPTIONS(ROW)
#undef ROW
};
#undef NAME_OF
static_assert(std::size(rows) == corv_unknown + 1);

const Row& rowOf(int32_t status) {
    return rows[status >= 0 && status <= corv_unknown ? status : corv_unknown];
}

}   // namespace

namespace CORBA {
inline namespace client_library {

// The name and the code are settled separately: a user exception's status gives the name of its
// own row, but the code becomes `corv_unknown`.
SystemException::SystemException(int32_t status)
    : Exception(rowOf(status).exception,
                status > corv_user_exception && status < corv_unknown ? status : corv_unknown) {}

}   // namespace client_library
}   // namespace CORBA

void corba_raise_system_exception(int32_t status) {
    if (status != corv_ok) throw CORBA::SystemException(status);
}

void corba_check_reply(CorvStream* stream) {
    // Read before `end`, since the stream may be gone afterwards.
    const int32_t status = stream->status;
    stream->end(stream);
    corba_raise_system_exception(status);
}

const char* corvErrorName(int32_t status) {
    return rowOf(status).error;
}

const char* corvExceptionClass(int32_t status) {
    return rowOf(status).scriptClass;
}

int32_t corvStatusOfClass(const char* className) {
    // Starts past the first two rows, as neither 0 nor the user exception stands for a system
    // exception's class.
    for (int32_t status = corv_user_exception + 1; status < corv_unknown; ++status)
        if (strcasecmp(rows[status].scriptClass, className) == 0) return status;
    return corv_unknown;
}
