#include "window/views/tree_view_items.h"

#include <atomic>

#include "objmgr/classes/system_event_table.h"
#include "objmgr/handlers/call.h"
#include "objmgr/instances/instance_fields.h"
#include "objmgr/values/value_data.h"
#include "objmgr/values/values.h"
#include "platform/near.h"
#include "platform/text.h"
#include "toolkit/input.h"
#include "window/active_objects.h"
#include "window/events/dispatch.h"
#include "window/events/running_event.h"
#include "window/views/notifications.h"

using namespace system_classes;

namespace {

// The fields of a TreeViewEntry. The first ones are states.
constexpr uint32_t states[] = {TVIS_FOCUSED,     TVIS_SELECTED, TVIS_BOLD,        TVIS_CUT,
                               TVIS_DROPHILITED, TVIS_EXPANDED, TVIS_EXPANDEDONCE};
constexpr uint32_t overlay_shift = 8, state_picture_shift = 12, number_mask = 15;

uint32_t picturesIn(int32_t state, int32_t overlay) {
    return (static_cast<uint32_t>(state) & number_mask) << state_picture_shift |
           (static_cast<uint32_t>(overlay) & number_mask) << overlay_shift;
}

intptr_t tell(HWND window, uint32_t message, uintptr_t word, const void* record) {
    return SendMessageA(window, message, word, reinterpret_cast<intptr_t>(record));
}

HTREEITEM neighbour(HWND window, uintptr_t way, HTREEITEM item) {
    return static_cast<HTREEITEM>(SendMessageA(window, TVM_GETNEXTITEM, way, item));
}

constexpr uint32_t tokenOf(std::string_view name) {
    uint32_t token = 0;
    while (system_events::table[token].name != name) ++token;
    return token;
}
constexpr uint32_t collapsed = tokenOf("kzm_tvnitemcollapsed"), collapsing = tokenOf("kzm_tvnitemcollapsing"),
                   expanded = tokenOf("kzm_tvnitemexpanded"), expanding = tokenOf("kzm_tvnitemexpanding"),
                   populate = tokenOf("kzm_tvnitempopulate"), sort_event = tokenOf("kzm_tvnsort");

}   // namespace

// ---- numbers ------------------------------------------------------------------------------------------------------------------------

// The first place begins the list of free ones, in which each names the next; 0 ends it. No item's handle is as small as a number.
int32_t application::FN_TreeViewHandleAlloc(TreeViewState& tree, HTREEITEM item) {
    std::vector<uint32_t>& numbers = tree.numbers;
    if (numbers.empty() || numbers[0] == 0) {
        constexpr size_t more = 100;
        const size_t first = std::max<size_t>(numbers.size(), 1), size = numbers.size() + more;
        numbers.resize(size);
        for (size_t each = first; each < size; ++each)
            numbers[each] = each + 1 < size ? static_cast<uint32_t>(each) + 1 : 0;
        numbers[0] = static_cast<uint32_t>(first);
    }
    const uint32_t number = numbers[0];
    numbers[0] = std::exchange(numbers[number], item);
    return static_cast<int32_t>(number);
}

void application::FN_TreeViewHandleFree(TreeViewState& tree, int32_t number) {
    if (FN_TreeViewHandleItem(tree, number))
        tree.numbers[static_cast<size_t>(number)] = std::exchange(tree.numbers[0], static_cast<uint32_t>(number));
}

HTREEITEM application::FN_TreeViewHandleItem(const TreeViewState& tree, int32_t number) {
    if (number < 1 || static_cast<size_t>(number) >= tree.numbers.size()) return 0;
    const uint32_t item = tree.numbers[static_cast<size_t>(number)];
    return item >= tree.numbers.size() ? item : 0;
}

// ---- records ------------------------------------------------------------------------------------------------------------------------

TreeItemRecord* application::newTreeItemRecord() {
    static std::atomic<uint64_t> last = 0;
    auto* const record = new TreeItemRecord;
    record->serial = ++last;
    record->data.set(0, long_flags | cell_null, type_any);
    return record;
}

void application::freeTreeItemRecord(obThis* session, TreeItemRecord* record) {
    if (!record) return;
    rtDataFree(session, &record->data);
    delete record;
}

TreeItemRecord* application::recordOfItem(HWND window, HTREEITEM item) {
    TVITEMA asked{.mask = TVIF_PARAM, .item = item};
    return item && tell(window, TVM_GETITEMA, 0, &asked) ? reinterpret_cast<TreeItemRecord*>(asked.value) : nullptr;
}

uint64_t application::serialOfTreeItem(HWND treeView, HTREEITEM item) {
    const TreeItemRecord* const record = recordOfItem(treeView, item);
    return record ? record->serial : 0;
}

int32_t application::FN_TreeViewItemHandle(obThis*, FN_CTLDATA* treeView, HTREEITEM item) {
    const TreeItemRecord* record = treeView ? recordOfItem(treeView->window, item) : nullptr;
    return record ? record->number : 0;
}

int32_t application::FN_TreeViewItemAtPointer(obThis* session, ob_obinst* treeView) {
    FN_CTLDATA* const control = FN_CtlFromInst(session, treeView);
    if (!control) return 0;
    TVHITTESTINFO test{platform::mapped(platform::pointOf(GetMessagePos()), 0, control->window)};
    return FN_TreeViewItemHandle(session, control,
                                 static_cast<HTREEITEM>(tell(control->window, TVM_HITTEST, 0, &test)));
}

// ---- a script's structure -----------------------------------------------------------------------------------------------------------

std::string application::labelOfItem(HWND window, HTREEITEM item) {
    TVITEMA asked{.item = item};
    if (!tell(window, TVM_GETITEMA, 0, &asked)) return "";
    asked.mask = TVIF_TEXT;
    std::string text(260, '\0');
    for (;; text.resize(text.size() * 4)) {   // until it fits
        asked.text = text.data();
        asked.textSize = static_cast<int32_t>(text.size());
        if (tell(window, TVM_GETITEMA, 0, &asked)) return asked.text == LPSTR_TEXTCALLBACK ? "" : text.c_str();
    }
}

void application::FN_TreeViewStructToItem(obThis* session, TreeItemValues* values, ob_obinst* entry) {
    const auto number = [&](uint32_t field) { return ob_get_int_field(session, entry, field); };
    TVITEMA& item = values->item;
    item.state = picturesIn(number(TreeViewEntry::StatePictureIndex), number(TreeViewEntry::OverlayPictureIndex));
    for (uint32_t each = 0; each < std::size(states); ++each)
        if (number(each)) item.state |= states[each];
    item.stateMask = 0xFFFF;
    item.children = number(TreeViewEntry::HasChildren);
    item.image = number(TreeViewEntry::PictureIndex) - 1;
    item.selectedImage = number(TreeViewEntry::SelectedPictureIndex) - 1;
    OB_DATA_NODE cell;
    values->label = sysfunc::bytesOf(session, ob_get_field(session, entry, TreeViewEntry::Label, &cell));
    item.text = values->label.data();
    if (auto* const record = reinterpret_cast<TreeItemRecord*>(item.value)) {
        values::keep(session, &record->data, *ob_get_field(session, entry, TreeViewEntry::Data, &cell));
        item.key = keyOf(session, record->data);
    }
}

void application::FN_TreeViewItemToStruct(obThis* session, HWND window, HTREEITEM item, ob_obinst* entry) {
    TVITEMA own{.mask = TVIF_IMAGE | TVIF_PARAM | TVIF_STATE | TVIF_SELECTEDIMAGE | TVIF_CHILDREN, .item = item};
    tell(window, TVM_GETITEMA, 0, &own);
    if (neighbour(window, TVGN_CARET, 0) == item) own.state |= TVIS_FOCUSED;
    const auto set = [&](uint32_t field, int32_t value) { ob_set_int_field(session, entry, field, value); };
    set(0, (own.state & (TVIS_FOCUSED | TVIS_SELECTED)) != 0);
    for (uint32_t each = 1; each < std::size(states); ++each) set(each, (own.state & states[each]) != 0);
    set(TreeViewEntry::HasChildren, own.children != 0);
    set(TreeViewEntry::Level, KZTreeView_GetLevel(window, item) + 1);
    set(TreeViewEntry::PictureIndex, std::max(own.image, -1) + 1);
    set(TreeViewEntry::SelectedPictureIndex, std::max(own.selectedImage, -1) + 1);
    set(TreeViewEntry::StatePictureIndex, own.state >> state_picture_shift & number_mask);
    set(TreeViewEntry::OverlayPictureIndex, own.state >> overlay_shift & number_mask);

    const std::string text = labelOfItem(window, item);
    char* const copy = sysfunc::newText(session, text.size());
    std::ranges::copy(text, copy);
    ob_set_ptr_field(session, entry, TreeViewEntry::Label, copy);
    const auto* const record = reinterpret_cast<const TreeItemRecord*>(own.value);
    ob_set_long_field(session, entry, TreeViewEntry::Handle, record ? record->number : 0);
    if (!record) return;
    OB_DATA_NODE value;
    rtDataCopy(session, &value, &record->data, 1);
    ob_set_field(session, entry, TreeViewEntry::Data, &value);
    rtDataFree(session, &value);   // its hold on an object; other data is the field's now
}

TVITEMA application::itemWith(const LevelPictures& pictures) {
    return {.mask = TVIF_IMAGE | TVIF_STATE | TVIF_SELECTEDIMAGE,
            .state = picturesIn(pictures.state, pictures.overlay),
            .stateMask = TVIS_STATEIMAGEMASK | TVIS_OVERLAYMASK,
            .image = pictures.picture - 1,
            .selectedImage = pictures.selected - 1};
}

void application::FN_TreeViewApplyLevelPictures(obThis*, FN_CTLDATA* control, TVINSERTSTRUCTA* inserted) {
    const std::vector<LevelPictures>& levels = stateOf<TreeViewState>(*control).levels;
    if (levels.empty()) return;
    const auto level =
        inserted->parent ? static_cast<size_t>(KZTreeView_GetLevel(control->window, inserted->parent)) + 1 : 0;
    const LevelPictures pictures = level < levels.size() ? levels[level] : LevelPictures{};
    TVITEMA& item = inserted->item;
    if (!(item.mask & TVIF_IMAGE) || item.image == -1) item.image = pictures.picture - 1;
    if (!(item.mask & TVIF_SELECTEDIMAGE) || item.selectedImage == -1) item.selectedImage = pictures.selected - 1;
    if (!(item.mask & TVIF_STATE)) item.state = item.stateMask = 0;
    item.mask |= TVIF_IMAGE | TVIF_SELECTEDIMAGE | TVIF_STATE;
    const uint32_t own = itemWith(pictures).state;
    for (const uint32_t kind : {TVIS_STATEIMAGEMASK, TVIS_OVERLAYMASK}) {
        if (item.state & item.stateMask & kind) continue;
        item.stateMask |= kind;
        item.state |= own & kind;
    }
}

// ---- order ----------------------------------------------------------------------------------------------------------------------------

namespace {

// The control remembers children that are in order, as long as comparison and value are the same. So the value says all: the control's
// address, and above it how it is sorted.
constexpr int32_t type_shift = 32;

int32_t answerOfScript(FN_CTLDATA& control, const TreeItemRecord& first, const TreeItemRecord& second) {
    const HWND window = control.window;
    NMTREEVIEWA told{
        {window, static_cast<uint32_t>(GetDlgCtrlID(window)), 0}, 0, {.item = first.item}, {.item = second.item}, {}};
    int32_t answer = 0;
    const int32_t status = FN_InstEvent(control.session, control.instance, told.header.id,
                                        reinterpret_cast<intptr_t>(&told), sort_event, &answer);
    return status == event_ran ? answer : 0;
}

int32_t FN_TreeViewCompare(intptr_t first, intptr_t second, intptr_t order) {
    auto* const control = nearPointer<FN_CTLDATA>(static_cast<uint32_t>(order));
    const auto& one = *reinterpret_cast<const TreeItemRecord*>(first);
    const auto& other = *reinterpret_cast<const TreeItemRecord*>(second);
    const auto type = static_cast<int32_t>(order >> type_shift);
    if (type == tree_sorted_by_event) return answerOfScript(*control, one, other);
    if (type != tree_ascending && type != tree_descending) return 0;
    const int32_t result =
        lstrcmpiA(labelOfItem(control->window, one.item).c_str(), labelOfItem(control->window, other.item).c_str());
    return type == tree_ascending ? result : -result;
}

}   // namespace

TVSORTCB application::orderOf(FN_CTLDATA* control, HTREEITEM parent, int32_t type) {
    return {parent, FN_TreeViewCompare, static_cast<intptr_t>(nearAddress(control)) | intptr_t{type} << type_shift};
}

void application::FN_TreeViewSortAll(obThis*, FN_CTLDATA* control) {
    const int32_t type = dataOf<TreeViewData>(*control).sortType;
    if (type == tree_unsorted) return;
    const TVSORTCB order = orderOf(control, TVI_ROOT, type);
    KZTreeView_SortAllCB(control->window, &order);
}

// ---- what the control tells -----------------------------------------------------------------------------------------------------------

// The item lacks one of its pictures. One that has none of its own for when it is selected keeps the usual one.
void application::FN_TreeViewGetDispInfo(NMTVDISPINFOA* wanted) {
    constexpr int32_t no_picture = -2;
    if (!(wanted->item.mask & (TVIF_IMAGE | TVIF_SELECTEDIMAGE))) return;
    if (wanted->item.image == I_IMAGECALLBACK) wanted->item.image = no_picture;
    if (wanted->item.selectedImage == I_IMAGECALLBACK) wanted->item.selectedImage = wanted->item.image;
}

void application::FN_TreeViewDeleteSelected(const NMTVKEYDOWN* key) {
    const HWND window = key->header.window;
    FN_CTLDATA* const control = FN_CtlFromHwnd(window);
    if (key->key != VK_DELETE || !control || !dataOf<TreeViewData>(*control).deletesItems) return;
    if (const HTREEITEM selected = neighbour(window, TVGN_CARET, 0)) SendMessageA(window, TVM_DELETEITEM, 0, selected);
}

void application::FN_TreeViewItemExpanding(const NMTREEVIEWA* changed, uint32_t* token) {
    const uint32_t state = changed->newItem.state;
    const bool expands = changed->action == TVE_TOGGLE ? !(state & TVIS_EXPANDED) : changed->action != TVE_COLLAPSE;
    if (*token == expanded && !expands) *token = collapsed;
    if (*token != expanding) return;
    if (!expands) {
        *token = collapsing;
        return;
    }
    const HWND window = changed->header.window;
    obThis* const session = FN_RtFromHwnd(window);
    FN_CTLDATA* const control = FN_CtlFromHwnd(window);
    if (state & TVIS_EXPANDEDONCE || !session || !control) return;
    running_event::tellMessage(session, {{system_classes::Message::Result, 0}});
    FN_InstEvent(session, control->instance, changed->header.id, reinterpret_cast<intptr_t>(changed), populate);
}

void application::FN_TreeViewItemRefresh(const NMTVDISPINFOA* edited, uint64_t serial) {
    if (!edited->item.item || !edited->item.text || edited->item.text == LPSTR_TEXTCALLBACK) return;
    if (serialOfTreeItem(edited->header.window, edited->item.item) != serial)
        return;   // another one has its handle now
    TVITEMA changed = edited->item;
    changed.mask = TVIF_TEXT;
    tell(edited->header.window, TVM_SETITEMA, 0, &changed);
}

void application::FN_TreeViewDeleteItem(const NMTREEVIEWA* deleted) {
    const HWND window = deleted->header.window;
    FN_CTLDATA* const control = FN_CtlFromHwnd(window);
    auto* const record = reinterpret_cast<TreeItemRecord*>(deleted->oldItem.value);
    if (!control || !record) return;
    FN_TreeViewHandleFree(stateOf<TreeViewState>(*control), record->number);
    freeTreeItemRecord(control->session, record);
    const HTREEITEM item = deleted->oldItem.item, parent = neighbour(window, TVGN_PARENT, item);
    if (!parent) return;
    const bool hasSibling = neighbour(window, TVGN_NEXT, item) || neighbour(window, TVGN_PREVIOUS, item);
    const TVITEMA changed{.mask = TVIF_CHILDREN, .item = parent, .children = hasSibling};
    tell(window, TVM_SETITEMA, 0, &changed);
}
