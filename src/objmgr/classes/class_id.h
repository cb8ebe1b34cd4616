// How types, classes and routines are named by numbers. Programs and modules of others need them too.

#pragma once

#include "velmorandine/classes.h"
