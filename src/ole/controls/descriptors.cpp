#include "ole/controls/descriptors.h"

#include <cstring>

#include "platform/components.h"
#include "platform/counted.h"
#include "platform/global.h"
#include "toolkit/embedding/texts.h"
#include "toolkit/user.h"

using platform::callOutside;
using platform::query;
using platform::embedding::utf8Text;
using platform::embedding::wideText;

namespace {

// The next text of a block of texts that each end with a zero; what lacks its end goes up to the end of the block.
std::u16string takeText(std::u16string_view* left) {
    const size_t end = std::min(left->find(u'\0'), left->size());
    std::u16string text(left->substr(0, end));
    left->remove_prefix(std::min(end + 1, left->size()));
    return text;
}

std::u16string blockText(HGLOBAL block) {
    const std::string bytes = platform::bytesOf(block);
    std::u16string text(bytes.size() / sizeof(char16_t), 0);
    std::memcpy(text.data(), bytes.data(), text.size() * sizeof(char16_t));
    return text;
}

HGLOBAL descriptorOf(const GUID& classId, const std::u16string& type, const std::u16string& source) {
    return KZOLE_MakeObjectDescriptor(classId, DVASPECT_CONTENT, {}, {}, 0, type.c_str(), source.c_str());
}

HGLOBAL descriptorOfLink(std::u16string_view texts) {
    const std::u16string name = takeText(&texts), document = takeText(&texts), item = takeText(&texts);
    GUID classId = IID_NULL;
    if (CLSIDFromProgID(name.c_str(), &classId) < 0) classId = IID_NULL;
    const std::u16string type = wideText(platform::classesText(utf8Text(name.c_str())));
    return descriptorOf(classId, type, type + u" " + document + u" " + item);
}

HGLOBAL descriptorOfFile(const std::string& file) {
    GUID classId = IID_NULL;
    if (GetClassFile(wideText(file).c_str(), &classId) < 0 && CLSIDFromProgID(u"Package", &classId) < 0)
        classId = IID_NULL;
    std::string type;
    KZOLE_GetUserTypeOfClass(classId, &type);
    return descriptorOf(classId, wideText(type), wideText(file));
}

std::u16string takeWide(BSTR text) {
    std::u16string taken(text ? text : u"");
    SysFreeString(text);
    return taken;
}

}   // namespace

HGLOBAL KZOLE_MakeObjectDescriptor(const GUID& classId, uint32_t aspect, SIZE size, POINT point, uint32_t status,
                                   const char16_t* type, const char16_t* source) {
    return withinMemory(HGLOBAL{0}, [&] {
        platform::ObjectDescriptor descriptor{classId, aspect, size, point, status, type ? type : u"", u""};
        descriptor.source = source ? source : descriptor.type;
        return platform::makeObjectDescriptor(descriptor);
    });
}

// The block is the caller's alone: what belongs to the one who offers it is copied.
HGLOBAL KZOLE_GetDataInFormat(IDataObject* data, uint32_t format, uint32_t aspect, STGMEDIUM* medium) {
    if (!data || !medium) return 0;
    const uint32_t kind = format == CF_BITMAP ? TYMED_GDI : format == CF_METAFILEPICT ? TYMED_MFPICT : TYMED_HGLOBAL;
    const FORMATETC wanted{format, aspect, -1, kind};
    *medium = {};
    if (callOutside(E_UNEXPECTED, [&] { return data->GetData(&wanted, medium); }) < 0) return 0;
    if (medium->kind != kind || !medium->memory) {
        ReleaseStgMedium(medium);
        return 0;
    }
    if (medium->owner) {
        STGMEDIUM copy;
        const HRESULT result = OleDuplicateMedium(medium, format, &copy);
        ReleaseStgMedium(medium);
        if (result < 0) return 0;
        *medium = copy;
    }
    return medium->memory;
}

HGLOBAL KZOLE_GetObjectDescriptorData(IDataObject* data, STGMEDIUM* medium, uint32_t* format) {
    static const uint32_t formats[] = {RegisterClipboardFormatA("Object Descriptor"),
                                       RegisterClipboardFormatA("OwnerLink"), RegisterClipboardFormatA("FileName")};
    return withinMemory(HGLOBAL{0}, [&] {
        for (const uint32_t& offered : formats) {
            const HGLOBAL block = KZOLE_GetDataInFormat(data, offered, DVASPECT_CONTENT, medium);
            if (!block) continue;
            *format = offered;
            if (&offered == &formats[0]) {
                platform::ObjectDescriptor checked;
                if (platform::readObjectDescriptor(block, &checked)) return block;
                ReleaseStgMedium(medium);
                continue;
            }
            const HGLOBAL made = &offered == &formats[1] ? descriptorOfLink(blockText(block))
                                                         : descriptorOfFile(platform::bytesOf(block).c_str());
            ReleaseStgMedium(medium);
            medium->kind = made ? TYMED_HGLOBAL : TYMED_NULL;
            medium->memory = made;
            return made;
        }
        return HGLOBAL{0};
    });
}

HGLOBAL KZOLE_ObjectDescriptorFromOleObject(IUnknown* object, const char16_t* source, uint32_t aspect, POINT point,
                                            const SIZE* extent) {
    const auto own = query<IOleObject>(object);
    if (!own) return 0;
    return withinMemory(HGLOBAL{0}, [&] {
        const auto link = query<IOleLink>(object);
        const auto view = query<IViewObject>(object);
        GUID classId = IID_NULL;
        BSTR type = nullptr, file = nullptr, item = nullptr;
        uint32_t status = 0;
        SIZE size;
        callOutside(E_UNEXPECTED, [&] {
            if (own->GetUserClassID(&classId) < 0) classId = IID_NULL;
            own->GetUserType(USERCLASSTYPE_FULL, &type);
            if (own->GetMiscStatus(aspect, &status) < 0) status = 0;
            if (link) link->GetSource(&file, &item);
            if (extent || !view || view->GetExtent(aspect, &size) < 0) size = extent ? *extent : SIZE{};
            return S_OK;
        });
        std::u16string typeName = takeWide(type), from = takeWide(file);
        if (const std::u16string part = takeWide(item); !part.empty()) from += u"!" + part;
        if (link && !typeName.empty()) typeName = u"Linked " + typeName;
        return KZOLE_MakeObjectDescriptor(classId, aspect, size, point, status, typeName.c_str(),
                                          link && !from.empty() ? from.c_str() : source);
    });
}

uint32_t KZOLE_GetUserTypeOfClass(const GUID& classId, std::string* out) {
    return withinMemory(0u, [&] {
        *out = platform::classesText("CLSID\\" + platform::idText(classId));
        const auto length = static_cast<uint32_t>(out->size());
        if (!length) *out = "Unknown Type";
        return length;
    });
}

int32_t KZOLE_SameRectSize(const RECT& one, const RECT& other) {
    return one.width() == other.width() && one.height() == other.height() ? 0 : -1;
}
