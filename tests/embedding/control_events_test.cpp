// Controls of other makers: their events run scripts, and they ask for their surroundings.

#include "../compiler/fixture.h"
#include "class_fields.h"
#include "control_site.h"
#include "dial.h"
#include "objmgr/classes/events.h"
#include "objmgr/instances/instance_fields.h"
#include "ole/application.h"
#include "ole/dialogs/insert_object.h"

namespace {

using system_classes::ActiveXControl;

// A script's object for a control, with a text in which its events write down what they got.
constexpr char dial_source[] = R"(global type uo_dial from ActiveXControl
   string Heard
   event long Click ()
   event long OCX_Turned (long value, string text)
   event long Ask (ref long value)
end type

event long Click ()
   Heard += "click;"
   return 0
end event

event long OCX_Turned (long value, string text)
   Heard += string(value) + text + ";"
   return 7
end event

event long Ask (ref long value)
   value = value * 2
   return 0
end event

event PropertyChanged (string name)
   Heard += "changed " + name + ";"
end event

event PropertyRequestEdit (string name, ref boolean canceledit)
   canceledit = object.Value = 50
end event

event ExternalException (unsignedlong resultcode, unsignedlong exceptioncode, string source, string description, string helpfile, unsignedlong helpcontext, ref ErrorAction action, ref any returnvalue)
   Heard += source + ":" + description + string(exceptioncode) + ";"
   action = ErrorSubstitute
   returnvalue = true
end event

public function string value ()
   return string(this.object.Value)
end function
)";

// Registers the Dial's factory with COM in this process, so a control that inserts dial_class gets
// a Dial the test can reach through Dial::newest. Tests play the control maker's part by firing
// its events and the window's part through the control.
class Dials : public Notes {
protected:
    Dials() {
        KZROI_Init();
        // Leads from the program's name to the class id, under which the factory is registered
        // below.
        enter("Sample.Dial\\CLSID", platform::idText(dial_class));
        platform::Counted<IUnknown> factory;
        automation::giveFactory<Dial>(IID_IUnknown, reinterpret_cast<void**>(factory.out()));
        EXPECT_EQ(CoRegisterClassObject(dial_class, factory.get(), &registration_), S_OK);
    }
    // The locals of the test are gone by now, so a count other than 0 means that someone still
    // holds a dial. The factory is withdrawn before the library ends.
    ~Dials() override {
        CoRevokeClassObject(registration_);
        EXPECT_EQ(Dial::count, 0);
        KZROI_Term();
    }
    // Fills in by hand what the insertion dialog would return, so no person is needed. The last
    // argument, 0, names no script class; DeclareTheirEvents passes one there.
    static void insertDial(const PlacedControl& control) {
        KZROI_OLEUIINSERTOBJECT chosen;
        chosen.isControl = true;
        chosen.isNew = false;
        chosen.classId = dial_class;
        ASSERT_EQ(KZROI_ControlInsertFromDialogResult(control.get(), &chosen, 0), 0);
        ASSERT_NE(Dial::newest, nullptr);
    }

private:
    // Returned by the registration and needed to revoke it.
    uint32_t registration_ = 0;
};

// Each fired event goes from the dial through the control to the script's object, which appends to
// Heard; the test then compares that text. Return values and reference arguments come back the
// same way.
TEST_F(Dials, RunScripts) {
    const Compiled::Sources sources = {{"uo_dial.sru", dial_source}};
    Compiled application(sources);
    ASSERT_EQ(application.messages, "");
    obThis* session = application.session();
    ob_obinst* made = nullptr;
    ASSERT_TRUE(rt_create_obinst(session, "uo_dial", &made));
    Near<ob_obinst> cell = made;
    // Counts the cell as a reference, which keeps the script's object alive until the cell is
    // cleared at the end.
    ob_insert_inst_ref_dbg(session, made, &cell, __FILE__, __LINE__);
    // Returns the text gathered so far and puts an empty string in its place, so each check sees
    // only the events since the last one.
    const auto heard = [&] {
        // Heard is the first field the class declares, so no search by name is needed.
        const uint32_t field = ob_get_first_user_field(session, made);
        const auto* text = static_cast<const char*>(ob_get_ptr_field(session, made, field));
        const std::string result = text ? text : "";
        ob_set_ptr_field(session, made, field, nullptr);
        OB_DATA_NODE empty = {};
        empty.set(nearAddress(ob_dup_string(session, "")), pointer_flags, type_string);
        ob_set_field(session, made, field, &empty);
        return result;
    };
    {
        const PlacedControl control(false, session, &cell);
        // The script's object finds its control through the number in this field; without it
        // controlOf could not lead from one to the other.
        ob_set_ulong_field(session, made, ActiveXControl::Handle, ole::numberOfControl(control.get()));
        EXPECT_EQ(ole::controlOf(session, made), control.get());
        insertDial(control);
        EXPECT_EQ(Dial::newest->fire(1), S_OK);
        // Automation passes arguments last first: element 0 is the text and element 1 the value.
        // The script joins them as value, text and semicolon, which gives "42°;".
        VARIANT arguments[2] = {}, result = {};
        arguments[0].type = VT_BSTR;
        arguments[0].text = SysAllocStringUtf8("°");
        arguments[1].type = VT_I2;   // what another type than declared becomes
        arguments[1].int16 = 42;
        EXPECT_EQ(Dial::newest->fire(2, arguments, &result), S_OK);
        EXPECT_EQ(result.int32, 7);
        EXPECT_EQ(heard(), "click;42°;");
        // The script doubles its reference argument, and the new value must arrive in the caller's
        // variable: 21 becomes 42.
        int32_t number = 21;
        VARIANT reference = {};
        reference.type = VT_BYREF | VT_I4;
        reference.reference = &number;
        EXPECT_EQ(Dial::newest->fire(3, {&reference, 1}), S_OK);
        EXPECT_EQ(number, 42);
        // The script has no event for this member, and the dial learns that from the error.
        EXPECT_EQ(Dial::newest->fire(4), DISP_E_MEMBERNOTFOUND);

        // Freezing is counted: two freezes and one release leave the events frozen. The click then
        // still succeeds for the dial, but the script hears nothing until the second release.
        KZROI_ControlFreezeEvents(control.get(), 1);
        KZROI_ControlFreezeEvents(control.get(), 1);
        KZROI_ControlFreezeEvents(control.get(), 0);
        EXPECT_EQ(Dial::newest->fire(1), S_OK);
        EXPECT_EQ(heard(), "");
        KZROI_ControlFreezeEvents(control.get(), 0);

        // The script cancels a change when the value is 50 at the time of the request. Going to 50
        // passes and is reported; going on to 60 is refused, so the dial stays at 50 and only one
        // change is heard.
        Dial::newest->setValue(50);
        Dial::newest->setValue(60);   // the script refuses
        EXPECT_EQ(Dial::newest->value(), 50);
        EXPECT_EQ(heard(), "changed Value;");

        // The standard event for errors: the arguments stand last first.
        VARIANT error[7] = {};
        // Element 0 is the last argument, which tells the dial whether to suppress its own
        // message. It points to a 16-bit value, as VT_BOOL demands.
        int16_t cancel = VARIANT_FALSE;
        error[0].type = VT_BYREF | VT_BOOL;
        error[0].reference = &cancel;
        // Elements 3, 5 and 6 are source, description and number; the rest stay empty. The script
        // writes them as "dial:stuck12;", and the substitute value true that it returns becomes
        // the cancel flag.
        error[3].type = VT_BSTR;
        error[3].text = SysAllocStringUtf8("dial");
        error[5].type = VT_BSTR;
        error[5].text = SysAllocStringUtf8("stuck");
        error[6].type = VT_I2;
        error[6].int16 = 12;
        EXPECT_EQ(Dial::newest->fire(DISPID_ERROREVENT, error), S_OK);
        EXPECT_EQ(cancel, VARIANT_TRUE);
        EXPECT_EQ(heard(), "dial:stuck12;");
        // Frees the strings allocated above. For a value by reference only the variant is reset,
        // so `cancel` on the stack is left alone.
        for (VARIANT& value : error) VariantClear(&value);
        for (VARIANT& value : arguments) VariantClear(&value);
    }
    // The control went with the block above, before the object whose cell it was given is let go.
    ob_clear_instance_ref(session, &cell);
}

TEST_F(Dials, KeepTheirStateAndSeeTheirSurroundings) {
    std::string image;
    {
        // The first control ends with this block, so the second can have the 17 only from the
        // image.
        const PlacedControl control;
        insertDial(control);
        Dial::newest->setValue(17);
        image = control.image();
        int32_t flag = 0;
        KZROI_ControlGetIsOCX(control.get(), &flag);
        EXPECT_EQ(flag, 1);
        KZROI_ControlEatsReturn(control.get(), &flag);
        EXPECT_EQ(flag, 1);
        KZROI_ControlEatsEscape(control.get(), &flag);
        EXPECT_EQ(flag, 0);
        KZROI_ControlGetIsButton(control.get(), &flag);
        EXPECT_EQ(flag, 1);

        // The dial's site answers questions about the surroundings through IDispatch, by the
        // standard numbers for ambient properties.
        const auto ambient = platform::query<IDispatch>(Dial::newest->site.get());
        const auto ask = [&](DISPID property) {
            DISPPARAMS none = {};
            automation::Value value;
            EXPECT_EQ(ambient->Invoke(property, IID_NULL, 0, DISPATCH_PROPERTYGET, &none, &value, nullptr, nullptr),
                      S_OK);
            return value;
        };
        // The colour is what Place::BackColor gives, and the display name is the object name that
        // PlacedControl sets.
        EXPECT_EQ(ask(DISPID_AMBIENT_BACKCOLOR).as<int32_t>(), 0x654321);
        // Place gives 2 for the alignment, but controls count differently, so the answer has to be
        // translated to 3.
        EXPECT_EQ(ask(DISPID_AMBIENT_TEXTALIGN).as<int32_t>(), 3);
        EXPECT_EQ(ask(DISPID_AMBIENT_DISPLAYNAME).as<std::string>(), "prices");
        EXPECT_TRUE(ask(DISPID_AMBIENT_USERMODE).as<bool>());
        // A changed attribute of the window reaches the dial as the number of the matching ambient
        // property, and the order of the two notices is checked as well.
        KZROI_ControlAttributeChanged(control.get(), ActiveXControl::TextColor);
        KZROI_ControlDisplayAsDefault(control.get(), 1);
        EXPECT_EQ(Dial::newest->ambientChanges,
                  (std::vector<DISPID>{DISPID_AMBIENT_FORECOLOR, DISPID_AMBIENT_DISPLAYASDEFAULT}));
        EXPECT_TRUE(ask(DISPID_AMBIENT_DISPLAYASDEFAULT).as<bool>());
    }
    const PlacedControl control;
    ASSERT_EQ(KZROI_ControlSetBinary(control.get(), image.data()), 0);
    ASSERT_NE(Dial::newest, nullptr);
    EXPECT_EQ(Dial::newest->value(), 17);
}

// What a tool does that puts a control into a window: its events become events of the object's class.
TEST_F(Dials, DeclareTheirEvents) {
    platform::TypeLibrary library = Dial::description();
    // Gives the library an id of its own, under which it is registered below.
    library.id = {0x5A3D1F00, 0x1111, 0x2222, {1, 2, 3, 4, 5, 6, 7, 12}};
    library.types[1].members[3].notes.name = "Error";   // has a meaning of its own
    ASSERT_EQ(platform::saveTypeLibrary(library, folder() + "/dial.tlb"), S_OK);
    // COM finds a type library in two steps: the class names the library's id, and the id with
    // version 1.0, language 0 and platform names the file.
    enter("CLSID\\" + platform::idText(dial_class) + "\\TypeLib", platform::idText(library.id));
    enter("TypeLib\\" + platform::idText(library.id) + "\\1.0\\0\\Win32", folder() + "/dial.tlb");

    const Compiled::Sources sources = {{"uo_new.sru", "global type uo_new from ActiveXControl\nend type\n"}};
    Compiled application(sources);
    ASSERT_EQ(application.messages, "");
    obThis* session = application.session();
    ob_group_class_id type = no_class_id;
    // The search gives the handle and fills in the group; both are needed to name the class.
    type.handle = ob_search_class_in_liblist(session, "uo_new", &type.group);
    // In design mode and without an instance, because the events are added to the class, not to
    // one object.
    const PlacedControl control(true, session);
    KZROI_OLEUIINSERTOBJECT chosen;
    chosen.isControl = true;
    chosen.isNew = false;
    chosen.classId = dial_class;
    ASSERT_EQ(KZROI_ControlInsertFromDialogResult(control.get(), &chosen, type.word()), 0);
    // Click, Turned and Ask keep their names, while Error would collide with the event that
    // objects already have and is declared as OCX_Error.
    for (const char* name : {"Click", "Turned", "Ask", "OCX_Error"}) {
        // Set anew for each name, so a token found earlier can't hide a missing event.
        ob_vtable_id row = ob_vtable_id::none;
        ob_get_event_token_id(session, type, name, &row);
        EXPECT_NE(row, ob_vtable_id::none) << name;
    }
}

// Its functions gather their results into one string each, which the test compares whole. Where a
// member fails, the Error event notes the number in Failed and substitutes 7, so the expression
// goes on.
constexpr char note_source[] = R"(global type uo_note from OleDocumentControl
   string Failed
end type

event Error (unsignedinteger errornumber, string errortext, string windowormenu, string object, string script, unsignedinteger line, ref ErrorAction action, ref any returnvalue)
   Failed += string(errornumber) + ";"
   action = ErrorSubstitute
   returnvalue = 7
end event

public function string Parts ()
   OleObject part
   part = this.object.Part.Part
   return string(part.Color) + string(part.NewObject("Sample.Note")) + string(part.ClearObject()) + string(part.None) + Failed
end function

public function string f ()
   blob stored
   string names, text
   unsignedlong pointer
   names = this.ClassLongName + "," + this.ClassShortName + "," + this.LinkItem + "," + this.DocFileName
   this.object.Color = 65280
   stored = this.ObjectData
   this.object.Color = 255
   this.ObjectData = stored
   names += "," + string(this.object.Color)
   names += "," + string(this.GetData(FormatText, text))
   names += "," + string(this.GetNativePointer(pointer)) + string(pointer <> 0)
   names += "," + string(this.ReleaseNativePointer(pointer)) + string(pointer)
   pointer = 4096
   names += "," + string(this.ReleaseNativePointer(pointer))
   names += "," + string(this.object.NewObject("Sample.Note"))
   return names
end function

public function string Secured ()
   OleObject other
   string answers
   try
      answers = string(this.object.Color)
   catch (RuntimeError member)
      answers = Left(member.GetText(), 21)
   end try
   other = create OleObject
   try
      return answers + string(other.SetAutomationPointer(this.object))
   catch (RuntimeError pointer)
      return answers + Left(pointer.GetText(), 29)
   end try
end function
)";

TEST_F(Dials, AndDocumentsAnswerScripts) {
    const Compiled::Sources sources = {{"uo_note.sru", note_source}};
    Compiled application(sources);
    ASSERT_EQ(application.messages, "");
    obThis* session = application.session();
    ob_obinst* made = nullptr;
    ASSERT_TRUE(rt_create_obinst(session, "uo_note", &made));
    Near<ob_obinst> cell = made;
    ob_insert_inst_ref_dbg(session, made, &cell, __FILE__, __LINE__);
    {
        const PlacedControl control(false, session, &cell);
        ob_set_ulong_field(session, made, ActiveXControl::Handle, ole::numberOfControl(control.get()));
        const ROIINSERTCLASSINFO info{"Sample.Note"};
        ASSERT_EQ(KZROI_ControlInsertClass(control.get(), &info), 0);
        // Runs a function of the script's object by name. The returned value belongs to the
        // session, so its text is copied before it is freed; a run that fails gives "failed".
        const auto answerOf = [&](const char* function) -> std::string {
            if (rtRoutineExecByName(session, function, no_class_id, made, class_of_instance, 0, nullptr, 0, 0, 1))
                return "failed";
            OB_DATA_NODE* result = rtReturnValGet(session);
            const std::string text = result ? application.show(*result) : "nothing";
            rtReturnValFree(session);
            return text;
        };
        // The two empty fields are the link item and file name, which an embedded object lacks.
        // 65280 shows that ObjectData brought back the colour from before it became 255. "0true"
        // and "00" are a pointer fetched and then released to 0, and the next -1 is the refusal of
        // the invented pointer 4096.
        EXPECT_EQ(answerOf("f"), "Coloured Note,Note,,,65280,-1,0true,00,-1,-1");
        // Reads as 255 for the colour, -1 and -1 for the two refused calls, 7 substituted for the
        // missing member None, and "36;" from Failed, which is added last and so already holds
        // that error.
        EXPECT_EQ(answerOf("Parts"), "255-1-1736;");   // errors of what the document gives are events here, too

        // What a document can do with files is not for secured sessions, and neither is what a file has.
        session->secured = secured_plugin;
        // Both calls throw. The script keeps the first 21 and 29 characters of the messages, which
        // end just after "cannot" and after the second function's name.
        EXPECT_EQ(answerOf("Secured"), "Function Color cannotFunction SetAutomationPointer");
        const std::u16string path = file("prices.note", "65280");
        const std::string name(path.begin(), path.end());
        ROIINSERTINFO link;
        link.file = name.c_str();
        link.isLink = 1;
        // Linking to a file is refused as well, and the control must be left without a link.
        EXPECT_NE(KZROI_ControlInsert(control.get(), &link), 0);
        EXPECT_FALSE(control->link);
        // Put back before the control is destroyed and the session ends.
        session->secured = 0;
    }
    ob_clear_instance_ref(session, &cell);
}

}   // namespace
