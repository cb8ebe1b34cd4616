global type Keeper from NonVisualObject
public:
   boolean Runs
end type
