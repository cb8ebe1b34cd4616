#include "printing/shared_rows.h"

#include <algorithm>
#include <cstdlib>
#include <set>
#include <utility>

#include "platform/module.h"

namespace richtext {

namespace {

struct Engine {   // functions of companions/presentation/entries/shown_items.cpp
    int32_t (*rowCount)(uint32_t handle) = nullptr;
    int32_t (*currentRow)(uint32_t handle) = nullptr;
    int32_t (*shownItem)(uint32_t handle, int32_t row, const char* column, char* out, uint32_t size) = nullptr;
    int32_t (*rowInLetter)(uint32_t handle, HWND letter) = nullptr;
    uint32_t (*changes)(uint32_t handle) = nullptr;
    int32_t (*showInLetter)(uint32_t handle, HWND letter, int32_t row) = nullptr;

    int32_t (*makeLetter)(uint32_t handle) = nullptr;

    Engine() {
        const HMODULE module = GetModuleHandleA("vezuv80.dll");
        if (!module) return;
        const auto bind = [&](auto& function, const char* name) {
            function = reinterpret_cast<std::remove_reference_t<decltype(function)>>(GetProcAddress(module, name));
        };
        bind(rowCount, "rsRowCount");
        bind(currentRow, "rsCurrentRow");
        bind(shownItem, "rsShownItem");
        bind(rowInLetter, "rsRowInLetter");
        bind(changes, "rsShownChanges");
        bind(showInLetter, "rsShowInLetter");
        bind(makeLetter, "rsMakeRichText");
    }
    bool isThere() const { return rowCount && currentRow && shownItem && rowInLetter && changes && showInLetter; }
};

std::set<std::string> fieldNames(const Document& document) {
    std::set<std::string> names;
    for (const Story& story : document.stories)
        for (const Paragraph& paragraph : story.paragraphs())
            for (const Run& run : paragraph.runs)
                if (run.isField()) names.insert(run.object->name);
    return names;
}

std::set<std::string> fieldNames(const Editor& editor) {
    std::set<std::string> names = fieldNames(editor.document());
    for (const auto& [name, item] : editor.rows.items)
        names.insert(name);   // also of fields that undoing may bring back
    return names;
}

// None without such a column, and an empty one without a row.
std::optional<std::string> itemOf(const Engine& engine, const Editor& editor, int32_t row, const std::string& name) {
    if (!editor.rows.kept.empty()) {   // a field that a script has made since then isn't among them
        const SharedRows::Items& items = editor.rows.kept[static_cast<size_t>(row) - 1];
        if (const auto item = items.find(name); item != items.end()) return item->second;
    }
    const int32_t length = engine.shownItem(editor.rows.source, row, name.c_str(), nullptr, 0);
    if (length < 0) return std::nullopt;
    std::string item(static_cast<size_t>(length) + 1, 0);
    engine.shownItem(editor.rows.source, row, name.c_str(), item.data(), static_cast<uint32_t>(item.size()));
    item.resize(static_cast<size_t>(length));
    return item;
}

}   // namespace

// In the row that is shown already, only what has changed: what somebody has typed into its other fields stays.
int32_t showRow(Editor& editor, int32_t row) {
    const int32_t count = sharedRowCount(editor);
    if (count < 0) return 0;   // what it has shown last stays
    const Engine engine;
    row = std::min(std::max(row, 1), count);
    const int32_t before = std::exchange(editor.rows.row, row);
    const bool isPrinted = !editor.rows.kept.empty();
    const bool isSame = isPrinted ? before == row : engine.showInLetter(editor.rows.source, editor.window, row) != 0;
    if (!isSame && !isPrinted) editor.beginRow();
    const bool onlyChanged = std::exchange(editor.rows.isFilled, true) && isSame;
    for (const std::string& name : fieldNames(editor)) {
        std::optional<std::string> found = itemOf(engine, editor, row, name);
        const auto last = editor.rows.items.find(name);   // only now: an item may be computed by a script
        const bool wasFilled = last != editor.rows.items.end();
        if (!found && (row || !wasFilled)) continue;
        std::string item = std::move(found).value_or("");
        if (wasFilled && onlyChanged && last->second == item) continue;
        onlyChanged ? editor.refillField(name, item) : static_cast<void>(editor.setFieldData(name, item));
        editor.rows.items.insert_or_assign(name, std::move(item));
    }
    return row;
}

bool makeLetterOf(uint32_t object) {
    const Engine engine;
    return engine.makeLetter && engine.makeLetter(object);
}

bool shareRows(Editor& editor, uint32_t source) {
    const Engine engine;
    if (!engine.isThere() || engine.rowCount(source) < 0) return false;
    if (editor.rows.source != source) {
        SharedRows::Items shown = std::move(editor.rows.items);   // where there is no row, these fields are emptied
        editor.rows = {};
        editor.rows.source = source;
        editor.rows.items = std::move(shown);
    }
    showRow(editor, std::max(engine.currentRow(source), 1));
    return true;
}

int32_t sharedRowCount(const Editor& editor) {
    const Engine engine;
    if (!editor.rows.kept.empty()) return static_cast<int32_t>(editor.rows.kept.size());
    return editor.rows.source && engine.isThere() ? engine.rowCount(editor.rows.source) : -1;
}

KeptRows::KeptRows(Editor& editor)
    : shown(editor.rows.row), items(editor.rows.items), editor_(editor), history_(editor) {
    const Engine engine;
    std::vector<SharedRows::Items> all(static_cast<size_t>(std::max(sharedRowCount(editor), 0)));
    const std::set<std::string> names = fieldNames(editor);
    for (size_t i = 0; i < all.size(); ++i)
        for (const std::string& name : names)
            if (auto item = itemOf(engine, editor, static_cast<int32_t>(i) + 1, name))
                all[i].emplace(name, std::move(*item));
    before_ = std::exchange(editor.rows.kept, std::move(all));
}

KeptRows::~KeptRows() {
    editor_.rows.kept = std::move(before_);
    editor_.rows.row = shown;
    editor_.rows.items = items;
}

int32_t rowAfter(const Editor& editor, int32_t steps) {
    const int32_t row = editor.rows.row;
    return row < 0 ? -row + std::min(steps, 0) : row + steps;
}

static bool isTypedOver(const Editor& editor) {   // an item of the row
    return std::ranges::any_of(editor.rows.items, [&](const auto& item) {
        return editor.fieldData(item.first).value_or(item.second) != item.second;
    });
}

// Others may have come, gone or changed places before it. When it has gone itself, the next one takes its place. But what somebody has typed for
// a row that a timer's script takes away is for no other one: the letter stays as it is until another row is shown, or this one is there again.
bool showRowAgain(Editor& editor) {
    const Engine engine;
    const int32_t before = editor.rows.row;
    const bool canMove = engine.isThere() && editor.rows.source && editor.rows.kept.empty();
    const int32_t now = canMove ? engine.rowInLetter(editor.rows.source, editor.window) : before;
    if (now <= 0 && (before < 0 || (before && now && isTypedOver(editor)))) {
        editor.rows.row = -std::abs(before);
        return true;
    }
    showRow(editor, now > 0 ? now : before);
    return now > 0 || !before;
}

std::optional<std::string> dataShown(const Editor& editor, std::string_view name) {
    const auto [from, to] = editor.selection().range();
    for (const Band band : {Band::body, Band::header, Band::footer})
        for (const auto& [position, field] : editor.fields(band)) {
            const bool isSelected = band == editor.band() && from <= position && position < to;
            if (field->name == name && !isSelected) return field->data;
        }
    const auto item = editor.rows.items.find(name);
    return item == editor.rows.items.end() ? std::nullopt : std::optional(item->second);
}

void insertWithRow(Editor& editor, Fragment text) {
    if (editor.rows.source)
        for (Paragraph& paragraph : text)
            for (Run& run : paragraph.runs) {
                if (!run.isField()) continue;
                auto field = std::make_shared<Object>(*run.object);
                field->data = dataShown(editor, field->name).value_or(field->data);
                run.object = std::move(field);
            }
    editor.insert(std::move(text));
    showRowAgain(editor);
}

void replaceAllWithRow(Editor& editor, const Document& document) {
    editor.replaceAll(document);
    const Editor::RestingHistory history(editor);
    for (const std::string& name : fieldNames(document)) editor.rows.items.erase(name);
    showRowAgain(editor);
}

void followRow(Editor& editor) {
    if (!editor.rows.source) return;
    const Engine engine;
    if (!engine.isThere()) return;
    const uint32_t now = engine.changes(editor.rows.source);
    if (std::exchange(editor.rows.changes, now) != now) showRowAgain(editor);
}

}   // namespace richtext
