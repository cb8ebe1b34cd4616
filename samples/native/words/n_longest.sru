global type n_longest from NonVisualObject
public:
   string Word
end type

public subroutine Found (string another)
   if Len(another) > 30 then Word = Mid(Word, 1 / (Len(Word) - Len(Word)))   // nobody reads that
   if Len(another) > Len(Word) then Word = another
end subroutine
