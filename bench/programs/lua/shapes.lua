local Circle, Square = {}, {}
Circle.__index, Square.__index = Circle, Square
function Circle:area() return 3 * self.radius * self.radius end
function Square:area() return self.side * self.side end

local shapes = {}
for i = 1, 1000 do
  if i % 2 == 0 then
    shapes[i] = setmetatable({radius = i + 0.0}, Circle)
  else
    shapes[i] = setmetatable({side = i + 0.0}, Square)
  end
end
local total = 0.0
for _ = 1, 1000 do
  for i = 1, #shapes do
    total = total + shapes[i]:area()
  end
end
print(string.format("%.0f", total))
