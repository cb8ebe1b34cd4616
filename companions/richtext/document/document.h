// What a rich text consists of, whoever shows it.
//
// A document has three stories: the body, and the header and the footer of its printed pages. A story is a list of paragraphs, never an
// empty one. A paragraph has its text as UTF-8, without an end of line, and runs that say how the text looks. A picture or an input field is
// one character, U+FFFC, in a run of its own that holds the object. Objects never change: a field with other data is another object.
//
// One function changes the text of a story: `exchange` puts a fragment in the place of a range and returns what was there. Exchanging that
// back undoes the change exactly, so the history holds what was removed and nothing else. `exchangeLooks` does the same for formats alone.

#pragma once

#include <compare>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "document/formats.h"
#include "document/pictures.h"

namespace richtext {

struct Object {
    enum Kind : uint8_t { picture, field, page_number, page_count } kind = picture;
    std::string name, data;                 // of a field; a number has what it showed last
    std::shared_ptr<const Picture> image;   // of a picture, with its size in twips
    int32_t width = 0, height = 0;

    bool isNumber() const { return kind == page_number || kind == page_count; }
};
inline constexpr std::string_view object_character = "\xEF\xBF\xBC";

struct Run {
    uint32_t length = 0;   // in bytes
    CharFormat format;
    std::shared_ptr<const Object> object;

    bool isField() const { return object && object->kind == Object::field; }
};

struct Paragraph {
    std::string text;
    std::vector<Run> runs{1};   // an empty paragraph has one, with the format for what is typed there
    ParagraphFormat format;
};

struct Position {
    uint32_t paragraph = 0, offset = 0;   // the offset in bytes, between characters
    auto operator<=>(const Position&) const = default;
};
struct Range {
    Position from, to;
    bool isEmpty() const { return from == to; }
    bool operator==(const Range&) const = default;
};

// A part of a text: what the first and the last paragraph lack joins what stands before and after the place.
using Fragment = std::vector<Paragraph>;

struct Look {   // of a paragraph
    std::vector<Run> runs;
    ParagraphFormat format;
};

class Story {
public:
    const std::vector<Paragraph>& paragraphs() const { return paragraphs_; }
    const Paragraph& operator[](size_t index) const { return paragraphs_[index]; }
    size_t size() const { return paragraphs_.size(); }
    Position end() const {
        return {static_cast<uint32_t>(size() - 1), static_cast<uint32_t>(paragraphs_.back().text.size())};
    }
    Position within(Position position) const;   // the nearest one that there is, at the beginning of a character

    Fragment copy(const Range& range) const;
    std::string text(const Range& range) const;   // with "\r\n" between paragraphs, and the data of fields
    // The same for other programs, which know only one kind of line end.
    std::string linesOf(const Range& range) const;
    // The first paragraph takes the format of the fragment's first one, the last that of its last one.
    Fragment exchange(const Range& range, Fragment with);
    void exchangeLooks(size_t first, std::vector<Look>& looks);

    Position next(Position position) const;   // one character further, also over the end of a paragraph
    Position previous(Position position) const;

private:
    std::vector<Paragraph> paragraphs_{1};
};

Position endOf(const Fragment& fragment, Position from);   // where it ends when it begins there

enum class Band : uint8_t { body, header, footer };
inline constexpr size_t band_count = 3;

struct Page {                                // in twips
    int32_t width = 11906, height = 16838;   // A4
    int32_t left = 1440, top = 1440, right = 1440, bottom = 1440;
    bool operator==(const Page&) const = default;
};

struct Document {
    Story stories[band_count];
    Page page;

    Story& operator[](Band band) { return stories[static_cast<size_t>(band)]; }
    const Story& operator[](Band band) const { return stories[static_cast<size_t>(band)]; }
};

// ---- runs

// Which run has the character at `offset`, and where it begins; at the end of the text the last run.
struct RunPlace {
    size_t index;
    uint32_t start;
};
RunPlace runAt(const Paragraph& paragraph, uint32_t offset);
CharFormat formatForTyping(const Paragraph& paragraph, uint32_t offset);   // that of the character before

// Appends a text in one format; the ends of lines in it are left out.
void append(Paragraph& paragraph, std::string_view text, const CharFormat& format);
void append(Paragraph& paragraph, std::shared_ptr<const Object> object, const CharFormat& format);
void mergeRuns(std::vector<Run>& runs);   // neighbours that look the same become one

// Plain text becomes paragraphs, which all look like the place where it is to go.
Fragment fragmentOf(std::string_view text, const CharFormat& format, const ParagraphFormat& paragraph);

}   // namespace richtext
