global type carthome from NonVisualObject
end type
external prototypes
   function cart Make () rpcfunc alias for "create"
end prototypes
