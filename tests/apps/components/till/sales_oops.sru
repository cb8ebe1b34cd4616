global type sales_oops from ApplicationException
public:
   string Reason
end type
