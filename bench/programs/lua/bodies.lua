local all = {}
for i = 1, 5 do
  all[i] = {x = i * 1.5, y = i * i * 0.5, z = 3.0 - i, vx = 0.0, vy = 0.0, vz = 0.0, mass = 1.0 / i}
end
for _ = 1, 20000 do
  for i = 1, 5 do
    local a = all[i]
    for j = i + 1, 5 do
      local b = all[j]
      local dx, dy, dz = a.x - b.x, a.y - b.y, a.z - b.z
      local distance = dx * dx + dy * dy + dz * dz
      local force = 0.001 / (distance * math.sqrt(distance))
      a.vx = a.vx - dx * b.mass * force
      a.vy = a.vy - dy * b.mass * force
      a.vz = a.vz - dz * b.mass * force
      b.vx = b.vx + dx * a.mass * force
      b.vy = b.vy + dy * a.mass * force
      b.vz = b.vz + dz * a.mass * force
    end
  end
  for i = 1, 5 do
    local a = all[i]
    a.x = a.x + 0.001 * a.vx
    a.y = a.y + 0.001 * a.vy
    a.z = a.z + 0.001 * a.vz
  end
end
print(string.format("%.6f", all[1].x))
