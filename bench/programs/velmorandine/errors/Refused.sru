global type Refused from ApplicationException
end type
