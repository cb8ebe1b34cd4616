global type Log from NonVisualObject
end type
public subroutine Write (string line)
   usleep(1800000)
   print(line)
end subroutine
