// The functions of picture boxes: drawing the picture anywhere in the window, and showing one that a script has in memory.

#include "controls/pictures/picture.h"
#include "objmgr/handlers/call.h"
#include "toolkit/contexts.h"
#include "toolkit/layout_units.h"
#include "toolkit/window.h"
#include "window/active_objects.h"
#include "window/control_data.h"
#include "window/object_fields.h"
#include "window/pictures/control_pictures.h"
#include "window/pictures/drawing.h"

using namespace sysfunc;
using namespace system_classes;

// Paints the control's picture into its parent at a position given in layout units. The result is
// null for a null argument, -1 without a control, and otherwise 1, whatever the class's painter
// answers.
SYSTEM_FUNCTION(fnDraw) {
    Arguments arguments(session, count);
    const int32_t x = FN_ConvertUnits(arguments.shortNumber(), horizontal_units_to_pixels);
    const int32_t y = FN_ConvertUnits(arguments.shortNumber(), vertical_units_to_pixels);
    if (arguments.anyNull() || !calledObject(session)) return giveNull(session, type_integer);
    FN_CTLDATA* control = FN_CtlFromInst(session, calledObject(session));
    if (!control) return giveInteger(session, -1);
    // Only the size comes from here; the context below is the parent's, so x and y count from the
    // parent's corner.
    const RECT client = platform::clientArea(control->window);
    const platform::WindowContext context(control->parent);
    DRAWITEMSTRUCT item{};
    // A whole repaint passes isToBePainted, and the zeroed state carries no focus, so drawFocus
    // adds no frame.
    item.action = ODA_DRAWENTIRE;
    item.window = control->window;
    item.context = context;
    item.place = {x, y, x + client.right, y + client.bottom};
    FN_OwnerDraw(session, control, &item);
    return giveInteger(session, 1);
}

// Shows a picture from the bytes of a blob in place of the named one. Null arguments give null; a
// missing control, a short blob or unreadable bytes give -1.
SYSTEM_FUNCTION(fnSetPicture) {
    constexpr uint32_t smallest = 15;   // bytes that can be a picture
    Arguments arguments(session, count);
    OB_BLOB* blob = arguments.blob();
    if (arguments.anyNull() || !calledObject(session)) return giveNull(session, type_integer);
    FN_CTLDATA* control = FN_CtlFromInst(session, calledObject(session));
    if (!control || !blob || blob->length < smallest) return giveInteger(session, -1);
    const HWND window = control->window;
    PictureData& data = dataOf<PictureData>(*control);
    const RECT client = platform::clientArea(window);
    const platform::WindowContext context(window);
    OS_PICTURE_SOURCE source{};
    source.context = session->heap;
    source.reference = context;
    source.session = session;
    source.width = client.right;
    source.height = client.bottom;
    if (data.keepsSize) source.flags = picture_in_its_size;
    OS_PICTURE* image = osImageCreateMemory(&source, blob->bytes(), blob->length);
    if (!image) return giveInteger(session, -1);
    // The old picture goes only now that the new one is decoded, so a failure above leaves the
    // control as it was.
    if (control->state) freePicture(session, *control);
    stateOf<PictureState>(*control).image = image;
    stateOf<PictureState>(*control).name.clear();   // the one before may be set again
    setTextField(session, control->instance, PictureBox::PictureName, "");
    data.picture = nullptr;
    // The window takes the size of the image; the zero position is ignored because of SWP_NOMOVE.
    if (data.keepsSize)
        SetWindowPos(window, 0, 0, 0, image->width, image->height, SWP_NOMOVE | SWP_NOZORDER | SWP_NOACTIVATE);
    InvalidateRect(window, nullptr, 1);
    // Paints at once, before the script goes on.
    UpdateWindow(window);
    return giveInteger(session, 1);
}
