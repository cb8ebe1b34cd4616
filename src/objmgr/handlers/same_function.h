// A built-in function that does the same as another one, which stands in the same source: scripts know it by another name.

#pragma once

#include "objmgr/handlers/call.h"

#define SAME_FUNCTION(name, other)                                                                       \
    static_assert(sysfunc::refusalOf(#name) == sysfunc::refusalOf(#other), "every session may call it"); \
    KZ_API __attribute__((alias(#other))) int32_t name(obThis* session, int32_t count)
