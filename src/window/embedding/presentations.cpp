// Documents in the rows of a presentation. Its engine works with them, and tells the window layer by notices of the Rowscape control.

#include "window/embedding/presentations.h"

#include "engine/presentation_engine.h"
#include "toolkit/messages/after_click.h"
#include "toolkit/sheets.h"
#include "window/active_objects.h"
#include "window/embedding/ole_controls.h"
#include "window/embedding/session_objects.h"
#include "window/toolbars/tool_set.h"

namespace {

// Connects the presentation engine's documents in place with the window layer. Notices of
// activation update the engine's record and the session's `presentation`, and hide or restore the
// toolbars of the top-level window. The other notices answer the engine by filling in fields of
// that same record, while resizing, window activation and deactivation are passed on to it.
RSOLECONTROLINFO* infoOf(HWND presentation) {   // null when it has no such document
    return static_cast<RSOLECONTROLINFO*>(presentation_engine::entries().rsOleGetControlInfo(presentation));
}

void activated(HWND presentation, bool active) {
    RSOLECONTROLINFO* const info = infoOf(presentation);
    obThis* const session = FN_RtFromHwnd(presentation);
    if (!info || !session) return;
    const HWND frame = platform::topLevelAround(presentation);
    // Leaving doesn't clear the frame, so hasFrame, which is derived from it, isn't reset by that
    // either.
    if (active) info->frame = frame;
    // FN_OleRsDeactivate finds the document to end by this, and the delayed step below checks it.
    partOf<SessionObjects>(session).presentation = active ? presentation : 0;
    if (active) return FN_ToolBarShowAll(FN_ToolBarFromHwnd(frame), false);
    // Restoring waits until the click is over, as it may have activated another document, whose
    // toolbars must stay hidden. The window may be gone by then, so only its handle is kept and
    // the session is looked up again.
    platform::afterClick([frame] {
        obThis* const session = IsWindow(frame) ? FN_RtFromHwnd(frame) : nullptr;
        if (session && !partOf<SessionObjects>(session).presentation)
            FN_ToolBarShowAll(FN_ToolBarFromHwnd(frame), true);
    });
}

}   // namespace

void presentation_objects::resized(HWND presentation) {
    presentation_engine::entries().rsOleIPResize(presentation);
}
void presentation_objects::windowActivated(HWND presentation, bool active) {
    presentation_engine::entries().rsOleIPactivate(presentation, active);
}

int32_t FN_OleRsDeactivate(obThis* session) {
    const HWND presentation = partOf<SessionObjects>(session).presentation;
    // 0 and the handle of a destroyed window both count as none, so a stale value doesn't reach
    // the engine.
    return IsWindow(presentation) ? presentation_engine::entries().rsOleDeactivate(presentation, 0, 0) : 1;
}

void FN_OleRsIPActivated(HWND presentation) {
    activated(presentation, true);
}
void FN_OleRsIPDeactivated(HWND presentation) {
    activated(presentation, false);
}
void FN_OleRsMenuGroupCount(HWND presentation) {
    if (RSOLECONTROLINFO* const info = infoOf(presentation))
        info->menuGroupCount = FN_OleMenuGroupCount(FN_RtFromHwnd(presentation), presentation);
}
void FN_OleRsMenuGroups(HWND presentation) {
    // The engine provides the array, sized by the count it was given before; without one nothing
    // is written.
    if (RSOLECONTROLINFO* const info = infoOf(presentation); info && info->menuGroups)
        FN_OleMenuGroups(FN_RtFromHwnd(presentation), presentation, info->menuGroups);
}
void FN_OleRsFrameInfo(HWND presentation) {
    if (RSOLECONTROLINFO* const info = infoOf(presentation)) info->hasFrame = info->frame != 0;
}
