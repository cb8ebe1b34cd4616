global type Body from NonVisualObject
public:
   double X, Y, Z
   double Vx, Vy, Vz
   double Mass
end type
