// A connection that has a failed call done again, once.

global type Line from Connection
   boolean Repeats
   Clerk Clerk
end type
event long Error (unsignedinteger errornumber, string errortext, string windowormenu, string object, unsignedinteger line, ref ErrorAction action, ref any returnvalue)
   if Repeats then action = ErrorRetry
   Repeats = false
   return 0
end event
