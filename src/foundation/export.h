// Marks what the library exports. Modules of others mark their functions in the same way.

#pragma once

#include "velmorandine/export.h"
