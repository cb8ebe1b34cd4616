local function sort(items, first, last)
  local i, j, pivot = first, last, items[(first + last) // 2]
  while i <= j do
    while items[i] < pivot do i = i + 1 end
    while items[j] > pivot do j = j - 1 end
    if i <= j then
      items[i], items[j] = items[j], items[i]
      i = i + 1
      j = j - 1
    end
  end
  if first < j then sort(items, first, j) end
  if i < last then sort(items, i, last) end
end

local items, seed = {}, 42
for i = 1, 200000 do
  seed = (seed * 1309 + 13849) % 65536
  items[i] = seed
end
sort(items, 1, 200000)
print(items[1], items[100000], items[200000])
