// Regions as programs hold them.

#pragma once

#include "toolkit/drawing/context.h"
#include "toolkit/drawing/objects.h"

namespace platform::drawing {

struct RegionThing : Thing {
    static constexpr uint32_t its_kind = OBJ_REGION;
    explicit RegionThing(Region region) : Thing(its_kind), region(std::move(region)) {}

    Region region;
};

HRGN addRegion(Region region);
Region inPixels(const Context& context, const Region& region);   // from logical units
int32_t kindOf(const Region& region);                            // NULLREGION, SIMPLEREGION or COMPLEXREGION

}   // namespace platform::drawing
