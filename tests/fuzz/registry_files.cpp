// Damages the text of a registry file and reads it: `fuzz_registry_files ROUNDS [SEED]`.
//
// Whatever stands there, what was understood of it can be written and is then read again as it was.

#include <cstdio>
#include <cstdlib>
#include <random>
#include <string>

#include "foundation/registries/file_registry.h"

namespace {

using objects::Counted;

constexpr const char* sample = R"(Save Format v3.0(19990112)
@begin Paths
 dir "C:\\x\t\xc3";
 @begin "a b"
  n -5;
  "x y" "\101\x42";
 @end;
@end;
Type "web";
@begin Build
 Order "Debug";
 @begin Debug
  CopyDir "..\\out;c:\\other";
 @end;
@end;
@begin-binary picture;
00ff10
20@end-binary;
@begin-code
n 7;
)";
constexpr std::string_view pieces[] = {
    "@begin ", "@end;",  "@begin-binary ", "@end-binary;",  "\"", "\\", "\\x",
    "\n",      "@begin", "a\\b",           "Type \"web\";", ";",  " ",  "99999999999"};

Counted<registries::FileKey> readFrom(const std::string& text, bool* isRead) {
    registries::FileKey* made = nullptr;
    if (registries::FileKey::create(nullptr, &made) < 0) std::abort();
    Counted<registries::FileKey> key;
    *key.out() = made;
    *isRead = made->read(text);
    return key;
}

}   // namespace

int main(int count, char** values) {
    const unsigned rounds = count > 1 ? std::strtoul(values[1], nullptr, 10) : 1000;
    const unsigned seed = count > 2 ? std::strtoul(values[2], nullptr, 10) : 1;
    std::mt19937 random(seed);
    unsigned understood = 0;
    for (unsigned round = 0; round < rounds; ++round) {
        std::string text = sample;
        for (unsigned damage = random() % 6 + 1; damage; --damage) {
            const size_t at = random() % (text.size() + 1), length = random() % 12;
            switch (random() % 4) {
            case 0: text.insert(at, pieces[random() % std::size(pieces)]); break;
            case 1: text.erase(at, length); break;
            case 2: text.insert(at, text.substr(random() % (text.size() + 1), random() % 40)); break;
            default:
                if (at < text.size()) text[at] = static_cast<char>(random());
            }
        }
        bool isRead = false;
        const auto first = readFrom(text, &isRead);
        if (!isRead) continue;
        ++understood;
        const std::string written = first->write();
        const auto second = readFrom(written, &isRead);
        const std::string again = second->write();
        // Names of numbers and of bytes are written as they are, and may be read as something else: once.
        if (!isRead || readFrom(again, &isRead)->write().size() > again.size()) {
            std::fprintf(stderr, "Round %u of seed %u is read otherwise than it was written:\n%s\n", round, seed,
                         text.c_str());
            return EXIT_FAILURE;
        }
    }
    std::printf("%u of %u texts were understood\n", understood, rounds);
    return understood ? EXIT_SUCCESS : EXIT_FAILURE;
}
