local function duration(seconds) return string.format("%d:%02d", seconds // 3600, seconds // 60 % 60) end
local first = 1735689600   -- the first day of 2025
local nine, eight = 9 * 3600, 8 * 3600
local total, overtime, late, nights, mornings, latest = 0, 0, 0, 0, 0, first
for i = 1, 60000 do
  local day = first + i % 200 * 86400
  local came = 7 * 3600 + 1800 + i * 37 % 7200
  local went = came + 28800 + i * 91 % 5000
  local worked = went - came - 1800
  total = total + worked
  if worked > 28800 then overtime = overtime + worked - 28800 end
  local begun = day + came
  if came > nine and os.date("!*t", begun).wday ~= 7 then late = late + 1 end
  if begun > latest then latest = begun end
  if went // 3600 >= 17 and went // 60 % 60 > 30 then nights = nights + 1 end
  if came < eight then mornings = mornings + 1 end
  local line = os.date("!%Y-%m-%d %H:%M", begun) .. " " .. os.date("!%H:%M:%S", day + went) .. " " .. duration(worked)
  if i % 5000 == 0 then print(line) end
end
print(duration(total) .. " " .. duration(overtime) .. " " .. late .. " " .. nights .. " " .. mornings)
print(os.date("!%d.%m.%Y %H:%M:%S", latest))
