local size, count = 300, 0
for y = 0, size - 1 do
  local ci = 2.0 * y / size - 1
  for x = 0, size - 1 do
    local cr = 2.0 * x / size - 1.5
    local zr, zi, round = 0.0, 0.0, 0
    while round < 50 and zr * zr + zi * zi < 4 do
      local next = zr * zr - zi * zi + cr
      zi = 2 * zr * zi + ci
      zr = next
      round = round + 1
    end
    if round == 50 then count = count + 1 end
  end
end
print(count)
