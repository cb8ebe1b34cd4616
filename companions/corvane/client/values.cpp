/*
 * Writer lays values out in a buffer as a message has them, in this machine's byte order and with
 * padding counted from the buffer's start, and notes their kinds in runs. When sent, the buffer is
 * copied in one go if code set, byte order and alignment suit the stream; otherwise the runs lead
 * through it value by value, and the stream marshals each. Reader gathers the rest of a message
 * through Window and then hands out values in the order in which they lie there. Texts in another
 * code set, and object references, go through a temporary broker stream over the same buffer.
 */
#include "values.h"

#include <climits>
#include <cstring>

#include <omniORB4/minorCode.h>

#include "appserver/client_library/client_library.h"
#include "small_arrays.h"

namespace values {

namespace {

[[noreturn]] void fail() {
    throw CORBA::MARSHAL(0, CORBA::COMPLETED_MAYBE);
}

bool isUtf8(const omni::omniCodeSet::TCS_C* codeSet) {
    return codeSet && codeSet->id() == omni::omniCodeSet::ID_UTF_8;
}

// The place within a block of 8, the largest alignment that a message uses: an address ending in
// 0xC gives 4.
size_t placeOf(const void* address) {
    return reinterpret_cast<uintptr_t>(address) & 7;
}

// What a stream has at hand, so that it can be taken in large pieces.
class Window : public cdrStreamAdapter {
public:
    explicit Window(cdrStream& stream) : cdrStreamAdapter(stream) {}

    // Appends the next piece; false at the end of the message.
    bool takePiece(Bytes& out) {
        // Takes all that the stream has buffered. When that is nothing, reading a single octet
        // makes the stream fetch more, and the next call finds the rest of it.
        const size_t size = inEnd() > inMkr() ? inEnd() - inMkr() : 0;
        if (size) {
            out.append(inPtr(), size);
            pd_inb_mkr = pd_inb_end;
            return true;
        }
        if (!checkInputOverrun(1, 1)) return false;
        CORBA::Octet byte = 0;
        try {
            byte = unmarshalOctet();
        } catch (const CORBA::MARSHAL& failure) {
            // What ended exactly with the sender's buffer is followed by a last fragment that has nothing.
            if (failure.minor() == omni::MARSHAL_PassEndOfMessage) return false;
            // Other failures go on to the caller, or a broken message would pass for one that has
            // ended.
            throw;
        }
        out.append(&byte, 1);
        return true;
    }
};

}   // namespace

// ---- writing

void Writer::putText(const char* text, size_t length) {
    // The terminating zero counts, too, so the longest text has INT_MAX - 1 bytes. "ab" is written
    // as the length 3, the two letters and a zero.
    if (length >= INT_MAX) throw CORBA::IMP_LIMIT(0, CORBA::COMPLETED_NO);
    align(4);
    const auto size = static_cast<uint32_t>(length + 1);
    bytes_.append(&size, sizeof size);
    bytes_.append(text, length);
    bytes_.appendZeros(1);
    note(Kind::text);
}

void Writer::putOctets(const uint8_t* bytes, size_t count) {
    align(4);
    const auto size = static_cast<uint32_t>(count);
    bytes_.append(&size, sizeof size);
    bytes_.append(bytes, count);
    note(Kind::octets);
}

void Writer::putReference(CORBA::Object_ptr object) {
    cdrMemoryStream written;
    CORBA::Object::_marshalObjRef(object, written);
    align(4);   // nothing within it needs more
    bytes_.append(written.bufPtr(), written.bufSize());
    note(Kind::reference);
}

std::string Writer::firstText() const {
    // The first value begins at 0 without padding, so its characters follow the 4 bytes of the
    // length.
    return runs_.empty() || runs_[0].kind != Kind::text ? std::string() : bytes_.data() + 4;
}

void Writer::send(cdrStream& stream, bool withoutFirst) const {
    if (bytes_.size() > INT_MAX) throw CORBA::IMP_LIMIT(0, CORBA::COMPLETED_NO);
    if (bytes_.empty()) return;
    // Leaving out the first value presumes that it is a text. For "ab" the rest begins at 4 + 2 +
    // 1 = 7.
    size_t position = withoutFirst ? 4 + firstText().size() + 1 : 0;
    const bool canBeCopied = isUtf8(stream.TCS_C()) && !stream.marshal_byte_swap();
    // Padding is already in the buffer, and the receiver counts it from the start of the message.
    // So a plain copy is right only where the stream stands at the same place modulo 8.
    if (canBeCopied && placeOf(stream.outPtr()) == (position & 7)) {
        stream.put_octet_array(reinterpret_cast<const CORBA::Octet*>(bytes_.data()) + position,
                               static_cast<int>(bytes_.size() - position));
        return;
    }

    const small_arrays::Unlimited texts;   // which are converted as a whole
    // The argument only chooses the type. The rounding repeats what align did when writing: after
    // one byte at 0, a uint32_t is found at (1 + 3) & ~3 = 4.
    const auto take = [&]<class Value>(Value value) {
        position = (position + sizeof value - 1) & ~(sizeof value - 1);
        std::memcpy(&value, bytes_.data() + position, sizeof value);
        position += sizeof value;
        return value;
    };
    bool skipsOne = withoutFirst;
    for (const Run& run : runs_)
        for (uint32_t i = 0; i < run.count; ++i) {
            // The position is already behind the left-out text, so just its count in the run is
            // used up.
            if (std::exchange(skipsOne, false)) continue;
            switch (run.kind) {
            case Kind::one_byte: stream.marshalOctet(take(uint8_t{})); break;
            case Kind::two_bytes: stream.marshalUShort(take(uint16_t{})); break;
            case Kind::four_bytes: stream.marshalULong(take(uint32_t{})); break;
            case Kind::eight_bytes: stream.marshalULongLong(take(uint64_t{})); break;
            // Kept apart from one_byte because the stream converts characters to its code set,
            // while octets must stay as they are.
            case Kind::character: stream.marshalChar(take(uint8_t{})); break;
            case Kind::text: {
                const uint32_t size = take(uint32_t{});
                // The stream writes a length of its own, as conversion can change it; the position
                // moves by the length in this buffer.
                stream.marshalString(bytes_.data() + position);
                position += size;
                break;
            }
            case Kind::octets: {
                const uint32_t size = take(uint32_t{});
                stream.marshalULong(size);
                stream.put_octet_array(reinterpret_cast<const CORBA::Octet*>(bytes_.data() + position),
                                       static_cast<int>(size));
                position += size;
                break;
            }
            case Kind::reference: {
                // A reference has lengths and padding within it, so it is read back and marshalled
                // anew. The stream covers the whole buffer and skips to the position, which keeps
                // alignment counted from the same start.
                cdrMemoryStream written(const_cast<char*>(bytes_.data()), bytes_.size());
                const CORBA::ULong begin = written.currentInputPtr();
                written.skipInput(static_cast<CORBA::ULong>(position));
                CORBA::Object_var object = CORBA::Object::_unmarshalObjRef(written);
                position = written.currentInputPtr() - begin;
                CORBA::Object::_marshalObjRef(object, stream);
                break;
            }
            }
        }
}

// ---- reading

void Reader::receive(cdrStream& stream, size_t most) {
    swapped_ = stream.unmarshal_byte_swap();
    codeSet_ = stream.TCS_C();
    Window window(stream);
    // As many zeros go in front as the message is past a multiple of 8, so that next can align by
    // the position alone. If the rest begins at place 4, an eight-byte value is found at 8, behind
    // 4 zeros and 4 bytes of the message.
    position_ = placeOf(window.inPtr());
    bytes_.clear();
    bytes_.appendZeros(position_);
    while (window.takePiece(bytes_))
        if (bytes_.size() - position_ > most) throw CORBA::IMP_LIMIT(0, CORBA::COMPLETED_NO);
}

const char* Reader::next(size_t size, size_t alignment) {
    const size_t begin = (position_ + alignment - 1) & ~(alignment - 1);
    // The order matters: once begin is known to be within the buffer, the subtraction can't wrap,
    // and a huge size from the message can't overflow a sum. With 12 bytes and position 5, an
    // aligned uint32_t begins at 8 and just fits.
    if (begin > bytes_.size() || size > bytes_.size() - begin) fail();
    position_ = begin + size;
    return bytes_.data() + begin;
}

bool Reader::isPlainText() const {
    return !codeSet_ || isUtf8(codeSet_);
}

// Lends the broker a stream over the buffer, set to the sender's byte order and code set, and
// takes over the position that it reaches. If take throws, the position stays as it was.
template <class Take>
void Reader::through(Take take) {
    cdrMemoryStream stream(const_cast<char*>(bytes_.data()), bytes_.size());
    stream.setByteSwapFlag(!swapped_);   // whether it is little-endian, as this machine
    stream.TCS_C(codeSet_);
    const CORBA::ULong begin = stream.currentInputPtr();
    stream.skipInput(static_cast<CORBA::ULong>(position_));
    take(stream);
    position_ = stream.currentInputPtr() - begin;
}

char Reader::takeCharacter() {
    if (isPlainText()) return take<char>();
    char taken = 0;
    through([&](cdrStream& stream) { taken = static_cast<char>(stream.unmarshalChar()); });
    return taken;
}

char* Reader::takeText(uint32_t* length) {
    const auto copy = [length](const char* text, size_t size) {
        char* made = CorvString_alloc(static_cast<uint32_t>(size));
        if (!made) throw CORBA::NO_MEMORY(0, CORBA::COMPLETED_MAYBE);
        std::memcpy(made, text, size);
        if (length) *length = static_cast<uint32_t>(size);
        return made;
    };
    // A text set by setFirstText is handed out once, ahead of what the buffer has, and doesn't
    // move the position.
    if (std::exchange(hasFirstText_, false)) return copy(firstText_.data(), firstText_.size());
    if (!isPlainText()) {
        const small_arrays::Unlimited texts;   // no longer than the message
        CORBA::String_var taken;
        through([&](cdrStream& stream) { taken = stream.unmarshalString(); });
        return copy(taken, std::strlen(taken));
    }
    const auto size = take<uint32_t>();
    if (size == 0) return copy("", 0);   // some brokers write an empty text so
    const char* text = next(size, 1);
    // The size counts the terminator, which must be there: "ab" comes as 3, text[2] has to be
    // zero, and 2 bytes are copied. A size of 0 has to be dealt with before, since there would be
    // no last byte to look at.
    if (text[size - 1]) fail();
    return copy(text, size - 1);
}

uint8_t* Reader::takeOctets(uint32_t* count) {
    const auto size = take<uint32_t>();
    // Checked before memory is asked for, so a count greater than the rest of the message fails
    // without an allocation.
    const char* bytes = next(size, 1);
    auto* made = static_cast<uint8_t*>(CorvMemory__alloc(nullptr, size, 0));
    if (!made) throw CORBA::NO_MEMORY(0, CORBA::COMPLETED_MAYBE);
    std::memcpy(made, bytes, size);
    *count = size;
    return made;
}

CORBA::Object_ptr Reader::takeReference() {
    CORBA::Object_ptr taken = CORBA::Object::_nil();
    through([&](cdrStream& stream) { taken = CORBA::Object::_unmarshalObjRef(stream); });
    return taken;
}

}   // namespace values
