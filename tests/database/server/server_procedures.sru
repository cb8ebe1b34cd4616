global type server_procedures from Transaction
end type
external prototypes
   function long Minus (long a, long b) rpcfunc alias for "minus"
   function string Report (long lines) rpcfunc alias for "report"
   subroutine Swap (ref long a, ref long b) rpcfunc alias for "swap"
end prototypes
