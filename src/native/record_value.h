// Dates, times and decimals as objects of the native interface: each keeps a record of its own, or none for null.

#pragma once

#include <cstring>
#include <optional>

#include "native/object.h"

namespace native {

// `Self::compare` tells the order of two records.
template <class Self, class Record, class Kind, class... Roles>
class RecordValue : public Object<Self, Kind, Roles..., IKZIRawValue<Kind>> {
public:
    explicit RecordValue(const Record* record) {
        if (record) record_ = *record;
    }

    int32_t IsNull(int32_t* out) override { return answer(!record_, out); }
    int32_t GetRecordAddress(void** out) override { return answer(record_ ? &*record_ : nullptr, out); }
    int32_t Clone(Kind** out) override { return create<Self>(out, recordOrNull()); }
    int32_t Compare(Kind* other, int32_t* out) override {
        const Record* theirs = recordOf(other);
        return record_ && theirs ? answer(Self::compare(*record_, *theirs), out) : KZRESULT_FAIL;
    }

    int32_t ToBlob(IKZIBlob** out) override { return CreateKZIBlob(record_ ? sizeof(Record) : 0, recordOrNull(), out); }
    int32_t FromBlob(IKZIBlob* bytes) override {
        uint32_t length = 0;
        uint8_t* data = nullptr;
        if (!bytes || bytes->GetLength(&length) < 0 || bytes->GetData(&data) < 0 || length < sizeof(Record))
            return KZRESULT_FAIL;
        std::memcpy(&record_.emplace(), data, sizeof(Record));
        return 0;
    }

protected:
    const Record* recordOrNull() const { return record_ ? &*record_ : nullptr; }

    // Only this kind's objects have a record of this kind; another program may have made the object.
    static const Record* recordOf(Kind* other) {
        void* record = nullptr;
        if (const auto raw = query<IKZIRawValue<Kind>>(other)) raw->GetRecordAddress(&record);
        return static_cast<const Record*>(record);
    }

    std::optional<Record> record_;
};

}   // namespace native
