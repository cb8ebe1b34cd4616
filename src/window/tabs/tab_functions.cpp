// What scripts do with the pages of a tab control: open and close them, move them, select one. Tabs count from 1 there.

#include "controls/tabs/tab_control.h"
#include "foundation/text/names.h"
#include "objmgr/classes/classes.h"
#include "objmgr/handlers/call.h"
#include "objmgr/instances/instances.h"
#include "window/active_objects.h"
#include "window/controls/creation.h"
#include "window/dragging/user_objects.h"
#include "window/events/posted_events.h"
#include "window/object_fields.h"
#include "window/tabs/pages.h"
#include "window/tabs/tab_pages.h"
#include "window/windows/message_parameters.h"

using namespace sysfunc;

namespace {

FN_CTLDATA* calledTabs(obThis* session) {
    FN_CTLDATA* control = FN_CtlFromInst(session, calledObject(session));
    return control && control->type() == class_tab_control ? control : nullptr;
}

int32_t open(obThis* session, OB_DATA_NODE* variable, const std::string& className, int32_t index) {
    FN_CTLDATA* tabs = calledTabs(session);
    if (!tabs) return -1;
    const HeldObject object(
        session, createIn(session, variable, className.empty() ? nullptr : className.c_str(), tabs->instance));
    if (!object) return -1;
    auto page = std::make_unique<FN_CTLDATA>();
    if (!FN_CtlDescInit(session, object, systemClassOf(session, object), page.get())) return -1;
    page->width = page->height = 0;
    const bool waits = dataOf<TabControlData>(*tabs).createsOnDemand;
    if (!FN_CtlCreate(session, page.get(), tabs->window)) {
        FN_CtlFree(session, page.get());
        return -1;
    }
    FN_CTLDATA* entered = page.release();
    if (waits)
        stateOf<UserObjectState>(*entered).parameter = std::make_unique<KeptMessageParameter>(session);
    else
        stateOf<UserObjectState>(*entered).wasConstructed = true;   // attaching it runs the event
    const HWND window = tabs->window, pageWindow = entered->window;
    FN_UserObjectAttach(session, tabs, entered);
    if (!FN_CtlFromHwnd(window)) return 1;
    FN_TabResize(session, tabs);
    if (FN_CtlFromHwnd(pageWindow)) {
        const int32_t tab = stateOf<UserObjectState>(*entered).tab;
        const intptr_t selected = SendMessageA(window, TCM_GETCURSEL, 0, 0);
        if (selected < 0)
            FN_PostMessageQueued(window, message_lay_out_pages, only_without_selection, 0);
        else if (selected != tab)   // behind the selected page keys would still reach it
            ShowWindow(pageWindow, SW_HIDE);
        if (index >= 1 && index - 1 < tab && FN_TabMove(tabs, tab, index - 1)) FN_ControlArrayUpdate(session, tabs);
    }
    return 1;
}

// The last arguments: a class by name, which may be left out, and the place.
struct Rest {
    explicit Rest(Arguments& arguments) {
        OB_DATA_NODE* first = arguments.cell();
        if (first->type == type_string) {
            className = first->isNull() ? "" : first->text.get();
            index = arguments.shortNumber();
        } else {
            index = first->integer;
        }
    }
    std::string className;
    int32_t index = 0;
};

int32_t tabNamed(obThis* session, FN_CTLDATA& tabs, const char* className) {
    int32_t tab = 0;
    for (const FN_CTLDATA* page = tabs.firstChild; page; page = page->nextSibling, ++tab) {
        const char* name = ob_class_name(session, ob_get_obinst_runtime_class(page->instance)->id());
        if (text::isSameName(name, className)) return tab;
    }
    return -1;
}

int32_t tabOf(const FN_CTLDATA& tabs, const ob_obinst* object) {
    int32_t tab = 0;
    for (const FN_CTLDATA* page = tabs.firstChild; page; page = page->nextSibling, ++tab)
        if (page->instance == object) return tab;
    return -1;
}

}   // namespace

SYSTEM_FUNCTION(fnTCOpenTab) {
    Arguments arguments(session, count);
    OB_DATA_NODE* variable = arguments.cell();
    const Rest rest(arguments);
    if (arguments.anyNull() || !calledObject(session)) return giveNull(session, type_integer);
    FN_MessageResetParms(session);
    return giveInteger(session, open(session, variable, rest.className, rest.index));
}

SYSTEM_FUNCTION(fnTCOpenTabWithParm) {
    Arguments arguments(session, count);
    OB_DATA_NODE* variable = arguments.cell();
    OB_DATA_NODE* parameter = arguments.cell();
    const Rest rest(arguments);
    if (!calledObject(session)) return giveNull(session, type_integer);
    setMessageParameter(session, parameter);
    return giveInteger(session, open(session, variable, rest.className, rest.index), arguments.anyNull());
}

SYSTEM_FUNCTION(fnTCCloseTab) {
    Arguments arguments(session, count);
    ob_obinst* object = arguments.object();
    if (arguments.anyNull() || !calledObject(session)) return giveNull(session, type_integer);
    FN_CTLDATA* tabs = calledTabs(session);
    FN_CTLDATA* page = tabs ? FN_CtlFromInst(session, object) : nullptr;
    if (!page || GetParent(page->window) != tabs->window) return giveInteger(session, -1);
    return giveInteger(session, FN_UserObjectDetach(session, page));
}

SYSTEM_FUNCTION(fnTCSelectTab) {
    Arguments arguments(session, count);
    OB_DATA_NODE* wanted = arguments.cell();
    if (arguments.anyNull() || !calledObject(session)) return giveNull(session, type_integer);
    FN_CTLDATA* tabs = calledTabs(session);
    if (!tabs) return giveInteger(session, -1);
    const int32_t tab = wanted->type == type_string ? tabNamed(session, *tabs, wanted->text)
                        : wanted->holdsObject()     ? tabOf(*tabs, wanted->instance)
                                                    : wanted->integer - 1;
    if (tab < 0 || tab >= tabsOf(*tabs)) return giveInteger(session, -1);
    return giveInteger(session, FN_TabSetCurSel(session, tabs, tab));
}

SYSTEM_FUNCTION(fnTCMoveTab) {
    Arguments arguments(session, count);
    const int32_t from = arguments.shortNumber(), to = arguments.shortNumber();
    if (arguments.anyNull() || !calledObject(session)) return giveNull(session, type_integer);
    FN_CTLDATA* tabs = calledTabs(session);
    if (!tabs || !FN_TabMove(tabs, from - 1, to - 1)) return giveInteger(session, -1);
    FN_ControlArrayUpdate(session, tabs);
    return giveInteger(session, 1);
}

SYSTEM_FUNCTION(fnCreatePage) {
    if (!calledObject(session)) return giveNull(session, type_integer);
    FN_CTLDATA* page = FN_CtlFromInst(session, calledObject(session));
    if (!page || page->type() != class_user_object || !createPage(session, page)) return giveInteger(session, -1);
    constructPage(page);
    return giveInteger(session, 1);
}

SYSTEM_FUNCTION(fnPageCreated) {
    if (!calledObject(session)) return giveNull(session, type_boolean);
    FN_CTLDATA* page = FN_CtlFromInst(session, calledObject(session));
    if (!page || page->type() != class_user_object) return giveBoolean(session, false);
    const UserObjectState& state = stateOf<UserObjectState>(*page);
    return giveBoolean(session, state.isTabPage && state.hasControls);
}
