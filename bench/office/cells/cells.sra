// Fills 10,000 cells of a spreadsheet, one after the other and at once, and prints the milliseconds of both.
global type cells from Application
   event long Open (string commandline)
end type

external prototypes
   subroutine print (readonly string line) library "libc.so.6" alias for "puts"
end prototypes

event long Open (string commandline)
   OleObject excel, sheet
   long row, column, begin, values[1000, 10]
   excel = create OleObject
   if excel.NewObject("Excel.Application") <> 0 then return 1
   sheet = excel.Workbooks.Add().Worksheets(1)
   begin = Cpu()
   for row = 1 to 1000
      for column = 1 to 10
         sheet.Cells(row, column).Value = row * column
      end for
   end for
   print("one-by-one " + String(Cpu() - begin))
   for row = 1 to 1000
      for column = 1 to 10
         values[row, column] = row * column
      end for
   end for
   begin = Cpu()
   sheet.Range("A1:J1000").Value = values
   print("at-once " + String(Cpu() - begin))
   excel.Quit()
   return 0
end event
