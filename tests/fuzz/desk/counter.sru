global type counter from NonVisualObject
public:
   long Total
   article Last
end type
public function long Add (long n)
   Total += n
   return Total
end function
public function string Take (article a, ref string text, string all[])
   Last = a
   text += a.Name + all[1]
   return text
end function
public function article Give (string name)
   article a
   a.Name = name
   a.Marks[1] = name + "!"
   return a
end function
