global type Item from NonVisualObject
end type
