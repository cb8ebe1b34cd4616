local book = {asked = 0}
function book:IsLarge(value, limit) self.asked = self.asked + 1; return value > limit end
function book:IsEven(value) self.asked = self.asked + 1; return value % 2 == 0 end
function book:Scored(word, weight) self.asked = self.asked + 1; return #word * 3 + weight % 10 end
function book:HasLetter(word, letter) self.asked = self.asked + 1; return word:find(letter, 1, true) ~= nil end
local words, hits = {"alpha", "beta", "gamma", "delta", "epsilon"}, 0
local function call(object, name, ...) return object[name](object, ...) end
for i = 1, 100000 do
  local value = i * 37 % 1000
  if call(book, "IsLarge", value, 500) then hits = hits + 1 end
  if call(book, "IsEven", value) then hits = hits + 1 end
  if call(book, "Scored", words[i % 5 + 1], i) > 20 then hits = hits + 1 end
  if call(book, "HasLetter", words[i % 5 + 1], "a") then hits = hits + 1 end
end
print(hits .. " " .. book.asked)
