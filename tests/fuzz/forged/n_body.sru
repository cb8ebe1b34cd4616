global type n_body from n_node
public:
   n_body Twin
   date Day
   boolean Fits = true
   char Sign
   item Parts[]
   any Things[]
end type
shared variables
   string Words
   item Known
   double Sum
   any Found
   string Lines[]
end variables
public function any Body (string s, ref string r, n_node n, readonly item i, ref long k, long l[], ref any v, item j, n_node m[])
   long a = 3, b, list[], fixed[3], grid[2,2]
   integer c = 2
   double d = 1.5
   decimal e = 2.5
   string t = "a text that is long enough for a block", u, texts[], three[3]
   blob f
   date g
   time h
   datetime o
   any w, others[]
   char p = "x"
   boolean q
   color x = Blue
   color tints[]
   n_node y, all[]
   n_leaf z
   item one, many[]
   order two
   RuntimeError problem
   n_list home
   Inet web
   OleObject sheet
   unsignedlong ul = 5
   real re = 2
   y = this
   z = create n_leaf
   home = create n_list
   one = i
   many = {one, j}
   one.Name = s + t + Label
   one.Tags[2] = u
   one.Tags = three
   one.Note = list
   one.Owner = y
   two.First = one
   two.Rest = many
   two.Rest[2].Name = one.Name
   two.Seal = Blob(t)
   f = two.Seal
   g = Today()
   h = Now()
   o = DateTime(g, h)
   o = home.Made
   home.Made = o
   w = one
   others = {a, t, y, d, g}
   w = others[2]
   u = w
   others[3] = t
   v = others
   v = t
   list[3] = a
   fixed[2] = list[1]
   grid[2, 1] = fixed[2] + l[1]
   texts = {s, t}
   texts[UpperBound(texts) + 1] = u
   three[2] = texts[1]
   all = {y, z}
   all[2].Next = y
   y = all[1]
   y.Next = z
   z.Before = y
   y.Words[2] = t
   y.Words = three
   y.Orders[2] = two
   y.Grid[2, 1] += a
   y.Thing = one
   y.Thing.Name += t
   home.Nodes = all
   home.Nodes[2] = z
   a += k * c - Len(t) / 2 + Asc(p)
   k = a
   k++
   b = Int(d) + Abs(a) + Max(a, k) + Min(c, 5) + Mod(a, 7)
   d = d * e + Sqrt(d) ^ 2 + Rand(5)
   e = d + one.Price
   r = Upper(Trim(t)) + Left(s, 3) + String(d) + String(e) + String(q) + String(g) + String(p)
   r += Mid(t, 2, 5)
   tints = {Red, Blue}
   x = tints[2]
   others = tints
   x = others[1]
   others = all
   y = others[2]
   others = many
   others = {Red, y, one, {a, 2}, texts, x}
   others[4] = x
   others[5] = tints
   tints = {x, others[4], Green}
   v = tints
   tints = v
   tints[3] = v[1]
   v[2] = Green
   x = v[2]
   v = all
   all = v
   v = {y, z}
   all = v
   w = {Red, Blue}
   tints = w
   z.Tint = w[1]
   v = many
   many = v
   v = others
   others = v
   others = list
   others = texts
   z.Tint = x
   q = x = Red or a > b and not IsNull(t) and IsValid(y) and y = z
   w = 5
   w = w + 1
   q = w = a
   w++
   Words = r
   Lines[2] = Words
   Known = one
   Known.Name = Words
   Sum += d
   Found = Lines
   Found = Known
   Log = r
   r = Log
   Items[2] = one
   Items = many
   Main = home
   Shared = v
   Twin = this
   Twin.Label = t
   Parts = many
   Parts[1].Name = t
   Things = others
   Things[2] = t
   Day = g
   Fits = q
   Sign = p
   ul += 3
   re = d
   re += 1
   b = event y.Visited(z, one)
   u = event y.Asked(w, t)
   y.Swap(r, u)
   y.Swap(y.Label, t)
   y.Swap(y.Words[1], texts[1])
   y.Change(two, one, many)
   one = y.Give(t)
   w = y.Anything(one, 2)
   w = y.Anything(texts, 1)
   y = y.Walk(0)
   w = dynamic y.Give(t)
   dynamic y.Swap(t, u)
   y.TriggerEvent("Poked")
   post dynamic y.Tell()
   w = super.Give(t)
   t = this.Told(one, t, d, e, g, f, x, list, others)
   f = Blob(t)
   t = String(f)
   SetNull(t)
   try
      SetNull(y.Next)
      problem = create RuntimeError
      problem.SetText(t)
      throw problem
   catch (RuntimeError caught)
      t = caught.GetText()
   end try
   try
      r = y.Risky(t, texts, s, one, w)
      r += y.Risky(r + "more of it", {u, t}, u, j, others) + t
      many[1].Name = y.Risky(s, texts, texts[1], many[2], one)
   catch (RuntimeError risk)
      r = risk.GetText() + t
   finally
      u = r + "finally"
   end try
   try
      t = u + y.Held(t + "used up", {y.Short(u), y.Short("another")}, one)
      a += Len(y.Short(t + s).Label) + Len(this.Held(u, {y.Short(t)}, {t, one}))
      a = Len(t + u) + UpperBound({y.Short(t)}) + Len(y.Held(t + s, {y.Short(u)}, {y.Short(s)}))
      t = u + y.Both(t + u, {y, y.Next}, one, {y.Short(u), y.Short(t)}, {y.Short(s)}, {t, u})
      t = Left(t, 100) + y.Both(t, all, many[1], {y.Short(u)}, others, texts)
      q = IsNull({y.Short(t)}) or {y.Short(u)} = {y.Short(t)}
      others = {y.Short(t), t, {u, t}}
      w = y.Anything({t, y.Short(t + u)}, 2)
   catch (DivideByZeroError zero)
      t = zero.GetText() + u
   end try
   try
      try
         others[2] = y.Anything(y.Risky(t, texts, r, one, a), 2)
      finally
         w = t + y.Risky(u, {t}, t, j, w)
      end try
   catch (ThrownObject last)
      w = last
   end try
   t = "a text that is long enough for a block"
   u = t + "another one"
   y = this
   a = 9
   declare goods cursor for select name, price from goods where price > :e;
   declare later dynamic cursor for sqlsa;
   insert into goods (name, price, made, picture) values (:t, :e, :o, :f);
   update goods set name = :u, picture = :f where name = :t;
   select name, price, made into :r, :d, :o from goods where price = :e;
   select name, price into :w :c, :a from goods;
   select count(*), max(name) into :k, :y.Label from goods;
   select name, made into :texts[2], :h from goods;
   selectblob picture into :f from goods where name = :u;
   updateblob goods set picture = :f where name = :t;
   e = 1
   open goods;
   fetch goods into :t, :e;
   fetch goods into :one.Name :b, :w;
   fetch next goods into :Log, :d;
   close goods;
   prepare sqlsa from "select name, price, picture from goods where name <> ?";
   open dynamic later using :t;
   fetch later into :u, :re, :f;
   close later;
   describe sqlsa into sqlda;
   t = "insert into goods (name) values (?)";
   prepare sqlsa from :t;
   execute sqlsa using :u;
   execute immediate :t;
   delete from goods where price > :a or name = :p;
   commit;
   try
      web = create Inet
   catch (RuntimeError refused)
      t = refused.GetText() + u
   end try
   try
      sheet = create OleObject
      a += Len(t + u) + sheet.Measure(t + u, ref b, ref t, texts)
      sheet.Name[2] = t + u
      w = sheet.Name
   catch (RuntimeError strange)
      t = strange.GetText() + u
   end try
   try
      others = {t + u, create Inet, {u, t}}
   catch (RuntimeError second)
      t = second.GetText() + u
   end try
   try
      t = u + String(IsNull(create Inet)) + y.Held(t + u, {y.Short(u)}, create Inet)
   catch (RuntimeError third)
      t = third.GetText() + u
   end try
   try
      y = create using t + "no such class"
   catch (RuntimeError unknown)
      t = unknown.GetText() + u
   end try
   try
      a += Len(t + u) + Length(t + u)
   catch (RuntimeError outside)
      t = outside.GetText() + u
   end try
   try
      a += Len(t + u) + Copied(t + u, r, {t, u})
   catch (RuntimeError other)
      t = other.GetText() + u
   end try
   try
      a += Len(t + u) + FileOpen(t + u) + FileWrite(1, t + u)
   catch (RuntimeError written)
      t = written.GetText() + u
   end try
   try
      w = t + String(dynamic y.Missing(t + u, {t, u}, one, r))
   catch (RuntimeError missing)
      t = missing.GetText() + u
   end try
   try
      w = t + String(dynamic y.Risky({t, u}, t + u, r, one))
   catch (RuntimeError refused2)
      t = refused2.GetText() + u
   end try
   try
      t = t + u + three[a] + one.Tags[a]
   catch (RuntimeError beyond)
      t = beyond.GetText() + u
   end try
   try
      one.Tags[a] = t + u
      fixed[a] += Len(t + u)
   catch (RuntimeError outer)
      t = outer.GetText() + u
   end try
   try
      v = {t + u, one, texts}
      a = Len(t + u) + v
   catch (RuntimeError kind)
      t = kind.GetText() + u
   end try
   try
      v = t + u
      one = v
      y = v
   catch (RuntimeError kind2)
      t = kind2.GetText() + u
   end try
   try
      d = 1e300
      re = Len(t + u) + d * d
      c = Len(t + u) + Mod(a, b - b)
   catch (RuntimeError large)
      t = large.GetText() + u
   end try
   try
      t = u + y.Deep(t + u, one, texts, {t, u})
   catch (RuntimeError deep)
      t = Left(deep.GetText() + u, 200)
   end try
   y = this
   y.Renew(texts, texts[1], two, two.Rest[2])
   y.Renew(Lines, Lines[2], y.Orders[2], y.Orders[1].Rest[1])
   this.Renew(texts, many[2].Name, Orders[1], many[2])
   y.End(all[2], t)
   y.End(y.Next, u)
   y.End(home.Nodes[1], t)
   y.End(z.Before, all[1].Label)
   post y.Later(t, one, texts, d, e, g, w, f, z)
   post Later(s + t, i, {s, u}, d * 2, e + 1, Today(), {t, one}, Blob(t), y)
   post dynamic y.Later(u, j, three, 1.5, 2.5, g, others, f, all[1])
   post dynamic y.Swap(Words, y.Label)
   post y.Swap(Log, Label)
   GarbageCollect()
   y = home.Add("n_leaf")
   if q then destroy z
   return w
end function
public function string Told (item i, readonly string t, double d, decimal e, date g, blob f, color x, long l[], any o[])
   return i.Name + t + String(d) + String(e) + String(g) + String(Len(f)) + String(x = Red) + String(UpperBound(l)) + String(UpperBound(o))
end function
public function string run ()
   string r = "a text by reference that has a block"
   long k = 5, l[] = {1, 2, 3}
   any v = "any value with a long enough text"
   item i, j
   n_node n, m[]
   i.Name = "the first item has a name that is long"
   j.Name = "another one"
   j.Owner = this
   n = create n_leaf
   m = {n, this}
   Main = create n_list
   Shared = i
   try
      sqlca.DBMS = "ODBC"
      sqlca.DBParm = "ConnectString='DSN=goods'"
      connect;
      execute immediate "create table goods (name varchar(80), price decimal(8, 2), made timestamp, picture blob)";
      insert into goods values ('the first thing in the shop', 2.5, '2026-12-24 10:30:00', null);
      insert into goods values ('another one, which has a longer name than the first', null, null, 'abc');
      Shared = Body("a text by value that has a block", r, n, i, k, l, v, j, m)
   catch (ThrownObject e)
      r += e.GetText()
   end try
   try
      Yield()
      disconnect;
      GarbageCollect()
   catch (ThrownObject late)
      r += late.GetText()
   end try
   return r + String(k) + i.Name + j.Name + n.Label
end function
