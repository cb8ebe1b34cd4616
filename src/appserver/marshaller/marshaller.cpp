#include "appserver/marshaller/marshaller.h"

ob_remote_call_factory* makeMarshallerFactory(CorvSessionLink*, ob_session_object*) {   // not built yet
    return nullptr;
}

CorvMarshaller* makeServerMarshaller(CorvSessionLink*, ob_session_object*, ob_instance_handle*, CorvStream*) {
    return nullptr;   // not built yet
}
