local function at(y, m, d) return os.time{year = y, month = m, day = d, hour = 12} end
local first = at(2000, 1, 1)
local sundays, days, thirteenth, order, day = 0, 0, 0, 0, first
for i = 1, 30000 do
  day = first + i * 86400
  local t = os.date("!*t", day)
  if t.wday == 1 then sundays = sundays + 1 end
  if t.day == 13 then
    if os.date("!%A", day) == "Friday" then thirteenth = thirteenth + 1 end
  end
  if day > at(2030, 6, 15) then order = order + 1 end
  days = days + (day - first) // 86400
end
print(sundays .. " " .. thirteenth .. " " .. order .. " " .. days)
print(os.date("!%Y-%m-%d", day))
