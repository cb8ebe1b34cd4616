#include "engine/loop/recording.h"

#include <algorithm>
#include <new>
#include <utility>

#include "engine/loop/debug_stops.h"
#include "engine/loop/instructions.h"
#include "foundation/memory/skzheap.h"
#include "objmgr/classes/class_references.h"
#include "objmgr/classes/class_tables.h"
#include "objmgr/groups/group_records.h"
#include "objmgr/instances/local_instance.h"
#include "platform/lock.h"

using namespace frames;
using interpreter::Instruction;

namespace {

constinit CRITICAL_SECTION making;

constexpr int32_t no_line = 0xFFFF;

// The last cells of the variables' part of a frame. Nobody else looks there.
struct Record {
    uint32_t type;
    uint32_t instance;
    uint32_t isOpen;   // 1: the end of the call has to be recorded
    uint32_t unused;
};
constexpr uint32_t cells_of_record = sizeof(Record) / sizeof(OB_DATA_NODE);
static_assert(cells_of_record == cells_of_head);   // so that entries stay aligned

Record& recordOf(OB_DATA_NODE* registers) {
    return *reinterpret_cast<Record*>(registers + headOf(registers).code->variableCells - cells_of_record);
}

// As the plain form has it: the object's class, but for an ancestor's routine that one's, and for a function its own.
uint32_t classOf(obThis* session, const Head& head) {
    if (!head.instance) return head.code->type.word();
    const auto& site = head.resume->record<const interpreter::CallSite>();
    const OB_RUNTIME_CLASS* type = site.type ? ob_get_runtime_class(session, headOf(head.caller).code->group, site.type)
                                             : baseOf(head.instance)->type.get();
    return type ? type->id().word() : head.code->type.word();
}

}   // namespace

RoutineCode* recording::inForm(RoutineCode* code, Recording form) {
    if (!code || code->recording == form) return code;
    uint32_t& place = code->recorded[form - 1];
    if (const uint32_t known = interpreter::readShared(place)) return nearPointer<RoutineCode>(known);
    const Locked locked(making);
    if (place) return nearPointer<RoutineCode>(place);
    const uint32_t cells = code->variableCells + cells_of_record;
    void* block = KzHeap_malloc(static_cast<uint32_t>(sizeof(RoutineCode) + cells * sizeof(OB_DATA_NODE)));
    if (!block) return nullptr;
    auto* made = new (block) RoutineCode(*code);
    auto* initial = reinterpret_cast<OB_DATA_NODE*>(made + 1);
    std::copy(code->initial, code->initial + code->variableCells, initial);
    std::fill_n(initial + code->variableCells, cells_of_record, OB_DATA_NODE{});
    made->initial = initial;
    made->variableCells = cells;
    made->cells += cells_of_record;
    made->recording = form;
    made->start = nullptr;
    made->isPlain = false;
    made->machineCode = 0;
    interpreter::writeShared(place, nearAddress(made));
    return made;
}

void recording::forget(RoutineCode& usual) {
    const auto forgetForm = [](uint32_t& place) {
        auto* code = nearPointer<RoutineCode>(std::exchange(place, 0));
        if (!code) return;
        if (code->isSecured && !code->recording) forget(*code);
        if (code->start) {
            auto* translation = const_cast<interpreter::Translation*>(&interpreter::translationOf(code->start));
            machine::forget(*translation);
            KzHeap_free(translation);
        }
        KzHeap_free(code);
    };
    forgetForm(usual.secured);
    std::ranges::for_each(usual.recorded, forgetForm);
}

// ---- calls within the loop

void recording::begin(obThis* session, OB_DATA_NODE* registers) {
    const Head& head = headOf(registers);
    Record& record = recordOf(registers);
    record = {classOf(session, head), nearAddress(head.instance.get()), 1, 0};
    write(session, {record.type, static_cast<uint32_t>(head.code->row), record.instance, true}, trace_begin);
}

recording::End recording::takeEnd(OB_DATA_NODE* registers) {
    const Head& head = headOf(registers);
    if (!head.resume || !head.code->recording) return {};
    Record& record = recordOf(registers);
    return {record.type, static_cast<uint32_t>(head.code->row), record.instance, std::exchange(record.isOpen, 0) != 0};
}

void recording::write(obThis* session, const End& end, OB_TRACE_PHASE phase) {
    if (end.isOpen && upper_layers::isTraced(session, trace_routine))
        _ob_trace_event(session, trace_routine, phase, end.type, end.row, end.instance);
}

void recording::function(obThis* session, uint16_t row, OB_TRACE_PHASE phase) {
    if (upper_layers::isTraced(session, trace_routine))
        _ob_trace_event(session, trace_routine, phase,
                        ob_group_class_id{session->typedef_group_id, system_functions}.word(), uint32_t{row}, 0);
}

// ---- instructions

int32_t recording::routine(obThis* session, OB_DATA_NODE* registers, const Instruction*) {
    if (!headOf(registers).resume) return interpreter::work_quiet;   // C++ code has called it, and recorded that
    // Making variables may run scripts, which come after the call: then it has been recorded before.
    if (!headOf(registers).code->hasWork) begin(session, registers);
    debuggerOf(session).traceLine = no_line;
    return interpreter::work_quiet;
}

int32_t recording::line(obThis* session, OB_DATA_NODE*, const Instruction* instruction) {
    int32_t& last = debuggerOf(session).traceLine;
    if (std::exchange(last, instruction->c) == instruction->c || !upper_layers::isTraced(session, trace_line))
        return interpreter::work_quiet;
    _ob_trace_event(session, trace_line, trace_point, instruction->c);
    return interpreter::work_quiet;
}

int32_t recording::leave(obThis* session, OB_DATA_NODE* registers, const Instruction*) {
    write(session, takeEnd(registers), trace_end);
    return interpreter::work_quiet;
}
