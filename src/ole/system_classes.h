// The system classes whose objects stand for something outside, and how the layer tells them.

#pragma once

#include "objmgr/instances/instance.h"

namespace ole {

inline constexpr ob_class_hndl class_root = 16478, class_ole_object = 16508, class_ole_storage = 16509,
                               class_ole_stream = 16510, class_ole_transaction = 16511, class_recordset = 16518,
                               class_result_set = 16624;

// The system class that the object's own class descends from.
ob_class_hndl systemClassOf(obThis* session, ob_obinst* instance);

}   // namespace ole
