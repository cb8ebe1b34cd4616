#include "ole/delivered.h"

#include <span>
#include <string>

#include "foundation/process/attach.h"
#include "platform/components.h"
#include "platform/registry.h"

using namespace platform;

namespace {

struct DeliveredClass {
    const char* name;
    const char* versionedName;
    const char* description;
    const GUID& id;
    const char* module;        // null for what a running application offers
    bool isDocument = false;   // that windows embed
};
// Modules without folders are found beside the library.
constexpr DeliveredClass classes[] = {
    {"Velmorandine.Application", "Velmorandine.Application.8", "Velmorandine Automation", ole::application_class,
     "rari80.dll"},
    {"Excel.Application", "Excel.Application.8", "Spreadsheets", ole::sheets_class, "office80.dll"},
    {"Word.Application", "Word.Application.8", "Letters", ole::letters_class, "office80.dll"},
    {"Excel.Sheet", "Excel.Sheet.8", "Sheet", ole::sheet_document_class, "documents80.dll", true},
    {"Word.Document", "Word.Document.8", "Letter", ole::letter_document_class, "documents80.dll", true},
    {"Velmorandine.Access", "Velmorandine.Access.8", "Running Velmorandine", ole::application_access_class, nullptr},
    {"Velmorandine.RowscapeAccess", "Velmorandine.RowscapeAccess.8", "Running Rowscape", ole::rowscape_access_class,
     nullptr},
    {"Velmorandine.RichTextAccess", "Velmorandine.RichTextAccess.8", "Running rich text", ole::rich_text_access_class,
     nullptr},
};
// The classes of files, by their endings.
struct Ending {
    const char* ending;
    const char* name;
};
constexpr Ending endings[] = {{".xls", "Excel.Application"},
                              {".xlsx", "Excel.Application"},
                              {".csv", "Excel.Application"},
                              {".doc", "Word.Application"},
                              {".docx", "Word.Application"}};
// The same for files that become a part of a window.
constexpr Ending embedded[] = {{".ods\\Embedded", "Excel.Sheet.8"},   {".xls\\Embedded", "Excel.Sheet.8"},
                               {".xlsx\\Embedded", "Excel.Sheet.8"},  {".odt\\Embedded", "Word.Document.8"},
                               {".doc\\Embedded", "Word.Document.8"}, {".docx\\Embedded", "Word.Document.8"}};

// Of sheets from before 1997, which other programs still write.
constexpr GUID old_sheet_class = {0x00020810, 0x0000, 0x0000, {0xC0, 0, 0, 0, 0, 0, 0, 0x46}};

void enter(const std::string& path, const std::string& value) {
    storeText(OpenKey(HKEY_CLASSES_ROOT, path, OpenKey::creates), nullptr, value);
}

void enter(const DeliveredClass& delivered) {
    const std::string id = idText(delivered.id), place = "CLSID\\" + id;
    enter(place, delivered.description);
    enter(place + "\\ProgID", delivered.versionedName);
    enter(place + "\\VersionIndependentProgID", delivered.name);
    if (delivered.module) enter(place + "\\InProcServer32", delivered.module);
    for (const std::string name : {delivered.versionedName, delivered.name}) {
        enter(name, delivered.description);
        enter(name + "\\CLSID", id);
    }
    enter(std::string(delivered.name) + "\\CurVer", delivered.versionedName);
    if (!delivered.isDocument) return;
    enter(place + "\\Insertable", "");
    enter(place + "\\AuxUserType\\2", delivered.description);
    enter(place + "\\verb\\0", "&Edit,0,2");
    enter(place + "\\verb\\1", "&Open,0,2");
}

void enterMissing() {
    withinMemory([] {
        for (const DeliveredClass& delivered : classes)
            if (classesText(std::string(delivered.name) + "\\CLSID").empty()) enter(delivered);
        for (const auto& table : {std::span<const Ending>(endings), std::span<const Ending>(embedded)})
            for (const auto& [ending, name] : table)
                if (classesText(ending).empty()) enter(ending, name);
        const std::string newer = "CLSID\\" + idText(old_sheet_class) + "\\AutoConvertTo";
        if (classesText(newer).empty()) enter(newer, idText(ole::sheet_document_class));
        return S_OK;
    });
}

// Also for a program that has begun nothing yet.
const process::AttachStep deliver(process::AttachOrder::ole, [](HMODULE) {
    deliverClassesWith(enterMissing);
    return 1;
});

}   // namespace

void ole::enterDeliveredClasses() {
    static const bool once = (enterMissing(), true);
    (void)once;
}
