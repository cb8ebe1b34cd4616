// What the entry of a class could keep of its descriptions: nothing, since sessions share the entries. Each session of types has
// lists of its own (reflection/class_members.h).

#include "objmgr/upper_layers.h"

void ob_free_class_def_caches(obThis*, OB_GROUP*) {}
void ob_free_class_def_cache(void*, uint32_t) {}
void ob_free_variable_def_cache(void*, uint32_t) {}
