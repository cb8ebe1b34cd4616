// What an application server offers to the libraries that run in its process: here it keeps the lines of its log,
// and among them the votes against a transaction.

#include <cstdint>
#include <string>

#define OFFERED extern "C" __attribute__((visibility("default")))

namespace {
std::string lines;
}

OFFERED int32_t CorvInCorvane() {
    return 1;
}
OFFERED void CorvLog(int32_t kind, const char* line) {
    lines += std::to_string(kind) + " " + line;
}
OFFERED void CorvRollbackWork() {
    lines += "rollback\n";
}
OFFERED const char* logOfServer() {
    return lines.c_str();
}
