global type Ticket from NonVisualObject
public:
   string Owner
   long Seen
end type
forward prototypes
public:
   function string Stamp (string by)
end prototypes
public function string Stamp (string by)
   Seen += 1
   return Owner + "/" + by
end function
