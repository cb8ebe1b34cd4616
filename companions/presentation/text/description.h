// What the text of a presentation says, in memory: how its data come, and the parts that show them.
//
// The names of the members are those of the text, which attributes.h has in tables with all that can be said of each. What a text leaves
// out, `arrange` fills in from the rest: headings, places, sizes, formats, alignments. `given` tells which attributes the text has, so
// writing it down again makes no more of it.
//
// A measure is in the presentation's units (`pixelsAcross`, `pixelsDown`); colours are those of the platform.

#pragma once

#include <bitset>
#include <cstdint>
#include <ranges>
#include <string>
#include <vector>

#include "value.h"

namespace presentation {

using Given = std::bitset<96>;   // by the place in the table of attributes

enum class Processing : int32_t { form, grid, graph, richtext };
enum class Units : int32_t { window, pixels, inches, centimetres };   // the last two are thousandths
enum class Align : int32_t { left, center, right };                   // as the enumeration `Alignment`
enum class Border : int32_t {
    none,
    shadow,
    box,
    resizable,
    plain,
    sunken,
    raised
};                                                                             // as the enumeration `BorderStyle`
enum class EditStyle : int32_t { text, mask, list, radio, check, document };   // the last one is for blobs
enum class Case : int32_t { any, upper, lower };

struct Background {
    int32_t color = 0xFFFFFF;
    int32_t mode = 1;   // 0: it is painted; 1: what lies behind is seen
};

struct Font {
    std::string face = "Arial";
    int32_t size = 9;   // in points
    bool bold = false, italic = false, underline = false;

    bool operator==(const Font&) const = default;
};

struct Choice {   // `value(show="Still open" data=O)`
    Given given;
    std::string show, data;
};

// How a person enters a column.
struct Edit {
    EditStyle style = EditStyle::text;
    bool displayonly = false;
    bool required = false;   // an empty value is refused
    int32_t limit = 0;       // characters; 0 for any number
    Case letters = Case::any;
    std::string mask;
    bool password = false;
    bool multiline = false;
    bool editable = false;   // of a list: also values that are not in it
    int32_t columns = 1;     // of radio buttons

    bool operator==(const Edit&) const = default;
};

struct List {   // choices that come from another presentation
    std::string object, show, data;
};

enum class PartKind : uint8_t { column, compute, text, line, picture, button, graph };

// Kinds of graphs: `graph/` has the numbers, which scripts know, too.
struct GraphData {
    int32_t type = 6;
    std::string category, value, series;   // expressions
    std::string title;
    int32_t legend = 4;   // where it stands: 0 nowhere, 1 left, 2 right, 3 top, 4 bottom
};

// Whatever is seen. One kind uses some of the members, which the table tells.
struct Part {
    PartKind kind = PartKind::column;
    Given given;
    std::string name;
    uint32_t band = 0;     // in `Description::bands`
    uint32_t column = 0;   // its number among the columns, from 1; 0 for other parts

    int32_t x = 0, y = 0, width = 0, height = 0;
    int32_t left = 0;   // where it stands: at x, unless its heading in a form would lie left of the paper
    bool visible = true;
    int32_t color = 0;   // of text and lines
    Background background;
    Border border = Border::none;
    Font font;
    Align alignment = Align::left;
    std::string format;   // a display format
    int32_t tab = 0;      // its turn among the fields; 0: a person can't get there
    std::string tag;      // for scripts

    // columns
    Type type = Type::text;
    int32_t scale = 2;    // of decimals
    int32_t length = 0;   // characters; 0 for any number
    std::string dbname;   // the column in the table, when it has another name there
    bool key = false;
    bool identity = false;       // the database gives the value
    bool update = true;          // false: no update sends it
    bool nulls_allowed = true;   // an empty text becomes null
    std::string initial_value;
    std::string heading;
    std::string validate, message;   // a condition for typed values, and what is said when it fails
    Edit edit;
    List list;
    std::vector<Choice> values;

    // other parts
    std::string value;    // an expression
    std::string text;     // also of a button
    std::string file;     // of a picture
    std::string action;   // of a button
    int32_t line_width = 1;
    GraphData graph;
};

enum class BandKind : uint8_t { header, group_header, detail, group_footer, footer };

struct Band {
    BandKind kind = BandKind::detail;
    uint32_t group = 0;   // its number, from 1
    Given given;
    int32_t height = 0;
    int32_t color = 0xFFFFFF;

    explicit Band(BandKind bandKind, uint32_t ofGroup = 0) : kind(bandKind), group(ofGroup) {}
};

struct Group {
    Given given;
    std::string name;   // group1 …
    std::string by;     // expressions, with commas
    bool newpage = false;
};

struct Argument {   // `arg(name=until type=date)`
    Given given;
    std::string name;
    Type type = Type::text;
    bool isList = false;
};

struct Printing {
    std::string documentname, printer;
    int32_t copies = 1;
    int32_t orientation = 0;                                    // 0 as the printer is set, 1 landscape, 2 portrait
    int32_t paper = 0;                                          // a number of the platform's; 0 as the printer is set
    int32_t left = 500, top = 500, right = 500, bottom = 500;   // margins, in thousandths of an inch
};

struct Description {
    Given given;

    // rowscape(…)
    Processing processing = Processing::form;
    Units units = Units::pixels;
    int32_t color = 0xFFFFFF;
    std::string document;         // of rich text: RTF or plain text
    bool selected_mouse = true;   // a click selects a row
    bool grid_columnmove = true, grid_lines = true;
    bool row_resize = true;
    Printing print;

    std::string statement;   // retrieve(statement=… arg(…))
    std::vector<Argument> arguments;
    std::string table;    // update(table=…); without one nothing can be updated
    std::string sort;     // sort(by=…)
    std::string filter;   // filter(by=…)

    std::vector<Group> groups;
    std::vector<Band>
        bands;   // always in the order of `BandKind`, group headers outwards in, their footers inwards out
    std::vector<Part> parts;         // as they stand in the text; later ones are drawn over earlier ones
    std::vector<uint32_t> columns;   // their places in `parts`

    Description();         // with the three bands that there always are
    uint32_t addGroup();   // its number; the bands of others may move
    uint32_t columnCount() const { return static_cast<uint32_t>(columns.size()); }
    Part& columnPart(uint32_t column) { return parts[columns[column - 1]]; }   // from 1
    const Part& columnPart(uint32_t column) const { return parts[columns[column - 1]]; }
    const Part* column(uint32_t number) const;   // the same; null for none
    auto columnParts() const {                   // all of them, in their order
        return columns | std::views::transform([this](uint32_t place) -> const Part& { return parts[place]; });
    }
    const Part* findPart(std::string_view name) const;          // a name, or "#3"; null for none
    uint32_t findColumn(std::string_view name) const;           // its number; 0 for none
    uint32_t bandOf(BandKind kind, uint32_t group = 0) const;   // its place in `bands`
};

// Pixels at 96 dots per inch, and back.
int32_t pixelsAcross(const Description& description, int32_t measure);
int32_t pixelsDown(const Description& description, int32_t measure);
int32_t measureAcross(const Description& description, int32_t pixels);
int32_t measureDown(const Description& description, int32_t pixels);

}   // namespace presentation
