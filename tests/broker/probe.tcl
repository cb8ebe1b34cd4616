# The other side of the tests of calls: an object request broker that shares no line with ours.
#
#   tclsh probe.tcl serve            offers a probe; writes its reference and serves until its input ends
#   tclsh probe.tcl call REFERENCE [EXCEPTION ...]
#                                    calls one, and writes what came back; lets it throw the system exceptions

package require combat
set lodz "\u0141\u00f3d\u017a"
combat::ir add {
    {exception {IDL:Probe/Refused:1.0 Refused 1.0} {{why string} {code long}} {}}
    {interface {IDL:Probe:1.0 Probe 1.0} {} {
        {operation {IDL:Probe/echo:1.0 echo 1.0} double {
            {inout a short} {inout b {unsigned short}} {inout c long} {inout d {unsigned long}} {inout e float}
            {inout f double} {inout g boolean} {inout h char} {inout i string} {inout j {sequence octet}}
            {inout k Object}} {}}
        {operation {IDL:Probe/fail:1.0 fail 1.0} void {{in name string}} {IDL:Probe/Refused:1.0}}
        {operation {IDL:Probe/repeat:1.0 repeat 1.0} string {{in text string} {in count long}} {}}
        {operation {IDL:Probe/note:1.0 note 1.0} void {{in text string}} {} oneway}
        {operation {IDL:Probe/nothing:1.0 nothing 1.0} void {} {}}
        {operation {IDL:Probe/notes:1.0 notes 1.0} string {} {}}
    }}
}

itcl::class Probe_impl {
    inherit PortableServer::ServantBase
    private variable notes ""
    public method _Interface {} { return "::Probe" }
    public method echo {a b c d e f g h i j k} {
        foreach name {a b c d e f g h i j k} { upvar [set $name] v$name }
        set va [expr {-$va}]
        set vi "$vi!"
        return [expr {$vf * 2}]
    }
    public method fail {name} {
        if {$name eq "Refused"} { corba::throw [list IDL:Probe/Refused:1.0 [list why $::lodz code 7]] }
        error "unknown"
    }
    public method repeat {text count} { return [string repeat $text $count] }
    public method note {text} { append notes $text }
    public method nothing {} {}
    public method notes {} { return $notes }
}

fconfigure stdout -encoding utf-8 -buffering line
set argv [eval corba::init $argv]
if {[lindex $argv 0] eq "serve"} {
    set lodz [encoding convertto utf-8 $lodz]   ;# texts of the broker's own code set are bytes
    set poa [corba::resolve_initial_references RootPOA]
    set probe [$poa activate_object [Probe_impl #auto]]
    [$poa the_POAManager] activate
    puts [corba::object_to_string [$poa id_to_reference $probe]]
    fileevent stdin readable { gets stdin; if {[eof stdin]} exit }
    vwait forever
}

set probe [corba::string_to_object [lindex $argv 1]]
set a -7; set b 65535; set c -2147483648; set d 4294967295; set e 0.5; set f 1e300; set g 1; set h Z
set i $lodz; set j "\x00\xff"; set k $probe
puts "result [$probe echo a b c d e f g h i j k]"
puts "values $a $b $c $d $e $f $g $h $i [binary encode hex $j] [$k _is_a IDL:Probe:1.0]"
catch {$probe fail Refused} error
puts $error
foreach name [lrange $argv 2 end] {
    catch {$probe fail $name} error
    if {[lindex $error 0] ne "IDL:omg.org/CORBA/$name:1.0"} { puts "$name became $error" }
}
puts "long [string length [$probe repeat 0123456789 300000]]"
$probe note "one"
for {set i 0} {$i < 200 && [$probe notes] eq ""} {incr i} { after 10 }   ;# nobody waits for a one-way call
puts "notes [$probe notes]"
