global type Holder from NonVisualObject
public:
   string Name = "name"
   string Names[] = {"first", "second"}
   Tree Kept
   Holder Others[]
   Holder Two[2]
end type
forward prototypes
public:
   function Tree Pass (Tree t)
   subroutine Add (Holder h)
end prototypes
public function Tree Pass (Tree t)
   Tree other
   other = t
   other.Leaves[1].Name = "passed"
   other.Leaves[1].Tags[2] = "on"
   return other
end function
public subroutine Add (Holder h)
   Others[UpperBound(Others) + 1] = h
   Two[2] = h
end subroutine
