// The control behind a place for a document or control of another program: how it is made, and filled with what the application has
// stored for it.
//
// A type names its stored object by the group where it was declared, so descendants of that type find it, too. The group's library has
// an entry "GROUP.bin" with the objects of all its types, one behind the other, each with its length before it.

#include <cstring>

#include "controls/pictures/picture.h"
#include "foundation/text/multibyte.h"
#include "objmgr/classes/class_place.h"
#include "objmgr/groups/groups.h"
#include "objmgr/instances/instance_fields.h"
#include "objmgr/instances/instances.h"
#include "platform/hand_out.h"
#include "platform/resources.h"
#include "toolkit/window.h"
#include "window/control_data.h"
#include "window/embedding/control_site.h"
#include "window/embedding/ole_controls.h"
#include "window/embedding/session_objects.h"

using namespace system_classes;

namespace {

// Makes the site and the control for a place, gives the control its settings and then fills it
// from the library. FN_OleControlCreate sets the order: the site comes first because the control
// is created with it, then the control's number goes into the instance, then the stored object is
// loaded, and visibility is settled last. The session's StoredObjects keeps the entry read last,
// so places that follow one another from the same group need one read of the library. Without a
// site or a control the work ends early.
constexpr uint32_t product_name = 325;

// The name in the control's data wins; the instance's class name steps in when that one is null or
// empty. Null becomes an empty text.
std::string objectName(FN_CTLDATA& descriptor) {
    const char* name = dataOf<OleControlData>(descriptor).className;
    if ((!name || !*name) && descriptor.instance) descriptor.instance->getClassName(&name);
    return name ? name : "";
}

// An empty text counts as missing, so an empty DisplayName leads on to Name, and only then to the
// resource text.
std::string applicationName(obThis* session) {
    for (const uint32_t field : {uint32_t{Application::DisplayName}, uint32_t{Application::Name}})
        if (const char* name = FN_FieldGetAppString(session, field); name && *name) return name;
    return platform::findString(product_name);
}

// The text before the first point.
std::string groupNameOf(const char* entry) {
    // "w_main.2" gives "w_main". Without a point, find returns npos and the whole text stays; null
    // gives an empty text, which loadStored takes as nothing to load.
    const std::string_view whole(entry ? entry : "");
    return std::string(whole.substr(0, whole.find('.')));
}

// Climbs from the instance's class through its ancestors. The first group with the wanted name
// decides, even if it has no library; a system class ends the search with nothing loaded.
void loadStored(obThis* session, FN_CTLDATA& descriptor) {
    const OleControlData& data = dataOf<OleControlData>(descriptor);
    const std::string wanted = groupNameOf(data.entry);
    if (wanted.empty() || !descriptor.instance) return;
    OB_GROUP* group = nullptr;
    const ob_class_hndl type = ob_get_obinst_class_and_group(session, descriptor.instance, &group);
    for (const classes::ClassPlace place :
         classes::withAncestors(session, classes::definitionOf(session, group, type))) {
        if (place.isSystem()) return;
        const char* name = ob_get_group_name(session, place.group->id);
        const std::string own = groupNameOf(name);
        if (text::compareTextNoCase(own.c_str(), wanted.c_str()) != 0) continue;
        // The group's own spelling goes on, not the one from `entry`: names were matched here
        // without regard to case, but the comparison with the kept entry is exact.
        if (const char* library = ob_get_group_lib(session, place.group->id))
            FN_OleStoredDataLoad(session, descriptor, library, own.c_str(), data.index);
        return;
    }
}

}   // namespace

// `index` counts from 0. The result is 0 as well when there are too few objects, so 0 doesn't
// prove that one was loaded.
int32_t FN_OleStoredDataLoad(obThis* session, FN_CTLDATA& descriptor, const char* library, const char* group,
                             int32_t index) {
    StoredObjects& stored = partOf<SessionObjects>(session).stored;
    if (stored.file != library || stored.group != group) {
        const char* const libraries[] = {library, nullptr};
        stored = {library, group,
                  std::make_shared<const std::vector<uint8_t>>(
                      pictures::entryOf(session->heap, (std::string(group) + ".bin").c_str(), libraries, session))};
    }
    // A nested load for another group replaces `stored`; this second owner keeps the bytes under
    // `rest` alive until the function returns.
    const auto held = stored.bytes;   // making an object may run scripts, which open other windows
    std::span<const uint8_t> rest(*held);
    uint32_t length = 0;
    // With lengths 3 and 5 the records take 7 and 9 bytes, so index 1 starts at offset 7. The step
    // uses the length that the body has just read.
    for (; rest.size() >= sizeof length; rest = rest.subspan(sizeof length + length)) {
        std::memcpy(&length, rest.data(), sizeof length);
        // The loop's condition guarantees four bytes, so this subtraction can't wrap. A sum could:
        // 0xFFFFFFFF + 4 is 3 in 32 bits.
        if (length > rest.size() - sizeof length) return 0;   // damaged: the place stays empty
        // The address is that of the length, not of the bytes behind it: no size is passed
        // otherwise.
        if (index-- == 0) return KZROI_ControlSetBinary(stateOf<OleControlState>(descriptor).control, rest.data());
    }
    return 0;
}

void FN_OleControlCreate(obThis* session, FN_CTLDATA& descriptor) {
    OleControlState& state = stateOf<OleControlState>(descriptor);
    const OleControlData& data = dataOf<OleControlData>(descriptor);
    IROIControlSite* site = nullptr;
    FN_OleSiteCreate(descriptor, session, &site);
    if (!site) return;
    state.site = static_cast<ControlSite*>(site);
    // Counts sites, so it rises even if the control can't be made. While it is 0,
    // FN_OleTranslateAccelerator passes all messages by.
    ++partOf<SessionObjects>(session).count;

    ROICONTROLCREATEINFO info{};
    platform::handOutCut(objectName(descriptor), info.objectName, sizeof info.objectName);
    platform::handOutCut(applicationName(session), info.applicationName, sizeof info.applicationName);
    info.session = session;
    info.instance = &descriptor.instance;
    info.site = site;
    KZROI_ControlCreate(&info, &state.control);
    KZROICONTROL* const control = state.control;
    if (!control) return;
    KZROI_ControlSetIsDropTarget(control, data.isDropTarget);
    if (descriptor.type() == class_ole_document) {
        KZROI_ControlSetDisplayType(control, data.displayType);
        KZROI_ControlSetContentsAllowed(control, data.contentsAllowed);
        KZROI_ControlSetLinkUpdateOptions(control, data.linkUpdate);
        KZROI_ControlSetSizeMode(control, data.sizeMode);
    }
    if (!descriptor.instance) return;
    // Set before loading, which may run scripts: they find the number in the field already.
    ob_set_ulong_field(session, descriptor.instance, OleControlBase::Handle, ole::numberOfControl(control));
    loadStored(session, descriptor);
    if (state.isDesigned) return;
    int32_t isInvisible = 0;
    // The preset 0 counts as visible if the call leaves it untouched.
    KZROI_ControlGetInvisibleAtRuntime(control, &isInvisible);
    if (isInvisible) {
        // The field and the style bit change together, so that scripts and the window agree.
        ob_set_int_field(session, descriptor.instance, OleControlBase::Visible, 0);
        descriptor.style &= ~WS_VISIBLE;
    } else if (descriptor.style & WS_VISIBLE) {
        ShowWindow(descriptor.window, SW_SHOW);
    } else {
        KZROI_ControlDoVerb(control, OLEIVERB_HIDE);
    }
}

// The kind is tested before the state is read as an OleControlState, since other kinds keep other
// states. The result is also null where creating the control failed.
KZROICONTROL* FN_OleObjectOf(const FN_CTLDATA* control) {
    return control && control->kind() == kind_ole && control->state ? stateOf<OleControlState>(*control).control
                                                                    : nullptr;
}
