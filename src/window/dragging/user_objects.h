// Objects that scripts place on a window while it is open: user objects, any other control, and the pages of tabs.

#pragma once

#include <memory>

#include "objmgr/instances/holders.h"
#include "window/control_data.h"

inline namespace application {   // within the library

// An object for a variable that a script hands over: a new one, of the named class or of the one that the variable is declared
// with. Null when there is none.
ob_obinst* createIn(obThis* session, OB_DATA_NODE* variable, const char* className, ob_obinst* parent);

// The control has become a child of the parent: it gets a number and a place in the tab order, and its event Constructor runs.
void FN_UserObjectAttach(obThis* session, FN_CTLDATA* parent, FN_CTLDATA* fresh);
int32_t FN_UserObjectDetach(obThis* session,
                            FN_CTLDATA* control);                  // ends it, with its object. -1 when its window stays
void FN_ControlArrayUpdate(obThis* session, FN_CTLDATA* parent);   // the field that lists its controls
uint32_t FN_CtlLoadExternal(obThis* session,
                            FN_CTLDATA* control);   // a window of another library; the style that it gets

}   // namespace application
