// The drivers for TCP and for pipes, between two processes, and with callers that speak something else.
//
// The server's process is this program again, with the one test that serves.

#include "free_port.h"

#include <gtest/gtest.h>

#include <signal.h>
#include <spawn.h>
#include <sys/prctl.h>
#include <sys/wait.h>

#include <atomic>
#include <condition_variable>
#include <filesystem>
#include <fstream>
#include <mutex>
#include <thread>

#include "distrib/transport/service_manager.h"
#include "distrib/transport/worker_pool.h"
#include "platform/counted.h"
#include "platform/sockets.h"
#include "platform/testing.h"
#include "platform/thread.h"

using platform::Counted;
using namespace std::chrono_literals;

namespace {

constexpr uint8_t echo = 4;   // the service's number
constexpr char silence[] = "silence";

bool soon(const std::function<bool()>& holds) {
    for (int i = 0; i < 2000; ++i, std::this_thread::sleep_for(5ms))
        if (holds()) return true;
    return false;
}

std::string textOf(SMIMSG* message) {
    Counted<DataIter> reader;
    if (message->CreatePayloadReader(reader.out()) != S_OK) return "?";
    return {reinterpret_cast<const char*>(reader->GetBlockPointer()), message->GetSize() - message_payload_offset};
}

std::atomic<int> services_alive, connections_lost, requests;

// Answers each text with the same one, unless it is asked for silence.
class Echo final : public platform::CountedObject<Echo, SMI_SERVICE> {
public:
    explicit Echo(SMI_CONNECTION* connection) : connection_(connection) { ++services_alive; }
    ~Echo() { --services_alive; }

    void deleteThis(int32_t flags) override { platform::deleteObject(this, flags); }
    HRESULT HandleRequest(SMIMSG* message) override {
        ++requests;
        const std::string text = textOf(message);
        if (text == silence) return S_OK;
        uint32_t number = 0;
        message->GetSequenceNumber(&number);
        Counted<SMIMSG> reply;
        connection_->CreateMessage(reply.out());
        reply->InitReply(echo, 1, number, 0);
        text.copy(reinterpret_cast<char*>(reply->append(static_cast<uint32_t>(text.size()))), text.size());
        connection_->SendMessage(reply.get(), 0);
        return S_OK;
    }
    void ConnectionLost(int32_t) override { ++connections_lost; }
    void Shutdown(const char*) override {}
    int32_t CheckIdle(int32_t) override { return 0; }
    HRESULT UseSession(ob_session_object*) override { return E_NOTIMPL; }

private:
    SMI_CONNECTION* const connection_;
};

class Factory final : public platform::CountedObject<Factory, SMI_SERVICE_FACTORY> {
public:
    void deleteThis(int32_t flags) override { platform::deleteObject(this, flags); }
    HRESULT CreateService(SMI_CONNECTION* connection, SMI_SERVICE** out) override {
        *out = new Echo(connection);
        return S_OK;
    }
};

SMI_SERVICE_MANAGER* manager() {
    SMI_SERVICE_MANAGER* found = nullptr;
    smi_get_service_manager(&found);
    Counted<Factory> factory;
    *factory.out() = new Factory;
    found->SetServiceFactory(echo, factory.get());
    return found;
}

constexpr char no_answer[] = "no answer";

HRESULT tell(SMI_CONNECTION* connection, const std::string& text, uint32_t* number = nullptr) {
    Counted<SMIMSG> message;
    connection->CreateMessage(message.out());
    message->InitRequest(echo, 0);
    text.copy(reinterpret_cast<char*>(message->append(static_cast<uint32_t>(text.size()))), text.size());
    if (number) message->GetSequenceNumber(number);
    return connection->SendMessage(message.get(), number != nullptr);
}

std::string ask(SMI_CONNECTION* connection, const std::string& text) {
    uint32_t number = 0;
    Counted<SMIMSG> answer;
    if (tell(connection, text, &number) < 0 || connection->WaitForReply(number, answer.out()) < 0) return no_answer;
    return textOf(answer.get());
}

std::string port = freePort();

class Streams : public testing::TestWithParam<const char*> {
protected:
    Streams() {
        setenv("VELMORANDINE_PIPES", folder_.path().c_str(), 1);
        requests = connections_lost = 0;
    }
    // Whatever a test does: when all have left, no connection and no service stays.
    ~Streams() override {
        for (auto& client : clients_) client->Close();
        clients_.clear();
        if (listener_) {
            listener_->StopListening();
            listener_->CloseAllConnections();
            manager()->RemoveListener(listener_);
        }
        EXPECT_TRUE(soon([] { return services_alive == 0; })) << services_alive;
        unsetenv("VELMORANDINE_PIPES");
    }

    HRESULT listen(const char* location = "") {
        if (!listener_) manager()->CreateListener(&listener_);
        listener_->SetProperty(property_driver, GetParam());
        listener_->SetProperty(property_location, location);
        return listenAt(listener_, &port);
    }
    static HRESULT start(SMI_LISTENER* listener, const char* location) {
        listener->SetProperty(property_driver, GetParam());
        listener->SetProperty(property_location, location);
        listener->SetProperty(property_application, port.c_str());
        return listener->StartListening(0);
    }
    SMI_CONNECTION* make(const char* location = "localhost") {
        Counted<SMI_CONNECTION> client;
        manager()->CreateConnection(client.out());
        client->SetProperty(property_driver, GetParam());
        client->SetProperty(property_location, location);
        client->SetProperty(property_application, port.c_str());
        clients_.push_back(client);
        return client.get();
    }
    SMI_CONNECTION* connect() {
        SMI_CONNECTION* const client = make();
        EXPECT_EQ(client->Connect(), S_OK) << client->GetErrorText();
        return client;
    }

    testing_platform::TemporaryFolder folder_;
    SMI_LISTENER* listener_ = nullptr;
    std::vector<Counted<SMI_CONNECTION>> clients_;
};

class ServerProcess {
public:
    explicit ServerProcess(const char* driver) : driver_(driver) { start(); }
    ~ServerProcess() { kill(); }
    void start() {
        setenv("ECHO_DRIVER", driver_, 1);
        setenv("ECHO_PORT", port.c_str(), 1);
        const char* arguments[] = {"server", "--gtest_filter=EchoServer.*", "--gtest_also_run_disabled_tests", nullptr};
        EXPECT_EQ(posix_spawn(&id_, "/proc/self/exe", nullptr, nullptr, const_cast<char**>(arguments), environ), 0);
    }
    // Once it listens; elsewhere if its port was taken.
    bool letIn(SMI_CONNECTION* client, bool mayMove = true) {
        return soon([&] {
            if (mayMove && waitpid(id_, nullptr, WNOHANG) == id_) {
                port = freePort();
                client->SetProperty(property_application, port.c_str());
                start();
            }
            return client->Connect() == S_OK;
        });
    }
    void kill() {
        if (id_ <= 0) return;
        ::kill(id_, SIGKILL);
        waitpid(id_, nullptr, 0);
        id_ = 0;
    }

private:
    const char* driver_;
    pid_t id_ = 0;
};

TEST(EchoServer, DISABLED_Serves) {
    prctl(PR_SET_PDEATHSIG, SIGKILL);
    SMI_LISTENER* listener;
    manager()->CreateListener(&listener);
    listener->SetProperty(property_driver, std::getenv("ECHO_DRIVER"));
    listener->SetProperty(property_application, std::getenv("ECHO_PORT"));
    ASSERT_EQ(listener->StartListening(0), S_OK) << listener->GetErrorText();
    for (;;) pause();
}

TEST_P(Streams, AServerProcessAnswersAndItsDeathIsNoticed) {
    SMI_CONNECTION* const client = make();
    for (int life = 0; life < 2; ++life) {   // the second begins at once where the first was killed
        ServerProcess server(GetParam());
        ASSERT_TRUE(server.letIn(client, !life)) << client->GetErrorText();
        const std::string texts[] = {"", "a", std::string(16400, 'b'), std::string(3'000'000, 'c')};
        for (const std::string& text : texts) EXPECT_TRUE(ask(client, text) == text) << text.size();
        std::string answer;
        std::thread waiting([&] { answer = ask(client, silence); });
        std::this_thread::sleep_for(50ms);
        server.kill();
        waiting.join();
        EXPECT_EQ(answer, no_answer);
        EXPECT_TRUE(soon([&] { return connections_lost == life + 1; }));
        EXPECT_EQ(client->Connect(), smi_not_found);
        EXPECT_EQ(client->GetErrorNumber(), 53u);
    }
}

TEST_P(Streams, WhoCantSendKnowsOfTheLoss) {
    ServerProcess server(GetParam());
    SMI_CONNECTION* const client = make();
    ASSERT_TRUE(server.letIn(client)) << client->GetErrorText();
    Counted<SMI_DRIVER_CONNECTION> driver;
    client->GetDriver(driver.out());
    ASSERT_TRUE(driver->BeginReceiving());   // no thread of the driver sees the end now
    server.kill();
    EXPECT_TRUE(soon([&] { return tell(client, silence) < 0; }));
    EXPECT_EQ(connections_lost, 1);
    driver->EndReceiving();
}

TEST_P(Streams, ManyClientsShareAFewThreads) {
    ASSERT_EQ(listen(), S_OK) << listener_->GetErrorText();
    for (int i = 0; i < 90; ++i) connect();
    std::vector<std::thread> threads;
    std::atomic<int> right = 0;
    for (const auto& client : clients_)
        threads.emplace_back([&, client = client.get()] {
            for (int i = 0; i < 30; ++i) right += ask(client, std::to_string(i)) == std::to_string(i);
        });
    for (std::thread& thread : threads) thread.join();
    EXPECT_EQ(right, 90 * 30);
    const auto threadCount = [] { return std::distance(std::filesystem::directory_iterator("/proc/self/task"), {}); };
    EXPECT_TRUE(soon([&] { return threadCount() < 25; })) << threadCount();
}

TEST_P(Streams, BothSidesMayEndAtOnce) {
    ASSERT_EQ(listen(), S_OK);
    for (int i = 0; i < 200; ++i) {
        SMI_CONNECTION* const client = connect();
        EXPECT_EQ(ask(client, "x"), "x");
        const Counted<SMI_CONNECTION> server = listener_->connections().at(0);
        std::thread other([&] { server->Disconnect(); });
        const auto begin = std::chrono::steady_clock::now();
        i % 2 ? client->Disconnect() : client->WaitForDisconnect();
        other.join();
        EXPECT_LT(std::chrono::steady_clock::now() - begin, 4s);
        EXPECT_EQ(client->GetErrorCode(), S_OK) << client->GetErrorText();
    }
    EXPECT_TRUE(soon([] { return services_alive == 200; }));   // those of the clients
}

TEST_P(Streams, OneListenerHasAName) {
    ASSERT_EQ(listen(), S_OK);
    SMI_LISTENER* second;
    manager()->CreateListener(&second);
    EXPECT_EQ(start(second, ""), smi_communication);
    const std::string text = second->GetErrorText();
    EXPECT_NE(text.find(*GetParam() == 'W' ? "Bind call failed with error WSAEADDRINUSE, (CCF)" : "The name is taken"),
              std::string::npos)
        << text;
    EXPECT_EQ(ask(connect(), "still here"), "still here");
    listener_->StopListening();
    EXPECT_EQ(start(second, ""), S_OK) << second->GetErrorText();   // at once
    second->StopListening();
    manager()->RemoveListener(second);
}

INSTANTIATE_TEST_SUITE_P(Drivers, Streams, testing::Values("Winsock", "NamedPipes"),
                         [](const auto& info) { return std::string(info.param); });

// ---- TCP alone

class Tcp : public Streams {
protected:
    static platform::Descriptor call() {
        return sockets::connectTo("127.0.0.1", sockets::portOf(port.c_str()), 1, 5000);
    }
    static std::string read(int socket, size_t size) {   // less at the end
        std::string bytes;
        char piece[256];
        soon([&] {
            const ptrdiff_t count = sockets::receive(socket, piece, std::min(sizeof piece, size - bytes.size()));
            if (count > 0) bytes.append(piece, static_cast<size_t>(count));
            return count == 0 || count == sockets::failed || bytes.size() == size;
        });
        return bytes;
    }
    static void send(int socket, const std::string& bytes) {
        ASSERT_TRUE(sockets::send(socket, {bytes.data(), bytes.size()}, {nullptr, 0}, 5000));
    }
    static std::string header(uint32_t protocol, uint32_t length, uint32_t kind) {
        std::string bytes;
        for (const uint32_t number : {protocol, length, kind, 0u})
            for (int shift = 24; shift >= 0; shift -= 8) bytes += static_cast<char>(number >> shift);
        return bytes;
    }
};

TEST_P(Tcp, BytesOfAMessage) {
    ASSERT_EQ(listen(), S_OK);
    Counted<SMIMSG> message;
    make()->CreateMessage(message.out());
    message->InitRequest(echo, 77);
    message->append(3);
    Counted<DataIter> bytes;
    *bytes.out() = message->GetBlobIterator();
    const std::string blob(reinterpret_cast<const char*>(bytes->GetBlockPointer()), message->GetSize());
    const platform::Descriptor line = call();
    const std::string whole = header(0x6000, 31, 0) + blob;
    for (const char byte : whole) send(*line, {byte});   // however it arrives
    EXPECT_EQ(read(*line, 16), header(0x6000, 31, 0));
    EXPECT_EQ(read(*line, 31).substr(0, 17), blob.substr(0, 17));
    send(*line, whole + whole + header(0x6000, 0, 255));
    EXPECT_EQ(read(*line, 1000).size(), 2 * 47 + 16u);   // both answers, and a goodbye
    EXPECT_TRUE(soon([] { return connections_lost == 1; }));
}

TEST_P(Tcp, TracesTellEachReference) {
    const std::string log = folder_.path() + "/counts.log";
    ASSERT_EQ(listen(), S_OK);
    SMI_CONNECTION* const client = make();
    client->SetTraceOptionText(("RefCount=1,Log='" + log + "'").c_str());
    ASSERT_EQ(client->Connect(), S_OK);
    EXPECT_EQ(ask(client, "x"), "x");
    client->Disconnect();
    const auto count = [&](const char* change) {
        std::ifstream file(log);
        int found = 0;
        for (std::string line; std::getline(file, line);) found += line.starts_with(std::string("WSD04 ") + change);
        return found;
    };
    // It begins with one reference.
    EXPECT_TRUE(soon([&] { return count("Release") > 1 && count("Release") == count("AddRef") + 1; }))
        << count("Release") << " of " << count("AddRef") + 1;
}

TEST_P(Tcp, StrangeBytesEndOneConnectionAlone) {
    ASSERT_EQ(listen(), S_OK);
    SMI_CONNECTION* const other = connect();
    const std::string strange[] = {
        "GET / HTTP/1.1\r\n\r\n",
        header(0x6000, 0xFFFFFFFF, 0),   // 4 GB
        header(0x6000, 17 << 20, 0),     // more than a stranger may send
        header(0x6001, 10, 0) + std::string(10, 'x'),
    };
    int lost = 0;
    for (const std::string& bytes : strange) {
        const platform::Descriptor line = call();
        send(*line, bytes);
        EXPECT_EQ(read(*line, 1), "");
        EXPECT_TRUE(soon([&] { return connections_lost == lost + 1; })) << lost;
        ++lost;
    }
    for (const std::string& bytes : {header(0x6000, 1000, 0) + "half", std::string("\0\0", 2), std::string()}) {
        {
            const platform::Descriptor line = call();
            send(*line, bytes);
        }
        EXPECT_TRUE(soon([&] { return connections_lost == lost + 1; })) << lost;
        ++lost;
    }
    EXPECT_EQ(requests, 0);
    EXPECT_EQ(ask(other, "x"), "x");
}

TEST_P(Tcp, HalfMessagesKeepNoThreadBusy) {
    ASSERT_EQ(listen(), S_OK);
    std::vector<platform::Descriptor> slow;
    for (int i = 0; i < 80; ++i) send(*slow.emplace_back(call()), header(0x6000, 1000, 0) + "half");
    EXPECT_EQ(ask(connect(), "x"), "x");
}

TEST_P(Tcp, ErrorsOfConnecting) {
    const struct {
        const char* location;
        const char* application;
        uint32_t number;
        const char* text;
    } cases[] = {
        {"localhost", "1", 53, "The server '1' could not be located.  It is probably not started."},
        {"no.such.host.invalid", "7000", 52, "Hostname was not found no.such.host.invalid, (68F)"},
        {"300.1.1.1", "7000", 52, "Hostname was not found 300.1.1.1, (68F)"},
        {"localhost", "no-such-service", 52, "Service name no-such-service was not found, (6C3)"},
        {"localhost", "70000", 52, "Service name 70000 was not found, (6C3)"},
        {"", "7000", 52, "No connection parameters were specified, (1E1)"},
    };
    for (const auto& one : cases) {
        SMI_CONNECTION* const client = make(one.location);
        client->SetProperty(property_application, one.application);
        EXPECT_LT(client->Connect(), 0);
        EXPECT_EQ(client->GetErrorNumber(), one.number) << one.location;
        EXPECT_NE(std::string(client->GetErrorText()).find(one.text), std::string::npos) << client->GetErrorText();
    }
}

TEST_P(Tcp, WhereItListens) {
    const struct {
        const char* location;
        const char* localOnly;
        bool isReached;   // 127.0.0.2 is another address of this computer
    } cases[] = {{"", "0", true}, {"", "1", false}, {"127.0.0.1", "0", false}, {"127.0.0.2", "1", true}};
    for (const auto& one : cases) {
        manager();
        if (!listener_) manager()->CreateListener(&listener_);
        listener_->SetProperty("__LocalOnly", one.localOnly);
        ASSERT_EQ(listen(one.location), S_OK) << listener_->GetErrorText();
        EXPECT_EQ(make("127.0.0.2")->Connect() == S_OK, one.isReached) << one.location;
        listener_->StopListening();
    }
}

INSTANTIATE_TEST_SUITE_P(Driver, Tcp, testing::Values("Winsock"));

// ---- the pool

TEST(WorkerPool, TakesNoMoreThanItHasThreadsFor) {
    struct Item final : DKZ_WORK_ITEM {
        void Run() override {
            std::unique_lock locked(lock);
            ++running;
            changed.notify_all();
            changed.wait(locked, [&] { return isOver; });
            --running;
        }
        std::mutex lock;
        std::condition_variable changed;
        int running = 0;
        bool isOver = false;
    } item;
    DKZ_WORKER_POOL pool(2, 12, 20);
    for (int round = 0; round < 3; ++round) {   // between them, most threads have gone
        item.isOver = false;
        int accepted = 0;
        for (int i = 0; i < 20; ++i) accepted += pool.Post(&item);
        EXPECT_EQ(accepted, 12);
        std::unique_lock locked(item.lock);
        EXPECT_TRUE(item.changed.wait_for(locked, 10s, [&] { return item.running == 12; }));
        item.isOver = true;
        item.changed.notify_all();
        locked.unlock();
        EXPECT_TRUE(soon([&] {
            std::lock_guard again(item.lock);
            return item.running == 0;
        }));
        std::this_thread::sleep_for(100ms);
    }
}

}   // namespace
