// Texts, bytes, dates, times, decimals and lists of the native interface.

#include <gtest/gtest.h>

#include "native/object.h"

using native::Counted;
using native::query;

namespace {

// The result owns its string, so a temporary one in an argument lives until the whole call is
// over. A null pointer is passed on and makes a null string, which differs from an empty one.
Counted<IKZIString> text(const char* characters) {
    Counted<IKZIString> made;
    CreateKZIString(characters, made.out());
    return made;
}
// Copies the characters, so the result stays as it was when the string changes later. A null
// string gets a text of its own, because std::string can't be made from a null pointer.
std::string read(const Counted<IKZIString>& string) {
    const char* characters = native::textOf(string.get());
    return characters ? characters : "(null)";
}

TEST(NativeObjects, CountReferencesAndAnswerIds) {
    IKZIString* string = nullptr;
    ASSERT_EQ(CreateKZIString("x", &string), 0);
    // Its own address serves as a mark that no query would give, so the test can tell that a
    // failed one left the pointer alone.
    void* found = &found;
    EXPECT_EQ(string->QueryInterface(IKZIBlob::id, &found), KZRESULT_FAIL);
    EXPECT_EQ(found, &found);
    EXPECT_EQ(string->QueryInterface(KZIObject::id, &found), 0);
    EXPECT_EQ(found, string);
    // Creation gave one reference and the successful query a second, so the first Release leaves 1
    // and the next one 0.
    EXPECT_EQ(string->Release(), 1);
    EXPECT_EQ(string->Release(), 0);
}

TEST(NativeObjects, WriteAndReadIds) {
    Counted<IKZIString> written;
    const KZIID one = {1, 0, 0, {}};
    EXPECT_EQ(KZUtil_StringForKZIID(&one, written.out()), 0);
    EXPECT_EQ(read(written), "{00000001-0000-0000-0000-000000000000}");
    KZIID found = {};
    // Spaces before the id, text after it and small letters are all accepted; written again, the
    // id has capitals only.
    EXPECT_EQ(KZUtil_KZIIDForString(text("  {4e1b7c20-93D5-4A6F-B208-5C71E63D0305} x").get(), &found), 0);
    EXPECT_EQ(KZUtil_StringForKZIID(&found, written.out()), 0);
    EXPECT_EQ(read(written), "{4E1B7C20-93D5-4A6F-B208-5C71E63D0305}");
    // Without the closing brace it is no id.
    EXPECT_EQ(KZUtil_KZIIDForString(text("{4e1b7c20-93D5-4A6F-B208-5C71E63D0305").get(), &found), KZRESULT_FAIL);

    // Each entry keeps its file name and gets the new directory, whether its own was written with
    // backslashes or slashes. A name without an extension ends in a dot.
    const std::pair<const char*, const char*> lists[] = {{"c:\\a\\x.kzl;d:\\b\\y.kzd", "e:\\n\\x.kzl;e:\\n\\y.kzd"},
                                                         {"/a/x.kzl", "e:\\n\\x.kzl"},
                                                         {"name", "e:\\n\\name."}};
    for (const auto& [list, expected] : lists) {
        EXPECT_EQ(KZUtil_ReplaceLibraryPathsIn(text(list).get(), text("e:\\n").get(), written.out()), 0);
        EXPECT_EQ(read(written), expected);
    }
}

TEST(NativeObjects, ChangeTexts) {
    const auto string = text("abcdef");
    Counted<IKZIString> part;
    // The second number is the end, not a length: 1 to 4 takes the places 1, 2 and 3. An end equal
    // to the length, as 6 is below, is refused.
    EXPECT_EQ(string->Substring(1, 4, part.out()), 0);
    EXPECT_EQ(read(part), "bcd");
    EXPECT_EQ(string->Substring(0, 6, part.out()), KZRESULT_FAIL);
    EXPECT_EQ(string->Insert(3, text("X").get()), 0);
    // The text has 7 characters by now, so 7 is the place just behind the last one, and Insert
    // doesn't take it.
    EXPECT_EQ(string->Insert(7, text("X").get()), KZRESULT_FAIL);
    // Source and target are the same object, so the length to copy has to be settled before the
    // text grows. A null argument, as in the next call, changes nothing.
    EXPECT_EQ(string->Append(string.get()), 0);
    EXPECT_EQ(string->Append(nullptr), 0);
    EXPECT_EQ(read(string), "abcXdefabcXdef");
    // The 14 characters become 28 and then 56, so the text has to be read correctly even while its
    // own storage is replaced.
    for (int i = 0; i < 2; ++i) EXPECT_EQ(string->Append(string.get()), 0);   // a long one lies elsewhere
    EXPECT_EQ(read(string), "abcXdefabcXdefabcXdefabcXdefabcXdefabcXdefabcXdefabcXdef");
    int32_t number = 0;
    EXPECT_EQ(text("abc")->Compare(text("abd").get(), &number), 0);
    EXPECT_EQ(number, -1);
    EXPECT_EQ(text(nullptr)->IsNull(&number), 0);
    EXPECT_EQ(number, 1);
    EXPECT_EQ(text("")->IsNull(&number), 0);
    EXPECT_EQ(number, 0);
}

TEST(NativeObjects, WalkThroughLists) {
    Counted<IKZIStringList> list;
    Counted<IKZIString> found;
    ASSERT_EQ(CreateKZIStringList(list.out()), 0);
    EXPECT_EQ(list->First(found.out()), KZRESULT_FAIL);
    const auto a = text("a"), b = text("b"), c = text("c");
    // The list is filled after First has failed on it, so an empty list is not spoilt by being
    // asked.
    for (const auto& one : {a, b, c}) list->Add(one.get());
    EXPECT_EQ(list->First(found.out()), 0);
    EXPECT_EQ(list->Next(found.out()), 0);
    // The cursor stood on b and now stands on c, which is why Prev finds a.
    EXPECT_EQ(list->Remove(b.get()), 0);   // the cursor goes to the next one
    EXPECT_EQ(list->Prev(found.out()), 0);
    EXPECT_EQ(read(found), "a");
    EXPECT_EQ(list->Prev(found.out()), KZRESULT_FAIL);
    EXPECT_EQ(list->Remove(b.get()), KZRESULT_FAIL);
    EXPECT_EQ(list->Last(found.out()), 0);
    EXPECT_EQ(list->Next(found.out()), KZRESULT_FAIL);
    EXPECT_FALSE(found);
}

TEST(NativeObjects, CopyBytes) {
    Counted<IKZIBlob> blob, part;
    uint8_t* data = nullptr;
    ASSERT_EQ(CreateKZIBlob(3, nullptr, blob.out()), 0);
    ASSERT_EQ(CreateKZIBlob(2, "xy", part.out()), 0);
    // Two bytes from place 2 would end at 4 in a blob of 3. From place 1 they end at exactly 3,
    // which fits.
    EXPECT_EQ(blob->Write(2, part.get()), KZRESULT_FAIL);
    EXPECT_EQ(blob->Write(1, part.get()), 0);
    EXPECT_EQ(blob->GetData(&data), 0);
    EXPECT_EQ(std::memcmp(data, "\0xy", 4), 0);
    // In 32 bits 2 + 0xFFFFFFFF wraps round to 1, so a plain comparison of that sum with the size
    // would let this pass.
    EXPECT_EQ(blob->GetSubBlob(2, 0xFFFFFFFF, part.out()), KZRESULT_FAIL);
    EXPECT_EQ(CreateKZIBlob(-1, nullptr, blob.out()), KZRESULT_FAIL);
}

TEST(NativeObjects, ComputeWithDatesAndTimes) {
    Counted<IKZIDate> christmas, other;
    Counted<IKZITime> time, moved;
    Counted<IKZIString> name;
    int32_t number = 0;
    // Years count from 1900 and months from 0, so this is 24 December 2026. Ten days later is 3
    // January 2027, which lies in another month and year.
    CreateKZIDate(126, 11, 24, christmas.out());
    EXPECT_EQ(christmas->RelativeDate(10, other.out()), 0);
    EXPECT_EQ(christmas->Compare(other.get(), &number), 0);
    EXPECT_EQ(number, -1);
    EXPECT_EQ(other->DaysBetween(christmas.get(), &number), 0);
    EXPECT_EQ(number, 10);
    const auto form = query<IKZITextForm<IKZIDate>>(christmas.get());
    EXPECT_EQ(form->DayName(name.out()), 0);
    EXPECT_EQ(read(name), "Thursday");
    EXPECT_EQ(form->FromText(text("nonsense").get()), KZRESULT_FAIL);
    // The month comes first: this is 2 January, so the day is 2. The form changes the date that it
    // was asked from.
    EXPECT_EQ(form->FromText(text("1/2/2027").get()), 0);
    EXPECT_EQ(christmas->GetDay(&number), 0);
    EXPECT_EQ(number, 2);

    // A time stops at the ends of its day instead of going round: 23:59:00 and 120 seconds give
    // 23:59:59, and 0:01:00 less 100 seconds gives 0:00:00. The largest number must not overflow
    // on the way.
    const struct {
        int32_t hour, minute, seconds, expectedHour, expectedSecond;
    } cases[] = {{23, 59, 120, 23, 59}, {10, 0, -3600, 9, 0}, {0, 1, -100, 0, 0}, {0, 0, INT32_MAX, 23, 59}};
    for (const auto& one : cases) {
        CreateKZITime(one.hour, one.minute, 0, time.out());
        EXPECT_EQ(time->RelativeTime(one.seconds, moved.out()), 0);
        moved->GetHour(&number);
        EXPECT_EQ(number, one.expectedHour);
        moved->GetSecond(&number);
        EXPECT_EQ(number, one.expectedSecond);
    }

    // A date made from no runtime value is null. Joined with a time it counts as one in the year
    // 1900, and the call still succeeds.
    Counted<IKZIRawValue<IKZIDate>> nothing;
    Counted<IKZIDateTime> both;
    CreateKZIDateRuntime(nullptr, nothing.out());
    CreateKZITime(10, 30, 0, time.out());
    EXPECT_EQ(CreateKZIDateTime(query<IKZIDate>(nothing.get()).get(), time.get(), both.out()), 0);
    int16_t year = 0;
    EXPECT_EQ(both->GetDate(other.out()), 0);
    EXPECT_EQ(other->GetYear(&year), 0);
    EXPECT_EQ(year, 1900);
}

TEST(NativeObjects, ReadDecimals) {
    Counted<IKZIDecimal> decimal;
    CreateKZIDecimal(decimal.out());
    double value = 0;
    // A new decimal has no value yet, and that is an error rather than 0.
    EXPECT_EQ(decimal->GetDouble(&value), KZRESULT_FAIL);
    const auto form = query<IKZITextForm<IKZIDecimal>>(decimal.get());
    // Commas between digits are skipped. Text that is no number, or has too many digits like the
    // hundred ones, gives 0 while FromText still reports success.
    const std::pair<std::string, double> cases[] = {
        {"1,234.5", 1234.5}, {"abc", 0}, {std::string(100, '1'), 0}, {"-7", -7}};
    for (const auto& [written, expected] : cases) {
        EXPECT_EQ(form->FromText(text(written.c_str()).get()), 0);
        EXPECT_EQ(decimal->GetDouble(&value), 0);
        EXPECT_EQ(value, expected) << written;
    }
}

}   // namespace
