# The window of run.py in Tk: opened, painted and closed as often as the argument says. Prints microseconds for one.
wm withdraw .
set windows [lindex $argv 0]
set start [clock microseconds]
for {set n 0} {$n < $windows} {incr n} {
    toplevel .w -width 1100 -height 500
    for {set i 0} {$i < 100} {incr i} {
        switch [expr {$i % 4}] {
            0 { label .w.c$i -text "Text $i" }
            1 { entry .w.c$i -width 8; .w.c$i insert 0 "Text $i" }
            2 { button .w.c$i -text "Text $i" }
            3 { checkbutton .w.c$i -text "Text $i" }
        }
        place .w.c$i -x [expr {$i % 10 * 100}] -y [expr {$i / 10 * 40}]
    }
    update
    destroy .w
    update
}
puts [expr {([clock microseconds] - $start) / $windows}]
exit
