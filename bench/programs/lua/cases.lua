local function grade(points)
  if points >= 90 then return 1
  elseif points >= 75 then return 2
  elseif points >= 50 and points <= 74.9999 then return 3
  else return 4 end
end
local function daysOf(month, year)
  if month == 2 then
    if (year % 4 == 0 and year % 100 ~= 0) or year % 400 == 0 then return 29 end
    return 28
  elseif month == 4 or month == 6 or month == 9 or month == 11 then return 30
  else return 31 end
end
local sum, days, greens, c = 0, 0, 0, "red"
for i = 1, 400000 do
  sum = sum + grade(i % 101)
  days = days + daysOf(i % 12 + 1, 1900 + i % 200)
  local k = i % 3
  if k == 0 then c = "red" elseif k == 1 then c = "green" elseif k == 2 then c = "blue" end
  if c == "green" then greens = greens + 1 end
end
print(sum .. " " .. days .. " " .. greens)
