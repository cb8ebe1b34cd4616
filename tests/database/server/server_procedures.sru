global type server_procedures from Transaction
end type
external prototypes
   function long Minus (long a, long b) rpcfunc alias for "minus"
   function string Report (long lines) rpcfunc alias for "report"
   subroutine Swap (ref long a, ref long b) rpcfunc alias for "swap"
   subroutine Halve (long a, ref long half) rpcfunc alias for "HalfOf"
   subroutine Add (long a, ref long sum) rpcfunc
end prototypes
