// The marshalling buffer: the bytes of each item, and readers that meet bytes which are wrong.

#include "foundation/marshalling/datablob.h"

#include <gtest/gtest.h>

#include <string>

#include "foundation/memory/skzheap.h"

namespace {

class DataBlobTest : public testing::Test {
protected:
    ~DataBlobTest() override {
        if (reader_) shmi_DataIter_Release(reader_);
        shmi_DataBlob_Release(blob_);
        kzstg_end(context_);
    }

    std::string hex() {
        std::string shown;
        DataIter* all = shmi_DataBlob_GetBlobIterator(blob_);
        uint8_t byte;
        while (shmi_DataIter_GetByte(all, &byte) == S_OK) {
            char digits[4];
            std::snprintf(digits, sizeof digits, "%02X ", byte);
            shown += digits;
        }
        shmi_DataIter_Release(all);
        return shown.substr(0, shown.size() - 1);
    }

    // Takes bytes in as a received message; the header is part of them.
    DataIter* received(const std::string& bytes) {
        shmi_DataBlob_DoingBlockWrite(blob_);
        std::copy(bytes.begin(), bytes.end(), shmi_DataBlob_GetBlockPointer(blob_, bytes.size()));
        EXPECT_EQ(shmi_DataBlob_Advance(blob_, bytes.size()), S_OK);
        return reader();
    }
    DataIter* reader() { return reader_ = shmi_DataBlob_GetDataIterator(blob_); }

    DataBlob* blob_ = shmi_CreateDataBlob();
    DataIter* reader_ = nullptr;
    STG_CONTEXT* context_ = kzstg_begin(0);
};

const std::string header{"\0\nMIBLOB\0\0", 10}, header_of_wide_text{"\0\nMIBLOB\0\1", 10};

constexpr SH_DEC minus_one_and_a_half{1, 2, {150, 0, 0, 0, 0}, 0};
constexpr SH_TIME last_second{1, 99, 11, 31, 23, 59, 58};

}   // namespace

TEST_F(DataBlobTest, WritesItemsInNetworkOrder) {
    struct {
        void (*write)(DataBlob* blob);
        const char* bytes;
    } cases[] = {
        {[](DataBlob*) {}, ""},
        {[](DataBlob* blob) { shmi_DataBlob_addBool(blob, 256); }, " 01"},
        {[](DataBlob* blob) { shmi_DataBlob_addShort(blob, -2); }, " FF FE"},
        {[](DataBlob* blob) { shmi_DataBlob_addULong(blob, 0x01020304); }, " 01 02 03 04"},
        {[](DataBlob* blob) { shmi_DataBlob_addFloat(blob, 0x3F800000); }, " 3F 80 00 00"},
        {[](DataBlob* blob) { shmi_DataBlob_addDouble(blob, 1.0); }, " 3F F0 00 00 00 00 00 00"},
        {[](DataBlob* blob) { shmi_DataBlob_addString(blob, "abc"); }, " 00 00 00 04 61 62 63 00"},
        {[](DataBlob* blob) { shmi_DataBlob_addString(blob, nullptr); }, " FF FF FF FF"},
        {[](DataBlob* blob) { shmi_DataBlob_addDecimal(blob, &minus_one_and_a_half); },
         " 00 01 00 02 00 96 00 00 00 00 00 00 00 00"},
        {[](DataBlob* blob) { shmi_DataBlob_addDateTime(blob, &last_second); }, " 00 00 00 01 00 63 0B 1F 17 3B 3A"},
    };
    std::string expected = "00 0A 4D 49 42 4C 4F 42 00 00";
    for (auto& each : cases) {
        each.write(blob_);
        EXPECT_EQ(hex(), expected += each.bytes);
    }
}

TEST_F(DataBlobTest, ReadsBackWhatWasWritten) {
    auto* bytes = static_cast<ShBlob*>(kzstg_alc(context_, 6, nullptr));
    bytes->length = 2;
    bytes->bytes[0] = 7;
    bytes->bytes[1] = 0;
    shmi_DataBlob_addShBlob(blob_, bytes);
    shmi_DataBlob_addString(blob_, "abc");
    shmi_DataBlob_addString(blob_, nullptr);
    shmi_DataBlob_addLong(blob_, -3);
    shmi_DataBlob_addDouble(blob_, -0.1);
    shmi_DataBlob_addDecimal(blob_, &minus_one_and_a_half);
    shmi_DataBlob_addDateTime(blob_, &last_second);
    shmi_DataBlob_addChar(blob_, 'x');

    ShBlob* blob;
    char character, *text, *null = &character;
    int32_t number;
    double real;
    SH_DEC decimal;
    SH_TIME time;
    reader();
    ASSERT_EQ(shmi_DataIter_GetShBlob(reader_, context_, nullptr, &blob), S_OK);
    EXPECT_EQ(std::string(blob->bytes, blob->bytes + blob->length), std::string("\7\0", 2));
    ASSERT_EQ(shmi_DataIter_GetString(reader_, nullptr, nullptr, &text), S_OK);
    EXPECT_STREQ(text, "abc");
    KzHeap_free(text);
    ASSERT_EQ(shmi_DataIter_GetString(reader_, context_, nullptr, &null), S_OK);
    EXPECT_EQ(null, nullptr);
    ASSERT_EQ(shmi_DataIter_GetLong(reader_, &number), S_OK);
    EXPECT_EQ(number, -3);
    ASSERT_EQ(shmi_DataIter_GetDouble(reader_, &real), S_OK);
    EXPECT_EQ(real, -0.1);
    ASSERT_EQ(shmi_DataIter_GetDecimal(reader_, &decimal), S_OK);
    EXPECT_EQ(std::memcmp(&decimal, &minus_one_and_a_half, sizeof decimal), 0);
    ASSERT_EQ(shmi_DataIter_GetDateTime(reader_, &time), S_OK);
    EXPECT_EQ(std::memcmp(&time, &last_second, date_time_item_size), 0);
    ASSERT_EQ(shmi_DataIter_GetChar(reader_, &character), S_OK);
    EXPECT_EQ(character, 'x');
    EXPECT_EQ(shmi_DataIter_GetChar(reader_, &character), blob_too_short);
}

TEST_F(DataBlobTest, GrowsWithZeros) {
    for (int i = 0; i < 1250; ++i) shmi_DataBlob_addULong(blob_, UINT32_MAX);
    EXPECT_EQ(shmi_DataBlob_GetSize(blob_), 5010u);
    uint8_t* rest = shmi_DataBlob_GetBlockPointer(blob_, 12288 - 5010);
    EXPECT_EQ(std::count(rest, rest + 12288 - 5010, 0), 12288 - 5010);
    EXPECT_EQ(shmi_DataBlob_GetSize(blob_), 12288u);
}

TEST_F(DataBlobTest, StaysAsItIsWhenItCannotGrow) {
    shmi_DataBlob_addByte(blob_, 5);
    std::string before = hex();
    ShBlob endless{UINT32_MAX - 2};
    shmi_DataBlob_addShBlob(blob_, &endless);
    EXPECT_EQ(shmi_DataBlob_Reserve(blob_, UINT32_MAX), 0);
    EXPECT_EQ(shmi_DataBlob_GetBlockPointer(blob_, UINT32_MAX - 4), nullptr);
    EXPECT_EQ(shmi_DataBlob_Advance(blob_, UINT32_MAX - 11), E_OUTOFMEMORY);
    EXPECT_EQ(hex(), before);
    shmi_DataBlob_addByte(blob_, 6);
    EXPECT_EQ(hex(), before + " 06");
}

TEST_F(DataBlobTest, ChecksLengthsThatItReads) {
    struct {
        std::string items;
        HRESULT result;
        uint32_t position;
        const char* text;
    } cases[] = {
        {{"\0\0\0\x8hello", 9}, blob_too_short, 14, nullptr},
        {{"\xFF\xFF\xFF\xFEhello", 9}, blob_too_short, 14, nullptr},
        {{"\0\0\0", 3}, blob_too_short, 10, nullptr},
        {{"\0\0\0\5hello", 9}, S_OK, 19, "hello"},   // without its NUL
        {{"\0\0\0\0", 4}, S_OK, 14, ""},
    };
    for (auto& each : cases) {
        SCOPED_TRACE(each.items);
        DataBlob* old = blob_;
        if (reader_) shmi_DataIter_Release(reader_);
        blob_ = shmi_CreateDataBlob();
        shmi_DataBlob_Release(old);
        received(header + each.items);
        char* text = nullptr;
        EXPECT_EQ(shmi_DataIter_GetString(reader_, context_, nullptr, &text), each.result);
        EXPECT_STREQ(text, each.text);
        EXPECT_EQ(shmi_DataIter_GetCurrentPosition(reader_), each.position);

        ShBlob* bytes = nullptr;
        shmi_DataIter_Reset(reader_);
        EXPECT_EQ(shmi_DataIter_GetShBlob(reader_, context_, nullptr, &bytes), each.result);
        EXPECT_EQ(bytes != nullptr, each.result == S_OK);
    }
}

TEST_F(DataBlobTest, RefusesCharactersOfWideText) {
    received(header_of_wide_text + "\2x");
    char character, *text;
    EXPECT_EQ(shmi_DataIter_GetChar(reader_, &character), blob_refuses_characters);
    EXPECT_EQ(shmi_DataIter_GetString(reader_, context_, nullptr, &text), blob_refuses_characters);
    int32_t truth = 7;
    EXPECT_EQ(shmi_DataIter_GetBool(reader_, &truth), S_OK);   // nothing was consumed
    EXPECT_EQ(truth, 0);
}

TEST_F(DataBlobTest, MovesOnlyInside) {
    received(header + "abcd");
    EXPECT_EQ(shmi_DataIter_MoveTo(reader_, 14), blob_too_short);
    EXPECT_EQ(shmi_DataIter_Advance(reader_, 3), S_OK);
    EXPECT_EQ(shmi_DataIter_Advance(reader_, 1), blob_too_short);
    EXPECT_EQ(shmi_DataIter_Advance(reader_, UINT32_MAX), blob_too_short);
    EXPECT_EQ(*shmi_DataIter_GetBlockPointer(reader_), 'd');
    EXPECT_EQ(shmi_DataIter_Reset(reader_), S_OK);
    EXPECT_EQ(*shmi_DataIter_GetBlockPointer(reader_), 'a');

    DataIter behind(blob_, 28);   // as a message of another kind would begin
    uint8_t byte;
    EXPECT_EQ(behind.GetByte(&byte), blob_too_short);
    EXPECT_EQ(behind.Advance(1), blob_too_short);
}

TEST_F(DataBlobTest, ObjectsAreCalledBySlot) {
    auto call = [](void* object, int slot, auto... arguments) {
        void** slots = *static_cast<void***>(object);
        return reinterpret_cast<uint32_t (*)(void*, decltype(arguments)...)>(slots[slot])(object, arguments...);
    };
    EXPECT_EQ(call(blob_, 4), 10u);        // GetSize
    EXPECT_EQ(call(blob_, 14, 20u), 1u);   // Reserve
    EXPECT_EQ(call(blob_, 4), 30u);
    reader();
    uint16_t number = 1;
    EXPECT_EQ(call(reader_, 8, 2u), 0u);         // MoveTo
    EXPECT_EQ(call(reader_, 15, &number), 0u);   // GetUShort
    EXPECT_EQ(number, 'M' << 8 | 'I');
}
