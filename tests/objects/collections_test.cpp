// Vectors, lists, dictionaries and their enumerators.

#include <gtest/gtest.h>

#include "fixture.h"
#include "platform/testing.h"

using namespace objects;

namespace {

std::string read(IUnknown* object) {
    return read(query<IString>(object));
}

// The texts that are left in an enumerator, with a blank between them.
std::string rest(const Counted<IUnknownEnumerator>& enumerator) {
    std::string all;
    Counted<IUnknown> next;
    while (enumerator && enumerator->Next(1, next.out(), nullptr) == S_OK)
        all += (all.empty() ? "" : " ") + read(next.get());
    return all;
}

std::string elements(IEnumerable* list) {
    Counted<IUnknownEnumerator> enumerator;
    list->GetEnumerator(enumerator.out());
    return rest(enumerator);
}

template <class Dictionary>
std::string keys(Dictionary* dictionary) {
    Counted<IUnknownEnumerator> enumerator;
    dictionary->GetKeys(enumerator.out());
    return rest(enumerator);
}

}   // namespace

TEST(Vector, GrowsAndKeepsItsElements) {
    auto x = text("x"), y = text("y");
    IUnknown* both[] = {x.get(), y.get()};
    Counted<IDynamicVector> vector;
    Counted<IUnknown> element;
    uint32_t size = 0;
    ASSERT_EQ(CreateDynamicVectorFromArray(both, 2, 0, vector.out()), S_OK);
    EXPECT_EQ(vector->SetSize(5), S_OK);
    EXPECT_EQ(vector->GetAt(1, element.out()), S_OK);
    EXPECT_EQ(element.get(), y.get());
    EXPECT_EQ(vector->GetAt(4, element.out()), vector_slot_empty);
    EXPECT_FALSE(element);
    EXPECT_EQ(vector->GetAt(5, element.out()), E_INVALIDARG);
    EXPECT_EQ(vector->SetAt(7, x.get()), S_OK);
    EXPECT_EQ(vector->GetSize(&size), S_OK);
    EXPECT_EQ(size, 8u);
    EXPECT_EQ(vector->SetAt(UINT32_MAX, x.get()), E_OUTOFMEMORY);
    EXPECT_EQ(vector->SetSize(0x40000001), E_OUTOFMEMORY);   // whose slots would wrap to four bytes

    Counted<IDynamicVector> clone;
    ASSERT_EQ(vector->Clone(clone.out()), S_OK);
    EXPECT_EQ(clone->GetAt(7, element.out()), S_OK);
    EXPECT_EQ(element.get(), x.get());
}

TEST(Enumerator, GivesWhatIsLeft) {
    auto a = text("a"), b = text("b"), c = text("c");
    IUnknown* all[] = {a.get(), b.get(), c.get()};
    IUnknown* given[5] = {};
    uint32_t fetched = 0;
    Counted<IUnknownEnumerator> enumerator, clone;
    ASSERT_EQ(CreateEnumUnknown(all, 3, 0, enumerator.out()), S_OK);
    EXPECT_EQ(enumerator->Next(5, given, nullptr), E_INVALIDARG);
    EXPECT_EQ(enumerator->Next(5, given, &fetched), S_OK);
    EXPECT_EQ(fetched, 3u);
    EXPECT_EQ(given[2], c.get());
    for (uint32_t i = 0; i < fetched; ++i) given[i]->Release();
    EXPECT_EQ(enumerator->Next(1, given, nullptr), S_FALSE);

    enumerator->Reset();
    EXPECT_EQ(enumerator->Skip(1), S_OK);
    EXPECT_EQ(enumerator->Clone(clone.out()), S_OK);
    EXPECT_EQ(enumerator->Skip(UINT32_MAX), S_FALSE);
    EXPECT_EQ(rest(enumerator), "");
    EXPECT_EQ(rest(clone), "b c");
}

TEST(List, KeepsItsOrderThroughChanges) {
    auto a = text("a"), b = text("b"), c = text("c"), d = text("d");
    IUnknown* three[] = {a.get(), b.get(), c.get()};
    struct {
        std::function<HRESULT(IEnumerable*, IUnknown**)> operation;
        HRESULT result;
        const char *given, *left;
    } cases[] = {
        {[&](auto* l, auto** out) { return l->RemoveNext(a.get(), out); }, S_OK, "b", "a c"},
        {[&](auto* l, auto** out) { return l->RemoveNext(c.get(), out); }, E_FAIL, "(none)", "a b c"},
        {[&](auto* l, auto** out) { return l->RemovePrevious(c.get(), out); }, S_OK, "b", "a c"},
        {[&](auto* l, auto** out) { return l->RemovePrevious(d.get(), out); }, E_FAIL, "(none)", "a b c"},
        {[&](auto* l, auto** out) { return l->AddTail(a.get()) | l->RemoveNext(c.get(), out); }, S_OK, "a", "a b c"},
        {[&](auto* l, auto** out) { return l->RemoveHead(out); }, S_OK, "a", "b c"},
        {[&](auto* l, auto** out) { return l->RemoveTail(out); }, S_OK, "c", "a b"},
        {[&](auto* l, auto**) { return l->InsertAfter(c.get(), d.get()); }, S_OK, "(none)", "a b c d"},
        {[&](auto* l, auto**) { return l->InsertBefore(a.get(), d.get()); }, S_OK, "(none)", "d a b c"},
        {[&](auto* l, auto**) { return l->InsertBefore(d.get(), d.get()); }, E_FAIL, "(none)", "a b c"},
        {[&](auto* l, auto**) { return l->Remove(d.get()); }, E_FAIL, "(none)", "a b c"},
        {[&](auto* l, auto**) { return l->Clear() | l->Remove(d.get()); }, S_OK, "(none)", ""},
        {[&](auto* l, auto** out) { return l->Clear() | l->RemoveHead(out); }, E_FAIL, "(none)", ""},
        {[&](auto* l, auto**) { return l->Clear() | l->AddHead(d.get()); }, S_OK, "(none)", "d"},
    };
    for (auto& row : cases) {
        Counted<IEnumerable> list, clone;
        Counted<IUnknown> given;
        int32_t empty = 9;
        ASSERT_EQ(CreateListFromArray(three, 3, list.out()), S_OK);
        EXPECT_EQ(row.operation(list.get(), given.out()), row.result) << row.left;
        EXPECT_EQ(read(given.get()), row.given) << row.left;
        EXPECT_EQ(elements(list.get()), row.left);
        ASSERT_EQ(list->Clone(clone.out()), S_OK);
        EXPECT_EQ(elements(clone.get()), row.left);
        EXPECT_EQ(clone->IsEmpty(&empty), S_OK);
        EXPECT_EQ(empty, *row.left == 0);
    }
}

TEST(Collections, SurviveElementsThatChangeThemAtTheirEnd) {
    Counted<IEnumerable> list;
    Counted<IStringDictionary> dictionary;
    ASSERT_EQ(CreateList(list.out()), S_OK);
    ASSERT_EQ(CreateStringDictionary(dictionary.out()), S_OK);
    auto other = probe(), key = probe();
    std::function<void()> changeList = [&] { list->Remove(other.get()); };
    std::function<void()> changeDictionary = [&] { dictionary->RemoveAll(text("k").get()); };
    list->AddTail(other.get());
    list->AddTail(probe(&changeList).get());
    dictionary->Add(text("k").get(), probe(&changeDictionary).get());
    dictionary->Add(text("k").get(), other.get());
    EXPECT_EQ(list->Clear(), S_OK);
    EXPECT_EQ(dictionary->Clear(), S_OK);
    uint32_t count = 9;
    EXPECT_EQ(dictionary->GetCount(&count), S_OK);
    EXPECT_EQ(count, 0u);

    Counted<IDynamicVector> vector;
    IDynamicVector* ending = nullptr;
    std::function<void()> askVector = [&] {
        Counted<IUnknown> first;
        EXPECT_EQ(ending->GetAt(0, first.out()), E_INVALIDARG);
    };
    ASSERT_EQ(CreateDynamicVector(vector.out()), S_OK);
    vector->SetAt(0, probe().get());
    vector->SetAt(1, probe(&askVector).get());
    ending = vector.get();
    vector = {};
    EXPECT_EQ(Probe::alive, 2);
}

TEST(Dictionary, FindsByItsRuleOfCase) {
    for (uint32_t flags : {0u, dictionary_ignores_case}) {
        Counted<IStringDictionary> dictionary;
        Counted<IUnknown> found;
        ASSERT_EQ(CreateStringDictionaryWithFlags(101, flags, dictionary.out()), S_OK);
        EXPECT_EQ(dictionary->Add(text("A rather long Key, for once").get(), text("v").get()), S_OK);
        EXPECT_EQ(dictionary->LookupText("a rather LONG key, FOR ONCE", found.out()), flags ? S_OK : E_FAIL);
        EXPECT_EQ(dictionary->HasFlags(dictionary_ignores_case), flags ? S_OK : E_FAIL);
    }
}

// The middle of each key, from which it is hashed, lies within a character.
TEST(Dictionary, IgnoresTheCaseOfLettersBehindLongerCharacters) {
    Counted<IStringDictionary> dictionary;
    Counted<IUnknown> found;
    ASSERT_EQ(CreateStringDictionaryWithFlags(101, dictionary_ignores_case, dictionary.out()), S_OK);
    for (auto [added, asked] :
         {std::pair("üüK", "üük"), std::pair("eleven  11üKey or more", "ELEVEN  11ükEY OR MORE")}) {
        EXPECT_EQ(dictionary->Add(text(added).get(), text("v").get()), S_OK);
        EXPECT_EQ(dictionary->LookupText(asked, found.out()), S_OK) << asked;
    }
}

TEST(Dictionary, KeepsEntriesOfOneKeyBesideEachOther) {
    auto first = text("1"), second = text("2"), key = text("k");
    Counted<IStringDictionary> dictionary;
    Counted<IUnknown> found;
    Counted<IUnknownEnumerator> all;
    ASSERT_EQ(CreateStringDictionary(dictionary.out()), S_OK);
    EXPECT_EQ(dictionary->LookupAll(key.get(), all.out()), E_FAIL);
    dictionary->Add(key.get(), first.get());
    dictionary->Add(key.get(), second.get());
    EXPECT_EQ(dictionary->Lookup(key.get(), found.out()), S_OK);
    EXPECT_EQ(found.get(), first.get());
    EXPECT_EQ(dictionary->LookupAll(key.get(), all.out()), S_OK);
    EXPECT_EQ(rest(all), "1 2");
    EXPECT_EQ(dictionary->Remove(key.get(), second.get()), S_OK);
    EXPECT_EQ(dictionary->Remove(key.get(), second.get()), E_FAIL);
    dictionary->Add(key.get(), second.get());
    EXPECT_EQ(dictionary->RemoveAll(key.get()), S_OK);
    EXPECT_EQ(dictionary->RemoveAll(key.get()), E_FAIL);
    EXPECT_EQ(dictionary->Lookup(key.get(), found.out()), E_FAIL);
}

// The order is that of saved files.
TEST(Dictionary, EnumeratesBucketByBucket) {
    struct {
        uint32_t size;
        const char* expected;
    } numbers[] = {
        {8, "18 9 1 8"},   // 9 buckets
        {1, "8 1 18 9"},   // 1 bucket
        {0, "8 1 18 9"},
        {5, "18 1 8 9"},   // 6 buckets
    };
    for (auto& row : numbers) {
        Counted<IDictionary> dictionary, clone;
        ASSERT_EQ(CreateUlongDictionaryWithSize(row.size, dictionary.out()), S_OK);
        for (uint32_t key : {8u, 1u, 18u, 9u}) dictionary->Add(key, text("v").get());
        EXPECT_EQ(keys(dictionary.get()), row.expected) << row.size;
        ASSERT_EQ(dictionary->Clone(clone.out()), S_OK);
        EXPECT_EQ(keys(clone.get()), row.expected) << row.size;
    }

    // 121 buckets; the sum of the bytes from the middle on decides.
    Counted<IStringDictionary> dictionary;
    ASSERT_EQ(CreateStringDictionary(dictionary.out()), S_OK);
    const char* added[] = {
        "zy",                       // y 121: bucket 0
        "abcd",                     // c + d = 199: bucket 78
        "",                         // 0
        "-----------!!!!!!!!!!~",   // 22 bytes: ten from the twelfth on, 330: bucket 88
        "----------!!!!!!!!!!~",    // 21 bytes: eleven from the eleventh on, 456: bucket 93
        "x",                        // x 120: bucket 120
    };
    for (const char* key : added) dictionary->Add(text(key).get(), text("v").get());
    EXPECT_EQ(keys(dictionary.get()), "zy  abcd -----------!!!!!!!!!!~ ----------!!!!!!!!!!~ x");
}

TEST(Dictionary, HasOneFaceForEachKindOfKey) {
    Counted<IStringDictionary> texts;
    Counted<IUnknown> found;
    ASSERT_EQ(CreateStringDictionaryWithSize(1, texts.out()), S_OK);
    Counted<IDictionary> numbers = query<IDictionary>(texts.get());
    numbers->Add(0, text("number").get());
    texts->Add(text("").get(), text("text").get());
    numbers->Add(UINT32_MAX, text("last").get());
    EXPECT_EQ(texts->LookupText("", found.out()), S_OK);
    EXPECT_EQ(read(found.get()), "text");
    EXPECT_EQ(texts->LookupText("0", found.out()), E_FAIL);
    EXPECT_EQ(numbers->Lookup(0, found.out()), S_OK);
    EXPECT_EQ(read(found.get()), "number");
    EXPECT_EQ(keys(texts.get()), "0  4294967295");
}
