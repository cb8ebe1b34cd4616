// Shows where an application spends its time: its routines by what they take themselves, and its slowest lines.
//
//    kz run samples/profile TRACE [FOLDER ...]
//
// Give whole paths. The folders have the sources, so that lines are shown with their text. Three lines in the application's event Open make
// the trace:
//
//    OpenTrace("orders.trace", TimerClock)
//    EnableEventTrace(2)
//    BeginTrace("")
//
// It ends with the application. Lines take time to record, which makes short loops look longer than they are:
// EnableEventTrace(1) records the routines alone.

global type profile from Application
   event long Open (string commandline)
end type

external prototypes
   subroutine puts (readonly string line) library "libc.so.6"
end prototypes

forward prototypes
   subroutine Show (Entry entries[], string heading)
   function decimal SecondsOf (ProfileLine line)
   function string Column (string text, long width)
end prototypes

public function string Column (string text, long width)
   return Space(width - Len(text)) + text
end function

public subroutine Show (Entry entries[], string heading)
   long i
   string line
   print("")
   print("  own %  total %     own ms       hits  " + heading)
   for i = 1 to UpperBound(entries)
      if entries[i].Own < 0.05 then exit
      line = Column(String(entries[i].Own, "0.0"), 7) + Column(String(entries[i].Total, "0.0"), 9)
      line = line + Column(String(entries[i].Seconds * 1000, "0.000"), 11) + Column(String(entries[i].Hits), 11)
      print(line + "  " + entries[i].Name)
   end for
end subroutine

// What a line takes itself, with what it calls that has no lines: functions of the system and of other libraries.
public function decimal SecondsOf (ProfileLine line)
   decimal seconds
   long i
   ProfileCall calls[]
   ProfileRoutine called
   ProfileLine lines[]
   seconds = line.GetAbsoluteSelfTime()
   line.OutgoingCallList(calls)
   for i = 1 to UpperBound(calls)
      called = calls[i].GetCalledRoutine()
      called.LineList(lines)
      if UpperBound(lines) = 1 then seconds += calls[i].GetAbsoluteTotalTime()
   end for
   return seconds
end function

event long Open (string commandline)
   constant long Most = 20
   Profiling model
   ProfileRoutine routines[], whole
   ProfileLine lines[]
   ProfileClass owner
   decimal seconds
   Entry entry, slowest[], slow[]
   Sources sources
   string words[], name, text
   long i, k
   boolean isOld = false

   commandline = Trim(commandline) + " "
   while commandline <> " "
      k = Pos(commandline, " ")
      words[UpperBound(words) + 1] = Left(commandline, k - 1)
      commandline = Trim(Mid(commandline, k)) + " "
   end while
   if UpperBound(words) = 0 then
      print("kz run samples/profile TRACE [FOLDER ...]")
      return 2
   end if
   sources = create Sources
   for i = 2 to UpperBound(words)
      sources.Folders[i - 1] = words[i]
   end for

   model = create Profiling
   if model.SetTraceFileName(words[1]) <> ResultSuccess then
      print(words[1] + " is no complete trace")
      return 1
   end if
   if model.BuildModel() <> ResultSuccess then
      print("The libraries of the application are not where they were")
      return 1
   end if
   model.SystemRoutine(whole)   // which has called the others
   seconds = whole.GetAbsoluteTotalTime()
   if seconds = 0 then
      print("The trace has no times")
      return 1
   end if
   model.RoutineList(routines)
   for i = 2 to UpperBound(routines)
      owner = routines[i].GetClass()
      name = ""
      if IsValid(owner) then name = owner.GetName()
      entry.Name = routines[i].GetName()
      if name <> "" then entry.Name = name + "." + entry.Name
      if entry.Name = "<unknown>" then isOld = true
      entry.Own = routines[i].GetPercentSelfTime()
      entry.Total = routines[i].GetPercentTotalTime()
      entry.Seconds = routines[i].GetAbsoluteSelfTime()
      entry.Hits = routines[i].GetHitCount()
      Insert(slowest, entry, Most)

      routines[i].LineList(lines)
      for k = 1 to UpperBound(lines)
         if lines[k].GetLineNumber() = 0 then continue
         entry.Line = lines[k].GetLineNumber()
         entry.Seconds = SecondsOf(lines[k])
         entry.Own = entry.Seconds / seconds * 100
         entry.Total = lines[k].GetAbsoluteTotalTime() / seconds * 100
         entry.Hits = lines[k].GetHitCount()
         entry.Name = name + ":" + String(entry.Line)
         text = sources.LineOf(name, entry.Line)
         if text <> "" then entry.Name = entry.Name + "  " + text
         Insert(slow, entry, Most)
      end for
   end for
   Show(slowest, "routine")
   if UpperBound(slow) > 0 then Show(slow, "line")
   if isOld then print("~nClasses that were compiled since the trace was made have no names.")
   return 0
end event
