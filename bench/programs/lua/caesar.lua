local function shifted(text, by)
  local result = {}
  for i = 1, #text do
    local code = text:byte(i)
    if code >= 97 and code <= 122 then
      code = 97 + (code - 97 + by) % 26
    elseif code >= 65 and code <= 90 then
      code = 65 + (code - 65 + by) % 26
    end
    result[#result + 1] = string.char(code)
  end
  return table.concat(result)
end
local s = "The Quick Brown Fox Jumps Over The Lazy Dog, and runs."
for i = 1, 20000 do s = shifted(s, 3) end
print(s)
