local Map = {}; Map.__index = Map
function Map.new()
  local m = setmetatable({buckets = {}, entries = {}, count = 0}, Map)
  for i = 1, 256 do m.buckets[i] = 0 end
  return m
end
local function hash(key)
  local h = 5381
  for i = 1, #key do h = (h * 33 + key:byte(i)) % 1000003 end
  return h % 256 + 1
end
function Map:put(key, value)
  local b = hash(key)
  local e = self.buckets[b]
  while e > 0 do
    local entry = self.entries[e]
    if entry.key == key then entry.value = value return end
    e = entry.next
  end
  self.count = self.count + 1
  self.entries[self.count] = {key = key, value = value, next = self.buckets[b]}
  self.buckets[b] = self.count
end
function Map:get(key)
  local e = self.buckets[hash(key)]
  while e > 0 do
    local entry = self.entries[e]
    if entry.key == key then return entry.value end
    e = entry.next
  end
  return 0
end
local m, sum = Map.new(), 0
for i = 1, 40000 do m:put("key" .. i % 500, i) end
for i = 1, 40000 do sum = sum + m:get("key" .. i * 7 % 600) end
print(sum % 1000003)
