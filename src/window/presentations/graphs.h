// Graphs on windows: the presentation engine draws them, and the window layer hands over what their objects say.
//
// A graph's object may have others for its axes and texts (classes `GrAxis` and `GrDispAttr`). They are no controls: when a script changes one,
// the graph is looked for that has it.

#pragma once

#include "controls/graph.h"
#include "window/control_data.h"

struct GraphData : FN_CTLDATA::Data {
    GRAPH_CREATION settings{};   // what its object says; the texts are that one's own
    bool showsFocus = false;
};
struct GraphState : FN_CTLDATA::State {
    uint32_t graph = 0;   // the engine's; 0 without one
};

// For modules: the engine's graph of a script's object, and whether it has points on two axes. 0 for an object that isn't open.
KZ_API uint32_t GR_GetPGraph(obThis* session, ob_obinst* instance);
KZ_API int32_t GR_IsGraphTypeScatter(obThis* session, ob_obinst* instance);

inline namespace application {   // within the library

// A field of an axis or of a text's look has changed.
void FN_GraphPartUpdate(obThis* session, ob_obinst* part);

}   // namespace application
