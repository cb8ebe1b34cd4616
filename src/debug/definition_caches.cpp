// The objects by which scripts look at classes, as far as a class keeps them for the next question.
//
// So far nothing makes such objects, and every class has null there.

#include "objmgr/upper_layers.h"

void ob_free_class_def_cache(void*, uint32_t) {}
void ob_free_variable_def_cache(void*, uint32_t) {}
