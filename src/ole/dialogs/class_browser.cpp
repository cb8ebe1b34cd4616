// An item's value is the number of its record, which is never used again: an item that another browser has made has none here.
//
// Below a kind stand its classes, below a class its categories, and below these the lines of member_lists.h. Expanding a kind lists its
// classes with their categories, and expanding a class fills these. A category without members goes.

#include "ole/dialogs/class_browser.h"

#include <algorithm>
#include <map>
#include <memory>
#include <set>
#include <vector>

#include "controls/pictures/image_list.h"
#include "ole/application.h"
#include "ole/controls/wait_pointer.h"
#include "ole/dialogs/class_walk.h"
#include "ole/dialogs/toolbox_pictures.h"
#include "ole/member_lists.h"
#include "ole/status.h"
#include "platform/components.h"
#include "platform/resources.h"
#include "platform/text.h"
#include "platform/within_memory.h"
#include "toolkit/dialogs/own_state.h"
#include "toolkit/user.h"
#include "toolkit/user/box_window.h"

using namespace ole;
using platform::classesKeys;
using platform::classesText;
using platform::findString;

namespace {

// The flags of a record join one kind with a role. A kind's own item has `root_item`, a category
// has its own bit, and what stands below a category takes over the category's flags and adds
// `member_item`. A class below a kind has the kind's bit alone, so 0x200 is a control class and
// 0x201 the item of that kind. `loaded` lies above 0x0FFF, so that makePasteText can mask it off
// before it compares.
constexpr uint32_t root_item = 0x01, member_item = 0x02, functions = 0x10, events = 0x20, properties = 0x40,
                   information = 0x80, kinds = insertable_kind | control_kind | programmable_kind, loaded = 0x1000;
// These are places in `pictures`, since makeImages adds the pictures in that order: a change in
// one needs the same change in the other. The pictures that classes bring themselves are added
// behind them.
enum Image : int32_t {
    image_kind = 0,   // and the two behind it
    image_functions = 3,
    image_events = 4,
    image_properties = 5,
    image_information = 6,
    image_member = 7,
    image_fact = 8,
};
constexpr uint32_t pictures[] = {32331, 32330, 32332, 32334, 32333, 32335, 32338, 32339, 32340, 32341};
constexpr SIZE picture_size{20, 19};

struct Kind {
    uint32_t flag, text, prefix;
};
constexpr Kind all_kinds[] = {
    {insertable_kind, 8028, 8031}, {control_kind, 8029, 8032}, {programmable_kind, 8030, 8033}};

// `mode` is what KZOLE_EnumClassMembers is asked for. It is -1 for the information, which
// addInformation reads from the registry instead.
struct Category {
    uint32_t flag, text;
    int32_t image, mode;
};
// The order here is the order in the tree, because addCategories goes through this table and add
// puts each item last.
constexpr Category all_categories[] = {{information, 8083, image_information, -1},
                                       {properties, 8082, image_properties, KZOLE_ENUM_PROPERTIES},
                                       {events, 8081, image_events, KZOLE_ENUM_EVENTS},
                                       {functions, 8080, image_functions, KZOLE_ENUM_FUNCTIONS}};

// Insertable is what remains when neither other bit is set. `control_kind` gives 1, the second of
// `pictures`.
int32_t imageOf(uint32_t kind) {
    return image_kind + (kind & control_kind ? 1 : kind & programmable_kind ? 2 : 0);
}

// The tree view holds just the number of a record. The record itself lives in `records_`, and
// recordOf leads from the item to it.
struct Record {
    uint32_t flags = 0;
    std::string text;   // of classes and categories the class id, of members the name
};

// "string Name(long Index)" has the name in the middle, "signed 64 bit integer Size" at the end.
std::string callIn(const std::string& line) {
    // In the first example the parenthesis is at 11 and the last blank before it at 6, which
    // leaves "Name(long Index)"; blanks among the arguments don't count. Without a parenthesis the
    // search starts at the end of the line and leaves "Size". A line without a blank is returned
    // whole.
    const size_t parenthesis = line.find('('), blank = line.find_last_of(' ', parenthesis);
    return blank == line.npos ? line : line.substr(blank + 1);
}

// Couples a tree view, which it doesn't own, with the records and the image list, which it does.
// load must come first: it sets `tree_`, to which all messages go, and makes the image list that
// addClass adds to. end undoes both.
class Browser {
public:
    ~Browser() {
        if (images_) KZImageList_Destroy(images_);
    }

    void load(HWND tree, const KZOLE_BROWSEREQUEST* request);
    void expand(HTREEITEM item);
    void end(HWND tree);
    const char* makePasteText(HWND tree);
    const char* freePasteText() { return pasteText_.reset(), nullptr; }

private:
    // ---- the tree
    intptr_t tell(uint32_t message, uintptr_t word, intptr_t value) const {
        return SendMessageA(tree_, message, word, value);
    }
    HTREEITEM next(uintptr_t way, HTREEITEM from) const {
        return static_cast<HTREEITEM>(tell(TVM_GETNEXTITEM, way, from));
    }
    // The items are collected before anything is done with them, so that loadClass can delete some
    // while it goes through the list.
    std::vector<HTREEITEM> childrenOf(HTREEITEM parent) const {
        std::vector<HTREEITEM> children;
        for (HTREEITEM child = next(TVGN_CHILD, parent); child; child = next(TVGN_NEXT, child))
            children.push_back(child);
        return children;
    }
    // Null for no item, for one the tree doesn't know and for a value without a record. The
    // pointer stays good while further records are added, as a std::map doesn't move its elements,
    // but not beyond removeItems or end.
    Record* recordOf(HTREEITEM item) {
        TVITEMA values{.mask = TVIF_PARAM, .item = item};
        if (!item || !tell(TVM_GETITEMA, 0, reinterpret_cast<intptr_t>(&values))) return nullptr;
        const auto found = records_.find(values.value);
        return found == records_.end() ? nullptr : &found->second;
    }
    // The record is entered before the item, so that it can be found should the tree send a
    // notification during the insertion. Numbers begin at 1, so an item with the value 0 finds no
    // record. With `hasChildren` the item gets its button before anything stands below it, and the
    // first click on it leads to expand.
    HTREEITEM add(HTREEITEM parent, const std::string& text, int32_t image, Record record, bool hasChildren = false) {
        const intptr_t number = ++lastRecord_;
        std::string shown = text;
        const TVINSERTSTRUCTA insertion{
            parent,
            TVI_LAST,
            {.mask = TVIF_TEXT | TVIF_IMAGE | TVIF_SELECTEDIMAGE | TVIF_PARAM | TVIF_CHILDREN,
             .text = shown.data(),
             .image = image,
             .selectedImage = image,
             .children = hasChildren,
             .value = number}};
        records_.emplace(number, std::move(record));
        return static_cast<HTREEITEM>(tell(TVM_INSERTITEMA, 0, reinterpret_cast<intptr_t>(&insertion)));
    }
    void open(HTREEITEM item) const { tell(TVM_EXPAND, TVE_EXPAND, item); }
    // `lastRecord_` goes on counting, so a number from an earlier load can't lead to a record of a
    // later one.
    void removeItems() {
        tell(TVM_DELETEITEM, 0, TVI_ROOT);
        records_.clear();
    }
    void makeImages();

    // ---- what it shows
    void loadKind(HTREEITEM item, uint32_t kind);
    HTREEITEM addClass(HTREEITEM parent, uint32_t flags, const std::string& name, const std::string& classId);
    void addCategories(HTREEITEM item, uint32_t kind, const std::string& classId);
    void loadClass(HTREEITEM item, const std::string& classId);
    void addMembers(HTREEITEM category, const Category& what, const std::string& classId);
    void addInformation(HTREEITEM category, const std::string& classId);

    HWND tree_ = 0;
    KZ_BITMAPLIST* images_ = nullptr;
    std::map<intptr_t, Record> records_;
    intptr_t lastRecord_ = 0;
    std::unique_ptr<std::string> pasteText_;
};

// Makes a fresh list for each load, which also drops the classes' own pictures from the load
// before. The places in it fit items made afterwards, so load removes the old items first.
void Browser::makeImages() {
    KZ_BITMAPLIST* const made = KZImageList_Create(picture_size.cx, picture_size.cy, ILC_MASK, 1, 1);
    for (const uint32_t number : pictures) {
        constexpr COLORREF magenta = RGB(255, 0, 255);
        const HBITMAP bitmap = KZOLE_LoadBitmapResource(number, {}, magenta);
        KZImageList_AddMasked(made, bitmap, magenta);
        DeleteObject(bitmap);
    }
    // The tree gets the new list before the old one is destroyed, and so isn't left with a list
    // that is gone.
    tell(TVM_SETIMAGELIST, TVSIL_NORMAL, reinterpret_cast<intptr_t>(made));
    if (images_) KZImageList_Destroy(images_);
    images_ = made;
}

// Shows either one class, opened, or the kinds, closed. A living tree that was loaded before is
// given up first, since the records and images serve one tree at a time.
void Browser::load(HWND tree, const KZOLE_BROWSEREQUEST* request) {
    if (tree_ && tree_ != tree && IsWindow(tree_)) end(tree_);
    tree_ = tree;
    removeItems();
    makeImages();
    // The mask also removes `finds_class`, whose value 2 is that of `member_item`. browseClass
    // with a control sends 0x202, and 0x200 remains.
    const uint32_t wanted = request ? request->flags & kinds : kinds;
    if (request && request->classId) {
        const std::string classId = request->classId, name = classesText("CLSID\\" + classId);
        // A class that isn't registered, or has no name, leaves the tree empty. The caller isn't
        // told: KZROI_FindListLoadTree still answers 0.
        if (name.empty()) return;
        const uint32_t kind = wanted & insertable_kind ? insertable_kind : control_kind;
        const HTREEITEM item = addClass(0, kind | member_item, name, classId);
        // The categories must stand before expand, because loadClass fills those it finds and
        // makes none. It also deletes the empty ones, so the loop below opens what is left.
        addCategories(item, kind, classId);
        expand(item);
        open(item);
        for (const HTREEITEM category : childrenOf(item)) open(category);
        tell(TVM_SELECTITEM, TVGN_CARET, item);
        // This comes last, as opening the categories can move the class out of sight.
        tell(TVM_ENSUREVISIBLE, 0, item);
        return;
    }
    // A kind has no class id. expand knows it by `root_item` and loads its classes when it is
    // opened.
    for (const Kind& kind : all_kinds)
        if (wanted & kind.flag) add(0, findString(kind.text), imageOf(kind.flag), {kind.flag | root_item, ""}, true);
    if (!next(TVGN_CARET, 0)) tell(TVM_SELECTITEM, TVGN_CARET, next(TVGN_ROOT, 0));
}

// A call for a tree that isn't the current one changes nothing, so a late cleanup of an earlier
// tree doesn't harm its successor.
void Browser::end(HWND tree) {
    if (tree != tree_) return;
    if (IsWindow(tree)) {
        // The tree lets go of the image list before that is destroyed below.
        tell(TVM_SETIMAGELIST, TVSIL_NORMAL, 0);
        removeItems();
    }
    // Needed for a tree that no longer exists, where removeItems was passed over.
    records_.clear();
    // The member is null afterwards, so neither the destructor nor a second call destroys the list
    // again.
    if (images_) KZImageList_Destroy(std::exchange(images_, nullptr));
    pasteText_.reset();
    tree_ = 0;
}

// Loads what is below a kind or a class, once. Categories and their members bear `loaded` from the
// start and return at once, since loadClass has filled them together with their class.
void Browser::expand(HTREEITEM item) {
    Record* const record = recordOf(item);
    if (!record || record->flags & loaded) return;
    // Set before the loading, so that a notification on the way can't begin it a second time.
    record->flags |= loaded;
    // The loaders get references into this copy, not into the map to which they add.
    const Record known = *record;
    const WaitPointer wait;
    if (known.flags & root_item)
        loadKind(item, known.flags & kinds);
    else if (!known.text.empty() && !(known.flags & (functions | events | properties | information)))
        loadClass(item, known.text);
}

// Adds the classes first, sorts them by name, and then gives each its categories. The categories
// are added after the sorting and keep the order of `all_categories`.
void Browser::loadKind(HTREEITEM item, uint32_t kind) {
    const auto take = [&](const KZOLE_CLASSRECORD& record) {
        addClass(item, kind, record.name, record.classId);
        return 0;
    };
    std::vector<GUID> found;
    KZOLE_WalkClsidKeys(kind == insertable_kind ? insertable_classes
                        : kind == control_kind  ? control_classes
                                                : programmable_classes,
                        {}, &found, take);
    // The ids of the first walk are left out of the second, so a class that is registered both by
    // its id and by its name appears once.
    if (kind == insertable_kind) KZOLE_WalkOle1Classes(found, nullptr, take);
    tell(TVM_SORTCHILDREN, 0, item);
    const std::vector<HTREEITEM> classes = childrenOf(item);
    for (const HTREEITEM each : classes)
        if (const Record* record = recordOf(each)) addCategories(each, kind, std::string(record->text));
    // The kind was added with a button. Without classes that is taken away again.
    if (classes.empty()) {   // nothing to open any more
        const TVITEMA none{.mask = TVIF_CHILDREN, .item = item};
        tell(TVM_SETITEMA, 0, reinterpret_cast<intptr_t>(&none));
    }
}

// The class's own picture is preferred, and the one of its kind stays when there is none or when
// it can't be added, which a negative place tells. The bitmap is deleted in either case.
HTREEITEM Browser::addClass(HTREEITEM parent, uint32_t flags, const std::string& name, const std::string& classId) {
    int32_t image = imageOf(flags);
    if (const HBITMAP own = toolboxPicture(classId, picture_size)) {
        if (const int32_t added = KZImageList_AddMasked(images_, own, around_small_pictures); added >= 0) image = added;
        DeleteObject(own);
    }
    return add(parent, name, image, {flags, classId}, true);
}

// Members can be listed just for a class that names a type library. Any other gets the information
// alone. The categories are marked `loaded` because opening the class fills them, not opening the
// category.
void Browser::addCategories(HTREEITEM item, uint32_t kind, const std::string& classId) {
    const bool isDescribed = !classesText("CLSID\\" + classId + "\\TypeLib").empty();
    for (const Category& each : all_categories)
        if (isDescribed || each.flag == information)
            add(item, findString(each.text), each.image, {each.flag | kind | loaded, classId}, true);
}

// Finds out by its flag what each category is, and fills it. The bits of categories and kinds
// don't overlap, so the kind in the same flags can't mislead the search.
void Browser::loadClass(HTREEITEM item, const std::string& classId) {
    for (const HTREEITEM category : childrenOf(item)) {
        const Record* const record = recordOf(category);
        const auto* const what = std::ranges::find_if(
            all_categories, [&](const Category& each) { return record && record->flags & each.flag; });
        if (what == std::end(all_categories)) continue;
        if (what->flag == information)
            addInformation(category, classId);
        else
            addMembers(category, *what, classId);
        if (!next(TVGN_CHILD, category)) tell(TVM_DELETEITEM, 0, category);
    }
}

// The items of an enumeration follow the line of the property that has its type, and stand below it.
void Browser::addMembers(HTREEITEM category, const Category& what, const std::string& classId) {
    constexpr uint32_t first_of_all_objects = 32500;   // the functions that every object has
    // One place more than there are names: the last stays null and ends the list, whose length
    // isn't handed over.
    const char* excluded[8] = {};
    for (uint32_t i = 0; i < 7; ++i) excluded[i] = findString(first_of_all_objects + i);
    // The callback is a plain function and captures nothing, so all it needs goes through the
    // context pointer. `lines` holds what was already added, and `last` is the item below which
    // the lines of an enumeration go.
    struct Receiver {
        Browser& browser;
        HTREEITEM category;
        Record record;   // of the category
        std::set<std::string> lines;
        HTREEITEM last = 0;
    } receiver{*this, category, *recordOf(category), {}};
    const auto take = [](const char* text, void* context) {
        auto& own = *static_cast<Receiver*>(context);
        const std::string line = text;
        const uint32_t flags = own.record.flags | member_item;
        // Both marks are needed. A line that begins with "enum " but has no " -- " is treated like
        // any other member.
        const bool isOfEnumeration = line.starts_with("enum ") && line.find(" -- ") != line.npos;
        if (isOfEnumeration) {
            if (own.last) own.browser.add(own.last, line, image_member, {flags, callIn(line)});
        } else if (own.lines.insert(line).second) {
            const std::string call = callIn(line);
            // The record keeps the bare name for sorting: "string Name(long Index)" gives "Name".
            // A line without a parenthesis keeps all that callIn returned.
            own.last = own.browser.add(own.category, line, image_member, {flags, call.substr(0, call.find('('))});
        } else {
            // This line is a repetition. Without a `last`, the enumeration lines that follow it
            // are dropped too, instead of being added a second time.
            own.last = 0;
        }
        return 0;
    };
    KZOLE_ENUMREQUEST request{what.mode, take, &receiver, 0, what.flag == functions ? excluded : nullptr};
    KZOLE_EnumClassMembers(classId.c_str(), &request);

    // Sorts by the name in the record, as the shown line can begin with a type. Case doesn't
    // count, and an item without a record equals any other. The lines of enumerations stand one
    // level deeper and keep the order in which they came.
    const auto compare = [](intptr_t first, intptr_t second, intptr_t own) {
        const auto& records = reinterpret_cast<Browser*>(own)->records_;
        const auto a = records.find(first), b = records.find(second);
        return a == records.end() || b == records.end() ? 0 : lstrcmpiA(a->second.text.c_str(), b->second.text.c_str());
    };
    const TVSORTCB sort{category, compare, reinterpret_cast<intptr_t>(this)};
    tell(TVM_SORTCHILDRENCB, 0, reinterpret_cast<intptr_t>(&sort));
}

// The file of a class's type library, as it is registered for any language.
std::string typeLibraryFile(const std::string& classId) {
    const std::string library = "TYPELIB\\" + classesText("CLSID\\" + classId + "\\TypeLib");
    std::string version = classesText("CLSID\\" + classId + "\\Version");
    if (version.empty()) version = "1.0";
    // The keys below a version needn't all be languages. One without a file below "Win32" is
    // passed over, and the first file found is taken. A class without a version is looked up under
    // 1.0.
    for (const std::string& language : classesKeys(library + "\\" + version))
        if (const std::string file = classesText(library + "\\" + version + "\\" + language + "\\Win32"); !file.empty())
            return file;
    return "";
}

// Shows the class id, then each key below that of the class with its value. The facts have an
// empty text in their records and take over `loaded` from the category, so expand does nothing
// with them.
void Browser::addInformation(HTREEITEM category, const std::string& classId) {
    const Record* const own = recordOf(category);
    const Record fact{own ? own->flags | member_item : 0, ""};
    const std::string key = "CLSID\\" + classId;
    const auto addFact = [&](HTREEITEM parent, const std::string& name, const std::string& value) {
        return add(parent, value.empty() ? name : name + " = " + value, image_fact, fact);
    };
    addFact(category, "GUID", classId);
    for (const std::string& name : classesKeys(key)) {
        const std::string value = classesText(key + "\\" + name);
        const bool isLibrary = _stricmp(name.c_str(), "TypeLib") == 0;
        // The value of this key is an id and not a file. The line becomes "TypeLib - GUID = " with
        // the id, and the file follows below it as "TypeLib = " with the path.
        const HTREEITEM item = addFact(category, isLibrary && !value.empty() ? name + " - GUID" : name, value);
        if (isLibrary)
            if (const std::string file = typeLibraryFile(classId); !file.empty()) addFact(item, "TypeLib", file);
        if (_stricmp(name.c_str(), findString(8070)) == 0)   // what this system has entered
            for (const std::string& below : classesKeys(key + "\\" + name))
                addFact(item, below, classesText(key + "\\" + name + "\\" + below));
    }
}

// Builds the script for the selected item from the prefix of its kind, a further text and the
// call. The earlier text is freed even when there is no new one, so a pointer from the last call
// is no longer good. Null when the tree isn't the loaded one or nothing with a record is selected.
const char* Browser::makePasteText(HWND tree) {
    pasteText_.reset();
    if (tree != tree_) return nullptr;
    char text[1024] = "";
    TVITEMA item{.mask = TVIF_TEXT, .item = next(TVGN_CARET, 0), .text = text, .textSize = sizeof text};
    const Record* const record = recordOf(item.item);
    if (!record) return nullptr;
    tell(TVM_GETITEMA, 0, reinterpret_cast<intptr_t>(&item));
    const uint32_t flags = record->flags;
    std::string paste;
    for (const Kind& kind : all_kinds)
        if (flags & kind.flag && paste.empty()) paste = findString(kind.prefix);
    if (!(flags & (root_item | events | programmable_kind))) paste += findString(8035);
    if (flags & member_item && !(flags & information) && *text) {
        // The call comes from the shown line, as the record has the name without arguments:
        // "string Name(long Index)" adds ".Name(long Index)".
        paste += "." + callIn(text);
    } else if (const uint32_t kind = flags & 0x0FFF;
               kind == insertable_kind || kind == control_kind || kind == programmable_kind) {
        // Reached for a class below a kind, whose flags without `loaded` are the kind alone:
        // 0x1200 becomes 0x200. A category such as 0x1210 gives 0x210 and keeps the text built
        // above. Here that text is replaced by the class's name in the registry, preferably the
        // one without a version.
        const std::string key = "CLSID\\" + record->text;
        paste = classesText(key + "\\VersionIndependentProgID");
        if (paste.empty()) paste = classesText(key + "\\ProgID");
        if (paste.empty()) paste = findString(8034);
    }
    pasteText_ = std::make_unique<std::string>(std::move(paste));
    return pasteText_->c_str();
}

// Since each thread has its own, a tree must be expanded, read and cleaned up on the thread that
// loaded it. Another thread's browser doesn't know its items.
Browser& browser() {
    thread_local std::unique_ptr<Browser> own;   // the room of each thread's own variables is scarce
    if (!own) own = std::make_unique<Browser>();
    return *own;
}

// ---- the dialog

struct BrowserWindow {
    KZOLE_BROWSEREQUEST request;

    // The dialog uses the same functions as any other caller: it loads the tree at its start,
    // hands on the expansions and cleans up at its end.
    intptr_t handle(HWND dialog, uint32_t message, uintptr_t word, intptr_t value) const {
        constexpr int32_t tree = 3107, show_paste_text = 2134;
        const HWND control = GetDlgItem(dialog, tree);
        switch (message) {
        case WM_INITDIALOG: KZROI_FindListLoadTree(control, 0, 0, &request); return 1;
        case WM_NOTIFY: {
            const auto* const notification = reinterpret_cast<const NMTREEVIEWA*>(value);
            if (notification->header.code == TVN_ITEMEXPANDINGA) KZROI_TreeViewExpand(control, 0, notification);
            return 0;
        }
        case WM_COMMAND:
            if (word == show_paste_text) {
                // The text belongs to the browser, so it is freed after the box has closed.
                if (const char* text = KZROI_TreeViewGetPasteText(control, 0)) MessageBoxA(control, text, "", MB_OK);
                KZROI_TreeViewFreePasteText();
            }
            if (word == IDOK || word == IDCANCEL) EndDialog(dialog, 0);
            return 1;
        // The tree still exists at this message, so end can take the images and items from it.
        case WM_DESTROY: KZROI_TreeViewCleanup(control, 0); return 1;
        default: return 0;
        }
    }
};

}   // namespace

void ole::browseClass(HWND owner, uint32_t kind, const std::string& classId) {
    constexpr uint16_t browser_dialog = 32240;
    if (!platform::canShowBoxes()) return;
    // The request borrows the characters of `classId`. They and the window must last until
    // runDialog returns.
    const auto window = std::make_unique<BrowserWindow>(KZOLE_BROWSEREQUEST{kind | finds_class, classId.c_str()});
    platform::dialogs::runDialog(browser_dialog, owner, *window);
}

// Begins the application if the caller hasn't, and then refuses a loader other than 0. The other
// tree is emptied after the loading.
int32_t KZROI_FindListLoadTree(HWND tree, HWND other, int32_t loader, const KZOLE_BROWSEREQUEST* request) {
    if (!currentApplication())
        if (const int32_t failed = KZROI_Init()) return status(codeOf(failed), not_begun_failure);
    if (loader) return status(unknown_loader, not_begun_failure);
    return withinMemory(status(out_of_memory), [&] {
        browser().load(tree, request);
        if (other) SendMessageA(other, TVM_DELETEITEM, 0, TVI_ROOT);
        return 0;
    });
}

int32_t KZROI_TreeViewExpand(HWND tree, intptr_t, const NMTREEVIEWA* notification) {
    return withinMemory(0, [&] {
        if (!notification) return 1;
        const HTREEITEM item = notification->newItem.item;
        // Closing an item loads nothing, but the item is selected then as well.
        if (notification->action & TVE_EXPAND) browser().expand(item);
        return static_cast<int32_t>(SendMessageA(tree, TVM_SELECTITEM, TVGN_CARET, item));
    });
}

const char* KZROI_TreeViewGetPasteText(HWND tree, intptr_t) {
    return withinMemory(static_cast<const char*>(nullptr), [&] { return browser().makePasteText(tree); });
}

const char* KZROI_TreeViewFreePasteText() {
    return withinMemory(static_cast<const char*>(nullptr), [] { return browser().freePasteText(); });
}

int32_t KZROI_TreeViewCleanup(HWND tree, intptr_t) {
    return withinMemory(0, [&] { return browser().end(tree), 0; });
}

void KZROI_TreeViewPrintIt(intptr_t, intptr_t) {}
