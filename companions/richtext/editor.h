// The rich-text engine, `kzrtc80.dll`: it edits, prints and merges text with fonts.
//
//     document/   paragraphs of runs, pictures, input fields; changes, and undoing them     rtf/      reading and writing RTF
//     layout/     lines and pages; kept for each paragraph, so a key costs one of them      control/  the window of class "KZRTC80"
//     entries/    what scripts call
//
// A document knows nothing of windows, since DataStores have rich text, too. An editor is a document with a caret, a selection and what can
// be undone, with or without a window. Scripts reach it through the table below: by the window of a rich-text control, or by the number that
// the presentation engine gives a presentation whose `processing` is richtext, which makes its editor here (`rtcMakeEditor`).

#pragma once

#include <memory>

#include "platform/types.h"

namespace richtext {

struct Editor {
    virtual ~Editor() = default;   // control/ and document/ say what it has
};
using Held = std::shared_ptr<Editor>;

namespace editors {

void attach(uint32_t windowOrObject, Held editor);   // held until `detach`
void detach(uint32_t windowOrObject);
Held find(uint32_t windowOrObject);   // empty for none

}   // namespace editors

}   // namespace richtext
