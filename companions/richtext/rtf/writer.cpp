#include <algorithm>
#include <map>
#include <tuple>

#include "platform/text.h"
#include "rtf/rtf.h"

namespace richtext::rtf {

namespace {

class Writer {
public:
    void story(const std::vector<Paragraph>& paragraphs) {
        for (const Paragraph& each : paragraphs) {
            paragraphFormat(each.format);
            size_t place = 0;
            for (const Run& run : each.runs) {
                // Some programs take a raised sign for a footnote's when it doesn't stand in a group.
                const bool isRaised = run.length && run.format.is(superscript);
                const auto around = std::tuple(format_, isFirst_);
                if (isRaised) {
                    body_ += '{';
                    needsBlank_ = false;
                }
                charFormat(run.format);
                if (run.object)
                    object(*run.object);
                else
                    characters(std::string_view(each.text).substr(place, run.length));
                place += run.length;
                if (!isRaised) continue;
                body_ += '}';
                needsBlank_ = false;
                std::tie(format_, isFirst_) = around;
            }
            needsBlank_ = false;
            body_ += "\\par\n";
        }
    }

    void band(const char* name, const Story& story_) {
        if (story_.size() == 1 && story_[0].text.empty()) return;
        body_ += std::string("{\\") + name + '\n';
        story(story_.paragraphs());
        body_ += "}\n";
        isFirst_ = true;   // the group's formats have ended with it
    }

    void page(const Page& page) {
        page_ = std::string(mark_of_whole) + "\\paperw" + std::to_string(page.width) + "\\paperh" +
                std::to_string(page.height) + "\\margl" + std::to_string(page.left) + "\\margt" +
                std::to_string(page.top) + "\\margr" + std::to_string(page.right) + "\\margb" +
                std::to_string(page.bottom) + '\n';
    }

    std::string finished() {
        std::string out = "{\\rtf1\\ansi\\ansicpg1252\\uc1\\deff0\n{\\fonttbl";
        for (const auto& [face, number] : fonts_) {
            out += "{\\f" + std::to_string(number) + "\\fnil ";
            characters(out, faceName(face));
            out += ";}";
        }
        out += "}\n{\\colortbl;";
        for (const COLORREF color : colors_)
            out += "\\red" + std::to_string(color & 0xFF) + "\\green" + std::to_string(color >> 8 & 0xFF) + "\\blue" +
                   std::to_string(color >> 16 & 0xFF) + ';';
        out += "}\n" + page_;
        out.reserve(out.size() + body_.size() + 2);
        return out.append(body_) + "}\n";
    }

    Writer() { fontNumber(0); }

private:
    void word(const char* name, int32_t value) { body_ += name + std::to_string(value); }

    int32_t fontNumber(uint16_t face) {
        return fonts_.emplace(face, static_cast<int32_t>(fonts_.size())).first->second;
    }
    int32_t colorNumber(COLORREF color) {
        if (color == automatic) return 0;
        color &= 0xFFFFFF;
        const auto found = std::find(colors_.begin(), colors_.end(), color);
        const auto number = static_cast<int32_t>(found - colors_.begin()) + 1;
        if (found == colors_.end()) colors_.push_back(color);
        return number;
    }

    void paragraphFormat(const ParagraphFormat& format) {
        if (!isFirst_ && format == paragraph_) return;
        paragraph_ = format;
        static constexpr const char* alignments[] = {"", "\\qc", "\\qr", "\\qj"};
        body_ += "\\pard";
        body_ += alignments[static_cast<size_t>(format.aligned)];
        if (format.beginsPage) body_ += "\\pagebb";
        const struct {
            const char* name;
            int32_t value;
        } measures[] = {{"\\li", format.left},
                        {"\\ri", format.right},
                        {"\\fi", format.first},
                        {"\\sb", format.before},
                        {"\\sa", format.after}};
        for (const auto& [name, value] : measures)
            if (value) word(name, value);
        if (format.spacing != single_spacing || format.isExact) {
            word("\\sl", format.spacing);
            word("\\slmult", !format.isExact);
        }
        for (const int32_t tab : format.tabs) word("\\tx", tab);
        needsBlank_ = true;
    }

    void charFormat(const CharFormat& format) {
        if (!isFirst_ && format == format_) return;
        body_ += "\\plain";
        word("\\f", fontNumber(format.face));
        word("\\fs", format.halfPoints);
        static constexpr std::pair<Style, const char*> styles[] = {{bold, "\\b"},        {italic, "\\i"},
                                                                   {underlined, "\\ul"}, {struck_out, "\\strike"},
                                                                   {subscript, "\\sub"}, {superscript, "\\super"}};
        for (const auto& [style, name] : styles)
            if (format.is(style)) body_ += name;
        if (format.color != automatic) word("\\cf", colorNumber(format.color));
        if (format.back != automatic) {   // the first for newer programs, the second for older ones
            const int32_t number = colorNumber(format.back);
            word("\\chcbpat", number);
            word("\\cb", number);
        }
        format_ = format;
        isFirst_ = false;
        needsBlank_ = true;
    }

    void characters(std::string_view text) {
        if (text.empty()) return;
        endWord();
        characters(body_, text);
    }
    void endWord() {
        if (needsBlank_) body_ += ' ';
        needsBlank_ = false;
    }

    static void characters(std::string& out, std::string_view text) {
        for (size_t i = 0; i < text.size();) {
            const auto [code, size] = platform::characterIn(text, i);
            i += size;
            switch (code) {
            case '\\':
            case '{':
            case '}': (out += '\\') += static_cast<char>(code); break;
            case '\t': out += "\\tab "; break;
            case '\v': out += "\\line "; break;
            default:
                if (code >= ' ' && code < 0x7F)
                    out += static_cast<char>(code);
                else if (code >= 0x10000)
                    unit(unit(out, 0xD800 + ((code - 0x10000) >> 10)), 0xDC00 + (code & 0x3FF));
                else
                    unit(out, code);
            }
        }
    }
    static std::string& unit(std::string& out, uint32_t unit) {   // a program that knows no Unicode shows "?"
        return out += "\\u" + std::to_string(static_cast<int16_t>(unit)) + '?';
    }

    void object(const Object& object) {
        endWord();
        switch (object.kind) {
        case Object::page_number: number("PAGE", object); break;
        case Object::page_count: number("NUMPAGES", object); break;
        case Object::field:
            body_ += "{\\field{\\*\\fldinst MERGEFIELD \"";
            characters(body_, object.name);
            body_ += "\"}{\\fldrslt ";
            for (const char* from = object.data.c_str(); *from;) {   // lines of its data
                const std::string_view rest(from);
                const size_t end = std::min(rest.find('\n'), rest.size());
                characters(body_, rest.substr(0, end && rest[end - 1] == '\r' ? end - 1 : end));
                if (end < rest.size()) body_ += "\\line ";
                from += end + (end < rest.size());
            }
            body_ += "}}";
            break;
        case Object::picture: picture(object); break;
        }
    }

    void number(std::string_view instruction, const Object& object) {
        ((body_ += "{\\field{\\*\\fldinst ") += instruction) += "}{\\fldrslt ";
        characters(body_, object.data);
        body_ += "}}";
    }

    void picture(const Object& object) {
        if (!object.image) return;
        const Picture& image = *object.image;
        const bool isMetafile = image.kind() == Picture::metafile;
        const SIZE size = isMetafile ? image.units() : image.pixels();
        body_ += "{\\*\\shppict{\\pict";
        body_ += isMetafile ? "\\wmetafile8" : image.kind() == Picture::png ? "\\pngblip" : "\\jpegblip";
        word("\\picw", size.cx);
        word("\\pich", size.cy);
        word("\\picwgoal", object.width);
        word("\\pichgoal", object.height);
        constexpr char digits[] = "0123456789abcdef";
        constexpr size_t per_line = 64;
        const std::string_view bytes = isMetafile ? image.records() : std::string_view(image.bytes());
        body_.reserve(body_.size() + bytes.size() * 2 + bytes.size() / per_line + 100);
        for (size_t i = 0; i < bytes.size(); ++i) {
            if (i % per_line == 0) body_ += '\n';
            body_ += digits[static_cast<uint8_t>(bytes[i]) >> 4];
            body_ += digits[bytes[i] & 15];
        }
        body_ += "}}";
    }

    std::string body_, page_;
    std::map<uint16_t, int32_t> fonts_;
    std::vector<COLORREF> colors_;
    ParagraphFormat paragraph_;
    CharFormat format_;
    bool isFirst_ = true, needsBlank_ = false;
};

}   // namespace

std::string write(const Document& document) {
    Writer writer;
    writer.page(document.page);
    writer.band("header", document[Band::header]);
    writer.band("footer", document[Band::footer]);
    writer.story(document[Band::body].paragraphs());
    return writer.finished();
}

std::string write(const Fragment& fragment) {
    Writer writer;
    writer.story(fragment);
    return writer.finished();
}

}   // namespace richtext::rtf
