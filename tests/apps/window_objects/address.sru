global type address from UserObject
end type

type street from TextField within address
end type

type find from PushButton within address
   string Text = "Find the street"
end type
