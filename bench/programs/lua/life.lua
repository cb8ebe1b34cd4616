local function neighbours(cells, row, column, size)
  local count = 0
  for r = row - 1, row + 1 do
    for c = column - 1, column + 1 do
      if (r ~= row or c ~= column) and r >= 1 and r <= size and c >= 1 and c <= size then
        if cells[(r - 1) * size + c] then count = count + 1 end
      end
    end
  end
  return count
end
local size = 40
local cells, seed = {}, 5
for n = 1, size * size do
  seed = (seed * 1309 + 13849) % 65536
  cells[n] = seed % 3 == 0
end
for generation = 1, 60 do
  local following = {}
  for row = 1, size do
    for column = 1, size do
      local n = neighbours(cells, row, column, size)
      following[(row - 1) * size + column] = n == 3 or (n == 2 and cells[(row - 1) * size + column])
    end
  end
  cells = following
end
local alive = 0
for n = 1, size * size do
  if cells[n] then alive = alive + 1 end
end
print(alive .. " are alive")
