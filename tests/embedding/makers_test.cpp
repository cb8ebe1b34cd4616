// Controls written with velmorandine/controls.h, in the place that a window gives them.

#include "control_site.h"
#include "odd_controls.h"
#include "ole/application.h"
#include "ole/dialogs/insert_object.h"
#include "platform/testing.h"

namespace {

using platform::Counted;

// Inserts, stores, rebuilds and listens to controls from odd_controls.h as a container would.
// `odd_` registers their classes before the constructor body calls `KZROI_Init`, and revokes them
// after `KZROI_Term`. One test carries a label's property through its stored image. The other
// follows an option button's events from their type description to a listener. Both reach the live
// object through the static `newest()`, so it must be read right after the control is made.
class Makers : public testing::Test {
protected:
    Makers() { KZROI_Init(); }
    ~Makers() override { KZROI_Term(); }

    // Fills in the dialog's result by hand, as if an existing control had been picked, so no
    // dialog is needed. The class id alone chooses the kind.
    template <class Kind>
    static Kind& insert(const PlacedControl& control) {
        KZROI_OLEUIINSERTOBJECT chosen;
        chosen.isNew = false;
        chosen.isControl = true;
        chosen.classId = Kind::about.id;
        EXPECT_EQ(KZROI_ControlInsertFromDialogResult(control.get(), &chosen, 0), 0);
        return *Kind::newest();
    }

private:
    const OddControls odd_;
};

TEST_F(Makers, KeepTheirPropertiesAndAreDrawnWhileAWindowIsDesigned) {
    std::string image;
    {
        const PlacedControl control(true);
        LabelControl& label = insert<LabelControl>(control);
        ASSERT_NE(&label, nullptr);
        EXPECT_EQ(control.color(), 0x0000FFu);
        label.setNumber(0x00FF00);
        image = control.image();
    }
    // The block's end has destroyed the first label, so what `newest()` finds below can only have
    // been built from the image.
    EXPECT_EQ(LabelControl::newest(), nullptr);
    const PlacedControl control(true);
    ASSERT_EQ(KZROI_ControlSetBinary(control.get(), image.data()), 0);
    EXPECT_EQ(LabelControl::newest()->number(), 0x00FF00);
    EXPECT_EQ(control.color(), 0x00FF00u);
}

// Writes down what it hears, and answers by the second argument.
class Listener final : public platform::CountedObject<Listener, IDispatch, IPropertyNotifySink> {
public:
    std::string heard;
    bool refuses = false;
    HRESULT GetTypeInfoCount(uint32_t*) override { return E_NOTIMPL; }
    HRESULT GetTypeInfo(uint32_t, LCID, ITypeInfo**) override { return E_NOTIMPL; }
    HRESULT GetIDsOfNames(const GUID&, const char16_t* const*, uint32_t, LCID, DISPID*) override { return E_NOTIMPL; }
    HRESULT Invoke(DISPID member, const GUID&, LCID, uint16_t, DISPPARAMS* arguments, VARIANT*, EXCEPINFO*,
                   uint32_t*) override {
        heard += std::to_string(member) + ":";
        // DISPPARAMS holds arguments last to first, so counting down writes them as declared:
        // `Switched` has `isOn` at index 1 and `text` at 0, giving "True,option,".
        for (uint32_t i = arguments->count; i--;)
            heard += automation::Value(arguments->arguments[i]).as<std::string>() + ",";
        const automation::Value answer("answered");
        // Index 0 is the last argument, here the by-reference `text`, so the answer lands in the
        // control's own string. `Click` has no arguments and is passed over.
        if (arguments->count) VariantPutInd(&arguments->arguments[0], &answer);
        return S_OK;
    }
    HRESULT OnChanged(DISPID property) override { return heard += "changed " + std::to_string(property) + " ", S_OK; }
    // S_FALSE forbids the change before it happens.
    HRESULT OnRequestEdit(DISPID) override { return refuses ? S_FALSE : S_OK; }
};

TEST_F(Makers, DescribeTheirEventsAndFireThem) {
    Counted<IDispatch> made;
    ASSERT_EQ(CoCreateInstance(OptionControl::about.id, IDispatch::id, reinterpret_cast<void**>(made.out())), S_OK);
    const automation::Object option(made.get());
    Counted<ITypeInfo> type, events;
    const TYPEATTR* attributes = nullptr;
    ASSERT_EQ(platform::query<IProvideClassInfo>(option.get())->GetClassInfo(type.out()), S_OK);
    uint32_t reference = 0;
    // The class lists its event interface at index 1; the guid read from it finds the connection
    // point below.
    ASSERT_EQ(type->GetRefTypeOfImplType(1, &reference), S_OK);
    ASSERT_EQ(type->GetRefTypeInfo(reference, events.out()), S_OK);
    ASSERT_EQ(events->GetTypeAttr(&attributes), S_OK);
    const FUNCDESC* switched = nullptr;
    ASSERT_EQ(events->GetFuncDesc(0, &switched), S_OK);
    EXPECT_EQ(attributes->functionCount, 2u);
    EXPECT_EQ(switched->parameters[0].type.type, VT_BOOL);
    EXPECT_EQ(switched->parameters[1].flags, PARAMFLAG_FIN | PARAMFLAG_FOUT);

    Counted<Listener> listener;
    *listener.out() = new Listener;
    const auto points = platform::query<IConnectionPointContainer>(option.get());
    uint32_t connections[2] = {};
    Counted<IConnectionPoint> all[2];
    ASSERT_EQ(points->FindConnectionPoint(attributes->guid, all[0].out()), S_OK);
    ASSERT_EQ(points->FindConnectionPoint(IPropertyNotifySink::id, all[1].out()), S_OK);
    // The cast picks one of the listener's two IUnknown bases. The second point has to query it
    // for IPropertyNotifySink.
    for (int32_t i = 0; i < 2; ++i)
        ASSERT_EQ(all[i]->Advise(static_cast<IDispatch*>(listener.get()), &connections[i]), S_OK);
    option.set("Value", true);
    // `Value` is the default member, hence property 0. The change is reported before event 1 is
    // fired.
    EXPECT_EQ(std::exchange(listener->heard, ""), "changed 0 1:True,option,");
    EXPECT_EQ(OptionControl::newest()->text, "answered");
    option.call("PressIt");
    EXPECT_EQ(std::exchange(listener->heard, ""), "-600:");
    const auto control = platform::query<IOleControl>(option.get());
    control->FreezeEvents(1);
    option.call("PressIt");
    control->FreezeEvents(0);
    listener->refuses = true;
    option.set("Value", false);
    EXPECT_TRUE(option.get("Value").as<bool>());
    for (int32_t i = 0; i < 2; ++i) EXPECT_EQ(all[i]->Unadvise(connections[i]), S_OK);
    option.call("PressIt");
    // Still empty after a press while frozen, a refused change and a press after Unadvise; thawing
    // doesn't deliver the frozen press later.
    EXPECT_EQ(listener->heard, "");
}

}   // namespace
