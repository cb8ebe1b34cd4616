local function split(line, separator, parts)
  local count, start = 0, 1
  local p = line:find(separator, 1, true)
  while p do
    count = count + 1
    parts[count] = line:sub(start, p - 1)
    start = p + #separator
    p = line:find(separator, start, true)
  end
  count = count + 1
  parts[count] = line:sub(start)
  return count
end
local parts, names, quantity, fields, total = {}, "", 0, 0, 0
for i = 1, 20000 do
  local line = i .. ";Article " .. i % 50 .. ";" .. (i % 7 + 1) .. ";" .. i % 1000 .. ".50"
  fields = fields + split(line, ";", parts)
  quantity = quantity + tonumber(parts[3])
  total = total + tonumber(parts[3]) * tonumber(parts[4])
  if i <= 3 then names = names .. parts[2]:match("^%s*(.-)%s*$") .. "," end
end
print(string.format("%s %d %d %.2f", names, fields, quantity, total))
