// Edit styles: how a column is edited, kept by the database as a run of rows with the same name.

#include <cstring>
#include <string>
#include <vector>

#include "database/catalogue.h"
#include "database/connection.h"
#include "database/definitions.h"
#include "database/memory.h"
#include "database/request.h"
#include "database/statements.h"
#include "foundation/text/storage_text.h"
#include "platform/text.h"
#include "platform/within_memory.h"

using namespace database;

namespace {

struct MissingRow {};

class StyleReader {
public:
    StyleReader(DBI_EDIT_STYLE_REQUEST& request, std::vector<const DBI_DEFINITION*> rows)
        : request_(request), rows_(std::move(rows)) {}

    void fill(DBI_EDIT_STYLE& style) {
        const DBI_DEFINITION& first = *rows_[0];
        style.flags = first.flags;
        const char* end = first.name;
        for (int32_t i = 0; i < DBI_EDIT_STYLE::most_characters && *end; ++i) end += platform::characterAt(end).size;
        std::memcpy(style.name, first.name, static_cast<size_t>(end - first.name));
        switch (first.kind) {
        case style_check_box: return checkBox(style);
        case style_radio_buttons:
            style.number1 = number(first.value);
            required(1);
            style.codeTable = codeTable(1);
            return style.codeTable ? void() : throw MissingRow();
        case style_list:
            style.number1 = number(first.value);
            style.option = character(first.options, 0);
            style.codeTable = codeTable(1);
            return;
        case style_presentation_list: return presentationList(style);
        case style_text: {
            style.number1 = number(first.value);
            style.option = character(first.options, 0);
            const DBI_DEFINITION& second = required(1);
            if (hasText(second.value)) style.text4 = copied(second.value);
            style.flag = hasText(second.options);
            style.codeTable = codeTable(2);
            return;
        }
        case style_mask: return mask(style);
        default: return;
        }
    }

private:
    static bool hasText(const char* text) { return text && *text; }
    static int32_t number(const char* text) { return hasText(text) ? kzstg_atol_imp(text) : 0; }
    static char character(const char* text, size_t place) {
        return text && std::strlen(text) > place ? text[place] : '\0';
    }

    const DBI_DEFINITION& required(size_t row) const { return row < rows_.size() ? *rows_[row] : throw MissingRow(); }
    char* copied(const std::string& text) const { return database::copied(request_.storage, text, request_.pool); }
    static std::string inTable(const char* value) {   // "/" is what separates pairs
        std::string out;
        for (const char* at = value ? value : ""; *at; ++at) out.append(*at == '/' ? 2 : 1, *at);
        return out;
    }

    // Display and data values in turn. Null without any.
    char* codeTable(size_t row) const {
        std::string table;
        for (size_t i = 0; row < rows_.size() && rows_[row]->value; ++row, ++i)
            table += inTable(rows_[row]->value) + (i % 2 ? "/" : "\t");
        return table.empty() ? nullptr : copied(table);
    }
    void checkBox(DBI_EDIT_STYLE& style) const {
        const std::string text = inTable(rows_[0]->value) + "\t";
        std::string table = text + inTable(required(1).value) + "/" + text + inTable(required(2).value);
        if (style.flags & style_has_third_state) table += "/" + text + inTable(required(3).value);
        style.codeTable = copied(table);
    }
    void presentationList(DBI_EDIT_STYLE& style) const {
        const DBI_DEFINITION &first = *rows_[0], &second = required(1), &third = required(2);
        for (const DBI_DEFINITION* row : {&first, &second, &third})
            if (!hasText(row->value)) throw MissingRow();
        style.text1 = copied(first.value);
        style.number1 = number(first.options);
        style.text3 = copied(second.value);
        style.option = character(second.options, 0);
        style.text2 = copied(third.value);
        style.number2 = number(third.options);
        const char* comma = third.options ? std::strchr(third.options, ',') : nullptr;
        style.number3 = comma ? number(comma + 1) : 0;
    }
    void mask(DBI_EDIT_STYLE& style) const {
        constexpr int32_t kinds[] = {1, 2, 4, 5, 3};   // by the first digit of the options
        const DBI_DEFINITION& first = *rows_[0];
        style.text4 = copied(first.value ? first.value : "");
        const char digit = character(first.options, 0);
        style.maskKind = digit >= '0' && digit <= '4' ? kinds[digit - '0'] : 1;
        style.flag = hasText(first.options) && first.options[1] != '0';
        style.option = character(first.options, 2);
        size_t row = 1;
        if (style.flags & style_has_spin_range) {
            const DBI_DEFINITION& range = required(row++);
            style.text2 = copied(range.value ? range.value : "");
            style.number1 = number(range.options);
        }
        if (style.flags & style_has_code_table) style.codeTable = codeTable(row);
    }

    DBI_EDIT_STYLE_REQUEST& request_;
    std::vector<const DBI_DEFINITION*> rows_;
};

void freeStyle(const DBI_EDIT_STYLE_REQUEST& request, DBI_EDIT_STYLE* style) {
    for (char* text : {style->codeTable, style->text1, style->text2, style->text3, style->text4})
        kzstg_fee(request.storage, text);
    kzstg_fee(request.storage, style);
}

}   // namespace

KZ_API int32_t DBI_EditStyleInfo(DBI_TRANS_BLOCK* block, DBI_EDIT_STYLE_REQUEST* request, const char* name) {
    request->style = nullptr;
    return withinMemory(0, [&] {
        std::vector<const DBI_DEFINITION*> rows;
        if (!block->styles) return 0;
        for (void* row = shhash_search(block->styles, name); row; row = shhash_searchNext(block->styles, name))
            rows.push_back(static_cast<DBI_DEFINITION*>(row));
        auto* style = rows.empty() ? nullptr : newPiece<DBI_EDIT_STYLE>(request->storage, request->pool);
        if (!style) return 0;
        try {
            StyleReader(*request, std::move(rows)).fill(*style);
            request->style = style;
        } catch (...) {
            freeStyle(*request, style);
        }
        return 0;
    });
}

namespace {

void addCopy(DBI_TRANS_BLOCK* block, const DBI_DEFINITION& entry) {
    auto* copy = piece<DBI_DEFINITION>(block->storage);
    *copy = entry;
    for (char** text : {&copy->name, &copy->value, &copy->options})
        *text = kzstg_strdup(block->storage, *text, nullptr);
    shhash_insert(block->styles, copy);
}

}   // namespace

KZ_API int32_t DBI_EditUpdate(DBI_TRANS_BLOCK* block, SH_LIST* entries, int32_t value) {
    return withinMemory(0, [&] {
        block->argument2 = entries;
        block->argument1 = value;
        ask(block, DBI_REQUEST::update_attributes_text);
        block->argument2 = nullptr;
        if (failed(block)) return DBI_DeleteSyntaxList(block);

        // New styles are added to those that are loaded; after any other change all are loaded again.
        auto* entry = entries ? static_cast<DBI_DEFINITION*>(shlist_get_first(entries)) : nullptr;
        const bool adds = block->styles && entry && entry->action == 1;
        std::string message;
        int32_t code = database_code_none;
        const auto note = [&] {
            if (!block->databaseCode || code) return;
            code = block->databaseCode;
            message = block->message;
        };
        DBI_StartTran(block);
        note();
        for (auto* statement : itemsOf<char>(block->syntax)) {
            if (code) break;
            DBI_Step(block, statement);
            note();
            if (adds && !code && entry) addCopy(block, *entry);
            if (entry) entry = static_cast<DBI_DEFINITION*>(shlist_get_next(entries));
        }
        if (!code) {
            DBI_Commit(block);
            if (failed(block)) note();
        }
        if (code) DBI_RollBack(block);
        DBI_DeleteSyntaxList(block);
        if (adds == (code != 0))
            DBI_EditStyleHash(block);   // what was added, but isn't there, goes; else nothing changed
        if (code) {
            block->databaseCode = code;
            std::snprintf(block->message, sizeof block->message, "%s", message.c_str());
        }
        return 0;
    });
}
