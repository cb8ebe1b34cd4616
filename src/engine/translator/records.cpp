// What a trace file gets of calls and lines (engine/loop/recording.h), while a routine is translated.
//
// The plain form compares the line before each opcode with the last one that was recorded. Here an instruction does that where
// they may differ: at the beginning of a line, where a jump leads, and after whatever may have run a script.

#include <algorithm>

#include "engine/translator/translator.h"

namespace translation {

namespace {

bool mayRunScripts(uint32_t operation) {
    switch (familyOf(operation)) {
    case Family::objectStore:
    case Family::structure:
    case Family::creation:
    case Family::field:
    case Family::through:
    case Family::handler:
    case Family::attempt:
    case Family::drop:
    case Family::call:
    case Family::namedCall: return operation != do_light && operation != do_alone;
    default: return false;
    }
}

}   // namespace

// Ends the routine. `from` has what it gives.
void Translator::leave(int operation, uint32_t from, int32_t tag) {
    if (routine_.recording) emit(do_recordEnd, 0);
    emit(operation, from, 0, tag);
}

// Before the opcode there.
void Translator::recordLine(uint32_t word) {
    const uint32_t offset = word * sizeof(uint16_t);
    if (routine_.recording != frames::records_lines || interpreter::leadsOn(*routine_.routine->pcode, offset)) return;
    const int32_t line = interpreter::lineAt(routine_.routine->pcode, offset);
    bool isKnown = line == line_ && recorded_ >= barrier_;
    for (int32_t i = recorded_ + 1; isKnown && i < size(); ++i)
        isKnown = !mayRunScripts(out_[static_cast<size_t>(i)].go);
    recorded_ = isKnown ? size() - 1 : emit(do_recordLine, 0, 0, line);
    line_ = line;
    if (!isKnown) barrier_ = recorded_;
}

// Some calls become one instruction with the opcodes that come after them. In the plain form these show that the line goes on.
void Translator::recordLineAfterCall(uint32_t word) {
    const bool isAlone = next_ < 2 || next_ - 2 <= word || code_[next_ - 2] != SM_POP_N_TIMES;
    if (routine_.recording != frames::records_lines || isAlone || !isReachable_) return;
    const bool calls = std::any_of(out_.begin() + start_[word], out_.end(), [](const Instruction& made) {
        return callsScript(made.go) || made.go == do_system;
    });
    if (calls) recordLine(next_ - 2);
}

}   // namespace translation
