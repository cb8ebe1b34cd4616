#include "fixture.h"

#include <arpa/inet.h>
#include <fcntl.h>
#include <netinet/in.h>
#include <sys/socket.h>
#include <sys/wait.h>
#include <unistd.h>

#include <chrono>
#include <csignal>
#include <filesystem>
#include <sstream>
#include <thread>

#include "appserver/client_library/stub_call.h"

namespace fs = std::filesystem;

namespace {

constexpr const char* cart = R"(global type cart from NonVisualObject
public:
   long Total
   event long Taken () for kzm_component_activate
   event long Left () for kzm_component_deactivate
   event integer Shared () for kzm_component_canbepooled
private:
   string Notes
end type
external prototypes
   subroutine Complete () library "libcvdispatch.dll" alias for "CorvCompleteWork"
   subroutine Write (long kind, readonly string line) library "libcvdispatch.dll" alias for "CorvLog"
end prototypes
event long Taken ()
   Notes += "taken "
   return 0
end event
event long Left ()
   Notes += "left "
   return 0
end event
event integer Shared ()
   if Total < 1000 then return 1
   return 0
end event
public function long Add (long count)
   Total += count
   return Total
end function
public function long Share (long persons)
   return Total / persons
end function
public function string Who ()
   return Notes
end function
public function string Line (long length)
   return Fill("x", length)
end function
public function long Wait (long seconds)
   Write(1, "it waits")
   Sleep(seconds)
   return seconds
end function
public function long Finish ()
   Complete()
   return Total
end function
public function boolean IsIn (string role)
   TransactionServer server
   GetService("TransactionServer", server)
   return server.IsCallerInRole(role)
end function
public function long AddElsewhere (long count)
   TransactionServer server
   cart other
   GetService("TransactionServer", server)
   if server.CreateInstance(other, "Sales/Cart") <> 0 then return -1
   if not other.IsIn("reader") then return -2
   return other.Add(count) + other.Add(count)
end function
public subroutine Stop ()
   halt
end subroutine
)";

// Compiled once for all tests of a process.
const std::string& compiledShop() {
    static Compiled* const shop =
        new Compiled({{"shop.sra", "global type shop from Application\nend type\n"}, {"cart.sru", cart}});
    EXPECT_EQ(shop->messages, "");
    return shop->library();
}

int freePort() {
    sockaddr_in address = {};
    socklen_t size = sizeof address;
    const int probe = socket(AF_INET, SOCK_STREAM | SOCK_CLOEXEC, 0);
    address.sin_family = AF_INET;
    address.sin_addr.s_addr = htonl(INADDR_LOOPBACK);
    bind(probe, reinterpret_cast<sockaddr*>(&address), size);
    getsockname(probe, reinterpret_cast<sockaddr*>(&address), &size);
    close(probe);
    return ntohs(address.sin_port);
}

}   // namespace

Server::Server(const std::string& settings) : folder(place_.path() + "/server"), port(freePort()) {
    const std::string component = folder + "/Repository/Component/Sales/Cart";
    fs::create_directories(component + "/C3");
    fs::copy_file(compiledShop(), component + "/C3/shop.kzl");
    write("Repository/Component/Sales/Cart/properties", "class=cart\nappname=shop\nlibrarylist=$shop.kzl\ncookie=3\n");
    write("settings", "port=" + std::to_string(port) + "\n" + settings);
    // openssl passwd -6 -salt corvane "till's secret"
    write("users",
          "# "
          "name:hash:roles\ntill:$6$corvane$rc0hvxwYw9d7CvoLUzDNvjjV2PEfiL1WxQ2V2mWsWkRYz5kv."
          "jKSpdJM2xQgTvw4g8os6gLEIewI9ndTBcblX/:cashier, "
          "reader\nboss:$6$corvane$rc0hvxwYw9d7CvoLUzDNvjjV2PEfiL1WxQ2V2mWsWkRYz5kv."
          "jKSpdJM2xQgTvw4g8os6gLEIewI9ndTBcblX/\n");
    start();
}

Server::~Server() {
    if (process_) end();
}

void Server::start() {
    process_ = fork();
    if (process_ == 0) {
        setenv("CORVANE", folder.c_str(), 1);
        const int log = open((folder + "/log").c_str(), O_WRONLY | O_CREAT | O_APPEND, 0600);
        dup2(log, 1), dup2(log, 2);
        execl(PROGRAMS "/corvane", "corvane", nullptr);
        _exit(127);
    }
    for (int i = 0; i < 1000 && log().find("The server listens") == std::string::npos; ++i) {
        siginfo_t ended = {};
        if (waitid(P_PID, static_cast<id_t>(process_), &ended, WEXITED | WNOHANG | WNOWAIT) == 0 && ended.si_pid)
            return;
        std::this_thread::sleep_for(std::chrono::milliseconds(10));
    }
}

int Server::end() {
    kill(process_, SIGTERM);
    return wait();
}

int Server::wait() {
    int status = 0;
    waitpid(std::exchange(process_, 0), &status, 0);
    return WIFEXITED(status) ? WEXITSTATUS(status) : -WTERMSIG(status);
}

int Server::worker() const {
    for (const fs::directory_entry& each : fs::directory_iterator("/proc")) {
        std::ifstream status(each.path() / "stat");
        std::string id, name, state;
        int parent = 0;
        if (status >> id >> name >> state >> parent && parent == process_) return std::stoi(id);
    }
    return 0;
}

std::string Server::tell(const std::string& commands) const {
    const std::string script =
        folder + "/commands-" + std::to_string(std::hash<std::thread::id>()(std::this_thread::get_id()));
    std::ofstream(script) << commands;
    FILE* lines = popen(
        ("exec tclsh " TEST_DATA "/client.tcl " + std::to_string(port) + " 'source " + script + "' 2>&1").c_str(), "r");
    std::string output;
    char piece[4096];
    while (const size_t size = std::fread(piece, 1, sizeof piece, lines)) output.append(piece, size);
    pclose(lines);
    return output;
}

corvane::Reference Server::cart(int reachedAt) const {
    using corvane::Reference, corvane::StubCall;
    // What an operation with these texts gives, in the client's memory.
    const auto ask = [](const Reference& target, const char* operation, std::initializer_list<const char*> texts) {
        StubCall call("Test", operation, target.get());
        for (const char* text : texts) call->writeString(text);
        call.send();
        Reference found;
        call->readObjectRef(found.out());
        call.finish();
        return found;
    };
    int32_t status = 0;
    const std::string place = "iiop://127.0.0.1:" + std::to_string(reachedAt);
    const Reference manager(corvane::library().CorvORB_string_to_object(&status, nullptr, place.c_str()));
    const Reference session = ask(manager, "createSession", {"till", "till's secret"}),
                    factory = ask(session, "lookup", {"Sales/Cart"});
    return ask(factory, "create", {});
}

int32_t Server::add(const corvane::Reference& cart, int32_t count) {
    int32_t total = 0;
    corvane::StubCall call("Test", "Add", cart.get());
    call->writeLong(count);
    call.send();
    call->readLong(&total);
    call.finish();
    return total;
}

int32_t Server::buy(int32_t count) const try {
    return add(cart(port), count);
} catch (const CORBA::SystemException& exception) {
    ADD_FAILURE() << exception.name << "\n" << log();
    return 0;
}

long Server::state(const std::string& name) const {
    std::ifstream status("/proc/" + std::to_string(worker()) + "/status");
    for (std::string line; std::getline(status, line);)
        if (line.starts_with(name + ":")) return std::stol(line.substr(name.size() + 1));
    return 0;
}

std::string Server::log() const {
    std::ifstream file(folder + "/log");
    return (std::stringstream() << file.rdbuf()).str();
}

bool Server::logs(const std::string& text, int seconds) const {
    for (int i = 0; i < 100 * seconds && log().find(text) == std::string::npos; ++i)
        std::this_thread::sleep_for(std::chrono::milliseconds(10));
    return log().find(text) != std::string::npos;
}

void Server::write(const std::string& file, const std::string& text) const {
    std::ofstream(folder + "/" + file) << text;
}
