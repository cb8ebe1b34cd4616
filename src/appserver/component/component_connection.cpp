#include "appserver/component/component_connection.h"

CorvSessionLink* makeComponentConnection(ob_session_object*, const char*) {   // not built yet
    return nullptr;
}
