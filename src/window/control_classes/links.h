// Labels and pictures that open an address in the person's browser. While the pointer is on one, the frame's line of help shows it.

#pragma once

#include "window/controls/control_messages.h"

const char* linkOf(FN_CTLDATA* control);                     // null for a control without an address
bool followLink(const control_messages::Message& message);   // true when the message was only for the link
