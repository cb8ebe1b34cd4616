// The dialog "Insert Object": not there yet, which counts as cancelled.

#include "ole/dialogs/insert_object.h"

int32_t KZROI_UIInsertObject(KZROI_OLEUIINSERTOBJECT*) {
    return insert_cancelled;
}
