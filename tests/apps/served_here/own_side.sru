global type own_side from Connection
   string DriverName = "Local"
end type
