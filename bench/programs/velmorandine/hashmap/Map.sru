global type Map from NonVisualObject
private:
   long Buckets[256]
   Entry Entries[]
   long Count
end type

forward prototypes
   private function long Hash (string key)
   public subroutine Put (string key, long value)
   public function long Get (string key)
end prototypes

private function long Hash (string key)
   long i, h = 5381
   for i = 1 to Len(key)
      h = Mod(h * 33 + Asc(Mid(key, i, 1)), 1000003)
   end for
   return Mod(h, 256) + 1
end function

public subroutine Put (string key, long value)
   long b, e
   b = Hash(key)
   e = Buckets[b]
   while e > 0
      if Entries[e].Key = key then
         Entries[e].Value = value
         return
      end if
      e = Entries[e].Next
   end while
   Count++
   Entries[Count].Key = key
   Entries[Count].Value = value
   Entries[Count].Next = Buckets[b]
   Buckets[b] = Count
end subroutine

public function long Get (string key)
   long e
   e = Buckets[Hash(key)]
   while e > 0
      if Entries[e].Key = key then return Entries[e].Value
      e = Entries[e].Next
   end while
   return 0
end function
