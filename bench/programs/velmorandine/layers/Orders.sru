global type Orders from NonVisualObject
public:
   Files Disk
   long Repaired, GivenUp
end type

forward prototypes
public:
   function long Load (long id) throws StoreError
   function long Total (long id, long depth) throws StoreError
end prototypes

public function long Load (long id) throws StoreError
   try
      return Disk.Read(id)
   catch (StoreError problem)
      if problem.Code = 0 then
         Repaired++
         return Disk.Read(id + 1)
      end if
      throw problem
   end try
   return 0
end function

public function long Total (long id, long depth) throws StoreError
   if depth = 0 then return Load(id)
   return Total(id, depth - 1) + depth
end function
