local made=0
local Person={} Person.__index=Person
function Person.new() local p=setmetatable({Name="",Age=0,Salary=0,Active=true},Person) made=made+1 p.Age=18 p.Salary=1000+made%7 return p end
function Person:Fill(n,a,s) self.Name=n self.Age=a self.Salary=s end
function Person:Yearly() if not self.Active then return 0 end return self.Salary*12 end
local people={} local total=0.0
for round=1,300 do
 for i=1,1000 do
  local p=Person.new()
  if i%2==0 then p:Fill("Person"..i,20+i%40,1500.5+i) end
  if i>1 then p.Boss=people[i-1] end
  people[i]=p
 end
 for i=1,1000 do total=total+people[i]:Yearly() if i%3==0 then people[i]=nil end end
 for i=1,1000 do if people[i] then total=total+people[i].Age end end
end
print(string.format("%.1f",total))
