// The beginning and the end of a run: what a session sets up for its scripts, and what it takes down after them.

#pragma once

#include "foundation/export.h"

#include <cstdint>

struct obThis;

KZ_API void rt_start_run(obThis* session);
KZ_API void rt_stop_run(obThis* session);   // disconnects databases and closes outside libraries too
