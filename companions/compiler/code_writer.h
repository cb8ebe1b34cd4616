// The code of one routine while it is written: instructions, jumps to places that come later, line numbers, and how
// many entries of the expression stack the routine needs.
//
// Jump targets are byte offsets in 16 bits, so a routine has at most 65,535 bytes of code.

#pragma once

#include <cstdint>
#include <initializer_list>
#include <vector>

#include "engine/opcodes/opcodes.h"
#include "objmgr/classes/class_records.h"

namespace compiler {

class CodeWriter {
public:
    explicit CodeWriter(obThis* session) : session_(session) {}

    void emit(uint16_t opcode, std::initializer_list<uint16_t> operands = {});
    void emitWide(uint16_t opcode, uint32_t operand, std::initializer_list<uint16_t> others = {});   // low word first

    // A place in the code, which may be jumped to before it is reached.
    using Label = size_t;
    Label newLabel();
    void bind(Label label);
    void jump(uint16_t opcode, Label target);   // also SM_GOSUB
    void pushTry(Label clauses, Label finally);

    void line(int number);   // of the statement that begins

    // Whether anything can get here: false after a return or a jump.
    bool isReachable() const { return reachable_; }
    int32_t depth() const { return depth_; }
    void setDepth(int32_t depth) { depth_ = depth; }

    const std::vector<uint16_t>& words() const { return words_; }
    // Puts the code into an open routine. False when it is too long.
    bool store(ob_routine& routine, STG_POOL* pool);

private:
    void use(uint16_t opcode, size_t at);

    obThis* session_;
    std::vector<uint16_t> words_;
    std::vector<ob_line_row> lines_;
    std::vector<size_t> places_;   // of labels, in words; SIZE_MAX while unknown
    struct Use {
        size_t word;
        Label label;
    };
    std::vector<Use> uses_;
    int32_t depth_ = 0;
    int32_t maximum_ = 0;
    bool reachable_ = true;
};

}   // namespace compiler
