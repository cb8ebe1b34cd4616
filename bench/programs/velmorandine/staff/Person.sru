global type Person from NonVisualObject
public:
   string Name
   long Age
   double Salary
   boolean Active = true
   Person Boss
   event long Constructor ()
end type

shared variables
   long Made
end variables

forward prototypes
public:
   subroutine Fill (string name, long age, double salary)
   function double Yearly ()
end prototypes

public subroutine Fill (string name, long age, double salary)
   this.Name = name
   this.Age = age
   this.Salary = salary
end subroutine

public function double Yearly ()
   if not Active then return 0
   return Salary * 12
end function

event long Constructor ()
   Made++
   Age = 18
   Salary = 1000 + Mod(Made, 7)
   return 0
end event
