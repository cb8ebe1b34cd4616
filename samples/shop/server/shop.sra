// Makes the shop's database, with what a new shop has in stock. The classes beside it work in an application server; docs/components.md
// tells how.

global type shop from Application
   event long Open (string commandline)
end type

external prototypes
   subroutine puts (readonly string line) library "libc.so.6"
end prototypes

event long Open (string commandline)
   if not OpenStock(sqlca) then
      print(sqlca.ErrorText)
      return 0
   end if
   execute immediate "create table stock (article varchar(40) primary key, price decimal(18,2), pieces integer)";
   execute immediate "create table sales (customer varchar(40), article varchar(40), pieces integer, price decimal(18,2))";
   string articles[] = {"Café table", "Desk lamp", "Container on castors"}
   decimal(2) prices[] = {129.00, 89.50, 146.80}
   long i
   for i = 1 to 3
      string article = articles[i]
      decimal(2) price = prices[i]
      insert into stock (article, price, pieces) values (:article, :price, 10);
   end for
   if sqlca.StatusCode < 0 then print(sqlca.ErrorText) else print("The shop has " + String(i - 1) + " articles.")
   commit;
   disconnect;
   return 0
end event
