// Which function a call would mean, by arguments that are written as in declarations (class_definition.h).

#include <charconv>
#include <optional>
#include <string_view>

#include "foundation/text/multibyte.h"
#include "objmgr/classes/class_references.h"
#include "objmgr/classes/name_search.h"
#include "objmgr/classes/overloads.h"
#include "reflection/class_definition.h"

namespace reflection {

namespace {

// Reads a text from the left, past blanks. Names are in lower case.
class Reader {
public:
    // Only a view is held, so the text must outlive the reader. Blanks are skipped here and after
    // each sign, word or number, so atEnd() is also true when only blanks were left.
    explicit Reader(std::string_view text) : text_(text) { skipBlanks(); }

    bool atEnd() const { return text_.empty(); }
    bool take(char sign) {
        if (!text_.starts_with(sign)) return false;
        text_.remove_prefix(1);
        skipBlanks();
        return true;
    }
    // The blank keeps a type whose name merely begins with "ref" from losing its start; a word at
    // the very end isn't taken either.
    bool takeWord(std::string_view word) {   // with a blank after it
        if (!text_.starts_with(word) || text_.size() == word.size() ||
            !text::isSpace(static_cast<uint8_t>(text_[word.size()])))
            return false;
        text_.remove_prefix(word.size());
        skipBlanks();
        return true;
    }
    // The sign itself stays. Without one everything is taken: "long" gives long, and "string []"
    // gives string and leaves "[]".
    std::string takeUntil(char sign) {
        std::string_view taken = text_.substr(0, text_.find(sign));
        text_.remove_prefix(taken.size());
        while (!taken.empty() && text::isSpace(static_cast<uint8_t>(taken.back()))) taken.remove_suffix(1);
        return std::string(taken);
    }
    // Also as "(5)", "-5" and "-(5)".
    std::optional<int32_t> takeNumber() {
        const bool isNegative = take('-'), inBrackets = take('(');
        int32_t value = 0;
        // The minus was taken before, so "-5" is read as 5 and turned round at the end. A number
        // too large for int32_t fails as well.
        const auto [end, error] = std::from_chars(text_.data(), text_.data() + text_.size(), value);
        if (error != std::errc() || value < 0) return {};   // "--5"
        text_.remove_prefix(static_cast<size_t>(end - text_.data()));
        skipBlanks();
        if (inBrackets && !take(')')) return {};
        return isNegative ? -value : value;
    }

private:
    void skipBlanks() {
        while (!text_.empty() && text::isSpace(static_cast<uint8_t>(text_.front()))) text_.remove_prefix(1);
    }
    std::string_view text_;
};

struct Argument {
    OB_ACTUAL_ARG actual = {};
    std::vector<OB_ARRAY_DIM> bounds;
};

// "5", "0 to 3, 5": everything up to the bracket that closes.
bool readBounds(Reader& text, std::vector<OB_ARRAY_DIM>& bounds) {
    // The opening bracket is already taken. "0 to 3, 5]" gives the bounds 0 to 3 and 1 to 5, since
    // a single number is the upper bound.
    do {
        const std::optional<int32_t> first = text.takeNumber();
        if (!first) return false;
        const bool hasLower = text.takeWord("to");
        const std::optional<int32_t> upper = hasLower ? text.takeNumber() : first;
        if (!upper) return false;
        bounds.push_back({hasLower ? *first : 1, *upper});
    } while (text.take(','));
    return text.take(']');
}

// The text comes by value, because it is put into lower case in place and the reader looks into
// it.
bool read(obThis* session, OB_GROUP* group, std::string written, Argument& out) {
    text::lowerText(written.data());
    Reader text(written);
    if (!text.takeWord("readonly") && text.takeWord("ref")) out.actual.flags |= actual_is_reference;
    out.actual.type = ob_find_type_by_name(session, group, text.takeUntil('[').c_str());
    if (out.actual.type == no_class) return false;
    out.actual.group = isClass(out.actual.type) ? group->id : no_group;
    if (text.take('[')) {
        // "string[]" leaves bounds empty and so has the flag with 0 dimensions; "integer[0 to 3,
        // 5]" has 2.
        out.actual.flags |= actual_is_array;
        if (!text.take(']') && !readBounds(text, out.bounds)) return false;
    }
    out.actual.dimensions = static_cast<uint32_t>(out.bounds.size());
    out.actual.bounds = out.bounds.empty() ? nullptr : out.bounds.data();
    return text.atEnd();
}

}   // namespace

HRESULT ClassDefinition::findMatchingFunction(const char* name, const std::vector<std::string>& arguments,
                                              ScriptDefinition*& out) const {
    out = nullptr;
    classes::ClassPlace found = place();
    if (!found) return S_OK;
    // Sized once and kept until the search is over: the entries in actual point to the bounds in
    // here.
    std::vector<Argument> read(arguments.size());
    std::vector<OB_ACTUAL_ARG> actual;
    for (size_t i = 0; i < arguments.size(); ++i) {
        if (!reflection::read(runtime(), found.group, arguments[i], read[i])) return S_OK;
        actual.push_back(read[i].actual);
    }
    int32_t status = 0;
    uint16_t prototype = no_symbol;
    ob_vtable_id row;
    // The search gets found by address and can move it to the class that has the function, so
    // found.id() is only read afterwards.
    if (!ob_type_proto_search(runtime(), &found.group, &found.type, name, 0, relation_unchecked, actual.data(),
                              static_cast<uint16_t>(actual.size()), &status, &prototype, &row))
        return S_OK;
    // The result is taken from the kept list, not made anew, so the caller gets the same
    // description as from getScript().
    for (const Kept<ScriptDefinition>& script : members()->scripts())
        if (script->isOf(found.id(), prototype)) {
            out = script.get();
            break;
        }
    return S_OK;
}

}   // namespace reflection
