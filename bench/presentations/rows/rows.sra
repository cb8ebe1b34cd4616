// 100,000 rows of four columns go into a DataStore, are ordered and chosen from, and back into the database. Prints the shortest of five
// times for each.

global type rows from Application
   event long Open (string commandline)
end type

external prototypes
   subroutine print (readonly string line) library "libc.so.6" alias for "puts"
end prototypes

event long Open (string commandline)
   sqlca.DBMS = "ODBC"
   sqlca.DBParm = "ConnectString='" + commandline + "'"
   connect;
   DataStore store
   store = create DataStore
   store.Create("retrieve(statement='select id, name, price, day from speed order by id') update(table=speed)" +
      " column(name=id type=long key=yes) column(name=name) column(name=price type=decimal scale=2) column(name=day type=date)")
   string work[] = {"retrieve", "sort", "filter", "update"}
   long best[4], round, i, begin, row
   for round = 1 to 5
      for i = 1 to 4
         if work[i] = "update" then
            store.SetFilter("")
            store.Filter()
            store.SetSort("id")
            store.Sort()
            for row = 1 to store.RowCount()
               store.SetItem(row, 3, row + round)
            end for
         end if
         begin = CPU()
         case work[i]
         when "retrieve"
            store.Retrieve()
         when "sort"
            store.SetSort("name, price")
            store.Sort()
         when "filter"
            store.SetFilter("price > 50000 and Left(name, 10) = 'customer 1'")
            store.Filter()
         when "update"
            if store.Update() <> 1 then print(sqlca.ErrorText)
            commit;
         end case
         begin = CPU() - begin
         if round = 1 or begin < best[i] then best[i] = begin
      end for
      store.SetSort("")
   end for
   for i = 1 to 4
      print(work[i] + " " + String(best[i]))
   end for
   disconnect;
   return 0
end event
