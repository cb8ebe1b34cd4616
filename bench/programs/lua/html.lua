local function replaceAll(text, old, by)
  return (text:gsub(old, by))
end
local function escaped(text)
  text = replaceAll(text, "&", "&amp;")
  text = replaceAll(text, "<", "&lt;")
  text = replaceAll(text, ">", "&gt;")
  return text
end
local function element(name, content)
  return "<" .. name .. ">" .. content .. "</" .. name .. ">"
end
local page = {"<table>"}
for i = 1, 40000 do
  page[#page + 1] = element("tr", element("td", tostring(i)) .. element("td", escaped("Smith & Sons <" .. i .. ">")))
end
page[#page + 1] = "</table>"
print(#table.concat(page))
