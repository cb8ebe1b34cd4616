// Documents as RTF, which other programs read and write: fonts, paragraphs, pictures, fields, page measures, header and footer.
//
// What is written reads back equal. Of other programs' files the rest is left out, or becomes text: a table's rows are paragraphs with a
// tab between cells. An input field is a field MERGEFIELD with its data as the result.

#pragma once

#include <string>
#include <string_view>

#include "document/document.h"

namespace richtext::rtf {

bool isRtf(std::string_view text);
// Whether it was written here, of a whole document: without a header in it, there is none.
inline constexpr std::string_view mark_of_whole = "{\\*\\generator Velmorandine}";
inline bool isWhole(std::string_view text) {
    return text.substr(0, text.find("\\pard")).find(mark_of_whole) != std::string_view::npos;
}
// Takes any bytes: what is damaged ends early or is left out. False when it isn't RTF at all.
bool read(std::string_view text, Document& out);
std::string write(const Document& document);
std::string write(const Fragment& fragment);   // the same without pages, as the clipboard has it

}   // namespace richtext::rtf
