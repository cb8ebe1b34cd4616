#include <deque>
#include <mutex>

#include "document/formats.h"
#include "platform/lasting.h"
#include "platform/text.h"
#include "toolkit/font.h"

namespace richtext {

namespace {

constexpr size_t most_faces = 4096;

struct Faces {
    std::mutex lock;
    std::deque<std::string> names{"Arial"};
};

}   // namespace

uint16_t faceNumber(std::string_view name) {
    if (name.size() >= face_size) name = name.substr(0, platform::wholeCharacters(name.data(), face_size - 1));
    if (name.empty()) return 0;
    auto& faces = platform::lasting<Faces>();
    const std::lock_guard guard(faces.lock);
    for (size_t i = 0; i < faces.names.size(); ++i)
        if (faces.names[i] == name) return static_cast<uint16_t>(i);
    if (faces.names.size() >= most_faces) return 0;
    faces.names.emplace_back(name);
    return static_cast<uint16_t>(faces.names.size() - 1);
}

std::string faceName(uint16_t number) {
    auto& faces = platform::lasting<Faces>();
    const std::lock_guard guard(faces.lock);
    return faces.names[number < faces.names.size() ? number : 0];
}

}   // namespace richtext
