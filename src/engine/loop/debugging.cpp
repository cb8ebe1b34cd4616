// Traces of each instruction, and the debugger's check before it: breakpoints, steps, changed watches.

#include "engine/loop/debugging.h"

#include "engine/loop/frames.h"
#include "engine/loop/handlers.h"
#include "engine/loop/interpreter.h"
#include "foundation/process/trace.h"

namespace {

constexpr int32_t trace_lines = 31, trace_instructions = 34;

bool isOn(const obThis* session, int32_t channel) {
    return isTraceHeard() && session->trace_ctx && sh_dbg_query(session->trace_ctx, channel);
}

}   // namespace

bool debugging::isWatched(const obThis* session) {
    if (session->breakpoints || session->watchpoints) return true;
    if (session->trace_state && *static_cast<const uint32_t*>(session->trace_state)) return true;
    return isTraceHeard() && (isOn(session, trace_lines) || isOn(session, trace_instructions));
}

void debugging::traceInstruction(obThis* session, const uint16_t* instruction, uint32_t offset) {
    const int32_t line = rt_get_current_line(session);
    if (isOn(session, trace_instructions)) {
        const char* name = rt_pcode_name_index(*instruction);
        const uint16_t* operand = instruction + 1;
        switch (rt_semfun_args_index(*instruction)) {
        case 0: TRACE(trace_instructions, "Executing pcode #%d (%s) at line %d\n", offset, name, line); break;
        case 1:
            TRACE(trace_instructions, "Executing pcode #%d (%s %d) at\tline %d\n", offset, name, operand[0], line);
            break;
        case 2:
            TRACE(trace_instructions, "Executing pcode #%d (%s %d\t%d)\tat line\t%d\n", offset, name, operand[0],
                  operand[1], line);
            break;
        case 3:
            TRACE(trace_instructions, "Executing pcode #%d (%s %d\t%d %d) at line %d\n", offset, name, operand[0],
                  operand[1], operand[2], line);
            break;
        case 4:
            TRACE(trace_instructions, "Executing pcode #%d (%s %d\t%d %d %d) at line %d\n", offset, name, operand[0],
                  operand[1], operand[2], operand[3], line);
            break;
        default:
            TRACE(trace_instructions, "Executing pcode #%d (%s %d\t%d %d %d %d) at line %d\n", offset, name, operand[0],
                  operand[1], operand[2], operand[3], operand[4], line);
            break;
        }
    } else if (line != session->trace_line) {
        TRACE(trace_lines, "Executing instruction at line %d\n", line);
    }
    session->trace_line = line;
}
