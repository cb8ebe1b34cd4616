// Addresses in four bytes. Programs and modules of others use the same type, so it stands with their headers.

#pragma once

#include "velmorandine/near.h"
