// The store writes on it.
global type receipt from NonVisualObject
public:
   string Text
end type

public subroutine Add (string line)
   if Text <> "" then Text += ", "
   Text += line
end subroutine
