#include "traced_process.h"

#include <sys/ptrace.h>
#include <sys/syscall.h>
#include <sys/user.h>
#include <sys/wait.h>
#include <unistd.h>

#include <csignal>

namespace {

// The part of a write up to a page's border, or half of its sectors.
long partOf(long size, long position, Crash crash) {
    const long toBorder = 4096 - position % 4096;
    return crash == Crash::atPageBorder && toBorder < size ? toBorder : size / 1024 * 512;
}

// The process runs until it enters or leaves a call. False when it has ended.
bool runToNextCall(pid_t process) {
    int status;
    if (ptrace(PTRACE_SYSCALL, process, 0, 0) != 0 || waitpid(process, &status, 0) != process) return false;
    return WIFSTOPPED(status);
}

void end(pid_t process) {
    int status;
    kill(process, SIGKILL);
    while (waitpid(process, &status, 0) == process && !WIFSIGNALED(status) && !WIFEXITED(status)) continue;
}

}  // namespace

bool mayTrace() {
    const pid_t process = fork();
    if (process == 0) _exit(ptrace(PTRACE_TRACEME, 0, 0, 0) == 0 ? 0 : 1);
    int status = 1;
    waitpid(process, &status, 0);
    return status == 0;
}

bool killedAtWrite(int number, Crash crash, const std::function<void()>& run) {
    const pid_t process = fork();
    if (process == 0) {
        ptrace(PTRACE_TRACEME, 0, 0, 0);
        raise(SIGSTOP);
        run();
        _exit(0);
    }
    int status;
    waitpid(process, &status, 0);
    while (runToNextCall(process)) {
        user_regs_struct registers;
        ptrace(PTRACE_GETREGS, process, 0, &registers);
        const bool writes = registers.orig_eax == SYS_pwrite64, cuts = registers.orig_eax == SYS_ftruncate64;
        if ((writes || cuts) && number-- == 0) {
            if (writes && crash != Crash::before) {
                registers.edx = partOf(registers.edx, registers.esi, crash);
                ptrace(PTRACE_SETREGS, process, 0, &registers);
                runToNextCall(process);
            }
            end(process);
            return true;
        }
        if (!runToNextCall(process)) break;  // leaves the call
    }
    return false;
}
