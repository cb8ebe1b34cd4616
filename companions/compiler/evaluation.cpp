#include "evaluation.h"

#include "checker.h"
#include "engine/opcodes/opcodes.h"
#include "objmgr/instances/holders.h"
#include "objmgr/instances/instance_fields.h"
#include "objmgr/values/values.h"
#include "parser.h"
#include "value_code.h"

namespace compiler {

namespace {

// The variables of the routine that has stopped.
void addVariables(GroupNames& names, const ob_routine& routine, Scope& scope) {
    const OB_LOOKUP* table = routine.names.lookup;
    for (uint32_t i = 0; table && i < table->count; ++i) {
        const OB_LOOKUP_ENTRY& entry = table->entries[i];
        if (!entry.isInUse()) continue;
        LocalVariable variable;
        variable.index = static_cast<uint16_t>(i);
        variable.type = names.typeOf(entry.cell.type);
        variable.type.isArray = entry.cell.isArray();
        if (entry.cell.isReference()) variable.storage = Storage::argument;
        if (entry.cell.isArray() && entry.bounds != no_position) {
            auto* bounds = routine.names.names->at<OB_ARRAY_DEF>(entry.bounds);
            if (bounds->isBounded())
                variable.type.bounds.assign(bounds->bounds(), bounds->bounds() + bounds->dimensions());
        }
        scope.locals[routine.names.names->textAt(entry.name)] = variable;
    }
}

// An error in the expression becomes a message. The script, which may itself have stopped at an error, knows nothing of it.
class ErrorsApart {
public:
    explicit ErrorsApart(obThis* session)
        : session_(session),
          waiting_(session, session->exception),
          errors_(session->error_state),
          reported_(session->exception_reported) {
        if (session->exception) ob_clear_instance_ref(session, &session->exception);
        session->error_state = 1;
    }
    ~ErrorsApart() {
        if (session_->exception) ob_clear_instance_ref(session_, &session_->exception);
        if (waiting_) {
            session_->exception = static_cast<ob_obinst*>(waiting_);
            ob_insert_instance_ref(session_, waiting_, &session_->exception);
        }
        session_->error_state = errors_;
        session_->exception_reported = reported_;
    }
    ErrorsApart& operator=(ErrorsApart&&) = delete;

    std::string message() const {
        constexpr uint32_t text_field = 1;   // of all exceptions
        const void* text = session_->exception ? ob_get_ptr_field(session_, session_->exception, text_field) : nullptr;
        return text ? static_cast<const char*>(text) : "The expression can't be worked out";
    }

private:
    obThis* session_;
    const HeldObject waiting_;
    const int32_t errors_, reported_;
};

}   // namespace

int64_t evaluate(CompilerContext& compiler, const char* text, OB_DATA_NODE* result) {
    obThis* session = compiler.session;
    OB_GROUP* group = session->current_group;
    const size_t before = compiler.diagnostics.faults();
    if (!group || !session->current_routine) {
        compiler.diagnostics.report("", {}, "No script has stopped");
        return 0;
    }
    const ExpressionPtr expression = parseExpression(text, "", compiler.diagnostics);
    if (!expression) return 0;

    GroupNames names(session, group, "", compiler.diagnostics, false);
    Scope scope;
    scope.type = session->exec_class.handle;
    scope.hasObject = session->current_instance != nullptr;
    addVariables(names, *session->current_routine, scope);
    ValuePtr value = Checker(names, scope).check(*expression);
    if (compiler.diagnostics.faults() > before) return 0;

    CodeWriter code(session);
    ValueCode(names, code, [](const ValueType&) -> ValuePtr { return nullptr; }).pushOwn(*value);

    // An expression has no jumps: its instructions run one after the other, on the stack of the stopped routine.
    const ErrorsApart errors(session);
    EXPR_STACK_NODE* const top = session->expr_top;
    EXPR_STACK_NODE callResult{};
    const std::vector<uint16_t>& words = code.words();
    for (size_t at = 0; at < words.size(); at += 1 + rt_semfun_args_index(words[at]))
        if (!rt_call_opcode_handler(words[at], session, words.data() + at, session, &callResult, 0) ||
            session->exception) {
            session->expr_top = top;
            compiler.diagnostics.report("", {}, errors.message());
            return 0;
        }
    rtDataCopy(session, result, &session->expr_top[-1].value, 1);
    session->expr_top = top;
    return 1;
}

}   // namespace compiler
