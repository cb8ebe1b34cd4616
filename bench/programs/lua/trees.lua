local function grow(depth)
  local node = {}
  if depth > 0 then
    node.left = grow(depth - 1)
    node.right = grow(depth - 1)
  end
  return node
end

local function count(node)
  if not node.left then return 1 end
  return 1 + count(node.left) + count(node.right)
end

local total = 0
for _ = 1, 20 do
  total = total + count(grow(13))
end
print(total)
