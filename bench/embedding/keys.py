"""Types keys and waits until they are seen, as a person does: through the display, whatever program has the window."""
import ctypes
import statistics
import subprocess
import time

KEYS = 20   # in a row, which fit into a line
x11, xtest = ctypes.CDLL('libX11.so.6'), ctypes.CDLL('libXtst.so.6')
x11.XOpenDisplay.restype = x11.XGetImage.restype = x11.XDefaultRootWindow.restype = x11.XStringToKeysym.restype = ctypes.c_void_p
x11.XDefaultRootWindow.argtypes = x11.XFlush.argtypes = [ctypes.c_void_p]
x11.XKeysymToKeycode.argtypes = [ctypes.c_void_p, ctypes.c_ulong]
x11.XGetImage.argtypes = [ctypes.c_void_p, ctypes.c_ulong, ctypes.c_int, ctypes.c_int, ctypes.c_uint, ctypes.c_uint,
                          ctypes.c_ulong, ctypes.c_int]
xtest.XTestFakeKeyEvent.argtypes = [ctypes.c_void_p, ctypes.c_uint, ctypes.c_int, ctypes.c_ulong]


class Image(ctypes.Structure):   # the beginning of XImage
    _fields_ = [('width', ctypes.c_int), ('height', ctypes.c_int), ('xoffset', ctypes.c_int), ('format', ctypes.c_int),
                ('data', ctypes.c_void_p), ('orders', ctypes.c_int * 5), ('bytes_per_line', ctypes.c_int)]


class Typist:
    def __init__(self, title):
        found = subprocess.run(['xdotool', 'search', '--sync', '--onlyvisible', '--name', f'^{title}$'], check=True,
                               capture_output=True, text=True).stdout.split()
        self.window = found[-1]
        sizes = subprocess.run(['xdotool', 'getwindowgeometry', '--shell', self.window], check=True, capture_output=True,
                               text=True).stdout
        self.place = [int(line.split('=')[1]) for line in sizes.splitlines()[1:5]]
        self.display = x11.XOpenDisplay(None)
        self.root = x11.XDefaultRootWindow(self.display)

    def focus(self):
        subprocess.run(['xdotool', 'windowfocus', self.window], check=True)
        time.sleep(0.5)

    def picture(self):
        image = x11.XGetImage(self.display, self.root, *self.place, 0xFFFFFFFF, 2)
        head = Image.from_address(image)
        pixels = ctypes.string_at(head.data, head.height * head.bytes_per_line)
        x11.XDestroyImage(ctypes.c_void_p(image))
        return pixels

    def has_letter(self, before, now):
        """A blinking caret changes few columns, a letter many."""
        if before == now:
            return False
        line, columns = self.place[2] * 4, set()
        for at in range(0, len(now), line):
            old, new = before[at:at + line], now[at:at + line]
            if old != new:
                columns.update(i // 4 for i in range(line) if old[i] != new[i])
        return len(columns) > 6

    def press(self, name):
        code = x11.XKeysymToKeycode(self.display, x11.XStringToKeysym(name.encode()))
        for is_down in 1, 0:
            xtest.XTestFakeKeyEvent(self.display, code, is_down, 0)
        x11.XFlush(self.display)

    def milliseconds(self, key='m'):
        """From the key to the first picture that shows it."""
        before, begin = self.picture(), time.monotonic()
        self.press(key)
        while (seen := time.monotonic()) - begin < 5:
            now = self.picture()
            if self.has_letter(before, now):
                return (seen - begin) * 1000
        raise RuntimeError('a key was not seen')

    def line(self):
        """A line of letters, each typed when the one before has long been seen."""
        self.focus()
        taken = []
        for _ in range(KEYS):
            time.sleep(0.1)
            taken.append(self.milliseconds())
        return statistics.median(taken)
