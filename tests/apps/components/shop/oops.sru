global type oops from ApplicationException
public:
   string Reason
end type
