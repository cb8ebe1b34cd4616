# Buys in the shop from a program in another language: every object request broker can call a component. This one is Debian's package
# tcl-combat.
#
#   tclsh buy.tcl PASSWORD ARTICLE PIECES [HOST:PORT]

package require combat
combat::ir add {
    {interface {IDL:SessionManager/Manager:1.0 Manager 1.0} {} {
        {operation {IDL:SessionManager/Manager/createSession:1.0 createSession 1.0} Object
            {{in user string} {in password string}} {}}}}
    {interface {IDL:SessionManager/Session:1.0 Session 1.0} {} {
        {operation {IDL:SessionManager/Session/lookup:1.0 lookup 1.0} Object {{in name string}} {}}}}
    {interface {IDL:SessionManager/Factory:1.0 Factory 1.0} {} {
        {operation {IDL:SessionManager/Factory/create:1.0 create 1.0} Object {} {}}}}
    {exception {IDL:Sales/outofstock:1.0 outofstock 1.0} {{left long}} {}}
    {interface {IDL:Sales/Cart:1.0 Cart 1.0} {} {
        {operation {IDL:Sales/Cart/Buy:1.0 Buy 1.0} long {{in customer string} {in article string} {in pieces long}}
            {IDL:Sales/outofstock:1.0}}}}
}

set argv [eval corba::init $argv]
lassign $argv password article pieces place
if {$place eq ""} { set place localhost:9000 }
if {[catch {
    set manager [corba::string_to_object corbaloc:iiop:1.2@$place/SessionManager]
    $manager _is_a IDL:SessionManager/Manager:1.0   ;# an address alone doesn't tell what is there
    set session [$manager createSession till $password]
    set cart [[$session lookup Sales/Cart] create]
    puts "[$cart Buy Tcl [encoding convertto utf-8 $article] $pieces] are left."
} problem]} {
    puts "Nothing was bought: $problem"
    exit 1
}
exit
