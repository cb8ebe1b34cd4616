// The beginning and the end of a run: what a session sets up for its scripts, and what it takes down after them.

#pragma once

#include "objmgr/upper_layers.h"   // `rt_start_run`

KZ_API int32_t rt_stop_run(obThis* session);   // disconnects databases and closes outside libraries too; 1
