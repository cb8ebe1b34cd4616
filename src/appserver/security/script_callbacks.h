// The script's class that answers the client library's questions while a secured connection begins.
//
// A script names its class in the setting `callbackImpl` of its `SSLProvider` (ssl_provider.h). A process has one at a time. The setting
// `userData` keeps its number, as "KZ80SSLCB:0000002a", and it is forgotten when its session ends. For each question an object of that
// class is made in the session, on the session's own thread.

#pragma once

#include "appserver/security/ktx_security.h"
#include "objmgr/instances/instance.h"

namespace corvane {

// In place of the one before. What `userData` is to be.
std::string registerCallback(obThis* session, const char* className);
bool forgetCallback();   // the one that `userData` names; false for none

// They throw `UserAbortedException` when nobody answers, and NO_IMPLEMENT when the class has no such function or that fails.
std::string getCertificateLabel(const KtxSecurity::SSLSessionInfo& session, const std::vector<std::string>& labels);
void getPin(const KtxSecurity::SSLSessionInfo& session, bool wasWrong, KtxSecurity::OctetSeq& out);
std::string getCredentialAttribute(const KtxSecurity::SSLSessionInfo& session, int32_t attribute,
                                   const std::vector<std::string>& values);

inline constexpr int32_t not_trusted = 2;
int32_t trustVerify(const KtxSecurity::SSLSessionInfo& session, int32_t reason);   // `not_trusted` when nobody answers

}   // namespace corvane
