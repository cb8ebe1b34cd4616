// The pages of a tab control lie behind each other.
global type shipping from Window
end type

type book from TabControl within shipping
end type

type receiver from UserObject within book
   string Text = "&Receiver"
end type

type name from TextField within receiver
end type

type remark from UserObject within book
   string Text = "Re&mark"
end type

type notes from TextArea within remark
end type

type ok from PushButton within shipping
end type
