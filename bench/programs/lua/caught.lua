local function share(t,p) return t//p end
local failed,total=0,0
for i=1,200000 do
 local ok,r=pcall(share,i,i%4)
 if ok then total=(total+r)%1000000 else failed=failed+1 end
end
print(total,failed)
