// The functions that scripts call on a tree: pictures, items, what is expanded and selected, sorting.
//
// Scripts know items by numbers (tree_view_items.h), of which 0 stands for the root or for none, and count pictures from 1.
// Everything is done by the control's messages. The result is 1 or a number, and -1 for what didn't work, also while the control isn't
// open.

#include <utility>

#include "objmgr/values/references.h"
#include "window/called_control.h"
#include "window/pictures/resource_cache.h"
#include "window/views/notifications.h"
#include "window/views/tree_view_items.h"

using namespace sysfunc;
using system_classes::TreeViewControl;

namespace {

class Tree : public CalledControl {
public:
    using CalledControl::CalledControl;

    bool isOpen() const { return window() && control()->state; }
    FN_CTLDATA* control() const { return &**this; }
    TreeViewState& state() const { return stateOf<TreeViewState>(**this); }
    HTREEITEM itemOf(int32_t number) const { return FN_TreeViewHandleItem(state(), number); }
    HTREEITEM neighbour(intptr_t way, HTREEITEM item) const {
        return static_cast<HTREEITEM>(send(TVM_GETNEXTITEM, way, item));
    }
};

int32_t done(intptr_t succeeded) {
    return succeeded ? 1 : -1;
}

// Null for a null argument or object, -1 while the control isn't open, else what `work` gives.
template <class Work>
int32_t answer(obThis* session, const Arguments& arguments, Work work,
               int32_t (*give)(obThis*, int32_t, bool) = giveInteger) {
    const Tree tree(session);
    if (tree.isNull() || arguments.anyNull()) return give(session, -1, true);
    return give(session, tree.isOpen() ? static_cast<int32_t>(work(tree)) : -1, false);
}
int32_t giveNumber(obThis* session, int32_t number, bool null) {
    return giveLong(session, number, null);
}

// With the item that the only argument names. Where none is allowed, `work` gets 0.
template <class Work>
int32_t answerForItem(obThis* session, int32_t count, Work work, bool mayBeNone = false) {
    Arguments arguments(session, count);
    const int32_t number = arguments.number();
    return answer(session, arguments, [&](const Tree& tree) {
        const HTREEITEM item = tree.itemOf(number);
        return item || (mayBeNone && number == 0) ? static_cast<int32_t>(work(tree, item)) : -1;
    });
}

// ---- pictures -------------------------------------------------------------------------------------------------------------------------

struct PictureKind {
    intptr_t list;
    uint32_t firstField;   // width, height and mask colour
    KZ_BITMAPLIST* TreeViewState::*images;
};
constexpr PictureKind usual{TVSIL_NORMAL, TreeViewControl::PictureWidth, &TreeViewState::images},
    states{TVSIL_STATE, TreeViewControl::StateWidth, &TreeViewState::stateImages};

// Number 0 of the state pictures means none, so a list of them begins with a picture that nobody sees.
int32_t addPicture(obThis* session, int32_t count, const PictureKind& kind) {
    Arguments arguments(session, count);
    const std::string name(arguments.text());
    return answer(session, arguments, [&](const Tree& tree) {
        KZ_BITMAPLIST*& images = tree.state().*kind.images;
        const auto add = [&] {
            return FN_ImageListAddPicture(session, tree->instance, kind.firstField, tree.window(), name.c_str(),
                                          &images, false);
        };
        const bool isNew = !images, isState = kind.list == TVSIL_STATE;
        int32_t number = add();
        if (number > 0 && isNew && isState) number = add();
        if (number <= 0) return -1;
        if (isNew)
            tree.send(TVM_SETIMAGELIST, kind.list, images);
        else
            InvalidateRect(tree.window(), nullptr, 1);
        return number - isState;
    });
}

bool dropPictures(const Tree& tree, const PictureKind& kind) {
    KZ_BITMAPLIST* const images = std::exchange(tree.state().*kind.images, nullptr);
    if (!images) return false;
    tree.send(TVM_SETIMAGELIST, kind.list);
    KZImageList_Destroy(images);
    return true;
}

int32_t deletePicture(obThis* session, int32_t count, const PictureKind& kind) {
    Arguments arguments(session, count);
    const int32_t number = arguments.shortNumber();
    return answer(session, arguments, [&](const Tree& tree) {
        KZ_BITMAPLIST* const images = tree.state().*kind.images;
        const int32_t unseen = kind.list == TVSIL_STATE, index = number - 1 + unseen;
        if (!images || number < 1 || !KZImageList_Remove(images, index)) return -1;
        if (KZImageList_GetImageCount(images) == unseen)
            dropPictures(tree, kind);
        else
            InvalidateRect(tree.window(), nullptr, 1);
        return 1;
    });
}

int32_t deletePictures(obThis* session, const PictureKind& kind) {
    return answer(session, Arguments(session, 0), [&](const Tree& tree) { return done(dropPictures(tree, kind)); });
}

}   // namespace

SYSTEM_FUNCTION(fnTVAddPicture) {
    return addPicture(session, count, usual);
}
SYSTEM_FUNCTION(fnTVDeletePicture) {
    return deletePicture(session, count, usual);
}
SYSTEM_FUNCTION(fnTVDeletePictures) {
    return deletePictures(session, usual);
}
SYSTEM_FUNCTION(fnTVAddStatePicture) {
    return addPicture(session, count, states);
}
SYSTEM_FUNCTION(fnTVDeleteStatePicture) {
    return deletePicture(session, count, states);
}
SYSTEM_FUNCTION(fnTVDeleteStatePictures) {
    return deletePictures(session, states);
}

SYSTEM_FUNCTION(fnTVSetOverlayPicture) {
    Arguments arguments(session, count);
    const int32_t overlay = arguments.shortNumber(), picture = arguments.shortNumber();
    return answer(session, arguments, [&](const Tree& tree) {
        KZ_BITMAPLIST* const images = tree.state().images;
        return done(images && KZImageList_SetOverlayImage(images, picture - 1, overlay));
    });
}

SYSTEM_FUNCTION(fnTVSetLevelPictures) {
    Arguments arguments(session, count);
    const int32_t level = arguments.shortNumber();
    LevelPictures pictures;
    for (int32_t* each : {&pictures.picture, &pictures.selected, &pictures.state, &pictures.overlay})
        *each = arguments.shortNumber();
    return answer(session, arguments, [&](const Tree& tree) {
        if (level < 1 || std::min({pictures.picture, pictures.selected, pictures.state, pictures.overlay}) < 0)
            return -1;
        const auto place = static_cast<size_t>(level) - 1;
        std::vector<LevelPictures>& levels = tree.state().levels;
        if (levels.size() <= place) levels.resize(place + 1);
        levels[place] = pictures;
        TVITEMA changed = itemWith(pictures);
        size_t depth = 0;
        for (HTREEITEM item = tree.neighbour(TVGN_ROOT, 0); item;) {   // no further down than that level
            HTREEITEM next = 0;
            if (depth == place) {
                changed.item = item;
                tree.send(TVM_SETITEMA, 0, &changed);
            } else if ((next = tree.neighbour(TVGN_CHILD, item))) {
                ++depth;
            }
            while (!next && item) {
                next = tree.neighbour(TVGN_NEXT, item);
                if (next) break;
                item = tree.neighbour(TVGN_PARENT, item);
                --depth;
            }
            item = next;
        }
        return 1;
    });
}

// ---- items ----------------------------------------------------------------------------------------------------------------------------

namespace {

// The rest of the arguments: a label and a picture, or a TreeViewEntry.
int32_t insertItem(obThis* session, Arguments& arguments, int32_t parentNumber, bool hasEntry, HTREEITEM place,
                   int32_t afterNumber = 0) {
    const std::string label(hasEntry ? "" : arguments.text());
    const int32_t picture = hasEntry ? 0 : arguments.shortNumber();
    ob_obinst* const entry = hasEntry ? arguments.object() : nullptr;
    const auto insert = [&](const Tree& tree) -> int32_t {
        const HTREEITEM parent = tree.itemOf(parentNumber), after = place ? place : tree.itemOf(afterNumber);
        if ((parentNumber && !parent) || !after || (hasEntry && !entry)) return -1;
        if (!place && tree.neighbour(TVGN_PARENT, after) != parent) return -1;
        TreeItemRecord* const record = newTreeItemRecord();
        TreeItemValues values{.label = label};
        values.item.value = reinterpret_cast<intptr_t>(record);
        values.item.mask = TVIF_TEXT | TVIF_IMAGE | TVIF_PARAM | TVIF_SELECTEDIMAGE;
        if (hasEntry) {
            FN_TreeViewStructToItem(session, &values, entry);
            values.item.mask |= TVIF_STATE | TVIF_CHILDREN;
        } else {
            values.item.text = values.label.data();
            values.item.image = values.item.selectedImage = picture - 1;
        }
        const bool isChosen = values.item.state & TVIS_FOCUSED;   // when it has the number that SelChanged tells
        if (isChosen) values.item.state &= ~(TVIS_FOCUSED | TVIS_SELECTED);
        const int32_t type = dataOf<TreeViewData>(*tree.control()).sortType;
        TVINSERTSTRUCTA inserted{parent, type ? TVI_LAST : after, values.item};
        FN_TreeViewApplyLevelPictures(session, tree.control(), &inserted);
        const auto item = static_cast<HTREEITEM>(tree.send(TVM_INSERTITEMA, 0, &inserted));
        if (!item) {
            freeTreeItemRecord(session, record);
            return -1;
        }
        record->item = item;
        const int32_t number = record->number = FN_TreeViewHandleAlloc(tree.state(), item);
        if (parent) {
            const TVITEMA changed{.mask = TVIF_CHILDREN, .item = parent, .children = 1};
            tree.send(TVM_SETITEMA, 0, &changed);
        }
        if (type) {
            const TVSORTCB order = orderOf(tree.control(), parent, type);
            tree.send(TVM_SORTCHILDRENCB, 0, &order);
        }
        if (isChosen) {
            const TVITEMA changed{.mask = TVIF_STATE, .item = item, .state = TVIS_FOCUSED, .stateMask = TVIS_FOCUSED};
            tree.send(TVM_SETITEMA, 0, &changed);
        }
        return number;
    };
    return answer(session, arguments, insert, giveNumber);
}

int32_t insertAt(obThis* session, int32_t count, HTREEITEM place) {
    Arguments arguments(session, count);
    const int32_t parent = arguments.number();
    return insertItem(session, arguments, parent, count == 2, place);
}

}   // namespace

SYSTEM_FUNCTION(fnTVInsertItem) {
    Arguments arguments(session, count);
    const int32_t parent = arguments.number(), after = arguments.number();
    return insertItem(session, arguments, parent, count == 3, 0, after);
}
SYSTEM_FUNCTION(fnTVInsertItemFirst) {
    return insertAt(session, count, TVI_FIRST);
}
SYSTEM_FUNCTION(fnTVInsertItemLast) {
    return insertAt(session, count, TVI_LAST);
}
SYSTEM_FUNCTION(fnTVInsertItemSort) {
    return insertAt(session, count, TVI_SORT);
}

SYSTEM_FUNCTION(fnTVGetItem) {
    Arguments arguments(session, count);
    const int32_t number = arguments.number();
    if (arguments.anyNull()) return giveInteger(session, -1, true);
    OT_REFPAK* const variable = arguments.variable();
    return answer(session, Arguments(session, 0), [&](const Tree& tree) {
        const HTREEITEM item = tree.itemOf(number);
        const OB_DATA_NODE* const entry = variable ? references::target(session, variable) : nullptr;
        if (!item || !entry || !entry->instance) return -1;
        FN_TreeViewItemToStruct(session, tree.window(), item, entry->instance);
        return 1;
    });
}

SYSTEM_FUNCTION(fnTVSetItem) {
    Arguments arguments(session, count);
    const int32_t number = arguments.number();
    ob_obinst* const entry = arguments.object();
    return answer(session, arguments, [&](const Tree& tree) {
        const HTREEITEM item = tree.itemOf(number);
        if (!item || !entry) return -1;
        TreeItemValues values;
        values.item.value = reinterpret_cast<intptr_t>(recordOfItem(tree.window(), item));
        FN_TreeViewStructToItem(session, &values, entry);
        values.item.item = item;
        values.item.mask = TVIF_TEXT | TVIF_IMAGE | TVIF_PARAM | TVIF_STATE | TVIF_SELECTEDIMAGE | TVIF_CHILDREN;
        return tree.send(TVM_SETITEMA, 0, &values.item) > 0 ? 1 : -1;
    });
}

SYSTEM_FUNCTION(fnTVDeleteItem) {
    return answerForItem(
        session, count,
        [](const Tree& tree, HTREEITEM item) { return done(tree.send(TVM_DELETEITEM, 0, item ? item : TVI_ROOT)); },
        true);
}

SYSTEM_FUNCTION(fnTVEditLabel) {
    return answerForItem(session, count, [](const Tree& tree, HTREEITEM item) {
        SetFocus(tree.window());
        return done(tree.send(TVM_EDITLABELA, 0, item));
    });
}

SYSTEM_FUNCTION(fnTVFindItem) {
    Arguments arguments(session, count);
    const int32_t step = arguments.item(), number = arguments.number();   // the steps are the control's own ways
    const auto find = [&](const Tree& tree) {
        const intptr_t way = step >= 0 && step <= static_cast<int32_t>(TVGN_CARET) ? step : intptr_t{TVGN_ROOT};
        const HTREEITEM from = tree.itemOf(number);
        const HTREEITEM found = number && !from ? 0 : tree.neighbour(way, from);
        return found ? FN_TreeViewItemHandle(session, tree.control(), found) : -1;
    };
    return answer(session, arguments, find, giveNumber);
}

SYSTEM_FUNCTION(fnTVGetItemAtPointer) {
    ob_obinst* const object = calledObject(session);
    return giveLong(session, object ? FN_TreeViewItemAtPointer(session, object) : -1);
}

// ---- what is expanded and selected ----------------------------------------------------------------------------------------------------

SYSTEM_FUNCTION(fnTVExpandItem) {
    return answerForItem(session, count, [](const Tree& tree, HTREEITEM item) {
        return done(views::setExpanded(tree.window(), item, true));
    });
}
SYSTEM_FUNCTION(fnTVCollapseItem) {
    return answerForItem(session, count, [](const Tree& tree, HTREEITEM item) {
        return done(views::setExpanded(tree.window(), item, false));
    });
}
SYSTEM_FUNCTION(fnTVExpandAll) {
    return answerForItem(session, count, [](const Tree& tree, HTREEITEM item) {
        KZTreeView_ExpandAll(tree.window(), item);
        return 1;
    });
}

SYSTEM_FUNCTION(fnTVSelectItem) {
    return answerForItem(
        session, count,
        [](const Tree& tree, HTREEITEM item) { return done(tree.send(TVM_SELECTITEM, TVGN_CARET, item)); }, true);
}
SYSTEM_FUNCTION(fnTVSetDropHighlight) {
    return answerForItem(
        session, count,
        [](const Tree& tree, HTREEITEM item) { return done(tree.send(TVM_SELECTITEM, TVGN_DROPHILITE, item)); }, true);
}
SYSTEM_FUNCTION(fnTVSetFirstVisible) {
    return answerForItem(session, count, [](const Tree& tree, HTREEITEM item) {
        return done(tree.send(TVM_SELECTITEM, TVGN_FIRSTVISIBLE, item));
    });
}

// ---- sorting --------------------------------------------------------------------------------------------------------------------------

SYSTEM_FUNCTION(fnTVSort) {
    Arguments arguments(session, count);
    const int32_t number = arguments.number(), type = arguments.item();
    return answer(session, arguments, [&](const Tree& tree) {
        const HTREEITEM parent = tree.itemOf(number);
        if (number && !parent) return -1;
        const TVSORTCB order = orderOf(tree.control(), parent, type);
        return done(tree.send(TVM_SORTCHILDRENCB, 0, &order));
    });
}

SYSTEM_FUNCTION(fnTVSortAll) {
    Arguments arguments(session, count);
    const int32_t number = arguments.number(), type = arguments.item();
    return answer(session, arguments, [&](const Tree& tree) {
        const HTREEITEM parent = tree.itemOf(number);
        if (!parent) return -1;
        const TVSORTCB order = orderOf(tree.control(), parent, type);
        return done(KZTreeView_SortAllCB(tree.window(), &order));
    });
}

// ---- bound to nothing: what they were for is gone, and companions may still look for their names

SYSTEM_FUNCTION(fnTVReexpandItem) {
    return giveInteger(session, -1);
}
SYSTEM_FUNCTION(fnTVDataSource1) {
    Arguments arguments(session, count);
    arguments.object();
    arguments.shortNumber();
    arguments.text();
    arguments.shortNumber();
    return giveInteger(session, -1, arguments.anyNull());
}
SYSTEM_FUNCTION(fnTVDataSource2) {
    Arguments arguments(session, count);
    arguments.object();
    return giveInteger(session, -1, arguments.anyNull());
}
