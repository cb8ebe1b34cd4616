// Makes the shop's database, with what a new shop has in stock. The classes beside it work in an application server; docs/components.md
// tells how.

global type shop from Application
   event long Open (string commandline)
end type

external prototypes
   subroutine puts (readonly string line) library "libc.so.6"
end prototypes

event long Open (string commandline)
   OpenStock()
   execute immediate "create table stock (article varchar(40) primary key, price decimal(18,2), pieces integer)";
   Check()                                // such as when it is there already
   execute immediate "create table sales (customer varchar(40), article varchar(40), pieces integer, price decimal(18,2))";
   Check()
   string articles[] = {"Café table", "Desk lamp", "Container on castors"}
   decimal(2) prices[] = {129.00, 89.50, 146.80}
   long i
   for i = 1 to 3
      string article = articles[i]
      decimal(2) price = prices[i]
      insert into stock (article, price, pieces) values (:article, :price, 10);
      Check()
   end for
   commit;
   Check()
   disconnect;
   print("The shop has " + String(i - 1) + " articles.")
   return 0
end event
