// What an application server offers to the libraries that run in its process: here it keeps the lines of its log,
// and among them the votes on a transaction.

#include <cstdint>
#include <mutex>
#include <string>

#define OFFERED extern "C" __attribute__((visibility("default")))

namespace {
std::mutex guard;
std::string lines;
thread_local bool hasTransaction = false;

void add(const std::string& line) {
    std::lock_guard lock(guard);
    lines += line;
}
}   // namespace

OFFERED int32_t CorvInCorvane() {
    return 1;
}
OFFERED void CorvLog(int32_t kind, const char* line) {
    add(std::to_string(kind) + " " + line);
}
OFFERED void CorvRollbackWork() {
    add("rollback\n");
}
OFFERED void CorvCompleteWork() {
    add("complete\n");
}
OFFERED const char* logOfServer() {
    return lines.c_str();
}

// Whether the thread's component works in a transaction.
OFFERED void workInTransaction(int32_t does) {
    hasTransaction = does != 0;
}
OFFERED int32_t CorvInTransaction() {
    return hasTransaction;
}
