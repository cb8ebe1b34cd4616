// The driver "NamedPipes": messages between processes of one computer.

#include "distrib/transport/service_manager.h"

SMI_DRIVER_CONNECTION* GetConnection_NPdriv(SMI_CONNECTION*) {
    return nullptr;
}

SMI_DRIVER_LISTENER* GetListener_NPdriv(SMI_LISTENER*) {
    return nullptr;
}
