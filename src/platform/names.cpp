#include "platform/names.h"

#include <pwd.h>
#include <unistd.h>

#include <vector>

std::string platform::computerName() {
    char name[256] = "";
    return gethostname(name, sizeof name - 1) == 0 ? name : "";
}

std::string platform::userName() {
    std::vector<char> texts(4096);
    passwd record;
    passwd* found = nullptr;
    getpwuid_r(getuid(), &record, texts.data(), texts.size(), &found);
    return found ? found->pw_name : "";
}
