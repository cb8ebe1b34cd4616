local function average(values, first, last)
  local sum = 0
  for i = first, last do sum = sum + values[i] end
  return sum / (last - first + 1)
end
local function moving(values, window)
  local result = {}
  for i = 1, #values do
    local first = math.max(1, i - window + 1)
    result[i] = average(values, first, i)
  end
  return result
end
local prices, price, seed = {}, 100, 3
for i = 1, 40000 do
  seed = (seed * 1309 + 13849) % 65536
  price = price + (seed - 32768) / 32768
  prices[i] = price
end
local short, long = moving(prices, 5), moving(prices, 50)
local crossings, highest = 0, 0
for i = 51, #prices do
  if (short[i] > long[i]) ~= (short[i - 1] > long[i - 1]) then crossings = crossings + 1 end
  highest = math.max(highest, math.abs(short[i] - long[i]))
end
print(string.format("%d crossings, at most %.4f apart", crossings, highest))
