// Graphs: series, categories and values in one object, which a script fills or the rows of a presentation do.

#pragma once

#include <memory>

#include "platform/drawing.h"

namespace presentation {

struct Presentation;
struct Part;
class Graph;   // graph/'s own

// Of a part of the kind `graph`, or of the whole presentation with `processing=graph`. It is filled anew when rows have changed.
std::shared_ptr<Graph> graphOf(Presentation& presentation, const Part& part);
void paintGraph(Graph& graph, HDC context, const RECT& box, bool isPrinted);

}   // namespace presentation
