// Listeners at work: what the application's run does with those that its event Open has made.

#pragma once

#include <vector>

#include "distrib/connections/distributed_listener.h"

namespace hosting {

using Listeners = std::vector<platform::Counted<DKZ_LISTENER>>;

bool hasListeners(obThis* session);   // with a driver
// Starts each one of the session that has a driver. False when one can't listen: the user has been told, and none does.
bool start(obThis* session, Listeners* out);
bool isListening(const Listeners& listeners);
void stop(
    const Listeners& listeners);   // as an administrator does: no new clients, and those that are there are sent away
uint32_t countClients();           // whose sessions haven't ended yet

}   // namespace hosting
