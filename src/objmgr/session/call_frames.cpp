#include "objmgr/session/call_frames.h"

#include <cstring>

#include "objmgr/groups/groups.h"

namespace {

// Room for one more item, which is not filled. The capacity doubles, so that deep recursion stays cheap.
template <class Item>
Item* add(obThis* session, SH_GRWBLK*& block, uint32_t first) {
    if (!block && !(block = sh_new_grwblk(session->heap, first, sizeof(Item), session->work_pool))) return nullptr;
    if (block->count < block->capacity) return static_cast<Item*>(block->items) + block->count++;
    if (block->capacity > block->growStep) block->growStep = block->capacity;
    const Item empty{};
    uint32_t index = sh_add_to_grwblk(session->heap, block, &empty, session->work_pool);
    return index == no_index ? nullptr : static_cast<Item*>(block->items) + index;
}

// The data of a double or a decimal lies in the result itself, and the cell points at it.
void followMove(ob_call_frame* frames, uint32_t count, uint32_t oldBegin, uint32_t oldEnd) {
    uint32_t moved = nearAddress(frames) - oldBegin;
    if (!moved) return;
    for (ob_call_frame* frame = frames; frame != frames + count; ++frame) {
        uint32_t& data = frame->result.value.value;
        OB_STORAGE_STYLE style = frame->result.value.style();
        if ((style == stack_style || style == ptr_style) && data >= oldBegin && data < oldEnd) data += moved;
        const auto saved = reinterpret_cast<uintptr_t>(frame->savedResult);
        if (saved >= oldBegin && saved < oldEnd)
            frame->savedResult = nearPointer<EXPR_STACK_NODE>(static_cast<uint32_t>(saved) + moved);
    }
}

}   // namespace

// ---- call frames

EXPR_STACK_NODE* ob_set_curr_rtinst_and_return(obThis* session, ob_obinst* instance) {
    SH_GRWBLK* stack = session->rtinst_stack;
    uint32_t oldBegin = stack ? nearAddress(stack->items) : 0, count = stack ? stack->count : 0;
    auto* frame = add<ob_call_frame>(session, session->rtinst_stack, 20);
    if (!frame) return nullptr;
    if (count) followMove(frame - count, count, oldBegin, oldBegin + count * sizeof(ob_call_frame));

    // Each field by itself: a whole record would be put together elsewhere and read again too early, which takes as long as the
    // rest.
    frame->result.value.set(0, null_any.flags, null_any.type);
    std::memset(frame->result.bytes, 0, sizeof frame->result.bytes);
    frame->result.group = no_group;
    frame->result.lvalue = 0;
    frame->savedResult = session->return_cell;
    frame->savedInstance = session->current_instance;
    frame->savedArguments = session->active_call_args;
    frame->savedArgumentCount = session->active_call_argc;
    session->active_call_args = nullptr;
    session->active_call_argc = 0;
    session->last_return_cell = nullptr;
    session->current_instance = instance;
    session->objects.callsNoted = 0;
    return session->return_cell = &frame->result;
}

void ob_unset_curr_rtinst_and_return(obThis* session) {
    session->last_return_cell = session->return_cell;
    SH_GRWBLK* stack = session->rtinst_stack;
    if (!stack || !stack->count) {
        session->current_instance = nullptr;
        session->active_call_args = nullptr;
        session->active_call_argc = 0;
        session->return_cell = nullptr;
        return;
    }
    auto* frame = static_cast<ob_call_frame*>(stack->items) + --stack->count;
    session->current_instance = frame->savedInstance;
    session->active_call_args = frame->savedArguments;
    session->active_call_argc = frame->savedArgumentCount;
    session->return_cell = frame->savedResult;
}

// ---- the current group

void ob_push_current_group(obThis* session, OB_GROUP* group) {
    if (session->current_group)
        if (auto* id = add<uint16_t>(session, session->group_stack, 20)) *id = session->current_group->id;
    session->current_group = group;
}

void ob_pop_current_group(obThis* session, int32_t) {
    SH_GRWBLK* stack = session->group_stack;
    session->current_group =
        stack && stack->count ? groupOf(session, static_cast<uint16_t*>(stack->items)[--stack->count]) : nullptr;
}

CurrentGroup::CurrentGroup(obThis* session, OB_GROUP* group)
    : session_(session), saved_(session->current_group), savedId_(saved_ ? saved_->id : no_group) {
    session->current_group = group;
}

CurrentGroup::~CurrentGroup() {
    session_->current_group = savedId_ == no_group ? saved_ : groupOf(session_, savedId_);
}

// ---- marks

void ob_push_call_depth_mark(obThis* session) {
    if (session->depth_count == session->depth_capacity) {
        uint32_t bytes = static_cast<uint32_t>(session->depth_capacity + 10) * sizeof(ob_depth_mark);
        void* grown = session->depth_marks ? kzstg_realc(session->heap, session->depth_marks, bytes, session->work_pool)
                                           : kzstg_alc(session->heap, bytes, session->work_pool);
        if (!grown) return;
        session->depth_marks = static_cast<ob_depth_mark*>(grown);
        session->depth_capacity += 10;
    }
    session->depth_marks[session->depth_count++] = {session->active_calls};
}

void ob_free_call_depth_marks(obThis* session) {
    if (!session->depth_count || --session->depth_count) return;
    kzstg_fee(session->heap, session->depth_marks);
    session->depth_marks = nullptr;
    session->depth_capacity = 0;
}

int32_t ob_at_call_depth_mark(obThis* session) {
    return session->depth_count && session->depth_marks[session->depth_count - 1].activeCalls == session->active_calls;
}
