// Names that stand for numbers in the whole process: atoms, and messages that programs agree on by name.
//
// Atoms are counted: each `AddAtomA` needs its `DeleteAtom`. A message keeps its number as long as the process lasts.

#include "toolkit/windows/names.h"

#include <algorithm>

#include "platform/lasting.h"
#include "platform/within_memory.h"
#include "toolkit/message.h"
#include "toolkit/windows/window_record.h"

using namespace platform;

namespace {

constexpr uint32_t first_number = 0xC000, last_number = 0xFFFF;   // for both kinds

struct Atom {
    uint32_t number, uses;
};
struct Names {
    CRITICAL_SECTION lock;
    windows::ByName<uint32_t> messages;
    windows::ByName<Atom> atoms;
    uint32_t lastAtom = first_number - 1;
};

// Numbers are used again, but late: conversations make and delete atoms all the time. 0 when all are taken.
uint32_t nextFree(const Names& names) {
    uint32_t number = names.lastAtom;
    for (size_t tries = 0; tries <= names.atoms.size(); ++tries) {
        number = number >= last_number ? first_number : number + 1;
        if (std::ranges::none_of(names.atoms, [=](const auto& each) { return each.second.number == number; }))
            return number <= last_number && names.atoms.size() <= last_number - first_number ? number : 0;
    }
    return 0;
}

}   // namespace

std::string platform::windows::nameOfAtom(const char* atom) {
    const auto number = reinterpret_cast<uintptr_t>(atom);
    auto& names = lasting<Names>();
    Locked guard(names.lock);
    for (const auto& [text, each] : names.atoms)
        if (each.number == number) return text;
    return "#" + std::to_string(number);
}

uint32_t RegisterWindowMessageA(const char* name) {
    auto& names = lasting<Names>();
    Locked guard(names.lock);
    const uint32_t next = first_number + static_cast<uint32_t>(names.messages.size());
    if (auto known = names.messages.find(name); known != names.messages.end()) return known->second;
    if (next > last_number) return 0;
    return withinMemory(0u, [&] { return names.messages.emplace(name, next).first->second; });
}

uint16_t AddAtomA(const char* name) {
    auto& names = lasting<Names>();
    Locked guard(names.lock);
    return withinMemory(uint16_t{0}, [&] {
        auto known = names.atoms.find(name);
        if (known == names.atoms.end()) {
            const uint32_t number = nextFree(names);
            if (!number) return uint16_t{0};
            known = names.atoms.emplace(name, Atom{number, 0}).first;
            names.lastAtom = number;
        }
        ++known->second.uses;
        return static_cast<uint16_t>(known->second.number);
    });
}

uint16_t DeleteAtom(uint16_t atom) {
    auto& names = lasting<Names>();
    Locked guard(names.lock);
    auto known = std::ranges::find_if(names.atoms, [=](const auto& each) { return each.second.number == atom; });
    if (known == names.atoms.end()) return atom;
    if (--known->second.uses == 0) names.atoms.erase(known);
    return 0;
}
