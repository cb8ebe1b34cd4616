local StoreError = {}
StoreError.__index = StoreError

local Files = {}
Files.__index = Files
function Files:read(block)
  self.handles = self.handles + 1
  local done, result = pcall(function()
    if block % 5 == 0 then error(setmetatable({code = block % 3}, StoreError)) end
    return block * 2
  end)
  self.handles = self.handles - 1
  if not done then error(result, 0) end
  return result
end

local Orders = {}
Orders.__index = Orders
function Orders:load(id)
  local done, result = pcall(self.disk.read, self.disk, id)
  if done then return result end
  if getmetatable(result) == StoreError and result.code == 0 then
    self.repaired = self.repaired + 1
    return self.disk:read(id + 1)
  end
  error(result, 0)
end
function Orders:total(id, depth)
  if depth == 0 then return self:load(id) end
  return self:total(id, depth - 1) + depth
end

local all = setmetatable({disk = setmetatable({handles = 0}, Files), repaired = 0, givenUp = 0}, Orders)
local sum, codes = 0, 0
for i = 1, 150000 do
  local done, result = pcall(all.total, all, i, 4)
  if done then
    sum = (sum + result) % 1000003
  elseif getmetatable(result) == StoreError then
    all.givenUp = all.givenUp + 1
    codes = codes + result.code
  else
    error(result, 0)
  end
end
print(sum .. " " .. all.repaired .. " " .. all.givenUp .. " " .. codes .. " " .. all.disk.handles)
