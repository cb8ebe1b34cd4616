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
        bind(makeLetter, "rsMakeRichText");
    }
    bool isThere() const { return rowCount && currentRow && shownItem; }
};

}   // namespace

bool makeLetterOf(uint32_t object) {
    const Engine engine;
    return engine.makeLetter && engine.makeLetter(object);
}

bool shareRows(Editor& editor, uint32_t source) {
    const Engine engine;
    if (!engine.isThere() || engine.rowCount(source) < 0) return false;
    editor.rows = {source, 0};
    showRow(editor, std::max(engine.currentRow(source), 1));
    return true;
}

int32_t sharedRowCount(const Editor& editor) {
    const Engine engine;
    return editor.rows.source && engine.isThere() ? std::max(engine.rowCount(editor.rows.source), 0) : 0;
}

int32_t showRow(Editor& editor, int32_t row) {
    const int32_t count = sharedRowCount(editor);
    if (!count) return 0;
    const Engine engine;
    row = std::clamp(row, 1, count);
    std::set<std::string> names;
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
        editor.setFieldData(name, item);
    }
    editor.rows.row = row;
    return row;
}

}   // namespace richtext
