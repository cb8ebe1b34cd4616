local Heap = {}; Heap.__index = Heap
function Heap.new() return setmetatable({count = 0, keys = {}, nodes = {}}, Heap) end
function Heap:push(key, node)
  self.count = self.count + 1
  local i, keys, nodes = self.count, self.keys, self.nodes
  while i > 1 do
    local parent = i // 2
    if keys[parent] <= key then break end
    keys[i], nodes[i] = keys[parent], nodes[parent]
    i = parent
  end
  keys[i], nodes[i] = key, node
end
function Heap:pop()
  local keys, nodes, count = self.keys, self.nodes, self.count
  local result, key = nodes[1], keys[1]
  local last, node = keys[count], nodes[count]
  count = count - 1
  self.count = count
  local i = 1
  while i * 2 <= count do
    local child = i * 2
    if child < count and keys[child + 1] < keys[child] then child = child + 1 end
    if keys[child] >= last then break end
    keys[i], nodes[i] = keys[child], nodes[child]
    i = child
  end
  keys[i], nodes[i] = last, node
  return result, key
end
local count = 10000
local edges, distance, seed = {}, {}, 11
for i = 1, count do
  distance[i] = 1000000000
  edges[i] = {}
  for k = 4, 1, -1 do
    seed = (seed * 1309 + 13849) % 65536
    edges[i][k] = {target = seed % count + 1, weight = seed % 97 + 1}
  end
end
local heap = Heap.new()
distance[1] = 0
heap:push(0, 1)
while heap.count > 0 do
  local node, d = heap:pop()
  if d <= distance[node] then
    for _, edge in ipairs(edges[node]) do
      local new = d + edge.weight
      if new < distance[edge.target] then
        distance[edge.target] = new
        heap:push(new, edge.target)
      end
    end
  end
end
local sum = 0
for i = 1, count do
  if distance[i] < 1000000000 then sum = sum + distance[i] end
end
print("sum of distances: " .. sum)
