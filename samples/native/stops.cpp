// Runs an application, stops whenever a line of a class is reached, and prints what all variables hold there.
//
//    build/release/bin/kz build samples/bank -o build/bank/bank
//    g++ -std=c++20 -I include samples/native/stops.cpp build/bank/rari80.dll -Wl,-rpath,'$ORIGIN' -o build/bank/stops
//    cd build/bank
//    ./stops bank Account 41 bank.kzd accounts.kzd
//
// The first library has the application.

#include <cstdio>
#include <cstdlib>
#include <string>

#include "velmorandine/debugger.h"
#include "velmorandine/sessions.h"

namespace {

// Runs an application under the debugger with breakpoints on one line of a class and prints the
// call stack with its variables at each stop. main passes the command line to run, which builds a
// session, starts the debugger, sets the breakpoints and only then runs the application. At a stop
// the run time calls stopped, which prints each level through print and show and lets the
// application go on. The result comes back to main in Arguments.
constexpr int indent = 3;

// Arrays and nulls are sorted out before the value is read by its type, and an item name, where
// there is one, is shown instead of the value.
std::string show(const OB_DATA_NODE& value, const char* itemName) {
    char text[40] = "";
    if (value.isArray()) return "an array";
    if (value.isNull()) return "null";
    if (itemName) return itemName;
    switch (value.type) {
    case type_integer: return std::to_string(value.integer);
    case type_long: return std::to_string(value.longValue);
    case type_unsignedinteger: return std::to_string(value.unsignedInteger);
    case type_unsignedlong: return std::to_string(value.value);
    case type_boolean: return value.unsignedInteger ? "true" : "false";
    case type_real: return std::to_string(value.real);
    case type_double: return std::to_string(*value.number);
    case type_decimal: return ConvDecimalToAscii(text, value.decimal);
    case type_string: return "\"" + std::string(value.text ? value.text.get() : "") + "\"";
    case type_character: return std::string("'") + static_cast<char>(value.character) + "'";
    case type_date:
        // The year counts from 1900 and the month from 0: 124, 0 and 5 print as 2024-01-05.
        std::snprintf(text, sizeof text, "%d-%02d-%02d", value.time->year + 1900, value.time->month + 1,
                      value.time->day);
        return text;
    default: return !value.isClassType() ? "something else" : value.instance ? "an object" : "none";
    }
}

// Takes over variables and frees it at the end, so the caller must not use it afterwards.
void print(obThis* session, OB_VAR_INFO* variables, uint32_t count, int depth) {
    for (uint32_t i = 0; i < count; ++i) {
        const OB_VAR_INFO& one = variables[i];
        char* bounds = ob_get_array_bounds_string_from_field_info(session, &one);
        std::printf("%*s%s %s%s = %s\n", depth * indent, "", one.typeName, one.name, bounds ? bounds : "",
                    show(one.value, one.itemName).c_str());
        if (bounds && one.value.array) {
            OB_ARRAY_INFO* array = ob_get_array_info(session, &one.value);
            int32_t items = 1;
            // Bounds include both ends: 1 to 3 by 0 to 1 gives 3 * 2 = 6 items. The loop below
            // numbers them from 1 in one row, whatever the dimensions.
            for (uint32_t k = 0; k < array->dimensions; ++k)
                items *= array->bounds()[k].upper - array->bounds()[k].lower + 1;
            for (int32_t k = 1; k <= items; ++k)
                std::printf("%*s%s\n", (depth + 1) * indent, "",
                            show(*ob_array_item(session, array->array, static_cast<uint32_t>(k)), nullptr).c_str());
            ob_free_memory(session, array);
        }
        ob_free_memory(session, bounds);
    }
    ob_free_memory(session, variables);
}

int32_t stopped(RT_DEBUG_LOCATION* stop, void*) {
    obThis* session = stop->session;
    if (!session) return answer_go_on;   // the outermost routine has ended
    // The routine that stopped comes first; each pop then moves to its caller, until a pop returns
    // 0.
    do {
        RT_DEBUG_LOCATION* place = ob_get_current_stack_location(session);
        const char* routine = "";
        ob_get_proto_name_info(session, place->type, place->row, &routine, nullptr);
        std::printf("%s, line %u\n", routine, place->line);
        rt_free_debug_location(session, place);
        uint32_t count;
        OB_VAR_INFO* variables = ob_get_local_var_info(session, &count);
        print(session, variables, count, 1);
    } while (ob_dbg_pop_call_stack_ntimes(session, 1));
    std::printf("\n");
    return answer_go_on;
}

// In every routine of the class that has the line.
int setBreakpoints(obThis* session, ob_group_class_id type, uint32_t line) {
    int set = 0;
    const char* name;
    // Rows are tried from 0 up until one has no name. A sum of 0 makes run report that the line
    // has no statement.
    for (uint16_t row = 0; ob_get_proto_name_info(session, type, ob_vtable_id{row}, &name, nullptr); ++row)
        if (rt_is_line_executable(session, type, ob_vtable_id{row}, line))
            set += rt_breakpoint(session, 1, type, ob_vtable_id{row}, line, 0, nullptr, 0);
    return set;
}

// os_call_near passes run a single pointer, so everything travels in one struct, the result on its
// way back too.
struct Arguments {
    const char *application, *className, *line;
    const char* const* libraries;
    int32_t libraryCount;
    int result = EXIT_FAILURE;
};

void run(void* given) {
    auto& arguments = *static_cast<Arguments*>(given);
    STG_CONTEXT* memory = kzstg_begin(0);
    obThis* session = ob_mgr_init(sh_dbg_init(memory), memory);
    rt_init(session, memory);
    FN_Init(session, memory, nullptr, 1);
    ob_set_liblist(session, arguments.libraries, arguments.libraryCount);
    ob_open_typedef_group(session, "rari80.dll", "_typedef.grp", 0);
    ob_set_default_appl(session, arguments.libraries[0], arguments.application);

    const RT_DEBUG_CALLBACKS debugger = {stopped, nullptr};
    rt_start_debug(session, &debugger, nullptr);
    const ob_group_class_id type = ob_global_reference(session, arguments.className, nullptr);
    if (setBreakpoints(session, type, static_cast<uint32_t>(std::atoi(arguments.line)))) {
        int32_t exitCode = 0, succeeded = 0;
        FN_RunApplicationChecked(session, arguments.libraries[0], arguments.application, "", &exitCode, &succeeded);
        // exitCode counts only if the run succeeded; otherwise its initial 0 could pass for
        // success.
        arguments.result = succeeded ? exitCode : EXIT_FAILURE;
    } else {
        std::fprintf(stderr, "%s has no statement on line %s\n", arguments.className, arguments.line);
    }
    // Both branches come here. The parts are closed in the opposite order of their start, the
    // memory last because the session was made in it.
    rt_stop_debug(session);
    FN_Uninit(session);
    ob_mgr_terminate(session);
    kzstg_end(memory);
}

}   // namespace

int main(int count, char** values) {
    if (count < 5) {
        std::fprintf(stderr, "Usage: stops APPLICATION CLASS LINE LIBRARY...\n");
        return EXIT_FAILURE;
    }
    // The six values of `./stops bank Account 41 bank.kzd accounts.kzd` leave 6 - 4 = 2 libraries,
    // from values[4] on; result keeps its default.
    Arguments arguments = {values[1], values[2], values[3], values + 4, count - 4};
    os_call_near(run, &arguments);
    return arguments.result;
}
