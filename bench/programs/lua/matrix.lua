local size = 120
local a, b, c = {}, {}, {}
for i = 1, size do
  a[i], b[i], c[i] = {}, {}, {}
  for j = 1, size do
    a[i][j] = i + j + 0.0
    b[i][j] = 2.0 * i - j
  end
end
for i = 1, size do
  local row = a[i]
  for j = 1, size do
    local sum = 0.0
    for k = 1, size do
      sum = sum + row[k] * b[k][j]
    end
    c[i][j] = sum
  end
end
local trace = 0.0
for i = 1, size do
  trace = trace + c[i][i]
end
print(string.format("%d", trace))
