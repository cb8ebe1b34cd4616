// Reading and writing the files of type libraries.

#include "platform/components/type_library_text.h"

#include <charconv>
#include <fstream>
#include <sstream>

#include "platform/components.h"
#include "platform/path.h"

using namespace platform;

namespace {

using Type = TypeLibrary::Type;
using Member = TypeLibrary::Member;
using Element = TypeLibrary::Element;

// Empty for those that no description has by themselves.
constexpr const char* nameOf(VARTYPE type) {
    switch (static_cast<AutomationType>(type)) {
    case VT_VOID: return "void";
    case VT_I1: return "tiny";
    case VT_UI1: return "byte";
    case VT_I2: return "short";
    case VT_UI2: return "ushort";
    case VT_I4: return "long";
    case VT_UI4: return "ulong";
    case VT_I8: return "huge";
    case VT_UI8: return "uhuge";
    case VT_INT: return "int";
    case VT_UINT: return "uint";
    case VT_R4: return "real";
    case VT_R8: return "double";
    case VT_CY: return "currency";
    case VT_DECIMAL: return "decimal";
    case VT_DATE: return "date";
    case VT_BSTR: return "text";
    case VT_BOOL: return "boolean";
    case VT_VARIANT: return "any";
    case VT_DISPATCH: return "object";
    case VT_UNKNOWN: return "unknown";
    case VT_ERROR: return "error";
    case VT_HRESULT: return "result";
    case VT_STORAGE: return "storage";
    case VT_STREAM: return "stream";
    case VT_NULL: return "null";
    case VT_EMPTY: return "empty";
    case VT_BLOB: return "blob";
    case VT_LPSTR: return "characters";
    case VT_LPWSTR: return "wcharacters";
    case VT_PTR:
    case VT_SAFEARRAY:
    case VT_CARRAY:
    case VT_USERDEFINED:
    case VT_FILETIME:
    case VT_STREAMED_OBJECT:
    case VT_STORED_OBJECT:
    case VT_BLOB_OBJECT:
    case VT_CLSID: break;
    }
    return "";
}
constexpr struct {
    VARTYPE wrapper;
    const char* sign;
} wrappers[] = {{VT_PTR, "*"}, {VT_SAFEARRAY, "[]"}, {VT_CARRAY, "[fixed]"}};
constexpr struct {
    uint16_t flag;
    const char* word;
} parameter_flags[] = {
    {PARAMFLAG_FIN, "in"}, {PARAMFLAG_FOUT, "out"}, {PARAMFLAG_FRETVAL, "retval"}, {PARAMFLAG_FOPT, "optional"}};
constexpr const char* type_kinds[] = {"enum", "record", "module", "interface", "dispatch", "class", "alias", "union"};
constexpr struct {
    uint16_t kind;
    const char* word;
} member_kinds[] = {{DISPATCH_METHOD, "method"},
                    {DISPATCH_PROPERTYGET, "get"},
                    {DISPATCH_PROPERTYPUT, "put"},
                    {DISPATCH_PROPERTYPUTREF, "putref"},
                    {0, "variable"}};

// ---- writing

std::string inOneLine(std::string text) {
    for (char& character : text)
        if (character == '\r' || character == '\n') character = ' ';
    return text;
}

std::string nameOf(const Element& element) {
    std::string name = element.type == VT_USERDEFINED ? element.named : nameOf(element.type);
    for (const auto& [wrapper, sign] : wrappers)
        if (element.wrapper == wrapper) name += sign;
    return name;
}

std::string shown(const Element& element) {
    std::string text;
    for (const auto& [flag, word] : parameter_flags)
        if (element.flags & flag) text += std::string(word) + " ";
    text += nameOf(element);
    return element.name.empty() ? text : text + " " + element.name;
}

void writeNotes(std::ostream& out, const char* indent, const TypeLibrary::Notes& notes) {
    if (!notes.text.empty()) out << indent << "text " << inOneLine(notes.text) << "\n";
    if (notes.helpContext || !notes.helpFile.empty())
        out << indent << "help " << notes.helpContext << " " << inOneLine(notes.helpFile) << "\n";
}

void writeMember(std::ostream& out, const Type& type, const Member& member) {
    if (type.kind == TKIND_ENUM) {
        out << "   value " << member.value << " " << member.notes.name << "\n";
        return;
    }
    for (const auto& [kind, word] : member_kinds)
        if (kind == member.kind) out << "   " << word;
    out << (member.isHidden ? " hidden " : " ") << member.id << " " << nameOf(member.result) << " "
        << member.notes.name;
    if (member.kind) {
        out << " (";
        for (size_t i = 0; i < member.parameters.size(); ++i) out << (i ? ", " : "") << shown(member.parameters[i]);
        out << ")";
    }
    out << "\n";
    writeNotes(out, "      ", member.notes);
}

// ---- reading

// The words of a line. Failure stays.
class Words {
public:
    explicit Words(const std::string& line) : stream_(line) {}

    std::string next() {
        std::string word;
        isGood_ = isGood_ && stream_ >> word;
        return word;
    }
    bool take(const std::string& word) {
        const std::streampos before = stream_.tellg();
        std::string found;
        if (stream_ >> found && found == word) return true;
        stream_.clear();
        stream_.seekg(before);
        return false;
    }
    std::string rest() {
        std::string text;
        std::getline(stream_ >> std::ws, text);
        return text;
    }
    template <class Number>
    Number number() {
        const std::string word = next();
        Number value = 0;
        const auto [end, error] = std::from_chars(word.data(), word.data() + word.size(), value);
        isGood_ = isGood_ && error == std::errc() && end == word.data() + word.size();
        return value;
    }
    GUID id() {
        const BSTR text = SysAllocStringUtf8(next().c_str());
        GUID id;
        isGood_ = CLSIDFromString(text, &id) >= 0 && isGood_;
        SysFreeString(text);
        return id;
    }
    Element element() {
        Element element;
        for (bool isFlag = true; isFlag;) {
            isFlag = false;
            for (const auto& [flag, word] : parameter_flags)
                if (take(word)) {
                    element.flags |= flag;
                    isFlag = true;
                }
        }
        std::string name = next();
        for (const auto& [wrapper, sign] : wrappers)
            if (name.ends_with(sign)) {
                element.wrapper = wrapper;
                name.resize(name.size() - std::string_view(sign).size());
                break;
            }
        element.type = VT_USERDEFINED;
        element.named = name;
        for (VARTYPE type = 0; type <= VT_CLSID && !name.empty(); ++type)
            if (name == nameOf(type)) element.type = type;
        if (element.type != VT_USERDEFINED) element.named.clear();
        return element;
    }
    bool isGood() const { return isGood_; }

private:
    std::istringstream stream_;
    bool isGood_ = true;
};

class Reader {
public:
    explicit Reader(TypeLibrary& out) : out_(out), notes_(&out.notes) {}

    bool readLine(const std::string& line) {
        Words words(line);
        const std::string first = words.next();
        if (!words.isGood()) return true;   // an empty one
        if (first == "text") {
            notes_->text = words.rest();
            return true;
        }
        if (first == "help") {
            notes_->helpContext = words.number<uint32_t>();
            notes_->helpFile = words.rest();
            return words.isGood();
        }
        if (!hasHead_) return hasHead_ = first == "library" && readHead(words);
        for (size_t kind = 0; kind < std::size(type_kinds); ++kind)
            if (first == type_kinds[kind]) return readType(words, static_cast<TYPEKIND>(kind));
        return !out_.types.empty() && readMember(first, words, out_.types.back());
    }
    bool isDone() const { return hasHead_; }

private:
    bool readHead(Words& words) {
        out_.notes.name = words.next();
        out_.id = words.id();
        const std::string version = words.next();
        const size_t point = version.find('.');
        if (point == version.npos) return false;
        Words major(version.substr(0, point)), minor(version.substr(point + 1));
        out_.major = major.number<uint16_t>();
        out_.minor = minor.number<uint16_t>();
        if (words.take("language")) out_.language = words.number<LCID>();
        return words.isGood() && major.isGood() && minor.isGood();
    }

    bool readType(Words& words, TYPEKIND kind) {
        Type& type = out_.types.emplace_back();
        type.kind = kind;
        type.notes.name = words.next();
        type.id = words.id();
        if (kind == TKIND_ALIAS) type.alias = words.element();
        notes_ = &type.notes;
        return words.isGood();
    }

    bool readMember(const std::string& first, Words& words, Type& type) {
        if (first == "implements") {
            TypeLibrary::Implemented& implemented = type.implemented.emplace_back();
            implemented.name = words.next();
            if (words.take("default")) implemented.flags |= IMPLTYPEFLAG_FDEFAULT;
            if (words.take("source")) implemented.flags |= IMPLTYPEFLAG_FSOURCE;
            return words.isGood();
        }
        Member& member = type.members.emplace_back();
        notes_ = &member.notes;
        if (first == "value") {
            member.id = static_cast<DISPID>(type.members.size());
            member.value = words.number<int32_t>();
            member.result.type = VT_I4;
            member.notes.name = words.next();
            return words.isGood();
        }
        bool isKnown = false;
        for (const auto& [kind, word] : member_kinds)
            if (first == word) {
                member.kind = kind;
                isKnown = true;
            }
        member.isHidden = words.take("hidden");
        member.id = words.number<DISPID>();
        member.result = words.element();
        member.notes.name = words.next();
        return isKnown && words.isGood() && (!member.kind || readParameters(words.rest(), member));
    }

    static bool readParameters(const std::string& text, Member& member) {
        if (!text.starts_with('(') || !text.ends_with(')')) return false;
        std::istringstream all(text.substr(1, text.size() - 2));
        for (std::string one; std::getline(all, one, ',');) {
            Words words(one);
            member.parameters.push_back(words.element());
            member.parameters.back().name = words.rest();
            if (!words.isGood()) return false;
        }
        return true;
    }

    TypeLibrary& out_;
    TypeLibrary::Notes* notes_;   // of what was read last
    bool hasHead_ = false;
};

}   // namespace

bool platform::readTypeLibrary(std::istream& text, TypeLibrary* out) {
    Reader reader(*out);
    for (std::string line; std::getline(text, line);)
        if (!reader.readLine(line)) return false;
    return reader.isDone();
}

HRESULT platform::saveTypeLibrary(const TypeLibrary& library, const std::string& path) {
    return withinMemory([&] {
        std::ofstream out(hostPath(path));
        out << "library " << library.notes.name << " " << idText(library.id) << " " << library.major << "."
            << library.minor;
        if (library.language) out << " language " << library.language;
        out << "\n";
        writeNotes(out, "", library.notes);
        for (const Type& type : library.types) {
            out << "\n" << type_kinds[type.kind] << " " << type.notes.name << " " << idText(type.id);
            if (type.kind == TKIND_ALIAS) out << " " << nameOf(type.alias);
            out << "\n";
            writeNotes(out, "   ", type.notes);
            for (const auto& [name, flags] : type.implemented)
                out << "   implements " << name << (flags & IMPLTYPEFLAG_FDEFAULT ? " default" : "")
                    << (flags & IMPLTYPEFLAG_FSOURCE ? " source" : "") << "\n";
            for (const Member& member : type.members) writeMember(out, type, member);
        }
        out.close();
        return out ? S_OK : E_ACCESSDENIED;
    });
}
