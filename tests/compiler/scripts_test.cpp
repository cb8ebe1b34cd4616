// What statements and expressions do when they run: a table of scripts, each the body of a function that gives a text.

#include "fixture.h"

namespace {

struct Script {
    const char* name;
    const char* body;
    const char* result;
};

const Script scripts[] = {
    {"a constant", "return \"abc\"", "abc"},
    {"precedence", "return 2 + 3 * 4 - 1", "13"},
    {"whole numbers are divided exactly", "return 7 / 2", "3.5"},
    {"a quotient of whole numbers is an exact decimal",
     "long n = 7\n decimal a = n / 100, b = 0.07, c = 1 - n / 100\n if a = b and a + c = 1 then return String(n / 7 * "
     "7)",
     "7"},
    {"small integers are added as long", "integer a = 30000\n integer b = 30000\n return a + b", "60000"},
    {"texts are joined", "string s = \"a\"\n s += \"b\"\n s = s + \"c\" + s\n return s", "abcab"},
    {"a decimal keeps its places", "decimal(2) d = 1.005\n d = d * 3\n return d", "3.03"},
    {"multiplying a long by a fraction", "long n = 10\n n *= 1.5\n return n", "15"},
    {"a constant is converted like a value", "long n = 2.5\n decimal d = 2.5\n long m = d\n return n * 10 + m", "33"},
    {"a constant that no decimal holds", "decimal d = 1e30\n return IsNull(d)", "true"},
    {"counting up", "long i, n\n for i = 1 to 10\n n += i\n end for\n return n", "55"},
    {"counting down by two", "long i, n\n for i = 9 to 1 step -2\n n += i\n end for\n return n", "25"},
    {"counting to the end of the type, up and down",
     "long n, i, last = 2147483647\n integer k\n ulong u\n for i = 2147483640 to last\n n++\n end for\n"
     " for i = -2147483640 to -2147483648 step -3\n n++\n end for\n for k = 32760 to 32767\n n++\n end for\n"
     " for u = 2 to 0 step -1\n n++\n end for\n return n",
     "22"},
    {"with a step that is worked out",
     "long n, i, last = 2147483647, by = 5\n for i = 2147483640 to last step by\n n++\n end for\n by = -5\n"
     " for i = -2147483640 to -last step by\n n++\n end for\n return n",
     "4"},
    {"leaving and going on",
     "long i, n\n for i = 1 to 100\n if i = 3 then continue\n if i > 5 then exit\n n += i\n"
     " end for\n return n",
     "12"},
    {"while and repeat", "long n\n while n < 5\n n++\n end while\n repeat\n n--\n until n <= 2\n return n", "2"},
    {"choosing",
     "long n = 7\n string s\n case n\n when 1, 2\n s = \"a\"\n when 3 to 9\n s = \"b\"\n else\n s = \"c\"\n"
     " end case\n return s",
     "b"},
    {"an array that grows", "long a[]\n a[3] = 5\n a[1] = 2\n return UpperBound(a) * 10 + a[1] + a[3]", "37"},
    {"two dimensions", "long a[2, 0 to 3], i\n a[2, 3] = 7\n a[1, 0] = 1\n return a[2, 3] * 10 + a[1, 0]", "71"},
    {"a list of values", "string a[] = {\"x\", \"y\"}\n return a[2] + a[1]", "yx"},
    {"a variable begins anew in each round",
     "long i\n string all\n for i = 1 to 3\n string s\n s += \"x\"\n all += s\n end for\n return all", "xxx"},
    {"whatever its type",
     "long i\n string all\n for i = 1 to 3\n s_point p\n any a\n n_other o\n blob b\n if IsValid(o) then all += \"o\"\n"
     " p.x += i\n all += String(p.x + Len(b))\n b = Blob(\"x\")\n o = create n_other\n a = 1\n end for\n return all",
     "123"},
    {"an exception is caught by its class",
     "long a[]\n string s = \"\"\n try\n a[1] = a[9]\n catch (NullObjectError e)\n s = \"wrong\"\n"
     " catch (RuntimeError f)\n s = \"caught\"\n finally\n s += \"!\"\n end try\n return s",
     "caught!"},
    {"return runs the finally block", "try\n return Late()\n finally\n Note = \"f\"\n end try", "late"},
    {"a finally block doesn't change the text that is returned",
     "string s = \"longer than a register has room for\"\n try\n return s\n finally\n s = \"changed\"\n end try",
     "longer than a register has room for"},
    {"an any value", "any x = 5\n x = x + 1\n string s = \"b\"\n any y = s\n if y = \"b\" then return x", "6"},
    {"overloads", "return Kind(1) + Kind(\"a\") + Kind(1.5)", "long text number"},
    {"by reference", "long n = 4\n Change(n)\n return n", "8"},
    {"fields and constants", "Note = \"n\"\n this.Count = Limit\n Count++\n return Note + Kind(this.Count - 100)",
     "nlong "},
    {"an event", "return event Asked(3)", "9"},
    {"by name", "any x\n x = dynamic this.Kind(\"a\")\n return x", "text "},
    {"by name, with arguments of other types each time",
     "any x\n string all, s = \"a\"\n long i, n = 4\n double d = 0.5\n decimal(2) m = 0.5\n for i = 1 to 3\n"
     " x = dynamic this.Kind(i)\n all += x\n x = dynamic this.Kind(s + \"b\")\n all += x\n x = dynamic this.Kind(d)\n "
     "all += x\n"
     " dynamic this.Change(n)\n x = dynamic this.Length(s)\n n += x\n x = dynamic this.Length(s + \"bc\")\n n += x\n"
     " x = dynamic this.Joined(s, 2, m)\n s = x\n end for\n return all + String(n) + s",
     "long text numberlong text numberlong text number108a2,0.502,0.502,0.50"},
    {"by name, with objects of other classes each time",
     "n_other o[2]\n any x\n string all\n long i\n o[1] = create n_other\n o[2] = create n_child\n for i = 1 to 4\n"
     " o[Mod(i, 2) + 1].Value = i\n x = dynamic o[Mod(i, 2) + 1].Twice()\n all += String(x) + \" \"\n"
     " x = dynamic this.ValueOf(o[Mod(i, 2) + 1])\n all += String(x) + \" \"\n end for\n return all",
     "3 1 4 2 7 3 8 4 "},
    {"by name, and it fails",
     "n_other o\n string s\n any x\n long i\n for i = 1 to 2\n try\n x = dynamic this.Fail()\n catch (n_fault f)\n"
     " s += String(f.Code)\n end try\n try\n x = dynamic this.Kind(i, i)\n catch (RuntimeError e)\n s += \"e\"\n"
     " end try\n try\n x = dynamic o.Twice()\n catch (RuntimeError g)\n s += \"g\"\n end try\n end for\n return s",
     "42eg42eg"},
    {"an object of another class", "n_other o\n o = create n_other\n o.Value = 4\n return o.Twice()", "8"},
    {"a structure is copied", "s_point p, q\n p.x = 1\n q = p\n q.x = 2\n return p.x", "1"},
    {"a global function", "return Square(9)", "81"},
    {"an overridden function, and the ancestor's",
     "n_child c\n n_other o\n c = create n_child\n c.Value = 3\n o = c\n"
     " return o.Twice()",
     "7"},
    {"a shared variable is one for all objects",
     "n_other a, b\n a = create n_other\n b = create n_other\n a.Note()\n return b.Note()", "2"},
    {"a function of a C library", "return strlen(\"four\")", "4"},
    {"a function that is only reading", "string s = \"abc\"\n return Length(s + \"d\") + Length(s)", "7"},
    {"a value survives a call that changes its variable", "Note = \"old\"\n return Note + Renamed()", "oldnew"},
    {"types of numbers", "integer i = 7\n real r = 0.5\n double d = 2\n decimal m = 1.25\n return (i + m) * d + r",
     "17"},
    {"powers and signs", "long n = 3\n return -n ^ 2 + 2 ^ -1", "-8.5"},
    {"texts are compared by their order", "if \"a\" < \"b\" and not \"b\" = \"a\" then return \"yes\"", "yes"},
    {"characters", "char c = \"x\"\n string s\n s = c\n if c = \"x\" then return s + c", "xx"},
    {"an array of characters is compared as a text",
     "char c[3]\n string s = \"abc\"\n c = s\n if c = s and \"abd\" > c and c <> \"ab\" then return s + c", "abcabc"},
    {"an object that is missing is noticed before the value is worked out",
     "n_other o\n long a[], zero\n string s\n try\n o.Value = 1 / zero\n"
     " catch (RuntimeError e)\n s = String(e.Number)\n end try\n try\n o.Value = a[3]\n catch (RuntimeError f)\n"
     " s += String(f.Number)\n end try\n try\n o.Value = Len(Renamed())\n catch (RuntimeError g)\n"
     " s += String(g.Number)\n end try\n return s + Note",
     "222"},
    {"a power that gives the largest double is too large",
     "double d = 1.7976931348623157E+308, one = 1\n string s\n try\n d = d ^ one\n catch (RuntimeError e)\n"
     " s = String(e.Number)\n end try\n return s + String(2 ^ 10, \"0\")",
     "251024"},
    {"negative subscripts",
     "long a[-3 to 3, -2 to 2], i = -2, n = -1\n a[i, n] = 7\n a[n, i] = 5\n a[-3, -2] = 3\n a[3, 2] = 1\n"
     " string s\n s = String(a[i, n]) + String(a[-1, -2]) + String(a[i + n, i]) + String(a[3, 2]) + String(a[0, 0])\n"
     " try\n a[i, n * 3] = 1\n catch (RuntimeError e)\n s += String(e.Number)\n end try\n return s",
     "753103"},
    {"the remainder of a division by 1",
     "long n = 7\n double d = 7.25\n ulong w = 3000000000\n return Mod(n, 1) + Mod(-n, 1) * 10 + Mod(d, 1) * 100 + "
     "Mod(w, 1)",
     "25"},
    {"a product of real numbers in variables of any type is too large",
     "real r = 1e30\n any a, b\n a = r\n b = r\n string s = ClassName(a)\n try\n a = a * b\n"
     " catch (RuntimeError e)\n s += String(e.Number)\n end try\n return s",
     "real25"},
    {"a ulong in a variable of any type is large",
     "ulong w = 3000000000\n long n = 5\n any a, b\n a = w\n b = n\n"
     " return String(a > b) + String(b > a) + String(a = w) + String(a > n)",
     "truefalsetruetrue"},
    {"an array of objects in a variable of any type",
     "n_other o[], one\n any a\n a = o\n string s\n s = ClassName(a) + String(IsValid(a))\n one = create n_other\n"
     " o[2] = one\n a = o\n return s + ClassName(a) + String(IsValid(a))",
     "n_otherfalsen_otherfalse"},
    {"a variable without an object is not null", "n_other o\n return String(IsNull(o)) + String(IsValid(o))",
     "falsefalse"},
    {"functions on texts", "return Upper(Trim(\"  ab \")) + Lower(\"C\")", "ABc"},
    {"numbers are shown by a format", "long n = 7\n return String(n, \"000\") + String(1234.5, \" #,##0.00\")",
     "007 1,234.50"},
    {"characters and texts that are made of them",
     "long n = 65\n char c\n string s\n c = Char(n)\n s = c + Char(\"xyz\") + Space(2) + Fill(\"abc\", 7) + Fill(\"\", "
     "3)"
     "\n SetNull(n)\n if IsNull(Char(n)) and IsNull(Space(n)) then s += Space(-1) + \"!\"\n return s",
     "Ax  abcabca!"},
    {"remainder, least and greatest", "return Mod(17, 5) * 100 + Min(3, 4) * 10 + Max(1.5, 2)", "232"},
    {"whole quotients by a variable",
     "long i, j, n, a = -2147483648, b = -1, none\n string s\n for i = -7 to 7 step 7\n for j = -2 to 3 step 5\n n = i "
     "/ j\n"
     " s += String(Int(i / j)) + String(n) + \" \"\n end for\n end for\n s += String(a / b) + String(Int(a / (b + "
     "2)))\n"
     " n = a / b\n s += String(n)\n SetNull(none)\n n = none / b\n s += String(IsNull(n))\n try\n n = 5\n n = Int(b / "
     "none)\n"
     " catch (RuntimeError e)\n s += \"e\" + String(n)\n end try\n return s",
     "33 -3-2 00 00 -4-3 22 2147483648-2147483648-2147483648truee5"},
    {"quotients of whole numbers",
     "long a = -7, b, c, d = 70000\n b = a / 2\n c = Int(a / 2)\n integer e = a / 2\n"
     " return b * 1000 + c * 100 + Int(d / 3) + e",
     "19930"},
    {"whole numbers without a sign",
     "ulong u = 4000000000, v = 5\n long n\n if u > v and not u < v then n = 1\n u = u * 3 + 7\n u--\n u += v\n"
     " v = Int(u / 4)\n return Mod(u, 1000) * 10 + n + Mod(v, 100)",
     "4245"},
    {"numbers as texts, and back",
     "double d = 2.5, tiny = -0.001\n decimal m = -0.05, n = Dec(\"12.50\")\n long i = -7\n char c = \"x\"\n string s, "
     "mask = \"0.00\"\n"
     " s = String(d) + String(-d / 100) + String(d, \"0\") + String(0.125, mask) + String(tiny, mask) + String(1e15) + "
     "c\n"
     " s += String(m) + String(n) + String(m, \"0.0\") + String(n / 3, mask) + String(i, mask) + String(-i, \"000\")\n"
     " return s + String(Double(\"-1.25\") + Double(\"1e2\") + Double(\".5\") + Double(\"x\")) + "
     "String(Dec(\"1,234.5\"))",
     "2.5-0.02530.13-0.001000000000000000x-0.0512.50-0.14.17-7.0000799.251234.5"},
    {"decimals of many digits",
     "decimal a = 1234567890.123456789, b, c = -0.12345678901234567890\n b = 999999999999999999 * 999999999999999999\n"
     " return String(a) + String(c) + String(IsNull(b))",
     "1234567890.123456789-0.123456789012345679true"},
    {"an array grows only after the value",
     "long a[], i\n s_point p[]\n any v[]\n for i = 1 to 3\n a[UpperBound(a) + 1] = UpperBound(a) * 2\n"
     " p[UpperBound(p) + 1].x = UpperBound(p)\n v[UpperBound(v) + 1] = v\n end for\n a[5] += a[UpperBound(a)]\n"
     " return a[2] * 1000 + a[5] * 100 + p[3].x * 10 + UpperBound(v[3])",
     "2422"},
    {"a field is found only after the value",
     "s_point p\n p.y = Renewed(p)\n p.x += Renewed(p)\n return p.x * 10 + p.y", "50"},
    {"lists of lists", "any v\n v = {{1, 2}, {3, 4, 5}}\n return UpperBound(v[2]) * 10 + v[1][2]", "32"},
    {"places and lengths of arguments and results",
     "return String(Fitted(1.005, Blob(\"abcd\"))) + String(Cut(\"xyz\"))", "9.02xy"},
    {"fields with a date",
     "n_other o[2]\n date d = Date(2026, 1, 1), none\n long i\n string s\n SetNull(none)\n o[1] = create n_other\n"
     " o[2] = create n_other\n for i = 1 to 4\n o[1].Day = RelativeDate(d, i)\n o[2].Day = o[1].Day\n d = o[2].Day\n"
     " o[1].Day = Date(2000, 1, i)\n s += String(Day(d)) + String(o[2].Day > o[1].Day)\n if i = 3 then o[1].Day = "
     "none\n"
     " end for\n return s + String(IsNull(o[1].Day)) + String(o[1].Day) + String(o[2].Day)",
     "2true4true7true11truefalse1/4/001/11/26"},
    {"dates and times",
     "date a = Date(2026, 12, 31), b, none\n time t = Time(23, 0, 0), u\n string s\n long i\n SetNull(none)\n b = a\n"
     " for i = 1 to 3\n a = RelativeDate(a, i)\n u = RelativeTime(t, i * 1000)\n t = u\n end for\n"
     " b = RelativeDate(b, DaysAfter(b, a) - Day(b))\n none = RelativeDate(none, 1)\n if b < a and a <> none then s = "
     "\"wrong\"\n"
     " if RelativeDate(a, -1) < a and not Time(1, 2, 3) >= t then s += String(DayNumber(RelativeDate(a, 1)))\n"
     " return s + String(a) + String(b) + String(t) + String(Later(a)) + String(a = Date(2027, 1, 6)) + "
     "String(IsNull(none))"
     " + String(Year(a) + Month(a) + Hour(t) + Minute(t) + Second(t) + SecondsAfter(t, u))",
     "51/6/2712/6/2623:59:591/13/27truetrue2169"},
    {"numbers of single precision",
     "real r = 0.1, q, z\n double d = r\n long n = 16777217\n uint u = 3\n q = n\n z = q\n r += 0.2\n r = r * 3 - 0.5 "
     "+ u\n"
     " if r > 3.39 and r < q and not q = n then q -= 1\n SetNull(z)\n z = z * r + 1\n if IsNull(z) then u = r\n n = q\n"
     " return String(r) + \" \" + String(d = 0.1) + \" \" + String(n) + \" \" + String(u)",
     "3.400000095367432 false 16777216 3"},
    {"an overflow of single precision",
     "real r = 2e38, q = 1\n try\n r += r\n catch (RuntimeError e)\n q += 2\n end try\n"
     " try\n r *= 2\n catch (RuntimeError f)\n q += 4\n end try\n return String(q) + String(r > 3e38)",
     "7true"},
    {"a negative number has whole powers alone",
     "double x = -8, y = 0.5, r = 1\n try\n r = x ^ y\n catch (RuntimeError e)\n r += x ^ 3 + Max(x, y) + Sin(0) + x ^ "
     "2\n"
     " end try\n return r",
     "-446.5"},
    {"small whole numbers without a sign",
     "uint u = 65000, v = 3\n long n = 70000\n ulong l = 4000000000\n double d = 65535\n u += 600\n u++\n u *= v\n"
     " n = n * 10 + u\n v = n\n v -= 50000\n l *= 2\n l -= v\n if v > 40000 and u < v then u--\n u = d\n"
     " integer i = u\n d = u\n return String(n) + \" \" + String(v) + \" \" + String(l) + \" \" + String(i + d)",
     "700195 60371 3704972333 65534"},
    {"whole numbers of 16 bits",
     "integer a[2]\n n_other o\n o = create n_other\n a[1] = 32767\n a[1]++\n a[1] += 2\n o.Short = 5\n o.Short--\n"
     " o.Short -= a[1]\n return String(a[1]) + String(o.Short)",
     "-32766-32766"},
    {"remainders of fractions and of large numbers", "double d = 5000000000\n return Mod(d, 7) + Mod(-7.5, 2)", "0.5"},
    {"shared variables of several types",
     "n_other a, b\n a = create n_other\n b = create n_other\n a.Gather(1.5)\n return b.Gather(2)", "3.52xx"},
    {"whole parts beyond 16 bits", "return Int(70000.5) + Int(-2.5) + Int(5000000000.5)", "5.00007e+09"},
    {"an array is copied", "long a[] = {1, 2}, b[]\n b = a\n b[1] = 9\n return a[1] * 10 + b[1]", "19"},
    {"an array as an argument", "long a[] = {4, 5}\n Grow(a)\n return Sum(a)", "15"},
    {"the bound of an array that the function replaces which gives the dimension",
     "long a[] = {1, 2, 3}\n return UpperBound(a, Shrunk(a))", "1"},
    {"an array that a called function replaces during a loop",
     "long a[] = {1, 2}, i, n\n for i = 1 to 3\n n += a[i]\n Replace(a)\n end for\n return n", "18"},
    {"an array that is handed on, of a variable and of an object",
     "long a[], i\n for i = 1 to 5\n a[i] = i\n Kept[i] = i * 2\n end for\n Reverse(a, 1, 5)\n Reverse(Kept, 2, 4)\n"
     " return String(a[1] * 1000 + a[4]) + \" \" + String(Kept[2] * 100 + Kept[5])",
     "5002 810"},
    {"many arrays in loops",
     "long a[], b[9], c[3, 3], i, j, n\n double d[]\n string s[]\n for i = 1 to 3\n a[i] = i\n d[i] = i / 2\n"
     " s[i] = String(i)\n for j = 1 to 3\n c[i, j] = a[i] * j\n b[i + j] += c[i, j]\n n += b[i + j] + d[i] * 2\n"
     " end for\n end for\n return String(n) + s[3]",
     "723"},
    {"fields of objects in arrays, while the subscript and the items change",
     "n_other o[], none\n long i, j = 1, n\n for i = 1 to 3\n o[i] = create n_other\n o[i].Value = i\n end for\n"
     " n = o[j].Value\n j++\n n = n * 10 + o[j].Value\n o[j] = o[3]\n n = n * 10 + o[j].Value\n"
     " o[j].Value += o[j].Value\n n = n * 10 + o[3].Value\n o[j] = none\n try\n n += o[j].Value\n"
     " catch (NullObjectError e)\n n = -n\n end try\n return n",
     "-1236"},
    {"characters and objects in arrays",
     "char c[] = {\"A\", \"b\", \"x\"}\n n_other o[], none\n long i, n\n SetNull(c[3])\n for i = 1 to 3\n"
     " o[i] = create n_other\n o[i].Value = Asc(c[i])\n end for\n o[1] = o[2]\n o[2] = none\n o[5] = o[1]\n"
     " if not IsValid(o[2]) and not IsValid(o[4]) then n = 1000\n return String(n + o[5].Value) + "
     "String(IsNull(Asc(c[3])))",
     "1098true"},
    {"leaving a loop inside of a try block",
     "long i\n string s\n for i = 1 to 3\n try\n if i = 2 then exit\n s += \"a\"\n finally\n s += \"f\"\n end try\n"
     " end for\n return s",
     "aff"},
    {"a thrown exception of one's own", "try\n Fail()\n catch (n_fault f)\n return f.Code\n end try\n return 0", "42"},
    {"a date", "date d = Date(\"2026-12-23\")\n if d > Date(\"2026-01-01\") then return \"later\"", "later"},
    {"an enumeration",
     "e_colour c\n c = green\n case c\n when red\n return \"r\"\n when green\n return \"g\"\n end case", "g"},
    {"choices that compare for equality",
     "long n = 2\n string s\n case n\n when = 1\n s = \"a\"\n when = 2\n s = \"b\"\n when = 3\n s = \"c\"\n"
     " end case\n return s",
     "b"},
    {"an item that only the called function knows",
     "n_other o\n o = create n_other\n any x\n x = dynamic o.Sized(small)\n return o.Sized(large) + o.Sized(\"\") + x",
     "large text small "},
    {"enumerations that have an item of the same name",
     "e_colour c = green\n e_light l = green\n if c = green and l = green and l <> red then return Shown(green)",
     "light"},
    {"a variable keeps its value when the new one is an error",
     "double d = 5, m = 1.7976931348623157e308\n try\n d = m * 1.0\n catch (RuntimeError e)\n end try\n return d", "5"},
    {"a step that is worked out", "long i, n, by = -1\n for i = 3 to 1 step by\n n = n * 10 + i\n end for\n return n",
     "321"},
    {"a local constant", "constant long n = 5\n constant string s = \"x\"\n if s = \"x\" then return n * n", "25"},
    {"a constant date with its time, as exported sources have it", "return String(Noon, \"yyyy-mm-dd hh:mm:ss.ff\")",
     "2024-02-09 12:05:30.50"},
    {"a constant array", "return Steps[2]", "20"},
    {"constants that are arrays", "return Squares[2] + UpperBound(Squares) * 10 + Len(Names[1])", "36"},
    {"fields with bounds and values",
     "return String(Fixed[2] + Fixed[3]) + Words[1] + Words[2] + String(UpperBound(Words))", "6b3"},
    {"an any array", "any x\n long a[] = {3, 4}\n x = a\n return x[2]", "4"},
    {"a blob", "blob b = Blob(\"abc\")\n return Len(b + b)", "6"},
    {"nested choices",
     "long n = 5\n if n > 3 then\n if n > 4 then return \"big\"\n elseif n = 1 then\n return \"one\"\n"
     " end if\n return \"small\"",
     "big"},
    {"fields of fields",
     "n_child c\n c = create n_child\n c.Other = create n_other\n c.Other.Value = 6\n c.Other.Value += 1\n"
     " return c.Other.Value",
     "7"},
    {"a class by its name", "n_other o\n string s = \"n_child\"\n o = create using s\n o.Value = 1\n return o.Twice()",
     "3"},
};

std::string className() {
    std::string text = R"(global type n_test from NonVisualObject
   string Note
   long Count
   constant long Limit = 100
   constant datetime Noon = DateTime(Date("2024-2-9"),Time("12:5:30.500000"))
   long Steps[] = {10, 20}
   long Kept[]
   long Fixed[3] = {5, 6}
   constant long Squares[] = {1, 4, 9}
   constant string Names[2] = {"ab"}
   string Words[0 to 3] = {"a", "b"}
   event long Asked (long n)
end type

public function string Kind (long n)
   return "long "
end function
public function string Kind (string s)
   return "text "
end function
public function string Kind (double d)
   return "number"
end function
public subroutine Change (ref long n)
   n = n * 2
end subroutine
public function string Late ()
   return "late"
end function
event long Asked (long n)
   return n * n
end event

public function long Length (readonly string s)
   return Len(s)
end function
public function string Joined (string s, long n, decimal d)
   s += String(n)
   return s + "," + String(d)
end function
public function decimal(2) Fitted (decimal(2) d, blob(3) b)
   return d + Len(b) + 5.0149
end function
public function blob(2) Cut (string s)
   return Blob(s)
end function
public function date Later (date d)
   date before
   before = d
   d = RelativeDate(d, 7)
   if before = d then return before
   return d
end function
public function long ValueOf (n_other o)
   return o.Value
end function
public function string Renamed ()
   Note = "new"
   return Note
end function
public subroutine Grow (ref long a[])
   a[UpperBound(a) + 1] = 6
end subroutine
public subroutine Replace (ref long a[])
   long b[] = {7, 8, 9}
   a = b
end subroutine
public function long Shrunk (ref long a[])
   long b[] = {7}
   a = b
   return 1
end function
public function long Renewed (ref s_point p)
   s_point q
   p = q
   return 5
end function
public subroutine Reverse (ref long a[], long first, long last)
   long item
   if first >= last then return
   item = a[first]
   a[first] = a[last]
   a[last] = item
   Reverse(a, first + 1, last - 1)
end subroutine
public function long Sum (long a[])
   long i, all
   for i = 1 to UpperBound(a)
      all += a[i]
   end for
   return all
end function
public subroutine Fail () throws n_fault
   n_fault f
   f = create n_fault
   f.Code = 42
   throw f
end subroutine
external prototypes
   function long strlen (readonly string s) library "libc.so.6"
end prototypes
)";
    for (size_t i = 0; i < std::size(scripts); ++i)
        text += "public function any Test" + std::to_string(i) + " ()\n" + scripts[i].body + "\nend function\n";
    return text;
}

TEST(CompilerTest, ScriptsDoWhatTheyState) {
    Compiled application({
        {"n_test.sru", className()},
        {"n_other.sru",
         "global type n_other from NonVisualObject\n long Value\n integer Short\n date Day\nend type\n"
         "shared variables\n long Count\n double Sum\n long All[]\n string Text\nend variables\n"
         "public function string Gather (double d)\n Sum += d\n All[UpperBound(All) + 1] = 4\n Text += \"x\"\n"
         " return String(Sum) + String(UpperBound(All)) + Text\nend function\n"
         "public function long Twice ()\n return Value * 2\nend function\n"
         "public function long Note ()\n Count++\n return Count\nend function\n"
         "public function string Sized (e_size size)\n if size = small then return \"small \"\n return \"large \"\n"
         "end function\n"
         "public function string Sized (string size)\n return \"text \"\nend function\n"},
        {"n_child.sru",
         "global type n_child from n_other\n n_other Other\nend type\n"
         "public function long Twice ()\n return super.Twice() + 1\nend function\n"},
        {"n_fault.sru", "global type n_fault from ThrownObject\n long Code\nend type\n"},
        {"e_colour.sru", "global type e_colour enumeration\n red\n green\nend type\n"},
        {"e_light.sru", "global type e_light enumeration\n green\n amber\n red\nend type\n"},
        {"e_size.sru", "global type e_size enumeration\n small\n large\nend type\n"},
        {"shown.srf", "global function string Shown (e_light l)\n return \"light\"\nend function\n"},
        {"s_point.srs", "global type s_point structure\n long x\n long y\nend type\n"},
        {"square.srf", "global function long Square (long n)\n return n * n\nend function\n"},
    });
    ASSERT_EQ(application.messages, "");
    for (size_t i = 0; i < std::size(scripts); ++i)
        EXPECT_EQ(application.call("n_test", "Test" + std::to_string(i)), scripts[i].result) << scripts[i].name;
}

// One for each place that uses such an object, and the first one. An any value lets its own go at once.
TEST(CompilerTest, ObjectsThatCallsGiveEndWhenTheNextOnesCome) {
    Compiled application({
        {"n_guest.sru",
         "global type n_guest from NonVisualObject\n long Number\nend type\n"
         "shared variables\n long Living\nend variables\n"
         "event long Constructor ()\n Living++\n return 0\nend event\n"
         "event long Destructor ()\n Living--\n return 0\nend event\n"
         "public function n_guest Next ()\n return create n_guest\nend function\n"
         "public function n_guest Named (any name)\n return create n_guest\nend function\n"
         "public function long Count ()\n return Living\nend function\n"},
        {"n_test.sru",
         "global type n_test from NonVisualObject\nend type\n"
         "public function any f ()\n n_guest first\n any thing\n long i, n\n first = create n_guest\n for i = 1 to "
         "150\n"
         " thing = dynamic first.Named(thing)\n thing = i\n"
         " n += first.Next().Number + first.Next().Count()\n if not IsValid(first.Next()) or first.Next() = first then "
         "n++\n"
         " end for\n return first.Count()\nend function\n"},
    });
    ASSERT_EQ(application.messages, "");
    EXPECT_EQ(application.call("n_test", "f"), "5");
}

}   // namespace
