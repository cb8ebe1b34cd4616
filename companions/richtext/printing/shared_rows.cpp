#include "printing/shared_rows.h"

#include <algorithm>
#include <set>

#include "platform/module.h"

namespace richtext {

namespace {

struct Engine {   // functions of companions/presentation/entries/shown_items.cpp
    int32_t (*rowCount)(uint32_t handle) = nullptr;
    int32_t (*currentRow)(uint32_t handle) = nullptr;
    int32_t (*shownItem)(uint32_t handle, int32_t row, const char* column, char* out, uint32_t size) = nullptr;
    uint32_t (*changes)(uint32_t handle) = nullptr;
    void (*showInLetter)(uint32_t handle, HWND letter) = nullptr;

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
        bind(changes, "rsShownChanges");
        bind(showInLetter, "rsShowInLetter");
        bind(makeLetter, "rsMakeRichText");
    }
    bool isThere() const { return rowCount && currentRow && shownItem && changes && showInLetter; }
};

int32_t fill(Editor& editor, int32_t row, bool onlyChanged) {
    const int32_t count = sharedRowCount(editor);
    if (!count) return 0;
    const Engine engine;
    row = std::clamp(row, 1, count);
    editor.rows.row = row;
    editor.rows.changes = engine.changes(editor.rows.source);
    std::set<std::string> names;
    for (const auto& [name, item] : editor.rows.items)
        names.insert(name);   // also of fields that undoing may bring back
    for (const Story& story : editor.document().stories)
        for (const Paragraph& paragraph : story.paragraphs())
            for (const Run& run : paragraph.runs)
                if (run.object && run.object->kind == Object::field) names.insert(run.object->name);
    for (const std::string& name : names) {
        const int32_t length = engine.shownItem(editor.rows.source, row, name.c_str(), nullptr, 0);
        if (length < 0) continue;   // no such column
        std::string item(static_cast<size_t>(length) + 1, '\0');
        engine.shownItem(editor.rows.source, row, name.c_str(), item.data(), static_cast<uint32_t>(item.size()));
        item.resize(static_cast<size_t>(length));
        const auto last = editor.rows.items.find(name);
        if (onlyChanged && last != editor.rows.items.end() && last->second == item) continue;
        editor.setFieldData(name, item);
        editor.rows.items.insert_or_assign(name, std::move(item));
    }
    return row;
}

}   // namespace

bool makeLetterOf(uint32_t object) {
    const Engine engine;
    return engine.makeLetter && engine.makeLetter(object);
}

bool shareRows(Editor& editor, uint32_t source) {
    const Engine engine;
    if (!engine.isThere() || engine.rowCount(source) < 0) return false;
    editor.rows = {source, 0, 0, {}};
    engine.showInLetter(source, editor.window);
    showRow(editor, std::max(engine.currentRow(source), 1));
    return true;
}

int32_t sharedRowCount(const Editor& editor) {
    const Engine engine;
    return editor.rows.source && engine.isThere() ? std::max(engine.rowCount(editor.rows.source), 0) : 0;
}

int32_t showRow(Editor& editor, int32_t row) {
    return fill(editor, row, false);
}

void showRowAgain(Editor& editor) {
    if (editor.rows.source) showRow(editor, editor.rows.row);
}

void followRow(Editor& editor) {
    if (!editor.rows.source) return;
    const Engine engine;
    if (engine.isThere() && engine.changes(editor.rows.source) != editor.rows.changes)
        fill(editor, editor.rows.row, true);
}

}   // namespace richtext
