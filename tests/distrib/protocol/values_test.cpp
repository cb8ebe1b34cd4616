// The bytes of values and messages, which every peer relies on, and what becomes of damaged ones.

#include <random>

#include "../../compiler/fixture.h"
#include "distrib/protocol/session_protocol.h"
#include "distrib/protocol/values.h"
#include "distrib/transport/service_manager.h"
#include "objmgr/instances/instances.h"
#include "objmgr/values/references.h"
#include "sessions/process_manager.h"
#include "sessions/session_calls.h"

using platform::Counted;
using session_calls::Parcel;

namespace {

// Pins down the exact bytes in which script values and session messages travel, and checks that
// damaged bytes are refused. The functions in this source produce the values; the fixture runs
// them, packs each result into a Parcel and writes it to a message. The way back goes from bytes
// through a Parcel to a cell and to bytes again, so that a round trip can be compared. The tests
// of whole messages further down use the same connection and byte helpers.
constexpr const char* values = R"(global type n_values from NonVisualObject
public:
   string Label
end type
public function any OfInteger ()
   integer i = -2
   return i
end function
public function any OfLong ()
   return 70000
end function
public function any OfReal ()
   real r = 1.5
   return r
end function
public function any OfDouble ()
   double d = -2.5
   return d
end function
public function any OfDecimal ()
   decimal d = -1.25
   return d
end function
public function any OfText ()
   return "Größe"
end function
public function any OfNothing ()
   return ""
end function
public function any OfNull ()
   string s
   SetNull(s)
   return s
end function
public function any OfNullNumber ()
   integer i
   SetNull(i)
   return i
end function
public function any OfTruth ()
   return true
end function
public function any OfUnsigned ()
   unsignedlong u = 4000000000
   return u
end function
public function any OfBytes ()
   return Blob("ab")
end function
public function any OfMoment ()
   return DateTime(Date(2026, 12, 24), Time(10, 20, 30))
end function
public function any OfDay ()
   return Date(2026, 12, 24)
end function
public function any OfHour ()
   return Time(10, 20, 30)
end function
public function any OfLetter ()
   char c = "A"
   return c
end function
public function e_size OfItem ()
   return Medium
end function
public function s_box OfBox ()
   s_box b
   b.Name = "x"
   b.Size = Large
   b.Parts[2] = 5
   return b
end function
public function any OfGrid ()
   integer g[2, 3]
   g[2, 3] = 6
   return g
end function
public function any OfTexts ()
   string t[] = {"a", "b"}
   return t
end function
public function any OfHoles ()
   string t[]
   t[2] = "a"
   SetNull(t[3])
   SetNull(t[4])
   return t
end function
public function any OfBoxes ()
   s_box b[]
   b[1].Name = "y"
   return b
end function
public function any OfSizes ()
   e_size s[] = {Small, Large}
   return s
end function
public function n_values OfNobody ()
   n_values n
   return n
end function
)";
// The number and order of the fields matter: the expected bytes list name, size and parts in this
// order after a count of 3, and some of the refused cases rely on that count.
constexpr const char* box = R"(global type s_box structure
   string Name
   e_size Size
   long Parts[]
end type
)";
// Items travel as numbers from 0 on: Small is 0000, Medium 0001 and Large 0002.
constexpr const char* sizes = R"(global type e_size enumeration
   Small
   Medium
   Large
end type
)";

std::string hex(const uint8_t* bytes, size_t count) {
    std::string text;
    char two[3];
    for (size_t i = 0; i < count; ++i) {
        // Capital digits, as in the expected texts, and one byte more in the buffer for the
        // terminating zero.
        snprintf(two, sizeof two, "%02X", bytes[i]);
        text += two;
    }
    return text;
}
std::string hexOf(const std::string& text) {   // as texts travel
    // The length counts bytes, including the terminating zero: "x" becomes 00000002 7800, and an
    // empty text 00000001 00.
    const auto size = static_cast<uint32_t>(text.size() + 1);
    char length[9];
    snprintf(length, sizeof length, "%08X", size);
    return length + hex(reinterpret_cast<const uint8_t*>(text.c_str()), size);
}

Counted<SMI_CONNECTION> newConnection() {
    SMI_SERVICE_MANAGER* manager = nullptr;
    EXPECT_EQ(smi_get_service_manager(&manager), S_OK);
    Counted<SMI_CONNECTION> connection;
    EXPECT_EQ(manager->CreateConnection(connection.out()), S_OK);
    return connection;
}

// Gives a message with an empty payload, so that tests can compare what they write from the first
// byte on.
Counted<SMIMSG> newMessage(SMI_CONNECTION* connection) {
    Counted<SMIMSG> message;
    EXPECT_EQ(connection->CreateMessage(message.out()), S_OK);
    message->InitRequest(0, 1);
    message->Reset();
    return message;
}

std::vector<uint8_t> payloadOf(SMIMSG* message) {
    Counted<DataIter> reader;
    message->CreatePayloadReader(reader.out());
    // The reader may stand behind the start of its block, so its position is taken off the size.
    // The bytes are copied because the reader is gone when this returns.
    return {reader->GetBlockPointer(), reader->GetBlockPointer() + reader->GetSize() - reader->GetCurrentPosition()};
}

Counted<SMIMSG> messageOf(SMI_CONNECTION* connection, const std::vector<uint8_t>& bytes) {
    Counted<SMIMSG> message = newMessage(connection);
    // When there is no room the message stays empty, and the test that reads it fails on its own
    // checks.
    if (uint8_t* place = message->append(static_cast<uint32_t>(bytes.size())))
        std::copy(bytes.begin(), bytes.end(), place);
    return message;
}

class Values : public testing::Test {
protected:
    // Each source comes after those whose types it uses: the structure needs the enumeration, and
    // the functions need both.
    Values() : application_({{"e_size.sru", sizes}, {"s_box.srs", box}, {"n_values.sru", values}}) {
        // Any message of the compiler fails the test here, before missing functions could confuse
        // the results.
        EXPECT_EQ(application_.messages, "");
    }

    // The bytes of what a function gives.
    std::vector<uint8_t> written(const std::string& function) {
        obThis* session = application_.session();
        uint16_t groupId = no_group;
        // Finds the class and also fills in its group, which is needed both to run the function
        // and to pack its result.
        const ob_class_hndl type = ob_search_class_in_liblist(session, "n_values", &groupId);
        ob_obinst* created = nullptr;
        rt_create_obinst(session, "n_values", &created);
        const HeldObject object(session, created);
        EXPECT_EQ(rtRoutineExecByName(session, function.c_str(), {groupId, type}, created, class_of_instance, 0,
                                      nullptr, 0, 0, 1),
                  0);
        OB_DATA_NODE* result = rtReturnValGet(session);
        Parcel parcel;
        EXPECT_EQ(session_calls::pack(session, result, {nullptr, true, groupId}, &parcel), S_OK);
        // The bytes have to be made before the return value is freed, as the result still belongs
        // to the session.
        const std::vector<uint8_t> bytes = write(parcel);
        rtReturnValFree(session);
        return bytes;
    }
    std::vector<uint8_t> write(const Parcel& parcel) {
        // Each value gets a message of its own, so the payload is exactly that value.
        Counted<SMIMSG> message = newMessage(connection_.get());
        EXPECT_EQ(writeValue({nullptr, nullptr, 7, nullptr}, message.get(), parcel), S_OK);
        return payloadOf(message.get());
    }
    // Reads a value, makes a cell of it and writes that again. Empty when it is refused.
    std::vector<uint8_t> returned(const std::vector<uint8_t>& bytes, HRESULT* result = nullptr) {
        obThis* session = application_.session();
        Counted<SMIMSG> message = messageOf(connection_.get(), bytes);
        Counted<DataIter> reader;
        message->CreatePayloadReader(reader.out());
        Parcel parcel, again;
        HRESULT done = readValue({nullptr, nullptr, 7, nullptr}, reader.get(), true, &parcel);
        OB_DATA_NODE cell = {};
        uint16_t group = no_group;
        // Unpacking is tried only when reading succeeded, so `done` keeps the first failure.
        if (done >= 0) done = session_calls::unpack(session, parcel, false, &cell, &group);
        // Stored before the early return, so that a caller also learns why a value was refused.
        if (result) *result = done;
        if (done < 0) return {};
        EXPECT_EQ(session_calls::pack(session, &cell, {nullptr, true, group}, &again), S_OK);
        Counted<SMIMSG> copy = newMessage(connection_.get());
        done = writeValue({nullptr, nullptr, 7, nullptr}, copy.get(), again);
        if (cell.isReference()) {
            // The cell's address is saved first, because the reference may be gone after its
            // release. Then come the contents of the cell and last the cell itself, which lies on
            // the session's heap.
            OB_DATA_NODE* variable = cell.reference->cell;
            references::release(session, cell.reference);
            ot_free_out_node(session, variable);
            kzstg_fee(session->heap, variable);
        } else if (cell.holdsObject()) {
            // An object cell can be null or have no instance, and then there is nothing to
            // destroy.
            if (!cell.isNull() && cell.instance) ob_destroy_obinst(session, cell.instance);
        } else {
            // Other values are freed by their contents alone, as the cell itself is a local
            // variable. All this waits until the copy has been written.
            ot_free_out_node(session, &cell);
        }
        return done < 0 ? std::vector<uint8_t>() : payloadOf(copy.get());
    }

    // Members are destroyed in reverse order, so the connection goes before the application.
    Compiled application_;
    Counted<SMI_CONNECTION> connection_ = newConnection();
};

TEST_F(Values, HaveTheirBytes) {
    const std::string size = hexOf("e_size"), none = hexOf("");
    // Three fields: the text "x", the item Large as 0002 with the name of its type, and an array.
    // The array has element type 02, two items, and then each item with its own type byte. Setting
    // Parts[2] = 5 also creates Parts[1], which is why a 0 precedes the 5.
    const std::string boxOfX =
        "00000003"
        "06" +
        hexOf("x") + "7A" + size +
        "0002"
        "7902"
        "1C00"
        "00000002"
        "0200000000"
        "0200000005";
    // A type byte comes first, then the value with its highest byte in front: -2 is 01 FFFE, 70000
    // is 02 00011170, and 1.5 is 03 with the IEEE bits 3FC00000. In the decimal -1.25 the 0001
    // goes with the minus, 0002 is the number of places, and 125 stands as 007D in the lowest
    // word, which comes before the higher ones.
    const struct {
        // Dates count years from 1900 and months from 0: 2026 is 007E, December 0B and the 24th
        // 18, followed by 10:20:30 as 0A141E. A date alone has zeros for the time, and a time
        // alone has zeros for the date.
        const char* function;
        // A null is the type byte with 80 added and nothing after it: 06 becomes 86, 01 becomes
        // 81. An empty text is no null and keeps its length of 1. In arrays the same bit in the
        // element type tells that bounds follow: 7981 is followed by 2 dimensions, 1 to 2 and 1 to
        // 3, and then by 2 * 3 = 6 items.
        std::string bytes;
    } cases[] = {
        {"OfInteger", "01FFFE"},
        {"OfLong", "0200011170"},
        {"OfReal", "033FC00000"},
        {"OfDouble", "04C004000000000000"},
        {"OfDecimal", "0500010002007D0000000000000000"},
        {"OfText", "06" + hexOf("Größe")},
        {"OfNothing", "060000000100"},
        {"OfNull", "86"},
        {"OfNullNumber", "81"},
        {"OfTruth", "0701"},
        {"OfUnsigned", "0AEE6B2800"},
        {"OfBytes", "0B000000026162"},
        {"OfMoment", "0E00000000007E0B180A141E"},
        {"OfDay", "0C00000000007E0B18000000"},
        {"OfHour", "0D00000000000000000A141E"},
        {"OfLetter", "1241"},
        {"OfItem", "7A" + size + "0001"},
        {"OfBox", "7C" + hexOf("s_box") + boxOfX},
        {"OfGrid",
         "7981"
         "0500"
         "0002"
         "0000000100000002"
         "0000000100000003"
         "00000006"
         "010000"
         "010000"
         "010000"
         "010000"
         "010000"
         "010006"},
        {"OfTexts",
         "7906"
         "0C00"
         "00000002"
         "06" +
             hexOf("a") + "06" + hexOf("b")},
        {"OfHoles",
         "7906"
         "0C00"
         "00000004"
         "060000000100"
         "06" +
             hexOf("a") + "8686"},
        {"OfSizes", "797A" + size + none +
                        "0402"
                        "00000002"
                        "7A" +
                        size +
                        "0000"
                        "7A" +
                        size + "0002"},
    };
    for (const auto& [function, bytes] : cases) {
        // Each value is checked twice: against the literal bytes, which other peers depend on, and
        // by a round trip, which must change nothing.
        const std::vector<uint8_t> found = written(function);
        EXPECT_EQ(hex(found.data(), found.size()), bytes) << function;
        EXPECT_EQ(returned(found), found) << function;
    }
    // For these two no literal bytes are given; the array of structures only has to survive its
    // round trip.
    const std::vector<uint8_t> boxes = written("OfBoxes"), nobody = written("OfNobody");
    EXPECT_EQ(returned(boxes), boxes);
    EXPECT_EQ(nobody.size(), 1u);
    // An object variable that was never created takes a single byte. The mask leaves out the null
    // bit, so only the type is compared.
    EXPECT_EQ(nobody[0] & 0x7F, 0x7D);
}

TEST_F(Values, AreWrittenOfCellsThatNoScriptMakes) {
    Parcel handle, cursor, nothing;
    // The cells are filled by hand, since no function of the script source returns such types.
    handle.cell.set(5, long_flags, type_objhandle);
    EXPECT_EQ(write(handle), (std::vector<uint8_t>{0x13, 0, 0, 0, 5}));
    EXPECT_EQ(returned({0x13, 0, 0, 0, 5}), (std::vector<uint8_t>{0x0A, 0, 0, 0, 5}));   // an unsignedlong from then on
    nothing.kind = Parcel::object;
    nothing.cell.set(0, pointer_flags | cell_null, 0x405E);
    // 7D, the type byte of an object, with the null bit set.
    EXPECT_EQ(write(nothing), std::vector<uint8_t>{0xFD});
    cursor.cell.set(0, pointer_flags, type_cursor);
    // A cursor has no form in a message, so writing it must fail, just as the byte 0F is refused
    // when read.
    EXPECT_EQ(writeValue({nullptr, nullptr, 7, nullptr}, newMessage(connection_.get()).get(), cursor), smi_internal);
}

TEST_F(Values, NullsTakeNoMoreMemoryThanTheirMessage) {
    // 0x20000 is 131072, which stands in the header below as the count 00 02 00 00. Each null text
    // then takes one byte, 86.
    constexpr uint32_t nulls = 0x20000;
    std::vector<uint8_t> bytes = {0x79, 0x06, 0x0C, 0x00, 0x00, 0x02, 0x00, 0x00};
    bytes.resize(bytes.size() + nulls, 0x86);
    Counted<SMIMSG> message = messageOf(connection_.get(), bytes);
    Counted<DataIter> reader;
    message->CreatePayloadReader(reader.out());
    Parcel parcel;
    ASSERT_EQ(readValue({nullptr, nullptr, 7, nullptr}, reader.get(), true, &parcel), S_OK);
    // The count must include the nulls, although they aren't all held as items.
    EXPECT_EQ(parcel.details->itemCount(), nulls);
    // Compares bytes with bytes: the room reserved for items must stay below 131072, less than one
    // byte for each null. One Parcel for each would exceed that many times over, and a small
    // message could use up the memory.
    EXPECT_LT(parcel.details->items.capacity() * sizeof(Parcel), size_t{nulls});
    // Saving memory must not lose the nulls: all of them are written again.
    EXPECT_EQ(returned(bytes), bytes);
}

TEST_F(Values, ThatLieAreRefused) {
    const auto bytes = [](const std::string& text) {
        std::vector<uint8_t> all;
        // Takes two digits at a time. The condition adds 1 to the index instead of subtracting
        // from the size, which would wrap around for the empty text.
        for (size_t i = 0; i + 1 < text.size(); i += 2)
            all.push_back(static_cast<uint8_t>(std::stoul(text.substr(i, 2), nullptr, 16)));
        return all;
    };
    // The innermost value is a plain null number, so the depth of 101 arrays is the only thing
    // wrong with this one.
    std::string deep;
    for (int i = 0; i < 101; ++i)
        deep +=
            "7908"
            "1C00"
            "00000001";   // an array of any values, in the one before
    // In the case with two dimensions from 80000000 to 7FFFFFFF, each has 2^32 places. Their
    // product, 2^64, becomes 0 in 64 bits and would then agree with the given count of 0, so the
    // multiplication itself has to notice the overflow.
    const std::string cases[] = {
        "",
        "0100",                                 // too short
        "0F",                                   // a cursor
        "7B",                                   // never written
        "06FFFFFFF0",                           // a text of 4 GB
        "0BFFFFFFFF",                           // bytes without them
        "0500000100000000000000000000000000",   // a decimal with 256 places
        "0E000000000000FF010A0000",             // the month 255
        "7902"
        "1C00"
        "00000001"
        "0600000002"
        "4100",   // a text among numbers
        "7906"
        "0C00"
        "00000001"
        "0200000001",   // a number among texts
        "7902"
        "1C00"
        "7FFFFFFF",   // items that haven't come
        "7982"
        "1C00"
        "0001"
        "0000000100000003"
        "00000002"
        "82"
        "82",   // fewer than the bounds tell
        "7982"
        "1C00"
        "0002"
        "800000007FFFFFFF"
        "800000007FFFFFFF"
        "00000000",
        "78" + hexOf("") +
            "1C00"
            "78" +
            hexOf("") +
            "1C00"
            "82",   // a variable of a variable
        "7C" + hexOf("n_values") +
            "00000001"
            "86",   // only structures are made of fields
        "7C" + hexOf("s_box") +
            "00000001"
            "86",   // too few
        "7C" + hexOf("s_box") +
            "00000003"
            "86"
            "86"
            "7C",   // breaks off
        "7A" + hexOf("no_such_size") + "0001",
        "7A" + hexOf("n_values") + "0001",
        deep + "82",
    };
    for (const std::string& one : cases) {
        // Starts as success, so a result that is never set would fail the check below.
        HRESULT result = S_OK;
        EXPECT_EQ(returned(bytes(one), &result), std::vector<uint8_t>()) << one;
        // An empty answer could also come from a failure to write; the negative result shows that
        // reading or unpacking refused the bytes.
        EXPECT_LT(result, 0) << one;
    }
}

TEST_F(Values, SurviveDamage) {
    std::vector<std::vector<uint8_t>> sound;
    for (const char* function :
         {"OfText", "OfDecimal", "OfMoment", "OfBytes", "OfBox", "OfGrid", "OfTexts", "OfBoxes", "OfSizes"})
        sound.push_back(written(function));
    // A variable holding the number 9, written by hand because no function here returns a
    // reference: an empty name, its flags, and then the value 02 00000009.
    sound.push_back({0x78, 0, 0, 0, 1, 0, 0x1C, 0, 2, 0, 0, 0, 9});
    // A fixed seed gives the same sequence in each run, so a failure can be repeated.
    std::mt19937 random(1);
    int read = 0;
    for (int i = 0; i < 50000; ++i) {
        std::vector<uint8_t> bytes = sound[random() % sound.size()];
        // Makes 0 to 3 changes, so some samples stay as they were.
        for (uint32_t changes = random() % 4; changes-- > 0;)
            bytes[random() % bytes.size()] = static_cast<uint8_t>(random());
        // Cutting comes last and takes at least one byte off. It may leave none, which the changes
        // above couldn't take, as they divide by the size.
        if (random() % 4 == 0) bytes.resize(random() % bytes.size());
        // Single results aren't judged, since damage can also produce another valid value; what
        // matters is that each attempt returns.
        read += !returned(bytes).empty();
    }
    // A quarter of the samples get no changes, and three quarters of those aren't cut: 3/16 of
    // 50000 is about 9375 that must be readable, well above this limit.
    EXPECT_GT(read, 5000);   // most damage is found, but not all of it is any
}

// ---- messages

std::string payload(SMIMSG* message) {
    const std::vector<uint8_t> bytes = payloadOf(message);
    return hex(bytes.data(), bytes.size());
}

TEST_F(Values, StandInMessages) {
    using namespace session_protocol;
    obThis* session = application_.session();
    // The length 000C is 12 and covers the whole header: 2 bytes for itself, 8 for the signature,
    // 1 after it, and 1 for the kind, with which each expected text below begins.
    const std::string header =
                          "000C"
                          "5345534E53525643"
                          "00",
                      client = hexOf(clientIdOf(session));
    // Two digits for each byte: 4 of the length and 39 of the text with its terminating zero.
    EXPECT_EQ(client.size(), 2u * (4 + 39));
    Counted<SMIMSG> message = newMessage(connection_.get());
    // The writing call is an argument, so it has filled the current message before this body
    // compares it. A new message then replaces it, and the next call starts from an empty payload.
    const auto expect = [&](HRESULT result, const std::string& bytes) {
        EXPECT_EQ(result, S_OK);
        EXPECT_EQ(payload(message.get()), header + bytes);
        message = newMessage(connection_.get());
    };
    // The null argument appears as FFFFFFFF, which differs from an empty text with its length of
    // 1.
    expect(WriteCreateInstanceRequest(message.get(), session, nullptr), "03" + client + "FFFFFFFF");
    expect(WriteDisconnectRequest(message.get(), session), "02" + client);
    expect(WriteConnectionInfoRequest(message.get(), 5), "0C01");
    expect(WriteStopConnectionRequest(message.get(), session, "Connection:3", 0),
           "0E" + client + hexOf("Connection:3") + "00");
    expect(WriteStopServerRequest(message.get(), session, 0), "0F" + client + "00");
    // The three texts are written in this order. Both FFFFFFFF in the expected bytes come from
    // fields that are left alone here, and the client session of 9 closes the message.
    SessionRequest request{"id", "there", "me"};
    request.password = "p";
    request.clientSession = 9;
    expect(WriteCreateSessionRequest(message.get(), request), "01" + hexOf("id") + hexOf("there") + hexOf("me") +
                                                                  "FFFFFFFF" + hexOf("p") +
                                                                  "FFFFFFFF"
                                                                  "00000009");
}

TEST_F(Values, RepliesAreReadOrRefused) {
    using namespace session_protocol;
    // Writes a header of the given kind and lets `write` add the body, so a test can also build
    // bodies that don't fit.
    const auto reply = [&](Kind kind, auto write) {
        Counted<SMIMSG> message = newMessage(connection_.get());
        EXPECT_EQ(WriteReplyHeader(message.get(), kind, 1, 5), S_OK);
        write(message.get());
        return message;
    };
    uint32_t id = 0;
    // Starts with a value that no reply here sends, so it shows whether the reading has set it.
    uint8_t level = 9;
    Counted<SMIMSG> message = reply(reply_session, [](SMIMSG* to) {
        shmi_DataBlob_addULong(to, 77);
        shmi_DataBlob_addByte(to, 2);
    });
    EXPECT_EQ(ReadSessionReply(connection_.get(), message.get(), &id, &level), S_OK);
    EXPECT_EQ(id, 77u);
    EXPECT_EQ(level, 2);

    message = reply(reply_ok, [](SMIMSG*) {});
    // A well-formed reply of another kind isn't taken for a session.
    EXPECT_EQ(ReadSessionReply(connection_.get(), message.get(), &id, &level), smi_internal);
    message = reply(reply_error, [](SMIMSG* to) {
        char text[] = "it failed", window[] = "w", object[] = "o", event[] = "e";
        writeError(to, {nullptr, text, 50, 12, window, object, event});
    });
    // An error from the server is told apart from a failure to read. Its details don't come back
    // through the arguments but are kept in the connection's settings, where the lines below fetch
    // them.
    EXPECT_EQ(ReadSessionReply(connection_.get(), message.get(), &id, &level), smi_error_of_server);
    EXPECT_EQ(level, refused);
    RT_ERROR_STRUCT error = {};
    connection_->settings()->errors.getInfo(&error);
    EXPECT_STREQ(error.text, "it failed");
    EXPECT_EQ(error.number, 50);
    EXPECT_EQ(error.line, 12);
    EXPECT_STREQ(error.event, "e");

    std::vector<ConnectionInfo> found, given(2);
    // The first record keeps its defaults, so the second comes out right only if the reader steps
    // over the first exactly.
    given[1].userId = "till";
    given[1].requestCount = 3;
    given[1].connectTime.day = 24;
    message = reply(reply_connection_info, [&](SMIMSG* to) { writeConnectionInfo(to, given); });
    EXPECT_EQ(ReadConnectionInfoReply(connection_.get(), message.get(), &found), S_OK);
    ASSERT_EQ(found.size(), 2u);
    EXPECT_EQ(found[1].userId, "till");
    EXPECT_EQ(found[1].requestCount, 3u);
    EXPECT_EQ(found[1].connectTime.day, 24);
    message = reply(reply_connection_info, [&](SMIMSG* to) {
        shmi_DataBlob_addByte(to, 2);   // a record of later versions
        shmi_DataBlob_addULong(to, 1);
    });
    EXPECT_EQ(ReadConnectionInfoReply(connection_.get(), message.get(), &found), smi_unknown_version);
    message = reply(reply_connection_info, [&](SMIMSG* to) {
        shmi_DataBlob_addByte(to, 1);
        // The count promises records that never follow, so reading has to stop at the end of the
        // data.
        shmi_DataBlob_addULong(to, 0xFFFFFFFF);
    });
    EXPECT_EQ(ReadConnectionInfoReply(connection_.get(), message.get(), &found), blob_too_short);
    // Both failed readings leave the list from the earlier success as it was.
    EXPECT_EQ(found.size(), 2u);

    // A request is no reply, and the header is looked at byte by byte.
    message = newMessage(connection_.get());
    // The kind is that of a good reply, but the header is written as a request's, and that alone
    // must be enough to refuse it.
    EXPECT_EQ(WriteRequestHeader(message.get(), reply_ok, 5), S_OK);
    EXPECT_EQ(ReadOkReply(connection_.get(), message.get()), header_no_reply);
    // Byte 1 is the low half of the length, so 000C becomes 000D; byte 9 is the last one of the
    // signature.
    for (const auto& [place, expected] : {std::pair{1, header_wrong_length}, {9, header_wrong_signature}}) {
        std::vector<uint8_t> bytes = payloadOf(reply(reply_ok, [](SMIMSG*) {}).get());
        ++bytes[static_cast<size_t>(place)];
        // The starting values differ from what is expected, so the checks show that a failed
        // reading sets version and kind to FF. The reader must stay null, so there is nothing to
        // release.
        uint8_t version = 0, kind = 0;
        DataIter* reader = nullptr;
        EXPECT_EQ(ReadHeader(messageOf(connection_.get(), bytes).get(), &version, &kind, &reader), expected);
        EXPECT_EQ(version, 0xFF);
        EXPECT_EQ(kind, 0xFF);
        EXPECT_EQ(reader, nullptr);
    }
}

TEST(Signatures, NameTheClassesOfArguments) {
    const char* next = "LCn_item.RIXCs_box.[]S[5]C";
    std::string name;
    std::string found;
    // Six calls use up the text. The other three show that calling on at the end gives null and
    // leaves `next` on the terminating zero.
    for (int i = 0; i < 9; ++i) {
        const char* one = nextArgumentClassName(&next, &name);
        // Null, for an argument without a class, becomes "-", while an empty name adds only the
        // semicolon, so the two stay distinct in the result.
        found += one ? std::string(one) + ";" : "-;";
    }
    EXPECT_EQ(found, "-;n_item;-;s_box;-;;-;-;-;");
    EXPECT_EQ(*next, 0);
}

}   // namespace
