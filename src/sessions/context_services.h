// Context services: what a script can ask of the surroundings that it runs in.
//
// A script names a service and gets an object of a service class. The host of the session (a browser, an application
// server) is asked first, if it has given the session a context. Otherwise the session's own locator makes the object,
// and the system answers itself: with its name and version, with environment variables, and over the Internet.
//
// A service object keeps the host's part of it as an address in one of its fields, and releases it when it is
// destroyed. So such an object lies in the process heap, like every text that a host returns, which is the caller's.
//
// A secured session gets no Internet service, whatever name or descendant it asks for. An address is passed on as one
// argument, never as part of a command.

#pragma once

#include "objmgr/values/cell.h"
#include "platform/com.h"

// ---- what hosts implement. E_NOTIMPL leaves an answer to the system

namespace context {

// Makes service objects by name. E_FAIL for a service that it doesn't have.
struct Provider : IUnknown {
    virtual HRESULT createService(obThis* session, const char* name, ob_obinst* requester /* may be null */,
                                  ob_obinst** out) = 0;

protected:
    ~Provider() = default;
};

struct Information : IUnknown {   // in field 2 of a ContextInformation object
    virtual HRESULT getName(obThis* session, char** out) = 0;
    virtual HRESULT getShortName(obThis* session, char** out) = 0;
    virtual HRESULT getCompanyName(obThis* session, char** out) = 0;
    virtual HRESULT getVersionName(obThis* session, char** out) = 0;
    virtual HRESULT getMajorVersion(obThis* session, int16_t* out) = 0;
    virtual HRESULT getMinorVersion(obThis* session, int16_t* out) = 0;
    virtual HRESULT getFixVersion(obThis* session, int16_t* out) = 0;
    virtual HRESULT getHostObject(obThis* session, ob_obinst** out) = 0;

protected:
    ~Information() = default;
};

struct Keywords : IUnknown {   // in field 2 of a ContextKeyword object
    virtual HRESULT getKeywords(obThis* session, const char* keyword, ob_narray** out) = 0;   // strings; the caller's

protected:
    ~Keywords() = default;
};

struct Internet : IUnknown {   // in field 3 of an Inet object. The data goes to the receiver's function InternetData
    virtual HRESULT getUrl(obThis* session, const char* url, ob_obinst* receiver) = 0;
    virtual HRESULT postUrl(obThis* session, const char* url, const void* data, uint32_t length, const char* headers,
                            ob_obinst* receiver) = 0;
    virtual HRESULT linkTo(obThis* session, const char* url) = 0;

protected:
    ~Internet() = default;
};

}   // namespace context

// Keeps the host's context with a reference, and releases the one before. Null for none.
KZ_API void ob_set_session_icontext(obThis* session, context::Provider* provider);
namespace context {
Provider* providerOf(obThis* session);   // the host's, or the system's own, which never ends
// What a provider makes by that name, or null. Its part of the object is believed from then on: scripts can write to the field, too.
ob_obinst* serviceFrom(Provider& provider, obThis* session, const char* name, ob_obinst* requester);
}   // namespace context
// For hosts: *out gets a blob with a copy of the data, in the session's memory. Returns 1.
KZ_API int32_t ob_inet_binary_arg(obThis* session, OB_DATA_NODE* out, const void* data, uint32_t unused,
                                  uint32_t length);

// ---- the system's own answers

// Knows the service classes. A class of the application that descends from them and is named in full is taken instead.
class ContextLocator final : public context::Provider {
public:
    HRESULT QueryInterface(const GUID& id, void** out) override;
    uint32_t AddRef() override;
    uint32_t Release() override;
    HRESULT createService(obThis* session, const char* name, ob_obinst* requester, ob_obinst** out) override;
};
KZ_API void ob_context_service_init(ContextLocator* place);   // makes one in the memory given

// ---- system functions of the service classes
//
// Each works on the object that it was called on. Its result is 1, or a negative number: -1 for a null argument and for
// most failures. None raises an error. The session's thread waits while data is fetched.

KZ_API int32_t ob_get_service(obThis* session, int32_t argumentCount);   // name, object variable

// The argument is a string variable, which gets the text.
KZ_API int32_t ob_get_ci_name(obThis* session, int32_t argumentCount);
KZ_API int32_t ob_get_ci_short_name(obThis* session, int32_t argumentCount);
KZ_API int32_t ob_get_ci_co_name(obThis* session, int32_t argumentCount);
KZ_API int32_t ob_get_ci_ver_name(obThis* session, int32_t argumentCount);
// The argument is an integer variable, which gets the number.
KZ_API int32_t ob_get_ci_majver(obThis* session, int32_t argumentCount);
KZ_API int32_t ob_get_ci_minver(obThis* session, int32_t argumentCount);
KZ_API int32_t ob_get_ci_fixver(obThis* session, int32_t argumentCount);
KZ_API int32_t ob_get_ci_host_object(obThis* session, int32_t argumentCount);   // object variable; -1 without a host

// Keyword, variable for a string array.
KZ_API int32_t ob_get_context_keywords(obThis* session, int32_t argumentCount);

KZ_API int32_t ob_get_url(obThis* session, int32_t argumentCount);        // URL, object that gets the data
KZ_API int32_t ob_put_url(obThis* session, int32_t argumentCount);        // URL, data, headers, [port,] object
KZ_API int32_t ob_hlink_to_url(obThis* session, int32_t argumentCount);   // URL

// Release the host's part. They run when the object is destroyed, and have no result.
KZ_API int32_t ob_destroy_ci(obThis* session, int32_t argumentCount);
KZ_API int32_t ob_destroy_ck(obThis* session, int32_t argumentCount);
KZ_API int32_t ob_destroy_inet(obThis* session, int32_t argumentCount);
