#include "connection_string.h"

#include "connection.h"
#include "foundation/text/names.h"
#include "platform/blanks.h"

namespace odbc {

namespace {

// Calls `see(name, value)` for each field until that is true.
template <class See>
bool findField(std::string_view text, See see) {
    while (!text.empty()) {
        const std::string_view field = text.substr(0, text.find(';'));
        text.remove_prefix(std::min(field.size() + 1, text.size()));
        const size_t sign = std::min(field.find('='), field.size());
        if (!platform::trimmed(field).empty() && see(platform::trimmed(field.substr(0, sign)),
                                                     platform::trimmed(field.substr(std::min(sign + 1, field.size())))))
            return true;
    }
    return false;
}

// Whether the machine (`SQL_FETCH_FIRST_SYSTEM`) or the person has a data source of that name.
bool hasSource(SQLHENV environment, SQLUSMALLINT whose, std::string_view name) {
    SQLCHAR found[256], description[256];
    SQLSMALLINT length = 0, descriptionLength = 0;
    while (SQL_SUCCEEDED(SQLDataSources(environment, whose, found, sizeof found, &length, description,
                                        sizeof description, &descriptionLength))) {
        if (text::isSameName(reinterpret_cast<char*>(found), name)) return true;
        whose = SQL_FETCH_NEXT;
    }
    return false;
}

}   // namespace

ConnectionString::ConnectionString(const DBI_TRANS_BLOCK& block, SQLHENV environment) {
    constexpr size_t usual_length = 1000;   // so no piece of a password stays behind when it grows
    text_.reserve(usual_length);
    text_ += optionOf(block, "ConnectString");
    if (text_.empty()) addField("DSN", block.database);
    if (text_.empty()) refuse("Neither a database nor a ConnectString in DBParm tells what to connect to");
    while (text_.ends_with(';') || text_.ends_with(' ')) text_.pop_back();
    if (!has("UID")) addField("UID", block.user);
    if (!has("PWD")) addField("PWD", block.password);
    if (block.loginFlags & login_secured) checkSecured(environment);
}

bool ConnectionString::has(std::string_view name) const {
    return findField(text_, [&](std::string_view each, std::string_view) { return text::isSameName(each, name); });
}

std::string_view ConnectionString::value(std::string_view name) const {
    std::string_view found;
    findField(text_, [&](std::string_view each, std::string_view value) {
        return text::isSameName(each, name) && (found = value, true);
    });
    return found;
}

void ConnectionString::add(std::string_view setting) {
    text_.append(text_.empty() || text_.ends_with(';') ? "" : ";").append(setting);
}

std::string ConnectionString::take(std::string_view name) {
    std::string taken(value(name));
    for (size_t begin = 0; begin < text_.size();) {
        const size_t end = std::min(text_.find(';', begin), text_.size() - 1) + 1;
        const std::string_view field = std::string_view(text_).substr(begin, end - begin);
        if (text::isSameName(platform::trimmed(field.substr(0, field.find('='))), name))
            text_.erase(begin, end - begin);
        else
            begin = end;
    }
    return taken;
}

// Drivers differ in how they read quotes there, so what would need them is refused.
void ConnectionString::addField(const char* name, const char* value) {
    if (!value || !*value) return;
    if (std::string_view(value).find_first_of(";{}") != std::string_view::npos)
        refuse(std::string("The connection's ") + name + " can't have a semicolon or a brace");
    add(name);
    text_.append("=").append(value);
}

void ConnectionString::checkSecured(SQLHENV environment) const {
    const bool hasMore = findField(text_, [&](std::string_view name, std::string_view value) {
        // Where the person has a source of the same name, that would be taken.
        if (text::isSameName(name, "DSN"))
            return !hasSource(environment, SQL_FETCH_FIRST_SYSTEM, value) ||
                   hasSource(environment, SQL_FETCH_FIRST_USER, value);
        return !text::isSameName(name, "UID") && !text::isSameName(name, "PWD");
    });
    if (hasMore || !has("DSN") || text_.find_first_of("{}") != std::string::npos)
        refuse("A secured session names a data source of the machine (DSN), UID and PWD, and nothing else");
}

}   // namespace odbc
