// Rows in files, and all of a presentation as bytes.

#include "rows/files.h"

#include <cstring>

#include "control/kept_places.h"
#include "control/rich_text.h"
#include "database/database.h"
#include "entries/entries.h"
#include "rows/state_blobs.h"

using namespace presentation;
using namespace sysfunc;

// ---- files

PRESENTATION_FUNCTION(RS_SaveAs, type_long) {   // (file, format, with headings); without any, to the clipboard
    const std::string file(call.hasMore() ? call.text() : "");
    const int32_t type = call.hasMore() ? call.item() : file.empty() ? save_clipboard : save_text;
    const bool withHeadings = !call.hasMore() || call.flag();
    describeRichText(*call);
    return giveDone(session, saveRows(*call, file.c_str(), type, withHeadings));
}

PRESENTATION_FUNCTION(RS_SaveAsAscii, type_long) {   // (file, separator, quote, end of a line)
    const std::string file(call.text());
    const std::string separator(call.hasMore() ? call.text() : "\t"), quote(call.hasMore() ? call.text() : "\"");
    const std::string lineEnd(call.hasMore() ? call.text() : "\r\n");
    return giveDone(session, saveText(*call, file.c_str(), separator, quote, lineEnd, true));
}

namespace {

ImportRange rangeOf(Call& call) {   // (first line, last line, first column, last column, first column here)
    ImportRange range;
    for (uint32_t* each :
         {&range.firstLine, &range.lastLine, &range.firstColumn, &range.lastColumn, &range.targetColumn})
        if (call.hasMore()) *each = call.bound();
    range.firstLine = range.firstLine ? range.firstLine : 1;
    range.firstColumn = range.firstColumn ? range.firstColumn : 1;
    range.targetColumn = range.targetColumn ? range.targetColumn : 1;
    return range;
}

}   // namespace

PRESENTATION_FUNCTION(RS_ImportFile, type_long) {
    const std::string file(call.text());
    const ImportRange range = rangeOf(call);
    return giveLong(session, importFile(*call, file.c_str(), range));
}
PRESENTATION_FUNCTION(RS_ImportString, type_long) {
    const std::string text(call.text());
    const ImportRange range = rangeOf(call);
    return giveLong(session, importText(*call, text, '\t', range));
}
PRESENTATION_FUNCTION(RS_ImportClipboard, type_long) {
    const ImportRange range = rangeOf(call);
    return giveLong(session, importClipboard(*call, range));
}

// ---- as blobs

namespace {

std::string_view blobIn(Call& call) {
    OB_BLOB* blob = call.blob();
    return blob && !call.lastWasNull() ? std::string_view(reinterpret_cast<const char*>(blob->bytes()), blob->length)
                                       : "";
}

int32_t giveTo(obThis* session, OT_REFPAK* variable, const std::string& bytes, int64_t result) {
    if (!variable || bytes.size() > UINT32_MAX) return giveDone(session, false);
    assignBlob(session, variable, bytes.data(), static_cast<uint32_t>(bytes.size()));
    return giveLong(session, result);
}

}   // namespace

PRESENTATION_FUNCTION(RS_GetFullState, type_long) {   // (ref blob): its length
    describeRichText(*call);
    const std::string state = fullState(*call);
    return giveTo(session, call.variable(), state, static_cast<int64_t>(state.size()));
}
SYSTEM_FUNCTION(RS_SetFullState) {
    Call call(session, count, calledOrNewPresentation(session));
    if (!call.presentation()) return giveFailure(session, type_long);
    const std::string_view state = blobIn(call);
    describeRichText(*call);   // else a state with the letter as it was before would seem to be the same
    if (call.anyNull()) return giveNull(session, type_long);
    const Held asking = listOfScript(*call);
    if (!asking) return giveDone(session, setFullState(*call, state).empty());
    const auto read = [&presentation = *call, kept = std::string(state), version = call->rows->version()] {
        if (presentation.rows->version() == version)
            setFullState(presentation, kept);   // else it is older than the rows
    };
    readLater(*call, *asking, read);
    return giveDone(session, true);
}

// A presentation that is asked for its changes can tell beforehand whether another one, whose state status it has, would take them: -2 when
// that one has other rows.
PRESENTATION_FUNCTION(RS_GetStateStatus, type_long) {   // (ref blob)
    const uint64_t status = fingerprint(*call);
    return giveTo(session, call.variable(), std::string(reinterpret_cast<const char*>(&status), sizeof status), 1);
}
PRESENTATION_FUNCTION(RS_GetChanges, type_long) {   // (ref blob, state status of the other one): how many rows
    OT_REFPAK* const variable = call.variable();
    const bool hasStatus = call.hasMore();
    const std::string_view status = hasStatus ? blobIn(call) : "";
    uint32_t count = 0;
    const std::string all = changes(*call, count);
    const uint64_t own = hasStatus ? fingerprint(*call) : 0;
    const bool isSame =
        !hasStatus || (status.size() == sizeof own && std::memcmp(status.data(), &own, sizeof own) == 0);
    return giveTo(session, variable, all, isSame ? count : -2);
}
PRESENTATION_FUNCTION(RS_SetChanges,
                      type_long) {   // (blob, also over newer values): -2 for rows that have other values here
    const std::string_view all = blobIn(call);
    const bool evenInConflict = call.hasMore() && call.flag();
    if (call.anyNull()) return giveNull(session, type_long);
    const Applied applied = applyChanges(*call, all, evenInConflict);
    return giveLong(session, applied == Applied::done ? 1 : applied == Applied::conflict ? -2 : -1);
}
