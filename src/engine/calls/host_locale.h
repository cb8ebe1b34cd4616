#pragma once

// C functions follow the language of the person's environment, as in every program of the machine. To be called before the
// first call of each; does nothing once that is set.
void setHostLocaleFor(const char* library, const char* function);
