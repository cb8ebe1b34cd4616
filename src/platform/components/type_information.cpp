// Type libraries as objects (type_library_text.cpp reads and writes their files).
//
// Each type information holds the whole library, whose records never change. The descriptions that it gives out lie there, too.

#include <algorithm>
#include <deque>
#include <fstream>
#include <memory>

#include "platform/components.h"
#include "platform/components/type_library_text.h"
#include "platform/counted.h"
#include "platform/module.h"
#include "platform/path.h"
#include "platform/text.h"

using namespace platform;

namespace {

struct Described {   // a type, as others see it
    TYPEATTR attributes = {};
    std::vector<FUNCDESC> functions;
    std::vector<const TypeLibrary::Member*> functionMembers;
    std::vector<VARDESC> variables;
    std::vector<const TypeLibrary::Member*> variableMembers;
};

class Library {
public:
    explicit Library(TypeLibrary library) : library_(std::move(library)) {
        for (const TypeLibrary::Type& type : library_.types) describe(type);
    }
    Library& operator=(Library&&) = delete;

    const TypeLibrary& record() const { return library_; }
    const Described& at(size_t index) const { return described_[index]; }
    uint32_t placeOf(const std::string& name) const {   // from 1, and 0 for none
        for (size_t i = 0; i < library_.types.size(); ++i)
            if (_stricmp(library_.types[i].notes.name.c_str(), name.c_str()) == 0) return static_cast<uint32_t>(i) + 1;
        return 0;
    }

private:
    ELEMDESC elementOf(const TypeLibrary::Element& element) {
        TYPEDESC type;
        type.type = element.type;
        if (element.type == VT_USERDEFINED) type.reference = placeOf(element.named);
        if (element.wrapper == VT_EMPTY) return {type, element.flags};
        const TYPEDESC& pointed = pointed_.emplace_back(type);
        TYPEDESC wrapped;
        wrapped.type = element.wrapper;
        wrapped.pointed = &pointed;
        return {wrapped, element.flags};
    }

    void describe(const TypeLibrary::Type& type) {
        Described& made = described_.emplace_back();
        for (const TypeLibrary::Member& member : type.members) {
            if (!member.kind) {
                made.variables.push_back({member.id, member.isHidden ? VARFLAG_FHIDDEN : uint16_t{0},
                                          elementOf(member.result), member.value});
                made.variableMembers.push_back(&member);
                continue;
            }
            std::vector<ELEMDESC>& parameters = parameters_.emplace_back();
            for (const TypeLibrary::Element& parameter : member.parameters) parameters.push_back(elementOf(parameter));
            made.functions.push_back({member.id, member.kind, member.isHidden ? FUNCFLAG_FHIDDEN : uint16_t{0},
                                      elementOf(member.result), parameters.data(),
                                      static_cast<uint32_t>(parameters.size())});
            made.functionMembers.push_back(&member);
        }
        made.attributes = {type.id,
                           type.kind,
                           static_cast<uint32_t>(made.functions.size()),
                           static_cast<uint32_t>(made.variables.size()),
                           static_cast<uint32_t>(type.implemented.size()),
                           elementOf(type.alias)};
    }

    const TypeLibrary library_;
    std::deque<Described> described_;
    std::deque<TYPEDESC> pointed_;
    std::deque<std::vector<ELEMDESC>> parameters_;
};
using SharedLibrary = std::shared_ptr<Library>;

HRESULT giveText(const std::string& text, BSTR* out) {
    if (!out) return S_OK;
    *out = text.empty() ? nullptr : SysAllocStringUtf8(text.c_str());
    return text.empty() || *out ? S_OK : E_OUTOFMEMORY;
}

HRESULT giveNotes(const TypeLibrary::Notes& notes, BSTR* name, BSTR* text, uint32_t* helpContext, BSTR* helpFile) {
    if (helpContext) *helpContext = notes.helpContext;
    const HRESULT results[] = {giveText(notes.name, name), giveText(notes.text, text),
                               giveText(notes.helpFile, helpFile)};
    return *std::min_element(std::begin(results), std::end(results));
}

template <class Record>
HRESULT giveRecord(const std::vector<Record>& records, uint32_t index, const Record** out) {
    if (!out) return E_INVALIDARG;
    *out = index < records.size() ? &records[index] : nullptr;
    return *out ? S_OK : TYPE_E_ELEMENTNOTFOUND;
}

class TypeInfo final : public CountedObject<TypeInfo, ITypeInfo> {
public:
    TypeInfo(SharedLibrary library, size_t index)
        : library_(std::move(library)), type_(library_->record().types[index]), described_(library_->at(index)) {}

    HRESULT GetTypeAttr(const TYPEATTR** out) override {
        if (!out) return E_INVALIDARG;
        *out = &described_.attributes;
        return S_OK;
    }
    HRESULT GetFuncDesc(uint32_t index, const FUNCDESC** out) override {
        return giveRecord(described_.functions, index, out);
    }
    HRESULT GetVarDesc(uint32_t index, const VARDESC** out) override {
        return giveRecord(described_.variables, index, out);
    }
    HRESULT GetNames(DISPID member, BSTR* names, uint32_t room, uint32_t* count) override {
        if (!names || !count) return E_INVALIDARG;
        *count = 0;
        const TypeLibrary::Member* found = find(member);
        if (!found) return TYPE_E_ELEMENTNOTFOUND;
        if (!room) return S_OK;
        HRESULT result = giveText(found->notes.name, &names[(*count)++]);
        for (size_t i = 0; result >= 0 && i < found->parameters.size() && *count < room; ++i)
            result = giveText(found->parameters[i].name, &names[(*count)++]);
        return result;
    }
    HRESULT GetRefTypeOfImplType(uint32_t index, uint32_t* reference) override {
        if (!reference) return E_INVALIDARG;
        *reference = index < type_.implemented.size() ? library_->placeOf(type_.implemented[index].name) : 0;
        return *reference ? S_OK : TYPE_E_ELEMENTNOTFOUND;
    }
    HRESULT GetImplTypeFlags(uint32_t index, int32_t* out) override {
        if (!out) return E_INVALIDARG;
        if (index >= type_.implemented.size()) return TYPE_E_ELEMENTNOTFOUND;
        *out = type_.implemented[index].flags;
        return S_OK;
    }
    HRESULT GetIDsOfNames(const char16_t* const* names, uint32_t count, DISPID* out) override {
        if (!names || !count || !out) return E_INVALIDARG;
        return withinMemory([&] {
            std::fill_n(out, count, DISPID_UNKNOWN);
            const std::string name = takeUtf8(SysAllocString(names[0]));
            for (const TypeLibrary::Member& member : type_.members)
                if (_stricmp(member.notes.name.c_str(), name.c_str()) == 0) {
                    out[0] = member.id;
                    return count > 1 ? DISP_E_UNKNOWNNAME : S_OK;
                }
            return DISP_E_UNKNOWNNAME;
        });
    }
    HRESULT GetDocumentation(DISPID member, BSTR* name, BSTR* text, uint32_t* helpContext, BSTR* helpFile) override {
        const TypeLibrary::Member* found = member == DISPID_UNKNOWN ? nullptr : find(member);
        if (!found && member != DISPID_UNKNOWN) return TYPE_E_ELEMENTNOTFOUND;
        return giveNotes(found ? found->notes : type_.notes, name, text, helpContext, helpFile);
    }
    HRESULT GetRefTypeInfo(uint32_t reference, ITypeInfo** out) override;
    HRESULT GetFuncIndexOfMemId(DISPID member, uint16_t invokeKind, uint32_t* out) override {
        if (!out) return E_INVALIDARG;
        const auto found = std::ranges::find_if(described_.functions, [&](const FUNCDESC& function) {
            return function.member == member && function.invokeKind & invokeKind;
        });
        if (found == described_.functions.end()) return TYPE_E_ELEMENTNOTFOUND;
        *out = static_cast<uint32_t>(found - described_.functions.begin());
        return S_OK;
    }

private:
    const TypeLibrary::Member* find(DISPID id) const {
        const auto found = std::ranges::find(type_.members, id, &TypeLibrary::Member::id);
        return found == type_.members.end() ? nullptr : &*found;
    }

    const SharedLibrary library_;
    const TypeLibrary::Type& type_;
    const Described& described_;
};

HRESULT giveType(const SharedLibrary& library, size_t index, ITypeInfo** out) {
    if (!out) return E_INVALIDARG;
    *out = nullptr;
    if (index >= library->record().types.size()) return TYPE_E_ELEMENTNOTFOUND;
    return withinMemory([&] {
        *out = new TypeInfo(library, index);
        return S_OK;
    });
}

HRESULT TypeInfo::GetRefTypeInfo(uint32_t reference, ITypeInfo** out) {
    return giveType(library_, size_t{reference} - 1, out);
}

class TypeLib final : public CountedObject<TypeLib, ITypeLib> {
public:
    explicit TypeLib(TypeLibrary library) : library_(std::make_shared<Library>(std::move(library))) {}

    uint32_t GetTypeInfoCount() override { return static_cast<uint32_t>(library_->record().types.size()); }
    HRESULT GetTypeInfo(uint32_t index, ITypeInfo** out) override { return giveType(library_, index, out); }
    HRESULT GetTypeInfoOfGuid(const GUID& type, ITypeInfo** out) override {
        const std::vector<TypeLibrary::Type>& types = library_->record().types;
        const auto found = std::ranges::find(types, type, &TypeLibrary::Type::id);
        return giveType(library_, static_cast<size_t>(found - types.begin()), out);
    }
    HRESULT GetDocumentation(BSTR* name, BSTR* text, uint32_t* helpContext, BSTR* helpFile) override {
        return giveNotes(library_->record().notes, name, text, helpContext, helpFile);
    }

private:
    const SharedLibrary library_;
};

// A name without a folder is that of a file beside the library.
std::string placeOf(const std::string& name) {
    return name.find_first_of("/\\") == name.npos ? libraryFolder() + name : name;
}

}   // namespace

HRESULT platform::openTypeLibrary(TypeLibrary library, ITypeLib** out) {
    if (!out) return E_INVALIDARG;
    *out = nullptr;
    return withinMemory([&] {
        *out = new TypeLib(std::move(library));
        return S_OK;
    });
}

HRESULT LoadTypeLib(const char16_t* path, ITypeLib** out) {
    if (!out) return E_INVALIDARG;
    *out = nullptr;
    return withinMemory([&] {
        const std::string place = placeOf(takeUtf8(SysAllocString(path)));
        constexpr std::string_view module_mark =
            "\x7F"
            "ELF";
        std::ifstream file(hostPath(place));
        std::string start(module_mark.size(), 0);
        file.read(start.data(), static_cast<std::streamsize>(start.size()));
        if (start == module_mark) return typeLibraryOfModule(place, out);
        file.clear();
        file.seekg(0);
        TypeLibrary library;
        if (!readTypeLibrary(file, &library)) return TYPE_E_CANTLOADLIBRARY;
        return openTypeLibrary(std::move(library), out);
    });
}

HRESULT LoadRegTypeLib(const GUID& library, uint16_t major, uint16_t minor, LCID language, ITypeLib** out) {
    if (!out) return E_INVALIDARG;
    *out = nullptr;
    return withinMemory([&] {
        const std::string key =
            "TypeLib\\" + idText(library) + "\\" + std::to_string(major) + "." + std::to_string(minor) + "\\";
        constexpr LCID primary_language = 0x3FF;
        std::string file;
        for (const LCID tried : {language, language & primary_language, LOCALE_NEUTRAL}) {
            char number[16];
            wsprintfA(number, "%X", tried);
            if (file.empty()) file = classesText(key + number + "\\Win32");
        }
        if (file.empty()) return TYPE_E_LIBNOTREGISTERED;
        const BSTR path = SysAllocStringUtf8(file.c_str());
        const HRESULT result = LoadTypeLib(path, out);
        SysFreeString(path);
        return result;
    });
}
