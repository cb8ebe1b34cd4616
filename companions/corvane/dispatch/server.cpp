/*
 * Leads the process from its settings to its end. It fixes the server's folder, reads the
 * settings, opens the port, loads the components and offers transactions; a fault in the settings
 * or at the port ends the run with ended_by_fault. Then the main thread sleeps on a semaphore
 * while a detached thread clears away idle clients and instances. A signal wakes the main thread,
 * which closes the server before it rolls back the transactions that are left.
 */
#include "server.h"

#include <netdb.h>
#include <semaphore.h>
#include <sys/socket.h>
#include <unistd.h>
#include <cerrno>
#include <climits>
#include <csignal>
#include <cstdlib>
#include <cstring>
#include <thread>

#include "appserver/client_library/serving.h"
#include "client.h"
#include "common/log.h"
#include "definition.h"
#include "session_manager.h"
#include "settings.h"
#include "transactions.h"

namespace server {

namespace {

constexpr uint32_t last_calls_milliseconds = 10'000;
constexpr std::chrono::seconds unused_instance_time{60};

// A signal handler may call very little, but sem_post is allowed there.
sem_t askedToEnd;

// Programs that components start get signals as ever, so they are caught and not blocked.
void catchSignals() {
    // The semaphore must be ready before the first handler can post to it.
    sem_init(&askedToEnd, 0, 0);
    struct sigaction action = {};
    action.sa_handler = [](int) { sem_post(&askedToEnd); };
    action.sa_flags = SA_RESTART;
    for (const int number : {SIGTERM, SIGINT}) sigaction(number, &action, nullptr);
}

const char* textOrNull(const std::string& text) {
    return text.empty() ? nullptr : text.c_str();
}

// Why nobody can listen there; "" when somebody could.
std::string faultOf(const Settings& settings) {
    // Called after opening has failed: it tries the same address with a socket of its own, just to
    // learn the system's reason.
    addrinfo wanted = {}, *found = nullptr;
    wanted.ai_flags = AI_PASSIVE;
    wanted.ai_socktype = SOCK_STREAM;
    const std::string port = std::to_string(settings.port);
    // getaddrinfo has error codes of its own, which strerror doesn't know.
    if (const int error = getaddrinfo(settings.address.c_str(), port.c_str(), &wanted, &found))
        return gai_strerror(error);
    const int probe = socket(found->ai_family, SOCK_STREAM | SOCK_CLOEXEC, 0), yes = 1;
    // Without this, connections of an earlier run that are still fading out could make the port
    // look taken.
    setsockopt(probe, SOL_SOCKET, SO_REUSEADDR, &yes, sizeof yes);
    // errno is kept at once, because close and freeaddrinfo may change it.
    const int error = bind(probe, found->ai_addr, found->ai_addrlen) == 0 ? 0 : errno;
    close(probe);
    freeaddrinfo(found);
    return error ? std::strerror(error) : "";
}

bool listen(const Settings& settings) {
    CorvServerSettings wanted = {};
    wanted.address = settings.address.c_str();
    wanted.port = settings.port;
    wanted.certificate = textOrNull(settings.certificate);
    wanted.key = textOrNull(settings.key);
    wanted.authorities = textOrNull(settings.authorities);
    const int32_t status = CorvServer_open(&wanted, [](const char* line) { server_log::write(line); });
    // Success needs both the open port and the login object; without the latter no client could
    // begin.
    if (status == corv_ok && offerSessionManager() == corv_ok) return true;
    if (status == corv_bad_param) return false;   // the log has what is wrong with the certificate
    const std::string fault = faultOf(settings);
    server_log::write("The server can't listen on " + settings.address + ":" + std::to_string(settings.port) +
                      (fault.empty() ? "." : ": " + fault + "."));
    return false;
}

void tellPlace(const Settings& settings) {
    const std::string port = std::to_string(settings.port);
    server_log::write("The server listens on " + settings.address + ":" + port +
                      (settings.isForThisMachine()    ? ", for this machine alone."
                       : settings.certificate.empty() ? ", in plain: passwords can be read on their way."
                                                      : ", with the certificate " + settings.certificate + "."));
}

// Of clients that vanished, and of instances that nobody needs.
void endIdle(std::chrono::seconds idle) {
    for (;;) {
        // Half the idle time, but 5 seconds at most: 4 seconds give 2, and 60 give 5. Dividing by
        // 2.0 keeps fractions, so that 1 second gives a half and not zero.
        std::this_thread::sleep_for(std::min(idle, std::chrono::seconds(10)) / 2.0);
        try {
            Client::endIdle(idle);
            Definition::endUnused(unused_instance_time);
        } catch (const std::exception&) {   // next time, there may be memory again
        }
    }
}

int32_t run() {
    const char* named = std::getenv("CORVANE");
    char folder[PATH_MAX];
    if (!named || !*named) {
        server_log::write("CORVANE must name the server's folder.");
        return ended_by_fault;
    }
    if (!realpath(named, folder)) {
        server_log::write(std::string("CORVANE must name the server's folder. ") + named + ": " + std::strerror(errno) +
                          ".");
        return ended_by_fault;
    }
    // Others read the folder from the environment, as Definition does for its files. It is set
    // before the port opens, since setenv mustn't run while other threads read the environment.
    setenv("CORVANE", folder, 1);
    Settings settings;
    if (!readSettings(folder, settings)) return ended_by_fault;
    // Before the port opens: a signal that comes during the start is counted by the semaphore and
    // ends the server as soon as it waits.
    catchSignals();
    if (!listen(settings)) return ended_by_fault;
    Definition::readAll();
    offerTransactions();
    tellPlace(settings);
    // The thread has its own copy of the idle time and runs until the process is gone.
    std::thread(endIdle, settings.idle).detach();

    // A wait that was merely interrupted is no request to end.
    while (sem_wait(&askedToEnd) != 0 && errno == EINTR) {
    }
    server_log::write("The server ends.");
    // Running calls get ten seconds to finish, with their transactions, before the rest is rolled
    // back.
    if (CorvServer_close(last_calls_milliseconds) != corv_ok) server_log::write("Calls that still run are given up.");
    rollBackTransactions();
    return ended_as_asked;
}

}   // namespace

}   // namespace server

// No exception leaves this function: a fault becomes an exit code, and its text goes to the log
// when it has one.
int32_t CorvServer_run() try { return server::run(); } catch (const std::exception& fault) {
    server_log::write(fault.what());
    return ended_by_fault;
} catch (...) {
    return ended_by_fault;
}
