local all = {}
for i = 1, 1000 do
  all[i] = {x = i + 0.0, y = 0.0, vx = 0.5, vy = 0.25}
end
for _ = 1, 300 do
  for i = 1, 1000 do
    local p = all[i]
    p.x = p.x + p.vx
    p.y = p.y + p.vy
    if p.x > 500 then p.vx = -0.5 end
  end
end
local sum = 0.0
for i = 1, 1000 do
  sum = sum + all[i].x + all[i].y
end
print(string.format("%.10g", sum))
