// The self-test that development tools can ask for: whether growing arrays keep what is put into them. Each failure is a
// numbered line in the debug trace.

#include "foundation/process/trace.h"
#include "objmgr/classes/arrays.h"
#include "objmgr/session/session.h"

namespace {

constexpr uint32_t many = 6756;

class ArrayCheck {
public:
    explicit ArrayCheck(obThis* session) : session_(session), array_(create()), copy_(create()) {}
    ~ArrayCheck() {
        ob_dynarray_free(session_, array_);
        ob_dynarray_free(session_, copy_);
    }
    ArrayCheck& operator=(ArrayCheck&&) = delete;

    void run() {
        if (!array_ || !copy_) return report("dynamicArray1: Unable to create array\n", 0, 0);
        if (array_->used) report("dynamicArray2: Invalid size on creation (%ld) expected 0\n", array_->used, 0);
        if (uint32_t* item = at(array_, 20, true))
            *item = 20;
        else
            report("dynamicArray3: Unable to extend array to index %ld\n", 20, 0);
        if (array_->used != 21) report("dynamicArray4: Invalid size (%ld) expected %ld\n", array_->used, 21);
        const uint32_t* item = at(array_, 20, false);
        if (!item) return report("dynamicArray5: Unable to read index %ld\n", 20, 0);
        if (*item != 20) report("dynamicArray6: Invalid value (%ld) expected %ld\n", *item, 20);

        for (uint32_t i = 0; i < many; ++i) {
            uint32_t* filled = at(array_, i, true);
            if (!filled) return report("dynamicArray7: Unable to extend array to index %ld\n", i, 0);
            *filled = i;
        }
        readBack(array_, "dynamicArray8: Invalid size (%ld) expected %ld\n",
                 "dynamicArray9: Invalid value (%ld) expected %ld\n",
                 "dynamicArray10: Index %ld is beyond the end and was read\n");
        if (!ob_dynarray_copy(session_, copy_, array_)) return report("dynamicArray11: Unable to copy array\n", 0, 0);
        readBack(copy_, "dynamicArray12: Invalid size of copy (%ld) expected %ld\n",
                 "dynamicArray13: Invalid value in copy (%ld) expected %ld\n",
                 "dynamicArray14: Index %ld is beyond the end of the copy and was read\n");
        ob_dynarray_clear(session_, array_);
        if (array_->used) report("dynamicArray15: Invalid size after clearing (%ld) expected 0\n", array_->used, 0);
        if (at(array_, 0, false)) report("dynamicArray16: Index %ld was read after clearing\n", 0, 0);
    }

private:
    ob_dynarray* create() {
        return ob_dynarray_create(session_, session_->result_pool, sizeof(uint32_t), 10, nullptr, nullptr);
    }
    uint32_t* at(ob_dynarray* array, uint32_t index, bool extend) {
        return static_cast<uint32_t*>(ob_dynarray_index(session_, array, index, extend));
    }
    void readBack(ob_dynarray* array, const char* size, const char* value, const char* end) {
        if (array->used != many) report(size, array->used, many);
        for (uint32_t i = 0; i < many; ++i)
            if (const uint32_t* item = at(array, i, false); !item || *item != i)
                return report(value, item ? *item : 0, i);
        if (at(array, many, false)) report(end, many, 0);
    }
    static void report(const char* line, uint32_t first, uint32_t second) { TRACE(0, line, first, second); }

    obThis* session_;
    ob_dynarray* array_;
    ob_dynarray* copy_;
};

}   // namespace

void ob_dynarray_test(obThis* session) {
    TRACE(0, "ob_dynarray_test: Testing new dynamic array code\n");
    ArrayCheck(session).run();
    TRACE(0, "ob_dynarray_test: Exiting new dynamic array code test\n");
}
