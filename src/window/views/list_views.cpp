// The functions that scripts call on a list view: pictures, items, columns, searching, sorting.
//
// Scripts count from 1 and place things in layout units; the control counts from 0 and in pixels. Everything is done by its
// messages. The result is 1 or a number, and -1 for what didn't work, also while the control isn't open.

#include <algorithm>

#include "objmgr/values/references.h"
#include "toolkit/layout_units.h"
#include "window/called_control.h"
#include "window/control_data.h"
#include "window/pictures/resource_cache.h"
#include "window/views/list_view_items.h"
#include "window/views/notifications.h"

using namespace sysfunc;
using system_classes::ListViewControl;

namespace {

constexpr uint16_t alignment_enumeration = system_enumerations::Alignment;
constexpr int32_t formats[] = {LVCFMT_LEFT, LVCFMT_CENTER, LVCFMT_RIGHT};   // by Alignment

// An open list view. A script may close it in an event that one of its messages fires; then they do nothing any more.
class ListView : public CalledControl {
public:
    using CalledControl::CalledControl;

    FN_CTLDATA* control() const { return FN_CtlFromHwnd(window()); }   // null once it is closed
    void redraw() const { InvalidateRect(window(), nullptr, 1); }
    int32_t count() const { return static_cast<int32_t>(send(LVM_GETITEMCOUNT)); }
    template <class Work>
    void forRecords(Work work) const {
        for (int32_t index = 0; FN_LVITEMDATA* const record = recordOfItem(window(), index); ++index) work(*record);
    }
};

// Null for a null argument, -1 while the control isn't open, else what `work` gives.
template <class Work>
int32_t answer(obThis* session, const Arguments& arguments, Work work) {
    if (arguments.anyNull()) return giveInteger(session, -1, true);
    const ListView list(session);
    return giveInteger(session, list.isOpen() ? static_cast<int32_t>(work(list)) : -1);
}
template <class Work>
int32_t answer(obThis* session, Work work) {
    return answer(session, Arguments(session, 0), work);
}

int32_t done(intptr_t succeeded) {
    return succeeded ? 1 : -1;
}
int32_t fromOne(intptr_t index) {   // -1 stays
    return static_cast<int32_t>(index < 0 ? -1 : index + 1);
}

// ---- pictures -------------------------------------------------------------------------------------------------------

struct PictureKind {
    int32_t list;
    uint32_t firstField;   // width, height and mask colour
};
constexpr PictureKind large{LVSIL_NORMAL, ListViewControl::LargeWidth}, small{LVSIL_SMALL, ListViewControl::SmallWidth},
    states{LVSIL_STATE, ListViewControl::StateWidth};

KZ_BITMAPLIST* picturesOf(const ListView& list, const PictureKind& kind) {
    return reinterpret_cast<KZ_BITMAPLIST*>(list.send(LVM_GETIMAGELIST, kind.list));
}

int32_t addPicture(obThis* session, int32_t count, const PictureKind& kind) {
    Arguments arguments(session, count);
    const std::string name(arguments.text());
    return answer(session, arguments, [&](const ListView& list) {
        KZ_BITMAPLIST *const before = picturesOf(list, kind), *pictures = before;
        const int32_t index = FN_ImageListAddPicture(session, calledObject(session), kind.firstField, list.window(),
                                                     name.c_str(), &pictures, kind.list == LVSIL_SMALL);
        if (index <= 0) return -1;
        if (pictures != before)
            list.send(LVM_SETIMAGELIST, kind.list, pictures);
        else if (kind.list != LVSIL_STATE)
            list.redraw();
        return index;
    });
}

void dropPictures(const ListView& list, const PictureKind& kind) {
    KZ_BITMAPLIST* const pictures = picturesOf(list, kind);
    list.send(LVM_SETIMAGELIST, kind.list);
    KZImageList_Destroy(pictures);
}

int32_t deletePicture(obThis* session, int32_t count, const PictureKind& kind) {
    Arguments arguments(session, count);
    const int32_t index = arguments.shortNumber();
    return answer(session, arguments, [&](const ListView& list) {
        KZ_BITMAPLIST* const pictures = picturesOf(list, kind);
        if (!pictures || index < 1 || index > KZImageList_GetImageCount(pictures)) return -1;
        if (!KZImageList_Remove(pictures, index - 1)) return -1;
        if (KZImageList_GetImageCount(pictures) == 0)
            dropPictures(list, kind);
        else if (kind.list != LVSIL_STATE)
            list.redraw();
        return 1;
    });
}

int32_t deletePictures(obThis* session, const PictureKind& kind) {
    return answer(session, [&](const ListView& list) {
        if (!picturesOf(list, kind)) return -1;
        dropPictures(list, kind);
        return 1;
    });
}

}   // namespace

SYSTEM_FUNCTION(fnLVAddLargePicture) {
    return addPicture(session, count, large);
}
SYSTEM_FUNCTION(fnLVDeleteLargePicture) {
    return deletePicture(session, count, large);
}
SYSTEM_FUNCTION(fnLVDeleteLargePictures) {
    return deletePictures(session, large);
}
SYSTEM_FUNCTION(fnLVAddSmallPicture) {
    return addPicture(session, count, small);
}
SYSTEM_FUNCTION(fnLVDeleteSmallPicture) {
    return deletePicture(session, count, small);
}
SYSTEM_FUNCTION(fnLVDeleteSmallPictures) {
    return deletePictures(session, small);
}
SYSTEM_FUNCTION(fnLVAddStatePicture) {
    return addPicture(session, count, states);
}
SYSTEM_FUNCTION(fnLVDeleteStatePicture) {
    return deletePicture(session, count, states);
}
SYSTEM_FUNCTION(fnLVDeleteStatePictures) {
    return deletePictures(session, states);
}

SYSTEM_FUNCTION(fnLVSetOverlayPicture) {
    Arguments arguments(session, count);
    const int32_t overlay = arguments.shortNumber(), picture = arguments.shortNumber();
    return answer(session, arguments, [&](const ListView& list) {
        int32_t succeeded = 0;
        for (const PictureKind* kind : {&large, &small})
            succeeded |= KZImageList_SetOverlayImage(picturesOf(list, *kind), picture - 1, overlay);
        return done(succeeded);
    });
}

// ---- items ----------------------------------------------------------------------------------------------------------

namespace {

constexpr uint32_t all_states = 0xFFFF;

// The rest of the arguments: a label and a picture, or a ListViewEntry.
int32_t insertItem(obThis* session, Arguments& arguments, int32_t index, bool hasEntry) {
    const std::string label(hasEntry ? "" : arguments.text());
    const int32_t picture = hasEntry ? 0 : arguments.shortNumber();
    ob_obinst* const entry = hasEntry ? arguments.object() : nullptr;
    return answer(session, arguments, [&](const ListView& list) {
        FN_LVITEMDATA* const record = FN_ListViewItemDataNew(label);
        FN_LVITEMEX given{};
        given.item.mask = LVIF_TEXT | LVIF_IMAGE | LVIF_PARAM | LVIF_STATE;
        given.item.item = index < 0 ? list.count() : index - 1;
        given.item.text = LPSTR_TEXTCALLBACK;
        given.item.value = reinterpret_cast<intptr_t>(record);
        if (hasEntry) {
            FN_ListViewStructToItem(session, &given, entry, list.window());
        } else {
            FN_ListViewPadFields(record, FN_ListViewColumnCount(list.window()));
            given.item.image = picture - 1;
        }
        const auto inserted = static_cast<int32_t>(list.send(LVM_INSERTITEMA, 0, &given.item));
        if (inserted < 0) {
            FN_ListViewItemDataFree(session, record);
            return -1;
        }
        const POINT place{given.x, given.y};
        if (place != POINT{}) list.send(LVM_SETITEMPOSITION32, inserted, &place);
        if (FN_CTLDATA* const control = list.control()) placeNewItem(session, control, inserted);
        return inserted + 1;   // where it was put, also when it has moved since
    });
}

// Of the same item, for reading and writing. False when there is none.
bool readItem(const ListView& list, FN_LVITEMEX& item, int32_t index, int32_t column) {
    item.item.mask = LVIF_IMAGE | LVIF_PARAM | LVIF_STATE;
    item.item.item = index - 1;
    item.item.subItem = column - 1;
    item.item.stateMask = all_states;
    POINT place;
    if (!list.send(LVM_GETITEMA, 0, &item.item) || !list.send(LVM_GETITEMPOSITION, index - 1, &place)) return false;
    item.x = place.x;
    item.y = place.y;
    return item.item.value;
}

}   // namespace

SYSTEM_FUNCTION(fnLVAddItem) {
    Arguments arguments(session, count);
    return insertItem(session, arguments, -1, count == 1);
}

SYSTEM_FUNCTION(fnLVInsertItem) {
    Arguments arguments(session, count);
    const int32_t index = arguments.shortNumber();
    return insertItem(session, arguments, std::max(index, 0), count == 2);
}

SYSTEM_FUNCTION(fnLVDeleteItem) {
    Arguments arguments(session, count);
    const int32_t index = arguments.shortNumber();
    return answer(session, arguments, [&](const ListView& list) { return done(list.send(LVM_DELETEITEM, index - 1)); });
}

SYSTEM_FUNCTION(fnLVDeleteItems) {
    return answer(session, [](const ListView& list) { return done(list.send(LVM_DELETEALLITEMS)); });
}

SYSTEM_FUNCTION(fnLVGetItem1) {
    Arguments arguments(session, count);
    const int32_t index = arguments.shortNumber(), column = count > 2 ? arguments.shortNumber() : 1;
    if (arguments.anyNull()) return giveInteger(session, -1, true);
    OT_REFPAK* const variable = arguments.variable();
    return answer(session, [&](const ListView& list) {
        FN_LVITEMEX item{};
        const OB_DATA_NODE* const entry = variable ? references::target(session, variable) : nullptr;
        if (!entry || !entry->instance || !readItem(list, item, index, column)) return -1;
        FN_ListViewItemToStruct(session, &item, entry->instance);
        return 1;
    });
}

SYSTEM_FUNCTION(fnLVSetItem1) {
    Arguments arguments(session, count);
    const int32_t index = arguments.shortNumber(), column = count > 2 ? arguments.shortNumber() : 1;
    ob_obinst* const entry = arguments.object();
    return answer(session, arguments, [&](const ListView& list) {
        FN_LVITEMEX item{};
        if (!readItem(list, item, index, column)) return -1;
        FN_ListViewStructToItem(session, &item, entry, list.window());
        item.item.mask = LVIF_TEXT | LVIF_IMAGE | LVIF_PARAM | LVIF_STATE;
        if (!list.send(LVM_SETITEMA, 0, &item.item)) return -1;
        const POINT place{item.x, item.y};
        list.send(LVM_SETITEMPOSITION32, index - 1, &place);
        return 1;
    });
}

SYSTEM_FUNCTION(fnLVGetItem2) {
    Arguments arguments(session, count);
    const int32_t index = arguments.shortNumber(), column = arguments.shortNumber();
    if (arguments.anyNull()) return giveInteger(session, -1, true);
    OT_REFPAK* const variable = arguments.variable();
    return answer(session, [&](const ListView& list) {
        const FN_LVITEMDATA* const record = recordOfItem(list.window(), index - 1);
        const std::string* const text = record ? FN_ListViewTextField(record, column - 1) : nullptr;
        if (!text || !variable) return -1;
        assignText(session, variable, *text);
        return 1;
    });
}

SYSTEM_FUNCTION(fnLVSetItem2) {
    Arguments arguments(session, count);
    const int32_t index = arguments.shortNumber(), column = arguments.shortNumber();
    const std::string label(arguments.text());
    return answer(session, arguments, [&](const ListView& list) {
        FN_LVITEMDATA* const record = recordOfItem(list.window(), index - 1);
        if (!record || !FN_ListViewSetTextField(record, column - 1, label)) return -1;
        list.send(LVM_UPDATE, index - 1);
        return 1;
    });
}

SYSTEM_FUNCTION(fnLVGetItemAtPointer) {
    return giveLong(session, FN_ListViewItemAtPointer(session, calledObject(session)));
}

SYSTEM_FUNCTION(fnLVEditLabel) {
    Arguments arguments(session, count);
    const int32_t index = arguments.shortNumber();
    return answer(session, arguments, [&](const ListView& list) {
        SetFocus(list.window());
        return done(list.send(LVM_EDITLABELA, index - 1));
    });
}

SYSTEM_FUNCTION(fnLVFindItem1) {
    Arguments arguments(session, count);
    const int32_t start = arguments.shortNumber();
    const std::string label(arguments.text());
    const int32_t partial = arguments.item(), wrap = arguments.item();
    return answer(session, arguments, [&](const ListView& list) {
        const LVFINDINFOA wanted{.flags = LVFI_STRING | (partial ? LVFI_PARTIAL : 0) | (wrap ? LVFI_WRAP : 0),
                                 .text = label.c_str(),
                                 .value = 0,
                                 .point = {},
                                 .direction = 0};
        return fromOne(list.send(LVM_FINDITEMA, start - 1, &wanted));
    });
}

SYSTEM_FUNCTION(fnLVFindItem2) {
    Arguments arguments(session, count);
    constexpr uint32_t directions[] = {LVNI_TOLEFT, LVNI_ABOVE, LVNI_TORIGHT, LVNI_BELOW};
    const int32_t start = arguments.shortNumber(), direction = arguments.item();
    uint32_t flags = direction >= 0 && direction < 4 ? directions[direction] : LVNI_ALL;
    for (const uint32_t state : {LVNI_FOCUSED, LVNI_SELECTED, LVNI_CUT, LVNI_DROPHILITED})
        if (arguments.item()) flags |= state;
    return answer(session, arguments, [&](const ListView& list) {
        return fromOne(list.send(LVM_GETNEXTITEM, start - 1, intptr_t{flags}));
    });
}

SYSTEM_FUNCTION(fnLVSelectedIndex) {
    return answer(
        session, [](const ListView& list) { return fromOne(list.send(LVM_GETNEXTITEM, -1, intptr_t{LVNI_SELECTED})); });
}

SYSTEM_FUNCTION(fnLVArrange) {
    return answer(session, [](const ListView& list) { return done(list.send(LVM_ARRANGE, LVA_DEFAULT)); });
}

SYSTEM_FUNCTION(fnLVGetOrigin) {
    Arguments arguments(session, count);
    OT_REFPAK *const x = arguments.variable(), *const y = arguments.variable();
    return answer(session, [&](const ListView& list) {
        POINT origin;
        if (!x || !y || !list.send(LVM_GETORIGIN, 0, &origin)) return -1;
        const auto units = [](int32_t pixels, int32_t kind) {
            return static_cast<int16_t>(FN_ConvertUnits(pixels, kind));
        };
        ot_assign_ref_int(session, x, units(origin.x, horizontal_pixels_to_units), 0);
        ot_assign_ref_int(session, y, units(origin.y, vertical_pixels_to_units), 0);
        return 1;
    });
}

SYSTEM_FUNCTION(fnLVSort) {
    Arguments arguments(session, count);
    const int32_t type = arguments.item(), column = count > 1 ? arguments.shortNumber() : 1;
    return answer(session, arguments, [&](const ListView& list) {
        const int32_t sorted = sortListView(session, list.control(), type, column - 1);
        if (sorted < 0 || type == sort_by_event) return sorted;
        LVITEMA focused{};   // the first selected item comes into view
        focused.mask = LVIF_STATE;
        focused.item = static_cast<int32_t>(list.send(LVM_GETNEXTITEM, -1, intptr_t{LVNI_SELECTED}));
        focused.state = LVIS_FOCUSED;
        list.send(LVM_SETITEMA, 0, &focused);
        return sorted;
    });
}

SYSTEM_FUNCTION(fnLVTotalItems) {
    return answer(session, [](const ListView& list) { return list.count(); });
}

SYSTEM_FUNCTION(fnLVTotalSelected) {
    return answer(session, [](const ListView& list) { return list.send(LVM_GETSELECTEDCOUNT); });
}

// ---- columns --------------------------------------------------------------------------------------------------------

namespace {

struct ColumnArguments {
    explicit ColumnArguments(Arguments& arguments)
        : label(arguments.text()), alignment(arguments.item()), width(arguments.shortNumber()) {}

    LVCOLUMNA column() {
        return {.mask = LVCF_FMT | LVCF_WIDTH | LVCF_TEXT,
                .format = isKnown() ? formats[alignment] : LVCFMT_LEFT,
                .width = FN_ConvertUnits(width, horizontal_units_to_pixels),
                .text = label.data(),
                .textCapacity = 0,
                .subItem = 0};
    }
    bool isKnown() const { return alignment >= 0 && alignment < 3; }

    std::string label;
    int32_t alignment, width;
};

int32_t insertColumn(const ListView& list, int32_t index, ColumnArguments& given) {
    LVCOLUMNA column = given.column();
    const auto inserted = static_cast<int32_t>(list.send(LVM_INSERTCOLUMNA, index, &column));
    if (inserted < 0) return -1;
    if (inserted > 0)   // the first column shows the labels, which are there
        list.forRecords([&](FN_LVITEMDATA& record) {
            if (static_cast<size_t>(inserted) <= record.texts.size())
                record.texts.emplace(record.texts.begin() + inserted);
        });
    list.redraw();
    return inserted + 1;
}

}   // namespace

SYSTEM_FUNCTION(fnLVAddColumn) {
    Arguments arguments(session, count);
    ColumnArguments given(arguments);
    return answer(session, arguments, [&](const ListView& list) {
        return given.isKnown() ? insertColumn(list, FN_ListViewColumnCount(list.window()), given) : -1;
    });
}

SYSTEM_FUNCTION(fnLVInsertColumn) {
    Arguments arguments(session, count);
    const int32_t index = arguments.shortNumber();
    ColumnArguments given(arguments);
    return answer(session, arguments, [&](const ListView& list) { return insertColumn(list, index - 1, given); });
}

SYSTEM_FUNCTION(fnLVDeleteColumn) {
    Arguments arguments(session, count);
    const int32_t index = arguments.shortNumber();
    return answer(session, arguments, [&](const ListView& list) {
        if (!list.send(LVM_DELETECOLUMN, index - 1)) return -1;
        if (FN_ListViewColumnCount(list.window()))   // the last column leaves the labels
            list.forRecords([&](FN_LVITEMDATA& record) {
                if (FN_ListViewTextField(&record, index - 1)) record.texts.erase(record.texts.begin() + index - 1);
                FN_ListViewPadFields(&record, 1);
            });
        list.redraw();
        return 1;
    });
}

SYSTEM_FUNCTION(fnLVDeleteColumns) {
    return answer(session, [](const ListView& list) {
        int32_t deleted = 0;
        while (list.send(LVM_DELETECOLUMN)) ++deleted;
        if (deleted == 0) return -1;
        list.forRecords([](FN_LVITEMDATA& record) { record.texts.resize(1); });
        list.redraw();
        return 1;
    });
}

SYSTEM_FUNCTION(fnLVGetColumn) {
    Arguments arguments(session, count);
    const int32_t index = arguments.shortNumber();
    if (arguments.anyNull()) return giveInteger(session, -1, true);
    OT_REFPAK *const label = arguments.variable(), *const alignment = arguments.variable(),
                     *const width = arguments.variable();
    return answer(session, [&](const ListView& list) {
        std::string title(4096, '\0');
        LVCOLUMNA column{};
        column.mask = LVCF_FMT | LVCF_WIDTH | LVCF_TEXT;
        column.text = title.data();
        column.textCapacity = static_cast<int32_t>(title.size());
        if (!label || !alignment || !width || !list.send(LVM_GETCOLUMNA, index - 1, &column)) return -1;
        const auto* const format = std::ranges::find(formats, column.format & 3);
        const auto place = format == std::end(formats) ? 0 : format - formats;
        assignText(session, label, title.c_str());
        ot_assign_ref_enum(session, alignment, static_cast<uint16_t>(place), 0, alignment_enumeration);
        ot_assign_ref_int(session, width,
                          static_cast<int16_t>(FN_ConvertUnits(column.width, horizontal_pixels_to_units)), 0);
        return 1;
    });
}

SYSTEM_FUNCTION(fnLVSetColumn) {
    Arguments arguments(session, count);
    const int32_t index = arguments.shortNumber();
    ColumnArguments given(arguments);
    return answer(session, arguments, [&](const ListView& list) {
        const LVCOLUMNA column = given.column();
        list.send(LVM_SETCOLUMNA, index - 1, &column);
        list.redraw();
        return 1;
    });
}

SYSTEM_FUNCTION(fnLVTotalColumns) {
    return answer(session, [](const ListView& list) { return FN_ListViewColumnCount(list.window()); });
}

// Bound to nothing: what it was for is gone, and companions may still look for its name.
SYSTEM_FUNCTION(fnLVDataSource) {
    Arguments arguments(session, count);
    arguments.object();
    return giveInteger(session, -1, arguments.anyNull());
}
