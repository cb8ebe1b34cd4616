// What is selected in lists, and what of them is seen.

#include "window/called_control.h"
#include "window/lists/lists.h"

using namespace sysfunc;

namespace {

constexpr int32_t failed = -1, null_object = 20502;

intptr_t firstSelected(const CalledControl& list) {   // from 0, or -1
    const intptr_t count = list.send(LB_GETCOUNT);
    for (intptr_t i = 0; i < count; ++i)
        if (list.send(LB_GETSEL, i) > 0) return i;
    return failed;
}

int32_t successOf(intptr_t answer) {
    return answer < 0 ? failed : 1;
}

}   // namespace

SYSTEM_FUNCTION(fnSelectedIndex) {
    const CalledControl list(session);
    if (list.isNull()) return fail(session, null_object);
    const intptr_t index = firstSelected(list);
    return giveInteger(session, index < 0 ? failed : static_cast<int32_t>(index) + 1);
}

SYSTEM_FUNCTION(fnSelectedItem) {
    const CalledControl list(session);
    if (list.isNull()) return giveNullText(session);
    return giveText(session, textOfItem(list.window(), list_messages, firstSelected(list)));
}

SYSTEM_FUNCTION(fnLISTSelectItem) {
    Arguments arguments(session, count);
    const bool isByText = count > 1;
    const std::string_view text = isByText ? arguments.text() : "";
    const int32_t place = arguments.shortNumber();   // of a text: where the search begins after
    const CalledControl list(session);
    return list.giveInteger(arguments, [&]() -> intptr_t {
        if (!list.isOpen()) return failed;
        if (isByText) return list.send(LB_SELECTSTRING, place - 1, text.data()) + 1;
        return list.style() & LBS_MULTIPLESEL ? failed : list.send(LB_SETCURSEL, place - 1) + 1;
    });
}

SYSTEM_FUNCTION(fnSetState) {
    Arguments arguments(session, count);
    const int32_t place = arguments.shortNumber(), state = arguments.item();
    const CalledControl list(session);
    return list.giveInteger(arguments, [&] {   // place 0 means all items
        return successOf(list.send(LB_SETSEL, state != 0, place - 1));
    });
}

SYSTEM_FUNCTION(fnState) {
    Arguments arguments(session, count);
    const int32_t place = arguments.shortNumber();
    const CalledControl list(session);
    if (list.isNull()) return fail(session, null_object);
    return list.giveInteger(arguments,
                            [&]() -> intptr_t { return place < 1 ? failed : list.send(LB_GETSEL, place - 1); });
}

SYSTEM_FUNCTION(fnSetTop) {
    Arguments arguments(session, count);
    const int32_t place = arguments.shortNumber();
    const CalledControl list(session);
    if (list.isNull()) return fail(session, null_object);
    return list.giveInteger(arguments, [&] { return successOf(list.send(LB_SETTOPINDEX, place - 1)); });
}

SYSTEM_FUNCTION(fnTop) {
    const CalledControl list(session);
    if (list.isNull()) return fail(session, null_object);
    const intptr_t index = list.send(LB_GETTOPINDEX);
    return giveInteger(session, index < 0 ? failed : static_cast<int32_t>(index) + 1);
}

SYSTEM_FUNCTION(fnTotalSelected) {
    const CalledControl list(session);
    return list.giveInteger(Arguments(session, count), [&] { return list.send(LB_GETSELCOUNT); });
}
