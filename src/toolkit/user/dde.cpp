#include "toolkit/dde.h"

#include <map>

#include "platform/global.h"
#include "platform/hand_out.h"
#include "platform/lasting.h"
#include "platform/lock.h"
#include "platform/within_memory.h"
#include "toolkit/message.h"
#include "toolkit/windows/names.h"

using namespace platform;

namespace {

struct Values {
    uintptr_t low, high;
};

bool hasBlock(uint32_t message) {
    return message == WM_DDE_ACK || message == WM_DDE_ADVISE || message == WM_DDE_DATA || message == WM_DDE_POKE;
}

// Atoms that came through here. A partner's message may name any number, and must not delete the atoms of others.
struct GlobalAtoms {
    CRITICAL_SECTION lock;
    std::map<uint16_t, uint32_t> counts;
};

}   // namespace

uint16_t GlobalAddAtomA(const char* name) {
    return withinMemory(uint16_t{0}, [&] {
        GlobalAtoms& atoms = lasting<GlobalAtoms>();
        const Locked lock(atoms.lock);
        const uint16_t atom = AddAtomA(name);
        if (atom) ++atoms.counts[atom];
        return atom;
    });
}

uint16_t GlobalDeleteAtom(uint16_t atom) {
    GlobalAtoms& atoms = lasting<GlobalAtoms>();
    const Locked lock(atoms.lock);
    const auto found = atoms.counts.find(atom);
    if (found == atoms.counts.end()) return atom;
    if (--found->second == 0) atoms.counts.erase(found);
    return DeleteAtom(atom);
}

uint32_t GlobalGetAtomNameA(uint16_t atom, char* buffer, int32_t size) {
    if (size <= 0) return 0;
    return withinMemory(0u, [&] {
        const std::string name = windows::nameOfAtom(atomName(atom));
        const bool exists = name != "#" + std::to_string(atom);   // which stands for one without a name
        return handOutCut(exists ? name : "", buffer, static_cast<uint32_t>(size));
    });
}

intptr_t PackDDElParam(uint32_t message, uintptr_t low, uintptr_t high) {
    if (!hasBlock(message)) return halves(static_cast<int32_t>(low), static_cast<int32_t>(high));
    const Values values{low, high};
    return blockWith({reinterpret_cast<const char*>(&values), sizeof values}, GMEM_MOVEABLE | GMEM_DDESHARE);
}

int32_t UnpackDDElParam(uint32_t message, intptr_t value, uintptr_t* low, uintptr_t* high) {
    Values values{lowHalf(value), highHalf(value)};
    if (hasBlock(message)) {
        const auto block = static_cast<HGLOBAL>(value);
        const auto* packed =
            GlobalSize(block) == sizeof values ? static_cast<const Values*>(GlobalLock(block)) : nullptr;
        values = packed ? *packed : Values{};
        if (!packed) return refuse(ERROR_INVALID_HANDLE);
        GlobalUnlock(block);
    }
    if (low) *low = values.low;
    if (high) *high = values.high;
    return 1;
}

int32_t FreeDDElParam(uint32_t message, intptr_t value) {
    return !hasBlock(message) || GlobalFree(static_cast<HGLOBAL>(value));
}
