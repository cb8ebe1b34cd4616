#pragma once

// C functions follow the language of the person's environment, as in every program of the machine.

// By a program that runs nothing but an application.
void followLocale();
// Before the first call of each function. Does nothing once the locale is set, and nothing in a host.
void setHostLocaleFor(const char* library, const char* function);
