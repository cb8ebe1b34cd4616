global type mood enumeration
   Glad
   Sad
end type
