// Two reports that are wider than the paper, in a print job that has text already; printed_rows.sh reads it again.

global type wide_report from Application
end type
external prototypes
   subroutine print (readonly string line) library "libc.so.6" alias for "puts"
end prototypes
event Open ()
   DataStore rows
   long row, job
   rows = create DataStore
   rows.Create("rowscape(processing=grid) column(name=id type=long) column(name=name width=500) column(name=more width=200)" + &
      " footer(text(text=~"The end~") compute(value=~"'Page ' + String(Page()) + ' of ' + String(PageCount())~" x=60 width=200))")
   for row = 1 to 50
      rows.InsertRow(0)
      rows.SetItem(row, 1, row)
      rows.SetItem(row, 2, "Name " + String(row))
      rows.SetItem(row, 3, "more " + String(row))
   end for
   job = PrintOpen("Wide")
   Print(job, "A letter before")
   DataStore none, far
   if not IsNull(PrintRowscape(job, none)) then print("printed nothing")
   far = create DataStore
   far.Create("column(name=id type=long x=2000000000) column(name=name height=2000000000)")
   far.InsertRow(0)
   if PrintRowscape(job, far) <> -1 then print("printed beyond all paper")
   print(String(PrintRowscape(job, rows)) + String(PrintRowscape(job, rows)) + String(PrintClose(job)) + String(PrintRowscape(job, rows)))
end event
