// What scripts call: the entries `rtc…` that the declarations in `classes/` name. An entry reads its arguments, calls the folder that does the
// work, and gives the result:
//
//     EDITOR_FUNCTION(rtcLineCount, type_long) {
//         return giveLong(session, editor->lineCount());
//     }
//
// It takes every form that its declarations have; `call.hasMore()` tells whether an argument follows. A null argument makes the result null.
// What isn't built is not exported, and a script that calls it gets error 20515 with the entry's name.
// `classes/maker/generate.py classes missing build/release/bin` lists what is missing.

#pragma once

#include "editor.h"
#include "objmgr/handlers/call.h"

namespace richtext {

// Of the object whose function runs: a rich-text control, a Rowscape or a DataStore. Empty when it has none.
Held calledEditor(obThis* session);
int32_t giveFailure(obThis* session, uint16_t type);   // -1 for a whole number, else null

inline constexpr int32_t done = 1, failed = -1;   // what many functions answer

// In bytes, with the data of fields.
inline int64_t lengthOf(const Editor& editor, const Range& range) {
    return static_cast<int64_t>(editor.story().text(range).size());
}
inline int64_t selectedLength(const Editor& editor) {
    return lengthOf(editor, editor.selection().range());
}

}   // namespace richtext

// `result` is the type of the script's result: an object without an editor answers -1 for `type_long` and
// `type_integer`, else null.
#define EDITOR_FUNCTION(name, result)                                                                          \
    static int32_t name##Call([[maybe_unused]] obThis* session, [[maybe_unused]] const richtext::Held& editor, \
                              [[maybe_unused]] sysfunc::Arguments& call);                                      \
    SYSTEM_FUNCTION(name) {                                                                                    \
        const richtext::Held editor = richtext::calledEditor(session);                                         \
        sysfunc::Arguments call(session, count);                                                               \
        return editor ? name##Call(session, editor, call) : richtext::giveFailure(session, result);            \
    }                                                                                                          \
    int32_t name##Call([[maybe_unused]] obThis* session, [[maybe_unused]] const richtext::Held& editor,        \
                       [[maybe_unused]] sysfunc::Arguments& call)
