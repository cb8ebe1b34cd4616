// The exact decimal. Programs and modules of others calculate with it too, so its functions stand with their headers.

#pragma once

#include "velmorandine/decimals.h"
