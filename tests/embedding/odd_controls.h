// Controls of all kinds that a window must get along with, each as small as it can be.
//
// `OddControls` offers them as classes of this process, so they need no module. `newest()` is the object that was made last.

#pragma once

#include "platform/components.h"
#include "velmorandine/controls.h"

template <class Self>
class Odd : public automation::Control<Self> {
public:
    static Self* newest() { return static_cast<Self*>(newest_); }
    Odd() { newest_ = this; }
    ~Odd() override {
        if (newest_ == this) newest_ = nullptr;
    }
    using automation::Control<Self>::window;

    void draw(HDC context, const RECT& place) override {
        const HBRUSH brush = CreateSolidBrush(color());
        FillRect(context, &place, brush);
        DeleteObject(brush);
    }
    COLORREF color() const { return static_cast<COLORREF>(color_); }
    int32_t number() const { return color_; }
    void setNumber(int32_t number) {
        this->change("Color", [&] { color_ = number; });
    }
    static std::span<const automation::Member> members() {
        static constexpr automation::Member all[] = {automation::property<&Self::number, &Self::setNumber>("Color")};
        return all;
    }

private:
    static inline Odd* newest_ = nullptr;
    int32_t color_ = 0x0000FF;
};

constexpr GUID oddId(uint8_t number) {
    return {0x6D0E2B10, 0x4A57, 0x4C11, {0x9B, 0x3E, 0x27, 0x51, 0x08, 0xC4, 0xD2, number}};
}

// Stands alone in its group, as an option button. Its events are `Switched`, with its text as a variable, and `Click`, as all know it.
class OptionControl final : public Odd<OptionControl> {
public:
    static constexpr automation::ClassDescription about = {"Odd.Option", "Option", oddId(1),
                                                           automation::usual_control | OLEMISC_ACTSLIKEBUTTON,
                                                           GUID_OPTIONVALUEEXCLUSIVE};
    static constexpr automation::Event<bool, std::string&> switched{"Switched", {"isOn", "text"}};
    static constexpr automation::Event<> clicked{"Click", {}, -600};

    bool isOn() const { return isOn_; }
    void setOn(bool isOn) {
        if (change("Value", [&] { isOn_ = isOn; })) fire(switched, isOn_, text);
    }
    void click() { fire(clicked); }
    std::string text = "option";

    static std::span<const automation::Member> members() {
        static constexpr automation::Member all[] = {
            automation::property<&OptionControl::isOn, &OptionControl::setOn>("Value").asDefault(),
            automation::method<&OptionControl::click>("PressIt"),
        };
        return all;
    }
    static std::span<const automation::EventDescription> events() {
        static constexpr automation::EventDescription all[] = {switched, clicked};
        return all;
    }

private:
    bool isOn_ = false;
};

class LabelControl final : public Odd<LabelControl> {   // hands the focus on to what comes after it
public:
    static constexpr automation::ClassDescription about = {
        "Odd.Label", "Label", oddId(2), automation::usual_control | OLEMISC_ACTSLIKELABEL | OLEMISC_NOUIACTIVATE};
};

class InvisibleControl final : public Odd<InvisibleControl> {
public:
    static constexpr automation::ClassDescription about = {"Odd.Invisible", "Invisible", oddId(3),
                                                           automation::usual_control | OLEMISC_INVISIBLEATRUNTIME};
};

// Has tools 30 pixels high at the frame's upper border, as long as it is used.
class ToolsControl final : public Odd<ToolsControl> {
public:
    static constexpr automation::ClassDescription about = {"Odd.Tools", "Tools", oddId(4), automation::usual_control};
    HRESULT answer = S_FALSE;   // when it asked for the space

    HRESULT DoVerb(int32_t verb, const MSG* message, IOleClientSite* site, int32_t index, HWND window,
                   const RECT* rectangle) override {
        const HRESULT result = Odd::DoVerb(verb, message, site, index, window, rectangle);
        if (verb == OLEIVERB_UIACTIVATE && frame()) {
            const BORDERWIDTHS widths{0, 30, 0, 0};
            answer = frame()->RequestBorderSpace(&widths);
            if (answer >= 0) answer = frame()->SetBorderSpace(&widths);
        }
        return result;
    }
};

class StubbornControl final : public Odd<StubbornControl> {   // doesn't leave while `stays`
public:
    static constexpr automation::ClassDescription about = {"Odd.Stubborn", "Stubborn", oddId(5),
                                                           automation::usual_control};
    bool stays = true;
    HRESULT InPlaceDeactivate() override { return stays && window() ? E_FAIL : Odd::InPlaceDeactivate(); }
    HRESULT SetClientSite(IOleClientSite* site) override {   // at its end it must
        stays &= site != nullptr;
        return Odd::SetClientSite(site);
    }
};

class ClosingControl final : public Odd<ClosingControl> {   // closes its own window when it is clicked
public:
    static constexpr automation::ClassDescription about = {"Odd.Closing", "Closing", oddId(6),
                                                           automation::usual_control};
    intptr_t receive(uint32_t message, uintptr_t word, intptr_t value) override {
        return message == WM_LBUTTONUP ? DestroyWindow(window()) : Odd::receive(message, word, value);
    }
};

class OddControls {
public:
    OddControls() {
        offer<OptionControl, LabelControl, InvisibleControl, ToolsControl, StubbornControl, ClosingControl>();
    }
    ~OddControls() {
        for (const uint32_t number : offers_) CoRevokeClassObject(number);
    }
    OddControls& operator=(OddControls&&) = delete;

private:
    template <class... Kinds>
    void offer() {
        const auto offerOne = [&](const GUID& id, auto give) {
            automation::Counted<IUnknown> factory;
            give(IID_IUnknown, reinterpret_cast<void**>(factory.out()));
            CoRegisterClassObject(id, factory.get(), &offers_.emplace_back());
        };
        (offerOne(Kinds::about.id, automation::giveFactory<Kinds>), ...);
    }
    std::vector<uint32_t> offers_;
};
