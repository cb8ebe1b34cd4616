local Refused = {}
Refused.__index = Refused

local function check(n)
  if n % 3 == 0 then error(setmetatable({}, Refused)) end
  return n
end

local total, refused = 0, 0
for i = 1, 300000 do
  local done, result = pcall(check, i % 100)
  if done then
    total = total + result
  elseif getmetatable(result) == Refused then
    refused = refused + 1
  else
    error(result)
  end
end
print(total, refused)
