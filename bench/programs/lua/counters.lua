total = 0
average = 0
local calls, sum = 0, 0
function note(n)
  calls = calls + 1
  sum = sum + n
  total = total + n
  if total > 1000000 then total = total - 1000000 end
  average = sum / calls
end
for i = 1, 1500000 do note(i % 1000) end
print(string.format("%d %d %.2f", total, calls, average))
