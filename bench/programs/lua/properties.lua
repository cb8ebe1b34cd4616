local Bag = {}
Bag.__index = Bag
local function kind(value)
  local k = math.type(value) or type(value)
  if k == "integer" then return "long" end
  if k == "float" then return "decimal" end
  if k == "table" then return "date" end
  return k
end
function Bag:place(name)
  for i = 1, #self.names do if self.names[i] == name then return i end end
  return 0
end
function Bag:put(name, value)
  local at = self:place(name)
  if at == 0 then at = #self.names + 1; self.names[at] = name end
  self.values[at] = value
end
function Bag:get(name)
  local at = self:place(name)
  if at > 0 then return self.values[at] end
  return nil
end
function Bag:getLong(name, otherwise) local v = self:get(name); if v == nil then return otherwise end; return v end
function Bag:getNumber(name, otherwise) local v = self:get(name); if v == nil then return otherwise end; return v end
function Bag:getText(name, otherwise) local v = self:get(name); if v == nil then return otherwise end; return v end
function Bag:isKind(name, k) return kind(self:get(name)) == k end
function Bag:described()
  local t = {}
  for i = 1, #self.names do t[i] = self.names[i] .. ": " .. kind(self.values[i]) end
  return table.concat(t, ", ")
end
local bag = setmetatable({names = {}, values = {}}, Bag)
local names = {"title", "width", "height", "scale", "visible", "opened", "owner", "count"}
bag:put("title", "Main window"); bag:put("width", 800); bag:put("height", 70000); bag:put("scale", 1.5)
bag:put("visible", true); bag:put("opened", {2024, 5, 17}); bag:put("owner", "Anna"); bag:put("count", 0)
local total, texts, area = 0, 0, 0
for i = 1, 30000 do
  bag:put("count", bag:getLong("count", 0) + 1)
  bag:put("width", 800 + i % 50)
  if bag:isKind(names[i % 8 + 1], "string") then texts = texts + 1 end
  area = area + bag:getLong("width", 0) * bag:getNumber("scale", 1)
  if bag:getText("owner", "") == "Anna" then total = total + 1 end
  total = total + #bag:getText("missing", "none")
end
print(total .. " " .. texts .. " " .. string.format("%.2f", area) .. " " .. bag:described())
