// Writes compiled code at random, instruction by instruction, as long as the strict rules accept it, and runs it as a stranger's. Whatever
// these rules let pass must be safe: so every crash is a gap in them.
//
//   fuzz_sequences ROUNDS [SEED]        each round runs so many routines in each of the three forms
//   fuzz_sequences show SEED NUMBER     those before that one and itself, with its code, of which only what it needs to crash is left
//
// The class n_body in `forged/` has a function with arguments and variables of all kinds. The instructions of all classes there are the
// stock from which new code is made: whole, in pieces, and with other operands. So are their try blocks and conditions, with all within.

#include <fcntl.h>
#include <sys/mman.h>
#include <sys/wait.h>
#include <unistd.h>

#include <cstring>
#include <filesystem>
#include <fstream>
#include <random>
#include <span>

#include "../compiler/fixture.h"
#include "engine/loop/interpreter.h"
#include "engine/machine/machine.h"
#include "engine/opcodes/effects.h"
#include "engine/opcodes/verifier.h"
#include "foundation/memory/skzheap.h"
#include "fuzzer.h"
#include "objmgr/classes/class_tables.h"
#include "objmgr/classes/code_generation.h"
#include "objmgr/classes/routines.h"
#include "objmgr/groups/constant_pool.h"

namespace {

// The size of a routine is steered by most_words rather than cut off at it: `write` stops adding
// once the wanted length is reached, and a block from the stock may have up to half of it.
constexpr uint32_t routines_of_round = 60, most_words = 400, room_on_stack = 40;
constexpr unsigned seconds_for_a_round = 30;

using Code = std::vector<uint16_t>;

// All choices come from this one generator, which runRound seeds anew for each routine. The number
// and order of draws is therefore part of what a seed means: one more call of upTo anywhere
// changes the routines of all seeds.
std::mt19937 dice;
// From 0 to limit - 1, and 0 for a limit of 0. So `!upTo(4)` holds once in four times, and
// `upTo(4)` as a condition three times in four.
uint32_t upTo(size_t limit) {
    return limit ? dice() % static_cast<uint32_t>(limit) : 0;
}
// The items must not be empty, since the index is 0 then. The result refers into the container.
template <class Items>
const auto& oneOf(const Items& items) {
    return items[upTo(items.size())];
}

// Works on one routine of a live session and replaces its code in place. The stock consists of
// pointers into the code that the compiler wrote, so that must stay in memory even after the
// routine has got other code.
class Writer {
public:
    explicit Writer(obThis* session) : session_(session) {
        // On its way through the groups, learnFrom also finds the routine to be rewritten. All
        // that follows the loop relies on group_, entry_ and routine_ being set.
        for (uint32_t id = 1; id < session->group_count; ++id) {
            OB_GROUP* group = groupOf(session, static_cast<uint16_t>(id));
            if (!group || !group->types || group == session->typedef_group) continue;
            for (uint32_t i = 0; i < group->types->descriptor->usedSlots; ++i) learnFrom(*group, i);
        }
        // Constants of the group and of the routine go into one list. The bit position_in_group
        // tells them apart and stays in the operand when one is used. `mapUsed` counts bytes,
        // hence the division.
        const OB_CONPOOL* constants = group_->constants;
        for (uint32_t i = 0; i < constants->mapUsed / sizeof(OB_CONPOOL_MAP); ++i)
            constants_.push_back(constants->map[i].position | position_in_group);
        const OB_CONPOOL* own = routine_->constants;
        for (uint32_t i = 0; own && i < own->mapUsed / sizeof(OB_CONPOOL_MAP); ++i)
            constants_.push_back(own->map[i].position);
        for (uint16_t type = 1; type < simple_type_count; ++type) types_.push_back(type);
        for (uint32_t i = 0; i < group_->types->descriptor->usedSlots; ++i)
            types_.push_back(group_->types->descriptor->slots[i].handle);
        // Stops at the first variable of type any that is neither an array nor passed in, since
        // isAccepted ends each routine by returning it. The next loop has no end of its own, so
        // the routine must have a variable "last".
        for (const OB_LOOKUP_ENTRY* variable; (variable = routine_->names.at(result_)); ++result_)
            if (variable->cell.type == type_any && !(variable->cell.flags & (cell_array | cell_passing))) break;
        while (strcasecmp(routine_->names.names->textAt(routine_->names.at(thrown_)->name), "last") != 0) ++thrown_;
        // Has to come before the stack and the code are changed: it is the untouched routine that
        // must pass.
        if (!opcode::isSound(session_, *group_, *entry_, *routine_, opcode::strict))
            std::abort();   // the compiler's own
        routine_->pcode->maximumStack = room_on_stack;
        // isAccepted puts a candidate here with a pop for each value left and five closing words,
        // and all of it has to fit.
        code_ = static_cast<uint16_t*>(KzHeap_malloc((3 * most_words) * sizeof(uint16_t)));
    }

    // The routine has it then.
    Code write() {
        Code code = beginning();
        depth_ = 0;
        // That is 20 to 319 words more than the beginning has. The limit of 3000 tries ends the
        // loop even when the rules refuse nearly everything.
        const size_t wanted = code.size() + 20 + upTo(most_words - 100);
        for (uint32_t tries = 0; tries < 3000 && code.size() < wanted; ++tries) {
            // `statement` may set depth_ to 0 when it writes pops. Those pops are in its code and
            // are counted below, so the old depth has to be put back first: with 2 values left and
            // two pops in front, the sum passes through 0 by itself.
            const int32_t before = depth_;
            const Code more = statement(code.size());
            depth_ = before;
            for (size_t at = 0; at < more.size(); at += 1u + opcode::operand_words[more[at]])
                depth_ += opcode::changeOfDepth(more.data() + at);
            Code longer = code;
            longer.insert(longer.end(), more.begin(), more.end());
            if (depth_ >= 0 && isAccepted(longer))
                code = std::move(longer);
            else
                depth_ = before;
        }
        // The last candidate may have been refused and would still be in the routine, so the
        // accepted code is put there again.
        take(code);
        return code;
    }

    // What is left of the code when the rules and `isStillBad` want no more of it.
    template <class IsStillBad>
    Code smallest(Code code, IsStillBad isStillBad) {
        // Tries to drop runs of instructions, first long ones, then half as many, down to single
        // ones: 50, 25, 12, 6, 3, 1 for 100 words. After a success `first` stays, since other
        // instructions have moved to that place. The size is compared because `without` returns
        // the code unchanged when the stack wouldn't balance.
        for (size_t count = code.size() / 2; count; count /= 2)
            for (size_t first = 0; first < code.size();) {
                Code less = without(code, first, count);
                if (less.size() < code.size() && take(less) && isStillBad())
                    code = std::move(less);
                else
                    first += 1u + opcode::operand_words[code[first]];
            }
        // Drops nothing, but computes depth_ anew, which isAccepted needs. Both depth_ and the
        // routine may still belong to the last variant that failed.
        take(without(code, 0, 0));
        return code;
    }

private:
    // The buffer stays at the same address while its content changes, so what was made from the
    // earlier code is dropped before the next call. This happens for refused code, too: callers
    // must look at the result before they run the routine.
    bool take(const Code& code) {
        const bool isFit = isAccepted(code);
        forgetMade(*routine_->pcode);
        ++codeGeneration;
        return isFit;
    }

    // Leaves out so many instructions.
    Code without(const Code& code, size_t first, size_t count) {
        Code less;
        // With instructions at words 0, 3 and 4, leaving out the one at 3 gives places 0, 3 and 3.
        // So a jump to byte 8 goes to byte 6 afterwards, and a jump to the dropped instruction
        // leads to the one behind it. The offsets are changed only after the loop, because jumps
        // forward need places that come later.
        std::vector<size_t> places(code.size() + 1);   // where the instructions are now, or what comes after them
        depth_ = 0;
        for (size_t at = 0; at < code.size(); at += 1u + opcode::operand_words[code[at]]) {
            places[at] = less.size();
            if (at >= first && count && count--) continue;
            less.insert(less.end(), &code[at], opcode::next(&code[at]));
            depth_ += opcode::changeOfDepth(&code[at]);
        }
        places.back() = less.size();
        forEachOffset(less, [&](uint16_t& offset) {
            offset = static_cast<uint16_t>(places[offset / sizeof(uint16_t)] * sizeof(uint16_t));
        });
        return depth_ < 0 ? code : less;
    }

    // Goes from instruction to instruction, since an operand may have the same value as an opcode.
    // Offsets are bytes from the beginning of the routine, while the code is counted in words of
    // two bytes.
    template <class Work>
    static void forEachOffset(std::span<uint16_t> code, Work work) {
        for (size_t at = 0; at < code.size(); at += 1u + opcode::operand_words[code[at]])
            for (uint32_t i = 1; i <= opcode::operand_words[code[at]]; ++i)
                if (static_cast<opcode::Operand>(opcode::operands[code[at]][i - 1]) == opcode::Operand::offset)
                    work(code[at + i]);
    }

    void learnFrom(OB_GROUP& group, uint32_t index) {
        ob_class_entry& entry = group.types->descriptor->entries[index];
        for (uint32_t i = 0; entry.routines && i < entry.routines->used; ++i) {
            ob_routine& routine = entry.routines->routines[i];
            if (!routine.pcode || !routine.pcode->codeLength) continue;
            const char* name = group.types->classTexts->textAt(entry.protoRecords[routine.header->prototype].name);
            if (!strcasecmp(group.nameText(), "n_body") && !strcasecmp(name, "body")) {
                group_ = &group, entry_ = &entry, routine_ = &routine;
                own_ = {routine.pcode->code, routine.pcode->codeLength / sizeof(uint16_t)};
            }
            const uint16_t* end = routine.pcode->code + routine.pcode->codeLength / sizeof(uint16_t);
            const size_t begin = statements_.size();
            int32_t depth = 0;
            for (const uint16_t *word = routine.pcode->code, *first = word; word < end; word = opcode::next(word)) {
                known_.emplace_back(word, end);
                // A statement ends where the stack is empty again. The instructions named here end
                // one in any case, so the count begins anew behind them.
                depth =
                    opcode::isSql(*word) || *word == SM_RETURN || *word == SM_RETURN_SUB || *word == SM_THROW_EXCEPTION
                        ? 0
                        : depth + opcode::changeOfDepth(word);
                if (depth) continue;
                statements_.emplace_back(first, opcode::next(word));
                first = opcode::next(word);
            }
            // Only after all statements of this routine are known and before those of the next one
            // come, since learnBlock looks ahead to the end of the list.
            for (size_t i = begin; i < statements_.size(); ++i) learnBlock(routine.pcode->code, i);
            if (&routine == routine_) firstOwn_ = begin, ownCount_ = statements_.size() - begin;
        }
    }

    // What begins with a statement and ends where no jump leads any further. Loops are left out, since changed ones may not end.
    void learnBlock(const uint16_t* code, size_t first) {
        // For statements A, B and C, where A jumps to the beginning of C, `farthest` lies behind A
        // but not behind B, so A and B become a block. A statement without any jump is no block,
        // and neither is one whose jumps lead too far.
        const uint16_t *begin = statements_[first].first, *farthest = begin;
        for (size_t i = first; i < statements_.size() && statements_[i].second < begin + most_words / 2; ++i) {
            for (const uint16_t* word = statements_[i].first; word < statements_[i].second; word = opcode::next(word)) {
                if (*word == SM_HALT) return;
                for (uint32_t k = 1; k <= opcode::operand_words[*word]; ++k) {
                    if (static_cast<opcode::Operand>(opcode::operands[*word][k - 1]) != opcode::Operand::offset)
                        continue;
                    const uint16_t* target = code + word[k] / sizeof(uint16_t);
                    if (target <= word) return;
                    farthest = std::max(farthest, target);
                }
            }
            if (farthest > statements_[i].second) continue;
            if (farthest > begin) blocks_.push_back({begin, statements_[i].second, code});
            return;
        }
    }

    // Expects an empty stack. Operands from another routine mean nothing in this one, so they are
    // all offered to `change`, but only one in 40 of the function's own. That also overwrites
    // offsets, which is why the loop below takes them from the original and must come last.
    Code block(size_t begin) {
        const Block& known = oneOf(blocks_);
        Code code(known.first, known.end);
        const bool isForeign = known.first < own_.data() || known.first >= own_.data() + own_.size();
        for (size_t at = 0; at < code.size(); at += 1u + opcode::operand_words[code[at]])
            for (uint32_t i = 1; i <= opcode::operand_words[code[at]]; ++i)
                if (isForeign || !upTo(40)) change(code, at, i, isForeign, 0, 100);
        // The difference may be negative and then wraps around, which the addition undoes. For a
        // block from word 50 that goes to word 20 it is -60, or 65476: an offset of 120 becomes
        // 65596, which is 60 in 16 bits.
        const auto moved = static_cast<uint16_t>((begin - (known.first - known.code)) * sizeof(uint16_t));
        size_t at = 0;
        for (const uint16_t* word = known.first; word < known.end; word = opcode::next(word)) {
            for (uint32_t i = 1; i <= opcode::operand_words[*word]; ++i)
                if (static_cast<opcode::Operand>(opcode::operands[*word][i - 1]) == opcode::Operand::offset)
                    code[at + i] = static_cast<uint16_t>(word[i] + moved);
            at += 1u + opcode::operand_words[*word];
        }
        return code;
    }

    // Expects depth_ to be the number of values that this code leaves. They are popped before the
    // closing return, so that the stack is empty there. The candidate stays in the routine even
    // when it is refused.
    bool isAccepted(const Code& code) {
        std::copy(code.begin(), code.end(), code_);
        uint16_t* end = code_ + code.size();
        for (int32_t i = 0; i < depth_; ++i) *end++ = SM_POP;
        for (const uint16_t word :
             {uint16_t{SM_PUSH_LOCAL_VAR_ANY}, result_, uint16_t{SM_RETURN}, uint16_t{1}, uint16_t{0}})
            *end++ = word;
        routine_->pcode->code = code_;
        routine_->pcode->codeLength = static_cast<uint32_t>(end - code_) * sizeof(uint16_t);
        return opcode::isSound(session_, *group_, *entry_, *routine_, opcode::strict);
    }

    // Mostly that of the function itself, so that its variables have something.
    Code beginning() {
        Code code;
        // These are taken in order from the very first one, so they keep their places and their
        // jump offsets needn't be moved. At least once in four times the code begins with nothing.
        for (size_t i = firstOwn_, left = upTo(4) ? upTo(40) : 0; left; --left, ++i)
            code.insert(code.end(), statements_[i].first, statements_[i].second);
        return code;
    }

    // What goes on with the expression, or begins a new one. Exceptions of half of these are caught, so that the code after them runs, too.
    Code statement(size_t begin) {
        Code code;
        if (depth_ && !upTo(4)) code.assign(static_cast<size_t>(std::exchange(depth_, 0)), SM_POP);
        if (depth_ || upTo(2)) {
            const Code piece = sequence(begin + code.size());
            code.insert(code.end(), piece.begin(), piece.end());
            return code;
        }
        // The place of the next word to be added, so each call must come right before what it is
        // to point at. If a piece of 4 words at begin 0 leaves one value, the pop is word 7,
        // SM_POP_TRY word 8, the handler begins at word 11 and the end is word 18. SM_PUSH_TRY
        // then gets 22 and 16, and the jump over the handler gets 36.
        const auto offset = [&] { return static_cast<uint16_t>((begin + code.size()) * sizeof(uint16_t)); };
        const size_t push = code.size();
        code.insert(code.end(), {SM_PUSH_TRY, 0, 0});
        const Code piece = sequence(begin + code.size());
        code.insert(code.end(), piece.begin(), piece.end());
        int32_t left = 0;
        for (size_t at = 0; at < piece.size(); at += 1u + opcode::operand_words[piece[at]])
            left += opcode::changeOfDepth(&piece[at]);
        // The stack has to be empty again at the end of the try block. A piece that takes more
        // than it puts there gets no pops, and `write` refuses it for its negative depth.
        code.insert(code.end(), static_cast<size_t>(std::max(left, 0)), SM_POP);
        const uint16_t end = code[push + 2] = offset();
        code.insert(code.end(), {SM_POP_TRY, SM_JUMP, 0});
        const size_t jump = code.size() - 1;
        code[push + 1] = offset();
        code.insert(code.end(), {SM_PUSH_LOCAL_VAR_RP, thrown_, SM_CATCH_EXCEPTION, SM_JUMPFALSE, end, SM_JUMP, end});
        code[jump] = offset();
        return code;
    }

    // A piece of known code, in which some operands are others: mostly few of them, or nothing that does much would be accepted.
    Code sequence(size_t begin) {
        if (!depth_ && !upTo(6)) return block(begin);
        // With more than 6 values on the stack only whole statements are taken. They leave the
        // depth as it was, so that it doesn't grow on and on.
        const bool isWhole = depth_ > 6 || upTo(3), isOwn = isWhole && upTo(2);
        const auto& [first, end] =
            isOwn ? statements_[firstOwn_ + upTo(ownCount_)] : oneOf(isWhole ? statements_ : known_);
        const uint32_t rarity = upTo(2) ? 10 : 100;
        Code code;
        const uint16_t* word = first;
        for (uint32_t left = isWhole ? most_words : 1 + upTo(5); left && word < end;
             --left, word = opcode::next(word)) {
            const uint16_t opcode = *word;
            // The return is added by isAccepted, and what came after one here would not run.
            if (opcode == SM_HALT || opcode == SM_RETURN) break;
            const size_t at = code.size();
            code.insert(code.end(), word, opcode::next(word));
            // The other opcode has as many operand words, so the places of all that follows stay
            // right. `change` then goes by the kinds of operands that the new one has.
            if (!upTo(2 * rarity)) code[at] = similar(opcode);
            const bool isForeign = first < own_.data() || first >= own_.data() + own_.size();
            for (uint32_t i = 1; i <= opcode::operand_words[opcode]; ++i)
                change(code, at, i, isForeign, begin + code.size(), rarity);
        }
        return code;
    }
    // Gives the opcode back unchanged if 50 tries find nothing that fits, so it always ends.
    static uint16_t similar(uint16_t opcode) {
        for (int tries = 0; tries < 50; ++tries) {
            const auto other = static_cast<uint16_t>(upTo(opcode_count));
            if (opcode::operand_words[other] == opcode::operand_words[opcode] && *opcode::entries[other] != '!' &&
                other != SM_HALT && !opcode::isSql(other))
                return other;
        }
        return opcode;
    }
    // Of the same type.
    uint16_t another(uint16_t variable) const {
        const OB_LOOKUP_ENTRY* known = routine_->names.at(variable);
        for (int tries = 0; known && tries < 50; ++tries) {
            const auto other = static_cast<uint16_t>(upTo(routine_->names.lookup->count));
            const OB_DATA_NODE& cell = routine_->names.at(other)->cell;
            if (cell.type == known->cell.type && cell.isArray() == known->cell.isArray()) return other;
        }
        return variable;
    }
    void change(Code& code, size_t at, uint32_t operand, bool isForeign, size_t behind, uint32_t rarity) {
        using enum opcode::Operand;
        // Each call changes one operand at most, apart from a constant, which takes two words.
        // `behind` is where the next instruction begins, in words: a jump of two words at word 10
        // gets 24, so it goes straight on and can't form a loop.
        uint16_t& word = code[at + operand];
        const auto kind = static_cast<opcode::Operand>(opcode::operands[code[at]][operand - 1]);
        const bool isOther = !upTo(rarity);
        switch (kind) {
        case local:
            if (isForeign || isOther)
                word = static_cast<uint16_t>(upTo(routine_->names.lookup->count));
            else if (!upTo(4))
                word = another(word);
            break;
        case shared:
            if (isForeign || isOther) word = static_cast<uint16_t>(upTo(group_->sharedVariables.lookup->count));
            break;
        case global:
            if (isForeign || isOther) word = static_cast<uint16_t>(upTo(group_->globals->count));
            break;
        case constant:
            if (isForeign || isOther) {
                // A position has 32 bits: the lower half goes into this word, the upper one into
                // the next. That word has the kind `second`, which is left alone below so that the
                // halves stay together.
                const uint32_t position = oneOf(constants_);
                word = static_cast<uint16_t>(position);
                code[at + operand + 1] = static_cast<uint16_t>(position >> 16);
            }
            break;
        case offset: word = static_cast<uint16_t>(behind * sizeof(uint16_t)); break;   // what comes next
        case depth:
            if (isOther) word = static_cast<uint16_t>(1 + upTo(4));
            break;
        case count:
            if (isOther) word = static_cast<uint16_t>(upTo(4));
            break;
        case flag:
            if (isOther) word = static_cast<uint16_t>(upTo(2));
            break;
        case target:
            if (isOther) word = static_cast<uint16_t>(upTo(3));
            break;
        case type:
        case objects:
        case enumeration:
            if (isForeign || isOther) word = oneOf(types_);
            break;
        case item:
        case row:
            if (!upTo(rarity)) word = static_cast<uint16_t>(upTo(90));
            break;
        case number:
            // Half of the new values are 0 to 4, which are likely to pass, and the others are any
            // 16 bits.
            if (!upTo(rarity)) word = static_cast<uint16_t>(upTo(2) ? upTo(5) : dice());
            break;
        case second:
        case unused: break;
        }
    }

    obThis* session_;
    OB_GROUP* group_ = nullptr;
    ob_class_entry* entry_ = nullptr;
    ob_routine* routine_ = nullptr;
    std::span<const uint16_t> own_;   // what the compiler wrote
    uint16_t* code_;
    uint16_t result_ = 0;   // a variable of any type, which the routine returns
    uint16_t thrown_ = 0;   // "last", for all that is thrown
    // How many values the code so far leaves on the stack. It is shared by `write`, `without`,
    // `statement` and isAccepted, and must fit the code at hand whenever that is checked.
    int32_t depth_ = 0;
    std::vector<std::pair<const uint16_t*, const uint16_t*>> known_,   // an instruction, and the end of its routine
        statements_;                                                   // their beginnings and ends
    size_t firstOwn_ = 0, ownCount_ = 0;   // of the statements, those of the function itself
    struct Block {
        const uint16_t *first, *end, *code;   // of its routine
    };
    std::vector<Block> blocks_;
    std::vector<uint32_t> constants_;
    std::vector<uint16_t> types_;
};

// Places are decimal bytes, operands hexadecimal: a jump to the instruction shown at 24 has the
// operand 18.
void show(const Code& code) {
    for (size_t at = 0; at < code.size(); at += 1u + opcode::operand_words[code[at]]) {
        std::fprintf(stderr, "%4zu %s", at * 2, rt_pcode_name_index(code[at]));
        for (uint32_t i = 1; i <= opcode::operand_words[code[at]]; ++i) std::fprintf(stderr, " %x", code[at + i]);
        std::fprintf(stderr, "\n");
    }
}

Compiled::Sources sourcesIn(const std::string& folder) {
    Compiled::Sources sources;
    for (const auto& file : std::filesystem::directory_iterator(folder)) {
        std::ifstream stream(file.path());
        sources.emplace_back(file.path().filename(), std::string(std::istreambuf_iterator<char>(stream), {}));
    }
    // A folder is read in no fixed order. Sorting makes each run compile and load the classes in
    // the same order, so that a seed finds the same stock.
    std::ranges::sort(sources);
    return sources;
}

// Tells `written` how far it came. Every third seed has another form.
void runRound(const Compiled::Sources& sources, const std::string& library, uint32_t seed, uint32_t shown,
              uint32_t* written) {
    // A remainder of 0 runs by handlers alone, 1 as machine code from the first call on, and 2 in
    // the loop.
    interpreter::onlyPlain = seed % 3 == 0;
    machine::warmth = seed % 3 == 1;
    TestSession::usual_mode = mode_deployed;
    Compiled application(Compiled::already, library);
    obThis* session = application.session();
    // The Writer learns only from groups that the session has by then, so each class is looked up
    // before it is made.
    for (const auto& [name, text] : sources) {
        uint16_t group = no_group;
        const std::string type = name.substr(0, name.find('.'));
        if (name.ends_with(".sra")) ob_set_default_appl(session, library.c_str(), type.c_str());
        ob_search_class_in_liblist(session, type.c_str(), &group);
    }
    beSecured(session);
    Writer writer(session);
    // Begins where an earlier process has stopped. The count goes up before the routine runs, so
    // that it includes the one that kills the process.
    for (uint32_t number = *written; number < routines_of_round; ++number) {
        dice.seed(seed * 1000 + number);
        Code code = writer.write();
        *written = number + 1;
        if (number == shown) {
            // Tried in another process, so that this one survives to make the code smaller and
            // show it. Only the call after that runs the routine here.
            const auto isBad = [&] {
                return killerOf(seconds_for_a_round, false, [&] { application.call("n_body", "run"); }) != 0;
            };
            if (isBad()) code = writer.smallest(std::move(code), isBad);
            show(code);
        }
        const std::string result = application.call("n_body", "run");
        if (number == shown) std::fprintf(stderr, "%s\n", result.c_str());
        if (number == shown) return;
    }
}

int work(const fuzzer::Words& words) {
    const testing_platform::TemporaryFolder databases;   // strangers may name one that the machine knows
    std::ofstream(databases.path() + "/odbcinst.ini") << "[SQLite3]\nDriver=libsqlite3odbc.so\n";
    std::ofstream(databases.path() + "/odbc.ini") << "[goods]\nDriver=SQLite3\nDatabase=:memory:\nBigInt=1\n";
    setenv("ODBCSYSINI", databases.path().c_str(), 1);
    const Compiled::Sources sources = sourcesIn(FORGED);
    Compiled compiled(sources);
    if (!compiled.messages.empty()) return std::printf("%s", compiled.messages.c_str()), 1;
    // Shared with the child processes, since an ordinary variable would change only in their
    // copies. Such memory begins as zero, which `show` relies on.
    auto* written = static_cast<uint32_t*>(
        mmap(nullptr, sizeof(uint32_t), PROT_READ | PROT_WRITE, MAP_SHARED | MAP_ANONYMOUS, -1, 0));

    uint32_t seed = words.seed();
    if (words.text(1) == "show") {
        runRound(sources, compiled.library(), seed, words.number(3, 0), written);
        return 0;
    }
    uint32_t routines = 0, crashes = 0;
    for (const uint32_t end = seed + words.number(1, 2); seed < end; ++seed) {
        // Each turn is a new process that goes on behind the last routine: if number 17 kills the
        // first one, `written` is 18, and the next one begins with 18.
        for (*written = 0; *written < routines_of_round;) {
            const uint32_t before = *written;
            const int killer = killerOf(seconds_for_a_round, false,
                                        [&] { runRound(sources, compiled.library(), seed, UINT32_MAX, written); });
            routines += *written - before;
            if (killer) {
                std::printf("crash: %s, show %u %u after %u\n", strsignal(killer), seed, *written - 1, before);
                ++crashes;
            }
            // Without this step the same process would be started again without end.
            if (*written == before) ++*written;   // it has died before its first routine
        }
    }
    std::printf("%u routines, %u crashes\n", routines, crashes);
    // A run that wrote no routine at all counts as failed, too.
    return !routines || crashes;
}

}   // namespace

int main(int count, char** words) {
    return fuzzer::run(count, words, work);
}
