/*
 * Keeps a tree of named nodes and turns it into lines of text and back. For reading, clear()
 * empties the tree and addLine() then takes one line at a time: a line in brackets chooses the
 * current key, and later lines become its values or, if they cannot be understood, its remarks.
 * print() walks the tree from the root and writes forms that the reading half accepts, so the two
 * halves must be changed together. Lookups and edits by path share takeKeyName() and go down one
 * name at a time.
 */
#include "platform/settings/registry_text.h"

#include <algorithm>
#include <charconv>
#include <optional>

#include "platform/code_page.h"
#include "platform/file_name.h"

using namespace platform;

namespace {

constexpr size_t longest_name = 255;
// Also bounds the recursion in printKey(), since create() is what adds nodes below the root.
constexpr int deepest_key = 512;

// Takes the first name off a path of keys, and the backslashes after it.
std::string_view takeKeyName(std::string_view& path) {
    // `A\\B` gives `A` and leaves `B`, and a backslash at the end is ignored. One at the start
    // gives an empty name, which create() refuses.
    const std::string_view name = path.substr(0, path.find('\\'));
    path.remove_prefix(name.size());
    while (path.starts_with('\\')) path.remove_prefix(1);
    return name;
}

bool canBeKeyName(std::string_view name) {
    // The length is in bytes. Names stand unescaped between brackets, so a line end in one would
    // split its line. Without the cast, bytes from 0x80 up could be negative and be refused.
    return !name.empty() && name.size() <= longest_name &&
           std::ranges::none_of(name, [](char character) { return static_cast<uint8_t>(character) < ' '; });
}

// ---- writing

void printQuoted(std::string& out, std::string_view text) {
    out += '"';
    // Line ends must be escaped because the text is split into lines before it is parsed.
    for (char character : text) {
        if (character == '"' || character == '\\')
            (out += '\\') += character;
        else if (character == '\n')
            out += "\\n";
        else if (character == '\r')
            out += "\\r";
        else
            out += character;
    }
    out += '"';
}

std::string hexDigits(uint32_t value, size_t length) {
    char digits[8];
    char* end = std::to_chars(digits, digits + sizeof digits, value, 16).ptr;
    std::string text(digits, end);
    // The value must fit in `length` digits, or the subtraction wraps round. 12 with length 8
    // gives `0000000c`.
    return std::string(length - text.size(), '0') + text;
}

void printBytes(std::string& out, const RegistryValue& value) {
    out += "hex(" + std::to_string(value.type) + "):";
    // The cast keeps a byte such as FF at two digits; as a negative char it would become
    // `ffffffff`.
    for (size_t i = 0; i < value.data.size(); ++i)
        (out += i == 0 ? "" : ",") += hexDigits(static_cast<uint8_t>(value.data[i]), 2);
}

bool isPlainText(const RegistryValue& value) {
    // Quotes can stand only for a text with a single zero at its end, as takeData() adds exactly
    // one. Bytes that are not UTF-8 would make decode() take the whole file for an old code page.
    return value.type == REG_SZ && !value.data.empty() && value.data.find('\0') == value.data.size() - 1 &&
           isUtf8(value.data);
}

void printValue(std::string& out, const RegistryValue& value) {
    if (value.name.empty())
        out += '@';
    else
        printQuoted(out, inUtf8(value.name));
    out += '=';
    if (isPlainText(value)) {
        printQuoted(out, std::string_view(value.data).substr(0, value.data.size() - 1));
    } else if (value.type == REG_DWORD && value.data.size() == sizeof(uint32_t)) {
        uint32_t number;
        // Copied in the machine's byte order, as takeData() does the other way round. A REG_DWORD
        // of another size is written as bytes.
        value.data.copy(reinterpret_cast<char*>(&number), sizeof number);
        out += "dword:" + hexDigits(number, 8);
    } else {
        printBytes(out, value);
    }
    out += '\n';
}

// A key that only holds others needs no line of its own.
void printKey(std::string& out, const RegistryNode& key, const std::string& path) {
    // A key without values or subkeys does need its line, or it would be gone after the next read.
    // Values come before subkeys because a value belongs to the last key line above it.
    if (!key.values.empty() || !key.remarks.empty() || key.subkeys.empty()) {
        out += "\n[" + inUtf8(path) + "]\n";
        for (const std::string& remark : key.remarks) (out += remark) += '\n';
        for (const RegistryValue& value : key.values) printValue(out, value);
    }
    for (const auto& subkey : key.subkeys) printKey(out, *subkey, path + "\\" + subkey->name);
}

// ---- reading

bool take(std::string_view& text, std::string_view expected) {
    // Nothing is taken on a mismatch, so callers can try one form after another.
    if (!text.starts_with(expected)) return false;
    text.remove_prefix(expected.size());
    return true;
}

std::optional<std::string> takeQuoted(std::string_view& text) {
    if (!take(text, "\"")) return std::nullopt;
    std::string content;
    while (!text.empty()) {
        char character = text[0];
        text.remove_prefix(1);
        if (character == '"') return content;
        if (character == '\\' && !text.empty()) {
            // A backslash before any other character stands for that character, which covers
            // quotes and backslashes.
            character = text[0] == 'n' ? '\n' : text[0] == 'r' ? '\r' : text[0];
            text.remove_prefix(1);
        }
        content += character;
    }
    return std::nullopt;
}

std::optional<uint32_t> takeNumber(std::string_view& text, int base) {
    uint32_t number = 0;
    auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), number, base);
    // Fails without a digit or above 32 bits. It stops at the first character that is no digit:
    // `0c,ff` in base 16 gives 12 and leaves `,ff`.
    if (error != std::errc()) return std::nullopt;
    text.remove_prefix(static_cast<size_t>(end - text.data()));
    return number;
}

bool takeBytes(std::string_view& text, std::string& data) {
    while (!text.empty()) {
        std::optional<uint32_t> byte = takeNumber(text, 16);
        // A comma must follow unless the text ends, so `01,` is one byte and `01 02` is refused.
        // No bytes at all is valid, too.
        if (!byte || *byte > 0xFF || (!take(text, ",") && !text.empty())) return false;
        data += static_cast<char>(*byte);
    }
    return true;
}

bool takeData(std::string_view& text, RegistryValue& value) {
    if (text.starts_with('"')) {
        std::optional<std::string> content = takeQuoted(text);
        if (!content) return false;
        value.type = REG_SZ;
        value.data = *content + '\0';
        return true;
    }
    if (take(text, "dword:")) {
        std::optional<uint32_t> number = takeNumber(text, 16);
        if (!number) return false;
        value.type = REG_DWORD;
        value.data.assign(reinterpret_cast<const char*>(&*number), sizeof *number);
        return true;
    }
    if (take(text, "hex:")) {
        value.type = REG_BINARY;
        return takeBytes(text, value.data);
    }
    if (!take(text, "hex(")) return false;
    // Decimal, to match std::to_string() in printBytes().
    std::optional<uint32_t> type = takeNumber(text, 10);
    if (!type || !take(text, "):")) return false;
    value.type = *type;
    return takeBytes(text, value.data);
}

// `line` is a copy of the view, so after a failure addLine() still has the full line to keep as a
// remark.
std::optional<RegistryValue> parseValue(std::string_view line) {
    RegistryValue value{};
    if (!take(line, "@")) {
        std::optional<std::string> name = takeQuoted(line);
        if (!name) return std::nullopt;
        value.name = *name;
    }
    // Anything left after the data makes the line no value.
    if (!take(line, "=") || !takeData(line, value) || !line.empty()) return std::nullopt;
    return value;
}

}   // namespace

RegistryNode* RegistryNode::subkey(std::string_view wanted) {
    auto found = std::ranges::find_if(subkeys, [&](const auto& key) { return paths::sameName(key->name, wanted); });
    return found == subkeys.end() ? nullptr : found->get();
}

// The pointer goes into the vector, so adding or erasing a value can make it invalid. Nodes are
// held by unique_ptr and do not move when subkeys are added.
RegistryValue* RegistryNode::value(std::string_view wanted) {
    auto found =
        std::ranges::find_if(values, [&](const RegistryValue& each) { return paths::sameName(each.name, wanted); });
    return found == values.end() ? nullptr : &*found;
}

// An empty path gives the root.
RegistryNode* RegistryText::find(std::string_view path) {
    RegistryNode* key = &root_;
    while (key && !path.empty()) key = key->subkey(takeKeyName(path));
    return key;
}

RegistryNode* RegistryText::create(std::string_view path) {
    std::string_view rest = path;
    // The whole path is checked before a node is made, so a refused path leaves the tree
    // unchanged. 512 names pass; the 513th has depth 512 and is refused.
    for (int depth = 0; !rest.empty(); ++depth)
        if (!canBeKeyName(takeKeyName(rest)) || depth == deepest_key) return nullptr;

    RegistryNode* key = &root_;
    while (!path.empty()) {
        std::string_view name = takeKeyName(path);
        RegistryNode* next = key->subkey(name);
        key = next ? next : key->subkeys.emplace_back(new RegistryNode{std::string(name), {}, {}, {}}).get();
    }
    return key;
}

uint32_t RegistryText::remove(std::string_view path) {
    RegistryNode *holder = nullptr, *key = &root_;
    while (key && !path.empty()) {
        holder = key;
        key = key->subkey(takeKeyName(path));
    }
    if (!key) return ERROR_FILE_NOT_FOUND;
    // `holder` is the root for a path of one name, such as `HKEY_USERS`, so the topmost keys
    // cannot be removed.
    if (holder == &root_ || !key->subkeys.empty()) return ERROR_ACCESS_DENIED;
    std::erase_if(holder->subkeys, [&](const auto& each) { return each.get() == key; });
    return ERROR_SUCCESS;
}

void RegistryText::clear() {
    root_ = {};
    // The node it pointed to has just been freed.
    reading_ = &root_;
}

void RegistryText::addLine(std::string_view line) {
    while (line.ends_with(' ')) line.remove_suffix(1);
    // Empty lines are not kept; printKey() puts its own before each key.
    if (line.empty()) return;
    if (line.starts_with('[') && line.ends_with(']')) {
        // create() returns the existing node for a key that is named twice, so its values are
        // joined.
        if (RegistryNode* key = create(line.substr(1, line.size() - 2))) {
            reading_ = key;
            return;
        }
    }
    std::optional<RegistryValue> value = parseValue(line);
    // Of two values with the same name the first counts, and the second is kept as a remark. The
    // root takes no values, because print() writes only its remarks.
    if (value && reading_ != &root_ && !reading_->value(value->name))
        reading_->values.push_back(std::move(*value));
    else
        reading_->remarks.emplace_back(line);
}

std::string RegistryText::print() const {
    std::string text;
    // These lines stood before the first key and must be printed there, or the next read would
    // give them to a key.
    for (const std::string& remark : root_.remarks) (text += remark) += '\n';
    for (const auto& key : root_.subkeys) printKey(text, *key, key->name);
    return text;
}
