global type RuleBook from NonVisualObject
public:
   long Asked
end type

forward prototypes
public:
   function boolean IsLarge (any value, long limit)
   function boolean IsEven (long value)
   function long Scored (string word, long weight)
   function boolean HasLetter (string word, string letter)
end prototypes

public function boolean IsLarge (any value, long limit)
   Asked++
   return value > limit
end function

public function boolean IsEven (long value)
   Asked++
   return Mod(value, 2) = 0
end function

public function long Scored (string word, long weight)
   Asked++
   return Len(word) * 3 + Mod(weight, 10)
end function

public function boolean HasLetter (string word, string letter)
   Asked++
   return Pos(word, letter) > 0
end function
