// Opens addresses in the user's browser, through the desktop's own command.
//
// The address is one argument of that command, so nothing in it is read as a command. Nobody waits for the browser: an
// intermediate process starts it and ends at once.

#include <fcntl.h>
#include <sys/wait.h>
#include <unistd.h>

#include "platform/user.h"

bool openInBrowser(const char* address) {
    if (*address == '-') return false;   // would be an option
    int result[2];                       // carries a byte when the command can't be started
    if (pipe2(result, O_CLOEXEC) != 0) return false;
    const pid_t child = fork();
    if (child == 0) {
        if (fork() == 0) {
            setsid();
            execlp("xdg-open", "xdg-open", address, static_cast<char*>(nullptr));
            while (write(result[1], "", 1) < 0) {
            }
        }
        _exit(0);
    }
    close(result[1]);
    char failed;
    const bool isStarted = child > 0 && read(result[0], &failed, 1) == 0;
    close(result[0]);
    if (child > 0) waitpid(child, nullptr, 0);
    return isStarted;
}
