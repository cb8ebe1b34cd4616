// What came from another session is kept, passed on and changed here like anything made here: structures within arrays of
// structures are copied, and objects that know each other through arrays end with the application.

global type kept_values from Application
   event long Open (string commandline)
end type
external prototypes
   subroutine print (readonly string line) library "libc.so.6" alias for "puts"
end prototypes
forward prototypes
public:
   function Tree Longer (Tree t)
end prototypes
public function Tree Longer (Tree t)
   t.Leaves[UpperBound(t.Leaves) + 1].Name = "new"
   return t
end function
event long Open (string commandline)
   Holder a, b, own, found, others[]
   Tree tree, second
   Leaf leaves[]
   long i
   SharedObjectRegister("Holder", "a")
   SharedObjectRegister("Holder", "b")
   SharedObjectGet("a", a)
   SharedObjectGet("b", b)
   tree.Leaves[2].Name = "two"
   tree = a.Pass(tree)
   leaves = tree.Leaves
   leaves[1].Name = "changed"
   second = tree
   second.Leaves[2].Name = "changed"
   print(tree.Leaves[1].Name + " and " + tree.Leaves[2].Name)
   for i = 1 to 300
      tree = Longer(b.Pass(Longer(a.Pass(tree))))
      leaves = tree.Leaves
      a.Kept = tree
      tree = a.Kept
      tree.Leaves[Mod(i, 100) + 1] = leaves[1]
   end for
   print(String(UpperBound(tree.Leaves)) + " " + tree.Leaves[1].Name)
   own = create Holder
   for i = 1 to 3
      a.Add(b)
      a.Add(own)
      b.Add(a)
      own.Add(a)
      own.Add(b)
      own.Add(own)
   end for
   others = a.Others
   found = others[1]
   others = found.Others
   found = others[1]
   others = found.Others
   print(String(UpperBound(others)))
   // What was read stays while an expression uses it, also when the field is read again.
   print(a.Name + a.Name + a.Names[1] + a.Names[2] + a.Others[2].Name + a.Others[2].Name)
   a.Names[1] = a.Names[2]
   a.Others[1] = a.Others[2]
   a.Kept.Leaves[1] = a.Kept.Leaves[2]
   return 0
end event
