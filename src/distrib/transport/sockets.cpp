// The driver "Winsock": messages over TCP.

#include "distrib/transport/service_manager.h"

SMI_DRIVER_CONNECTION* GetConnection_Winsock(SMI_CONNECTION*) {
    return nullptr;
}

SMI_DRIVER_LISTENER* GetListener_Winsock(SMI_LISTENER*) {
    return nullptr;
}
