// A control that does nothing but fire its event, as often as a script asks.

#include "velmorandine/controls.h"

class Ticker final : public automation::Control<Ticker> {
public:
    static constexpr automation::ClassDescription about = {
        "Bench.Ticker",
        "Ticker",
        {0x6B0E7A41, 0x52C9, 0x4D18, {0x8F, 0x3A, 0x17, 0xC4, 0x90, 0x2E, 0xD5, 0x6B}},
        automation::usual_control};
    static constexpr automation::Event<> ticked{"Ticked"};

    void tick(int32_t times) {
        for (int32_t i = 0; i < times; ++i) fire(ticked);
    }

    static std::span<const automation::Member> members() {
        static constexpr automation::Member all[] = {automation::method<&Ticker::tick>("Tick")};
        return all;
    }
    static std::span<const automation::EventDescription> events() {
        static constexpr automation::EventDescription all[] = {ticked};
        return all;
    }
    void draw(HDC, const RECT&) override {}
};

KZ_CLASSES(Ticker)
