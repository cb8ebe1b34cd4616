// What holds whenever an application waits for somebody: its objects and its windows say the same, and the keys go where they are seen to go.

#pragma once

#include <string>

#include "objmgr/session/session.h"

std::string disagreement(obThis* session);   // empty when all is well, else what isn't

std::string nameOfControl(HWND window);   // "main.name", of the object to which it belongs; "nothing" without one
bool isField(HWND window);                // in which people type
