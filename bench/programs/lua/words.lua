local text = ("the quick brown fox jumps over the lazy dog "):rep(2000)
local word, longest, count, vowels = "", "", 0, 0
for _ = 1, 5 do
  for i = 1, #text do
    local letter = text:sub(i, i)
    if letter == " " then
      if #word > #longest then longest = word end
      count = count + 1
      word = ""
    else
      word = word .. letter
      if letter == "a" or letter == "e" or letter == "i" or letter == "o" or letter == "u" then vowels = vowels + 1 end
    end
  end
end
print(count, vowels, longest:upper())
