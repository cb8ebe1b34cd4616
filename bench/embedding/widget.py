#!/usr/bin/python3
"""widget.py FILE PROFILE: a letter in LibreOffice's widget for GTK, in a window of its own."""
import sys

import gi

gi.require_version('Gtk', '3.0')
gi.require_version('LOKDocView', '0.1')
from gi.repository import Gtk, LOKDocView   # noqa: E402


def opened(view, result):
    view.open_document_finish(result)
    scrolled.add(view)   # not before: it crashes when it is seen without a document
    window.show_all()
    view.set_edit(True)
    view.grab_focus()
    window.set_title('Widget')


window = Gtk.Window(title='Opening')
window.set_default_size(660, 260)
window.move(0, 535)   # below the other one
scrolled = Gtk.ScrolledWindow()
document = LOKDocView.View.new_from_user_profile('/usr/lib/libreoffice/program', 'file://' + sys.argv[2], None)
window.add(scrolled)
window.connect('destroy', Gtk.main_quit)
document.open_document('file://' + sys.argv[1], '{}', None, opened)
Gtk.main()
