local Circle,Square,Counter={},{},{}
Circle.__index=Circle Square.__index=Square Counter.__index=Counter
function Circle:accept(v) v:circle(self) end
function Square:accept(v) v:square(self) end
function Counter:circle(s) self.count=self.count+s.size end
function Counter:square(s) self.count=self.count+1 end
local v=setmetatable({count=0},Counter)
local t={}
for i=1,100 do t[i]=setmetatable({size=2},i%2==0 and Circle or Square) end
for r=1,10000 do for i=1,100 do t[i]:accept(v) end end
print(v.count)
