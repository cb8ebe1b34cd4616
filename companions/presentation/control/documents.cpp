#include "control/documents.h"

#include <algorithm>
#include <functional>

#include "control/screen.h"
#include "ole/controls/control_functions.h"
#include "toolkit/drawing.h"
#include "toolkit/sheets.h"
#include "toolkit/window.h"
#include "velmorandine/embedding.h"
#include "view/painting.h"

namespace presentation {

namespace {

constexpr size_t most_kept = 64;   // whose pictures are ready to be painted again

size_t hashOf(const Value& item) {
    return std::hash<std::string_view>()(item.text());
}

// As controls take it: the length, then the bytes.
std::string imageOf(const Value& item) {
    std::string image(reinterpret_cast<const char*>(&item.length), sizeof item.length);
    return image.append(item.text());
}

platform::Counted<IOleObject> objectOf(const Document& document) {
    void* found = nullptr;
    KZROI_ControlGetIUnknown(document.control, &found);
    platform::Counted<IUnknown> object;
    *object.out() = static_cast<IUnknown*>(found);
    return platform::query<IOleObject>(object.get());
}

bool isDirty(const Document& document) {
    const platform::Counted<IOleObject> object = objectOf(document);
    const auto stored = platform::query<IPersistStorage>(object.get());
    return stored && stored->IsDirty() == S_OK;
}

bool isOpen(const Document& document) {   // in a window of its program
    int32_t isOpen = 0;
    KZROI_ControlGetIsOpen(document.control, &isOpen);
    return isOpen;
}

}   // namespace

Document::~Document() {
    if (site) site->leave();
    if (control) KZROI_ControlDestroy(control);
}

std::shared_ptr<Documents> documentsOf(Presentation& presentation) {
    if (!presentation.documents) presentation.documents = std::make_shared<Documents>(presentation);
    return presentation.documents;
}

Documents::~Documents() {
    end();
    watch({});
}

void Documents::watch(std::shared_ptr<Rows> rows) {
    if (watched_ == rows) return;
    if (watched_) watched_->forget(this);
    watched_ = std::move(rows);
    if (watched_) watched_->watch(this);
}

// Places begin anew, and belong to other rows then. Who has called the script himself has left what was in place.
void Documents::followRows(const RowsChange& change) {
    const std::vector<HeldDocument> before = all;
    for (const HeldDocument& document : before) {
        const bool isEdited = document->isUsed && (isOpen(*document) || platform::isUnprompted());
        if (change.kind == RowsChange::resetting && !isEdited) continue;
        document->follow(presentation_, change);
        if (change.kind == RowsChange::resetting && document->kept) document->kept->isHeld = platform::isUnprompted();
        if (change.kind != RowsChange::retrieved || !document->kept) continue;
        document->kept.reset();
        if (document->place != no_place)
            document->content = hashOf(document->rows->item(document->place, document->column));
    }
    const bool isAnew = change.kind == RowsChange::reset || change.kind == RowsChange::retrieved;
    const auto hasGone = [](const HeldDocument& each) { return each->place == no_place && !each->kept; };
    if (isAnew && std::ranges::any_of(all, hasGone)) postNews();
}

void Documents::postNews() {
    if (const HWND window = presentation_.view.window)
        PostMessageA(window, document_message, platform::isUnprompted(), 0);
}

HeldDocument Documents::of(const DocumentSite& site) const {
    const auto found = std::ranges::find_if(all, [&](const HeldDocument& each) { return each->site.get() == &site; });
    return found == all.end() ? nullptr : *found;
}

void Documents::makeRoom() {
    while (all.size() >= most_kept) {
        const auto oldest = std::ranges::min_element(
            all, {}, [](const HeldDocument& each) { return each->isUsed ? UINT64_MAX : each->lastUse; });
        if ((*oldest)->isUsed) return;
        const HeldDocument left = *oldest;
        all.erase(oldest);
    }
}

HeldDocument Documents::find(Place place, uint32_t column) {
    const std::shared_ptr<Rows> rows = presentation_.rows;
    const Value item = rows->item(place, column);
    const auto known = std::ranges::find_if(all, [&](const HeldDocument& each) {
        return each->rows == rows && each->place == place && each->column == column;
    });
    if (known != all.end()) {
        const HeldDocument document = *known;
        document->lastUse = ++uses_;
        if (document->isUsed) return document;   // it may be newer than the item
        if (document->version == rows->version()) return document->control ? document : nullptr;
        document->version = rows->version();
        if (item.type == Type::blob && !item.isNull && hashOf(item) == document->content)
            return document->control ? document : nullptr;
        all.erase(std::ranges::find(all, document));
    }
    if (item.type != Type::blob || item.isNull || !item.length) return {};

    makeRoom();
    const auto made = std::make_shared<Document>();
    made->rows = rows;
    made->place = place;
    made->column = column;
    made->content = hashOf(item);
    made->version = rows->version();
    made->lastUse = ++uses_;
    const std::string image = imageOf(item);
    *made->site.out() = new DocumentSite(presentation_);
    ROICONTROLCREATEINFO info{};
    presentation_.description.columnPart(column).heading.copy(info.objectName, sizeof info.objectName - 1);
    if (presentation_.view.window)
        GetWindowTextA(platform::topLevelAround(presentation_.view.window), info.applicationName,
                       sizeof info.applicationName);
    info.session = presentation_.session;
    info.site = made->site.get();
    watch(rows);
    all.push_back(made);
    KZROICONTROL* control = nullptr;
    if (KZROI_ControlCreate(&info, &control)) return {};
    if (KZROI_ControlSetBinary(control, image.data())) {   // damaged: the field stays empty
        KZROI_ControlDestroy(control);
        return {};
    }
    made->control = control;
    made->site->begin();
    return made;
}

bool Documents::take(const HeldDocument& document) {
    const Part* const field = presentation_.description.column(document->column);
    if (!document->isUsed || !document->control || !field || field->edit.displayonly) return true;
    const Held held = presentation_.shared_from_this();
    if (!document->wasSaved && !isDirty(*document)) return true;
    ROIBINARY binary;
    if (KZROI_ControlGetBinary(document->control, &binary)) {
        if (!std::exchange(document->isRefused, true))
            showMessage(*held,
                        "The document can't be stored, perhaps because a disk is full. What was changed in it stays "
                        "here until the window closes.",
                        false);
        return false;
    }
    document->isRefused = false;
    const std::string bytes(static_cast<const char*>(binary.bytes), binary.size);
    KZROI_ControlFreeBinary(document->control, &binary);
    document->wasSaved = false;
    // A filter may keep the row back meanwhile, which has the document all the same. It has no number, so its script isn't asked.
    const auto isThere = [&](Buffer buffer) {
        return held->rows == document->rows && document->rows->rowOf(document->place, buffer) &&
               document->column <= document->rows->columnCount();
    };
    const bool isShown = isThere(Buffer::main);
    const size_t content = std::hash<std::string_view>()(bytes);
    if (bytes.empty() || !(isShown || isThere(Buffer::filtered)) || content == document->content) return true;
    document->content = content;   // told once, whatever the script says
    const std::string part = held->description.columnPart(document->column).name;
    int32_t answer = go_on;
    if (isShown)
        answer = notify(*held, Event::item_changed,
                        {document->rows->rowOf(document->place), EventArgument::ofPart(part), std::string_view()});
    if (answer == go_on && (isThere(Buffer::main) || isThere(Buffer::filtered)))
        document->rows->set(document->place, document->column, Value::of(bytes, Type::blob));
    return true;
}

void Documents::takeAll(bool isAsked) {
    const std::vector<HeldDocument> used = all;
    for (const HeldDocument& document : used) {
        const auto isOver = [&] {
            const bool isLeft = document->isUsed && document != inPlace && !isOpen(*document) &&
                                (document->hasEnded || document->wasInPlace);
            return isLeft || document->place == no_place;
        };
        if (document->kept) continue;                                   // it may come again
        if (!isAsked && !document->wasSaved && !isOver()) continue;     // somebody works in it
        if (!take(document) && document->place != no_place) continue;   // it is tried again
        if (!isOver()) continue;
        if (document->wasInPlace && !leave(document)) continue;
        std::erase(all, document);   // painting makes it anew from the item
    }
}

bool Documents::leave(const HeldDocument& left) {
    const Held held = presentation_.shared_from_this();
    const HWND window = held->view.window, focus = GetFocus();
    const bool wasInPlace = inPlace == left;
    if (KZROI_ControlInPlaceDeactivate(left->control)) {   // it has given up its menus, but has something to finish
        if (wasInPlace && !inPlace && held->view.window) {
            inPlace = left;
            notify(*held, in_place);
        }
        return false;
    }
    const bool isTaken = take(left);
    if (inPlace == left) inPlace.reset();
    if (isTaken || left->place == no_place) std::erase(all, left);
    if (window && IsWindow(window)) {
        if (focus && !IsWindow(focus)) SetFocus(window);   // it was in the document
        InvalidateRect(window, nullptr, 0);
    }
    return true;
}

bool Documents::leave() {
    const HeldDocument left = inPlace;
    return !left || leave(left);
}

void Documents::end() {
    // It still finds its place, and the window layer hears that it has left.
    if (const HeldDocument left = inPlace) KZROI_ControlInPlaceDeactivate(left->control);
    inPlace.reset();
    const std::vector<HeldDocument> ended = std::exchange(all, {});
}

// ---- for the rest of the presentation

namespace {

// The document keeps its proportions.
RECT fitted(const Document& document, const RECT& field) {
    const platform::Counted<IOleObject> object = objectOf(document);
    SIZE size{};
    if (!object || object->GetExtent(DVASPECT_CONTENT, &size) < 0 || size.cx <= 0 || size.cy <= 0) return field;
    const int64_t across = int64_t{field.height()} * size.cx / size.cy;
    const int32_t width = static_cast<int32_t>(std::min<int64_t>(field.width(), std::max<int64_t>(across, 1))),
                  height = across <= field.width()
                               ? field.height()
                               : std::max(1, static_cast<int32_t>(int64_t{field.width()} * size.cy / size.cx));
    return {field.left, field.top, field.left + width, field.top + height};
}

}   // namespace

void drawDocument(Presentation& presentation, Place place, uint32_t column, HDC context, const RECT& field,
                  COLORREF ground) {
    if (field.isEmpty()) return;
    const std::shared_ptr<Documents> documents = documentsOf(presentation);
    const HeldDocument document = documents->find(place, column);
    if (!document || document == documents->inPlace) return;
    ROIDRAWINFO info;
    info.context = context;
    info.rectangle = fitted(*document, field);
    info.window = presentation.view.window;
    const COLORREF before = SetBkColor(context, ground);
    KZROI_ControlShow(document->control, &info);
    SetBkColor(context, before);
}

bool activateDocument(Presentation& presentation, uint32_t row, uint32_t column, int32_t verb) {
    const Part* const field = presentation.description.column(column);
    if (!presentation.view.window || !field || field->edit.style != EditStyle::document) return false;
    const Held held = presentation.shared_from_this();
    const std::shared_ptr<Documents> documents = documentsOf(presentation);
    const HeldDocument document = documents->find(presentation.rows->placeOf(row), column);
    if (!document || (documents->inPlace != document && !documents->leave())) return false;
    const auto rowNow = [&] {   // after a script
        const bool isThere =
            held->view.window && held->rows == document->rows && std::ranges::count(documents->all, document);
        return isThere ? held->rows->rowOf(document->place) : 0;
    };
    if (!rowNow() || goTo(presentation, rowNow(), column) < 0 || !rowNow()) return false;
    ensureVisible(presentation, rowNow(), column);
    document->isUsed = true;
    document->hasEnded = false;
    ROIACTIVATEINFO info;
    info.kind = activation_verb;
    info.verb = static_cast<int16_t>(verb);
    if (!KZROI_ControlActivate(document->control, &info)) return true;
    if (documents->inPlace != document) document->isUsed = false;
    return false;
}

void followDocument(Presentation& presentation) {
    const std::shared_ptr<Documents> documents = presentation.documents;
    const HeldDocument document = documents ? documents->inPlace : nullptr;
    if (!document) return;
    const Held held = presentation.shared_from_this();
    RECT position, visible;
    int32_t unanswered = 1;
    if (presentation.rows != document->rows || !presentation.rows->rowOf(document->place)) {
        documents->leave();
        return;
    }
    if (document->site->Rectangle(&position, &unanswered) < 0 ||
        document->site->ClippingRectangle(&visible, &unanswered) < 0)
        return;
    KZROI_ControlInPlaceSetObjectRects(document->control, &position, &visible);
}

}   // namespace presentation
