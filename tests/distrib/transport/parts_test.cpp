// What connections are made of: messages, traces, settings, errors.

#include <gtest/gtest.h>

#include <fstream>
#include <functional>
#include <sstream>

#include "distrib/transport/errors.h"
#include "distrib/transport/message.h"
#include "distrib/transport/property_list.h"
#include "distrib/transport/trace_options.h"
#include "platform/counted.h"
#include "platform/testing.h"

using platform::Counted;

namespace {

// ---- messages

Counted<SMIMSG> received(const std::string& bytes) {
    Counted message(new SMIMSG);
    message->DoingBlockWrite();
    std::copy(bytes.begin(), bytes.end(), message->append(static_cast<uint32_t>(bytes.size())));
    return message;
}

std::string bytesOf(SMIMSG* message) {
    DataIter* reader = message->GetBlobIterator();
    std::string bytes(reinterpret_cast<const char*>(reader->GetBlockPointer()), message->GetSize());
    reader->Release();
    return bytes;
}

TEST(Messages, TravelWithTheirHeaderAndPayload) {
    const Counted sent(new SMIMSG);
    ASSERT_EQ(sent->InitReply(7, 1, 0x01020304, 1), S_OK);
    shmi_DataBlob_addULong(sent.get(), 42);
    const std::string bytes = bytesOf(sent.get());
    EXPECT_EQ(bytes.substr(10, 14), std::string("\0\x12SMIMSG\x07\x07\x01\x02\x03\x04", 14));
    EXPECT_EQ(bytes.size(), 32u);

    const Counted<SMIMSG> message = received(bytes);
    int32_t isReply, second, more;
    uint8_t service;
    uint32_t number, time, timeSent, value;
    EXPECT_EQ(message->GetFlags(&isReply, &second, &more), S_OK);
    message->GetServiceId(&service);
    message->GetSequenceNumber(&number);
    message->GetTimeStamp(&time);
    sent->GetTimeStamp(&timeSent);
    EXPECT_EQ(std::tuple(isReply, second, more, service, number, time), std::tuple(1, 1, 1, 7, 0x01020304u, timeSent));

    DataIter* reader;
    ASSERT_EQ(message->CreatePayloadReader(&reader), S_OK);
    for (int round = 0; round < 2; ++round) {
        EXPECT_EQ(reader->GetULong(&value), S_OK);
        EXPECT_EQ(value, 42u);
        reader->Reset();
    }
    reader->Release();
}

TEST(Messages, WithABadHeaderAreRefused) {
    const Counted sent(new SMIMSG);
    uint8_t service = 9;
    EXPECT_EQ(sent->GetServiceId(&service), smi_no_header);
    EXPECT_EQ(service, 0);
    sent->InitRequest(1, 5);
    const std::string good = bytesOf(sent.get());
    const struct {
        size_t at;
        char byte;
        HRESULT result;
    } cases[] = {{11, 17, smi_header_length}, {12, 's', smi_header_signature}, {17, 'X', smi_header_signature}};
    for (const auto& [at, byte, result] : cases) {
        std::string bytes = good;
        bytes[at] = byte;
        EXPECT_EQ(received(bytes)->GetServiceId(&service), result) << at;
    }
    for (size_t length = 0; length < good.size(); ++length)
        EXPECT_LT(received(good.substr(0, length))->GetServiceId(&service), 0) << length;
}

// ---- traces

class Traces : public testing::Test {
protected:
    std::string log() const {
        std::stringstream text;
        text << std::ifstream(file_, std::ios::binary).rdbuf();
        return text.str();
    }
    void start(const std::string& options) {
        EXPECT_EQ(trace_->SetOptions((options + ",Log='" + file_ + "'").c_str()), S_OK);
    }

    testing_platform::TemporaryFolder folder_;
    const std::string file_ = folder_.path() + "/smi.log";
    const Counted<TraceOptions> trace_{makeTraceOptions()};
};

TEST_F(Traces, OptionsSwitchCategoriesOn) {
    const struct {
        const char* text;
        HRESULT result;
        uint32_t flags;
    } cases[] = {
        {"All=1", S_OK, 0xFFF8FFFF},
        {"connection = 1, smicalls=1", S_OK, 0x44},
        {"RefCount=0,Memory=65536,SendData=2", S_OK, 0x1000},
        {"Sunshine=1,Memory=1", S_OK, 2},
        {"Memory=1,Log=trace.txt", E_FAIL, 2},
        {"Memory=1;RefCount=1", E_FAIL, 2},
        {"Memory", E_FAIL, 0},
        {"", S_OK, 0},
    };
    for (const auto& [text, result, flags] : cases) {
        EXPECT_EQ(trace_->SetOptions(text), result) << text;
        for (uint32_t bit = 1; bit; bit <<= 1) EXPECT_EQ(trace_->IsOn(bit) != 0, (flags & bit) != 0) << text << bit;
        EXPECT_STREQ(trace_->GetOptions(), text);
    }
}

TEST_F(Traces, GoToTheLogAsLines) {
    std::ofstream(file_) << "an old one";
    start("SmiCalls=1");
    trace_->Indent(trace_smi_calls);
    trace_->Printf(trace_smi_calls, "%s %d|%04X|%-4s|\r\n", "one", -1, 0xAB, "x");
    trace_->Printf(trace_connection, "not this\r\n");
    trace_->Outdent(trace_smi_calls);
    trace_->TraceMessage(trace_always, 26320, 0x12, "...", 0);
    trace_->TraceMessage(trace_smi_calls, 26399);
    trace_->HexDump(trace_smi_calls, "Ab 9, and some more", 19);
    std::string text = log();
    const size_t address = text.find("0x") + 2;
    text.erase(address, text.find(' ', address) - address);
    EXPECT_EQ(text,
              "  one -1|00AB|x   |\r\n"
              "SMI11 Listener  (00000012): Stop Listening: ... (00000000)\r\n"
              "************* Could not find trace message (26399) *****************\n"
              "\r\nHexdump 0x for 19 bytes\r\n"
              "Ab.9..and.some.m 41 62 20 39 2c 20 61 6e 64 20 73 6f 6d 65 20 6d\r\n"
              "ore              6f 72 65\r\n");
}

TEST_F(Traces, NobodyForgesALine) {
    start("Connection=1");
    trace_->Printf(trace_connection, "user(%s)\r\n", "joe)\r\nuser(admin\x1B[2J\xC2\x9B\xC3\xA4");
    trace_->Printf(trace_connection, "%s\r\n", std::string(2000, 'x').c_str());
    trace_->Printf(trace_connection, "next\r\n");
    EXPECT_EQ(log(),
              "user(joe)\\x0D\\x0Auser(admin\\x1B[2J\\x9B\xC3\xA4)\r\n" + std::string(509, 'x') + "\r\nnext\r\n");
}

// ---- settings

class Properties : public testing::Test {
protected:
    std::string get(const char* name) { return list_.GetProperty(name, "-"); }

    SMI_PROPERTY_LIST list_;
};

TEST_F(Properties, OptionsBecomeSettingsOfTheirOwn) {
    list_.SetOptionsProperty("__Options", "a=1, B='two words' c=three");
    EXPECT_EQ(get("A") + get("b") + get("c") + get("__options"), "1two wordsthreea=1, B='two words' c=three");
    EXPECT_EQ(list_.GetLongProperty("a", 7), 1);
    list_.SetOptionsProperty("__Options", "a=3");
    EXPECT_EQ(get("a") + get("b") + get("c"), "3--");
    list_.SetOptionsProperty("__Options", get("__Options").c_str());
    EXPECT_EQ(get("a"), "3");
    list_.SetOptionsProperty("__Options", nullptr);
    EXPECT_EQ(get("a") + get("__Options"), "--");
    EXPECT_EQ(list_.GetLongProperty("a", 7), 7);
}

TEST_F(Properties, BecomeArgumentsOfABroker) {
    EXPECT_TRUE(list_.brokerArguments().empty());
    list_.SetProperty("orbHost", "x");
    list_.SetProperty("__Location", "y");
    EXPECT_EQ(list_.brokerArguments(), (std::vector<std::string>{"-ORBHost", "x"}));
    EXPECT_EQ(get("ORBhost"), "x");
}

TEST_F(Traces, TellSettingsButNoSecrets) {
    SMI_PROPERTY_LIST list;
    list.SetProperty(property_location, "here");
    for (const char* name : {property_password, property_connect_string, "ProxyPassword"})
        list.SetProperty(name, "secret");
    list.SetOptionsProperty(property_options, "Password='secret'");
    start("SmiProperties=1");
    list.TraceProperties(trace_.get());
    EXPECT_NE(log().find("SMI      Property: __Location='here'\r\n"), std::string::npos);
    EXPECT_NE(log().find("SMI      Property: __Password='********'\r\n"), std::string::npos);
    EXPECT_EQ(log().find("secret"), std::string::npos) << log();
}

// ---- errors

TEST(Errors, HaveNumbersAndTextsForScripts) {
    const struct {
        std::function<void(SMI_ERROR_INFO&)> set;
        uint32_t number;
        const char* text;
    } cases[] = {
        {[](auto& error) { error.set(smi_unknown_driver, "Pigeon", 2217); }, 50,
         "Distributed Service Error: E19 Unsupported driver name, 'Pigeon'. (8A9)"},
        {[](auto& error) { error.set(smi_not_found, "Inproc"); }, 53,
         "The server 'Inproc' could not be located.  It is probably not started."},
        {[](auto& error) { error.set(smi_communication, "no line"); }, 52, "Distributed Communications Error: no line"},
        {[](auto& error) { error.set(smi_busy, "x"); }, 62,
         "The server 'x' is busy and not accepting new connections."},
        {[](auto& error) { error.set(smi_connection_lost); }, 87, "The connection to the server has been lost"},
        {[](auto& error) { error.set(smi_header_length); }, 50,
         "Distributed Service Error: E06 General error. ReasonCode(8004212D)."},
    };
    SMI_ERROR_INFO error;
    for (const auto& one : cases) {
        one.set(error);
        EXPECT_EQ(error.number(), one.number);
        EXPECT_STREQ(error.text(), one.text);
    }
    const char* const old = error.text();
    error.set(S_OK);
    EXPECT_EQ(std::tuple(error.code(), error.number(), error.text()), std::tuple(S_OK, 0u, nullptr));
    EXPECT_STREQ(old, cases[5].text);

    char text[] = "Divide by zero", object[] = "stock";
    error.set(RT_ERROR_STRUCT{nullptr, text, 1, 12, nullptr, object, nullptr});
    RT_ERROR_STRUCT copy;
    error.getInfo(&copy);
    EXPECT_EQ(std::tuple(error.code(), copy.number, copy.line, copy.window), std::tuple(E_FAIL, 1, 12, nullptr));
    EXPECT_STREQ(copy.text, text);
    EXPECT_STREQ(copy.object, object);
}

}   // namespace
