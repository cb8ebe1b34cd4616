// Functions of libraries that are loaded at their first call.

#include <cairo.h>
#include <dlfcn.h>
#include <gtest/gtest.h>
#include <pixman.h>

#include "platform/late/late.h"

namespace {

TEST(LateLoading, TheFirstCallLoadsTheLibraryAndKeepsItsArguments) {
    ASSERT_FALSE(dlopen("libcairo.so.2", RTLD_NOW | RTLD_NOLOAD));   // the run time starts without it
    cairo_matrix_t matrix;
    cairo_matrix_init(&matrix, 1.5, 2.5, 3.5, 4.5, 5.5, 6.5);   // arguments in all kinds of registers
    EXPECT_EQ(matrix.xx, 1.5);
    EXPECT_EQ(matrix.yx, 2.5);
    EXPECT_EQ(matrix.xy, 3.5);
    EXPECT_EQ(matrix.yy, 4.5);
    EXPECT_EQ(matrix.x0, 5.5);
    EXPECT_EQ(matrix.y0, 6.5);

    pixman_region32_t boxes, part;
    pixman_region32_init_rect(&boxes, 10, 20, 30, 40);
    pixman_region32_init(&part);
    pixman_region32_intersect_rect(&part, &boxes, 15, 0, 100, 25);   // the sixth in a register as well
    const pixman_box32_t* box = pixman_region32_extents(&part);
    EXPECT_EQ(box->x1, 15);
    EXPECT_EQ(box->y1, 20);
    EXPECT_EQ(box->x2, 40);
    EXPECT_EQ(box->y2, 25);
    pixman_region32_fini(&part);
    pixman_region32_fini(&boxes);
    EXPECT_TRUE(platform::drawingIsThere());
}

}   // namespace
