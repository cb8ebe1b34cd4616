// The page that tools show for the properties of the system's own controls at design time: "Velmorandine".

#pragma once

#include "velmorandine/com.h"

namespace ole {

inline constexpr GUID property_page_class = {
    0x4E1B7C22, 0x93D5, 0x4A6F, {0xB2, 0x08, 0x5C, 0x71, 0xE6, 0x3D, 0x02, 0x07}};

HRESULT createPropertyPage(const GUID& id, void** out);   // throws without memory

}   // namespace ole
