// Rows on web pages.

#include "rows/html_form.h"

#include "entries/entries.h"
#include "objmgr/instances/instances.h"

using namespace presentation;
using namespace sysfunc;

// (ref form, ref style, address, first row, last row, first column, last column, buffer)
PRESENTATION_FUNCTION(RS_GenerateHTMLForm, type_long) {
    OT_REFPAK* const form = call.variable();
    OT_REFPAK* const style = call.variable();
    const std::string address(call.textOrEmpty());
    FormRange range;
    for (uint32_t* each : {&range.firstRow, &range.lastRow, &range.firstColumn, &range.lastColumn})
        if (call.hasMore()) *each = call.bound();
    if (call.hasMore()) range.buffer = call.buffer();
    if (!form || !style) return giveLong(session, -1);
    assignText(session, form, htmlForm(*call, address, range));
    assignText(session, style, htmlStyle());
    return giveLong(session, 1);
}

// (action, what the page has posted): takes the values over, and then does what the button says that has this action. A button without one
// sends an empty text, and that comes to the script as null.
PRESENTATION_FUNCTION(RS_SetHTMLAction, type_long) {
    const std::string pressed(call.textOrEmpty()), posted(call.hasMore() ? call.textOrEmpty() : "");
    std::string_view name = pressed;
    const uint32_t row = takeRowOf(name);
    const std::string action(name);
    if ((!action.empty() && !isActionOfButton(*call, action)) || !takeForm(*call, posted, row, action))
        return giveLong(session, -1);
    if (!action.empty() && call->instance) {
        OB_DATA_NODE result = null_any;
        if (ob_invoke_dynamic(call->instance, nullptr, 0, action.c_str(), 0, nullptr, &result) < 0) return 0;
        ot_free_out_node(session, &result);
    }
    notify(*call, Event::html_context_applied, {action});
    return giveLong(session, 1);
}
