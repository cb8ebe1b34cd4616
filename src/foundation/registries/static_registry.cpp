// Registries over a table of rows in a program (registry.h).

#include <cstring>
#include <vector>

#include "foundation/registries/registry_values.h"
#include "foundation/text/multibyte.h"
#include "platform/module.h"

using namespace registries;

namespace {

// Where the program and this library lie, without the last backslash.
struct Folders {
    std::string program = of(nullptr), library = of("rari80.dll");

    static std::string of(const char* module) {
        char path[260] = "";
        // A null handle stands for the program itself. A library that isn't loaded under this name
        // also gives null, and so the program's folder.
        GetModuleFileNameA(module ? GetModuleHandleA(module) : nullptr, path, sizeof path);
        std::string folder = path;
        // Without any backslash or slash the search gives `npos`, and the minimum then leaves the
        // text as long as it is.
        folder.resize(std::min(folder.find_last_of("\\/"), folder.size()));
        return folder;
    }
};

std::string expand(const char* text) {
    // Worked out at the first call and kept until the program ends.
    static const Folders folders;
    std::string expanded;
    for (; *text; ++text) {
        // Looking one character ahead is within the text, because after a "%" there is at least
        // the final zero.
        const char next = *text == '%' ? text[1] : '\0';
        if (next == '1')
            expanded += folders.program;
        else if (next == '2')
            expanded += folders.library;
        else
            expanded += *text;
        // The second character of "%1", "%2" and "%%" is used up here. With the program in
        // "C:\app", "%1\a.dll" becomes "C:\app\a.dll" and "50%%" becomes "50%"; a "%" before
        // anything else stays.
        if (next == '1' || next == '2' || next == '%') ++text;
    }
    return expanded;
}

// Each object is only a pointer to the row of its key. Rows aren't copied, so the table must
// outlive all registries opened from it, and `link` must have run before the first one is made.
class StaticRegistry final : public ReadOnly<StaticRegistry> {
public:
    explicit StaticRegistry(const KZ_STATIC_ROW* key) noexcept : key_(key) {}

    HRESULT OpenKey(IString* name, uint32_t, IRegistry** out) override {
        const char* text = nameOf(name);
        if (!text || !out) return E_INVALIDARG;
        *out = nullptr;
        return withinMemory([&] {
            const KZ_STATIC_ROW* key = key_;   // also the result for no name
            for (std::string_view path = text; !path.empty() && key;) {
                const size_t end = std::min(path.find('\\'), path.size());
                // Takes one part of the path per round: "A\B" finds A among the children of this
                // key, then B among those of A. The part is copied because `find` needs a final
                // zero. A part that isn't found leaves null, which ends the loop.
                key = find(key, static_key, std::string(path.substr(0, end)).c_str());
                path.remove_prefix(std::min(end + 1, path.size()));
            }
            return key ? objects::createObject<StaticRegistry>(out, key) : registry_not_found;
        });
    }

    HRESULT EnumKeys(uint32_t index, IString** name) override {
        const KZ_STATIC_ROW* row = at(static_key, index);
        return row ? giveText(row->name, name) : registry_no_more_items;
    }
    HRESULT EnumStringValues(uint32_t index, IString** name, IString** text) override {
        const KZ_STATIC_ROW* row = at(static_value, index);
        if (!row) return registry_no_more_items;
        Counted<IString> made;
        // The name is held back until the text has been given too, so a failure doesn't leave the
        // caller with a name to release.
        if (!name || giveText(row->name, made.out()) < 0 || giveText(row->value, text) < 0) return E_OUTOFMEMORY;
        *name = made.detach();
        return S_OK;
    }
    HRESULT EnumValues(uint32_t index, IString** name, uint32_t* type, void* data, uint32_t* size) override {
        const KZ_STATIC_ROW* row = at(static_value, index);
        if (!row) return registry_no_more_items;
        if (type) *type = REG_SZ;
        if (!size) return E_INVALIDARG;
        // The size counts the final zero: "abc" takes 4 bytes.
        const HRESULT result = giveValue(row->value, static_cast<uint32_t>(std::strlen(row->value)) + 1, data, size);
        return result < 0 ? result : giveText(row->name, name);
    }

    HRESULT QueryString(IString* name, IString** text) override {
        return withValue(name, [&](const char* value) { return giveText(expand(value), text); });
    }
    HRESULT QueryLong(IString* name, int32_t* out) override {
        // The number is read from the row's text as it stands, without `expand`. The result of
        // `readNumber` is passed on, so a number can be given together with an error.
        return withValue(name, [&](const char* value) { return out ? readNumber(value, out) : E_INVALIDARG; });
    }
    HRESULT QueryValue(IString* name, uint32_t* type, void* data, uint32_t* size) override {
        return withValue(name, [&](const char* value) {
            // Expanded before it is measured, so the size that the caller gets is that of the text
            // with the folders in it.
            const std::string expanded = expand(value);
            if (type) *type = REG_SZ;
            return size ? giveValue(expanded.c_str(), static_cast<uint32_t>(expanded.size()) + 1, data, size)
                        : E_INVALIDARG;
        });
    }

private:
    const KZ_STATIC_ROW* at(int32_t code, uint32_t index) const {
        // The index goes down only at rows of the wanted kind, because `&&` skips the rest for
        // others. Among value, key, value, the value with index 1 is the third row. Each call
        // walks from the first child again.
        for (const KZ_STATIC_ROW* row = key_->firstChild; row; row = row->next)
            if (row->code == code && index-- == 0) return row;
        return nullptr;
    }
    static const KZ_STATIC_ROW* find(const KZ_STATIC_ROW* key, int32_t code, const char* name) {
        // Case doesn't count, and of several rows with the same name the first one wins.
        for (const KZ_STATIC_ROW* row = key->firstChild; row; row = row->next)
            if (row->code == code && text::compareTextNoCase(row->name, name) == 0) return row;
        return nullptr;
    }
    template <class Use>
    HRESULT withValue(IString* name, Use use) {
        const char* text = nameOf(name);
        const KZ_STATIC_ROW* row = text ? find(key_, static_value, text) : nullptr;
        return row ? withinMemory([&] { return use(row->value); }) : registry_not_found;
    }

    const KZ_STATIC_ROW* const key_;
};

// Tells each row its first child and the next one of its level.
void link(KZ_STATIC_ROW* table) {
    struct Level {
        KZ_STATIC_ROW *key, *last;
    };
    // A stack of the keys still open, with the table's first row as the root. Each level remembers
    // its last row, to which the next one is attached.
    std::vector<Level> open = {{table, nullptr}};
    table->firstChild = table->next = nullptr;
    // Ends at the end mark, or when the root itself has been closed. For root, key A, value x, end
    // of key, value y: A becomes the root's first child, x that of A, and y the next after A.
    for (KZ_STATIC_ROW* row = table + 1; row->code != static_end && !open.empty(); ++row) {
        if (row->code == static_end_of_key) {
            open.pop_back();
            continue;
        }
        Level& level = open.back();
        row->firstChild = row->next = nullptr;
        (level.last ? level.last->next : level.key->firstChild) = row;
        level.last = row;
        // This must come last, since `push_back` may move the levels and leave the reference
        // `level` dangling.
        if (row->code == static_key) open.push_back({row, nullptr});
    }
}

}   // namespace

HRESULT KZ_CreateStaticRegistry(KZ_STATIC_ROW* table, IRegistry** out) {
    if (!out) return E_INVALIDARG;
    *out = nullptr;
    if (!table || table->code != static_key) return E_INVALIDARG;
    return withinMemory([&] {
        // The links are written into the caller's own rows, so the table must be writable.
        link(table);
        return objects::createObject<StaticRegistry>(out, table);
    });
}
