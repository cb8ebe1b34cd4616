// Strings, string buffers and blobs.

#include <gtest/gtest.h>

#include "fixture.h"
#include "velmorandine/utilities.h"

using namespace objects;

namespace {

Counted<IStringBuffer> buffer(const char* characters) {
    Counted<IStringBuffer> made;
    CreateStringBufferFromLPTSTR(characters, made.out());
    return made;
}

std::string bytesOf(IReadableString* readable) {
    Counted<IBlob> blob;
    uint8_t* data = nullptr;
    int32_t length = 0;
    if (readable->GetBytes(blob.out()) != S_OK) return "(failed)";
    blob->GetData(&data);
    blob->GetLength(&length);
    return {reinterpret_cast<char*>(data), static_cast<size_t>(length)};
}

}   // namespace

TEST(StringObject, OperationsGiveNewTexts) {
    struct {
        const char* where;
        const char* from;
        std::function<HRESULT(IString*, IString**)> operation;
        HRESULT result;
        const char* expected;
    } cases[] = {
        {"rest", "abc", [](auto* s, auto** out) { return s->Substring(1, 100, out); }, S_OK, "bc"},
        {"behind the NUL", "abc", [](auto* s, auto** out) { return s->Substring(4, 1, out); }, S_OK, ""},
        {"outside", "abc", [](auto* s, auto** out) { return s->Substring(5, 0, out); }, E_INVALIDARG, "(none)"},
        {"huge count", "abc", [](auto* s, auto** out) { return s->Substring(2, UINT32_MAX, out); }, S_OK, "c"},
        {"trim both", "xxaxx", [](auto* s, auto** out) { return s->Trim('x', 0, out); }, S_OK, "a"},
        {"trim start", "xxaxx", [](auto* s, auto** out) { return s->Trim('x', -1, out); }, S_OK, "axx"},
        {"trim end", "xxaxx", [](auto* s, auto** out) { return s->Trim('x', 1, out); }, S_OK, "xxa"},
        {"trim neither", "xxaxx", [](auto* s, auto** out) { return s->Trim('x', 7, out); }, S_OK, "xxaxx"},
        {"trim all", "xxx", [](auto* s, auto** out) { return s->Trim('x', 0, out); }, S_OK, ""},
        {"upper", "aBc1", [](auto* s, auto** out) { return s->ToUpper(out); }, S_OK, "ABC1"},
        {"lower", "aBc1", [](auto* s, auto** out) { return s->ToLower(out); }, S_OK, "abc1"},
        {"concat", "ab", [](auto* s, auto** out) { return s->Concat(s, out); }, S_OK, "abab"},
        {"concat none", "ab", [](auto* s, auto** out) { return s->Concat(text(nullptr).get(), out); }, S_OK, "ab"},
        {"concat null", "ab", [](auto* s, auto** out) { return s->Concat(nullptr, out); }, E_INVALIDARG, "(none)"},
        {"none trimmed", nullptr, [](auto* s, auto** out) { return s->Trim('x', 0, out); }, S_OK, ""},
        {"none in upper case", nullptr, [](auto* s, auto** out) { return s->ToUpper(out); }, S_OK, ""},
        {"part of none", nullptr, [](auto* s, auto** out) { return s->Substring(0, 5, out); }, S_OK, ""},
    };
    for (auto& row : cases) {
        Counted<IString> result;
        EXPECT_EQ(row.operation(text(row.from).get(), result.out()), row.result) << row.where;
        EXPECT_EQ(read(result), row.expected) << row.where;
    }
}

TEST(StringObject, ComparesAndFinds) {
    int32_t found = 9;
    auto abcb = text("abcb"), b = text("b"), none = text(nullptr);
    EXPECT_EQ(abcb->Find(0, b.get(), &found), S_OK);
    EXPECT_EQ(found, 1);
    EXPECT_EQ(abcb->Find(2, b.get(), &found), S_OK);
    EXPECT_EQ(found, 3);
    EXPECT_EQ(abcb->Find(0, text("x").get(), &found), E_FAIL);
    EXPECT_EQ(found, 0);
    EXPECT_EQ(abcb->Find(5, b.get(), &found), E_INVALIDARG);
    EXPECT_EQ(none->Find(0, b.get(), &found), E_FAIL);

    int32_t order = 9;
    EXPECT_EQ(text("a")->Compare(text("B").get(), &order), S_OK);
    EXPECT_EQ(order, 1);
    EXPECT_EQ(text("a")->CompareNoCase(text("B").get(), &order), S_OK);
    EXPECT_EQ(order, -1);
    EXPECT_EQ(text("a")->Compare(text("ä").get(), &order), S_OK);
    EXPECT_EQ(order, -1);
    EXPECT_EQ(none->Compare(text("").get(), &order), S_OK);
    EXPECT_EQ(order, 0);
}

TEST(StringObject, CountsItsNul) {
    for (auto [characters, length] : {std::pair("", 1), {"abc", 4}, {static_cast<const char*>(nullptr), 1}}) {
        auto string = text(characters);
        int32_t counted = 0;
        uint8_t last = 9;
        EXPECT_EQ(string->GetLength(&counted), S_OK);
        EXPECT_EQ(counted, length);
        EXPECT_EQ(string->GetCharAt(length - 1, &last), S_OK);
        EXPECT_EQ(last, 0);
        EXPECT_EQ(string->GetCharAt(length, &last), E_INVALIDARG);
        EXPECT_EQ(bytesOf(query<IReadableString>(string.get()).get()),
                  std::string(characters ? characters : "", length));
    }
}

TEST(CountedObject, SharesOneCountAmongItsInterfaces) {
    auto string = text("abc");
    Counted<IReadableString> readable = query<IReadableString>(string.get());
    EXPECT_EQ(readable->AddRef(), 3u);
    EXPECT_EQ(string->Release(), 2u);
    EXPECT_EQ(query<IString>(readable.get()).get(), string.get());
    void* other = &string;
    EXPECT_EQ(string->QueryInterface(IID_IBlob, &other), E_NOINTERFACE);
    EXPECT_EQ(other, nullptr);
}

TEST(StringBuffer, ChangesInPlace) {
    struct {
        const char* from;
        std::function<HRESULT(IStringBuffer*)> operation;
        HRESULT result;
        const char* expected;
    } cases[] = {
        {"abc", [](auto* b) { return b->Insert(1, text("XY").get()); }, S_OK, "aXYbc"},
        {"abc", [](auto* b) { return b->Insert(3, text("XY").get()); }, S_OK, "abcXY"},
        {"abc", [](auto* b) { return b->Insert(4, text("XY").get()); }, E_INVALIDARG, "abc"},
        {"abcdef", [](auto* b) { return b->Delete(2, 10); }, S_OK, "ab"},
        {"abcdef", [](auto* b) { return b->Delete(2, UINT32_MAX); }, S_OK, "ab"},
        {"abcdef", [](auto* b) { return b->Replace(1, 2, text("Z").get()); }, S_OK, "aZdef"},
        {"  ab ", [](auto* b) { return b->Trim(' ', 0) | b->Append(text("c").get()); }, S_OK, "abc"},
        {"abc", [](auto* b) { return b->SetCharAt(2, 'X'); }, S_OK, "abX"},
        {"abc", [](auto* b) { return b->SetCharAt(3, 'X'); }, E_INVALIDARG, "abc"},
        {"aBc", [](auto* b) { return b->ToUpper(); }, S_OK, "ABC"},
        {"abc", [](auto* b) { return b->Assign(text("longer than before").get()); }, S_OK, "longer than before"},
        {"abc", [](auto* b) { return b->SetText(nullptr); }, E_INVALIDARG, "abc"},
        {"abcdef",
         [](auto* b) {
             const char* own;
             b->GetText(&own);
             return b->SetText(own + 3);
         },
         S_OK, "def"},
    };
    for (auto& row : cases) {
        auto changed = buffer(row.from);
        int32_t length = 0;
        EXPECT_EQ(row.operation(changed.get()), row.result) << row.expected;
        EXPECT_EQ(printed(changed.get()), row.expected);
        EXPECT_EQ(changed->GetLength(&length), S_OK);
        EXPECT_EQ(length, static_cast<int32_t>(strlen(row.expected)) + 1);
    }
}

TEST(StringBuffer, ClonesStandAlone) {
    auto first = buffer("abc");
    Counted<IStringBuffer> second;
    ASSERT_EQ(first->Clone(second.out()), S_OK);
    second->Append(text("d").get());
    int32_t order = 0;
    EXPECT_EQ(second->Compare(first.get(), &order), S_OK);
    EXPECT_EQ(order, 1);
    EXPECT_EQ(printed(first.get()), "abc");
}

TEST(Blob, CutsAndInserts) {
    Counted<IBlob> blob, made;
    int32_t length = 0;
    ASSERT_EQ(CreateBlobFromBytes("ab\0c", 4, blob.out()), S_OK);
    EXPECT_EQ(printed(blob.get()), "ab");

    EXPECT_EQ(blob->Mid(4, 10, made.out()), S_OK);
    EXPECT_EQ(made->GetLength(&length), S_OK);
    EXPECT_EQ(length, 0);
    uint8_t* data = reinterpret_cast<uint8_t*>(&length);
    EXPECT_EQ(made->GetData(&data), S_OK);
    EXPECT_EQ(data, nullptr);
    Counted<IBlob> same;
    EXPECT_EQ(blob->InsertBlob(2, made.get(), same.out()), S_OK);
    EXPECT_EQ(same->GetLength(&length), S_OK);
    EXPECT_EQ(length, 4);

    EXPECT_EQ(blob->Mid(5, 0, made.out()), E_INVALIDARG);
    EXPECT_EQ(blob->InsertBytes(0, "xy", 2, made.out()), S_OK);
    EXPECT_EQ(printed(made.get()), "xyab");
    EXPECT_EQ(blob->InsertBytes(5, "xy", 2, made.out()), E_INVALIDARG);
    EXPECT_EQ(blob->InsertBytes(1, "x", UINT32_MAX, made.out()), E_OUTOFMEMORY);
    EXPECT_FALSE(made);
}
