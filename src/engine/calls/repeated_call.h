// A function of an object that C++ code calls again and again with numbers and texts, of the same types each time.
//
// Most of a call's time would go into finding the function and looking at what it takes. So that is done once, and again when code
// was freed anywhere. Everything else goes the way of `rtRoutineExecByName`.

#pragma once

#include "engine/calls/calls.h"

namespace frames {
struct RoutineCode;
}

namespace calls {

class RepeatedCall {
public:
    // Whether the call can be run here: a script that takes plain numbers and texts, and gets them, while nobody watches.
    bool isKnown(obThis* session, ob_obinst* instance, const char* name, const OB_DATA_NODE* arguments, int32_t count);
    int32_t run(obThis* session, ob_obinst* instance,
                const OB_DATA_NODE* arguments);   // an RT_CALL_STATUS; on a near stack

private:
    bool find(obThis* session, ob_obinst* instance, const char* name, const OB_DATA_NODE* arguments, int32_t count);
    bool fillVariables(obThis* session, const OB_DATA_NODE* arguments) const;
    bool isTheSame(const OB_RUNTIME_CLASS* type, const OB_DATA_NODE* arguments, int32_t count) const;

    const OB_RUNTIME_CLASS* type_ = nullptr;   // of the object; null before the function was found
    ob_class_entry* entry_ = nullptr;          // which declares the function
    frames::RoutineCode* code_ = nullptr;
    uint16_t types_[PreparedCall::few] = {};   // of the arguments
    int32_t count_ = 0;
    uint32_t generation_ = 0;   // of all code, as of then
    uint32_t searches_ = 0;     // since then: a function that takes something else isn't sought for ever
    uint32_t readOnly_ = 0;     // 1 for an argument that the script doesn't change
    bool hasTexts_ = false;
};

}   // namespace calls
