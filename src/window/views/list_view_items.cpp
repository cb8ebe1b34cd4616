#include "window/views/list_view_items.h"

#include <algorithm>
#include <atomic>

#include "objmgr/handlers/call.h"
#include "objmgr/instances/instance_fields.h"
#include "objmgr/values/arguments.h"
#include "objmgr/values/conversion.h"
#include "objmgr/values/value_data.h"
#include "objmgr/values/values.h"
#include "platform/text.h"
#include "toolkit/input.h"
#include "toolkit/layout_units.h"
#include "window/active_objects.h"
#include "window/control_data.h"
#include "window/dragging/drag_state.h"
#include "window/events/dispatch.h"
#include "window/events/event_tokens.h"
#include "window/views/notifications.h"

using namespace system_classes;

namespace {

constexpr char separator = '\t';

// The fields of a ListViewEntry.
constexpr uint32_t state_count = 4, overlay_shift = 8, state_picture_shift = 12, number_mask = 15;

intptr_t tell(HWND window, uint32_t message, intptr_t word = 0, const void* record = nullptr) {
    return SendMessageA(window, message, static_cast<uintptr_t>(word), reinterpret_cast<intptr_t>(record));
}

}   // namespace

// ---- texts ----------------------------------------------------------------------------------------------------------

FN_LVITEMDATA::FN_LVITEMDATA(std::string_view text) : texts(1) {
    FN_ListViewSetTextField(this, 0, text);
}

const std::string* application::FN_ListViewTextField(const FN_LVITEMDATA* record, int32_t field) {
    return field >= 0 && static_cast<size_t>(field) < record->texts.size() ? &record->texts[static_cast<size_t>(field)]
                                                                           : nullptr;
}

int32_t application::FN_ListViewSetTextField(FN_LVITEMDATA* record, int32_t field, std::string_view text) {
    if (!FN_ListViewTextField(record, field)) return 0;
    auto place = record->texts.begin() + field;
    size_t end = text.find(separator);
    *place = text.substr(0, end);
    for (; end != std::string_view::npos; end = text.find(separator)) {
        text.remove_prefix(end + 1);
        place = record->texts.emplace(place + 1, text.substr(0, text.find(separator)));
    }
    return 1;
}

void application::FN_ListViewPadFields(FN_LVITEMDATA* record, int32_t columns) {
    record->texts.resize(std::max(record->texts.size(), static_cast<size_t>(columns)));
}

int32_t application::FN_ListViewColumnCount(HWND window) {
    LVCOLUMNA column{};
    column.mask = LVCF_SUBITEM;
    int32_t count = 0;
    while (tell(window, LVM_GETCOLUMNA, count, &column)) ++count;
    return count;
}

// ---- records --------------------------------------------------------------------------------------------------------

FN_LVITEMDATA* application::FN_ListViewItemDataNew(std::string_view text) {
    static std::atomic<uint64_t> last = 0;
    auto* const record = new FN_LVITEMDATA(text);
    record->serial = ++last;
    record->data.set(0, long_flags | cell_null, type_any);
    return record;
}

void application::FN_ListViewItemDataFree(obThis* session, FN_LVITEMDATA* record) {
    if (!record) return;
    rtDataFree(session, &record->data);
    delete record;
}

FN_LVITEMDATA* application::recordOfItem(HWND window, int32_t index) {
    LVITEMA item{};
    item.mask = LVIF_PARAM;
    item.item = index;
    return tell(window, LVM_GETITEMA, 0, &item) ? reinterpret_cast<FN_LVITEMDATA*>(item.value) : nullptr;
}

uint64_t application::serialOfItem(HWND listView, int32_t index) {
    const FN_LVITEMDATA* const record = recordOfItem(listView, index);
    return record ? record->serial : 0;
}

int32_t application::FN_ListViewAddItem(obThis* session, FN_CTLDATA* control, const char* text, int32_t number) {
    FN_LVITEMDATA* const record = FN_ListViewItemDataNew(text ? text : "");
    FN_ListViewPadFields(record, FN_ListViewColumnCount(control->window));
    LVITEMA item{};
    item.mask = LVIF_TEXT | LVIF_IMAGE | LVIF_PARAM | LVIF_STATE;
    item.item = static_cast<int32_t>(tell(control->window, LVM_GETITEMCOUNT));
    item.text = LPSTR_TEXTCALLBACK;
    item.image = number - 1;
    item.value = reinterpret_cast<intptr_t>(record);
    const auto index = static_cast<int32_t>(tell(control->window, LVM_INSERTITEMA, 0, &item));
    if (index < 0) FN_ListViewItemDataFree(session, record);
    return index;
}

// ---- a script's structure -------------------------------------------------------------------------------------------

size_t application::keyOf(obThis* session, OB_DATA_NODE& data) {
    if (data.isNull()) return 0;
    if (sysfunc::isNumber(data)) return std::hash<double>()(ot_get_double_value(session, &data));
    const std::string_view text = sysfunc::bytesOf(session, &data);
    return text.empty() ? 0 : std::hash<std::string_view>()(text);
}

void application::FN_ListViewStructToItem(obThis* session, FN_LVITEMEX* item, ob_obinst* entry, HWND window) {
    const auto number = [&](uint32_t field) { return static_cast<uint32_t>(ob_get_int_field(session, entry, field)); };
    LVITEMA& own = item->item;
    own.state = (number(ListViewEntry::OverlayPictureIndex) & number_mask) << overlay_shift |
                (number(ListViewEntry::StatePictureIndex) & number_mask) << state_picture_shift;
    for (uint32_t each = 0; each < state_count; ++each)
        if (number(ListViewEntry::HasFocus + each)) own.state |= 1u << each;
    own.image = static_cast<int32_t>(number(ListViewEntry::PictureIndex)) - 1;
    item->x = FN_ConvertUnits(static_cast<int32_t>(number(ListViewEntry::X)), horizontal_units_to_pixels);
    item->y = FN_ConvertUnits(static_cast<int32_t>(number(ListViewEntry::Y)), vertical_units_to_pixels);
    own.text = LPSTR_TEXTCALLBACK;

    auto* const record = reinterpret_cast<FN_LVITEMDATA*>(own.value);
    OB_DATA_NODE cell;
    FN_ListViewSetTextField(record, own.subItem,
                            sysfunc::bytesOf(session, ob_get_field(session, entry, ListViewEntry::Label, &cell)));
    FN_ListViewPadFields(record, FN_ListViewColumnCount(window));
    values::keep(session, &record->data, *ob_get_field(session, entry, ListViewEntry::Data, &cell));
    own.key = keyOf(session, record->data);
}

void application::FN_ListViewItemToStruct(obThis* session, const FN_LVITEMEX* item, ob_obinst* entry) {
    const LVITEMA& own = item->item;
    const auto* const record = reinterpret_cast<const FN_LVITEMDATA*>(own.value);
    const auto set = [&](uint32_t field, int32_t value) { ob_set_int_field(session, entry, field, value); };
    for (uint32_t each = 0; each < state_count; ++each) set(ListViewEntry::HasFocus + each, own.state >> each & 1);
    set(ListViewEntry::PictureIndex, own.image + 1);
    set(ListViewEntry::OverlayPictureIndex, own.state >> overlay_shift & number_mask);
    set(ListViewEntry::StatePictureIndex, own.state >> state_picture_shift & number_mask);
    set(ListViewEntry::X, FN_ConvertUnits(item->x, horizontal_pixels_to_units));
    set(ListViewEntry::Y, FN_ConvertUnits(item->y, vertical_pixels_to_units));

    const std::string* const text = FN_ListViewTextField(record, own.subItem);
    char* const copy = sysfunc::newText(session, text ? text->size() : 0);
    if (text) std::ranges::copy(*text, copy);
    ob_set_ptr_field(session, entry, ListViewEntry::Label, copy);
    OB_DATA_NODE value;
    rtDataCopy(session, &value, &record->data, 1);
    ob_set_field(session, entry, ListViewEntry::Data, &value);
    rtDataFree(session, &value);   // its hold on an object; other data is the field's now
}

// ---- order ----------------------------------------------------------------------------------------------------------

namespace {

struct Order {
    obThis* session;
    FN_CTLDATA* control;
    int32_t type, column;
    list_views::SortRecord record{};   // for the control, which tells there what it compares
};

// Of the column and, where it is equal, of those after it.
int32_t compareTexts(const FN_LVITEMDATA& first, const FN_LVITEMDATA& second, int32_t column) {
    for (;; ++column) {
        const std::string *a = FN_ListViewTextField(&first, column), *b = FN_ListViewTextField(&second, column);
        if (!a && !b) return 0;
        if (a && b && *a == *b) continue;
        if (const int32_t order = lstrcmpiA(a ? a->c_str() : "", b ? b->c_str() : "")) return order;
    }
}

int32_t FN_ListViewCompare(intptr_t first, intptr_t second, intptr_t order) {
    const auto& by = *reinterpret_cast<const Order*>(order);
    const int32_t result = compareTexts(*reinterpret_cast<const FN_LVITEMDATA*>(first),
                                        *reinterpret_cast<const FN_LVITEMDATA*>(second), by.column);
    return by.type == sort_ascending ? result : -result;
}

// The control's event decides. It knows the items by their places before all this.
int32_t FN_ListViewCompare2(intptr_t, intptr_t, intptr_t order) {
    const auto& by = *reinterpret_cast<const Order*>(order);
    const auto items = static_cast<intptr_t>(platform::halves(by.record.first + 1, by.record.second + 1));
    if (FN_InstEvent(by.session, by.control->instance, static_cast<uintptr_t>(by.column) + 1, items,
                     tokenOf("lvnsort")) != event_ran)
        return 0;
    const OB_DATA_NODE* const result = rtReturnValGet(by.session);
    return result && !result->isNull() ? result->longValue : 0;
}

// Sorts all or, with an index, puts this item in its place among the others, when these are in order.
void sortBy(Order order, int32_t index = -1) {
    const HWND window = order.control->window;
    order.record = {order.type == sort_by_event ? FN_ListViewCompare2 : FN_ListViewCompare,
                    reinterpret_cast<intptr_t>(&order), static_cast<uint32_t>(order.type | order.column << 2)};
    if (index < 0 || !tell(window, LVM_PLACEITEM, index, &order.record))
        tell(window, LVM_SORTBYRECORD, 1, &order.record);
}

bool isOrder(int32_t type) {
    return type >= sort_ascending && type <= sort_by_event;
}

}   // namespace

int32_t application::sortListView(obThis* session, FN_CTLDATA* control, int32_t type, int32_t column) {
    if (!isOrder(type)) return -1;
    sortBy({session, control, type, column});
    return 1;
}

void application::FN_ListViewResort(obThis* session, FN_CTLDATA* control) {
    sortListView(session, control, dataOf<ListViewData>(*control).sortType, 0);
}

void application::placeNewItem(obThis* session, FN_CTLDATA* control, int32_t index) {
    const int32_t type = dataOf<ListViewData>(*control).sortType;
    if (isOrder(type)) sortBy({session, control, type, 0}, index);
}

// ---- what the control tells -----------------------------------------------------------------------------------------

void application::FN_ListViewGetDispInfo(NMLVDISPINFO* wanted) {
    LVITEMA& item = wanted->item;
    if (!(item.mask & LVIF_TEXT) || !item.text || item.textCapacity <= 0) return;
    item.text[0] = '\0';
    const auto* const record = reinterpret_cast<const FN_LVITEMDATA*>(item.value);
    const std::string* const text = record ? FN_ListViewTextField(record, item.subItem) : nullptr;
    if (!text) return;
    const size_t length = std::min(text->size(), static_cast<size_t>(item.textCapacity) - 1);
    item.text[text->copy(item.text, length)] = '\0';
}

void application::FN_ListViewDeleteSelected(const NMLVKEYDOWN* key) {
    const HWND window = key->header.window;
    FN_CTLDATA* const control = FN_CtlFromHwnd(window);
    if (key->key != VK_DELETE || !control || !dataOf<ListViewData>(*control).deletesItems) return;
    for (;;) {
        const intptr_t selected = SendMessageA(window, LVM_GETNEXTITEM, static_cast<uintptr_t>(-1), LVNI_SELECTED);
        if (selected < 0 || !tell(window, LVM_DELETEITEM, selected)) return;
    }
}

void application::FN_ListViewEndLabelEdit(const NMLVDISPINFO* edited, uint64_t serial) {
    const LVITEMA& item = edited->item;
    const HWND window = edited->header.window;
    if (item.item < 0 || !item.text || item.text == LPSTR_TEXTCALLBACK) return;
    int32_t index = item.item;
    FN_LVITEMDATA* record = recordOfItem(window, index);
    if (!record || record->serial != serial) {   // the script has sorted or deleted
        index = 0;
        while ((record = recordOfItem(window, index)) && record->serial != serial) ++index;
    }
    if (!record) return;
    std::string label = item.text;
    std::ranges::replace(label, separator, ' ');   // it would begin the next column
    FN_ListViewSetTextField(record, 0, label);
    LVITEMA asked{};
    asked.text = LPSTR_TEXTCALLBACK;
    tell(window, LVM_SETITEMTEXTA, index, &asked);
}

void application::FN_ListViewDeleteItem(const NMLISTVIEW* deleted) {
    if (obThis* const session = FN_RtFromHwnd(deleted->header.window))
        FN_ListViewItemDataFree(session, reinterpret_cast<FN_LVITEMDATA*>(deleted->value));
}

int32_t application::FN_ListViewItemAtPointer(obThis* session, ob_obinst* listView) {
    const FN_CTLDATA* const control = FN_CtlFromInst(session, listView);
    if (!control) return -1;
    LVHITTESTINFO hit{platform::mapped(platform::pointOf(GetMessagePos()), 0, control->window), 0, -1};
    const auto index = static_cast<int32_t>(tell(control->window, LVM_HITTEST, 0, &hit));
    return index < 0 ? -1 : index + 1;
}

// What was dropped within the list view that it comes from goes where the pointer has gone.
void application::FN_ListViewDragItems(HWND window) {
    obThis* const session = FN_RtFromHwnd(window);
    FN_CTLDATA* const control = FN_CtlFromHwnd(window);
    if (!session || !control || partOf<DragState>(session).dropped != window ||
        dataOf<ListViewData>(*control).keepsPlaces)
        return;
    const POINT from = partOf<DragState>(session).start, to = platform::pointOf(static_cast<intptr_t>(GetMessagePos()));
    for (intptr_t index = -1;
         (index = SendMessageA(window, LVM_GETNEXTITEM, static_cast<uintptr_t>(index), LVNI_SELECTED)) >= 0;) {
        POINT place;
        tell(window, LVM_GETITEMPOSITION, index, &place);
        place = {place.x + to.x - from.x, place.y + to.y - from.y};
        tell(window, LVM_SETITEMPOSITION32, index, &place);
    }
}
