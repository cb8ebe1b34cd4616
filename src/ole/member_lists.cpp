/*
 * Turns type information into lines of text that name members and their types. membersOf returns
 * the lines for one type at once; KZOLE_EnumClassMembers looks up a class in its type library and
 * gives the lines, or counts, of its interfaces to a callback. Both ways end in `describe`, which
 * follows pointers, arrays and named types until it has a text. On the way through the callback a
 * negative status stops the loops and goes back to the caller.
 */
#include "ole/member_lists.h"

#include <string>
#include <vector>

#include "ole/type_libraries.h"
#include "platform/components.h"
#include "platform/resources.h"
#include "toolkit/embedding/texts.h"

using platform::Counted;

namespace {

std::string text(uint32_t number) {
    return platform::findString(number);
}

// Many types have their text at first_type plus their own number: VT_R8 is 5, so its text is 9005.
// The value of no_text must stay 0, because `describe` tests the number as a condition.
constexpr uint32_t first_type = 9000, no_text = 0;

// The text that names a type by itself.
uint32_t textOf(VARTYPE type) {
    constexpr uint32_t unknown = 9013;
    // This number has no case in the switch and would otherwise get the text for unknown types.
    if (type == VT_BLOB_OBJECT + 1) return no_text;
    switch (static_cast<AutomationType>(type)) {
    case VT_NULL:
    case VT_VARIANT: return 9033;
    case VT_I2:
    case VT_INT: return 9022;
    case VT_I4:
    case VT_ERROR: return 9003;
    case VT_DISPATCH: return 9032;
    case VT_UI2:
    case VT_UINT: return 9023;
    // Without a text the name stays empty, so a function that returns VT_VOID gets a line without
    // a type, and a pointer to VT_VOID gets the text for pointers.
    case VT_VOID:
    case VT_STREAM:
    case VT_STORAGE:
    case VT_STREAMED_OBJECT:
    case VT_STORED_OBJECT:
    case VT_BLOB_OBJECT: return no_text;
    case VT_EMPTY:
    case VT_R4:
    case VT_R8:
    case VT_CY:
    case VT_DATE:
    case VT_BSTR:
    case VT_BOOL:
    case VT_I1:
    case VT_UI1:
    case VT_UI4:
    case VT_I8:
    case VT_UI8:
    case VT_HRESULT:
    case VT_LPSTR:
    case VT_LPWSTR:
    case VT_FILETIME:
    case VT_BLOB:
    case VT_CLSID: return first_type + type;
    // Pointers, arrays and named types are taken apart by `describe` before it asks here; the
    // others really end as unknown.
    case VT_UNKNOWN:
    case VT_DECIMAL:
    case VT_PTR:
    case VT_SAFEARRAY:
    case VT_CARRAY:
    case VT_USERDEFINED: break;
    }
    return unknown;
}

std::string nameOf(ITypeInfo* type, DISPID member = DISPID_UNKNOWN) {
    BSTR name = nullptr;
    type->GetDocumentation(member, &name, nullptr, nullptr, nullptr);
    return platform::takeUtf8(name);
}

// Without flags, VT_BYREF alone decides whether a type is a reference. Used for types inside other
// types, which have no parameter flags.
constexpr uint16_t no_flags = 0;

// `items` gets the names of an enumeration's items; it may be null. `depth` counts the names that have led here.
std::string describe(ITypeInfo* info, const TYPEDESC& type, uint16_t flags, std::vector<std::string>* items,
                     int32_t depth = 0);

// Follows a reference to a type declared elsewhere. Gives an empty text when the reference can't
// be resolved or the chain is too long; behind a pointer, `describe` then falls back to the text
// for pointers.
std::string describeNamed(ITypeInfo* info, const TYPEDESC& type, std::vector<std::string>* items, int32_t depth) {
    constexpr int32_t deepest = 16;   // names may lead in a circle
    // The first name has depth 0, so 17 names are followed before this gives up.
    if (depth > deepest) return "";
    constexpr uint32_t integer = 9022, object = 9032, other = 9029;
    Counted<ITypeInfo> named;
    const TYPEATTR* attributes = nullptr;
    if (info->GetRefTypeInfo(type.reference, named.out()) < 0 || named->GetTypeAttr(&attributes) < 0) return "";
    switch (attributes->kind) {
    case TKIND_ENUM:
        for (uint32_t i = 0; items && i < attributes->variableCount; ++i) {
            const VARDESC* item = nullptr;
            // An item that can't be read keeps its place with an empty name, because listMembers
            // numbers the items by position: if the second of three fails, 0 and 2 are shown.
            items->push_back(named->GetVarDesc(i, &item) < 0 ? "" : nameOf(named.get(), item->member));
        }
        return text(integer);
    case TKIND_RECORD:
    case TKIND_DISPATCH:
    case TKIND_COCLASS: return text(object);
    // The alias's type is read with `named`, since references in it count within the type
    // information that declares it. Items are not collected through an alias.
    case TKIND_ALIAS: return describe(named.get(), attributes->alias.type, no_flags, nullptr, depth + 1);
    default: return text(other);
    }
}

// Builds the text from the outside in: reference word, name, array mark. VT_ARRAY | VT_BSTR is
// 0x2008, so the base is 8, the name is text 9008, and the array mark follows.
std::string describe(ITypeInfo* info, const TYPEDESC& type, uint16_t flags, std::vector<std::string>* items,
                     int32_t depth) {
    constexpr uint32_t reference = 9100, array = 9101, pointer = 9026, characters = 9008;
    // When there are flags, only PARAMFLAG_FOUT makes a reference and VT_BYREF is not looked at.
    // Callers pass PARAMFLAG_FIN for results and variables to keep the word away.
    const bool isReference = flags & PARAMFLAG_FOUT || (!flags && type.type & VT_BYREF);
    const auto base = static_cast<VARTYPE>(type.type & VT_TYPEMASK);
    std::string name;
    bool isArray = type.type & VT_ARRAY;
    if (base == VT_PTR || base == VT_SAFEARRAY || base == VT_CARRAY) {
        // The depth stays the same, as only names can lead in a circle.
        if (type.pointed) name = describe(info, *type.pointed, no_flags, nullptr, depth);
        isArray |= base != VT_PTR;
        // Compares texts, not types, so an alias of VT_UI1 or VT_I1 behind a pointer also counts
        // as characters.
        if (base == VT_PTR && (name == text(textOf(VT_UI1)) || name == text(textOf(VT_I1)))) name = text(characters);
        if (base == VT_PTR && name.empty()) name = text(pointer);
    } else if (base == VT_USERDEFINED) {
        name = describeNamed(info, type, items, depth);
    } else if (const uint32_t number = textOf(base)) {
        name = text(number);
    }
    return (isReference ? text(reference) + " " : "") + name + (isArray ? text(array) : "");
}

std::string withBlank(std::string type) {
    return type.empty() ? type : type + " ";
}

// Properties without parameters belong to KZOLE_ENUM_PROPERTIES, those with parameters to
// KZOLE_ENUM_FUNCTIONS. Setting a property has at least the new value as a parameter, so it is
// listed among the functions. For events only methods remain.
bool isWanted(const FUNCDESC& function, int32_t mode) {
    const bool isProperty = function.invokeKind == DISPATCH_PROPERTYGET || function.invokeKind == DISPATCH_PROPERTYPUT;
    if (function.flags & FUNCFLAG_FHIDDEN) return false;
    if (mode == KZOLE_ENUM_PROPERTIES) return isProperty && !function.parameterCount;
    return function.invokeKind & DISPATCH_METHOD ||
           (mode == KZOLE_ENUM_FUNCTIONS && isProperty && function.parameterCount);
}

bool isExcluded(const std::string& name, const char* const* excluded) {
    for (; excluded && *excluded; ++excluded)
        if (name == *excluded) return true;
    return false;
}

// Of a function, and then of its parameters; empty for one without.
std::vector<std::string> namesOf(ITypeInfo* info, const FUNCDESC& function) {
    // One place for the function's name and one for each parameter. Names that GetNames doesn't
    // supply stay null and become empty, so callers may use index 0 and k + 1 without asking for
    // the size.
    std::vector<BSTR> names(function.parameterCount + 1);
    uint32_t count = 0;
    info->GetNames(function.member, names.data(), static_cast<uint32_t>(names.size()), &count);
    std::vector<std::string> shown;
    for (const BSTR name : names) shown.push_back(platform::takeUtf8(name));
    return shown;
}

std::string describeParameter(ITypeInfo* info, const ELEMDESC& parameter, const std::string& name) {
    return describe(info, parameter.type, parameter.flags, nullptr) + (name.empty() ? "" : " " + name);
}

// Empty for one that the request leaves out.
std::string lineOf(ITypeInfo* info, const FUNCDESC& function, const KZOLE_ENUMREQUEST& request) {
    const std::vector<std::string> shown = namesOf(info, function);
    if (shown[0].empty() || isExcluded(shown[0], request.excluded)) return "";

    std::string result = describe(info, function.result.type, PARAMFLAG_FIN, nullptr);
    // The word for a reference can still come from behind a pointer, where `describe` gets no
    // flags. Such a result is shown with the text of VT_I4.
    if (result.starts_with(text(9100) + " ")) result = text(9003);
    std::string line = withBlank(result) + shown[0];
    if (request.mode == KZOLE_ENUM_PROPERTIES) return line;
    line += "(";
    std::string name = shown[0];   // stands for the new value of a property, which has no name of its own
    for (uint32_t i = 0; i < function.parameterCount; ++i) {
        // A property Price whose new value has no name thus shows the parameter as "double Price".
        if (!shown[i + 1].empty()) name = shown[i + 1];
        line += (i ? ", " : "") + describeParameter(info, function.parameters[i], name);
    }
    return line + ")";
}

// Gives each wanted line to the callback. The status is that of the last call, or 0 if there was
// none. Members whose description can't be read are passed over.
int32_t listMembers(ITypeInfo* info, const TYPEATTR& type, const KZOLE_ENUMREQUEST& request) {
    int32_t status = 0;
    const auto tell = [&](const std::string& line) { status = request.callback(line.c_str(), request.context); };
    for (uint32_t i = 0; i < type.functionCount && status >= 0; ++i) {
        const FUNCDESC* function = nullptr;
        if (info->GetFuncDesc(i, &function) < 0 || !isWanted(*function, request.mode)) continue;
        if (const std::string line = lineOf(info, *function, request); !line.empty()) tell(line);
    }
    if (request.mode != KZOLE_ENUM_PROPERTIES) return status;
    for (uint32_t i = 0; i < type.variableCount && status >= 0; ++i) {
        const VARDESC* variable = nullptr;
        if (info->GetVarDesc(i, &variable) < 0 || variable->flags & VARFLAG_FHIDDEN) continue;
        const std::string name = nameOf(info, variable->member);
        if (name.starts_with('_')) continue;
        // Filled only if the variable's type is itself an enumeration; otherwise no item lines
        // follow.
        std::vector<std::string> items;
        tell(withBlank(describe(info, variable->element.type, PARAMFLAG_FIN, &items)) + name);
        // The status is also that of the variable's own line, so a callback that ends there gets
        // no items.
        for (size_t item = 0; item < items.size() && status >= 0; ++item)
            if (!items[item].empty()) tell("enum " + std::to_string(item) + " -- " + items[item]);
    }
    return status;
}

// Counts without the filters of listMembers, so hidden and excluded members are included. For
// properties it adds the variables and the functions that read one: 3 variables and 4 such
// functions give 7.
int32_t countMembers(ITypeInfo* info, const TYPEATTR& type, KZOLE_ENUMREQUEST& request) {
    request.count = static_cast<int32_t>(type.functionCount);
    if (request.mode == KZOLE_COUNT_PROPERTIES) {
        request.count = static_cast<int32_t>(type.variableCount);
        for (uint32_t i = 0; i < type.functionCount; ++i) {
            const FUNCDESC* function = nullptr;
            request.count += info->GetFuncDesc(i, &function) >= 0 && function->invokeKind & DISPATCH_PROPERTYGET;
        }
    }
    // The count is set anew for each interface, so a callback that wants the total must add them
    // up.
    return request.callback(nullptr, &request);
}

int32_t visitInterfaces(ITypeInfo* type, KZOLE_ENUMREQUEST& request) {
    constexpr int32_t events = IMPLTYPEFLAG_FDEFAULT | IMPLTYPEFLAG_FSOURCE;
    const TYPEATTR* attributes = nullptr;
    if (type->GetTypeAttr(&attributes) < 0) return -1;
    const bool wantsEvents = request.mode == KZOLE_ENUM_EVENTS || request.mode == KZOLE_COUNT_EVENTS;
    // Relies on the counting modes having the highest numbers in KZOLE_ENUM_MODE.
    const bool isCounting = request.mode >= KZOLE_COUNT_FUNCTIONS;
    int32_t status = 0;
    for (uint32_t i = 0; i < attributes->implementedCount && status >= 0; ++i) {
        int32_t flags = 0;
        if (type->GetImplTypeFlags(i, &flags) < 0) continue;
        const bool isOfEvents = (flags & events) == events;
        // Requests for events take only the default source interface. Listing anything else leaves
        // that one out, but counting functions or properties includes it.
        if (wantsEvents ? !isOfEvents : isOfEvents && !isCounting) continue;
        uint32_t reference = 0;
        Counted<ITypeInfo> implemented;
        const TYPEATTR* members = nullptr;
        if (type->GetRefTypeOfImplType(i, &reference) < 0 || type->GetRefTypeInfo(reference, implemented.out()) < 0)
            continue;
        // An interface that can't be reached is passed over, but one that is reached and can't
        // describe itself ends the walk with -1.
        if (implemented->GetTypeAttr(&members) < 0)
            status = -1;
        else
            status = isCounting ? countMembers(implemented.get(), *members, request)
                                : listMembers(implemented.get(), *members, request);
    }
    return status;
}

}   // namespace

std::vector<std::string> ole::membersOf(ITypeInfo* info, int32_t filter) {
    constexpr size_t long_enough = 1000;
    std::vector<std::string> lines;
    const TYPEATTR* attributes = nullptr;
    if (info->GetTypeAttr(&attributes) < 0) return lines;
    for (uint32_t i = 0; i < attributes->functionCount; ++i) {
        const FUNCDESC* function = nullptr;
        if (info->GetFuncDesc(i, &function) < 0) continue;
        // Compares the whole kind, not a bit. For properties only the reading function is taken,
        // so one that can also be set is not listed twice.
        if (filter == methods_alone && function->invokeKind != DISPATCH_METHOD) continue;
        if (filter == properties_alone && function->invokeKind != DISPATCH_PROPERTYGET) continue;
        const std::vector<std::string> names = namesOf(info, *function);
        std::string line = names[0];
        for (uint32_t k = 0; k < function->parameterCount && line.size() <= long_enough; ++k) {
            line += (k ? ", " : "(") + describeParameter(info, function->parameters[k], names[k + 1]);
            // The parameter that passes the limit is still written whole, then the dots follow and
            // the loop ends. The closing bracket is added all the same.
            if (line.size() > long_enough) line += "...";
        }
        lines.push_back(line + (function->parameterCount ? ")" : ""));
    }
    // Variables follow for two filters: properties_alone, after the reading functions, and
    // with_variables, after all functions.
    if (filter != properties_alone && filter != with_variables) return lines;
    for (uint32_t i = 0; i < attributes->variableCount; ++i) {
        const VARDESC* variable = nullptr;
        if (info->GetVarDesc(i, &variable) >= 0) lines.push_back(nameOf(info, variable->member));
    }
    return lines;
}

int32_t KZOLE_EnumClassMembers(const char* classId, KZOLE_ENUMREQUEST* request) {
    if (!classId || !request || !request->callback || request->mode < 0 || request->mode > KZOLE_COUNT_PROPERTIES)
        return -1;
    return withinMemory(-1, [&] {
        Counted<ITypeLib> library;
        if (const int32_t status = KZOLE_LoadTypeLibOfClass(classId, library.out()); status < 0) return status;
        GUID type;
        CLSIDFromString(platform::embedding::wideText(classId).c_str(), &type);
        Counted<ITypeInfo> info;
        // A class that its library doesn't describe gives 0, without a call to the callback.
        return library->GetTypeInfoOfGuid(type, info.out()) < 0 ? 0 : visitInterfaces(info.get(), *request);
    });
}
