// Scripts ask what classes declare.

#include "../../compiler/fixture.h"
#include "reflection/lookups.h"

namespace {

// Scripts use the reflection objects to describe classes, and the tests compare the text that they
// build. Most tests hand statements to run, which wraps them into a function of a new class
// n_asks, compiles that with the sample classes and returns what the function gives. Nested
// classes need sources of their own and are compiled apart. The last test calls the native lookups
// directly, to check how long a description lives when it is held by a reference.
constexpr const char* base = R"(global type n_base from NonVisualObject
   private long Hidden = 1
   protected long Kept = 2
   string Name = "base"
   event long Ring (long times)
end type
shared variables
   integer Calls = 7
end variables
public function long Twice (long n)
   return 2 * n
end function
private function long Secret (long n)
   return n
end function
event long Ring (long times)
   return 0
end event
)";
// Kept and Twice stand in n_base too, which shows how a listing merges a class with its ancestor.
// Find exists twice with different arguments, so a name alone does not settle which one is meant.
constexpr const char* child = R"(global type n_child from n_base
   constant integer Most = 5
   long Table[0 to 3, 2]
   string List[]
   n_child Next
   Hue Tint = Green
   privatewrite decimal(2) Sum = 1.5
   long Kept = 3
   blob(100) Picture
end type
external prototypes
   function long strlen (readonly string text) library "libc.so.6"
end prototypes
public function long Twice (long n)
   return 3 * n
end function
public function n_child Find (ref string names[3], readonly long n, Hue tint)
   long a
   string b[2, 3]
   if Next.Find(names, n, tint).Kept = 1 then a = 1   // the object lies in a variable without a name
   return Next
end function
public function string Find (integer n)
   return ""
end function
)";
constexpr const char* hue = R"(global type Hue enumeration
   Red
   Green
   Blue
end type
)";
constexpr const char* global = R"(global function long Answer (long question)
   return 42
end function
)";

// What a script with such statements puts into `s`.
std::string run(const std::string& statements, const char* declarations = "") {
    // The declarations land between the type and Run, so helper functions given there can be
    // called from the statements. These follow the declaration of s and may declare more
    // variables.
    const std::string asks = "global type n_asks from NonVisualObject\nend type\n" + std::string(declarations) +
                             "public function string Run ()\n   string s\n" + statements +
                             "\n   return s\nend function\n";
    Compiled application(
        {{"n_base.sru", base}, {"hue.sru", hue}, {"n_child.sru", child}, {"answer.srf", global}, {"n_asks.sru", asks}});
    // When compiling fails, the messages take the place of the result, so the comparison in the
    // test prints them.
    return application.messages.empty() ? application.call("n_asks", "Run") : application.messages;
}

TEST(Reflection, DescribesTypes) {
    // FindTypeDefinition also knows simple types and enumerations, while FindClassDefinition gives
    // null for hue. For n_child, DataTypeOf passes over n_base to nonvisualobject. The unknown
    // name gives "none" without a blank, so the "!" follows at once.
    EXPECT_EQ(run(R"(
   TypeDefinition t
   string names[] = {"n_child", "string", "hue", "window", "nobody"}
   integer i
   for i = 1 to UpperBound(names)
      t = FindTypeDefinition(names[i])
      if IsValid(t) then
         s += t.Name + "/" + t.DataTypeOf + "/" + String(t.IsSystemType) + String(t.IsVisualType) + &
            String(t.IsVariableLength) + " "
      else
         s += "none"
      end if
   end for
   if IsNull(FindClassDefinition("hue")) then s += "!"
)"),
              "n_child/nonvisualobject/falsefalsefalse string/string/falsefalsetrue hue/hue/falsefalsefalse "
              "window/window/truetruefalse none!");
}

TEST(Reflection, ListsVariables) {
    // Fields of ancestors come first. The two signs are the access for reading and for writing, so
    // privatewrite gives "+-". Kept stays protected in its ancestor's place but has the new value
    // 3. A dimension written as 2 runs from 1 to 2, and an open array shows 0:0. The shared
    // variable of n_base is not listed. The ending "-11true" is -1 for a second dimension that
    // Variables lacks, 1 for its lower bound, and null for element 99.
    EXPECT_EQ(run(R"(
   ClassDefinition c
   VariableDefinition v
   long i, d
   c = FindClassDefinition("n_child")
   for i = 1 to UpperBound(c.Variables)
      v = c.Variables[i]
      s += Access(v.ReadAccess) + Access(v.WriteAccess) + " " + v.TypeInfo.Name + " " + v.Name
      for d = 1 to UpperBound(v.Cardinality.Dimensions)
         s += "[" + String(v.Cardinality.Dimensions[d].LowerBound) + ":" + String(v.Cardinality.Dimensions[d].UpperBound) + "]"
      end for
      if v.IsConstant then s += " constant"
      if v.Kind = VariableShared then s += " shared"
      if UpperBound(v.Cardinality.Dimensions) < 1 and not IsNull(v.InitialValue) then s += " = " + String(v.InitialValue)
      s += "~n"
   end for
   s += String(UpperBound(c.Variables, 2)) + String(LowerBound(c.Variables)) + String(IsNull(c.Variables[99]))
)",
                  R"(
public function string Access (MemberAccess access)
   if access = AccessPublic then return "+"
   if access = AccessProtected then return "#"
   if access = AccessPrivate then return "-"
   return "?"
end function
)"),
              "++ classdefinition classdefinition\n"
              "++ string proxyname = \n"
              "-- long hidden = 1\n"
              "## long kept = 3\n"
              "++ string name = base\n"
              "++ integer most constant = 5\n"
              "++ long table[0:3][1:2]\n"
              "++ string list[0:0]\n"
              "++ n_child next\n"
              "++ hue tint = \n"
              "+- decimal sum = 1.50\n"
              "++ blob picture = \n"
              "-11true");
}

// The delimiter with dashes is needed because the script contains a parenthesis followed by a
// quote, which would end a plain raw string. Kind 0 marks an event. ReturnType is checked before
// its name is read. Bounds of arguments are not written, so names[3] shows as "string names".
constexpr const char* describe = R"--(
public function string Describe (ScriptDefinition f)
   string s
   long i
   VariableDefinition a
   if f.Kind = 0 then s = "event "
   if IsValid(f.ReturnType) then s += f.ReturnType.Name + " "
   s += f.Name + "("
   for i = 1 to UpperBound(f.Arguments)
      a = f.Arguments[i]
      if i > 1 then s += ", "
      if a.ArgumentKind = ByReference then s += "ref "
      if a.ArgumentKind = ByReadOnly then s += "readonly "
      s += a.TypeInfo.Name + " " + a.Name
   end for
   s += ")"
   if f.IsLocallyDefined then s += " own"
   if f.IsScripted then s += " scripted"
   if f.ExternalUserFunction <> "" then s += " in " + f.ExternalUserFunction
   for i = 1 to UpperBound(f.LocalVariables)
      s += " " + f.LocalVariables[i].Name
   end for
   return s + "~n"
end function
)--";

// A function that a descendant writes anew stands once, where the ancestor has it.
TEST(Reflection, ListsFunctionsAndEvents) {
    // Blanks around both the list and the name make Pos match whole words only. Ring comes from
    // n_base and so lacks "own", whereas Twice has it, being written anew. The external strlen
    // still counts as scripted. Of the locals of Find only a and b appear, not the nameless one
    // that holds an object.
    EXPECT_EQ(run(R"(
   ClassDefinition c
   long i
   c = FindClassDefinition("n_child")
   for i = 1 to UpperBound(c.Routines)
      if Pos(" twice find ring strlen ", " " + c.Routines[i].Name + " ") > 0 then s += Describe(c.Routines[i])
   end for
   s += Describe(FindFunctionDefinition("ANSWER"))
)",
                  describe),
              "long twice(long n) own scripted\n"
              "long strlen(readonly string text) own scripted in libc.so.6\n"
              "n_child find(ref string names, readonly long n, hue tint) own scripted a b\n"
              "string find(integer n) own scripted\n"
              "event long ring(long times) scripted\n"
              "long answer(long question) scripted\n");
}

// Their values are computed by functions of an object.
TEST(Reflection, IndirectFieldsHaveNoInitialValue) {
    // The values go through an any, as the fields differ in type. Only proxyname and transport
    // give something other than null here.
    EXPECT_EQ(run(R"(
   ClassDefinition c
   long i
   any x
   c = FindClassDefinition("connection")
   for i = 1 to UpperBound(c.Variables)
      x = c.Variables[i].InitialValue
      s += c.Variables[i].Name + String(IsNull(x)) + " "
   end for
)"),
              "classdefinitiontrue proxynamefalse transportfalse applicationnametrue errortexttrue errornumbertrue "
              "drivernametrue locationtrue traceoptionstrue optionstrue useridtrue connectstringtrue passwordtrue ");
}

TEST(Reflection, FindsTheFunctionThatACallMeans) {
    // Argument types are given as text, where case and outer blanks do not matter: " Integer "
    // selects the second Find. Malformed bounds give null, and so does an empty list, as no Find
    // goes without arguments. Twice resolves to the version of n_child; Secret is found although
    // it is private to n_base.
    EXPECT_EQ(run(R"(
   ClassDefinition c
   string one[] = {" Integer "}, other[] = {"ref string[3]", "readonly long", "hue"}, bad[] = {"integer[x]"}, none[]
   c = FindClassDefinition("n_child")
   s = Describe(c.FindMatchingFunction("find", one)) + Describe(c.FindMatchingFunction("Find", other))
   other[1] = "ref string[--3]"
   s += String(IsNull(c.FindMatchingFunction("find", other)))
   s += String(IsNull(c.FindMatchingFunction("find", bad))) + String(IsNull(c.FindMatchingFunction("find", none)))
   one[1] = "long"
   s += Describe(c.FindMatchingFunction("twice", one)) + Describe(c.FindMatchingFunction("secret", one))
)",
                  describe),
              "string find(integer n) own scripted\n"
              "n_child find(ref string names, readonly long n, hue tint) own scripted a b\n"
              "truetruetruelong twice(long n) own scripted\nlong secret(long n) scripted\n");
}

TEST(Reflection, DescribesObjectsTheirAncestorsAndItems) {
    // The loop ends because the Ancestor of velobject is not valid. Items come in the order of
    // their values here, from 0.
    EXPECT_EQ(run(R"(
   n_child child
   ClassDefinition c
   EnumerationDefinition e
   long i
   child = create n_child
   c = child.ClassDefinition
   while IsValid(c)
      s += c.Name + " "
      c = c.Ancestor
   end while
   e = FindTypeDefinition("hue")
   for i = 1 to UpperBound(e.Items)
      s += e.Items[i].Name + String(e.Items[i].Value)
   end for
)"),
              "n_child n_base nonvisualobject velobject red0green1blue2");
}

// The libraries are opened for the question, and stay while something of them is described.
TEST(Reflection, DescribesClassesOfOtherLibraries) {
    const Compiled other({{"n_far.sru", "global type n_far from NonVisualObject\n   long Count = 3\nend type\n"},
                          {"n_near.sru", "global type n_near from n_far\n   Hue Tint = Blue\nend type\n"},
                          {"hue.sru", hue}});
    ASSERT_EQ(other.messages, "");
    // Opening other libraries must not leave a different session current, so the pointer is
    // compared again at the end.
    obThis* before = rt_get_current_this();
    // The path is known only at run time and is therefore joined in ahead of the raw string. The
    // last variable of n_near is Tint, whose Blue prints as 2. After SetNull and GarbageCollect
    // only v is left, and its name must still be readable. The plain lookup before and the one in
    // a library that does not exist both give null.
    EXPECT_EQ(run("   string libraries[] = {\"" + other.library() + "\"}, bad[] = {\"nowhere.kzl\"}" + R"(
   ClassDefinition c
   VariableDefinition v
   if IsNull(FindClassDefinition("n_near")) then s = "unknown "
   c = FindClassDefinition("n_near", libraries)
   v = c.Variables[UpperBound(c.Variables)]
   s += c.Ancestor.Name + " " + v.TypeInfo.Name + String(v.InitialValue) + String(c.LibraryName = libraries[1])
   SetNull(c)
   GarbageCollect()
   s += v.Name + String(IsNull(FindClassDefinition("n_near", bad)))
)"),
              "unknown n_far hue2truetinttrue");
    EXPECT_EQ(rt_get_current_this(), before);
}

// Scripts can write to the field by which an object names its description.
TEST(Reflection, AnObjectWithoutADescriptionGivesNull) {
    // A description made with create describes nothing: its fields are null and its arrays have
    // the upper bound -1. Copying the Description of a working object does not make it work, and
    // overwriting that object's own with 77 cuts it off as well.
    EXPECT_EQ(run(R"(
   ClassDefinition made, c
   VariableDefinition v
   made = create ClassDefinition
   c = FindClassDefinition("n_child")
   s = String(IsNull(made.Name)) + String(IsNull(made.DataTypeOf)) + String(UpperBound(made.Routines)) + &
      String(IsNull(made.Ancestor)) + String(IsNull(made.Variables[1]))
   made.Description = c.Description
   s += String(IsNull(made.Name))
   c.Description = 77
   s += String(IsNull(c.Name))
)"),
              "truetrue-1truetruetruetrue");
}

// Title is a field of Window that only gets a new value here, while ok and s_place are classes
// within w_main, one a control and one a structure.
constexpr const char* window = R"(global type w_main from Window
   string Title = "main"
end type
type ok from PushButton within w_main
   string Text = "OK"
end type
type s_place structure
   long X
end type
)";

TEST(Reflection, DescribesClassesWithinOthers) {
    // Compiled here because run has a fixed set of sources. A nested class is named by its outer
    // class, a backtick and its own name, both in the listing and in a lookup. Title overrides the
    // ancestor's value yet is not user-defined, as Window declares it. The control ok appears as a
    // variable of the window too. NestedClasses[2] is s_place, hence the last true.
    Compiled application({{"w_main.srw", window}, {"n_asks.sru", R"(global type n_asks from NonVisualObject
end type
public function string Run ()
   string s
   ClassDefinition c, ok
   VariableDefinition all[]
   long i
   c = FindClassDefinition("w_main")
   for i = 1 to UpperBound(c.NestedClasses)
      s += c.NestedClasses[i].Name + " "
   end for
   ok = FindClassDefinition("w_main`ok")
   s += ok.WithInClass.Name + " " + ok.DataTypeOf + " "
   all = c.Variables
   for i = 1 to UpperBound(all)
      if all[i].IsControl then s += "control " + all[i].Name
      if all[i].Name = "title" and all[i].OverridesAncestorValue then
         s += all[i].Name + " = " + String(all[i].InitialValue) + " " + String(all[i].IsUserDefined) + " "
      end if
   end for
   return s + String(c.IsVisualType) + String(c.NestedClasses[2].IsStructure)
end function
)"}});
    ASSERT_EQ(application.messages, "");
    EXPECT_EQ(application.call("n_asks", "Run"),
              "w_main`ok w_main`s_place w_main pushbutton title = main false control oktruetrue");
}

// Native code may keep a description longer than the run, or even than the session.
TEST(Reflection, DescriptionsOutliveTheirRun) {
    std::vector<reflection::TypeDefinition*> kept;
    std::string name;
    // Declared outside the block, so that the library of n_far outlasts the session that reads it.
    const Compiled other(Compiled::Sources{{"n_far.sru", "global type n_far from NonVisualObject\nend type\n"}});
    {
        Compiled application(Compiled::Sources{{"n_base.sru", base}});
        obThis* session = application.session();
        kept.push_back(reflection::findClass(reflection::sessionFor(session, {}), "n_base"));
        kept.push_back(reflection::findClass(reflection::sessionFor(session, {other.library()}), "n_far"));
        for (reflection::TypeDefinition* one : kept) {
            ASSERT_NE(one, nullptr);
            // This reference is what keeps the description past the end of the run; the release at
            // the end of the test matches it.
            one->addReference();
        }
        // The group of a class stays locked while its description is held.
        EXPECT_EQ(ob_is_group_locked(session, kept[0]->group()), 1);
        const char* library = other.library().c_str();
        // Asking for the same library again gives the type session that the description of n_far
        // already uses.
        TypeInfoSession* before = ob_get_typeinfo_session(session, &library, 1);
        EXPECT_EQ(before, &kept[1]->types());
        ob_end_run(session);
        // Ending the run drops that type session from the lookup, so the same question now gets
        // another one. The kept descriptions still answer with their names.
        EXPECT_NE(ob_get_typeinfo_session(session, &library, 1), before);
        for (reflection::TypeDefinition* one : kept) {
            EXPECT_GE(one->getName(name), 0);
            EXPECT_TRUE(name == "n_base" || name == "n_far");
        }
    }
    for (reflection::TypeDefinition* one : kept) {
        // With the session gone the object still exists but has nothing to describe, so getName
        // reports that instead of a name. The release then returns 0, as the test held the last
        // reference.
        EXPECT_EQ(one->getName(name), definition_missing);
        EXPECT_EQ(one->release(), 0);
    }
}

}   // namespace
