// Short ways to make and read objects, and an object that tells when it ends.

#pragma once

#include <functional>
#include <string>

#include "foundation/objects/counted.h"
#include "velmorandine/utilities.h"

using namespace objects;

inline Counted<IString> text(const char* characters) {
    Counted<IString> string;
    CreateString(characters, string.out());
    return string;
}

inline std::string read(const Counted<IString>& string) {
    const char* characters = nullptr;
    if (!string || string->GetText(&characters) != S_OK || !characters) return "(none)";
    return characters;
}

// What the object prints as.
inline std::string printed(IUnknown* object) {
    Counted<IString> string;
    if (auto printable = query<IPrintable>(object)) printable->ToString(string.out());
    return read(string);
}

class Probe final : public CountedObject<Probe, IServiceObserver> {
public:
    explicit Probe(std::function<void()>* atEnd = nullptr) noexcept : atEnd_(atEnd) { ++alive; }
    ~Probe() {
        --alive;
        if (atEnd_) (*atEnd_)();
    }

    HRESULT ServicesCleared() override {
        ++told;
        if (whenTold) whenTold();
        return S_OK;
    }

    inline static int alive = 0;
    int told = 0;
    std::function<void()> whenTold;

private:
    std::function<void()>* atEnd_;
};

inline Counted<Probe> probe(std::function<void()>* atEnd = nullptr) {
    Counted<Probe> made;
    createObject<Probe>(made.out(), atEnd);
    return made;
}
