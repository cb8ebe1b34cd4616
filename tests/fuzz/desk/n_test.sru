global type n_test from NonVisualObject
   string Out
end type
public subroutine Note (string t)
   Out = Left(Out + t + "|", 20000)
end subroutine
public function long Rows ()
   Transaction t
   article a, all[]
   long n
   string sql = "select name from articles order by name", other
   any v
   t = create Transaction
   t.DBMS = "ODBC"
   t.DBParm = "ConnectString='Driver=SQLite3;Database=:memory:;StepAPI=1;BigInt=1'"
   connect using t;
   if t.StatusCode <> 0 then
      Note(t.ErrorText)
      return 0
   end if
   execute immediate "create table articles (name varchar(40), price decimal(18,2), pieces integer, changed timestamp, picture blob)" using t;
   for n = 1 to 4
      a.Name = "article " + String(n)
      a.Price = n * 1.5
      a.Changed = DateTime(Today(), Now())
      insert into articles (name, price, pieces, changed) values (:a.Name, :a.Price, :n, :a.Changed) using t;
   end for
   blob picture
   picture = Blob("a picture of an article")
   updateblob articles set picture = :picture where pieces = 2 using t;
   selectblob picture into :picture from articles where pieces = 2 using t;
   declare cheap cursor for select name, price, pieces, changed from articles where price < :a.Price order by price using t;
   open cheap;
   fetch cheap into :a.Name, :a.Price, :a.Pieces, :a.Changed;
   while t.StatusCode = 0
      all[UpperBound(all) + 1] = a
      fetch cheap into :a.Name, :a.Price, :a.Pieces, :a.Changed;
   end while
   close cheap;
   select count(*), max(name) into :n, :other from articles using t;
   select name into :v from articles where pieces = 3 using t;
   update articles set pieces = pieces + 1 where name = :other using t;
   declare any_rows dynamic cursor for sqlsa;
   prepare sqlsa from :sql using t;
   open dynamic any_rows;
   fetch any_rows into :other;
   close any_rows;
   Note(other + String(n) + all[2].Name + String(all[1].Price) + String(picture))
   rollback using t;
   disconnect using t;
   Stock = all
   return UpperBound(all)
end function
public function string run ()
   orders w
   base_window b
   counter c
   panel extra
   article a, parts[]
   string text = "text", all[] = {"x", "y"}
   any v
   long k
   try
      Note(String(Rows()))
      Open(w)
      b = w
      a.Name = "shown"
      k = event b.Told("told", a)
      k += event w.Told("again", w.Shown)
      w.keep.TriggerEvent("Clicked")
      event b.keep.Clicked()
      w.list.SelectItem(1)
      w.list.AddItem(text)
      w.name.Text = w.list.SelectedItem()
      w.more.amount.Kept = a
      w.more.amount.Text += text
      Note(b.Read() + a.Name + String(k) + String(b.Tone = Dark))
      w.OpenUserObject(extra, b.keep.X, 10)
      for k = 1 to UpperBound(w.Control)
         Note(w.Control[k].ClassName())
      end for
      v = dynamic b.Read()
      text = v
      Yield()
      Close(w)
      Note(String(IsValid(b)))
   catch (RuntimeError e)
      Note(e.GetText())
   end try
   try
      k = 0
      SharedObjectRegister("counter", "sums")
      SharedObjectGet("sums", c)
      Note(String(c.Add(5)) + c.Take(a, text, all))
      c.Last = a
      c.Last.Name += "far"
      parts[2] = c.Give(text)
      parts[1] = c.Last
      post c.Add(3)
      Found = parts
      parts = Found
      Note(parts[1].Name + parts[2].Marks[1] + text)
      SharedObjectUnregister("sums")
   catch (RuntimeError r)
      Note(r.GetText())
   finally
      if IsValid(w) then Close(w)
   end try
   return Out
end function
