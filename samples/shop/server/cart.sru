// What one customer buys. Every client has a cart of its own.
global type cart from NonVisualObject
public:
   decimal(2) Total
end type

// What can be had, with the columns article, price and pieces.
public function ResultSet Articles ()
   ResultSet rows
   DataStore all
   all = create DataStore
   all.ObjectName = "articles"
   OpenStock()
   all.SetTransObject(sqlca)
   all.Retrieve()
   Check()
   all.GenerateResultSet(rows)
   disconnect;
   return rows
end function

// Returns how many are left.
public function long Buy (string customer, string article, long pieces) throws OutOfStock
   OpenStock()
   long left
   decimal(2) price
   update stock set pieces = pieces - :pieces where article = :article and pieces >= :pieces and :pieces > 0;
   Check()
   boolean isTaken = (sqlca.RowCount = 1)
   select price, pieces into :price, :left from stock where article = :article;
   Check()
   if not isTaken then
      disconnect;
      OutOfStock problem
      problem = create OutOfStock
      problem.Left = left
      throw problem
   end if
   insert into sales (customer, article, pieces, price) values (:customer, :article, :pieces, :price);
   Check()
   disconnect;
   Total += price * pieces
   return left
end function
