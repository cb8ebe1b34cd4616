// The controls of each session, by the number that field 11 of a script's object has (ole/numbers.h).

#pragma once

class KZROICONTROL;

namespace ole {

void enterControl(KZROICONTROL& control);   // throws without memory
void leaveControl(KZROICONTROL& control);

}   // namespace ole
