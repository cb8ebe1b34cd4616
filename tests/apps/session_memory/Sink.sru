global type Sink from NonVisualObject
public:
   string Text
   long Posts
end type
forward prototypes
public:
   subroutine Take (string s)
   subroutine Look (readonly string s)
   subroutine List (string s[])
   subroutine Record (Note n)
   subroutine Object (Item i)
   subroutine Anything (any x)
   subroutine Change (ref string s)
   function Note Give (Note n)
end prototypes
public subroutine Take (string s)
   s += "taken"
end subroutine
public subroutine Look (readonly string s)
   Posts++
end subroutine
public subroutine List (string s[])
   s[1] = s[2]
end subroutine
public subroutine Record (Note n)
   n.Number++
   Posts++
end subroutine
public subroutine Object (Item i)
end subroutine
public subroutine Anything (any x)
end subroutine
public subroutine Change (ref string s)
   s += "changed"
end subroutine
public function Note Give (Note n)
   return n
end function
