// Functions on blobs: parts of them, values written into them as they lie in memory, and texts in other encodings.

#include <algorithm>
#include <cstring>
#include <string>
#include <vector>

#include "foundation/text/multibyte.h"
#include "objmgr/handlers/call.h"
#include "objmgr/session/session.h"
#include "objmgr/values/references.h"
#include "objmgr/values/values.h"

using namespace sysfunc;

namespace {

int32_t giveBytes(obThis* session, std::string_view bytes) {
    return giveBlob(session, bytes.data(), static_cast<uint32_t>(bytes.size()));
}

std::string_view bytesIn(OB_BLOB* blob) {
    return {reinterpret_cast<const char*>(blob->bytes()), blob->length};
}

template <class Value>
std::string imageOf(const Value& value) {
    return {reinterpret_cast<const char*>(&value), sizeof value};
}

// The value as it lies in memory; empty for types that have no such form.
std::string imageOf(obThis* session, OB_DATA_NODE* cell) {
    if (cell->isArray()) return "";
    const auto dataOf = [&](uint32_t size) {
        const auto* data = static_cast<const char*>(ot_get_valptr(session, cell));
        return data ? std::string(data, size) : "";
    };
    switch (cell->type) {
    case type_integer:
    case type_unsignedinteger: return imageOf(cell->integer);
    case type_long:
    case type_unsignedlong:
    case type_real: return imageOf(cell->value);
    case type_boolean: return imageOf(int32_t{cell->integer});
    case type_character: return {static_cast<char>(cell->character), '\0'};
    case type_double: return dataOf(sizeof(double));
    case type_decimal: return dataOf(sizeof(SH_DEC));
    case type_date:
    case type_time:
    case type_datetime: return dataOf(sizeof(SH_TIME));
    case type_string: return std::string(bytesOf(session, cell)) + '\0';
    case type_blob: return std::string(bytesOf(session, cell));
    default: return "";
    }
}

// The blob in a variable, ready to be written to: one that is still the constant of its declaration is copied first.
OB_BLOB* writableBlob(obThis* session, OT_REFPAK* variable) {
    OB_DATA_NODE* cell = variable ? references::target(session, variable) : nullptr;
    if (!cell || cell->isNull() || cell->type != type_blob || cell->isArray()) return nullptr;
    if (cell->style() == const_style) {
        const std::string_view bytes = bytesOf(session, cell);
        OB_BLOB* copy = newBlob(session, bytes.data(), static_cast<uint32_t>(bytes.size()));
        ot_assign_ref_blob(session, variable, copy, 0);
    }
    return static_cast<OB_BLOB*>(ot_get_valptr(session, cell));
}

}   // namespace

SYSTEM_FUNCTION(fnBlob) {
    Arguments arguments(session, count);
    const std::string_view text = arguments.text();
    return arguments.anyNull() ? giveNull(session, type_blob) : giveBytes(session, text);
}

SYSTEM_FUNCTION(fnBlobMid) {
    Arguments arguments(session, count);
    OB_BLOB* blob = arguments.blob();
    const auto start = static_cast<uint32_t>(arguments.number());
    const bool isLimited = arguments.hasMore();
    const auto length = static_cast<uint32_t>(isLimited ? arguments.number() : 0);
    if (arguments.anyNull() || !blob) return giveNull(session, type_blob);
    const uint32_t offset = start < 2 ? 0 : std::min(start - 1, blob->length);
    return giveBytes(session, bytesIn(blob).substr(offset, isLimited ? length : std::string_view::npos));
}

// Never lets the blob grow.
SYSTEM_FUNCTION(fnBlobEdit) {
    Arguments arguments(session, count);
    OT_REFPAK* variable = arguments.variable();
    const auto position = static_cast<uint32_t>(arguments.number());
    OB_DATA_NODE* value = arguments.cell();
    if (arguments.anyNull() || position == 0) return giveUnsignedLong(session, 0, true);
    const std::string image = imageOf(session, value);
    OB_BLOB* blob = writableBlob(session, variable);
    const uint64_t end = uint64_t{position} - 1 + image.size();
    if (!blob || image.empty() || end > blob->length) return giveUnsignedLong(session, 0, true);
    std::memcpy(blob->bytes() + position - 1, image.data(), image.size());
    return giveUnsignedLong(session, static_cast<uint32_t>(end + 1));
}

// ---- encodings

SYSTEM_FUNCTION(fnToAnsi) {
    return fnBlob(session, count);
}

SYSTEM_FUNCTION(fnFromAnsi) {
    Arguments arguments(session, count);
    OB_BLOB* blob = arguments.blob();
    if (arguments.anyNull() || !blob) return giveNullText(session);
    const std::string_view bytes = bytesIn(blob);
    return giveText(session, bytes.substr(0, bytes.find('\0')));
}

// With the zero that ends the text.
SYSTEM_FUNCTION(fnToUnicode) {
    Arguments arguments(session, count);
    const std::string_view text = arguments.text();
    if (arguments.anyNull()) return giveNull(session, type_blob);
    std::u16string wide(text.size() + 1, u'\0');
    wide.resize(platform::widenText(wide.data(), text.data(), static_cast<uint32_t>(wide.size())) + 1);
    return giveBlob(session, wide.data(), static_cast<uint32_t>(wide.size() * sizeof(char16_t)));
}

SYSTEM_FUNCTION(fnFromUnicode) {
    Arguments arguments(session, count);
    OB_BLOB* blob = arguments.blob();
    if (arguments.anyNull() || !blob) return giveNullText(session);
    std::u16string wide(blob->length / sizeof(char16_t), u'\0');
    std::memcpy(wide.data(), blob->bytes(), wide.size() * sizeof(char16_t));
    std::string text(wide.size() * 3 + 1, '\0');
    text.resize(platform::narrowText(text.data(), wide.c_str(), static_cast<uint32_t>(text.size())));
    return giveText(session, text);
}
