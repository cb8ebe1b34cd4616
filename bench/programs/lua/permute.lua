local count, check = 0, 0
local function permute(a, k)
  if k == 1 then
    count = count + 1
    check = (check * 7 + a[1] * 10 + a[2]) % 1000003
    return
  end
  for i = 1, k do
    a[i], a[k] = a[k], a[i]
    permute(a, k - 1)
    a[i], a[k] = a[k], a[i]
  end
end
local function josephus(n, k)
  local gone, left, i = {}, n, 0
  while left > 1 do
    local passed = 0
    while passed < k do
      i = i + 1
      if i > n then i = 1 end
      if not gone[i] then passed = passed + 1 end
    end
    gone[i] = true
    left = left - 1
  end
  for i = 1, n do if not gone[i] then return i end end
end
local a = {}
for i = 1, 9 do a[i] = i end
permute(a, 9)
print(count .. " " .. check)
print(josephus(2000, 7))
