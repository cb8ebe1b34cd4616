// The session that makes one is the first that loads the class, and not the last that has it.
global type Wheel from Part
end type
