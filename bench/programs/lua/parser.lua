local source, place
local expression
local function factor()
  local letter = source:sub(place, place)
  if letter == "(" then
    place = place + 1
    local value = expression()
    place = place + 1
    return value
  end
  local value = 0
  while letter >= "0" and letter <= "9" and letter ~= "" do
    value = value * 10 + letter:byte() - 48
    place = place + 1
    letter = source:sub(place, place)
  end
  return value
end
local function term()
  local value = factor()
  while source:sub(place, place) == "*" do
    place = place + 1
    value = value * factor()
  end
  return value
end
function expression()
  local value = term()
  local operator = source:sub(place, place)
  while operator == "+" or operator == "-" do
    place = place + 1
    if operator == "+" then value = value + term() else value = value - term() end
    operator = source:sub(place, place)
  end
  return value
end
local sum = 0
for i = 1, 40000 do
  source = "12*(" .. i % 100 .. "+3)-4*5+(7-2)*3"
  place = 1
  sum = sum + expression()
end
print(sum)
