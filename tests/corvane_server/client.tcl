# A client with an object request broker of another make:
#
#   tclsh client.tcl PORT COMMANDS
#
# The commands find the session manager in $manager. `cart USER PASSWORD ?NAME?` is a new component; `try COMMANDS` says how they failed.

package require combat
set operations {
    {operation {IDL:Sales/Cart/Add:1.0 Add 1.0} long {{in count long}} {}}
    {operation {IDL:Sales/Cart/Share:1.0 Share 1.0} long {{in persons long}} {IDL:KTX/KZUserException:1.0}}
    {operation {IDL:Sales/Cart/Who:1.0 Who 1.0} string {} {}}
    {operation {IDL:Sales/Cart/Line:1.0 Line 1.0} string {{in length long}} {}}
    {operation {IDL:Sales/Cart/Wait:1.0 Wait 1.0} long {{in seconds long}} {}}
    {operation {IDL:Sales/Cart/Finish:1.0 Finish 1.0} long {} {}}
    {operation {IDL:Sales/Cart/IsIn:1.0 IsIn 1.0} boolean {{in role string}} {}}
    {operation {IDL:Sales/Cart/AddElsewhere:1.0 AddElsewhere 1.0} long {{in count long}} {}}
    {operation {IDL:Sales/Cart/Stop:1.0 Stop 1.0} void {} {}}
    {operation {IDL:Sales/Cart/Nothing:1.0 Nothing 1.0} void {} {}}
}
combat::ir add [list \
    {exception {IDL:KTX/KZUserException:1.0 KZUserException 1.0} {{text string}} {}} \
    {interface {IDL:SessionManager/Manager:1.0 Manager 1.0} {} {
        {operation {IDL:SessionManager/Manager/createSession:1.0 createSession 1.0} Object
            {{in name string} {in password string}} {}}
        {operation {IDL:SessionManager/Manager/ping:1.0 ping 1.0} void {} {}}}} \
    {interface {IDL:SessionManager/Session:1.0 Session 1.0} {} {
        {operation {IDL:SessionManager/Session/lookup:1.0 lookup 1.0} Object {{in name string}} {}}
        {operation {IDL:SessionManager/Session/create:1.0 create 1.0} Object {{in name string}} {}}}} \
    {interface {IDL:SessionManager/Factory:1.0 Factory 1.0} {} {
        {operation {IDL:SessionManager/Factory/create:1.0 create 1.0} Object {} {}}}} \
    [list interface {IDL:Sales/Cart:1.0 Cart 1.0} {} $operations]]

proc cart {user password {name Sales/Cart}} {
    global manager
    set session [$manager createSession $user $password]
    return [[$session lookup $name] create]
}
proc try {commands} {
    if {[catch {uplevel $commands} result]} { set result "failed: $result" }
    puts $result
}
fconfigure stdout -encoding utf-8 -buffering line
set argv [eval corba::init $argv]
set manager [corba::string_to_object corbaloc:iiop:1.2@127.0.0.1:[lindex $argv 0]/SessionManager]
if {[catch {$manager _is_a IDL:SessionManager/Manager:1.0} error]} { puts "unreachable: $error"; exit }
eval [lindex $argv 1]
exit
