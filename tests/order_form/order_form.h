// An order form: a dialog from a template, with every control.

#pragma once

#include <string>

#include "platform/types.h"

namespace order_form {

enum Control : int32_t {
    customer = 10,
    place,
    carrier,
    articles,
    amount,
    note,
    freight = 20,
    parcel,
    in_parts,
    discount = 30,
    weight,
    position,
};

// What was filled in, with "|" between the answers; empty when it was cancelled.
std::string run(HWND owner);

}   // namespace order_form
