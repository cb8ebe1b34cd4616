#include "ole/server/class_description.h"

#include <fstream>

#include "objmgr/classes/member_lists.h"
#include "objmgr/instances/instances.h"
#include "objmgr/values/types.h"
#include "ole/value_types.h"
#include "platform/components.h"
#include "platform/path.h"
#include "platform/resources.h"
#include "platform/text.h"
#include "platform/type_library.h"
#include "toolkit/embedding/texts.h"

using namespace ole;
using platform::TypeLibrary;

namespace {

std::string text(uint32_t number) {
    return platform::findString(number);
}

std::string inOneLine(std::string name) {
    for (char& character : name)
        if (static_cast<uint8_t>(character) < ' ') character = ' ';
    return name;
}

// Lines of a registry script. A text in quotes may hold anything.
class Script {
public:
    explicit Script(std::ostream& out) : out_(out) {}

    void add(const std::string& characters) { out_ << characters; }
    void addKey(const std::string& path, const std::string& value) {
        constexpr uint32_t classes_root = 8050;
        out_ << text(classes_root) << inOneLine(path) << "]\r\n";
        addValue("@", value);
    }
    void addValue(const std::string& name, const std::string& value) {
        out_ << name << "=\"";
        for (const char character : value)
            if (character == '\n')
                out_ << "\\n";
            else if (character == '\r')
                out_ << "\\r";
            else
                out_ << (character == '"' || character == '\\' ? "\\" : "") << character;
        out_ << "\"\r\n";
    }

private:
    std::ostream& out_;
};

}   // namespace

int32_t KZOLE_GenGUID(char (&out)[40]) {
    constexpr int32_t no_id = -6272;
    out[0] = 0;
    GUID made;
    if (CoCreateGuid(&made) < 0) return no_id;
    return withinMemory(no_id, [&] {
        const std::string id = platform::idText(made);
        out[id.copy(out, sizeof out - 1)] = 0;
        return 0;
    });
}

int32_t ole::writeRegistryScript(const RegistryScript& script, const std::string& path) {
    constexpr int32_t not_created = -3, not_written = -4;
    const auto& [of, programName, libraries, isMachineCode] = script;
    std::ofstream file(platform::hostPath(path), std::ios::binary);
    if (!file) return not_created;
    const std::string version =
        programName + "." + std::to_string(of.major) + (of.minor > 0 ? "." + std::to_string(of.minor) : "");
    const std::string classes = text(8051) + "\\", key = classes + of.id + "\\";
    const std::string notInsertable = "\\" + text(8052), idOfName = "\\" + text(8051);

    Script out(file);
    out.add(text(8045) + inOneLine(programName) + text(8046) + inOneLine(of.id) + text(8047));
    out.addKey(programName, of.description);
    out.addKey(programName + idOfName, of.id);
    out.addKey(programName + "\\" + text(8054), version);
    out.addKey(programName + notInsertable, "");
    out.add(text(8048));
    out.addKey(text(8064) + "\\" + of.id, of.description);
    out.addKey(version, of.description);
    out.addKey(version + idOfName, of.id);
    out.addKey(version + notInsertable, "");
    out.add(text(8049));
    out.addKey(classes + of.id, of.description);
    out.addValue("\"" + text(8064) + "\"", of.id);
    out.addKey(key + text(8056), version);
    out.addKey(key + text(8057), programName);
    out.addKey(key + text(8058), "rari80.dll");
    out.addValue("\"ThreadingModel\"", "Apartment");
    out.addKey(key + text(8052), "");
    out.addKey(key + text(8053), "");
    out.addKey(key + text(8059), of.className);
    out.addKey(key + text(8060), libraries);
    out.addKey(key + text(8061), text(isMachineCode ? 8063 : 8062));
    file.close();
    return file ? 0 : not_written;
}

// ---- type libraries

namespace {

VARTYPE typeOf(const OB_DATA_NODE& cell) {
    const bool isItem = cell.isClassType() && cell.flags & cell_enum && !cell.isArray() && !cell.isReference();
    return isItem ? VARTYPE{VT_I2} : outgoingType(cell.type).type;   // of an enumeration: a number
}

// The members of the object, each by its number.
class Describer {
public:
    Describer(native::Subject& object, TypeLibrary::Type& out)
        : session_(object.session()), instance_(object.instance()), members_(*object.members()), out_(out) {}

    void addFields() {
        for (const OB_VAR_INFO& field : classes::listFields(session_, instance_, false)) {
            const int32_t number = members_.numberOf(field.name);
            const native::Member* member = members_.at(number);
            if (!member || !member->isField) continue;
            TypeLibrary::Element type = elementOf(field.value);
            if (field.value.isArray()) type.wrapper = VT_CARRAY;
            if (member->isReadable && !(member->hasAccessors && member->reader.empty()))
                add(field.name, number, DISPATCH_PROPERTYGET).result = type;
            if (member->isWritable && !(member->hasAccessors && member->writer.empty())) {
                type.flags = PARAMFLAG_FIN;
                add(field.name, number, DISPATCH_PROPERTYPUT).parameters.push_back(type);
            }
        }
    }

    bool addFunctions() {
        return native::eachRoutine(session_, instance_, [&](const RT_ROUTINE_INFO& info) {
            if (!info.isEvent && info.access == access_public && info.name) addFunction(info);
        });
    }

private:
    TypeLibrary::Member& add(const char* name, int32_t number, uint16_t kind) {
        TypeLibrary::Member& member = out_.members.emplace_back();
        member.notes.name = name;
        member.id = number;
        member.kind = kind;
        return member;
    }

    TypeLibrary::Element elementOf(const OB_DATA_NODE& cell) const {
        TypeLibrary::Element element;
        element.type = typeOf(cell);
        return element;
    }

    TypeLibrary::Element elementFor(ob_group_class_id type) const {   // of a single value
        OB_DATA_NODE cell = {};
        cell.type = type.handle;
        cell.flags = ot_default_node_flags(session_, type);
        return elementOf(cell);
    }

    void addFunction(const RT_ROUTINE_INFO& info) {
        const int32_t number = members_.numberOf(info.name);
        std::string name = info.name;
        int32_t overloads = 0;
        for (TypeLibrary::Member& known : out_.members) {
            if (known.kind != DISPATCH_METHOD || memberOf(known.id) != number) continue;
            // Callers find the first one by its name, and then the object chooses by what they pass.
            if (!overloads++)
                for (TypeLibrary::Element& parameter : known.parameters) parameter.type = VT_VARIANT;
        }
        if (overloads) name += "@" + std::to_string(out_.members.size());
        TypeLibrary::Member& member = add(name.c_str(), overloadOf(number, overloads), DISPATCH_METHOD);
        if (info.returnType) {
            member.result = elementFor({info.groupId, info.returnType});
            member.result.flags = PARAMFLAG_FRETVAL;
        }
        for (uint32_t i = 0; i < info.argumentCount; ++i) {
            const OB_DATA_NODE& argument = info.arguments[i];
            const bool isPlain = !argument.isReference() && !argument.isArray();
            TypeLibrary::Element parameter = isPlain ? elementFor({info.groupId, argument.type}) : elementOf(argument);
            parameter.name = info.argumentNames[i] ? info.argumentNames[i] : "";
            parameter.flags = PARAMFLAG_FIN;
            if (argument.isReference()) {
                parameter.flags |= PARAMFLAG_FOUT;
                parameter.wrapper = VT_PTR;
                if (argument.isArray()) parameter.type = VT_VARIANT;
            } else if (argument.isArray()) {
                parameter.wrapper = VT_SAFEARRAY;
            }
            member.parameters.push_back(parameter);
        }
    }

    obThis* session_;
    ob_obinst* instance_;
    const native::Members& members_;
    TypeLibrary::Type& out_;
};

bool readId(const std::string& id, GUID* out) {
    return CLSIDFromString(platform::embedding::wideText(id).c_str(), out) >= 0;
}

}   // namespace

int32_t ole::writeTypeLibrary(const TypeLibraryFile& file, native::Subject& object) {
    constexpr int32_t no_members = -201, bad_library_id = -6, not_saved = -13, no_guid = -17, bad_class_id = -18,
                      no_script = -36;
    const DescribedClass& of = file.of;
    TypeLibrary library;
    library.notes = {of.className, of.description, file.helpFile, file.helpContext};
    library.major = static_cast<uint16_t>(of.major);
    library.minor = static_cast<uint16_t>(of.minor);
    library.language = file.language;
    library.types.resize(2);
    TypeLibrary::Type &members = library.types[0], &type = library.types[1];
    if (!readId(file.id, &library.id)) return bad_library_id;
    if (!readId(of.id, &type.id)) return bad_class_id;
    if (CoCreateGuid(&members.id) < 0) return no_guid;
    members.notes.name = "D" + of.className;
    members.notes.text = type.notes.text = of.description;
    type.notes.name = of.className;
    type.kind = TKIND_COCLASS;
    type.implemented.push_back({members.notes.name, IMPLTYPEFLAG_FDEFAULT});
    if (!object.members()) return no_members;
    Describer describer(object, members);
    describer.addFields();
    if (!describer.addFunctions()) return no_members;
    if (platform::saveTypeLibrary(library, file.path) < 0) return not_saved;

    std::fstream script(platform::hostPath(file.registryScript),
                        std::ios::in | std::ios::out | std::ios::binary | std::ios::ate);
    if (!script) return no_script;
    const std::string version = std::to_string(library.major) + "." + std::to_string(library.minor);
    const std::string classKey = text(8051) + "\\" + of.id + "\\", key = text(8066) + "\\" + file.id + "\\" + version;
    char language[16];
    wsprintfA(language, "%X", file.language);
    Script out(script);
    out.add(text(8065));
    out.addKey(classKey + text(8066), file.id);
    out.addKey(classKey + "Version", version);
    out.addKey(key, text(8067) + of.description);
    out.addKey(key + "\\" + language + "\\" + text(8068), file.path);
    script.close();
    return script ? 0 : no_script;
}
