global type maria_procedures from Transaction
end type
external prototypes
   function long Minus (long a, long b) rpcfunc alias for "minus"
   subroutine Swap (ref long a, ref long b) rpcfunc alias for "swap"
   subroutine Both (long a, ref long twice, ref string word, ref string half) rpcfunc alias for "both_of"
   subroutine Listed (long a, ref long thrice) rpcfunc alias for "other.listed"
   subroutine Breaks (long a) rpcfunc
end prototypes
