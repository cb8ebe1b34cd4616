// Finds lines in the sources of an application.
global type Sources from NonVisualObject
   string Folders[]
   private string Known       // the class whose source is in Lines
   private string Lines[]
end type

forward prototypes
   private subroutine Read (string name)
end prototypes

private subroutine Read (string name)
   string endings[] = {".sru", ".srw", ".sra", ".srf", ".srs", ".srm"}
   string none[], path, line
   long folder, i
   integer file
   Known = name
   Lines = none
   for folder = 1 to UpperBound(Folders)
      for i = 1 to UpperBound(endings)
         path = Folders[folder] + "/" + name + endings[i]
         if not FileExists(path) then continue
         file = FileOpen(path)
         while FileRead(file, line) >= 0
            Lines[UpperBound(Lines) + 1] = line
         end while
         FileClose(file)
         return
      end for
   end for
end subroutine

// Empty when there is no such source. What lies within a class, such as a button, stands in the source of that.
public function string LineOf (string name, long number)
   long mark = Pos(name, "`")
   if mark > 0 then name = Left(name, mark - 1)
   if name <> Known then Read(name)
   if number < 1 or number > UpperBound(Lines) then return ""
   return Trim(Lines[number])
end function
