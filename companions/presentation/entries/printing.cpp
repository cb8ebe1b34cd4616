// Printing by scripts.

#include "printing/printing.h"
#include "entries/entries.h"

using namespace presentation;
using namespace sysfunc;

PRESENTATION_FUNCTION(RS_Print, type_long) {   // ([whether the printer's settings are shown first])
    const bool showsDialog = call.hasMore() && call.flag();
    return giveLong(session, print(*call, showsDialog));
}
PRESENTATION_FUNCTION(RS_PrintCancel, type_long) {
    cancelPrinting(*call);
    return giveLong(session, 1);
}
