global type StoreError from ApplicationException
public:
   long Code
end type
