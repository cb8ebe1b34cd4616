// What the shop has, and what this customer has bought.

global type counter from Window
   string Title = "Shop"
   integer Width = 2300
   integer Height = 1180
private:
   Connection Server
   cart Mine
   event Show ()
end type

type articles from Rowscape within counter
   string ObjectName = "articles"
   integer X = 60
   integer Y = 60
   integer Width = 2130
   integer Height = 800
end type
type pieces_text from Label within counter
   string Text = "&Pieces"
   integer X = 60
   integer Y = 930
   integer Width = 260
end type
type pieces from MaskedField within counter
   integer X = 340
   integer Y = 915
   integer Width = 260
   EntryKind EntryKind = MaskNumber
   string Mask = "##0"
   string Text = "1"
end type
type buy from PushButton within counter
   string Text = "&Buy"
   integer X = 660
   integer Y = 905
   integer Width = 400
   integer Height = 112
   boolean DefaultButton = true
end type
type total from Label within counter
   integer X = 1160
   integer Y = 930
   integer Width = 1000
end type

event Open ()
   string location = "localhost:9000", secret = ""
   string given = Message.TextParameter
   if Pos(given, " ") > 0 then
      location = Left(given, Pos(given, " ") - 1)
      secret = Mid(given, Pos(given, " ") + 1)
   end if
   Server = create Connection
   Server.DriverName = "Corvane"
   Server.Location = location
   Server.ApplicationName = "Sales"
   Server.UserId = "till"
   Server.Password = secret
   long failure = Server.ConnectToRemote()
   if failure = 0 then failure = Server.CreateInstance(Mine)
   if failure <> 0 then
      MessageBox("Shop", "The shop doesn't answer. " + Server.ErrorText)
      post Close(this)
      return 0
   end if
   event Show ()
end event

event Show ()
   DataStore all
   all = create DataStore
   all.CreateFrom(Mine.Articles())
   long row = articles.GetRow()           // the customer may want more of it
   articles.Reset()
   all.RowsCopy(1, all.RowCount(), BufferMain, articles, 1, BufferMain)
   if row > 0 then articles.SetRow(row)
   total.Text = "Total " + String(Mine.Total, "#,##0.00")
end event

event buy.Clicked ()
   long row = articles.GetRow()
   decimal number
   if row < 1 or pieces.GetData(number) <> 1 or number < 1 then
      MessageBox("Shop", "Choose an article, and a number from 1 to 999.")
      return
   end if
   try
      try
         Mine.Buy("till", articles.GetItemString(row, "article"), number)
      catch (OutOfStock problem)
         MessageBox("Shop", "There are only " + String(problem.Left) + " left.")
      end try
      event parent.Show()
   catch (RuntimeError failure)
      MessageBox("Shop", "The shop doesn't answer as it should. " + failure.GetText(), IconExclamation)
   end try
end event
