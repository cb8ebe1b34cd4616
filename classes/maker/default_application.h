#pragma once

struct obThis;

// Declares the group of the application that hosts get without naming one, and stores it in the library.
bool storeDefaultApplication(obThis* session, const char* library);
