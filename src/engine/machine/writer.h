// How a routine's machine code is written (machine.h tells what it is).
//
// `rbx` has the registers of the newest frame, `rbp` the interpreter's state, and `r12` the processor's stack as the loop
// left it. Everything else is free between two instructions, but for what `held_`, the facts and the homes tell.

#pragma once

#include <cstddef>
#include <functional>
#include <optional>
#include <string_view>

#include "engine/loop/registers.h"
#include "engine/machine/assembler.h"
#include "engine/machine/machine.h"
#include "foundation/decimals/decimal_quick.h"

// The records are ordinary C++ objects, whose members lie where this compiler puts them.
#pragma GCC diagnostic ignored "-Winvalid-offsetof"
#define OFFSET(type, member) static_cast<int32_t>(offsetof(type, member))

namespace machine {

using namespace interpreter;

inline constexpr uint32_t decimal_head = pointer_flags | static_cast<uint32_t>(type_decimal) << 16;

inline constexpr int32_t stack_alignment = -16;   // of the processor's stack, as functions of C++ want it
// `exchangeObject` for machine code (shared_code.cpp): the place is at rdi, the value at rsi, and the result in rax. It is
// called as it is. 0 without memory.
uint32_t exchangeCode();
// The variable at rdi ends. 0 in rax, with nothing done, when it may be the last place of its object.
uint32_t leaveCode();
// The cell at rdi gets the value of any type at rsi, as long as neither has data of its own elsewhere: else 0 in rax, with
// nothing done.
enum class AnyPlace : uint8_t {
    entry,      // or an argument: with room for a number or a short text after it
    handled,    // an entry that handlers read, which know only of numbers there
    variable,   // the same, and it has a value already
    item,       // has one, and no room
};
uint32_t copyAnyCode(AnyPlace place);
// The whole number or double in the cell at rdi goes to xmm0. 0 in rax for all else. `isTemporary`: also for a double that
// would have to be freed. It changes neither rdx nor the other vectors.
inline constexpr int32_t number_is_whole = 1;   // in rax; for a double the address of its data
uint32_t readNumberCode(bool isTemporary);

inline const AccessSite& siteOf(const Instruction& instruction) {
    return instruction.record<const AccessSite>();
}

class Writer {
public:
    // With an earlier one, it relies on what that has found out about the places where ways through the code meet.
    Writer(obThis* session, const frames::RoutineCode& code, const Writer* earlier = nullptr);

    // The code of the whole routine. It begins with the way in for calls.
    void write();
    const std::vector<uint8_t>& code() const { return code_.bytes(); }
    // Where the code of an instruction begins, when the loop may come in there; else 0.
    uint32_t entryAt(uint32_t index) const { return entries_[index]; }
    bool isWritten(uint32_t index) const { return isWritten_[index]; }   // else the loop does it
    bool isSound() const;                                                // what it relied on does hold on all ways

private:
    // What is known of a register on the way through code that nothing else can enter.
    struct Fact {
        uint32_t numberHead = 0;   // of a cell that points at its own number: its upper half
        bool isValue = false;      // it is not null
        uint8_t vector = 0;        // the one with the same number, if it is the data of one
    };

    // ---- the way through (writer.cpp)
    void writeBeginning();
    bool writeInstruction();
    bool writeFrame();
    bool writeCheck();
    void narrow();
    void writeExits();
    void forgetAll();
    void meet(uint32_t target);
    void beginAt(uint32_t target);
    void writeEntries();
    Label otherwise();   // the loop does the present instruction
    Label exitTo(Operation operation);
    Label exitAfterwards();   // the loop goes on with the next one
    uint32_t targetOf(uint32_t index) const {
        return index + static_cast<uint32_t>(start_[index].d / static_cast<int32_t>(sizeof(Instruction)));
    }
    Label target() {
        meet(targetOf(index_));
        return labels_[targetOf(index_)];
    }
    void goTo(uint64_t place) {
        code_.constant64(rax, place);
        code_.jump(leave_);
    }

    // ---- numbers (write_numbers.cpp)
    bool writeWhole();
    bool writeDivision();
    void divideByVariable();
    void divideByPower(uint8_t bits);
    void divideByConstant();
    bool writeNumberMove();
    bool writeNumber();
    void takeRemainder(uint32_t by);
    void takeRoot();
    bool writeConversion();
    void cutNumber();
    void narrowNumber();
    Vector newVector();
    void forgetNumbers();
    Vector vectorOf(uint32_t index) const { return static_cast<Vector>(facts_[index + 1].vector); }   // xmm0 for none
    Vector numberOf(uint32_t index);
    Vector loadNumber(uint32_t index);
    void dropVector(uint8_t number);
    Vector holdNumber(uint32_t index, Vector number);
    Vector keepNumber(uint32_t index, Vector number,
                      uint32_t head = static_cast<uint32_t>(registers::number_head >> 32));
    void calculateWith(NumberCalculation what, Vector number, uint32_t by);
    void calculateNumber(NumberCalculation what, uint32_t by, bool isConstant);
    void changeNumber(NumberCalculation what);
    void callForNumber(uint32_t function);
    void compareWithLargest();   // the bits of a double in rax
    void writeCorrections();
    void leaveUnlessFinite(Vector number);

    // ---- conditions (write_conditions.cpp)
    struct Comparison {
        Compared of;
        Condition relation;   // as between whole numbers
        uint32_t left;
        uint32_t right;   // a register, or the constant or its address
        bool hasConstant;
        bool gives;       // a boolean; else it jumps
        bool isNegated;   // it jumps when the relation doesn't hold
        bool isOrder() const { return relation != equal && relation != not_equal; }
    };
    bool writeLogic();
    static Comparison comparison(Operation operation, const Instruction& i);
    bool writeComparison();
    void compareWhole(const Comparison& compared);
    void compareDoubles(const Comparison& compared);
    void decideByEquality(const Comparison& compared);
    bool writeCount();

    // ---- decimals (write_decimals.cpp)
    bool writeDecimal();
    bool writeDecimalResult();
    void sumDigits(const Memory& left, const Memory& right, bool subtracts, Label other);
    void settleSign(bool isDifference, Label other);
    void needShort(const Memory& one, const Memory& other, Label otherwise);
    void storeDecimal(const Memory& to, Register head, Register digits);
    void copyDecimal(const Memory& to, const Memory& from);
    void assignDecimal(uint32_t from);   // to the cell at rdx
    void changeDecimal(uint32_t by, int32_t how);
    void callForCell(Register cell, uint32_t index, uint32_t function);
    void callFunction(uint32_t address);
    void callShared(uint32_t code);

    // ---- decimals as they usually are (usual_decimals.cpp)
    struct Digits {   // a result in a register
        static constexpr uint32_t none = UINT32_MAX;
        uint32_t index = none, head = 0;
        int32_t places = 0;
        Label stored{};   // where the next instruction goes on when the record is in the frame
    };
    void expectPlaces();
    void followPlaces(uint32_t index);
    void followOthers(uint32_t index);
    int32_t exactPlaces(uint32_t operation, const Instruction& i) const;
    bool canAlign(int32_t left, uint32_t right, const SH_DEC* constant) const;
    bool isUsual(uint32_t operation, const Instruction& i) const;
    bool takesDigits(uint32_t index) const;
    void writeAsides();
    void loadUsual(Register to, uint32_t index, Label unusual);
    void raiseUsual(Register digits, int32_t places, Label unusual);
    void withoutSign(Label unusual, const std::function<void()>& work);
    std::optional<int32_t> loadPair(uint32_t left, uint32_t right, const SH_DEC* constant, bool align, Label unusual);
    void calculateUsual(Label unusual);
    void roundUsual(int32_t dropped, Label unusual);
    void dropUsual(const decimal::Reciprocal& by, bool isRounded, Label unusual);
    struct Division;
    Division division(const Instruction& i) const;
    void divideUsual(Label unusual);
    void storeUsual(uint32_t head, int32_t places, bool isInPlace, Label unusual, Label done);
    void storeTaken(const Digits& taken);
    Label writeUsual(uint32_t head, Label done);
    void compareDecimals(uint32_t left, uint32_t right, bool hasConstant);

    // ---- what functions do (write_handlers.cpp)
    bool writeHandler();
    bool writeRecord();
    bool writeObjectStore();
    bool writeTry();

    // ---- values of any type (write_any.cpp)
    bool writeAny(Label other);
    void needWord(int32_t mask, Label other);
    void loadWhole(uint32_t index, Register to, Label other);
    bool writeAnyFunction(Label other);
    bool writeAnyCopy(const SystemSite& site, Label other);
    bool writeTypeName(const SystemSite& site, Label other);
    bool writeAnyOperator(const SystemSite& site, Label other);
    void loadLong(const SystemSite& site, uint32_t operand, Register to, Label other);
    void loadAnyNumber(const SystemSite& site, uint32_t operand, Label other);
    void calculateAnyNumbers(const SystemSite& site, Label other);
    void callForInstruction(uint32_t function);   // an interpreter::Function, which does it

    // ---- texts and built-in functions (write_texts.cpp)
    bool writeText();
    void writeConstantText();
    bool writeShortText(Label other);
    std::optional<std::string_view> shortConstantIn(uint32_t index) const;
    std::optional<std::string_view> shortConstantAt(uint32_t index) const;
    void needTextBehind(uint32_t index, Label other);
    void copyTextBehind(uint32_t to, uint32_t from);
    void putTextBehind(uint32_t to, std::string_view text);
    void pointAtTextBehind(uint32_t index);
    void needShortTaken(Label other);
    bool writeEqualTexts(Label other);
    void compareTextBehind(uint32_t index, std::string_view text);
    void compareTexts(uint32_t left, uint32_t right, bool hasConstant, bool isOrder);

    // ---- what variables have in registers of the processor (homes.cpp)
    struct Home;
    void chooseHomes();
    void planHomes(const Writer& earlier);
    void openHomes(uint32_t target);
    void openHome(const Home& home);
    void closeHomes(uint8_t homes);
    void forgetHomes();
    void loseHomes();
    Home* wordHome(uint32_t index);
    const Home* openWord(uint32_t index);
    void load(uint32_t index);   // the value of 32 bits in eax
    void loadWord(Register to, uint32_t index);
    void loadInt(Register to, uint32_t index);   // of 16 bits, with its sign
    void calculateWord(Calculation what, Register to, uint32_t index);
    void followWord(uint32_t index);   // which has just got what is in eax

    // ---- items of arrays (write_items.cpp)
    static bool growsAt(const Instruction& access);
    void findArray(uint32_t index, bool grows, Register to);
    Register findArray(bool grows);
    bool defersField();
    Register findFieldArray(bool grows);
    void findItem(bool extends);
    void writeGrowths();
    void tagItem(uint32_t flag);
    bool writeItem();
    bool writeFieldOfItem();
    struct HeldObject;
    HeldObject* heldObject(uint32_t array, uint32_t subscript);
    void forgetObjects();
    void forgetChangedObjects();
    bool writeDimension();
    bool writeDimensions();
    void subscript(uint32_t index, const Dimension& of, Register to);
    bool writeUpperBound();

    // ---- fields and other places (write_places.cpp)
    void findReferred(uint32_t index, Register to);   // the cell for which an argument by reference stands
    bool writeArgument();
    void writeReference();
    bool writeField();
    bool writeThrough();
    bool writeVariable();
    bool isCellEnough() const;
    void tagField(Register object);
    void findField();   // the address of its cell in rdx, that of the object in rsi
    void findNumber(const Memory& cell, uint16_t type = type_double);   // its address in rcx
    void takeCell(const Memory& from);                                  // to the register `a`
    void takePlace();                                                   // the address that is in rdx
    void takeNumber(const Memory& cell);                                // to the register `a`
    void takeDecimal(const Memory& cell);
    void changeWord(const Memory& cell, uint32_t by, int32_t how);   // adds a register, or subtracts it if `how` < 0
    void addToWord(const Memory& cell, int32_t constant);
    void replaceWord(const Memory& cell);   // by what is in eax
    void changeNumberAt(Register address, uint32_t by, int32_t how);
    void storeWord(const Memory& cell, uint32_t mask);   // what is in eax

    // ---- calls (write_calls.cpp)
    void findMethod();
    bool writeCall();
    void needRoom(Label other);
    Operation operationOf(const Instruction& instruction) const {
        return static_cast<Operation>(translation_.operations[&instruction - start_]);
    }
    const Instruction* makerOf(uint32_t index) const;
    uint32_t placeOfArgument(uint64_t kind, uint32_t entry) const;
    std::vector<uint64_t> rememberedCalls(const NamedSite& site) const;
    bool passRemembered(const NamedSite& site, Label other);
    void passNamed(uint64_t kind, uint32_t from, const OB_DATA_NODE& declared, uint32_t to, bool isLent, Label other);
    bool writeNamedCall();
    void callOutsideHere();
    void callNamedOutside();   // without a script
    void enterRoutine();
    void needHeldObject();
    void moveData(const Memory& to, uint32_t from);
    bool takeResult();
    bool writeReturn();
    void endObject(uint32_t variable, Label other);
    void needOwnArguments(Label other);
    bool writeRelease();
    bool writeDrop();

    // ---- objects and structures (write_objects.cpp)
    void writeOpening();
    void lend(uint32_t index, Label other);   // the argument; when it can't, it goes to `other`
    void testLent(uint32_t index, int32_t word);
    void lendReference(uint32_t index, Label other);
    void lendAny(uint32_t index, Label other);
    void lendArray(uint32_t index, Label other);
    void lendObject(uint32_t index, Label other);
    bool writeObject();
    bool writeSelf();

    // ---- structures and new objects (write_structures.cpp). What is unusual goes to `other`, with nothing changed
    const OB_RUNTIME_CLASS* classOf(uint32_t variable) const;
    const OB_RUNTIME_CLASS* createdClass() const;
    void onlyPlace(uint32_t variable, Register to);
    void keepStructure(uint32_t variable, Register structure);
    void callForStructure(uint32_t function, Label other);
    void callForCopy();
    void openStructure(uint32_t variable, const OB_RUNTIME_CLASS* type, Label other);
    void createObject(const OB_RUNTIME_CLASS* type, Label other);
    void needOwn(uint32_t variable, const OB_RUNTIME_CLASS* type, Label other);
    void needStructure(uint32_t index, const OB_RUNTIME_CLASS* type, Label other);
    void restStructure(uint32_t variable, const OB_RUNTIME_CLASS* type, Label other);
    void endStructure(uint32_t variable, const OB_RUNTIME_CLASS* type, Label other);
    void replaceStructure(const OB_RUNTIME_CLASS* type, Label other);
    void giveStructure(const OB_RUNTIME_CLASS* type, Label other);
    void copyStructure(const OB_RUNTIME_CLASS* type, Label other);
    void copyArgument(uint32_t variable, const OB_RUNTIME_CLASS* type, Label other);
    void holdArgument(uint32_t variable, bool mayBeLent);

    // ---- registers of the frame
    static Memory cell(uint32_t index) { return {rbx, static_cast<int32_t>(index * sizeof(OB_DATA_NODE))}; }
    static Memory headOf(uint32_t index) { return {rbx, static_cast<int32_t>(index * sizeof(OB_DATA_NODE) + 4)}; }
    static Memory dataOf(uint32_t index) { return cell(index + 1); }
    static Memory tagOf(uint32_t index) { return {rbx, static_cast<int32_t>(index * sizeof(OB_DATA_NODE) + 24)}; }
    static Memory frame(size_t offset) {
        return {rbx, static_cast<int32_t>(offset) - static_cast<int32_t>(sizeof(frames::Head))};
    }
    static Memory digitsOf(Memory decimal) { return decimal.offset += 4, decimal; }   // the low 64 bits
    static Memory highDigitsOf(Memory decimal) { return decimal.offset += 12, decimal; }
    void needValue(uint32_t index);   // else the loop takes over
    // eax becomes the value of a cell. It has no other bits.
    void keep(uint32_t index, uint64_t head);
    void storeWhole(uint32_t index, uint64_t head);       // now; also of a number in rax
    void keepNumberHead(uint32_t index, uint32_t head);   // its data is there
    void tag(uint32_t index, int32_t value) {             // the rest of an entry
        code_.store(tagOf(index), value);
        changed(index + 3);
    }
    void storeTag(uint32_t index, Register value);
    // Also the data of a number is a register that something else may use.
    void changed(uint32_t index) {
        facts_[index] = {};
        if (held_ == static_cast<int32_t>(index)) held_ = -1;
        if (const Home* home = wordHome(index)) closeHomes(bitOf(*home));
    }

    // ---- the routine, and its code
    obThis* session_;
    uint32_t generation_;   // of all code, as of when the writer began
    const frames::RoutineCode& routine_;
    const Translation& translation_;
    const Instruction* start_;
    Assembler code_;
    // By instruction.
    std::vector<Label> labels_;
    std::vector<bool> isTarget_;
    std::vector<uint32_t> entries_;
    std::vector<bool> isWritten_;

    // ---- the present instruction
    const Instruction* at_ = nullptr;
    uint32_t index_ = 0;
    Operation operation_{};
    bool isDone_ = false;   // the next one, together with it

    // ---- what is known of registers
    std::vector<Fact> facts_;
    int32_t held_ = -1;   // the register whose value eax has
    // Where ways meet, by instruction: what holds on all ways to there.
    struct Known {
        uint32_t index;
        Fact fact;
    };
    struct Meeting {
        bool isReached = false;
        std::vector<Known> known;
    };
    std::vector<Meeting> meetings_, expected_;
    std::vector<Known> knownAtBeginning() const;

    // ---- the processor's registers that have arrays or whole numbers of variables, and objects which are items of arrays
    struct Home {
        static constexpr uint32_t none = UINT32_MAX;
        Register place;
        uint32_t index = none;   // of the variable
        bool isWord = false;     // it has the number in the variable's cell
        bool grows = false;      // the array
    };
    Home homes_[5] = {{r10}, {r11}, {r15}, {r14}, {r13}};
    uint8_t bitOf(const Home& home) const { return static_cast<uint8_t>(1u << (&home - homes_)); }
    struct HeldObject {
        static constexpr uint32_t none = UINT32_MAX;
        Register place;
        uint32_t array = none, subscript = none;
        uint32_t entry = none;   // that has it too
    };
    HeldObject objects_[2] = {{r8}, {r9}};
    uint32_t nextObject_ = 0;
    uint8_t open_ = 0;   // by home, a bit: it has what it is for
    struct Effect {      // of an instruction on that
        uint8_t closes = 0;
        uint8_t opens = 0;   // afterwards
        bool ends = false;   // no way leads on from there
    };
    std::vector<Effect> effects_;
    std::vector<uint8_t> openAt_;   // where ways meet
    bool isPlanned_ = true;         // that holds on all ways

    // ---- its vectors, which have doubles
    static constexpr uint8_t first_home = 8;   // of those that variables have for themselves
    uint32_t numberIn_[xmm15 + 1] = {};        // by vector: whose value it had last
    uint8_t lastVector_ = xmm0;
    struct Correction {   // of a result
        Label label, back;
        uint32_t index;
        Vector number;
    };
    std::vector<Correction> corrections_;

    using Numbers = std::vector<std::pair<Vector, uint32_t>>;   // what vectors have, and where it is
    Numbers heldNumbers() const;
    void callKeeping(uint32_t address, const Numbers& numbers);

    struct Growth {   // an item after the last one, which a function makes
        Label label, back, other;
        Register array;
        Numbers numbers;
    };
    std::vector<Growth> growths_;

    const Instruction* field_ = nullptr;   // that gets an array, which is looked for later

    // ---- an intermediate value that stays in eax: the next instruction takes it, and nobody else
    struct Passed {
        static constexpr uint32_t none = UINT32_MAX;
        uint32_t index = none;
        uint64_t head = 0;
    };
    bool takesNext(uint32_t index, bool isWhole) const;
    bool passWord(const Memory& cell, bool mayBeConstant);
    Passed passed_, taken_;   // by the present instruction, and to it

    // ---- decimals
    std::vector<int32_t> places_;   // by register, the number that is expected; empty in a routine without decimals
    Digits digits_;                 // of a result that the next instruction takes from its register
    std::vector<std::function<void()>> asides_;

    // ---- the ways back to the loop
    struct Exit {
        Label label;
        uint64_t place;
        Passed passed;   // it has to be in its register then
    };
    std::vector<Exit> exits_;
    Label leave_;
};

}   // namespace machine
