// The rich-text engine, `kzrtc80.dll`: it edits, prints and merges text with fonts.
//
//     document/   paragraphs of runs, pictures, input fields            rtf/       reading and writing RTF
//     layout/     lines and pages, and drawing them                     control/   the window of class "KZRTC80"
//     entries/    what scripts call                                     printing/  pages on paper, and merging with rows
//
// A document knows nothing of windows, since DataStores have rich text, too. An editor is a document with a caret, a selection and what can
// be undone, with or without a window. Scripts reach it through the table below: by the window of a rich-text control, or by the number that
// the presentation engine gives a presentation whose `processing` is richtext, which makes its editor here (`rtcMakeEditor`).
//
// Each change goes through `change` or `changeLooks`, which keep what undoes it and tell the window. The history holds what was removed, not
// copies of the text. The lines are made when somebody asks for them, and kept.
//
// An editor is used on the thread of its window or session. What it tells may run a script that ends it (control/notices.h).

#pragma once

#include <deque>
#include <functional>
#include <map>
#include <memory>
#include <optional>

#include "document/document.h"
#include "layout/story_layout.h"
#include "platform/types.h"

namespace richtext {

struct Settings {   // the attributes of a control, with their usual values
    std::string pointer, documentName;
    bool hasHorizontalBar = false, hasVerticalBar = true;
    bool wrapsWords = true, framesPictures = false;
    bool showsReturns = false, showsSpaces = false, showsTabs = false;
    bool showsFields = false, showsFieldNames = false;
    bool hasRuler = false, hasTabBar = false, hasToolBar = false, hasHeaderAndFooter = false, hasMenu = false;
    bool isDisplayOnly = false;
    COLORREF ground = 0xFFFFFF, fieldGround = 0xFFFFFF;
    int32_t undoDepth = 0;   // 0: as many as usual, below that none
    int32_t marginLeft = 0, marginTop = 0, marginRight = 0,
            marginBottom = 0;   // thousandths of an inch; 0: the document's own
};

struct Selection {
    Position anchor, caret;
    enum Field : uint8_t {   // of a selected one:
        marked,              // what is typed takes the place of its data, and a click leads behind them
        entered,             // the caret stands there, and what is typed goes on
        refilled             // with another row: a click marks it
    } field = marked;
    bool isInField() const { return field == entered; }
    Range range() const { return anchor < caret ? Range{anchor, caret} : Range{caret, anchor}; }
    bool isEmpty() const { return anchor == caret; }
    bool operator==(const Selection&) const = default;
};

// Rows of a presentation that fill the input fields (printing/shared_rows.h).
struct SharedRows {
    using Items = std::map<std::string, std::string, std::less<>>;   // by the names of their columns

    uint32_t source = 0;                        // its window or object; 0 for none
    std::shared_ptr<const void> scriptObject;   // holds the script's, of which nobody else may know
    int32_t row = 0;                            // the one that is shown; below 0: it stood there, and has gone
    bool isFilled = false;                      // fields have had its items
    uint32_t changes = 0;                       // of the presentation, when it was read
    Items items;                                // what fields got from it
    std::vector<Items> kept;                    // of all rows, while their letters are printed
};

struct EditorWatcher {                 // the window
    virtual void changed() = 0;        // text, formats or the band that is edited
    virtual void fieldsFilled() = 0;   // not by a person, who goes on reading where he is
    virtual void selectionChanged() = 0;
    virtual void settingsChanged() = 0;
    virtual void modifiedChanged() = 0;

protected:
    ~EditorWatcher() = default;
};

class Editor {
public:
    Editor();

    const Document& document() const { return document_; }
    void open(Document document);   // in place of all that was there; nothing can be undone
    Settings settings;
    void settingsChanged();
    Page page() const;   // with the margins of the settings
    std::string file;    // which it came from, or went to last
    const std::string& name() const { return settings.documentName.empty() ? file : settings.documentName; }

    // ---- the story that is edited

    Band band() const { return band_; }
    void edit(Band band);   // where its caret stood last
    const Story& story() const { return document_[band_]; }
    StoryLayout& lines();   // on the screen
    Layouter& layouter() { return layouter_; }
    void setWidth(int32_t pixels);   // of the window; lines are wrapped there

    const Selection& selection() const { return selection_; }
    void select(Position anchor, Position caret, Selection::Field field = Selection::marked);
    void selectAll() { select({}, story().end()); }
    std::string selectedText() const { return story().text(selection_.range()); }
    std::shared_ptr<const Object> selectedObject() const;   // when nothing else is selected
    std::shared_ptr<const Object> selectedField() const;    // null for a picture, too
    CharFormat typingFormat() const;
    const ParagraphFormat& paragraphFormat() const { return story()[selection_.range().from.paragraph].format; }

    // ---- changes. They act on the selection, and the caret follows them.

    void type(std::string_view text);   // by a person: what is typed at once is undone at once
    void eraseTo(Position position);    // by a person: from the caret
    void replaceSelection(std::string_view text);
    void insert(Fragment fragment);   // looks as it is, but for what joins a paragraph that is there
    void insert(std::shared_ptr<const Object> object);
    void replaceAll(const Document& document);   // also header, footer and page; leads to the body
    void style(
        const std::function<void(CharFormat&)>& change);   // without a selection it counts for what is typed next
    void formatParagraphs(const std::function<void(ParagraphFormat&)>& change);

    bool canUndo() const { return done_.canGoBack(); }
    bool undo() { return goBack(done_, undone_); }
    bool redo() { return goBack(undone_, done_); }

    uint32_t version = 0;   // another one after each change, but for the data that fields get
    bool isModified() const { return isModified_; }
    void setModified(bool modified);

    // ---- input fields

    struct FieldPlace {
        Position position;
        std::shared_ptr<const Object> field;
    };
    std::vector<FieldPlace> fields(Band band) const;
    std::optional<FieldPlace> currentField() const;                      // selected, or beside the caret
    std::optional<std::string> fieldData(std::string_view name) const;   // of the first one in all stories
    // In all stories; how many there are. It isn't a person's change, and nothing that can be undone: what undoing brings back has it, too.
    size_t setFieldData(std::string_view name, std::string_view data) { return fill(name, data, false); }
    // Its row has another item now. What a person is typing there stays, and undoing that brings the new one.
    void refillField(std::string_view name, std::string_view data);
    SharedRows::Items allFieldData() const;
    void beginRow();   // another one is to fill them
    // Into the selected one: in place of its data at first, then behind what was typed. Where names are seen it takes nothing, with a beep.
    bool typeIntoField(std::string_view text, bool deletesLast);

    // While it lives, what could be undone or redone before stays as it is: fields are filled for paper, or in a text that has just come.
    class RestingHistory {
    public:
        explicit RestingHistory(Editor& editor);
        ~RestingHistory();
        RestingHistory& operator=(RestingHistory&&) = delete;

    private:
        Editor& editor_;
        size_t done_, undone_;
    };

    SharedRows rows;
    EditorWatcher* watcher = nullptr;
    HWND window = 0;

private:
    struct Change {
        Band band;
        Range now;                 // what stands there
        Fragment before;           // what stood there; empty for a change of looks
        std::vector<Look> looks;   // from the first paragraph of `now` on
    };
    struct Step {
        std::vector<Change> changes;
        Band band;   // that was edited, with its selection
        Selection selection;
        bool isTyped = false;
    };
    struct Steps {   // the last one is the next that is undone, or redone
        std::deque<Step> all;
        size_t resting = 0;   // how many of the first ones stay as they are (RestingHistory)
        bool canGoBack() const { return all.size() > resting; }
        void keepLast(size_t count);
    };

    size_t fill(std::string_view name, std::string_view data, bool isTyped);
    void fillHistory(std::string_view name, std::string_view data, const std::string* inPlaceOf = nullptr);
    void change(const Range& range, Fragment with, bool isTyped = false);
    void changeLooks(size_t first, std::vector<Look> looks);
    void remember(Change change, bool isTyped);
    bool goBack(Steps& from, Steps& to);
    void apply(Change& change);   // which then undoes it
    void edited();                // tells everybody
    void textChanged(Band band, size_t first, size_t before, size_t after);
    size_t undoLimit() const;

    Document document_;
    Band band_ = Band::body;
    Selection selection_;
    std::map<Band, Position> carets_;   // of the bands that were edited before
    std::optional<CharFormat> typingFormat_;
    Steps done_, undone_;
    bool isTyping_ = false;   // the next typed text belongs to the last step
    bool isModified_ = false;

    Layouter layouter_;
    StoryLayout lines_;
    bool areLinesKnown_ = false;
};
using Held = std::shared_ptr<Editor>;

namespace editors {

void attach(uint32_t windowOrObject, Held editor);   // held until `detach`
void detach(uint32_t windowOrObject);
Held find(uint32_t windowOrObject);   // empty for none

}   // namespace editors

}   // namespace richtext
