global type dijkstra from Application
   event long Open (string commandline)
end type

external prototypes
   subroutine print (readonly string line) library "libc.so.6" alias for "puts"
end prototypes

event long Open (string commandline)
   constant long Nodes = 10000
   Edge edges[]
   long head[], distance[], i, k, e, node, d, target, seed = 11, sum
   Heap heap
   for i = 1 to Nodes
      head[i] = 0
      distance[i] = 1000000000
   end for
   for i = 1 to Nodes
      for k = 1 to 4
         seed = Mod(seed * 1309 + 13849, 65536)
         target = Mod(seed, Nodes) + 1
         e++
         edges[e].Target = target
         edges[e].Weight = Mod(seed, 97) + 1
         edges[e].Next = head[i]
         head[i] = e
      end for
   end for
   heap = create Heap
   distance[1] = 0
   heap.Push(0, 1)
   while heap.Count > 0
      node = heap.Pop(d)
      if d > distance[node] then continue
      e = head[node]
      while e > 0
         target = edges[e].Target
         if d + edges[e].Weight < distance[target] then
            distance[target] = d + edges[e].Weight
            heap.Push(distance[target], target)
         end if
         e = edges[e].Next
      end while
   end while
   for i = 1 to Nodes
      if distance[i] < 1000000000 then sum += distance[i]
   end for
   print("sum of distances: " + String(sum))
   return 0
end event
