// A routine that is assembled by hand, and a session in which it runs.
//
//   Script script;
//   script.variable(type_long, 5);
//   EXPECT_EQ(script.run({SM_PUSH_LOCAL_VAR, 0, L(2), SM_ADD_LONG}), "long 7");

#pragma once

#include <gtest/gtest.h>

#include <cstring>
#include <map>
#include <string>
#include <vector>

#include "../session_fixture.h"
#include "engine/loop/frames.h"
#include "engine/loop/interpreter.h"
#include "engine/opcodes/handlers.h"
#include "objmgr/groups/group_records.h"

// Instructions, one after the other. Constants of 32 bits take two words.
struct Words {
    std::vector<uint16_t> words;
    std::string label, target;   // a place in the code, and a jump to one
    Words(int word) : words{static_cast<uint16_t>(word)} {}
    Words(RT_OPCODE opcode) : words{opcode} {}
    Words(std::vector<uint16_t> words) : words(std::move(words)) {}
};

// Adds no word to the code. It only marks the position at which the next instruction begins.
inline Words at(const char* label) {
    Words place(std::vector<uint16_t>{});
    place.label = label;
    return place;
}
// The operand of a jump. Its 0 keeps the room until assemble() knows all labels, so a jump can
// also lead forward.
inline Words to(const char* label) {
    Words way(0);
    way.target = label;
    return way;
}
// The low word comes first: 70000, which is 0x11170, is stored as 0x1170 and then 1.
inline Words wide(int opcode, uint32_t value) {
    return std::vector<uint16_t>{static_cast<uint16_t>(opcode), static_cast<uint16_t>(value),
                                 static_cast<uint16_t>(value >> 16)};
}
inline Words I(int value) {
    return std::vector<uint16_t>{SM_PUSH_CONST_INT, static_cast<uint16_t>(value)};
}
inline Words U(int value) {
    return std::vector<uint16_t>{SM_PUSH_CONST_UINT, static_cast<uint16_t>(value)};
}
inline Words L(int32_t value) {
    return wide(SM_PUSH_CONST_LONG, static_cast<uint32_t>(value));
}
inline Words UL(uint32_t value) {
    return wide(SM_PUSH_CONST_ULONG, value);
}
// Keeps the bits of the number and does not convert it: 1.5 becomes 0x3FC00000, so its words are 0
// and 0x3FC0.
inline Words F(float value) {
    return wide(SM_PUSH_CONST_FLOAT, __builtin_bit_cast(uint32_t, value));
}
inline Words B(bool value) {
    return std::vector<uint16_t>{SM_PUSH_CONST_BOOL, value};
}
inline Words null(int type) {
    return std::vector<uint16_t>{SM_PUSH_NULL, static_cast<uint16_t>(type)};
}

// Holds the records that the interpreter reads for one routine, and links them to each other. They
// point into this object, so it must stay where it was made and must not be copied. Variables and
// constants are added first, then run() puts the code together and executes it. It can run several
// times: variables and constants stay, only the code is replaced.
class Script {
public:
    Script() {
        session->current_group = &group;
        group.id = 7;
        group.constants = &constants_;
        entry_.slot = &slot_;
        slot_.handle = 0x8001;
        routine.header = &header_;
        routine.pcode = &code_;
        routine.names.lookup = &lookup_;
        routine.names.names = &constants_;
        routine.constants = &constants_;
        code_.maximumStack = 16;
        // Positions begin after 0, which no constant has.
        addConstant("       ", 8);
    }
    ~Script() {
        forget();
        // The session is declared before the group and the routine, so it is destroyed after them.
        // Without these two lines it would still point to both at that time.
        session->current_group = nullptr;
        session->current_routine = nullptr;
    }

    // Returns a position marked with position_in_group, not an address, since the data may move
    // when more is added. Positions are rounded up to a multiple of 8: after a text of 4 bytes at
    // 8, the next constant lies at 16.
    uint32_t addConstant(const void* data, size_t size) {
        const size_t position = (data_.size() + 7) & ~size_t{7};
        data_.resize(position + size);
        memcpy(data_.data() + position, data, size);
        // Resizing may have moved the bytes, so the pool needs the new address each time.
        constants_.data = data_.data();
        constants_.dataUsed = static_cast<uint32_t>(data_.size());
        return static_cast<uint32_t>(position) | position_in_group;
    }
    Words D(double value) { return wide(SM_PUSH_CONST_DOUBLE, addConstant(&value, sizeof value)); }
    Words M(const char* text) {
        SH_DEC value;
        // The conversion is given characters it could write to, so it gets a copy and not the
        // literal.
        std::string copy = text;
        ConvAsciiToDecimal(&value, copy.data());
        return wide(SM_PUSH_CONST_DEC, addConstant(&value, sizeof value));
    }
    Words S(const char* text) { return wide(SM_PUSH_CONST_STRING, addConstant(text, strlen(text) + 1)); }

    // Returns the variable's index, which counts from 0 in the order of the calls and is the
    // operand that instructions such as SM_PUSH_LOCAL_VAR take.
    int variable(uint16_t type, uint32_t value = 0, uint16_t flags = long_flags) {
        entries_.push_back({0, 0, no_position, 0, {{value}, flags, type}});
        // The table may have moved when the entry was added, so its address is set again.
        lookup_.entries = entries_.data();
        return static_cast<int>(lookup_.count++);
    }
    int unboundedArray(uint16_t type, uint16_t itemFlags) {
        const OB_ARRAY_DEF definition{1, itemFlags};
        const int index = variable(type, 0, array_flags);
        // The entry wants the bare position of the definition, so the mark that addConstant() adds
        // is taken off. variable() has just added this entry, so it is the last one.
        entries_.back().bounds = addConstant(&definition, sizeof definition) & position_bits;
        return index;
    }
    void lines(std::vector<ob_line_row> rows) {
        // code_ only points to the rows, so they are kept here for as long as the script lives.
        lines_ = std::move(rows);
        code_.lines = lines_.data();
        code_.lineCount = static_cast<uint32_t>(lines_.size());
    }

    // Goes over the instructions twice: first to lay out the words and note where the labels are,
    // then to fill in the jumps. A label that occurs twice counts where it stands last.
    frames::RoutineCode* assemble(const std::vector<Words>& instructions) {
        words_.clear();
        std::map<std::string, uint16_t> places;
        for (const Words& part : instructions) {
            // Jumps count in bytes, so a label after three words is at 6. Positions have 16 bits,
            // which limits the code to 64 KB.
            if (!part.label.empty()) places[part.label] = static_cast<uint16_t>(words_.size() * sizeof(uint16_t));
            words_.insert(words_.end(), part.words.begin(), part.words.end());
        }
        size_t word = 0;
        for (const Words& part : instructions) {
            // A jump to a label that no at() has set throws std::out_of_range here and does not
            // run with a wrong target.
            if (!part.target.empty()) words_[word] = places.at(part.target);
            word += part.words.size();
        }
        code_.code = words_.data();
        code_.codeLength = static_cast<uint32_t>(words_.size() * sizeof(uint16_t));
        // code_ is used again for each run, so what was made from the earlier words has to go
        // before codeOf() sees the new ones.
        forget();
        return frames::codeOf(session, &group, &entry_, ob_vtable_id{3}, &routine);
    }

    // What lies on top of the stack when the code has ended, or how it failed.
    std::string run(const std::vector<Words>& instructions, std::vector<OB_DATA_NODE> arguments = {}) {
        frames::RoutineCode* code = assemble(instructions);
        // Returns before active_calls is raised and without a frame to close, so a refused call
        // leaves nothing to undo.
        if (!frames::open(session, code, nullptr, arguments.data(), static_cast<uint32_t>(arguments.size())))
            return "not opened";
        session->current_routine = &routine;
        ++session->active_calls;
        const HRESULT result = rt_execute_pcode(session, &entry_, &code_);
        // The result is turned into text before the frame is closed, while the entry is still
        // there to read. Failure and exception are asked for first, as the stack says nothing of
        // use then. The top is shown only if it is the one entry, so code that leaves too much on
        // the stack is noticed.
        std::string top = result                                        ? "failed"
                          : session->exception                          ? "exception"
                          : session->expr_top == session->expr_stack    ? "nothing"
                          : session->expr_top - session->expr_stack > 1 ? "more than one"
                                                                        : show(session->expr_top[-1]);
        --session->active_calls;
        frames::close(session);
        return top;
    }

    // Takes the whole entry and not just its cell, because doubles and decimals are read from the
    // entry itself.
    static std::string show(EXPR_STACK_NODE& entry) {
        // Indexed by the number of the type, so the names must stay in the order of those numbers,
        // with one for each below simple_type_count.
        static const char* const names[] = {"void",     "int",    "long",   "real",  "double", "dec",   "string",
                                            "bool",     "any",    "uint",   "ulong", "blob",   "date",  "time",
                                            "datetime", "cursor", "dbproc", "basic", "char",   "handle"};
        const OB_DATA_NODE& cell = entry.value;
        const std::string type = cell.type < simple_type_count ? names[cell.type] : "class";
        // A null still has its type, as in "null int", and its value must not be read.
        if (cell.isNull()) return "null " + type;
        char number[40];
        switch (cell.type) {
        case type_integer: return type + " " + std::to_string(cell.integer);
        case type_boolean:
        case type_unsignedinteger: return type + " " + std::to_string(cell.unsignedInteger);
        case type_long: return type + " " + std::to_string(cell.longValue);
        case type_unsignedlong: return type + " " + std::to_string(cell.value);
        case type_character: return type + " " + std::string(1, static_cast<char>(cell.character));
        case type_real: snprintf(number, sizeof number, " %.7g", cell.real); return type + number;
        // 15 digits keep a value like 2.9 from showing the tail of its binary form.
        case type_double: snprintf(number, sizeof number, " %.15g", entry.number); return type + number;
        case type_decimal: return type + " " + ConvDecimalToAscii(number, &entry.decimal);
        case type_string: return type + " " + (cell.text ? cell.text.get() : "(none)");
        default: return type;
        }
    }

    TestSession session;
    OB_GROUP group{};
    ob_routine routine{};

private:
    // What the interpreter made of the code before.
    void forget() {
        // Each pointer is set to null as its block is freed, so the destructor can call this again
        // after assemble() without freeing a block twice.
        for (void*& made : code_.owned) KzHeap_free(std::exchange(made, nullptr));
    }

    OB_CONPOOL constants_{};
    ob_class_entry entry_{};
    ob_class_slot slot_{};
    ob_routine_header header_{};
    ob_pcode_blk code_{};
    OB_LOOKUP lookup_{};
    std::vector<OB_LOOKUP_ENTRY> entries_;
    std::vector<uint8_t> data_;
    std::vector<uint16_t> words_;
    std::vector<ob_line_row> lines_;
};

// A few instructions, and what they leave on the stack.
struct Case {
    std::vector<Words> code;
    std::string result;
};

// All cases share one script, so its variables and constants serve each of them. A case that fails
// is reported by its index, counted from 0, and the others still run.
inline void check(const std::vector<Case>& cases, Script& script) {
    for (size_t i = 0; i < cases.size(); ++i) EXPECT_EQ(script.run(cases[i].code), cases[i].result) << "case " << i;
}
