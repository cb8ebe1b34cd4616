global type Heap from NonVisualObject
public:
   long Count
private:
   long Keys[]
   long Nodes[]
end type

forward prototypes
public:
   subroutine Push (long key, long node)
   function long Pop (ref long key)
end prototypes

public subroutine Push (long key, long node)
   long i, parent
   Count++
   i = Count
   while i > 1
      parent = i / 2
      if Keys[parent] <= key then exit
      Keys[i] = Keys[parent]
      Nodes[i] = Nodes[parent]
      i = parent
   end while
   Keys[i] = key
   Nodes[i] = node
end subroutine

public function long Pop (ref long key)
   long result, i, child, last, node
   result = Nodes[1]
   key = Keys[1]
   last = Keys[Count]
   node = Nodes[Count]
   Count --
   i = 1
   while i * 2 <= Count
      child = i * 2
      if child < Count then
         if Keys[child + 1] < Keys[child] then child++
      end if
      if Keys[child] >= last then exit
      Keys[i] = Keys[child]
      Nodes[i] = Nodes[child]
      i = child
   end while
   Keys[i] = last
   Nodes[i] = node
   return result
end function
