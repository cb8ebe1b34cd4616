// A document with everything that scripts can put on a page; printed.sh reads it again.

global type printed from Application
   event long Open (string commandline)
end type
external prototypes
   subroutine print (readonly string line) library "libc.so.6" alias for "puts"
end prototypes
event long Open (string commandline)
   long job
   integer i
   print(String(SetPrinter("none")) + " " + String(SetPrinter("PDF")) + " " + GetPrinter())
   print(String(PrintSetup()) + " " + String(SetupPrinter()))   // they need a window
   job = PrintOpen("Orders of Łódź")
   PrintDefineFont(job, 1, "Times New Roman", -24, 700, PitchDefault, FamilyRoman, false, true)
   print(String(PrintDefineFont(job, 9, "", 0, 0, PitchDefault, FamilyAny, false, false)))
   print(String(PrintSetFont(job, 1) > 300) + " " + String(PrintSetSpacing(job, 100)))
   Print(job, "Größe of all")
   print(String(PrintSetFont(job, 0)))
   Print(job, "a~tb")
   print(String(PrintX(job)) + " " + String(PrintY(job) > 300))
   Print(job, "left", 2000)
   print(String(PrintX(job)))
   Print(job, 2500, "right")
   PrintLine(job, 0, 2000, 5000, 2000, 10)
   PrintRect(job, 500, 2500, 1000, 500, 5)
   PrintOval(job, 2000, 2500, 1000, 500, 5)
   PrintRoundRect(job, 3500, 2500, 1000, 500, 200, 200, 20)
   print(String(PrintSend(job, "commands")) + " " + String(PrintSend(job, Fill("x", 32765))))   // a file takes none
   print(String(PrintBitmap(job, "missing.jpg", 500, 4000, 2000, 1000)))
   print(String(PrintText(job, "free", 3000, 3500) - PrintWidth(job, "free")) + " " + String(PrintY(job)))
   Print(job, 500, "ly", 1000)   // the line is beyond both already
   for i = 1 to 80
      Print(job, "line " + String(i))
   end for
   print(String(PrintClose(job)) + " " + String(PrintClose(job)) + " " + String(Print(job, "late")))
   job = PrintOpen("Cancelled")
   Print(job, "nobody reads this")
   print(String(PrintCancel(job)))
   return 0
end event
