// What the scripts of a component can ask of the server: the service "Keyword", which gives the properties of the component in the
// server's repository.

#pragma once

#include "appserver/component/definition.h"
#include "sessions/context_services.h"

context::Provider* makeComponentContext(const KZ_Component& definition);   // with one reference; null without memory
