#include "client_lines.h"

#include <omniORB4/CORBA.h>
#include <omniORB4/omniInterceptors.h>

#include <omniORB4/internal/giopStream.h>

#include <omniORB4/internal/giopStrand.h>

#include <omniORB4/internal/GIOP_C.h>   // needs both
#include <omniORB4/internal/SocketCollection.h>

#include "platform/silence.h"

namespace client_lines {

namespace {

struct SocketOf : omni::SocketHolder {   // which shows its socket to descendants alone
    static constexpr auto place() { return &SocketOf::pd_socket; }
};

// Also one by TLS.
CORBA::Boolean opened(omni::omniInterceptors::clientOpenConnection_T::info_T& call) {
    if (const auto* line = dynamic_cast<omni::SocketHolder*>(call.giop_c.strand().connection))
        sockets::noticeSilence(line->*SocketOf::place());
    return true;   // the others are asked, too
}

}   // namespace

void install() {
    omniORB::getInterceptors()->clientOpenConnection.add(opened);
}

}   // namespace client_lines
