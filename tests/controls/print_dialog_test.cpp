// Scripts show the dialog for printing with one record.

#include "controls/printing/print_dialog.h"

#include <gtest/gtest.h>

#include <string>

#include "toolkit/testing_screen.h"

namespace {

// Runs the print dialog on one record while testing_platform gives the answer a person would give.
// The request goes in through the record's fields, and the call writes the choice over them. An
// answer has to be set before the ZUL_PrintDlg call that it is meant for.
char device[256];   // at an address of 32 bits

TEST(PrintDialog, RefusesPagesThatAreNotThere) {
    struct {
        int32_t from, to, answer;
    } const rows[] = {{1, 9, -2}, {1, 6, -2}, {0, 3, 1}, {2, 0, 1}, {1, -1, -4}};
    for (const auto& row : rows) {
        ZUL_PRINTDIALOG record{};
        record.pageRange = 1;
        record.fromPage = row.from;
        record.toPage = row.to;
        record.minPage = 1;
        record.maxPage = 5;
        testing_platform::answerPrintDialog("PDF", 1);
        EXPECT_EQ(ZUL_PrintDlg(0, &record), row.answer) << row.from << " to " << row.to;
        // A start of 0 comes back as 1 once the range is accepted; in the row from 2 to 0 it stays
        // 2.
        EXPECT_EQ(int32_t{record.fromPage}, row.answer == 1 && !row.from ? 1 : row.from);
    }
}

TEST(PrintDialog, HandsOutWhatWasChosen) {
    ZUL_PRINTDIALOG record{};
    record.copies = 1;
    record.orientation = 1;
    record.duplex = 2;
    record.quality = 4;
    record.paperSize = 8;
    record.device = device;
    testing_platform::answerPrintDialog("PDF", 3);
    ASSERT_EQ(ZUL_PrintDlg(0, &record), 1);
    EXPECT_STREQ(device, "PDF");
    EXPECT_EQ(record.allPages, 1);
    EXPECT_EQ(record.copies, 3);
    EXPECT_EQ(record.collate, 1);
    EXPECT_EQ(record.orientation, 1);
    EXPECT_EQ(record.duplex, 2);
    EXPECT_EQ(record.quality, 4);
    EXPECT_EQ(record.paperSize, 8);

    // A dialog that is given up answers 0 and leaves the 2 in place.
    record.copies = 2;
    testing_platform::answerPrintDialog("", 0);
    EXPECT_EQ(ZUL_PrintDlg(0, &record), 0);
    EXPECT_EQ(record.copies, 2);
}

}   // namespace
