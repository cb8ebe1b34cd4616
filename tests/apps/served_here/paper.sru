global type paper from NonVisualObject
public:
   string Text
end type

public subroutine Write (string line)
   Text += line
end subroutine
