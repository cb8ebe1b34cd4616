local Ticket = {}
Ticket.__index = Ticket
function Ticket:Pay() self.Paid = self.Paid + 1 self:Changed(5) return 1 end
function Ticket:Changed(amount) self.Changes = self.Changes + amount return amount end
function Ticket:Warn()
  self.Warnings = self.Warnings + 1
  if self.Warnings % 10 == 0 then return 1 end
  return 0
end
local queue = {}
local function trigger(object, name)
  local handler = object[name]
  if not handler then return -1 end
  handler(object)
  return 1
end
local function post(object, name)
  if not object[name] then return false end
  queue[#queue + 1] = {object, name}
  return true
end
local tickets, names, answers, posted = {}, {"Pay", "Warn"}, 0, 0
for i = 1, 20 do tickets[i] = setmetatable({Paid = 0, Changes = 0, Warnings = 0}, Ticket) end
for i = 1, 200000 do
  local ticket = tickets[i % 20 + 1]
  trigger(ticket, "Pay")
  answers = answers + trigger(ticket, names[i % 2 + 1])
  answers = answers + ticket:Changed(i % 100)
  if i % 10 == 0 then
    if post(ticket, "Warn") then posted = posted + 1 end
  end
end
for i = 1, 20, 5 do print(tickets[i].Paid .. " " .. tickets[i].Changes .. " " .. tickets[i].Warnings) end
print(answers .. " " .. posted)
for _, call in ipairs(queue) do trigger(call[1], call[2]) end
