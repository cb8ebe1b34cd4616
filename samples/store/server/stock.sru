// What a till sees of the store.
global type stock from NonVisualObject
end type

private function shelf Shelves ()
   shelf all
   SharedObjectGet("shelf", all)
   return all
end function

public function long Left (string part)
   shelf all
   all = Shelves()
   return all.Left(part)
end function

// The till wants so many and learns how many it gets. The receipt is an object of the till.
public subroutine Sell (string part, ref long number, receipt paper)
   shelf all
   all = Shelves()
   number = all.Take(part, number)
   paper.Add(String(number) + " " + part)
end subroutine
