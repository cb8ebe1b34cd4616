// The dictionary: a fixed number of buckets, each a chain of entries in the order of their addition.
//
// One object has two faces. Entries of either kind of key lie in the same buckets, but each face finds only its own.
// Whoever saves a dictionary writes it in the order of its enumeration, bucket by bucket, so the number of buckets
// and the hash are part of files that exist.

#include <algorithm>
#include <charconv>

#include "foundation/objects/references.h"
#include "foundation/objects/text_parts.h"
#include "foundation/text/multibyte.h"

using namespace objects;

namespace {

// Stores entries in chained buckets and answers for number keys and text keys with the same code.
// The public methods of either face turn their argument into a Key; private methods then choose
// the bucket from it, walk the chain and compare. Enumerations and clones walk all the buckets
// instead. The flags and the number of buckets never change after creation, because an entry is
// found only in the bucket where it was filed. `count_` must equal the number of entries in all
// chains, since enumerations size their arrays by it.
constexpr uint32_t usual_size = 101;

// `text` decides the kind. The key owns nothing: in a lookup it borrows the caller's bytes for the
// length of the call.
struct Key {
    const char* text;   // null for a number
    uint32_t number;    // 0 for a text
};

struct Entry {
    Counted<IUnknown> value;
    // This reference keeps alive the bytes that `key` points to, so the two must be set and
    // dropped together.
    Counted<IString> text;   // empty for a number
    Key key;                 // points into the text
    Entry* next = nullptr;
};

using Entries = Chain<Entry>;

// The sum of the bytes from the middle of the text to its end, or of ten of them in a long text.
uint32_t hashOf(std::string_view text, bool ignoresCase) {
    // Also sets the size of the buffer: the longest text below the limit has 21 bytes, its second
    // half 11, and one zero is left to end it for lowerText.
    constexpr size_t long_text = 22;
    size_t start = text.size() / 2;
    // "name" gives "me", 109 + 101 = 210, and so bucket 89 of 121. The first half has no
    // influence: "came" lands in the same bucket, and only the comparison tells them apart.
    std::string_view middle = text.substr(start, text.size() < long_text ? long_text : 10);
    char bytes[long_text / 2 + 1] = {};
    std::copy(middle.begin(), middle.end(), bytes);
    // Texts that count as equal without regard to case must reach the same bucket, or the
    // comparison would never see them.
    if (ignoresCase) text::lowerText(bytes);
    uint32_t sum = 0;
    // Added as unsigned bytes, so that bytes above 127 give the same sum whether or not char is
    // signed on the platform.
    for (char byte : bytes) sum += static_cast<uint8_t>(byte);
    return sum;
}

class Dictionary final : public CountedObject<Dictionary, IStringDictionary, IDictionary> {
public:
    Dictionary(HeapArray<Entries> buckets, uint32_t flags) noexcept : buckets_(std::move(buckets)), flags_(flags) {}
    ~Dictionary() { Clear(); }

    // The bucket array is allocated before the object and moved in, so running out of memory shows
    // up here and not in the constructor.
    template <class Face>
    static HRESULT create(uint32_t buckets, uint32_t flags, Face** out) {
        if (!out) return E_INVALIDARG;
        *out = nullptr;
        HeapArray<Entries> made(buckets);
        return made ? createObject<Dictionary>(out, std::move(made), flags) : E_OUTOFMEMORY;
    }

    HRESULT Add(uint32_t key, IUnknown* value) override { return add({nullptr, key}, nullptr, value); }
    HRESULT Remove(uint32_t key, IUnknown* value) override { return remove({nullptr, key}, value); }
    HRESULT RemoveAll(uint32_t key) override { return removeAll({nullptr, key}); }
    HRESULT Lookup(uint32_t key, IUnknown** out) override { return lookup({nullptr, key}, out); }
    HRESULT LookupAll(uint32_t key, IUnknownEnumerator** out) override { return lookupAll({nullptr, key}, out); }
    HRESULT Clone(IDictionary** out) override { return clone(out); }

    HRESULT Add(IString* text, IUnknown* value) override {
        return withKey(text, [&](Key key) { return add(key, text, value); });
    }
    HRESULT Remove(IString* text, IUnknown* value) override {
        return withKey(text, [&](Key key) { return remove(key, value); });
    }
    HRESULT RemoveAll(IString* text) override {
        return withKey(text, [&](Key key) { return removeAll(key); });
    }
    HRESULT Lookup(IString* text, IUnknown** out) override {
        return withKey(text, [&](Key key) { return lookup(key, out); });
    }
    HRESULT LookupAll(IString* text, IUnknownEnumerator** out) override {
        return withKey(text, [&](Key key) { return lookupAll(key, out); });
    }
    HRESULT LookupText(const char* text, IUnknown** out) override {
        return text ? lookup({text, 0}, out) : E_INVALIDARG;
    }
    HRESULT LookupAllText(const char* text, IUnknownEnumerator** out) override {
        return text ? lookupAll({text, 0}, out) : E_INVALIDARG;
    }
    HRESULT Clone(IStringDictionary** out) override { return clone(out); }

    // What follows is the same through both faces, and sees the entries of both.

    HRESULT GetKeys(IUnknownEnumerator** out) override {
        // The new reference is taken while the temporary from printedKey still lives; for a number
        // that temporary may hold the only other one.
        return enumerate(out, [](const Entry& entry) { return Counted<IUnknown>(printedKey(entry).get()); });
    }

    HRESULT GetValues(IUnknownEnumerator** out) override {
        return enumerate(out, [](const Entry& entry) { return entry.value; });
    }

    HRESULT GetCount(uint32_t* out) override { return give(count_, out); }

    HRESULT IsEmpty(int32_t* out) override { return give(count_ == 0, out); }

    HRESULT Clear() override {
        // The result is ignored on purpose, as removeFrom reports E_FAIL for a bucket that was
        // already empty.
        for (Entries& bucket : buckets_) removeFrom(bucket, UINT32_MAX, [](const Entry&) { return true; });
        return S_OK;
    }

    HRESULT HasFlags(uint32_t mask) override { return flags_ & mask ? S_OK : E_FAIL; }

private:
    template <class Use>
    static HRESULT withKey(IString* text, Use use) {
        std::string_view bytes;
        HRESULT result = textOf(text, &bytes);
        // From here on the key is a text that ends at its first zero byte; its length is not kept.
        return result < 0 ? result : use(Key{bytes.data(), 0});
    }

    static Counted<IString> printedKey(const Entry& entry) {
        if (entry.text) return entry.text;
        // Exactly enough for the largest number, 4294967295. No zero is written, so the end comes
        // from the pointer that to_chars returns.
        char digits[10];
        Counted<IString> text;
        // If this fails, the text stays empty, which `enumerate` recognises and reports as lack of
        // memory.
        createString({{digits, std::to_chars(digits, std::end(digits), entry.key.number).ptr}}, text.out());
        return text;
    }

    bool ignoresCase() const { return flags_ & dictionary_ignores_case; }

    Entries& bucketOf(Key key) {
        // Numbers are not hashed: with 121 buckets, 5 and 126 both fall into bucket 5.
        return buckets_[(key.text ? hashOf(key.text, ignoresCase()) : key.number) % buckets_.size()];
    }

    bool same(Key a, Key b) const {
        // As soon as one side is a number, both must be. This keeps the faces apart although their
        // entries share chains: the number 0 never equals a text, whose number is also 0.
        if (!a.text || !b.text) return a.text == b.text && a.number == b.number;
        return (ignoresCase() ? text::compareTextNoCase(a.text, b.text) : text::compareText(a.text, b.text)) == 0;
    }

    HRESULT add(Key key, IString* text, IUnknown* value) {
        if (!value) return E_INVALIDARG;
        // Made before the chain is touched, so a failure leaves the dictionary as it was. No
        // earlier entry of the same key is looked for.
        Entry* entry = heapNew<Entry>(Counted(value), Counted(text), key);
        if (!entry) return E_OUTOFMEMORY;
        bucketOf(key).append(entry);
        ++count_;
        return S_OK;
    }

    // Matches go into a chain of their own, and the count is corrected before that chain leaves
    // its scope at the end of the method.
    template <class Matches>
    HRESULT removeFrom(Entries& bucket, uint32_t atMost, Matches matches) {
        Entries removed;
        uint32_t moved = bucket.moveTo(removed, atMost, matches);
        count_ -= moved;
        return moved ? S_OK : E_FAIL;
    }

    HRESULT remove(Key key, IUnknown* value) {
        // The value is compared by address, not by content.
        return removeFrom(bucketOf(key), 1,
                          [&](const Entry& entry) { return entry.value.get() == value && same(entry.key, key); });
    }

    HRESULT removeAll(Key key) {
        return removeFrom(bucketOf(key), UINT32_MAX, [&](const Entry& entry) { return same(entry.key, key); });
    }

    // The chain keeps the order of addition, so of several entries with one key the oldest
    // answers. When none is found, `*out` is not written.
    HRESULT lookup(Key key, IUnknown** out) {
        if (!out) return E_INVALIDARG;
        for (Entry* entry = bucketOf(key).first(); entry; entry = entry->next)
            if (same(entry->key, key)) return handOut(entry->value.get(), out);
        return E_FAIL;
    }

    HRESULT lookupAll(Key key, IUnknownEnumerator** out) {
        Entry* first = bucketOf(key).first();
        if (!first) return E_FAIL;
        uint32_t count = 0, position = 0;
        // Counted in a first pass because the array has a fixed size; the second pass fills it in
        // the order of addition.
        for (Entry* entry = first; entry; entry = entry->next) count += same(entry->key, key);
        References values(count);
        for (Entry* entry = first; entry && values; entry = entry->next)
            if (same(entry->key, key)) values[position++] = entry->value;
        return createEnumerator(std::move(values), 0, out);
    }

    template <class Pick>
    HRESULT enumerate(IUnknownEnumerator** out, Pick pick) {
        References items(count_);
        if (!items) return E_OUTOFMEMORY;
        uint32_t position = 0;
        for (Entries& bucket : buckets_)
            for (Entry* entry = bucket.first(); entry; entry = entry->next) {
                // `position` stays within the array only because `count_` matches the chains
                // exactly. An empty pick means that a key could not be printed.
                items[position] = pick(*entry);
                if (!items[position++]) return E_OUTOFMEMORY;
            }
        return createEnumerator(std::move(items), 0, out);
    }

    template <class Face>
    HRESULT clone(Face** out) {
        if (!out) return E_INVALIDARG;
        *out = nullptr;
        Counted<Dictionary> copy;
        // With the same number of buckets, and entries added in the order of the walk, the copy
        // enumerates exactly as the original does. Keys and values are shared with it, not copied.
        HRESULT result = create(buckets_.size(), flags_, copy.out());
        for (Entries& bucket : buckets_)
            for (Entry* entry = bucket.first(); entry && result >= 0; entry = entry->next)
                result = copy->add(entry->key, entry->text.get(), entry->value.get());
        // After a failure `copy` still owns the partial dictionary and releases it, and the caller
        // gets null.
        if (result >= 0) *out = copy.detach();
        return result;
    }

    HeapArray<Entries> buckets_;
    const uint32_t flags_;
    uint32_t count_ = 0;
};

// A fifth more buckets than entries are expected. In integers, so that no rounding moves a saved order.
uint32_t bucketsFor(uint32_t size) {
    // 101 entries give 1212 / 10 = 121 buckets. A size of 0 gives 1, so that bucketOf never
    // divides by zero. The product is formed in 64 bits because 12 times a large size does not fit
    // into 32.
    return static_cast<uint32_t>(std::clamp<uint64_t>(uint64_t{size} * 12 / 10, 1, UINT32_MAX));
}

}   // namespace

HRESULT CreateStringDictionary(IStringDictionary** out) {
    // Passes through the same rounding as any other size, so the usual dictionary has 121 buckets
    // and not 101.
    return CreateStringDictionaryWithFlags(usual_size, 0, out);
}
HRESULT CreateStringDictionaryWithSize(uint32_t size, IStringDictionary** out) {
    return CreateStringDictionaryWithFlags(size, 0, out);
}
HRESULT CreateStringDictionaryWithFlags(uint32_t size, uint32_t flags, IStringDictionary** out) {
    return Dictionary::create(bucketsFor(size), flags, out);
}

HRESULT CreateUlongDictionary(IDictionary** out) {
    return CreateUlongDictionaryWithFlags(usual_size, 0, out);
}
HRESULT CreateUlongDictionaryWithSize(uint32_t size, IDictionary** out) {
    return CreateUlongDictionaryWithFlags(size, 0, out);
}
// The same object as from the string factories, seen through its other face. The case flag is kept
// and reported here too, but has no effect on number keys.
HRESULT CreateUlongDictionaryWithFlags(uint32_t size, uint32_t flags, IDictionary** out) {
    return Dictionary::create(bucketsFor(size), flags, out);
}
