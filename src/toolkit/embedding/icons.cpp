// Objects as icons: a metafile with the icon, its label below, and where the icon came from, so that a dialog can offer it again.
//
// The comment "IconOnly" stands between icon and label; behind the label follow the file and the icon's number in it.

#include <algorithm>
#include <cstdlib>
#include <string>

#include "platform/components.h"
#include "toolkit/contexts.h"
#include "toolkit/embedding/pictures.h"
#include "toolkit/embedding/texts.h"
#include "toolkit/font.h"
#include "toolkit/pictures.h"
#include "toolkit/window.h"

using namespace platform;

namespace {

// Counted in widths of an icon: where SM_CXICON is 32, a label is broken into lines at 96 pixels.
constexpr int32_t widest_in_icons = 3;   // a label that is wider gets several lines
// Measuring and drawing share these flags, so that lines break at the same places in both.
// DT_NOPREFIX keeps an ampersand in a label as a character.
constexpr uint32_t label_format = DT_CENTER | DT_WORDBREAK | DT_NOPREFIX;

struct IconPlace {
    std::string file;
    int32_t index = 0;
};
// The last comma splits the text, so one within the path stays in the file: "C:\a,b.dll,-3" gives
// "C:\a,b.dll" and -3. Without a comma, substr takes npos as "to the end", and the whole text is
// the file with index 0.
IconPlace iconOfClass(const std::string& path) {   // "file,index"
    const std::string text = classesText(path + "\\DefaultIcon");
    const size_t comma = text.find_last_of(',');
    return {text.substr(0, comma), comma == text.npos ? 0 : std::atoi(&text[comma + 1])};
}

// With no file, or one that gives no icon, the system's application icon is drawn, but file and
// index are still recorded as they were asked for.
HGLOBAL pictureOfIcon(const IconPlace& place, const std::u16string& label) {
    HICON icon = 0;
    if (!place.file.empty()) ExtractIconExA(place.file.c_str(), place.index, &icon, nullptr);
    const BSTR file = SysAllocStringUtf8(place.file.c_str());
    const HGLOBAL picture = OleMetafilePictFromIconAndLabel(icon ? icon : systemIcon(IDI_APPLICATION), label.c_str(),
                                                            file, static_cast<uint32_t>(place.index));
    SysFreeString(file);
    // Just the extracted icon belongs to this function; the system's icon is shared and must not
    // be destroyed.
    if (icon) DestroyIcon(icon);
    return picture;
}

// Takes over the text and frees it, so the caller must not use it afterwards; null gives an empty
// text.
std::u16string takeText(BSTR text) {
    std::u16string taken = text ? text : u"";
    SysFreeString(text);
    return taken;
}

std::u16string typeOf(const GUID& classId) {
    BSTR type = nullptr;
    OleRegGetUserType(classId, USERCLASSTYPE_SHORT, &type);
    return takeText(type);
}

}   // namespace

HGLOBAL OleMetafilePictFromIconAndLabel(HICON icon, const char16_t* label, const char16_t* file, uint32_t index) {
    if (!icon) return 0;
    return withinMemory(HGLOBAL{0}, [&] {
        const std::string text = embedding::utf8Text(label), source = embedding::utf8Text(file);
        const int32_t iconWidth = GetSystemMetrics(SM_CXICON), iconHeight = GetSystemMetrics(SM_CYICON);
        // DT_CALCRECT changes this from the widest allowed size to the measured one. Without a
        // label it stays 96 by 0 for an icon of 32, which is why the width below is then not taken
        // from it.
        RECT below{0, 0, iconWidth * widest_in_icons, 0};
        if (!text.empty())
            DrawTextA(Measuring(0, GetStockObject(DEFAULT_GUI_FONT)), text.c_str(), -1, &below,
                      label_format | DT_CALCRECT);
        // An icon of 32 by 32 and a label of 50 by 13 give 50 by 45, with the icon drawn at (50 -
        // 32) / 2 = 9.
        const int32_t width = std::max(text.empty() ? 0 : below.width(), iconWidth),
                      height = iconHeight + below.height();

        const HDC recording = CreateMetaFile(nullptr);
        SetWindowOrgEx(recording, 0, 0, nullptr);
        SetWindowExtEx(recording, width, height, nullptr);
        DrawIcon(recording, (width - iconWidth) / 2, 0, icon);
        addComment(recording, "IconOnly");
        if (!text.empty()) {
            SelectObject(recording, GetStockObject(DEFAULT_GUI_FONT));
            SetBkMode(recording, TRANSPARENT);
            RECT place{0, iconHeight, width, height};
            DrawTextA(recording, text.c_str(), -1, &place, label_format | DT_NOCLIP);
        }
        // File and index are recorded even without a label, so that their order behind "IconOnly"
        // stays the same.
        addComment(recording, source);
        addComment(recording, std::to_string(index));
        return embedding::Picture(CloseMetaFile(recording), embedding::unitsOf({width, height})).block();
    });
}

HGLOBAL OleGetIconOfClass(const GUID& classId, const char16_t* label, int32_t useTypeAsLabel) {
    return withinMemory(HGLOBAL{0}, [&] {
        // A label that is given wins over the type's name, even an empty one; only null lets
        // useTypeAsLabel decide.
        const std::u16string text = label ? label : useTypeAsLabel ? typeOf(classId) : u"";
        return pictureOfIcon(iconOfClass("CLSID\\" + idText(classId)), text);
    });
}

HGLOBAL OleGetIconOfFile(const char16_t* file, int32_t useFileAsLabel) {
    if (!file) return 0;
    return withinMemory(HGLOBAL{0}, [&] {
        const std::u16string path = file;
        // For a name without a folder, npos + 1 is 0, and the whole name is the label.
        const std::u16string label = useFileAsLabel ? path.substr(path.find_last_of(u"\\/") + 1) : u"";
        GUID classId;
        IconPlace place;
        if (GetClassFile(file, &classId) >= 0) place = iconOfClass("CLSID\\" + idText(classId));
        // Comes after the class's icon because it replaces it: an icon file shows its own picture.
        if (const std::string own = embedding::utf8Text(file); own.ends_with(".ico")) place = {own, 0};
        return pictureOfIcon(place, label);
    });
}
