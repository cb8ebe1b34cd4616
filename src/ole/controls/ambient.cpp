// What a control asks its surroundings for: ambient properties, and the extended control, which has what the window adds to it.

#include <algorithm>

#include "class_fields.h"
#include "objmgr/instances/instance_fields.h"
#include "objmgr/upper_layers.h"
#include "ole/controls/site_calls.h"
#include "ole/system_classes.h"
#include "platform/text.h"
#include "toolkit/embedding/texts.h"
#include "toolkit/menu.h"
#include "toolkit/window.h"

using namespace ole;
using platform::callOutside;
using platform::Counted;

namespace {

// Turns a script's colour into an RGB value. The kinds are tried in table order and the first bit
// found wins, so 0x40000000 gives the system's COLOR_WINDOW whatever its low bits say. Without one
// of those bits, 0x08000005 is looked up as system colour 5, and 0x000000FF has no flag and comes
// back unchanged.
COLORREF colorOf(uint32_t color) {   // as scripts write it
    constexpr struct {
        uint32_t bit;
        int32_t system;
    } kinds[] = {{0x80000000, COLOR_BACKGROUND},
                 {0x02000000, COLOR_WINDOWTEXT},
                 {0x10000000, COLOR_APPWORKSPACE},
                 {0x40000000, COLOR_WINDOW},
                 {0x04000000, COLOR_BTNFACE}};
    constexpr uint32_t by_index = 0x08000000, rgb = 0x00FFFFFF;
    // Order matters when several bits are set: 0xC0000000 ends at COLOR_BACKGROUND, not at
    // COLOR_WINDOW.
    for (const auto& [bit, system] : kinds)
        if (color & bit) return GetSysColor(system) & rgb;
    // The index is in the low 16 bits. The mask drops the top byte, where the flags are, so that
    // no flag reaches whoever reads the colour.
    return (color & by_index ? GetSysColor(color & 0xFFFF) : color) & rgb;
}

// The overloads are chosen by the exact type of the value. A bare const char* would convert to
// bool sooner than to std::string, so text has to be passed as a std::string.
HRESULT give(VARIANT* out, bool value) {
    out->type = VT_BOOL;
    out->boolean = value ? VARIANT_TRUE : VARIANT_FALSE;
    return S_OK;
}
HRESULT give(VARIANT* out, int32_t value) {
    out->type = VT_I4;
    out->int32 = value;
    return S_OK;
}
// The type becomes VT_BSTR only once there is a string, so a failed allocation leaves an empty
// variant with nothing to free.
HRESULT give(VARIANT* out, const std::string& text) {
    out->text = SysAllocStringUtf8(text.c_str());
    out->type = out->text ? VT_BSTR : VT_EMPTY;
    return out->text ? S_OK : E_OUTOFMEMORY;
}

// Asks the site through the given member and falls back to the window colour, 0x40000000, which
// colorOf() resolves to COLOR_WINDOW. The fallback is set again after a failed call, because the
// site may have written to the variable before it failed.
HRESULT giveColor(KZROICONTROL& control, HRESULT (IROIControlSite::*ask)(uint32_t*, int32_t*), VARIANT* out) {
    constexpr uint32_t of_window = 0x40000000;
    uint32_t color = of_window;
    if (!askSite(control, ask, &color)) color = of_window;
    return give(out, static_cast<int32_t>(colorOf(color)));
}

// ---- the extended control

enum class Kind { name, parent, flag, place, window };
struct ExtendedMember {
    const char* name;
    uint32_t id;
    Kind kind;
    uint32_t field;   // of the script's object
    // Such a member is there only if the script's object is of the ActiveXControl class;
    // useExtended() checks this.
    bool onlyOfControls = false;
};
using system_classes::ActiveXControl;
// Two names may share an id, as "x" and "left" do. Looking up by id finds the first entry, so
// entries with the same id must agree in kind, field and onlyOfControls.
constexpr ExtendedMember extended_members[] = {
    {"name", 0x80010000, Kind::name, 0},
    {"visible", 0x80010007, Kind::flag, 2},
    {"parent", 0x80010008, Kind::parent, 0},
    {"cancel", 0x80010025, Kind::flag, ActiveXControl::CancelButton, true},
    {"default", 0x80010026, Kind::flag, ActiveXControl::DefaultButton, true},
    {"x", 0x8001CC00, Kind::place, 3},
    {"left", 0x8001CC00, Kind::place, 3},
    {"y", 0x8001CC01, Kind::place, 4},
    {"top", 0x8001CC01, Kind::place, 4},
    {"width", 0x8001CC02, Kind::place, 5},
    {"height", 0x8001CC03, Kind::place, 6},
    {"hwnd", 0x8001CC04, Kind::window, 0},
};

// Needs a session and an instance, which useExtended() checks before. The field is read ahead of
// the switch, also for the kinds that make no use of the value.
HRESULT readMember(const KZROICONTROL& control, const ExtendedMember& member, VARIANT* out) {
    const int32_t value = ob_get_long_field(control.session, control.instance, member.field);
    switch (member.kind) {
    case Kind::name: {
        const char* name = nullptr;
        if (control.instance->getClassName(&name) < 0 || !name) return DISP_E_MEMBERNOTFOUND;
        // Wrapped in std::string on purpose: the plain pointer would pick the bool overload and
        // answer true.
        return give(out, std::string(name));
    }
    case Kind::parent: out->type = VT_DISPATCH; return S_OK;
    // Only the low 16 bits count: 0x00010000 reads as false.
    case Kind::flag: return give(out, (value & 0xFFFF) != 0);
    case Kind::place:
        out->type = VT_R4;
        out->real = static_cast<float>(value);
        return S_OK;
    case Kind::window: return give(out, value);
    }
    return DISP_E_MEMBERNOTFOUND;
}

}   // namespace

// Answers what a control asks of its surroundings, from the control's own state or from the site.
// The variant is cleared first, so it must be initialised when it comes in.
HRESULT KZROICONTROL::ambientProperty(DISPID property, VARIANT* out) {
    enum { left = 1, centered = 2, to_the_right = 3 };
    VariantClear(out);
    switch (property) {
    case DISPID_AMBIENT_BACKCOLOR: return giveColor(*this, &IROIControlSite::BackColor, out);
    case DISPID_AMBIENT_FORECOLOR: return giveColor(*this, &IROIControlSite::ForeColor, out);
    case DISPID_AMBIENT_DISPLAYNAME: return objectName.empty() ? DISP_E_MEMBERNOTFOUND : give(out, objectName);
    case DISPID_AMBIENT_LOCALEID:
        return give(out, static_cast<int32_t>(dispatcher ? dispatcher->language : LOCALE_USER_DEFAULT));
    case DISPID_AMBIENT_TEXTALIGN: {
        int32_t alignment = 0;
        if (!askSite(*this, &IROIControlSite::TextAlignment, &alignment)) return DISP_E_MEMBERNOTFOUND;
        out->type = VT_I2;
        // The site counts differently from OLE: 1 (centred) becomes 2, 2 (right) becomes 3, and
        // other values become 1 (left).
        out->int16 = alignment == 1 ? centered : alignment == 2 ? to_the_right : left;
        return S_OK;
    }
    // This and the next are opposites of one flag: while designed, user mode is false and the user
    // interface is dead; at run time it is the other way round.
    case DISPID_AMBIENT_USERMODE: return give(out, !isDesigned);
    case DISPID_AMBIENT_UIDEAD: return give(out, isDesigned);
    case DISPID_AMBIENT_DISPLAYASDEFAULT: return give(out, isDefaultButton);
    case DISPID_AMBIENT_SHOWGRABHANDLES:
    case DISPID_AMBIENT_SHOWHATCHING: return give(out, false);
    case DISPID_AMBIENT_MESSAGEREFLECT:
    case DISPID_AMBIENT_SUPPORTSMNEMONICS:
    case DISPID_AMBIENT_AUTOCLIP: return give(out, true);
    case DISPID_AMBIENT_SCALEUNITS: return DISP_E_MEMBERNOTFOUND;
    // An unknown property is reported as missing, yet the variant holds false, for a caller that
    // looks at the value and not at the result.
    default: give(out, false); return DISP_E_MEMBERNOTFOUND;
    }
}

// Names are looked up one by one without regard to case, and one unknown name doesn't stop the
// rest: "Left" and "foo" give 0x8001CC00 and DISPID_UNKNOWN, with DISP_E_UNKNOWNNAME as the
// result.
HRESULT KZROICONTROL::extendedNames(const char16_t* const* names, uint32_t count, DISPID* out) {
    HRESULT result = S_OK;
    for (uint32_t i = 0; i < count; ++i) {
        const std::string name = platform::embedding::utf8Text(names[i]);
        const auto found = std::ranges::find_if(
            extended_members, [&](const ExtendedMember& member) { return _stricmp(member.name, name.c_str()) == 0; });
        const bool isKnown = found != std::end(extended_members);
        out[i] = isKnown ? static_cast<DISPID>(found->id) : DISPID_UNKNOWN;
        if (!isKnown) result = DISP_E_UNKNOWNNAME;
    }
    return result;
}

// Gets or puts a member of the extended control; a get of an id that isn't in the table goes on to
// ambientProperty(). Flags that contain DISPATCH_METHOD are refused even when a property get is
// asked for as well.
HRESULT KZROICONTROL::useExtended(DISPID id, uint16_t flags, DISPPARAMS& arguments, VARIANT* result) {
    if (flags & DISPATCH_METHOD) return DISP_E_MEMBERNOTFOUND;
    // The table keeps ids unsigned, while a DISPID is signed and negative for these values; hence
    // the cast before comparing.
    const auto found = std::ranges::find(extended_members, static_cast<uint32_t>(id), &ExtendedMember::id);
    const ExtendedMember* const member = found == std::end(extended_members) ? nullptr : found;
    const bool isThere = member && session && instance &&
                         (!member->onlyOfControls || systemClassOf(session, instance) == ActiveXControl::class_code);
    if (flags & DISPATCH_PROPERTYGET) {
        if (!result) return E_INVALIDARG;
        VariantClear(result);
        if (!member) return ambientProperty(id, result);
        return isThere ? readMember(*this, *member, result) : DISP_E_MEMBERNOTFOUND;
    }
    if (!(flags & (DISPATCH_PROPERTYPUT | DISPATCH_PROPERTYPUTREF))) return DISP_E_MEMBERNOTFOUND;
    if (arguments.count != 1) return DISP_E_BADPARAMCOUNT;
    VARIANT value = {};
    // Works on a copy with references resolved, so converting to VT_I4 leaves the caller's
    // argument as it was. After success the copy is a plain integer and needs no clearing.
    if (VariantCopyInd(&value, &arguments.arguments[0]) < 0 || VariantChangeType(&value, &value, VT_I4) < 0) {
        VariantClear(&value);
        return DISP_E_TYPEMISMATCH;
    }
    // A put to an id outside the table is accepted and dropped, but only after its argument passed
    // the checks above.
    if (!member) return S_OK;
    if (!isThere || member->kind == Kind::name || member->kind == Kind::parent || member->kind == Kind::window)
        return DISP_E_MEMBERNOTFOUND;
    // Flags are stored as 0 or 1: VARIANT_TRUE arrives here as -1 and becomes 1. Places keep the
    // converted integer.
    const int32_t stored = member->kind == Kind::flag ? value.int32 != 0 : value.int32;
    ob_set_long_field(session, instance, member->field, stored);
    // Comes after the store, so that the field already has its new value when the update runs.
    FN_FieldUpdate(session, instance, static_cast<int32_t>(member->field), 0);
    becomeCurrent();
    return S_OK;
}

// ---- what changes around the control

namespace {

// Tells the control that an ambient property changed; it may ask for the value at once through
// ambientProperty(), so the new value must be in place before. A control's failure isn't passed
// on: the answer is done in any case.
int32_t tellChange(KZROICONTROL& control, DISPID property) {
    const Counted<IOleControl> own = control.control;
    if (own) callOutside(E_UNEXPECTED, [&] { return own->OnAmbientPropertyChange(property); });
    control.becomeCurrent();
    return done;
}

}   // namespace

int32_t KZROICONTROL::attributeChanged(int32_t field) {
    switch (field) {
    case ActiveXControl::BackColor: return tellChange(*this, DISPID_AMBIENT_BACKCOLOR);
    case ActiveXControl::TextColor: return tellChange(*this, DISPID_AMBIENT_FORECOLOR);
    case ActiveXControl::DisplaySetting: return tellChange(*this, DISPID_AMBIENT_TEXTALIGN);
    default: break;
    }
    // Relies on the font's fields lying next to each other, with FontHeight first and
    // FontUnderlined last. A field put between them would count as one of the font.
    const bool isOfFont =
        field >= int32_t{ActiveXControl::FontHeight} && field <= int32_t{ActiveXControl::FontUnderlined};
    return isOfFont ? tellChange(*this, DISPID_AMBIENT_FONT) : int32_t{done};
}

int32_t KZROICONTROL::windowAttributeChanged(int32_t field) {
    enum { title = 9, back_color = 22, first_unit = 25, last_unit = 28 };   // fields of a window
    if (field == title) return tellChange(*this, DISPID_AMBIENT_DISPLAYNAME);
    if (field == back_color) return tellChange(*this, DISPID_AMBIENT_BACKCOLOR);
    // Both ends belong to the range: 25 and 28 are told, 24 and 29 are not.
    return field >= first_unit && field <= last_unit ? tellChange(*this, DISPID_AMBIENT_SCALEUNITS) : int32_t{done};
}

int32_t KZROICONTROL::displayAsDefault(bool flag) {
    if (!isControl) return done;
    // Set before telling, since the control may read DISPID_AMBIENT_DISPLAYASDEFAULT during the
    // call.
    isDefaultButton = flag;
    return tellChange(*this, DISPID_AMBIENT_DISPLAYASDEFAULT);
}

// True means that the message was one of the control's mnemonics and is used up, even if the
// control then failed to handle it.
bool KZROICONTROL::translateAccelerator(const MSG& message) {
    const Counted<IOleControl> own = control;
    if (!own || !hasControlInfo || !controlInfo.accelerators || !IsAccelerator(controlInfo.accelerators, &message))
        return false;
    // A mnemonic can run code that lets go of this control; held keeps it alive for
    // becomeCurrent().
    const HeldControl held(*this);
    callOutside(E_UNEXPECTED, [&] { return own->OnMnemonic(&message); });
    becomeCurrent();
    return true;
}
