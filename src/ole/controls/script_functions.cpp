// What scripts call of a control by themselves, and what they say behind the name of such an object within a presentation.
//
// Field 11 of the script's object tells the control. A function that gives a value ends the call with an error when it has none; the
// others answer 0 or a negative number.

#include <cstring>

#include "class_fields.h"
#include "objmgr/errors.h"
#include "objmgr/handlers/call.h"
#include "objmgr/values/array_values.h"
#include "objmgr/values/references.h"
#include "ole/controls/control.h"
#include "ole/controls/control_functions.h"
#include "ole/native_pointers.h"
#include "platform/global.h"
#include "toolkit/user.h"

using namespace ole;
using namespace sysfunc;

namespace {

constexpr int32_t property_error = 20539;

int32_t failFor(obThis* session, const char* member) {
    _rt_formatted_error(session, property_error, member);
    return 0;
}

struct Called : Held<KZROICONTROL> {   // whose function the script calls
    explicit Called(obThis* session) : Held(controlOf(session, calledObject(session))) {}
};

// The bytes of the object as it is stored; empty for an empty control.
int32_t giveObjectData(obThis* session, KZROICONTROL& control) {
    HGLOBAL block = 0;
    if (const int32_t failed = control.getBinary(&block)) return failed;
    const std::string bytes = platform::bytesOf(block);
    GlobalFree(block);
    giveBlob(session, bytes.data(), static_cast<uint32_t>(bytes.size()));
    return done;
}

enum class Text { class_long_name, class_short_name, doc_file_name, link_item };
int32_t giveNamedText(obThis* session, KZROICONTROL& control, Text which) {
    std::string text;
    int32_t failed = done;
    switch (which) {
    case Text::class_long_name: failed = control.userType(USERCLASSTYPE_FULL, &text); break;
    case Text::class_short_name: failed = control.userType(USERCLASSTYPE_SHORT, &text); break;
    case Text::doc_file_name: text = control.documentName(); break;
    case Text::link_item: failed = control.linkItem(&text); break;
    }
    if (!failed) giveText(session, text);
    return failed;
}
int32_t callForText(obThis* session, Text which, const char* member) {
    const Called control(session);
    return control && !giveNamedText(session, *control, which) ? 1 : failFor(session, member);
}

// A number, or the name of one.
uint32_t formatOf(obThis* session, Arguments& arguments) {
    OB_DATA_NODE* cell = arguments.cell();
    if (!cell || cell->isNull()) return CF_TEXT;
    if (cell->type != type_string) return cell->unsignedInteger;
    const std::string name(bytesOf(session, cell));
    return name.empty() ? CF_TEXT : RegisterClipboardFormatA(name.c_str());
}

int32_t giveDone(obThis* session, bool isDone) {
    return giveInteger(session, isDone ? 0 : -1);
}

template <class Assign>
int32_t getData(obThis* session, int32_t count, Assign assign) {
    Arguments arguments(session, count);
    const uint32_t format = formatOf(session, arguments);
    OT_REFPAK* variable = arguments.variable();
    const Called control(session);
    std::string bytes;
    if (!control || !variable || control->getData(format, &bytes)) return giveDone(session, false);
    assign(variable, bytes);
    return giveDone(session, true);
}

}   // namespace

SYSTEM_FUNCTION(KZROI_ControlsysGetClassLongName) {
    return callForText(session, Text::class_long_name, "ClassLongName");
}
SYSTEM_FUNCTION(KZROI_ControlsysGetClassShortName) {
    return callForText(session, Text::class_short_name, "ClassShortName");
}
SYSTEM_FUNCTION(KZROI_ControlsysGetDocFileName) {
    return callForText(session, Text::doc_file_name, "DocFileName");
}
SYSTEM_FUNCTION(KZROI_ControlsysGetLinkItem) {
    return callForText(session, Text::link_item, "LinkItem");
}

SYSTEM_FUNCTION(KZROI_ControlsysGetObjectData) {
    const Called control(session);
    return control && !giveObjectData(session, *control) ? 1 : failFor(session, "ObjectData");
}
SYSTEM_FUNCTION(KZROI_ControlsysSetObjectData) {
    const OB_BLOB* image = Arguments(session, count).blob();
    const Called control(session);
    ot_no_return_val(session);
    return control && !control->setBinary(image) ? 1 : failFor(session, "ObjectData");
}

SYSTEM_FUNCTION(KZROI_ControlsysGetDataBinary) {
    return getData(session, count, [&](OT_REFPAK* variable, const std::string& bytes) {
        assignBlob(session, variable, bytes.data(), static_cast<uint32_t>(bytes.size()));
    });
}
SYSTEM_FUNCTION(KZROI_ControlsysGetDataString) {
    return getData(session, count, [&](OT_REFPAK* variable, const std::string& bytes) {
        assignText(session, variable, bytes.c_str());   // up to its first NUL
    });
}
SYSTEM_FUNCTION(KZROI_ControlsysSetDataBinary) {
    Arguments arguments(session, count);
    const uint32_t format = formatOf(session, arguments);
    OB_BLOB* data = arguments.blob();
    const Called control(session);
    if (!control || !data) return giveDone(session, false);
    return giveDone(session, !control->setData(format, {reinterpret_cast<const char*>(data->bytes()), data->length}));
}
SYSTEM_FUNCTION(KZROI_ControlsysSetDataString) {
    Arguments arguments(session, count);
    const uint32_t format = formatOf(session, arguments);
    const std::string text(arguments.text());
    const Called control(session);
    if (!control || arguments.lastWasNull()) return giveDone(session, false);
    return giveDone(session, !control->setData(format, {text.c_str(), text.size() + 1}));
}

SYSTEM_FUNCTION(KZROI_ControlsysGetNativePointer) {
    OT_REFPAK* variable = Arguments(session, count).variable();
    const Called control(session);
    if (!control || !variable) return giveDone(session, false);
    const platform::Counted<IOleObject> object = control->object;
    const uint32_t address = object ? giveNativePointer(object.get()) : 0;
    ot_assign_ref_ulong(session, variable, address, 0);
    return giveDone(session, true);
}
SYSTEM_FUNCTION(KZROI_ControlsysReleaseNativePointer) {
    return giveInteger(session, releaseNativePointer(session, Arguments(session, count).variable()));
}

SYSTEM_FUNCTION(KZROI_ControlsysUpdateLinksDialog) {
    const Called control(session);
    const int32_t code = control ? control->updateLinksDialog() : int32_t{no_control};
    return giveInteger(session, !code ? 0 : code == no_object ? -1 : ordinary_failure);
}

// ---- within presentations

int32_t KZROI_ControlGetPropertyForRS(KZROICONTROL* control, obThis* session, const char* name) {
    if (!control || !session || !name) return 0;
    constexpr struct {
        const char* name;
        Text which;
    } texts[] = {{"ClassLongName", Text::class_long_name},
                 {"ClassShortName", Text::class_short_name},
                 {"LinkItem", Text::link_item}};
    const HeldControl held(*control);
    return withinMemory(0, [&] {
        if (_stricmp(name, "ObjectData") == 0) return !giveObjectData(session, *control) ? 1 : 0;
        for (const auto& text : texts)
            if (_stricmp(name, text.name) == 0) return !giveNamedText(session, *control, text.which) ? 1 : 0;
        return 0;
    });
}

int32_t KZROI_ControlInvokeKZMethod(KZROICONTROL* control, obThis* session) {
    if (!control || !session) return 0;
    const HeldControl held(*control);
    return withinMemory(0, [&] {
        constexpr int32_t most_arguments = 3;   // of this function itself: name, how many, and the array with them
        Arguments arguments(session, most_arguments);
        const std::string name(arguments.text());
        const uint32_t count = static_cast<uint32_t>(arguments.shortNumber()) & 0xFFFF;
        ob_narray* array = count ? arrayIn(session, arguments.cell()) : nullptr;
        if (count && (!array || ot_array_num_items(session, array) < count)) return 0;
        const OB_DATA_NODE* first = count ? ot_array_index(session, array, 0) : nullptr;
        const auto is = [&](const char* method) { return _stricmp(name.c_str(), method) == 0; };

        int32_t code = done;
        if (is("Activate") || is("DoVerb")) {
            const bool isVerb = is("DoVerb");
            if (isVerb ? !first || first->type != type_integer
                       : first && first->type != system_enumerations::OleActivation)
                return 0;
            ROIACTIVATEINFO info;
            info.kind = isVerb  ? activation_verb
                        : first ? int32_t{first->unsignedInteger}
                                : int32_t{activation_primary_too};
            info.verb = isVerb ? first->integer : int16_t{0};
            control->controlWindow(&info.parent);
            control->rectangle(&info.rectangle);
            code = control->activate(info);
        } else if (is("Copy") || is("UpdateLinksDialog")) {
            if (count) return 0;
            code = is("Copy") ? control->clipboardCopy() : control->updateLinksDialog();
        }
        giveInteger(session, static_cast<int16_t>(code));
        return 1;
    });
}
