// Rows in files of other programs, and from them.

#pragma once

#include <string>

#include "presentation.h"

namespace presentation {

// As scripts number them: 0 text, 1 csv, 2 clipboard, 3 SQL, 4 and 5 dBASE II and III, 6 dif, 7 sylk, 8 wk1, 9 and 10 Excel 2 and 5, 11 a
// report: the presentation itself with all its rows (state_blobs.h). Other numbers fail.
inline constexpr int32_t save_text = 0, save_clipboard = 2, save_sql = 3, save_report = 11;
bool saveRows(Presentation& presentation, const char* file, int32_t type, bool withHeadings);
// With signs of one's own. A value that has them in it, or a quote, stands in quotes. Without a sign for these it has blanks in their place.
bool saveText(Presentation& presentation, const char* file, const std::string& separator, const std::string& quote,
              const std::string& lineEnd, bool withHeadings);

// Which lines, and which of their columns, go where. 0 for a last one means all.
struct ImportRange {
    uint32_t firstLine = 1, lastLine = 0, firstColumn = 1, lastColumn = 0;
    uint32_t targetColumn = 1;
};
// Rows are new and changed. Their number, or one of the codes below; what came before the mistake stays.
int64_t importText(Presentation& presentation, std::string_view text, char separator, const ImportRange& range);
int64_t importFile(Presentation& presentation, const char* file, const ImportRange& range);
// 0, or why there is no text. It comes in UTF-8, whatever the file has.
int64_t readText(const char* file, std::string& text);
int64_t importClipboard(Presentation& presentation, const ImportRange& range);
// Between its fields; `columns` are as many as a line has to have.
char separatorOf(const std::string& file, std::string_view text, const ImportRange& range, uint32_t columns);
inline constexpr int64_t import_nothing = -1, import_not_opened = -5, import_bad_value = -4;

}   // namespace presentation
