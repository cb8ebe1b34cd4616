// The groups of products.

global type products from Window
   string Title = "Products"
   integer Width = 1080
   integer Height = 2620
end type

type tree from TreeViewControl within products
   integer X = 0
   integer Y = 0
   boolean Border = false
end type

event Open ()
   Move(0, 0)
   string groups[] = {"Desks", "Chairs", "Lighting", "Storage", "Services"}
   string kinds[] = {"adjustable", "fixed", "with armrests", "without armrests", "desk lamps", "ceiling lamps", &
      "containers", "cupboards", "assembly", "maintenance"}
   tree.AddPicture("Library!")
   tree.AddPicture("FullBuild!")
   integer i
   for i = 1 to 5
      long group = tree.InsertItemLast(0, groups[i], 1)
      tree.InsertItemLast(group, kinds[2 * i - 1], 2)
      tree.InsertItemLast(group, kinds[2 * i], 2)
      tree.ExpandItem(group)
   end for
end event

event Resize ()
   tree.Resize(newwidth, newheight)
end event
