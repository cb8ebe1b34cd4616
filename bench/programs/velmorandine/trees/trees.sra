global type trees from Application
   event long Open (string commandline)
end type

external prototypes
   subroutine print (readonly string line) library "libc.so.6" alias for "puts"
end prototypes

forward prototypes
public:
   function Node Grow (long depth)
   function long Count (Node node)
end prototypes

public function Node Grow (long depth)
   Node node
   node = create Node
   if depth > 0 then
      node.Left = Grow(depth - 1)
      node.Right = Grow(depth - 1)
   end if
   return node
end function

public function long Count (Node node)
   if not IsValid(node.Left) then return 1
   return 1 + Count(node.Left) + Count(node.Right)
end function

event long Open (string commandline)
   long i, total
   Node tree
   for i = 1 to 20
      tree = Grow(13)
      total += Count(tree)
   end for
   print(String(total))
   return 0
end event
