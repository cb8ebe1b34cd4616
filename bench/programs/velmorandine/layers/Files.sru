global type Files from NonVisualObject
public:
   long Handles, Most
end type

forward prototypes
public:
   function long Read (long block) throws StoreError
end prototypes

public function long Read (long block) throws StoreError
   StoreError problem
   Handles++
   try
      if Mod(block, 5) = 0 then
         problem = create StoreError
         problem.Code = Mod(block, 3)
         throw problem
      end if
      return block * 2
   finally
      Handles--
   end try
   return 0
end function
