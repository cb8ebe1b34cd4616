// Compiles the body of one routine into the class that declares it.
//
// Each statement begins with an empty expression stack and has a row in the line table, so an error tells its line and
// the interpreter can change its way of running there. Loops have their test at the top and one jump back.
//
// A try block keeps a record on a stack of the run time until SM_POP_TRY. Whoever leaves the block, by `return`, `exit`
// or `continue`, first runs the finally block as a subroutine and drops the record, once for each block that is left:
//
//        SM_PUSH_TRY clauses, end ; body
//   end: SM_GOSUB finally ; SM_POP_TRY ; SM_JUMP after         an exception in a clause comes here too
//   clauses: does the first one take it? its body ; SM_JUMP end …
//   finally: its statements ; SM_RETURN_SUB
//   after:

#pragma once

#include "checker.h"
#include "value_code.h"

namespace compiler {

class RoutineCode {
public:
    RoutineCode(GroupNames& names, ob_class_hndl type, bool hasObject);

    // `module` is the routine's symbol in its class.
    void compile(const Routine& routine, uint16_t module);

private:
    friend class SqlWriter;   // sql_code.cpp
    struct Cursor {           // or procedure, which a statement declares
        uint16_t index = 0;
        const SqlStatement* statement = nullptr;   // with its variables and its transaction
        std::string staging;                       // of a dynamic one: the name of the staging object
        bool isProcedure = false;
        uint32_t record = 0;   // its place among the constants
    };

    struct Loop {
        CodeWriter::Label next, end;
        size_t tries;   // that were open before it
    };
    struct OpenTry {
        bool hasFinally;
        CodeWriter::Label finally;
        bool inFinally = false;   // its record is dropped by the code around it
    };

    void declareArguments(const Prototype& head);
    void enter(const std::string& name, const LocalVariable& variable);
    void forgetFrom(size_t known);
    std::string storedName(const std::string& name);
    void block(const Block& block);
    void statement(const Statement& statement);

    void write(const Declaration& declaration);
    void write(Position at, const Assignment& assignment);
    void writeChange(Position at, const Assignment& assignment);
    void write(Position at, const Step& step);
    void write(const CallStatement& call);
    void write(const If& choice);
    void write(Position at, const For& loop);
    void leaveBeforeWrapping(Position at, const Value& variable, const Value& to, const Value& step, bool isDown,
                             CodeWriter::Label end);
    void write(const While& loop);
    void write(const Repeat& loop);
    void write(const Case& choice);
    void write(const Try& block);
    void write(Position at, const Return& end);
    void write(Position at, const SqlStatement& statement);
    void leaveLoop(Position at, bool goesOn);
    bool leaveTries(Position at, size_t down);

    void jumpUnless(ValuePtr condition, CodeWriter::Label target);
    LocalVariable declare(Position at, const std::string& name, const ValueType& type, uint16_t extraFlags = 0);
    ValuePtr hidden(const ValueType& type);
    // Something that can be read again and again: the value itself, or a hidden variable that gets it.
    ValuePtr kept(ValuePtr value);
    void keepParts(Value& place, std::vector<const Value*>& hidden);
    void changeProperty(Position at, Operator op, ValuePtr property, ValuePtr value);

    GroupNames& names_;
    obThis* session_;
    Scope scope_;
    Checker checker_;
    CodeWriter code_;
    ValueCode values_;
    ValueType result_;
    bool isEvent_ = false;
    std::vector<Loop> loops_;
    std::vector<OpenTry> tries_;
    std::unordered_map<std::string, Cursor> cursors_;
    std::vector<std::string> declared_;           // names in `scope_`, in their order
    std::unordered_map<std::string, int> uses_;   // how many variables had a name
    int hiddenCount_ = 0;
};

}   // namespace compiler
