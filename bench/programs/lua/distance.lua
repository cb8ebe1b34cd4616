local function distance(a, b)
  local d = {}
  for i = 0, #a do d[i] = {[0] = i} end
  for j = 0, #b do d[0][j] = j end
  for i = 1, #a do
    for j = 1, #b do
      local cost = a:sub(i, i) == b:sub(j, j) and 0 or 1
      d[i][j] = math.min(math.min(d[i - 1][j] + 1, d[i][j - 1] + 1), d[i - 1][j - 1] + cost)
    end
  end
  return d[#a][#b]
end
local words = {"kitten", "sitting", "saturday", "sunday", "intention", "execution", "levenshtein", "meilenstein"}
local sum = 0
for round = 1, 50 do
  for i = 1, #words do
    for j = 1, #words do sum = sum + distance(words[i], words[j]) end
  end
end
print("distance " .. sum)
