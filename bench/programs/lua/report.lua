local function thousands(value)
  local whole, part = string.format("%.2f", value):match("(%d+)(%.%d+)")
  whole = whole:reverse():gsub("(%d%d%d)", "%1,"):reverse()
  if whole:sub(1, 1) == "," then whole = whole:sub(2) end
  return whole .. part
end
local regions = {"North", "East", "South", "West"}
local report, sums, pages, lines, total = {}, {0, 0, 0, 0}, 0, 0, 0
for i = 1, 45000 do
  local region = i % 4 + 1
  local units = i * 7 % 90 + 1
  local price = 3.25 + i % 400
  local line = string.format("%-8s%-10s%-14s%5d%12s%14s", string.format("%05d", i), regions[region], "Article " .. i % 60,
    units, thousands(price), thousands(price * units))
  sums[region] = sums[region] + price * units
  report[#report + 1] = line .. "\n"
  lines = lines + 1
  if lines == 60 then
    pages = pages + 1
    lines = 0
    report[#report + 1] = string.rep("-", 63) .. "\nPage " .. pages .. "\n"
  end
  if i % 3000 == 0 then print(line) end
end
for i = 1, 4 do
  print(string.format("%-10s%20s", regions[i], thousands(sums[i])))
  total = total + sums[i]
end
print(string.format("Total     %20s", thousands(total)))
print(#table.concat(report) .. " characters on " .. pages .. " pages")
