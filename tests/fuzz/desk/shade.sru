global type shade enumeration
   Light
   Dark
end type
