// The Rowscape or DataStore of a script that shows the rows which a pipeline's destination refuses. It is the window layer's
// (window/presentations/error_control.cpp).

#pragma once

#include <optional>

#include "database/pipeline/pipeline.h"

struct ob_obinst;

namespace pipeline {

struct ErrorControl {
    HWND window;
    DP_GRID_PLACE place;   // for a grid that takes its place
};
std::optional<ErrorControl> errorControlOf(obThis* session, ob_obinst* object);   // nothing when it isn't open
void putInPlace(obThis* session, ob_obinst* object, HWND grid, uint32_t presentation);

}   // namespace pipeline
