#include "code_writer.h"

#include <algorithm>
#include <cstring>

#include "foundation/memory/storage.h"
#include "objmgr/session/session.h"

namespace compiler {

void CodeWriter::use(uint16_t opcode, size_t at) {
    depth_ += ob_get_pcode_stack_effect(session_, words_.data() + at);
    maximum_ = std::max(maximum_, depth_);
    reachable_ = opcode != SM_RETURN && opcode != SM_JUMP && opcode != SM_RETURN_SUB && opcode != SM_THROW_EXCEPTION;
}

void CodeWriter::emit(uint16_t opcode, std::initializer_list<uint16_t> operands) {
    const size_t at = words_.size();
    words_.push_back(opcode);
    words_.insert(words_.end(), operands);
    use(opcode, at);
}

void CodeWriter::emitWide(uint16_t opcode, uint32_t operand, std::initializer_list<uint16_t> others) {
    const size_t at = words_.size();
    words_.push_back(opcode);
    words_.push_back(static_cast<uint16_t>(operand));
    words_.push_back(static_cast<uint16_t>(operand >> 16));
    words_.insert(words_.end(), others);
    use(opcode, at);
}

CodeWriter::Label CodeWriter::newLabel() {
    places_.push_back(SIZE_MAX);
    return places_.size() - 1;
}

void CodeWriter::bind(Label label) {
    places_[label] = words_.size();
    reachable_ = true;
}

void CodeWriter::jump(uint16_t opcode, Label target) {
    uses_.push_back({words_.size() + 1, target});
    emit(opcode, {0});
}

void CodeWriter::pushTry(Label clauses, Label finally) {
    uses_.push_back({words_.size() + 1, clauses});
    uses_.push_back({words_.size() + 2, finally});
    emit(SM_PUSH_TRY, {0, 0});
}

void CodeWriter::line(int number) {
    const auto offset = static_cast<uint16_t>(words_.size() * sizeof(uint16_t));
    if (!lines_.empty() && lines_.back().offset == offset) lines_.pop_back();
    lines_.push_back({static_cast<uint16_t>(std::min(number, 0xFFFF)), offset});
}

bool CodeWriter::store(ob_routine& routine, STG_POOL* pool) {
    const size_t bytes = words_.size() * sizeof(uint16_t);
    if (bytes > UINT16_MAX) return false;
    for (const Use& use : uses_) words_[use.word] = static_cast<uint16_t>(places_[use.label] * sizeof(uint16_t));
    auto copy = [&](const auto& rows) {
        using Row = typename std::remove_cvref_t<decltype(rows)>::value_type;
        auto* out =
            static_cast<Row*>(kzstg_alc(session_->heap, static_cast<uint32_t>(rows.size() * sizeof(Row)), pool));
        if (out) std::memcpy(out, rows.data(), rows.size() * sizeof(Row));
        return out;
    };
    ob_pcode_blk& code = *routine.pcode;
    code.code = copy(words_);
    code.codeLength = static_cast<uint32_t>(bytes);
    code.lines = lines_.empty() ? nullptr : copy(lines_);
    code.lineCount = static_cast<uint32_t>(lines_.size());
    code.maximumStack = static_cast<uint16_t>(maximum_ + 1);
    return code.code && (lines_.empty() || code.lines);
}

}   // namespace compiler
