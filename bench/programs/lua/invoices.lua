-- Money is whole cents.
local Invoice = {}
Invoice.__index = Invoice
function Invoice:add(amount, price) self.sum = self.sum + amount * price end
function Invoice:tax() return (self.sum * 19 + 50) // 100 end

local total, tax = 0, 0
for i = 1, 20000 do
  local invoice = setmetatable({sum = 0}, Invoice)
  for j = 1, 10 do
    invoice:add(j, 125 * i)
  end
  total = total + invoice.sum
  tax = tax + invoice:tax()
end
print(string.format("%d.%02d %d.%02d", total // 100, total % 100, tax // 100, tax % 100))
