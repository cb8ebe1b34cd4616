local function gradeOf(points)
  local tens = points // 10
  if tens == 9 or tens == 10 then return "A"
  elseif tens == 8 then return "B"
  elseif tens == 7 then return "C"
  elseif tens == 6 then return "D"
  else return "F" end
end
local function quarter(month)
  if month >= 1 and month <= 3 then return 1
  elseif month >= 4 and month <= 6 then return 2
  elseif month >= 7 and month <= 9 then return 3
  elseif month > 9 then return 4 end
  return 0
end
local counts, a, f = {0, 0, 0, 0}, 0, 0
for i = 1, 500000 do
  local q = quarter(i % 12 + 1)
  counts[q] = counts[q] + 1
  local grade = gradeOf(i % 101)
  if grade == "A" then a = a + 1 elseif grade == "F" then f = f + 1 end
end
print(counts[1] .. " " .. counts[4] .. " " .. a .. " " .. f)
