local function add(a,b) return {x=a.x+b.x,y=a.y+b.y} end
local p,v={x=0.0,y=0.0},{x=0.5,y=0.25}
for i=1,300000 do p=add(p,v) end
print(string.format("%.10g",p.x+p.y))
