#include "foundation/files/urldict.h"

#include <gtest/gtest.h>

#include <map>

#include "../../objects/fixture.h"

using namespace objects;

namespace {

using Parts = std::map<std::string, std::string>;

HRESULT parse(const char* url, Parts* out) {
    Counted<IStringDictionary> dictionary;
    HRESULT result = StringDictionaryFromURL(text(url).get(), dictionary.out());
    if (result < 0) return result;
    Counted<IUnknownEnumerator> names, values;
    dictionary->GetKeys(names.out());
    dictionary->GetValues(values.out());
    Counted<IUnknown> name, value;
    while (names->Next(1, name.out(), nullptr) == S_OK && values->Next(1, value.out(), nullptr) == S_OK)
        EXPECT_TRUE(out->emplace(read(query<IString>(name.get())), read(query<IString>(value.get()))).second) << url;
    return result;
}

std::string build(const Parts& parts) {
    Counted<IStringDictionary> dictionary;
    CreateStringDictionary(dictionary.out());
    for (const auto& [name, value] : parts) dictionary->Add(text(name.c_str()).get(), text(value.c_str()).get());
    Counted<IString> url;
    EXPECT_EQ(URLFromStringDictionary(dictionary.get(), url.out()), S_OK);
    return read(url);
}

}   // namespace

TEST(UrlDictionary, ReadsAndBuildsTheSameUrl) {
    struct {
        const char* url;
        Parts parts;
    } cases[] = {
        {"iiop://h:2000", {{"service", "iiop"}, {"host", "h"}, {"port", "2000"}}},
        {"service://host", {{"service", "service"}, {"host", "host"}}},
        {"iiop://u:p@h/C|/dir/f?b",
         {{"service", "iiop"}, {"user", "u"}, {"password", "p"}, {"host", "h"}, {"path", "C:\\dir\\f"}, {"b", ""}}},
        {"x://u%2f%40:%3a%25@a%20b?q+%2b=1/2+%3d%26%fc",
         {{"service", "x"}, {"user", "u/@"}, {"password", ":%"}, {"host", "a b"}, {"q +", "1/2 =&\xFC"}}},
    };
    for (const auto& [url, expected] : cases) {
        Parts parts;
        EXPECT_EQ(parse(url, &parts), S_OK) << url;
        EXPECT_EQ(parts, expected) << url;
        EXPECT_EQ(build(expected), url);
    }
}

TEST(UrlDictionary, ReadsWhatPeopleWrite) {
    struct {
        const char* url;
        Parts parts;   // besides the service
    } cases[] = {
        {"s:h", {{"host", "h"}}},
        {"s://h?a=1&b&a=2?c=&&=x", {{"host", "h"}, {"a", "2"}, {"b", ""}, {"c", ""}}},
        {"s://u:p:q@h", {{"user", "u"}, {"password", "p:q"}, {"host", "h"}}},
        {"s://h/a%4z?b=5%&c=5%4", {{"host", "h"}, {"path", "a\x04"}, {"b", "5%"}, {"c", "5%4"}}},
        {"s://h:2000?host=evil&port=1&user=u", {{"host", "h"}, {"port", "2000"}, {"user", "u"}}},
        {"s://h/x?m=a@b.c", {{"host", "h"}, {"path", "x"}, {"m", "a@b.c"}}},
    };
    for (auto& [url, expected] : cases) {
        Parts parts;
        expected["service"] = "s";
        EXPECT_EQ(parse(url, &parts), S_OK) << url;
        EXPECT_EQ(parts, expected) << url;
    }
}

TEST(UrlDictionary, RefusesWhatNamesNoTarget) {
    for (const char* url : {"", "host", "://host", "a/b:c", "s://good.example%00.bad.example", "s://h?a%zz=1"}) {
        Parts parts;
        EXPECT_EQ(parse(url, &parts), E_FAIL) << url;
    }
    Counted<IStringDictionary> dictionary;
    EXPECT_EQ(StringDictionaryFromURL(nullptr, dictionary.out()), E_INVALIDARG);
}
