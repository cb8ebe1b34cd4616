#pragma once

// C functions follow the language of the person's environment, as in every program of the machine. Does nothing after the
// first time.
void setHostLocale();
