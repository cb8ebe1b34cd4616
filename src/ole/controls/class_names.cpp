// What an object is called, where it comes from, and its help.

#include <algorithm>

#include "ole/controls/site_calls.h"
#include "ole/type_libraries.h"
#include "platform/help_file.h"
#include "platform/text.h"
#include "platform/user.h"

using namespace ole;
using platform::callOutside;
using platform::Counted;

// Without an object, or if it doesn't tell its class, the text is left untouched and a code is
// returned. Success is 0, which callers test for.
int32_t KZROICONTROL::classIdText(std::string* out) {
    const Counted<IOleObject> own = object;
    if (!own) return no_object;
    GUID classId;
    if (callOutside(E_UNEXPECTED, [&] { return own->GetUserClassID(&classId); }) < 0) return class_id_not_told;
    *out = platform::idText(classId);
    return done;
}

// An empty name counts as a failure too, and the code tells which form was missing: any form but
// USERCLASSTYPE_FULL gives no_short_type.
int32_t KZROICONTROL::userType(uint32_t form, std::string* out) {
    const Counted<IOleObject> own = object;
    if (!own) return no_control;
    BSTR type = nullptr;
    const HRESULT result = callOutside(E_UNEXPECTED, [&] { return own->GetUserType(form, &type); });
    becomeCurrent();
    *out = platform::takeUtf8(type);
    return result < 0 || out->empty() ? (form == USERCLASSTYPE_FULL ? no_full_type : no_short_type) : int32_t{done};
}

// Joins file and item with "!": "a.xls" and "Sheet1" give "a.xls!Sheet1". What isn't a link gives
// an empty text and no error.
int32_t KZROICONTROL::linkItem(std::string* out) {
    out->clear();
    const Counted<IOleLink> own = link;
    if (!own) return done;
    BSTR file = nullptr, item = nullptr;
    callOutside(E_UNEXPECTED, [&] { return own->GetSource(&file, &item); });
    *out = platform::takeUtf8(file);
    if (const std::string part = platform::takeUtf8(item); !part.empty()) *out += "!" + part;
    return done;
}

// A script's storage goes before the file name.
std::string KZROICONTROL::documentName() const {
    return storage ? storage->name() : fileName;
}

// Finds the help file by way of the class id and its type library, so it needs an object that
// tells its class.
int32_t KZROICONTROL::runHelp(HWND window) {
    std::string classId;
    if (const int32_t failed = classIdText(&classId)) return failed;
    Counted<ITypeLib> library;
    if (const int32_t result = KZOLE_LoadTypeLibOfClass(classId.c_str(), library.out()); result < 0)
        return codeOf(result);
    uint32_t context = 0;
    BSTR text = nullptr;
    const HRESULT told = library->GetDocumentation(nullptr, nullptr, &context, &text);
    const std::string file = platform::takeUtf8(text);
    if (told < 0 || file.empty()) return no_help_file;
    // Points at the last four characters: "a.hlp" has five, so the offset is 1. The max() keeps a
    // shorter name from wrapping the unsigned size below zero; it is then compared whole.
    const char* const end = file.c_str() + std::max<size_t>(file.size(), 4) - 4;
    // The extension decides on the viewer, in either case of letters; the context number goes only
    // to the older .hlp kind, and other extensions show nothing.
    const bool isShown = _stricmp(end, ".chm") == 0
                             ? platform::showHelp(file, {})
                             : _stricmp(end, ".hlp") == 0 && WinHelpA(window, file.c_str(), HELP_CONTENTS, context);
    return isShown ? int32_t{done} : help_not_shown;
}
