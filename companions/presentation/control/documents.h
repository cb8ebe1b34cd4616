// Documents of other programs in the rows: items of blob columns whose style is `document`.
//
// An item is what a compound file has. It is shown by the picture within it, and its program starts only when somebody activates it: in
// place over its field, or in a window of its own. What was changed there becomes the item's new value when the document is left, saved
// or closed, and when scripts want what was typed (`acceptText`).
// Until then it stays with its row, whatever a timer's script does to the list.
//
// Calls to a document may run scripts and end everything, so callers hold the presentation, and these functions the documents.

#pragma once

#include <memory>
#include <vector>

#include "control/document_site.h"
#include "control/kept_places.h"
#include "platform/within_memory.h"
#include "presentation.h"
#include "window/embedding/ole_controls.h"

namespace presentation {

// One that is shown or worked with, in a row that is followed only while somebody works. It goes with its last holder.
struct Document : FollowedRow {
    Document() = default;
    ~Document();
    Document& operator=(Document&&) = delete;

    KZROICONTROL* control = nullptr;
    platform::Counted<DocumentSite> site;
    std::shared_ptr<Rows> rows;   // whose item it is
    uint32_t column = 0;
    size_t content = 0;     // a hash of the item that it shows
    uint64_t version = 0;   // of the rows, when that was compared last
    uint64_t lastUse = 0;
    bool isUsed = false;     // its program may be running for a person
    bool wasSaved = false;   // by its program, since the item has got it
    bool wasInPlace = false;
    bool hasEnded = false;    // the program
    bool isRefused = false;   // it couldn't be stored, and the person knows it
};
using HeldDocument = std::shared_ptr<Document>;

class Documents final : public Watcher {
public:
    explicit Documents(Presentation& presentation) : presentation_(presentation) {}
    ~Documents();

    HeldDocument find(Place place, uint32_t column);   // made when the item has one; null for none
    HeldDocument of(const DocumentSite& site) const;
    bool take(const HeldDocument& document);   // what has changed becomes the item; false when it can't be had
    void takeAll(bool isAsked = true);         // else only what was saved, left or closed
    bool leave();                              // the one in place; false when it refuses
    void end();                                // all of them, without taking anything
    void postNews();                           // one was saved, left or closed, or its row has gone
    void rowsChanged(const RowsChange& change) override {
        withinMemory(false, [&] { return followRows(change), true; });
    }

    std::vector<HeldDocument> all;
    HeldDocument inPlace;
    RSOLECONTROLINFO info{};   // what the window layer has told of the one in place

private:
    void followRows(const RowsChange& change);
    bool leave(const HeldDocument& document);
    void watch(std::shared_ptr<Rows> rows);
    void makeRoom();

    Presentation& presentation_;
    std::shared_ptr<Rows> watched_;
    uint64_t uses_ = 0;
};

inline constexpr uint32_t document_message = rows_changed_message + 2;   // a document was saved, closed or left

std::shared_ptr<Documents> documentsOf(Presentation& presentation);
// With one of its verbs, as platforms count them: 0 is the usual one, -2 a window of its own. False when there is none or it fails.
bool activateDocument(Presentation& presentation, uint32_t row, uint32_t column, int32_t verb);
void followDocument(Presentation& presentation);   // rows have moved, so the one in place does

}   // namespace presentation
