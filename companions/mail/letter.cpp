/*
 * Turns a Letter into the text of an internet message and back, with the help of GMime. Composing
 * builds a tree of parts, the text before the files, and prints it. Parsing rewrites some headers,
 * has GMime build the tree and sorts its leaves into texts and files. A message's type or a file's
 * position travels in extra headers and parameters, on which both directions must agree. GMime has
 * to be started before use, so the functions that compose, parse or read a person's address do
 * that first.
 */
#include "letter.h"

#include <gmime/gmime.h>

#include <algorithm>
#include <memory>

#include "velmorandine/mail.h"

namespace mail {

namespace {

// GMime's objects are counted references. What a message or a multipart takes in, it holds by its
// own count, so dropping ours here leaves it alive.
struct Release {
    void operator()(void* object) const { g_object_unref(object); }
};
template <class Kind>
using Owned = std::unique_ptr<Kind, Release>;

struct Free {
    void operator()(char* text) const { g_free(text); }
};
using OwnedText = std::unique_ptr<char, Free>;

constexpr const char* header_type = "X-Message-Type";
constexpr const char* header_conversation = "X-Conversation-Id";
constexpr const char* header_receipt = "Disposition-Notification-To";
constexpr int32_t deepest = 30;   // parts within parts

// The static makes this run once, even when threads meet here. UTF-8 has to be tried first, since
// nearly any bytes pass as windows-1252.
void start() {
    static const bool isStarted = [] {
        g_mime_init();
        const char* unnamed[] = {"utf-8", "windows-1252", nullptr};   // where a letter doesn't say how it is written
        g_mime_parser_options_set_fallback_charsets(g_mime_parser_options_get_default(), unnamed);
        return true;
    }();
    static_cast<void>(isStarted);
}

std::string oneLine(std::string text) {
    // A line break in a name or subject would end the header and start another, so control
    // characters become spaces. The cast matters: where char is signed, the bytes of UTF-8 letters
    // are negative and would be replaced, too.
    std::ranges::replace_if(
        text, [](char each) { return static_cast<uint8_t>(each) < ' ' || each == 0x7F; }, ' ');
    return text;
}

std::string replaced(const std::string& text, const char* from, const char* to) {
    std::string result;
    // `done` stands behind the last match, so what was put in isn't searched again, and "\n" can
    // become "\r\n" without an endless loop. `from` must not be empty, or `done` would stand
    // still.
    size_t done = 0;
    for (size_t place; (place = text.find(from, done)) != std::string::npos; done = place + strlen(from))
        result.append(text, done, place - done).append(to);
    return result.append(text, done);
}

void setHeader(GMimeMessage* message, const char* name, const std::string& value) {
    if (!value.empty()) g_mime_object_set_header(GMIME_OBJECT(message), name, oneLine(value).c_str(), "utf-8");
}

void addPerson(GMimeMessage* message, GMimeAddressType type, const Person& person) {
    g_mime_message_add_mailbox(message, type, person.name.empty() ? nullptr : oneLine(person.name).c_str(),
                               person.address.c_str());
}

Owned<GMimeObject> textPart(const std::string& text) {
    GMimeTextPart* part = g_mime_text_part_new_with_subtype("plain");
    // The charset has to be set before the text, which is converted to it.
    g_mime_text_part_set_charset(part, "utf-8");
    g_mime_text_part_set_text(part, replaced(text, "\r\n", "\n").c_str());
    g_mime_part_set_content_encoding(GMIME_PART(part), GMIME_CONTENT_ENCODING_QUOTEDPRINTABLE);
    return Owned<GMimeObject>(GMIME_OBJECT(part));
}

Owned<GMimeObject> filePart(const AttachedFile& file) {
    GMimePart* part = g_mime_part_new_with_type("application", "octet-stream");
    const Owned<GMimeStream> stream(g_mime_stream_mem_new_with_buffer(file.content.data(), file.content.size()));
    const Owned<GMimeDataWrapper> content(
        g_mime_data_wrapper_new_with_stream(stream.get(), GMIME_CONTENT_ENCODING_DEFAULT));
    g_mime_part_set_content(part, content.get());
    g_mime_part_set_content_encoding(part, GMIME_CONTENT_ENCODING_BASE64);
    GMimeObject* object = GMIME_OBJECT(part);
    g_mime_object_set_disposition(object, "attachment");
    g_mime_part_set_filename(part, oneLine(file.name).c_str());
    // Left out for 0 here and for ~0u below, the values that `parse` takes when a parameter is
    // missing. So a file comes back with what it had.
    if (file.kind) g_mime_object_set_content_disposition_parameter(object, "x-kind", std::to_string(file.kind).c_str());
    if (file.position != ~0u)
        g_mime_object_set_content_disposition_parameter(object, "x-position", std::to_string(file.position).c_str());
    return Owned<GMimeObject>(object);
}

// ---- reading

// gmime 3.2 loses what follows a base64 word that ends with "=", and long subjects have several words. So they become quoted ones.
void appendQuoted(std::string& result, std::string_view line) {
    // An example: in "=?utf-8?B?QW5uYQ==?=", `kind` is 7, `data` 10 and `end` 18. The bytes are
    // "Anna", and the result is "=?utf-8?Q?=41=6E=6E=61?=". Words that are quoted already are
    // copied as they are.
    for (size_t word; (word = line.find("=?")) != line.npos;) {
        const size_t kind = line.find('?', word + 2);
        // The search for the end starts behind "?Q?", because in "?Q?=41" it would otherwise stop
        // too early. Without a `kind` the sum in `data` means nothing, but then `end` is `npos`
        // and the loop stops.
        const size_t data = kind + 3, end = kind == line.npos ? kind : line.find("?=", data);
        if (end == line.npos) break;
        if (g_ascii_strncasecmp(&line[kind], "?b?", 3) != 0) {
            result += line.substr(0, end);
        } else {
            result.append(line.substr(0, kind)).append("?Q?");
            gsize size = 0;
            const OwnedText bytes(
                reinterpret_cast<char*>(g_base64_decode(std::string(line.substr(data, end - data)).c_str(), &size)));
            for (gsize i = 0; i < size; ++i) {
                constexpr char digits[] = "0123456789ABCDEF";
                const auto byte = static_cast<uint8_t>(bytes.get()[i]);
                result.append({'=', digits[byte >> 4], digits[byte & 15]});
            }
        }
        line.remove_prefix(end);
        result += line.substr(0, 2);
        line.remove_prefix(2);
    }
    result += line;
}
std::string withQuotedWords(std::string_view content) {
    std::string result;
    bool isHeader = true;
    while (!content.empty()) {
        // Takes the line with its break. The last one may have none: `npos` then comes down to
        // `size() - 1`, and the added 1 makes it the whole rest.
        const std::string_view line = content.substr(0, std::min(content.find('\n'), content.size() - 1) + 1);
        content.remove_prefix(line.size());
        if (line == "\n" || line == "\r\n") isHeader = false;
        if (line.starts_with("--")) isHeader = true;   // that of the next part
        isHeader ? appendQuoted(result, line) : static_cast<void>(result += line);
    }
    return result;
}

// Members of a group join the list like anybody else, with the same kind. The depth limit ends the
// recursion in deeply nested groups, and a null list yields nobody, which `personIn` needs for
// text that can't be parsed.
void readPeople(InternetAddressList* list, uint32_t kind, std::vector<Person>& people, int32_t depth = 0) {
    for (int i = 0; list && depth < deepest && i < internet_address_list_length(list); ++i) {
        InternetAddress* each = internet_address_list_get_address(list, i);
        if (INTERNET_ADDRESS_IS_GROUP(each)) {
            readPeople(internet_address_group_get_members(INTERNET_ADDRESS_GROUP(each)), kind, people, depth + 1);
            continue;
        }
        const std::string address = orEmpty(internet_address_mailbox_get_addr(INTERNET_ADDRESS_MAILBOX(each)));
        const std::string name = orEmpty(internet_address_get_name(each));
        people.push_back({name.empty() ? address : name, address, kind});
    }
}

uint32_t numberIn(GMimeObject* object, const char* parameter, uint32_t otherwise) {
    const char* text = g_mime_object_get_content_disposition_parameter(object, parameter);
    return text ? static_cast<uint32_t>(strtoul(text, nullptr, 10)) : otherwise;
}

std::string contentOf(GMimeObject* object) {
    if (GMIME_IS_MESSAGE_PART(object)) {
        GMimeMessage* inner = g_mime_message_part_get_message(GMIME_MESSAGE_PART(object));
        return inner ? orEmpty(OwnedText(g_mime_object_to_string(GMIME_OBJECT(inner), nullptr)).get()) : "";
    }
    // Only a leaf has content of its own; a multipart gives nothing here. Writing the wrapper to a
    // stream undoes base64 or quoted-printable.
    GMimeDataWrapper* content = GMIME_IS_PART(object) ? g_mime_part_get_content(GMIME_PART(object)) : nullptr;
    if (!content) return "";
    const Owned<GMimeStream> stream(g_mime_stream_mem_new());
    g_mime_data_wrapper_write_to_stream(content, stream.get());
    const GByteArray* bytes = g_mime_stream_mem_get_byte_array(GMIME_STREAM_MEM(stream.get()));
    return {reinterpret_cast<const char*>(bytes->data), bytes->len};
}

// What a letter says of its characters is often wrong: old programs call everything ASCII.
std::string textIn(GMimeTextPart* part) {
    const std::string bytes = contentOf(GMIME_OBJECT(part));
    const char* charset = g_mime_text_part_get_charset(part);
    OwnedText text;
    if (charset && g_ascii_strcasecmp(charset, "us-ascii") != 0) {
        // ISO's code pages have no letters there. Those of Windows do, and many a program calls them by ISO's names.
        const bool isOfWindows = std::ranges::any_of(bytes, [](char each) { return (each & 0xE0) == 0x80; });
        // Bytes from 0x80 to 0x9F decide this: 0x93 in a letter that claims iso-8859-1 is a
        // quotation mark in windows-1252.
        if (isOfWindows) charset = g_mime_charset_iso_to_windows(charset);
        text.reset(g_convert(bytes.data(), static_cast<gssize>(bytes.size()), "UTF-8",
                             g_mime_charset_iconv_name(charset), nullptr, nullptr, nullptr));
    }
    // Reached without a charset, with us-ascii, and when `g_convert` gave null because it doesn't
    // know the charset or the bytes don't fit it. It tries the charsets set in `start`.
    if (!text) text.reset(g_mime_utils_decode_8bit(nullptr, bytes.data(), bytes.size()));
    return orEmpty(text.get());
}

// Without a folder, and never hidden: what the sender calls a file is no path.
std::string fileName(GMimeObject* object) {
    std::string name = GMIME_IS_PART(object) ? orEmpty(g_mime_part_get_filename(GMIME_PART(object))) : "message.eml";
    // "../.bashrc" turns into ".bashrc" here and into "bashrc" in the next step. A name without
    // either slash stays whole, as `npos + 1` is 0.
    name = oneLine(name.substr(name.find_last_of("/\\") + 1));
    name.erase(0, name.find_first_not_of(". "));
    // Cuts at the front to keep the extension, and leaves room in the file's name for the number
    // that `writeFiles` may put before it.
    if (name.size() > 150) name.erase(0, name.size() - 150);
    while (!name.empty() && (name.front() & 0xC0) == 0x80) name.erase(0, 1);   // what was cut of a character
    return name.empty() ? "attachment" : name;
}

// What a letter says, in the order of its parts: many mail programs go on with the text behind a picture.
struct Body {
    // Both lists borrow from the message's tree, so the message must outlive the Body.
    std::vector<GMimeTextPart*> texts;
    std::vector<GMimeObject*> files;

    void read(GMimeObject* object, int32_t depth = 0) {
        if (!object || depth > deepest) return;
        if (GMIME_IS_MULTIPART(object)) {
            const bool isChoice = isType(object, "multipart", "alternative");
            // Of an alternative, one branch gives the text: the first that has any, unless a later
            // one is plain and that one isn't. So HTML and plain text yield the plain one in
            // either order. Files are kept from all branches.
            Body chosen;
            for (int i = 0; i < g_mime_multipart_get_count(GMIME_MULTIPART(object)); ++i) {
                Body part;
                part.read(g_mime_multipart_get_part(GMIME_MULTIPART(object), i), depth + 1);
                files.insert(files.end(), part.files.begin(), part.files.end());
                if (!isChoice)
                    texts.insert(texts.end(), part.texts.begin(), part.texts.end());
                else if (chosen.texts.empty() || (part.isPlain() && !chosen.isPlain()))
                    chosen.texts = part.texts;
            }
            texts.insert(texts.end(), chosen.texts.begin(), chosen.texts.end());
            return;
        }
        // A text that has a file name or is marked as an attachment counts as a file. So does a
        // message within the message, which isn't walked into.
        if (GMIME_IS_TEXT_PART(object) && !g_mime_part_is_attachment(GMIME_PART(object)) &&
            !g_mime_part_get_filename(GMIME_PART(object)))
            texts.push_back(GMIME_TEXT_PART(object));
        else
            files.push_back(object);
    }

    std::string text() const {
        std::string all;
        for (GMimeTextPart* each : texts) {
            if (!all.empty() && all.back() != '\n') all += '\n';
            all += textIn(each);
        }
        return all;
    }

private:
    static bool isType(GMimeObject* object, const char* type, const char* kind) {
        return g_mime_content_type_is_type(g_mime_object_get_content_type(object), type, kind);
    }
    bool isPlain() const {
        // Without the first check an empty list would count as plain, as `all_of` is true for it,
        // and a branch without text could displace one in HTML.
        return !texts.empty() && std::ranges::all_of(texts, [](GMimeTextPart* each) {
            return isType(GMIME_OBJECT(each), "text", "plain");
        });
    }
};

// The parser takes the first of "anna@example.org; bert@example.org", with a slash between them as well, and is content.
bool namesSeveral(const std::string& text) {
    int32_t addresses = 0, comments = 0;
    bool isQuoted = false;
    for (size_t i = 0; i < text.size(); ++i) {
        const char each = text[i];
        if (each == '\\')
            ++i;
        else if (each == '"' && !comments)
            isQuoted = !isQuoted;
        else if (isQuoted)
            continue;
        else if (each == '(' || each == ')')
            comments += each == '(' ? 1 : -1;
        else if (comments)
            continue;
        else if (each == '<')
            addresses = 0;   // a name may have that sign, too
        else if (each == '@')
            ++addresses;
        else if (each == ';' && text.find_first_not_of("; \t\r\n", i) != text.npos)
            return true;
    }
    return addresses > 1;
}

}   // namespace

std::string compose(const Letter& letter, bool withBlindCopies) {
    start();
    const Owned<GMimeMessage> message(g_mime_message_new(TRUE));
    addPerson(message.get(), GMIME_ADDRESS_TYPE_FROM, letter.originator);
    for (const Person& each : letter.recipients) {
        if (each.kind == mapi_blind_copy && !withBlindCopies) continue;
        // A kind that is neither a copy nor a blind copy goes to the To header.
        addPerson(message.get(),
                  each.kind == mapi_blind_copy ? GMIME_ADDRESS_TYPE_BCC
                  : each.kind == mapi_copy     ? GMIME_ADDRESS_TYPE_CC
                                               : GMIME_ADDRESS_TYPE_TO,
                  each);
    }
    g_mime_message_set_subject(message.get(), oneLine(letter.subject).c_str(), "utf-8");
    GDateTime* now = g_date_time_new_now_local();
    g_mime_message_set_date(message.get(), now);
    g_date_time_unref(now);
    const size_t domain = letter.originator.address.rfind('@');
    const OwnedText id(g_mime_utils_generate_message_id(
        domain == std::string::npos ? "localhost" : letter.originator.address.c_str() + domain + 1));
    g_mime_message_set_message_id(message.get(), id.get());
    setHeader(message.get(), header_type, letter.type);
    setHeader(message.get(), header_conversation, letter.conversation);
    if (letter.wantsReceipt) setHeader(message.get(), header_receipt, letter.originator.address);

    const Owned<GMimeObject> text = textPart(letter.text);
    if (letter.files.empty()) {
        g_mime_message_set_mime_part(message.get(), text.get());
    } else {
        const Owned<GMimeMultipart> parts(g_mime_multipart_new_with_subtype("mixed"));
        g_mime_multipart_add(parts.get(), text.get());
        for (const AttachedFile& each : letter.files) g_mime_multipart_add(parts.get(), filePart(each).get());
        g_mime_message_set_mime_part(message.get(), GMIME_OBJECT(parts.get()));
    }
    return orEmpty(OwnedText(g_mime_object_to_string(GMIME_OBJECT(message.get()), nullptr)).get());
}

std::optional<Letter> parse(const std::string& text, bool isWhole) {
    start();
    const std::string content = withQuotedWords(text);
    const Owned<GMimeStream> stream(g_mime_stream_mem_new_with_buffer(content.data(), content.size()));
    const Owned<GMimeParser> parser(g_mime_parser_new_with_stream(stream.get()));
    const Owned<GMimeMessage> message(g_mime_parser_construct_message(parser.get(), nullptr));
    if (!message) return {};
    const auto header = [&](const char* name) {
        return orEmpty(g_mime_object_get_header(GMIME_OBJECT(message.get()), name));
    };

    Letter letter;
    letter.subject = orEmpty(g_mime_message_get_subject(message.get()));
    letter.type = header(header_type);
    letter.conversation = header(header_conversation);
    // A letter without the header is known by its message id instead.
    if (letter.conversation.empty()) letter.conversation = orEmpty(g_mime_message_get_message_id(message.get()));
    letter.wantsReceipt = !header(header_receipt).empty();
    // Taken from the Date header, in local time; without one the field stays empty. The date
    // belongs to the message, while the converted one is ours to release.
    if (GDateTime* date = g_mime_message_get_date(message.get()))
        if (GDateTime* local = g_date_time_to_local(date)) {
            letter.received = orEmpty(OwnedText(g_date_time_format(local, "%Y/%m/%d %H:%M")).get());
            g_date_time_unref(local);
        }
    std::vector<Person> from;
    readPeople(g_mime_message_get_from(message.get()), mapi_originator, from);
    if (!from.empty()) letter.originator = from[0];
    readPeople(g_mime_message_get_to(message.get()), mapi_to, letter.recipients);
    readPeople(g_mime_message_get_cc(message.get()), mapi_copy, letter.recipients);
    readPeople(g_mime_message_get_bcc(message.get()), mapi_blind_copy, letter.recipients);
    if (!isWhole) return letter;

    Body body;
    body.read(g_mime_message_get_mime_part(message.get()));
    // First to bare "\n", then to "\r\n". In a single step, a break that was "\r\n" already would
    // become "\r\r\n".
    letter.text = replaced(replaced(body.text(), "\r\n", "\n"), "\n", "\r\n");
    for (GMimeObject* each : body.files)
        letter.files.push_back(
            {fileName(each), contentOf(each), "", numberIn(each, "x-kind", 0), numberIn(each, "x-position", ~0u)});
    return letter;
}

std::optional<Person> personIn(const std::string& text) {
    start();
    if (namesSeveral(text)) return {};
    const Owned<InternetAddressList> list(internet_address_list_parse(nullptr, text.c_str()));
    std::vector<Person> people;
    readPeople(list.get(), mapi_to, people);
    // Exactly one person has to come out. Several give nothing, just as none does, so a message
    // can't go to only the first of those that were meant.
    if (people.size() != 1 || !isAddress(people[0].address)) return {};
    return people[0];
}

// No "@" is asked for, so a login name passes. The first sign must be a letter, a digit, "_" or a
// byte above ASCII, which rules out a leading "-" or ".". As "/" and a second "@" are allowed, two
// addresses with a slash between them pass, which is why `personIn` asks `namesSeveral` first.
bool isAddress(const std::string& address) {
    const auto isLetter = [](char each) { return g_ascii_isalnum(each) || each == '_' || each & 0x80; };
    return !address.empty() && address.size() <= 320 && isLetter(address[0]) &&
           std::ranges::all_of(address,
                               [&](char each) { return isLetter(each) || strchr(".!#$%&'*+-/=?^`{}~@", each); });
}

}   // namespace mail
