// What a component instance has in place of a client's connection: its marshallers, and a connection for calls that it makes itself.

#pragma once

#include "appserver/session_link.h"

// Without a reference; null without memory. The package name stays the caller's.
CorvSessionLink* makeComponentConnection(ob_session_object* session, const char* packageName);
