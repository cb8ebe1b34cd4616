/*
 * Declares the events of an ActiveX control as events of a script class, so that scripts can
 * handle them. The control's type library is loaded by class id, eventsOf finds the interface that
 * the control calls, and declare turns each of its functions into an event. Names of events and
 * parameters pass through KZROI_ConvertIfKeyWord, which sets a prefix before those that would
 * clash.
 */
#include "ole/source_events.h"

#include <algorithm>
#include <vector>

#include "class_fields.h"
#include "objmgr/classes/events.h"
#include "objmgr/values/types.h"
#include "ole/type_libraries.h"
#include "ole/values.h"
#include "platform/components.h"
#include "platform/resources.h"
#include "platform/text.h"
#include "platform/within_memory.h"
#include "toolkit/embedding/texts.h"

using platform::Counted;

namespace {

// Compared without regard to case, so "width" is taken as well as "Width".
constexpr const char* taken_names[] = {
    "TabOrder",
    "DragIcon",
    "DragAuto",
    "BringToTop",
    "HScrollBar",
    "VScrollBar",
    "Border",
    "ObjectType",
    "Control",
    "Pointer",
    "ClassName",
    "LibraryName",
    "Style",
    "UnitsPerLine",
    "LinesPerPage",
    "UnitsPerColumn",
    "ColumnsPerPage",
    "BorderStyle",
    "X",
    "Y",
    "Width",
    "Height",
    "Enabled",
    "Visible",
    "clicked",
    "Error",
    "externalexception",
    "propertychanged",
    "propertyrequestedit",
    "datachange",
};

// No test for reserved words is passed on, so only taken_names decides here: "Error" becomes
// "OCX_Error", "Click" stays.
std::string nameOf(BSTR text) {
    std::string name = platform::takeUtf8(text);
    KZROI_ConvertIfKeyWord(&name, nullptr, nullptr);
    return name;
}

const char* typeName(uint16_t type) {
    if (type < simple_type_count) return types::table[type].name;
    // Codes past the simple types are system classes; one that is neither stream nor storage
    // passes as a plain OleObject.
    return type == system_classes::OleStream::class_code    ? "OleStream"
           : type == system_classes::OleStorage::class_code ? "OleStorage"
                                                            : "OleObject";
}

bool declare(obThis* session, ob_group_class_id type, ITypeInfo* events, const FUNCDESC& event) {
    // One more than the parameters, because GetNames puts the event's own name first; parameter i
    // is therefore at i + 1.
    std::vector<BSTR> texts(event.parameterCount + 1);
    uint32_t count = 0;
    if (events->GetNames(event.member, texts.data(), static_cast<uint32_t>(texts.size()), &count) < 0) return false;
    std::vector<std::string> names;
    for (const BSTR text : texts) names.push_back(nameOf(text));
    std::vector<const char*> argumentNames, typeNames;
    std::vector<int32_t> passModes, areArrays;
    for (uint32_t i = 0; i < event.parameterCount; ++i) {
        const auto [value, isReference, isArray] = ole::parameterOf(events, event.parameters[i]);
        // A library may leave parameters unnamed: if only the first of two has a name, the second
        // becomes "arg2".
        if (names[i + 1].empty()) names[i + 1] = "arg" + std::to_string(i + 1);
        // The pointer leads into names, so that vector must not grow or change this entry until
        // ob_new_event has returned.
        argumentNames.push_back(names[i + 1].c_str());
        typeNames.push_back(typeName(value));
        passModes.push_back(isReference);
        areArrays.push_back(isArray);
    }
    // The four arrays run in parallel, with one entry for each parameter in the order of
    // declaration.
    return ob_new_event(session, type, names[0].c_str(), nullptr, nullptr, static_cast<uint16_t>(event.parameterCount),
                        passModes.data(), typeNames.data(), argumentNames.data(), areArrays.data(),
                        0) != ob_vtable_id::none;
}

}   // namespace

// isReserved is asked before the list, and context is called only when there is an isReserved to
// use its answer.
void KZROI_ConvertIfKeyWord(std::string* name, int32_t (*isReserved)(void* context, const char* word),
                            void* (*context)()) {
    const bool isTaken =
        (isReserved && isReserved(context ? context() : nullptr, name->c_str())) ||
        std::ranges::any_of(taken_names, [&](const char* taken) { return _stricmp(taken, name->c_str()) == 0; });
    if (!isTaken) return;
    withinMemory(int32_t{E_OUTOFMEMORY}, [&] {         // else the name stays
        name->insert(0, platform::findString(8042));   // OCX_
        return S_OK;
    });
}

Counted<ITypeInfo> ole::eventsOf(ITypeInfo* type) {
    constexpr int32_t of_events = IMPLTYPEFLAG_FDEFAULT | IMPLTYPEFLAG_FSOURCE;
    const TYPEATTR* attributes = nullptr;
    Counted<ITypeInfo> events;
    if (type->GetTypeAttr(&attributes) < 0) return events;
    // Stops at the first interface that can be fetched; one whose description fails is passed over
    // and the search goes on.
    for (uint32_t i = 0; !events && i < attributes->implementedCount; ++i) {
        int32_t flags = 0;
        uint32_t reference = 0;
        // Both flags must be set. The default interface alone (1) is the one that clients call,
        // and a source alone (2) is a further set of events; only 3, with or without other flags,
        // will do.
        if (type->GetImplTypeFlags(i, &flags) >= 0 && (flags & of_events) == of_events &&
            type->GetRefTypeOfImplType(i, &reference) >= 0)
            type->GetRefTypeInfo(reference, events.out());
    }
    return events;
}

bool ole::declareSourceEvents(obThis* session, uint32_t type, const char* classId) {
    Counted<ITypeLib> library;
    Counted<ITypeInfo> described;
    GUID id = IID_NULL;
    if (!session || KZOLE_LoadTypeLibOfClass(classId, library.out()) < 0) return false;
    CLSIDFromString(platform::embedding::wideText(classId).c_str(), &id);
    if (library->GetTypeInfoOfGuid(id, described.out()) < 0) return false;
    const Counted<ITypeInfo> events = eventsOf(described.get());
    const TYPEATTR* members = nullptr;
    bool areDeclared = true;
    // A class that names no interface for events has nothing to declare, and that counts as
    // success.
    if (!events || events->GetTypeAttr(&members) < 0) return areDeclared;
    for (uint32_t i = 0; i < members->functionCount; ++i) {
        const FUNCDESC* event = nullptr;
        // One failure makes the result false for good, but the loop goes on, so the remaining
        // events are still declared.
        areDeclared &=
            events->GetFuncDesc(i, &event) >= 0 && declare(session, ob_group_class_id::of(type), events.get(), *event);
    }
    return areDeclared;
}
