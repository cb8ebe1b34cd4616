local grid, tries = {}, 0
local function allowed(row, column, digit)
  for i = 1, 9 do
    if grid[row][i] == digit then return false end
    if grid[i][column] == digit then return false end
  end
  local top, left = (row - 1) // 3 * 3, (column - 1) // 3 * 3
  for i = 0, 8 do
    if grid[top + i // 3 + 1][left + i % 3 + 1] == digit then return false end
  end
  return true
end
local function solve(row, column)
  if column > 9 then row = row + 1; column = 1 end
  if row > 9 then return true end
  if grid[row][column] > 0 then return solve(row, column + 1) end
  for digit = 1, 9 do
    if allowed(row, column, digit) then
      tries = tries + 1
      grid[row][column] = digit
      if solve(row, column + 1) then return true end
      grid[row][column] = 0
    end
  end
  return false
end
local rows = {"530070000", "600195000", "098000060", "800060003", "400803001", "700020006", "060000280", "000419005", "000080079"}
for round = 1, 20 do
  for row = 1, 9 do
    grid[row] = {}
    for column = 1, 9 do grid[row][column] = tonumber(rows[row]:sub(column, column)) end
  end
  if not solve(1, 1) then print("no solution") end
end
for row = 1, 9 do print(table.concat(grid[row])) end
print("tries " .. tries)
