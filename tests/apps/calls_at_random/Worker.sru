global type Worker from NonVisualObject
public:
   long Id
   long Done
   string Text = "t"
   string Names[] = {"a", "b"}
   Worker Others[]
end type
forward prototypes
public:
   subroutine Know (Worker w)
   subroutine Work (long n, long depth)
   function long Ask (long n, long depth)
end prototypes
public subroutine Know (Worker w)
   Others[UpperBound(Others) + 1] = w
end subroutine
public subroutine Work (long n, long depth)
   Ask(n, depth)
   Done++
end subroutine
public function long Ask (long n, long depth)
   Worker o
   long sum
   string t
   o = Others[Mod(n, UpperBound(Others)) + 1]
   if depth > 0 then sum = o.Ask(n * 3 + 1, depth - 1)
   t = o.Text + o.Names[1] + o.Names[2]
   if Mod(n, 3) = 0 then o.Text = Fill("x", Mod(n, 50) + 1)
   if Mod(n, 4) = 0 then o.Names = Names
   return sum + Len(t)
end function
