// Writing the items of a message. An item that finds no memory makes the whole message useless, so the writer remembers that.

#pragma once

#include <cstring>
#include <string>

#include "foundation/marshalling/datablob.h"

class ItemWriter {
public:
    explicit ItemWriter(DataBlob* blob) : blob_(blob) {}

    ItemWriter& byte(uint8_t value) { return put(1, shmi_DataBlob_addByte, value); }
    ItemWriter& boolean(int32_t value) { return put(1, shmi_DataBlob_addBool, value); }
    ItemWriter& word(uint16_t value) { return put(2, shmi_DataBlob_addUShort, value); }
    ItemWriter& number(uint32_t value) { return put(4, shmi_DataBlob_addULong, value); }
    ItemWriter& wide(double value) { return put(8, shmi_DataBlob_addDouble, value); }
    ItemWriter& decimal(const SH_DEC& value) { return put(decimal_item_size, shmi_DataBlob_addDecimal, &value); }
    ItemWriter& time(const SH_TIME& value) { return put(date_time_item_size, shmi_DataBlob_addDateTime, &value); }
    ItemWriter& text(const char* value) {   // null too
        return put(4 + (value ? std::strlen(value) + 1 : 0), shmi_DataBlob_addString, value);
    }
    ItemWriter& text(const std::string& value) { return text(value.c_str()); }
    ItemWriter& bytes(const void* data, uint32_t size) {
        if (uint8_t* place = isWhole_ ? blob_->append(size) : nullptr)
            std::memcpy(place, data, size);
        else
            isWhole_ = false;
        return *this;
    }

    HRESULT result() const { return isWhole_ ? S_OK : E_OUTOFMEMORY; }

private:
    template <class Add, class Value>
    ItemWriter& put(size_t size, Add add, Value value) {
        isWhole_ = isWhole_ && size <= INT32_MAX && blob_->Reserve(static_cast<uint32_t>(size));
        if (isWhole_) add(blob_, value);
        return *this;
    }

    DataBlob* blob_;
    bool isWhole_ = true;
};
