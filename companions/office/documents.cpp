#include "documents.h"

#include <fcntl.h>
#include <unistd.h>
#include <com/sun/star/beans/XPropertySet.hpp>
#include <com/sun/star/frame/XComponentLoader.hpp>
#include <com/sun/star/frame/XTitle.hpp>
#include <com/sun/star/lang/XServiceInfo.hpp>
#include <com/sun/star/util/XModifiable.hpp>
#include <com/sun/star/view/XPrintable.hpp>
#include <osl/file.hxx>

#include <algorithm>
#include <filesystem>

#include "page_setup.h"
#include "platform/path.h"

using namespace office;
using namespace com::sun::star;
namespace fs = std::filesystem;

namespace {

// What a file's ending tells of its format, or else the number that scripts have for it. The first one of each kind is the usual format.
constexpr struct {
    bool isSheet;
    const char* ending;
    int32_t number;
    const char* filter;
    bool isCopy = false;   // which the office can't read again
} formats[] = {
    {true, ".xlsx", 51, "Calc MS Excel 2007 XML"},
    {true, ".xls", 56, "MS Excel 97"},
    {true, ".csv", 6, "Text - txt - csv (StarCalc)"},
    {true, ".txt", -4158, "Text - txt - csv (StarCalc)"},
    {true, ".ods", 60, "calc8"},
    {true, ".html", 44, "HTML (StarCalc)"},
    {true, ".pdf", 57, "calc_pdf_Export", true},
    {false, ".docx", 12, "MS Word 2007 XML"},
    {false, ".docx", 16, "MS Word 2007 XML"},
    {false, ".doc", 0, "MS Word 97"},
    {false, ".rtf", 6, "Rich Text Format"},
    {false, ".txt", 2, "Text"},
    {false, ".odt", 23, "writer8"},
    {false, ".html", 8, "HTML (StarWriter)"},
    {false, ".pdf", 17, "writer_pdf_Export", true},
};

OUString addressOf(const OUString& path) {
    char full[4096];
    const rtl::OString text = rtl::OUStringToOString(path, RTL_TEXTENCODING_UTF8);
    const uint32_t length = GetFullPathNameA(text.getStr(), sizeof full, full, nullptr);
    std::string own(full, length < sizeof full ? length : 0);
    if (own.starts_with("C:")) own.erase(0, 2);   // drive C is the whole machine
    std::ranges::replace(own, '\\', '/');
    OUString address;
    osl::FileBase::getFileURLFromSystemPath(
        OUString(own.data(), static_cast<sal_Int32>(own.size()), RTL_TEXTENCODING_UTF8), address);
    return address;
}

// For the system: the office's own functions for files know only names in the encoding of the locale, which may be that of plain letters.
fs::path fileAt(const OUString& address) {
    OUString path;
    osl::FileBase::getSystemPathFromFileURL(address, path);
    return rtl::OUStringToOString(path, RTL_TEXTENCODING_UTF8).getStr();
}

OUString addressOfFile(const OUString& path) {
    const OUString address = addressOf(path);
    std::error_code none;
    if (!fs::exists(fileAt(address), none)) throw Refusal{DISP_E_EXCEPTION, "There is no file " + path + "."};
    return address;
}

// By its path or, while it has none, by its title: files in two folders may have the same title.
OUString fullName(Office& office, const Target& document) {
    const OUString folder = use(office, Any(document.object), "Path").get<OUString>();
    const OUString name = use(office, Any(document.object), "Name").get<OUString>();
    return folder.isEmpty() ? name : folder + "/" + name;
}

// Tried beforehand, since the office ends when it can't write into a folder, with all that others of its documents have. It would also
// make missing folders, and replace a file that nobody may change.
void expectWritable(const OUString& address, const OUString& path) {
    const fs::path file = fileAt(address);
    const int made = open(file.c_str(), O_WRONLY | O_CREAT | O_EXCL | O_CLOEXEC, 0666);
    const int there = made < 0 ? open(file.c_str(), O_WRONLY | O_CLOEXEC) : made;
    if (there < 0) throw Refusal{DISP_E_EXCEPTION, "The file " + path + " can't be written."};
    close(there);
    if (made >= 0) unlink(file.c_str());
}

bool isSheet(const Document& document) {
    return Reference<lang::XServiceInfo>(document, uno::UNO_QUERY_THROW)
        ->supportsService("com.sun.star.sheet.SpreadsheetDocument");
}

beans::PropertyValue property(const char* name, const Any& value) {
    return {OUString::createFromAscii(name), -1, value, beans::PropertyState_DIRECT_VALUE};
}

OUString numberOf(const Document& document) {
    return Reference<beans::XPropertySet>(document, uno::UNO_QUERY_THROW)
        ->getPropertyValue("RuntimeUID")
        .get<OUString>();
}

// 0 for a file that isn't there.
int64_t writtenAt(const OUString& address) {
    std::error_code missing;
    const auto time = fs::last_write_time(fileAt(address), missing);
    return missing ? 0 : time.time_since_epoch().count();
}

// Not for an office that a person sees: it asks by itself, and saves without our knowledge.
bool isAlone(const Office& office) {
    return office.isOwn() && !office.isVisible();
}

void saveTo(const Use& use, bool isCopy) {
    const OUString path = use.text(0);
    if (path.isEmpty()) throw Refusal{DISP_E_EXCEPTION, "The file has no name."};
    const Document document = documentOf(use.office, use.object);
    const size_t password = isSheet(document) ? 2 : 3;
    if (!use.text(password).isEmpty())
        throw Refusal{DISP_E_EXCEPTION, "Files can't be saved with a password."};   // not without one either
    const auto find = [&, kind = isSheet(document)](auto is) {
        return std::ranges::find_if(formats, [&](const auto& format) { return format.isSheet == kind && is(format); });
    };
    const auto* found = find([&](const auto& format) {
        return path.endsWithIgnoreAsciiCaseAsciiL(format.ending, static_cast<sal_Int32>(std::strlen(format.ending)));
    });
    if (found == std::end(formats))
        found = find([&](const auto& format) { return format.number == use.number(1, INT32_MAX); });
    if (found == std::end(formats)) found = find([](const auto&) { return true; });
    uno::Sequence<beans::PropertyValue> filter(1);
    filter.getArray()[0] = property("FilterName", Any(OUString::createFromAscii(found->filter)));
    if (found->isSheet && OUString::createFromAscii(found->filter).startsWith("Text")) {
        filter.realloc(2);   // commas, quotes, UTF-8: otherwise letters that Western Europe doesn't have become "?"
        filter.getArray()[1] = property("FilterOptions", Any(OUString("44,34,76,1,,0,false,true")));
    }
    const OUString address = addressOf(path), folder = address.copy(0, address.lastIndexOf('/'));
    std::error_code none;
    if (!fs::is_directory(fileAt(folder), none))
        throw Refusal{DISP_E_EXCEPTION, "There is no folder for " + path + "."};
    expectWritable(address, path);
    if (isCopy || found->isCopy || !use.office.isOwn())   // whoever has the office goes on with his own file
        document->storeToURL(address, filter);
    else
        document->storeAsURL(address, filter);
    if (!isCopy && !found->isCopy && isAlone(use.office)) use.office.written[numberOf(document)] = writtenAt(address);
}

// A file that is open already keeps the time of its first opening, as its document does.
Any opened(Office& office, const Any& result) {
    if (!isAlone(office)) return result;
    const Document document = documentOf(office, objectIn(result));
    office.written.emplace(numberOf(document), writtenAt(document->getLocation()));
    return result;
}

}   // namespace

Document office::documentOf(Office& office, const Target& object) {
    const OUString name = fullName(office, object);
    const auto all = office.desktop()->getComponents()->createEnumeration();
    while (all->hasMoreElements()) {
        const Any document = all->nextElement();
        const Document stored(document, uno::UNO_QUERY);
        const Reference<frame::XTitle> title(document, uno::UNO_QUERY);
        if (!stored.is() || !title.is()) continue;
        OUString path;
        if (stored->hasLocation())
            osl::FileBase::getSystemPathFromFileURL(stored->getLocation(), path);
        else
            path = title->getTitle();
        if (path == name) return stored;
    }
    throw Refusal{DISP_E_EXCEPTION, "The document isn't open."};
}

Document office::activeDocument(Office& office, const Target& object) {
    const char* name = office.kindOf(object).name.startsWith("Sw") ? "ActiveDocument" : "ActiveWorkbook";
    return documentOf(office, objectIn(use(office, use(office, Any(object.object), "Application"), name)));
}

Any office::open(Office& office, const Target& application, const OUString& path) {
    const char* collection = findMember(office, application, "Workbooks") ? "Workbooks" : "Documents";
    const Any address(addressOf(path));
    return opened(office, use(office, use(office, Any(application.object), collection), "Open", {&address, 1}));
}

void office::saveSeen(Office& office, const Target& object, bool endsTyping) {
    const Document document = documentOf(office, object);
    const Any frame(Reference<frame::XModel>(document, uno::UNO_QUERY_THROW)->getCurrentController()->getFrame()),
        dispatcher(office.create("com.sun.star.frame.DispatchHelper"));
    const beans::PropertyValue how = property("DontTerminateEdit", Any(!endsTyping));
    const auto carryOut = [&](const char* name) {
        const Any command[] = {frame, Any(OUString::createFromAscii(name)), Any(OUString()), Any(sal_Int32{0}),
                               Any(uno::Sequence(&how, 1))};
        use(office, dispatcher, "executeDispatch", command);
    };
    if (endsTyping && isSheet(document)) carryOut(".uno:Deselect");   // a cell that is being typed counts, too
    const Reference<util::XModifiable> changes(document, uno::UNO_QUERY_THROW);
    if (!changes->isModified()) return;
    carryOut(".uno:Save");
    if (changes->isModified()) throw Refusal{DISP_E_EXCEPTION, "The document can't be saved."};   // as on a full disk
}

bool office::quit(const Use& use) {
    return use.office.quit();
}

bool office::tellVisible(const Use& use) {
    *use.result <<= use.office.isVisible();
    return true;
}

bool office::show(const Use& use) {
    use.office.show(use.isTrue());
    return true;
}

bool office::tellUpdating(const Use& use) {
    *use.result <<= use.office.isUpdating;
    return true;
}

bool office::keepUpdating(const Use& use) {
    use.office.isUpdating = use.isTrue();
    return true;
}

bool office::openFile(const Use& use) {
    std::vector<Any> changed(use.arguments.begin(), use.arguments.end());
    if (!use.text(0).isEmpty()) changed[0] <<= addressOfFile(use.text(0));
    *use.result = opened(use.office, office::use(use.office, use.object, use.member, changed));
    use.office.hideNewWindows();
    return true;
}

bool office::add(const Use& use) {
    if (use.text(0).isEmpty()) {
        *use.result = use.asUsual();
        if (use.office.kindOf(use.object).name == "ScVbaWorkbooks") clearMargins(use.office, *use.result);
    } else {
        const beans::PropertyValue asTemplate = property("AsTemplate", Any(true));
        const Document made(
            Reference<frame::XComponentLoader>(use.office.desktop(), uno::UNO_QUERY_THROW)
                ->loadComponentFromURL(addressOfFile(use.text(0)), "_blank", 0, uno::Sequence(&asTemplate, 1)),
            uno::UNO_QUERY);
        if (!made.is()) throw Refusal{DISP_E_EXCEPTION, "The template can't be opened."};
        *use.result = office::use(use.office, office::use(use.office, use.self(), "Application"),
                                  isSheet(made) ? "ActiveWorkbook" : "ActiveDocument");
    }
    use.office.hideNewWindows();
    return true;
}

bool office::save(const Use& use) {
    if (const auto& file = use.office.windowFile) {
        // The window stores what has changed, and takes from the document itself whether anything has: so it mustn't count as saved.
        const Any path(*file);
        if (!file->isEmpty()) saveTo({use.office, use.object, use.member, use.name, {&path, 1}}, true);
        return true;
    }
    const Document document = documentOf(use.office, use.object);
    if (!document->hasLocation()) throw Refusal{DISP_E_EXCEPTION, "The document was never saved, so it needs a name."};
    const OUString address = document->getLocation();
    const OUString path = fullName(use.office, use.object);
    const auto known = isAlone(use.office) ? use.office.written.find(numberOf(document)) : use.office.written.end();
    const int64_t now = writtenAt(address);
    if (known != use.office.written.end() && now && now != known->second)
        throw Refusal{DISP_E_EXCEPTION, "Others have changed " + path + " since it was opened. SaveAs replaces it."};
    expectWritable(address, path);
    document->store();
    if (known != use.office.written.end()) known->second = writtenAt(address);
    return true;
}

bool office::saveAs(const Use& use) {
    saveTo(use, false);
    return true;
}

bool office::saveCopy(const Use& use) {
    saveTo(use, true);
    return true;
}

bool office::tellFullName(const Use& use) {
    *use.result <<= fullName(use.office, use.object);
    return true;
}

// The arguments tell what: from, to, copies and pages.
bool office::print(const Use& use) {
    const Reference<view::XPrintable> active(activeDocument(use.office, use.object), uno::UNO_QUERY_THROW);
    for (const beans::PropertyValue& detail : active->getPrinter())
        if (detail.Name == "Name" && detail.Value == Any(OUString("Generic Printer")))
            throw Refusal{DISP_E_EXCEPTION, "There is no printer."};
    if (use.office.kindOf(use.object).name != "SwVbaDocument") return false;

    std::vector<beans::PropertyValue> how{property("Wait", Any(true))};
    constexpr size_t from = 4, to = 5, copies = 7, pages = 8;
    if (const sal_Int32 count = use.number(copies, 0); count > 0)
        how.push_back(property("CopyCount", Any(static_cast<sal_Int16>(count))));
    OUString range = use.text(pages);
    if (range.isEmpty() && !use.text(from).isEmpty() && !use.text(to).isEmpty())
        range = use.text(from) + "-" + use.text(to);
    if (!range.isEmpty()) how.push_back(property("Pages", Any(range)));
    Reference<view::XPrintable>(documentOf(use.office, use.object), uno::UNO_QUERY_THROW)
        ->print(uno::Sequence(how.data(), static_cast<sal_Int32>(how.size())));
    return true;
}

bool office::activate(const Use& use) {
    if (use.office.isOwn()) use.office.activate(Any(documentOf(use.office, use.object)));
    return false;
}

// When the active document closes, the newest of the others takes its place. Otherwise none does, or the hidden one, which keeps what is
// written.
bool office::close(const Use& use) {
    if (use.office.windowFile) {
        const bool isKept = !use.arguments.empty() && (use.arguments[0] == Any(true) || use.number(0, 0));
        return !isKept || save(use);
    }
    if (!use.office.isOwn()) return false;
    const Document closed = documentOf(use.office, use.object);
    Document next = activeDocument(use.office, use.object);
    if (next == closed) {
        next.clear();
        const auto all = use.office.desktop()->getComponents()->createEnumeration();
        while (!next.is() && all->hasMoreElements()) {   // the newest one first
            const Reference<lang::XServiceInfo> other(all->nextElement(), uno::UNO_QUERY);
            if (other.is() && other != closed &&
                (other->supportsService("com.sun.star.text.TextDocument") ||
                 other->supportsService("com.sun.star.sheet.SpreadsheetDocument")))
                next.set(other, uno::UNO_QUERY);
        }
    }
    use.office.activate(Any(closed));   // else the office takes none for the active one afterwards
    use.asUsual();
    if (next.is()) use.office.activate(Any(next));
    use.office.find.clear();   // it may have been for this one
    return true;
}

bool office::leaveOpen(const Use& use) {
    return use.office.windowFile.has_value();
}
