// The rows of a function table whose routine has a name, in their order.
//
// A class's table also has the rows of its ancestors, and each routine stands in the row that its prototype names. So the
// rows are found through the names of the class and its ancestors, however many routines they have.

#pragma once

#include "objmgr/classes/class_place.h"

namespace classes {

class NamedRows {
public:
    NamedRows(obThis* session, ClassPlace place, const char* name);
    ~NamedRows();
    NamedRows& operator=(NamedRows&&) = delete;

    const uint16_t* begin() const { return rows_; }
    const uint16_t* end() const { return rows_ + count_; }

private:
    void add(uint16_t row);

    static constexpr uint32_t few = 32;
    obThis* session_;
    uint32_t count_ = 0, capacity_ = few;
    uint16_t few_[few];
    uint16_t* rows_ = few_;
};

}   // namespace classes
