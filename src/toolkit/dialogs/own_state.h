// A dialog of the system itself, with an object of its own:
//
//     class Answer { public: intptr_t handle(HWND dialog, uint32_t message, uintptr_t word, intptr_t value); };
//     runDialog(60001, owner, *std::make_unique<Answer>());
//
// The object comes from the heap, so its address fits into the dialog's word. It has the rank of a dialog's procedure.

#pragma once

#include "platform/near.h"
#include "toolkit/dialog.h"

namespace platform::dialogs {

template <class State>
intptr_t procedureOf(HWND dialog, uint32_t message, uintptr_t word, intptr_t value) {
    if (message == WM_INITDIALOG) SetWindowLongA(dialog, DWL_USER, value);
    auto* state = nearPointer<State>(static_cast<uint32_t>(GetWindowLongA(dialog, DWL_USER)));
    return state ? state->handle(dialog, message, word, value) : 0;
}

template <class State>
intptr_t runDialog(uint16_t number, HWND owner, State& state) {
    return DialogBoxParamA(nullptr, atomName(number), owner, procedureOf<State>,
                           static_cast<intptr_t>(nearAddress(&state)));
}

}   // namespace platform::dialogs
