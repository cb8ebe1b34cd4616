local total=0
for round=1,200 do
 local head
 for i=1,2000 do head={Value=i,Next=head} end
 local before,one=nil,head
 while one do local after=one.Next one.Next=before before=one one=after end
 head=before one=head
 while one do total=total+one.Value%10 one=one.Next end
end
print(total)
