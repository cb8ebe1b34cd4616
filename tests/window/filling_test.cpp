// What the fields of objects mean for their windows.

#include "fixture.h"

#include "objmgr/instances/holders.h"
#include "toolkit/font.h"
#include "window/control_data.h"
#include "window/object_fields.h"

namespace {

// Objects of a class with these values, filled without a window.
class Filled {
public:
    Filled(const std::string& ancestor, const std::string& values)
        : compiled_({{"thing.sru", "global type thing from " + ancestor + "\n " + values + "\nend type\n"}}) {
        EXPECT_EQ(compiled_.messages, "");
        ob_obinst* created = nullptr;
        EXPECT_EQ(rt_create_obinst(compiled_.session(), "thing", &created), 1);
        object_ = std::make_unique<HeldObject>(compiled_.session(), created);
        fill();
    }
    ~Filled() { object_.reset(); }

    void fill() {
        EXPECT_EQ(FN_FieldGetCtl(compiled_.session(), *object_, systemClassOf(compiled_.session(), *object_), &control),
                  1);
    }
    int32_t field(uint32_t index) { return ob_get_int_field(compiled_.session(), *object_, index); }

    FN_CTLDATA control;

private:
    Compiled compiled_;
    std::unique_ptr<HeldObject> object_;
};

TEST(FillingTest, StylesFollowTheFields) {
    struct Case {
        const char *ancestor, *values;
        uint32_t style, extendedStyle;
    };
    const Case cases[] = {
        {"CheckButton", "boolean ThreeStates = true\n boolean AutoCheck = false", 0x54000005, 0},
        {"CheckButton", "boolean AutoCheck = true\n boolean RightToLeft = true", 0x54000203, 0x2000},
        {"DropDownList", "boolean AllowEditing = true\n boolean ListShown = true\n boolean VScrollBar = false",
         0x54000441, 0x200},
        {"TextList", "boolean RightToLeft = true\n boolean VScrollBar = false\n boolean Border = false", 0x54000101,
         0x7000},
        {"TextField",
         "TextCase TextCase = CaseUpper\n boolean Password = true\n boolean Border = false\n"
         " boolean HideSelection = true\n boolean AutoHScroll = false",
         0x54000028, 0},
        {"HorizontalTrackBar", "boolean SliderShown = false\n integer SliderSize = 9", 0x540000E1, 0},
        {"Window",
         "WindowType WindowType = WindowResponse\n boolean Visible = false\n boolean TitleBar = false\n"
         " boolean ControlMenu = false\n boolean MinimizeBox = false\n boolean MaximizeBox = false\n"
         " boolean Resizable = false",
         0x86800000, 0},
    };
    for (const Case& each : cases) {
        const Filled filled(each.ancestor, each.values);
        EXPECT_EQ(filled.control.style, each.style) << each.ancestor << std::hex << " " << filled.control.style;
        EXPECT_EQ(filled.control.extendedStyle, each.extendedStyle) << each.ancestor;
    }
}

TEST(FillingTest, ValuesThatMeanNothingBecomeOthers) {
    Filled label("Label",
                 "integer X = 10\n string FontFace = \"\"\n integer FontHeight = 0\n integer FontWeight = 700\n"
                 " CharacterSet FontCharacters\n FontPitch FontPitch\n FontFamily FontFamily");
    EXPECT_STREQ(label.control.fontWanted.face, "System");
    EXPECT_EQ(label.control.fontWanted.weight, 700);
    EXPECT_EQ(label.control.x, 2);
    EXPECT_EQ(label.field(3), 9);   // what two pixels are
    label.fill();
    EXPECT_EQ(label.field(3), 9);
    const Filled plain("Label",
                       "string FontFace = \"\"\n integer FontHeight = 0\n integer FontWeight = 0\n"
                       " CharacterSet FontCharacters\n FontPitch FontPitch\n FontFamily FontFamily");
    EXPECT_EQ(plain.control.fontWanted.height, -1);
    Filled list("DropDownList", "string Items[] = {\"\"}");
    EXPECT_TRUE(dataOf<ListData>(list.control).items.empty());
}

}   // namespace
