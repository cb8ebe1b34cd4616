local function NewOrder(number)
  return {Number = number, Customer = 'customer ' .. number * 7 % 13,
    Day = os.time{year = 2026, month = 1, day = 1 + number % 300, hour = 12}, Lines = {}}
end
local function AddLine(one, article, amount, price)
  one.Lines[#one.Lines + 1] = {Article = article, Amount = amount, Price = price}
end
local function Total(one)
  local sum = 0.0
  for i = 1, #one.Lines do sum = sum + one.Lines[i].Amount * one.Lines[i].Price end
  return sum
end
local function SortByTotal(list)
  for i = 2, #list do
    local one = list[i]
    local total = Total(one)
    local j = i - 1
    while j > 0 do
      if Total(list[j]) >= total then break end
      list[j + 1] = list[j]
      j = j - 1
    end
    list[j + 1] = one
  end
end
local function SoldOf(list, article)
  local sum = 0.0
  for i = 1, #list do
    for j = 1, #list[i].Lines do
      if list[i].Lines[j].Article == article then sum = sum + list[i].Lines[j].Amount end
    end
  end
  return sum
end
local sold, first = 0.0, ''
for round = 1, 60 do
  local list = {}
  for i = 1, 60 do
    list[i] = NewOrder(round * 100 + i)
    for j = 1, 1 + i % 4 do
      AddLine(list[i], 'article ' .. i * j % 20, (i + j) % 9 + 1, 2.5 * j + i)
    end
  end
  SortByTotal(list)
  first = list[1].Customer .. ' ' .. os.date('%Y-%m-%d', list[1].Day) .. ' ' .. string.format('%.1f', Total(list[1]))
  for i = 1, 20 do sold = sold + SoldOf(list, 'article ' .. i) end
end
print(first .. ' ' .. string.format('%d', sold))
