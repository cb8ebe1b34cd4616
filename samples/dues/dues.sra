// Keeps orders in a database and prints which payments are due.
//
// The database is a file beside the application. With another ConnectString the same program works on a server.

global type dues from Application
   event long Open (string commandline)
end type

external prototypes
   subroutine puts (readonly string line) library "libc.so.6"
end prototypes

forward prototypes
   function boolean Failed (string task)
   subroutine Fill ()
   subroutine Remind (date today)
end prototypes

// Tells what went wrong with the last statement, and takes back what belongs to it.
public function boolean Failed (string task)
   if sqlca.StatusCode >= 0 then return false
   print(task + ": " + sqlca.ErrorText)
   rollback;
   return true
end function

public subroutine Fill ()
   string sql = "create table orders (id integer primary key autoincrement, customer varchar(40), amount decimal(18,2), due date, paid date)"
   execute immediate :sql;
   if Failed("The table can't be made") then return

   string customers[] = {"Łukasz Nowak", "Brigitte O'Hara", "Café Müller", "Tanaka 東京"}
   date first = Date(2026, 1, 15)
   long id
   for id = 1 to 12
      string customer = customers[Mod(id, 4) + 1]
      decimal(2) amount = 19.90 * id
      date due = RelativeDate(first, 14 * id)
      insert into orders (id, customer, amount, due) values (:id, :customer, :amount, :due);
      if Failed("An order can't be written") then return
   end for
   update orders set paid = due where id in (1, 2, 4);
   commit;
   Failed("The orders can't be kept")
end subroutine

public subroutine Remind (date today)
   declare open_orders cursor for
      select customer, count(*), sum(amount), min(due) from orders
      where paid is null and due < :today group by customer order by min(due);
   open open_orders;
   if Failed("The orders can't be read") then return
   while true
      string customer, noun
      long orders
      decimal(2) amount
      date due
      fetch open_orders into :customer, :orders, :amount, :due;
      if sqlca.StatusCode <> 0 then exit
      if orders = 1 then noun = " order" else noun = " orders"
      print(customer + ": " + String(orders) + noun + ", " + String(amount, "#,##0.00") + ", due since " + String(due, "yyyy-mm-dd"))
   end while
   if Failed("Some orders can't be read") then return
   close open_orders;
end subroutine

event long Open (string commandline)
   sqlca.DBMS = "ODBC"
   sqlca.DBParm = "ConnectString='Driver=SQLite3;Database=dues.db;StepAPI=1;BigInt=1;Timeout=5000'"
   connect;
   if Failed("No connection") then return 1

   long tables
   select count(*) into :tables from sqlite_master where name = 'orders';
   if Failed("The database can't be read") then return 1
   if tables = 0 then Fill()
   Remind(Date(2026, 5, 1))
   disconnect;
   return 0
end event
