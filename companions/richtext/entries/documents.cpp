// Documents as texts and files, pictures, input fields, printing and merging.

#include <algorithm>

#include "control/clipboard.h"
#include "control/control.h"
#include "document/files.h"
#include "entries/entries.h"
#include "objmgr/instances/holders.h"
#include "objmgr/instances/instance_fields.h"
#include "platform/code_page.h"
#include "platform/near.h"
#include "printing/printing.h"
#include "printing/shared_rows.h"
#include "rtf/rtf.h"

using namespace richtext;
using namespace sysfunc;

namespace {

enum Format : int32_t { format_rtf, format_text, format_unknown };

}   // namespace

// ---- RTF as a text

// Without arguments the selection; (selected) that or the whole letter, also while its header is edited; (selected, band) of another band,
// where nothing is selected.
EDITOR_FUNCTION(rtcCopyRTF, type_string) {
    const bool isSelected = call.hasMore() ? call.item() != 0 : true, isWhole = !isSelected && !call.hasMore();
    const int32_t band = call.hasMore() ? call.item() : static_cast<int32_t>(editor->band());
    if (call.anyNull() || band < 0 || band >= static_cast<int32_t>(band_count)) return giveNullText(session);
    const auto wanted = static_cast<Band>(band);
    const Story& story = editor->document()[wanted];
    if (isSelected)
        return giveText(session,
                        rtf::write(story.copy(wanted == editor->band() ? editor->selection().range() : Range{})));
    return giveText(session,
                    isWhole || wanted == Band::body ? rtf::write(editor->document()) : rtf::write(story.paragraphs()));
}

// A whole letter in place of all text, as it comes out of a database, brings its header, footer and page, and is seen from its beginning.
EDITOR_FUNCTION(rtcPasteRTF, type_long) {
    const std::string_view text = call.text();
    const bool hasBand = call.hasMore();
    const int32_t band = call.hasMore() ? call.item() : static_cast<int32_t>(editor->band());
    if (call.anyNull()) return giveNull(session, type_long);
    if (!rtf::isRtf(text) || band < 0 || band >= static_cast<int32_t>(band_count)) return giveLong(session, failed);
    editor->edit(static_cast<Band>(band));
    const Position from = editor->selection().range().from;
    const bool isAllSelected = editor->selection().range() == Range{{}, editor->story().end()};
    if (Document document; !hasBand && isAllSelected && rtf::isWhole(text) && rtf::read(text, document)) {
        replaceAllWithRow(*editor, document);
        if (Control* control = controlOf(*editor)) control->scrollLines(INT32_MIN);   // the caret stays behind it
        return giveLong(session, lengthOf(*editor, {{}, editor->story().end()}));
    }
    pasteText(*editor, text);
    return giveLong(session, lengthOf(*editor, {from, editor->selection().caret}));
}

// ---- files

EDITOR_FUNCTION(rtcInsertDocument, type_integer) {
    const std::string name(call.text());
    const bool replaces = call.item();
    const int32_t format = call.hasMore() ? call.item() : format_unknown;
    if (call.anyNull()) return giveNull(session, type_integer);
    std::string text;
    if (!files::read(name, text)) return giveInteger(session, failed);
    Document document;
    if (format == format_text || !rtf::read(text, document)) {
        text = platform::textOfFile(std::move(text));
        const bool isText = format == format_text || text.find('\0') == text.npos;   // no letter of another program
        if (format == format_rtf || !isText) return giveInteger(session, failed);
        document[Band::body].exchange({}, fragmentOf(text, {}, {}));
    }
    if (replaces) {
        editor->open(std::move(document));
        editor->file = name;
        showRowAgain(*editor);
    } else {
        const Story& body = document[Band::body];
        insertWithRow(*editor, body.copy({{}, body.end()}));
    }
    return giveInteger(session, done);
}

EDITOR_FUNCTION(rtcSaveDocument, type_integer) {
    const std::string name(call.text());
    int32_t format = call.hasMore() ? call.item() : format_unknown;
    if (call.anyNull()) return giveNull(session, type_integer);
    if (files::isThere(name) && tell(*editor, Notice::file_exists, name) != 0) return giveInteger(session, failed);
    if (format == format_unknown) format = files::hasExtension(name, "txt") ? format_text : format_rtf;
    const Story& body = editor->document()[Band::body];
    const bool isSaved =
        files::write(name, format == format_text ? body.linesOf({{}, body.end()}) : rtf::write(editor->document()));
    if (!isSaved) return giveInteger(session, failed);
    editor->file = name;
    editor->setModified(false);
    return giveInteger(session, done);
}

EDITOR_FUNCTION(rtcInsertPicture, type_integer) {
    const std::string name(call.text());
    if (call.anyNull()) return giveNull(session, type_integer);
    std::string bytes;
    auto picture = std::make_shared<Object>();
    if (files::read(name, bytes)) picture->image = Picture::ofFile(std::move(bytes));
    const SIZE pixels = picture->image ? picture->image->pixels() : SIZE{};
    if (pixels.cx <= 0 || pixels.cy <= 0) return giveInteger(session, failed);
    // At most as wide as the page's text.
    constexpr int64_t twips_per_pixel = 15;
    const Page page = editor->page();
    const int64_t room = std::max(page.width - page.left - page.right, twips_per_inch),
                  width = pixels.cx * twips_per_pixel;
    picture->width = static_cast<int32_t>(std::min(width, room));
    picture->height =
        static_cast<int32_t>(std::max<int64_t>(pixels.cy * twips_per_pixel * picture->width / width, twips_per_pixel));
    editor->insert(std::move(picture));
    return giveInteger(session, done);
}

// ---- input fields

EDITOR_FUNCTION(rtcInputFieldInsert, type_integer) {
    const std::string_view name = call.text();
    if (call.anyNull()) return giveNull(session, type_integer);
    if (name.empty() || name.find_first_of("\"\r\n") != std::string_view::npos) return giveInteger(session, failed);
    auto field = std::make_shared<Object>();
    field->kind = Object::field;
    field->name = name;
    field->data = editor->fieldData(name).value_or(dataShown(*editor, name).value_or(""));
    editor->insert(std::move(field));
    showRowAgain(*editor);
    return giveInteger(session, done);
}

EDITOR_FUNCTION(rtcInputFieldChangeData, type_integer) {
    const std::string_view name = call.text(), data = call.text();
    if (call.anyNull()) return giveNull(session, type_integer);
    return giveInteger(session, editor->setFieldData(name, data) ? done : failed);
}
EDITOR_FUNCTION(rtcInputFieldGetData, type_string) {
    const std::string_view name = call.text();
    const auto data = call.anyNull() ? std::nullopt : editor->fieldData(name);
    return data ? giveText(session, *data) : giveNullText(session);
}

EDITOR_FUNCTION(rtcInputFieldCurrentName, type_string) {
    const auto current = editor->currentField();
    return giveText(session, current ? current->field->name : "");
}
EDITOR_FUNCTION(rtcInputFieldDeleteCurrent, type_integer) {
    const auto current = editor->currentField();
    if (!current) return giveInteger(session, failed);
    const Position from = current->position;
    editor->select(from, editor->story().next(from));
    editor->replaceSelection("");
    return giveInteger(session, done);
}

// Selects the first, next, previous or last field, or that of a name, and answers its name; "" when there is none.
EDITOR_FUNCTION(rtcInputFieldLocate, type_string) {
    enum Step : int32_t { first, next, previous, last };
    const int32_t step = call.item();
    const bool isNamed = call.hasMore();
    const std::string name(isNamed ? call.text() : "");
    if (call.anyNull()) return giveNullText(session);
    std::vector<Editor::FieldPlace> fields = editor->fields(editor->band());
    if (isNamed) std::erase_if(fields, [&](const Editor::FieldPlace& each) { return each.field->name != name; });
    const auto [from, to] = editor->selection().range();
    const Editor::FieldPlace* found = nullptr;
    for (const Editor::FieldPlace& each : fields) {
        const bool suits = step == next       ? each.position >= to
                           : step == previous ? each.position < from
                                              : step == first || step == last;
        if (!suits) continue;
        found = &each;
        if (step == first || step == next) break;
    }
    if (!found) return giveText(session, "");
    const auto place = *found;
    editor->select(place.position, editor->story().next(place.position));
    return giveText(session, place.field->name);
}

// ---- merging and printing

EDITOR_FUNCTION(rtcrsShareData, type_integer) {
    ob_obinst* source = call.object();
    if (call.anyNull()) return giveNull(session, type_integer);
    if (!source) return giveInteger(session, failed);
    const auto object = static_cast<uint32_t>(reinterpret_cast<uintptr_t>(ob_get_underlying_object(session, source)));
    const auto before = editor->rows.scriptObject;                 // which may end when this is done
    const uint16_t type = ob_get_field_type(session, source, 0);   // a control has its window there
    const bool hasWindow = type == type_long || type == type_unsignedlong;
    const bool isShared = (object && shareRows(*editor, object)) ||
                          (hasWindow && shareRows(*editor, ob_get_ulong_field(session, source, 0)));
    if (isShared) editor->rows.scriptObject = std::make_shared<const HeldObject>(session, source);
    return giveInteger(session, isShared ? done : failed);
}

// ([copies [, pages]]): pages as in "1-3, 5".
EDITOR_FUNCTION(rtcPrint, type_integer) {
    constexpr uint32_t most_copies = 999;
    PrintWish wish;
    if (call.hasMore()) wish.copies = std::clamp<int32_t>(call.number(), 1, most_copies);
    if (call.hasMore()) wish.pages = call.text();
    if (call.anyNull()) return giveNull(session, type_integer);
    return giveInteger(session, print(*editor, wish) ? done : failed);
}
