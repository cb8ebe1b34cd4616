#include "appserver/client_library/exceptions.h"

#include <cstring>
#include <iterator>

#include <strings.h>

namespace {

struct Row {
    const char *exception, *error, *scriptClass;
};
constexpr Row rows[] = {
    {nullptr, nullptr, nullptr},
    {"CORBA::UNKNOWN", "CORBA_USER_EXCEPTION", "CORBAUserException"},
    {"CORBA::BAD_CONTEXT", "CORBA_BAD_CONTEXT", "CORBABadContext"},
    {"CORBA::BAD_INV_ORDER", "CORBA_BAD_INV_ORDER", "CORBABadInvOrder"},
    {"CORBA::BAD_PARAM", "CORBA_BAD_PARAM", "CORBABadParam"},
    {"CORBA::BAD_OPERATION", "CORBA_BAD_OPERATION", "CORBABadOperation"},
    {"CORBA::BAD_TYPECODE", "CORBA_BAD_TYPECODE", "CORBABadTypecode"},
    {"CORBA::COMM_FAILURE", "CORBA_COMM_FAILURE", "CORBACommFailure"},
    {"CORBA::DATA_CONVERSION", "CORBA_DATA_CONVERSION", "CORBADataConversion"},
    {"CORBA::FREE_MEM", "CORBA_FREE_MEM", "CORBAFreeMem"},
    {"CORBA::IMP_LIMIT", "CORBA_IMP_LIMIT", "CORBAImpLimit"},
    {"CORBA::INTERNAL", "CORBA_INTERNAL", "CORBAInternal"},
    {"CORBA::INTF_REPOS", "CORBA_INTF_REPOS", "CORBAIntfRepos"},
    {"CORBA::INV_FLAG", "CORBA_INV_FLAG", "CORBAInvFlag"},
    {"CORBA::INV_IDENT", "CORBA_INV_IDENT", "CORBAInvIdent"},
    {"CORBA::INV_OBJREF", "CORBA_INV_OBJREF", "CORBAInvObjref"},
    {"CORBA::INVALID_TRANSACTION", "CORBA_INVALID_TRANSACTION", "CORBAInvalidTransaction"},
    {"CORBA::INITIALIZE", "CORBA_INITIALIZE", "CORBAInitialize"},
    {"CORBA::MARSHAL", "CORBA_MARSHAL", "CORBAMarshal"},
    {"CORBA::NO_IMPLEMENT", "CORBA_NO_IMPLEMENT", "CORBANoImplement"},
    {"CORBA::NO_MEMORY", "CORBA_NO_MEMORY", "CORBANoMemory"},
    {"CORBA::NO_RESOURCES", "CORBA_NO_RESOURCES", "CORBANoResources"},
    {"CORBA::NO_RESPONSE", "CORBA_NO_RESPONSE", "CORBANoResponse"},
    {"CORBA::NO_PERMISSION", "CORBA_NO_PERMISSION", "CORBANoPermission"},
    {"CORBA::OBJ_ADAPTER", "CORBA_OBJ_ADAPTER", "CORBAObjAdapter"},
    {"CORBA::OBJECT_NOT_EXIST", "CORBA_OBJECT_NOT_EXIST", "CORBAObjectNotExist"},
    {"CORBA::PERSIST_STORE", "CORBA_PERSIST_STORE", "CORBAPersistStore"},
    {"CORBA::TRANSACTION_REQUIRED", "CORBA_TRANSACTION_REQUIRED", "CORBATransactionRequired"},
    {"CORBA::TRANSACTION_ROLLEDBACK", "CORBA_TRANSACTION_ROLLEDBACK", "CORBATransactionRolledback"},
    {"CORBA::TRANSIENT", "CORBA_TRANSIENT", "CORBATransient"},
    {"CORBA::UNKNOWN", "CORBA_UNKNOWN", "CORBAUnknown"},
};
static_assert(std::size(rows) == corv_unknown + 1);

const Row& rowOf(int32_t status) {
    return rows[status >= 0 && status <= corv_unknown ? status : corv_unknown];
}

}   // namespace

namespace CORBA {
inline namespace client_library {

SystemException::SystemException(int32_t status)
    : Exception(rowOf(status).exception,
                status > corv_user_exception && status < corv_unknown ? status : corv_unknown) {}

}   // namespace client_library
}   // namespace CORBA

void corba_raise_system_exception(int32_t status) {
    if (status != corv_ok) throw CORBA::SystemException(status);
}

void corba_check_reply(CorvStream* stream) {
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
    for (int32_t status = corv_user_exception + 1; status < corv_unknown; ++status)
        if (strcasecmp(rows[status].scriptClass, className) == 0) return status;
    return corv_unknown;
}
