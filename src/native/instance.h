// Instances of the native interface.

#pragma once

#include "native/cells.h"

namespace native {

int32_t wrapInstance(const Place& place, ob_obinst* instance, IKZIInstance** out);

}   // namespace native
