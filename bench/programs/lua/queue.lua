local Queue={} Queue.__index=Queue
function Queue:add(r) if self.last then self.last.next=r else self.first=r end self.last=r end
function Queue:take() local r=self.first self.first=r.next if not self.first then self.last=nil end return r end
local q=setmetatable({},Queue)
local sum=0
for round=1,10000 do
 for i=1,50 do q:add({id=i}) end
 for i=1,50 do sum=sum+q:take().id end
end
print(sum)
