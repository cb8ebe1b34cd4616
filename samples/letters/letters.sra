// Lists overdue orders in the spreadsheet overdue.xlsx, and writes a letter to each customer, such as "Café Müller.docx". One that is
// there already stays, since somebody may have changed it.
//
// LibreOffice does the work, under the names that spreadsheets and letters have in scripts.

global type letters from Application
   event long Open (string commandline)
end type

external prototypes
   subroutine puts (readonly string line) library "libc.so.6"
end prototypes

forward prototypes
   subroutine Add (ref Order orders[], string customer, string article, date due, decimal amount)
   subroutine List (OleObject excel, Order orders[])
   subroutine Remind (OleObject word, Order orders[], string customer)
end prototypes

public subroutine Add (ref Order orders[], string customer, string article, date due, decimal amount)
   long place = UpperBound(orders) + 1
   orders[place].Customer = customer
   orders[place].Article = article
   orders[place].Due = due
   orders[place].Amount = amount
end subroutine

public subroutine List (OleObject excel, Order orders[])
   OleObject book, sheet
   long i, row
   book = excel.Workbooks.Add()
   sheet = book.Worksheets(1)
   sheet.Name = "Overdue"
   sheet.Range("A1").Value = "Customer"
   sheet.Range("B1").Value = "Article"
   sheet.Range("C1").Value = "Due"
   sheet.Range("D1").Value = "Amount"
   sheet.Range("A1:D1").Font.Bold = true
   for i = 1 to UpperBound(orders)
      row = i + 1
      sheet.Cells(row, 1).Value = orders[i].Customer
      sheet.Cells(row, 2).Value = orders[i].Article
      sheet.Cells(row, 3).Value = orders[i].Due
      sheet.Cells(row, 4).Value = orders[i].Amount
   end for
   sheet.Cells(row + 1, 1).Value = "Sum"
   sheet.Cells(row + 1, 4).Formula = "=SUM(D2:D" + String(row) + ")"
   sheet.Range("D2:D" + String(row + 1)).NumberFormat = "#,##0.00"
   sheet.Columns("A:D").AutoFit()
   book.SaveAs("overdue.xlsx")
   print("overdue.xlsx: " + sheet.Cells(row + 1, 4).Text)
end subroutine

public subroutine Remind (OleObject word, Order orders[], string customer)
   OleObject letter, text
   long i
   if FileExists(customer + ".docx") then
      print(customer + ".docx is there already")
      return
   end if
   letter = word.Documents.Add()
   text = word.Selection
   text.TypeText("Dear " + customer + ",")
   text.TypeParagraph()
   text.TypeText("we still wait for the payment of:")
   text.TypeParagraph()
   for i = 1 to UpperBound(orders)
      if orders[i].Customer <> customer then continue
      text.TypeText(orders[i].Article + ", due on " + String(orders[i].Due, "yyyy-mm-dd") + ": " + String(orders[i].Amount, "#,##0.00"))
      text.TypeParagraph()
   end for
   letter.SaveAs(customer + ".docx")
   print(customer + ".docx")
end subroutine

event long Open (string commandline)
   Order orders[]
   Add(orders, "Café Müller", "Tablecloths, Größe 140", Date(2026, 1, 15), 119.40)
   Add(orders, "Tanaka 東京", "Teapots", Date(2026, 1, 29), 1280)
   Add(orders, "Café Müller", "Napkins", Date(2026, 2, 12), 19.90)

   OleObject excel, word
   excel = create OleObject
   word = create OleObject
   if excel.NewObject("Excel.Application") <> 0 or word.NewObject("Word.Application") <> 0 then
      print("Please install the packages libreoffice-calc and libreoffice-writer.")
      return 1
   end if
   List(excel, orders)
   long i, earlier
   for i = 1 to UpperBound(orders)
      for earlier = 1 to i - 1
         if orders[earlier].Customer = orders[i].Customer then exit
      end for
      if earlier = i then Remind(word, orders, orders[i].Customer)
   end for
   excel.Quit()
   word.Quit()
   return 0
end event
