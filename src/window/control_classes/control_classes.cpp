#include "window/control_classes/control_class.h"

#include "window/controls/updates.h"

using system_classes::DraggableObject;

namespace control_classes {
namespace {

constexpr ChangedFields common[] = {
    {DraggableObject::X, DraggableObject::Height, FN_UpdGeometry},
    {DraggableObject::TabOrder, FN_UpdTabOrder},
    {DraggableObject::DragIcon, FN_UpdDragIcon},
    {DraggableObject::DragAuto, read_when_needed},
    {DraggableObject::BringToTop, FN_UpdBringToTop},
    {DraggableObject::Visible, FN_UpdVisible},
};
static_assert(haveRows<DraggableObject, common>());

}   // namespace

extern constexpr ControlClass draggable_object{.changes = common};

#define CONTROL_CLASS(type, record) extern const ControlClass record;
#include "window/control_classes/control_classes.def"
#undef CONTROL_CLASS
#define CONTROL_CLASS(type, record) \
    case type: return &record;

const ControlClass* find(FN_SYSCLASS type) {
    switch (type) {
#include "window/control_classes/control_classes.def"
    default: return nullptr;
    }
}

}   // namespace control_classes
