// What a class tells of itself, so that others find it and know its members: the text of a type library, and entries in the registry.
//
// The text is made of the same tables by which the members and events are called. It lies in no file: the registry names the module,
// which answers as `DllGetTypeLib`. A module with such classes has one line:
//
//     KZ_CLASSES(Calendar, Clock)
//
// To be known on a machine, its `DllRegisterServer` is called once, by "Insert Object" or by a script.

#pragma once

#include "velmorandine/automation_objects.h"

// ---- functions of the run time

// A type library from its text: that of type libraries in files.
KZ_API HRESULT LoadTypeLibText(const char* text, ITypeLib** out);

struct CLASSENTRY {
    const char* name;    // "Samples.Calendar"
    const char* title;   // what people read
    GUID id;
    GUID library;           // of the module's classes
    uint32_t status;        // OLEMISC_…
    int32_t isControl;      // else others only drive it
    const void* inModule;   // any address in the module that has the class
};
KZ_API HRESULT EnterClassOfModule(const CLASSENTRY* entry);    // in the registry
KZ_API HRESULT RemoveClassOfModule(const CLASSENTRY* entry);   // when another module has entered it since, it stays

// What modules export for these.
using DllGetTypeLibFunction = HRESULT(ITypeLib** out);
using DllRegisterServerFunction = HRESULT();

namespace automation {

// ---- what a class says

struct ClassDescription {
    const char* name;        // by which scripts and windows find it: "Samples.Calendar"
    const char* title;       // what people read
    GUID id;                 // one of its own, from `uuidgen`
    uint32_t status = 0;     // OLEMISC_…, when it is a control
    GUID kindOfValue = {};   // of the default property: GUID_OPTIONVALUEEXCLUSIVE, GUID_TRISTATE, or none
};

struct EventDescription {
    const char* name;
    const char* const* parameterNames;
    const Signature* signature;
    DISPID id;   // 0: its place in the list, from 1
};
inline DISPID idOf(std::span<const EventDescription> all, size_t index) {
    return all[index].id ? all[index].id : static_cast<DISPID>(index) + 1;
}

// The ids of what belongs to a class come from its own: `uuidgen` never makes these.
constexpr GUID idBeside(GUID id, uint16_t number) {
    id.data3 = static_cast<uint16_t>((id.data3 & 0x0FFF) | number << 12);
    return id;
}
constexpr GUID libraryIdOf(const GUID& id) {
    return idBeside(id, 0xC);
}
constexpr GUID membersIdOf(const GUID& id) {
    return idBeside(id, 0xD);
}
constexpr GUID eventsIdOf(const GUID& id) {
    return idBeside(id, 0xE);
}

// ---- the text

inline std::string textOf(const GUID& id) {
    BSTR text = nullptr;
    check(StringFromCLSID(id, &text));
    const std::string result = textOf(text);
    SysFreeString(text);
    return result;
}

inline std::string typeText(VARTYPE type) {
    constexpr struct {
        VARTYPE type;
        const char* text;
    } all[] = {{VT_VOID, "void"}, {VT_I1, "tiny"},   {VT_UI1, "byte"},  {VT_I2, "short"},     {VT_UI2, "ushort"},
               {VT_I4, "long"},   {VT_UI4, "ulong"}, {VT_I8, "huge"},   {VT_UI8, "uhuge"},    {VT_R4, "real"},
               {VT_R8, "double"}, {VT_DATE, "date"}, {VT_BSTR, "text"}, {VT_BOOL, "boolean"}, {VT_DISPATCH, "object"}};
    std::string text = "any";
    for (const auto& [known, name] : all)
        if ((type & VT_TYPEMASK) == known) text = name;
    return type & VT_ARRAY ? text + "[]" : text;
}

// In parentheses. What has no name is called by its number.
inline std::string parametersText(const Signature& signature, const char* const* names, const std::string& newValue) {
    std::string text;
    for (uint32_t i = 0; i < signature.count; ++i) {
        const auto [type, flags] = signature.parameters[i];
        const bool isVariable = flags & PARAMFLAG_FOUT, isReference = isVariable && !(type & VT_ARRAY);
        text += (text.empty() ? "" : ", ") + std::string("in ") + (isVariable ? "out " : "") +
                (flags & PARAMFLAG_FOPT ? "optional " : "") + typeText(type) + (isReference ? "* " : " ") +
                (names ? names[i] : "value" + std::to_string(i + 1));
    }
    if (!newValue.empty()) text += (text.empty() ? "in " : ", in ") + newValue + " value";
    return " (" + text + ")\n";
}

template <class Kind>
std::span<const EventDescription> eventsOf() {
    if constexpr (requires { Kind::events(); })
        return Kind::events();
    else
        return {};
}

// The types of one class: its members, its events, and the class itself, under the last part of its name.
template <class Kind>
std::string typesText() {
    const ClassDescription& about = Kind::about;
    const std::string whole = about.name, name = whole.substr(whole.rfind('.') + 1);
    std::string text;
    const bool hasKind = about.kindOfValue != IID_NULL;
    const std::span<const Member> members = Kind::members();
    if (hasKind)
        for (const Member& member : members)
            if (member.isDefault && member.signature)
                text += "alias " + name + "Value " + textOf(about.kindOfValue) + " " +
                        typeText(member.signature->result) + "\n";
    text += "dispatch D" + name + " " + textOf(membersIdOf(about.id)) + "\n";
    for (size_t i = 0; i < members.size(); ++i) {
        const Member& member = members[i];
        if (!member.signature) continue;
        const std::string result = hasKind && member.isDefault ? name + "Value" : typeText(member.signature->result);
        const std::string head = " " + std::to_string(idOf(members, i)) + " ";
        const std::string tail = " " + std::string(member.name);
        text += (member.get ? "   get" : "   method") + head + result + tail +
                parametersText(*member.signature, nullptr, "");
        if (member.put) text += "   put" + head + "void" + tail + parametersText(*member.signature, nullptr, result);
    }
    const std::span<const EventDescription> events = eventsOf<Kind>();
    if (!events.empty()) text += "dispatch " + name + "Events " + textOf(eventsIdOf(about.id)) + "\n";
    for (size_t i = 0; i < events.size(); ++i)
        text += "   method " + std::to_string(idOf(events, i)) + " " + typeText(events[i].signature->result) + " " +
                events[i].name + parametersText(*events[i].signature, events[i].parameterNames, "");
    text += "class " + name + " " + textOf(about.id) + "\n   text " + about.title + "\n   implements D" + name +
            " default\n";
    if (!events.empty()) text += "   implements " + name + "Events default source\n";
    return text;
}

// ---- a module with such classes

template <class First, class... Others>
class Module {
public:
    static HRESULT giveTypes(ITypeLib** out) {
        if (!out) return E_POINTER;
        *out = nullptr;
        try {
            const std::string name = First::about.name;
            const std::string text = "library " + name.substr(0, name.find('.')) + " " +
                                     textOf(libraryIdOf(First::about.id)) + " 1.0\n" +
                                     (typesText<First>() + ... + typesText<Others>());
            return LoadTypeLibText(text.c_str(), out);
        } catch (const std::exception&) {
            return E_OUTOFMEMORY;
        }
    }
    static HRESULT giveFactory(const GUID& classId, const GUID& id, void** out) {
        if (!out) return E_POINTER;
        *out = nullptr;
        HRESULT result = CLASS_E_CLASSNOTAVAILABLE;
        const auto tryOne = [&]<class Kind>(Kind*) {
            if (Kind::about.id == classId) result = automation::giveFactory<Kind>(id, out);
        };
        tryOne(static_cast<First*>(nullptr));
        (tryOne(static_cast<Others*>(nullptr)), ...);
        return result;
    }
    // For all classes; the first failure.
    static HRESULT enter(HRESULT (*with)(const CLASSENTRY*)) {
        HRESULT result = S_OK;
        const auto enterOne = [&](const ClassDescription& about, bool isControl) {
            static const char place = 0;
            const CLASSENTRY entry = {about.name,   about.title, about.id, libraryIdOf(First::about.id),
                                      about.status, isControl,   &place};
            if (result >= 0) result = with(&entry);
        };
        enterOne(First::about, isControl<First>);
        (enterOne(Others::about, isControl<Others>), ...);
        return result;
    }

private:
    template <class Kind>
    static constexpr bool isControl = requires {
        Kind::is_control;
    };
};

}   // namespace automation

#define KZ_CLASSES(...)                                                                 \
    KZ_API HRESULT DllGetClassObject(const GUID& classId, const GUID& id, void** out) { \
        return automation::Module<__VA_ARGS__>::giveFactory(classId, id, out);          \
    }                                                                                   \
    KZ_API HRESULT DllGetTypeLib(ITypeLib** out) {                                      \
        return automation::Module<__VA_ARGS__>::giveTypes(out);                         \
    }                                                                                   \
    KZ_API HRESULT DllRegisterServer() {                                                \
        return automation::Module<__VA_ARGS__>::enter(EnterClassOfModule);              \
    }                                                                                   \
    KZ_API HRESULT DllUnregisterServer() {                                              \
        return automation::Module<__VA_ARGS__>::enter(RemoveClassOfModule);             \
    }                                                                                   \
    KZ_API const char OLESelfRegister = 1; /* "Insert Object" doesn't ask the person first */
