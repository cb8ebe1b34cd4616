// Every control, as it looks usually, disabled, chosen and read-only. Each works: by mouse, and by keys alone.

global type all_controls from Window
   string Title = "All controls"
   string MenuName = "all_controls_menu"
   integer Width = 4600
   integer Height = 3060
end type

type head1 from Label within all_controls
   string Text = "usual"
   integer FontWeight = 700
   integer X = 520
   integer Y = 24
   integer Width = 500
end type
type head2 from Label within all_controls
   string Text = "disabled"
   integer FontWeight = 700
   integer X = 1060
   integer Y = 24
   integer Width = 500
end type
type head3 from Label within all_controls
   string Text = "chosen"
   integer FontWeight = 700
   integer X = 1600
   integer Y = 24
   integer Width = 500
end type
type head4 from Label within all_controls
   string Text = "read-only"
   integer FontWeight = 700
   integer X = 2140
   integer Y = 24
   integer Width = 500
end type
type row1 from Label within all_controls
   string Text = "Push button"
   integer X = 50
   integer Y = 118
   integer Width = 440
end type
type change from PushButton within all_controls
   string Text = "&Change…"
   integer X = 520
   integer Y = 104
   integer Width = 430
end type
type change_off from PushButton within all_controls
   string Text = "Change…"
   boolean Enabled = false
   integer X = 1060
   integer Y = 104
   integer Width = 430
end type
type save from PushButton within all_controls
   string Text = "&Save"
   boolean DefaultButton = true
   integer X = 1600
   integer Y = 104
   integer Width = 430
end type
type row2 from Label within all_controls
   string Text = "With a picture"
   integer X = 50
   integer Y = 234
   integer Width = 440
end type
type copy from PicturePushButton within all_controls
   string Text = "C&opy"
   string PictureName = "Copy!"
   boolean NaturalSize = true
   integer X = 520
   integer Y = 220
   integer Width = 430
end type
type copy_off from PicturePushButton within all_controls
   string Text = "Copy"
   string PictureName = "Copy!"
   string DisabledPictureName = "Copy!"
   boolean NaturalSize = true
   boolean Enabled = false
   integer X = 1060
   integer Y = 220
   integer Width = 430
end type
type row3 from Label within all_controls
   string Text = "Check box"
   integer X = 50
   integer Y = 350
   integer Width = 440
end type
type size from CheckButton within all_controls
   string Text = "Chec&k the size"
   integer X = 520
   integer Y = 336
   integer Width = 500
end type
type size_off from CheckButton within all_controls
   string Text = "Check the size"
   boolean Checked = true
   boolean Enabled = false
   integer X = 1060
   integer Y = 336
   integer Width = 500
end type
type partly from CheckButton within all_controls
   string Text = "&Three states"
   boolean ThreeStates = true
   boolean Undecided = true
   integer X = 1600
   integer Y = 336
   integer Width = 500
end type
type row4 from Label within all_controls
   string Text = "Option"
   integer X = 50
   integer Y = 438
   integer Width = 440
end type
type freight from OptionButton within all_controls
   string Text = "&Freight"
   integer X = 520
   integer Y = 424
   integer Width = 500
end type
type mail_off from OptionButton within all_controls
   string Text = "By mail"
   boolean Enabled = false
   integer X = 1060
   integer Y = 424
   integer Width = 500
end type
type parcel from OptionButton within all_controls
   string Text = "&Parcel"
   boolean Checked = true
   integer X = 1600
   integer Y = 424
   integer Width = 500
end type
type row5 from Label within all_controls
   string Text = "Text"
   integer X = 50
   integer Y = 538
   integer Width = 440
end type
type name from TextField within all_controls
   string Text = "Müller"
   integer X = 520
   integer Y = 524
   integer Width = 480
end type
type name_off from TextField within all_controls
   string Text = "Müller"
   boolean Enabled = false
   integer X = 1060
   integer Y = 524
   integer Width = 480
end type
type secret from TextField within all_controls
   string Text = "secret"
   boolean Password = true
   integer X = 1600
   integer Y = 524
   integer Width = 480
end type
type name_read from TextField within all_controls
   string Text = "Müller"
   boolean DisplayOnly = true
   integer X = 2140
   integer Y = 524
   integer Width = 480
end type
type row6 from Label within all_controls
   string Text = "Mask"
   integer X = 50
   integer Y = 650
   integer Width = 440
end type
type day from MaskedField within all_controls
   EntryKind EntryKind = MaskDate
   string Mask = "dd.mm.yyyy"
   string Text = "24.12.2026"
   boolean Spin = true
   integer X = 520
   integer Y = 636
   integer Width = 480
end type
type day_off from MaskedField within all_controls
   EntryKind EntryKind = MaskDate
   string Mask = "dd.mm.yyyy"
   string Text = "24.12.2026"
   boolean Spin = true
   boolean Enabled = false
   integer X = 1060
   integer Y = 636
   integer Width = 480
end type
type amount from MaskedField within all_controls
   EntryKind EntryKind = MaskDecimal
   string Mask = "#,##0.00"
   string Text = "1298.5"
   integer X = 1600
   integer Y = 636
   integer Width = 480
end type
type day_read from MaskedField within all_controls
   EntryKind EntryKind = MaskDate
   string Mask = "dd.mm.yyyy"
   string Text = "24.12.2026"
   boolean DisplayOnly = true
   integer X = 2140
   integer Y = 636
   integer Width = 480
end type
type row7 from Label within all_controls
   string Text = "Drop-down list"
   integer X = 50
   integer Y = 762
   integer Width = 440
end type
type town from DropDownList within all_controls
   string Items[] = {"Görlitz", "Köln", "Lüneburg", "Münster", "Straßburg", "Überlingen"}
   string Text = "Lüneburg"
   integer X = 520
   integer Y = 748
   integer Width = 480
   integer Height = 500
end type
type town_off from DropDownList within all_controls
   string Items[] = {"Görlitz", "Köln", "Lüneburg", "Münster", "Straßburg", "Überlingen"}
   string Text = "Lüneburg"
   boolean Enabled = false
   integer X = 1060
   integer Y = 748
   integer Width = 480
   integer Height = 500
end type
type town_typed from DropDownList within all_controls
   string Items[] = {"Görlitz", "Köln", "Lüneburg", "Münster", "Straßburg", "Überlingen"}
   string Text = "Lüneburg"
   boolean AllowEditing = true
   integer X = 1600
   integer Y = 748
   integer Width = 480
   integer Height = 500
end type
type town_picture from PictureDropDownList within all_controls
   string Items[] = {"Görlitz", "Köln", "Lüneburg"}
   string PictureNames[] = {"Custom010!"}
   integer PictureIndexes[] = {1, 1, 1}
   string Text = "Köln"
   integer X = 2140
   integer Y = 748
   integer Width = 480
   integer Height = 500
end type
type row8 from Label within all_controls
   string Text = "Bars"
   integer X = 50
   integer Y = 874
   integer Width = 440
end type
type slide from HorizontalTrackBar within all_controls
   integer Position = 40
   integer X = 520
   integer Y = 860
   integer Width = 480
   integer Height = 110
end type
type scroll from HorizontalScrollBar within all_controls
   integer Position = 30
   integer X = 1060
   integer Y = 870
   integer Width = 480
end type
type done from HorizontalProgressBar within all_controls
   integer Position = 60
   integer X = 1600
   integer Y = 870
   integer Width = 480
end type
type done_smooth from HorizontalProgressBar within all_controls
   integer Position = 60
   boolean Smooth = true
   integer X = 2140
   integer Y = 870
   integer Width = 480
end type
type row9 from Label within all_controls
   string Text = "Links"
   integer X = 50
   integer Y = 1004
   integer Width = 440
end type
type terms from LinkLabel within all_controls
   string Text = "Terms of delivery"
   string Address = "https://example.com"
   integer X = 520
   integer Y = 1000
   integer Width = 480
end type
type picture from PictureBox within all_controls
   string PictureName = "Custom010!"
   boolean NaturalSize = true
   integer X = 1060
   integer Y = 1000
   integer Width = 74
   integer Height = 64
end type
type dash from LineShape within all_controls
   integer BeginX = 1300
   integer BeginY = 1060
   integer EndX = 1540
   integer EndY = 1000
end type
type oval from OvalShape within all_controls
   long FillColor = 255
   integer X = 1600
   integer Y = 990
   integer Width = 180
   integer Height = 90
end type
type box from RectangleShape within all_controls
   long FillColor = 65280
   integer X = 1820
   integer Y = 990
   integer Width = 180
   integer Height = 90
end type
type round from RoundRectangleShape within all_controls
   long FillColor = 16711680
   integer CornerWidth = 60
   integer CornerHeight = 50
   integer X = 2040
   integer Y = 990
   integer Width = 180
   integer Height = 90
end type
type towns_text from Label within all_controls
   string Text = "List"
   integer FontWeight = 700
   integer X = 50
   integer Y = 1120
   integer Width = 580
end type
type towns from TextList within all_controls
   string Items[] = {"Görlitz", "Köln", "Lüneburg", "Münster", "Straßburg", "Überlingen"}
   integer X = 50
   integer Y = 1190
   integer Width = 580
   integer Height = 420
end type
type towns_many_text from Label within all_controls
   string Text = "Several"
   integer FontWeight = 700
   integer X = 670
   integer Y = 1120
   integer Width = 580
end type
type towns_many from TextList within all_controls
   string Items[] = {"Görlitz", "Köln", "Lüneburg", "Münster", "Straßburg", "Überlingen"}
   boolean ExtendedSelection = true
   integer X = 670
   integer Y = 1190
   integer Width = 580
   integer Height = 420
end type
type towns_off_text from Label within all_controls
   string Text = "Disabled"
   integer FontWeight = 700
   integer X = 1290
   integer Y = 1120
   integer Width = 580
end type
type towns_off from TextList within all_controls
   string Items[] = {"Görlitz", "Köln", "Lüneburg", "Münster", "Straßburg", "Überlingen"}
   boolean Enabled = false
   integer X = 1290
   integer Y = 1190
   integer Width = 580
   integer Height = 420
end type
type pictures_text from Label within all_controls
   string Text = "With pictures"
   integer FontWeight = 700
   integer X = 1910
   integer Y = 1120
   integer Width = 580
end type
type pictures from PictureList within all_controls
   string Items[] = {"Görlitz", "Köln", "Lüneburg", "Münster", "Straßburg", "Überlingen"}
   string PictureNames[] = {"Custom010!"}
   integer PictureIndexes[] = {1, 1, 1, 1, 1, 1}
   integer X = 1910
   integer Y = 1190
   integer Width = 710
   integer Height = 420
end type
type customers_text from Label within all_controls
   string Text = "List view"
   integer FontWeight = 700
   integer X = 50
   integer Y = 1650
   integer Width = 580
end type
type customers from ListViewControl within all_controls
   ListLook Look = LookReport
   boolean ExtendedSelection = true
   boolean EditLabels = true
   integer X = 50
   integer Y = 1720
   integer Width = 1820
   integer Height = 1150
end type
type goods_text from Label within all_controls
   string Text = "Tree view"
   integer FontWeight = 700
   integer X = 1910
   integer Y = 1650
   integer Width = 580
end type
type goods from TreeViewControl within all_controls
   boolean EditLabels = true
   integer X = 1910
   integer Y = 1720
   integer Width = 710
   integer Height = 1150
end type
type remark_text from Label within all_controls
   string Text = "Text of several lines"
   integer FontWeight = 700
   integer X = 2760
   integer Y = 24
   integer Width = 900
end type
type remark from TextArea within all_controls
   boolean VScrollBar = true
   string Text = "Donaudampfschifffahrt wants it in the morning.~r~nRing twice."
   integer X = 2760
   integer Y = 104
   integer Width = 1740
   integer Height = 330
end type
type shipping from GroupFrame within all_controls
   string Text = "Group"
   integer X = 2760
   integer Y = 460
   integer Width = 840
   integer Height = 400
end type
type today from OptionButton within all_controls
   string Text = "To&day"
   boolean Checked = true
   integer X = 2840
   integer Y = 540
   integer Width = 500
end type
type later from OptionButton within all_controls
   string Text = "&Later"
   integer X = 2840
   integer Y = 630
   integer Width = 500
end type
type insured from CheckButton within all_controls
   string Text = "&Insured"
   integer X = 2840
   integer Y = 730
   integer Width = 500
end type
type level from VerticalTrackBar within all_controls
   integer Position = 40
   integer X = 3700
   integer Y = 470
   integer Width = 140
   integer Height = 390
end type
type lift from VerticalScrollBar within all_controls
   integer Position = 30
   integer X = 3900
   integer Y = 470
   integer Height = 390
end type
type filled from VerticalProgressBar within all_controls
   integer Position = 60
   integer X = 4050
   integer Y = 470
   integer Width = 90
   integer Height = 390
end type
type tabs from TabControl within all_controls
   integer X = 2760
   integer Y = 900
   integer Width = 1740
   integer Height = 600
end type
type items from UserObject within tabs
   string Text = "Items"
end type
type discount from TextField within items
   string Text = "2.50"
   integer X = 60
   integer Y = 60
   integer Width = 480
end type
type address from UserObject within tabs
   string Text = "Address"
end type
type street from TextField within address
   string Text = "Große Bleichen 5"
   integer X = 60
   integer Y = 60
   integer Width = 900
end type
type bill from UserObject within tabs
   string Text = "Bill"
   boolean Enabled = false
end type
type letter_text from Label within all_controls
   string Text = "Rich text"
   integer FontWeight = 700
   integer X = 2760
   integer Y = 1540
   integer Width = 700
end type
type letter from RichTextControl within all_controls
   integer X = 2760
   integer Y = 1610
   integer Width = 850
   integer Height = 560
end type
type sold_text from Label within all_controls
   string Text = "Graph"
   integer FontWeight = 700
   integer X = 3650
   integer Y = 1540
   integer Width = 700
end type
type sold from GraphControl within all_controls
   GraphKind GraphKind = GraphColumns
   integer X = 3650
   integer Y = 1610
   integer Width = 850
   integer Height = 560
end type
type orders_text from Label within all_controls
   string Text = "Rows"
   integer FontWeight = 700
   integer X = 2760
   integer Y = 2210
   integer Width = 700
end type
type orders from Rowscape within all_controls
   string ObjectName = "sums"
   integer X = 2760
   integer Y = 2280
   integer Width = 1740
   integer Height = 590
end type

event Open ()
   customers.AddColumn("Customer", AlignLeft, 800)
   customers.AddColumn("Ordered on", AlignLeft, 440)
   customers.AddColumn("Total", AlignRight, 400)
   customers.AddSmallPicture("Custom010!")
   string names[] = {"Bäckerei Großmann", "Müller & Söhne GmbH", "Stadtwerke Überlingen", "Hôtel du Théâtre", "Gärtnerei Weiß"}
   string sums[] = {"1,284.50", "12,406.68", "48,930.75", "23,870.40", "418.90"}
   integer i
   long row
   for i = 1 to 5
      customers.AddItem(names[i], 1)
      customers.SetItem(i, 2, String(RelativeDate(Date("2026-12-15"), i), "dd.mm.yyyy"))
      customers.SetItem(i, 3, sums[i])
      row = orders.InsertRow(0)
      orders.SetItem(row, "customer", names[i])
      orders.SetItem(row, "pieces", i * 3)
   end for
   goods.AddPicture("Library!")
   long furniture, desks
   furniture = goods.InsertItemLast(0, "Office furniture", 1)
   desks = goods.InsertItemLast(furniture, "Desks", 1)
   goods.InsertItemLast(desks, "adjustable", 1)
   goods.InsertItemLast(desks, "fixed", 1)
   goods.InsertItemLast(furniture, "Chairs", 1)
   goods.InsertItemLast(0, "Lighting", 1)
   goods.ExpandAll(furniture)
   string years[] = {"2024", "2025", "2026"}
   for i = 1 to 3
      sold.AddData("North", 8 + i * 3, years[i])
      sold.AddData("South", 16 - i * 4, years[i])
   end for
   letter.ReplaceText("Dear customer, your desk is on its way.")
end event

// Nothing is kept here, so this only tells that it was pressed.
event save.Clicked ()
   parent.Title = "All controls – Save"
end event
event change.Clicked ()
   MessageBox("All controls", "Hello, " + name.Text + "!")
end event
