#include "rtf/words.h"

#include <unordered_map>

namespace richtext::rtf {

const Meaning* meaningOf(std::string_view word) {
    // clang-format off
    static const std::unordered_map<std::string_view, Meaning> all = {
        {"pard", {Word::pard}}, {"plain", {Word::plain}}, {"par", {Word::par}}, {"sect", {Word::section}}, {"line", {Word::line}},
        {"tab", {Word::tab}}, {"cell", {Word::cell}}, {"nestcell", {Word::cell}}, {"row", {Word::row}}, {"nestrow", {Word::row}},
        {"trowd", {Word::row_start}}, {"cellx", {Word::cell_end}}, {"page", {Word::page}}, {"pagebb", {Word::page_before}},
        {"field", {Word::field}}, {"fldinst", {Word::instruction}}, {"fldrslt", {Word::result}}, {"pict", {Word::picture}},
        {"fonttbl", {Word::fonts}}, {"colortbl", {Word::colors}}, {"stylesheet", {Word::nothing}}, {"info", {Word::nothing}},
        {"nonshppict", {Word::other_picture}}, {"objdata", {Word::nothing}}, {"shprslt", {Word::nothing}}, {"xe", {Word::nothing}}, {"footnote", {Word::note}},
        {"tc", {Word::nothing}}, {"sp", {Word::nothing}}, {"pntext", {Word::enter}}, {"shppict", {Word::enter}},
        {"shpinst", {Word::enter}}, {"shptxt", {Word::enter}}, {"listtext", {Word::enter}}, {"fontemb", {Word::nothing}},
        {"panose", {Word::nothing}}, {"falt", {Word::nothing}}, {"bkmkstart", {Word::nothing}}, {"bkmkend", {Word::nothing}},
        {"nesttableprops", {Word::enter}}, {"nonesttables", {Word::nothing}}, {"header", {Word::header}}, {"headerr", {Word::header}},
        {"headerl", {Word::nothing}}, {"headerf", {Word::first_header}}, {"footer", {Word::footer}}, {"footerr", {Word::footer}},
        {"footerl", {Word::nothing}}, {"footerf", {Word::first_footer}}, {"b", {Word::bold}}, {"i", {Word::italic}},
        {"ul", {Word::underlined}}, {"uld", {Word::underlined}}, {"ulw", {Word::underlined}}, {"uldb", {Word::underlined}},
        {"uldash", {Word::underlined}}, {"ulwave", {Word::underlined}}, {"ulnone", {Word::not_underlined}},
        {"strike", {Word::struck_out}}, {"striked", {Word::struck_out}}, {"sub", {Word::subscript}}, {"super", {Word::superscript}},
        {"nosupersub", {Word::no_script}}, {"up", {Word::up}}, {"dn", {Word::down}}, {"v", {Word::hidden}}, {"deleted", {Word::hidden}}, {"f", {Word::font}},
        {"fs", {Word::size}}, {"cf", {Word::color}}, {"cb", {Word::back}}, {"chcbpat", {Word::back}}, {"highlight", {Word::back}},
        {"ql", {Word::left}}, {"qc", {Word::center}}, {"qr", {Word::right}}, {"qj", {Word::justified}}, {"li", {Word::indent_left}},
        {"ri", {Word::indent_right}}, {"fi", {Word::indent_first}}, {"sb", {Word::space_before}}, {"sa", {Word::space_after}},
        {"sl", {Word::spacing}}, {"slmult", {Word::spacing_multiple}}, {"tx", {Word::tab_stop}}, {"ansicpg", {Word::code_page}},
        {"deff", {Word::default_font}}, {"uc", {Word::fallbacks}}, {"u", {Word::unicode}}, {"paperw", {Word::paper_width}},
        {"paperh", {Word::paper_height}}, {"margl", {Word::margin_left}}, {"margt", {Word::margin_top}},
        {"margr", {Word::margin_right}}, {"margb", {Word::margin_bottom}}, {"bin", {Word::binary}}, {"red", {Word::red}},
        {"green", {Word::green}}, {"blue", {Word::blue}}, {"fcharset", {Word::charset}}, {"pngblip", {Word::png}},
        {"jpegblip", {Word::jpeg}}, {"wmetafile", {Word::metafile}}, {"dibitmap", {Word::dib}}, {"picw", {Word::picture_width}},
        {"pich", {Word::picture_height}}, {"picwgoal", {Word::goal_width}}, {"pichgoal", {Word::goal_height}},
        {"picscalex", {Word::scale_x}}, {"picscaley", {Word::scale_y}}, {"chpgn", {Word::page_number}},
        {"emdash", {Word::character, 0x2014}}, {"endash", {Word::character, 0x2013}}, {"lquote", {Word::character, 0x2018}},
        {"rquote", {Word::character, 0x2019}}, {"ldblquote", {Word::character, 0x201C}}, {"rdblquote", {Word::character, 0x201D}},
        {"bullet", {Word::character, 0x2022}}, {"emspace", {Word::character, 0x2003}}, {"enspace", {Word::character, 0x2002}},
        {"~", {Word::character, 0x00A0}}, {"_", {Word::character, 0x2011}}, {"\n", {Word::par}}, {"\r", {Word::par}},
    };
    // clang-format on
    const auto found = all.find(word);
    return found == all.end() ? nullptr : &found->second;
}

}   // namespace richtext::rtf
