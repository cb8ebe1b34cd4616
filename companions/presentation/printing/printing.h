// Pages of a presentation, through the run time's print jobs.

#pragma once

#include <cstdint>

#include "platform/types.h"

namespace presentation {

struct Presentation;

// A job of its own, with PrintStart, PrintPage and PrintEnd. 1, or -1.
int32_t print(Presentation& presentation, bool showDialog);
// Into the job of a script: `job` as print jobs are numbered, and its context.
int32_t printInto(Presentation& presentation, int32_t job, HDC context);
void cancelPrinting(Presentation& presentation);   // the pages that are being made

}   // namespace presentation
