// A document in place: its window within the application's, with caret, chosen cells and two pop-up menus.
//
// What a person does goes to the office as it is, and what is seen comes back as a picture. The window shows a part of the document, at
// first the part that is shown always. It follows the caret, and goes back with the end.

#pragma once

#include <memory>
#include <string>
#include <vector>

#include "messages.h"
#include "toolkit/embedding.h"
#include "velmorandine/counted.h"

namespace documents {

class Document;

// Where the person works, as the office has told. It tells only what changes, so this is kept while nobody edits the document in place.
struct Marks {
    RECT caret{0, 0, -1, 0}, cell{0, 0, -1, 0};   // a width of -1: none
    std::vector<RECT> selection;

    void take(const Message& message);
};

class InPlace : public std::enable_shared_from_this<InPlace> {
public:
    explicit InPlace(Document& document) : document_(document) {}
    ~InPlace();
    InPlace& operator=(InPlace&&) = delete;

    HRESULT activate(IOleClientSite* site, bool withMenus, const MSG* click = nullptr);   // by which it is, or null
    void showMenus(bool show);   // a frame has those of the sheet in front
    void leaveMenus();
    void end();   // tells the site
    bool hasMenus() const { return hasMenus_; }
    HWND window() const { return window_; }
    void place(const RECT& position);   // its parent clips it

    bool takeKey(const MSG& message);   // false for one that becomes a character, or isn't for the document
    void marksChanged(Kind mark);
    void screenChanged();

private:
    static intptr_t procedure(HWND window, uint32_t message, uintptr_t word, intptr_t value);
    intptr_t handle(uint32_t message, uintptr_t word, intptr_t value);
    bool makeWindow(HWND parent);
    void click(const MSG& message);   // on the document's picture, in another window
    void shareMenus();
    void carryOut(uint32_t command);
    void paint();
    void mouse(int32_t kind, intptr_t value, int32_t clicks, int32_t buttons);
    void scrollTo(int32_t left, int32_t top);
    void follow(const RECT& place);
    void view();   // tells the office what is seen
    void placeCaret();
    RECT inWindow(const RECT& place) const;

    Document& document_;
    automation::Counted<IOleInPlaceSite> site_;
    automation::Counted<IOleInPlaceFrame> frame_;
    automation::Counted<IOleInPlaceUIWindow> sheet_;
    HWND window_ = 0;
    HMENU menu_ = 0;
    HOLEMENU descriptor_ = 0;
    bool hasMenus_ = false, hasCaret_ = false;

    RECT part_;   // what is seen, in twips
};

}   // namespace documents
