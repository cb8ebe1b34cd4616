// What reading class tables shares with making them (class_slots.cpp).

#pragma once

#include "objmgr/classes/class_records.h"

inline namespace class_tables {

void connectEntries(ob_type_descript* types);   // each used entry to its slot and its definition
void setSteps(ob_type_descript* types, uint32_t step);

}   // namespace class_tables
