// Servers with certificates, and clients that call them.

#pragma once

#include "../broker/probes.h"
#include "appserver/client_library/broker.h"
#include "appserver/security/ktx_security.h"
#include "certificates.h"

namespace secured {

// What a process runs that serves a probe.
inline void servingInPlain() {
    // Replaces the process by a new run of this program. Without the variables that serving()
    // sets, it serves without a certificate.
    execl("/proc/self/exe", "test_secure_connections", "--gtest_also_run_disabled_tests",
          "--gtest_filter=Probe.DISABLED_Serves", nullptr);
}
struct ServerOptions {
    std::string authority = "";   // by which clients must have a certificate
    int callSeconds = 0;
    std::string port = "";
};
inline std::function<void()> serving(const TestCertificates& certificates, const std::string& name,
                                     const ServerOptions& options = {}) {
    // The lambda copies these texts and the options, so it may run after the references have
    // ended.
    const std::string certificate = certificates.file(name), key = certificates.key(name),
                      authorities = options.authority.empty() ? "" : certificates.file(options.authority);
    return [=] {
        setenv("CERTIFICATE", certificate.c_str(), 1);
        setenv("KEY", key.c_str(), 1);
        // Set even when empty, so that nothing is inherited from the calling process.
        setenv("AUTHORITIES", authorities.c_str(), 1);
        setenv("CALL_SECONDS", std::to_string(options.callSeconds).c_str(), 1);
        setenv("PORT", options.port.c_str(), 1);
        servingInPlain();
    };
}

inline std::string portOf(const OtherProcess& server) {
    return server.reference.substr(server.reference.rfind(':') + 1);
}

// What a call of that address ends with.
inline int32_t call(const std::string& address) {
    int32_t status;
    const corvane::Reference probe(corvane::library().CorvORB_string_to_object(&status, nullptr, address.c_str()));
    // Without an object there is nothing to call, and the status of the conversion is the result.
    if (!probe) return status;
    corvane::StubCall made("Probe", "notes", probe.get());
    made.send();
    return made.stream()->status;
}

inline void setProperty(const char* name, const std::string& value) {
    const KtxSecurity::SSLServiceProvider provider(corvane::Broker().find("SSLServiceProvider"));
    provider.setGlobalProperty(name, value.c_str());
}

inline bool isRefused(int32_t status) {
    // Any of the three will do, so a test doesn't hinge on the stage at which a connection failed.
    return status == corv_comm_failure || status == corv_transient || status == corv_no_permission;
}

}   // namespace secured
