// Only texts and names: sizes, places and the order of the tab key follow from them.
global type customer from Window
   string Title = "Customer"
end type

type name_text from Label within customer
   string Text = "&Name"
end type

type name from TextField within customer
   integer X = 600                              // beside the text
end type

type city_text from Label within customer
   string Text = "City"
end type

type city from DropDownList within customer
   integer X = 600
   string Items[] = {"Köln", "Lüneburg"}
end type

type reminder from CheckButton within customer
   string Text = "Send a reminder when this customer has not paid"
   integer TabOrder = 35
end type

type notes from TextArea within customer
   integer Width = 2500
end type

type save from PushButton within customer
   string Text = "&Save"
end type
