"""A desktop of its own for each test of kova-qt: display, window manager, session bus and home."""
import os
import socket
import struct
import subprocess
import threading
import urllib.parse

import framework
from framework import wait_until

KOVA_QT = os.environ.get("KOVA_QT", str(framework.BUILD / "bin/kova-qt"))
KOVA_QT_LOWHEIGHTS = os.environ.get("KOVA_QT_LOWHEIGHTS",
                                    str(framework.BUILD / "bin/kova-qt-lowheights"))
MAIN_WINDOW = "^Kova Core - (Wallet|Node)"


class DesktopTest(framework.NodeTest):
    """Whatever the test starts is on that desktop."""
    SCREEN = "1366x768"

    def setUp(self):
        super().setUp()
        self.home = self.root / "home"
        self.home.mkdir(mode=0o700)
        for name in ("HOME", "TMPDIR", "XDG_CONFIG_HOME", "XDG_DATA_HOME", "XDG_CACHE_HOME",
                     "XDG_RUNTIME_DIR"):
            os.environ[name] = str(self.home)
        self.addCleanup(os.environ.pop, "TMPDIR")
        for name in ("LANGUAGE", "QT_QPA_PLATFORMTHEME", "QT_SCALE_FACTOR"):
            os.environ.pop(name, None)
        os.environ.update(QT_QPA_PLATFORM="xcb", LC_ALL="C.UTF-8")
        os.environ["DBUS_SESSION_BUS_ADDRESS"] = self.serve(
            "dbus-daemon", "--session", "--nofork", "--print-address",
            f"--address=unix:path={urllib.parse.quote(str(self.home))}/bus")
        self.open_screen(self.SCREEN)

    def open_screen(self, size, dpi=96):
        """What is started from now on is on it."""
        os.environ["DISPLAY"] = ":" + self.serve(
            "Xvfb", "-displayfd", "1", "-screen", "0", size + "x24", "-nolisten", "tcp",
            "-noreset", "-dpi", str(dpi))
        # The first key changes the keyboard, and openbox loses those that come while it takes note.
        self.xdotool("key", "shift")
        self.serve("openbox", "--startup", "echo ready")

    def serve(self, *command):
        """Starts a program for the time of the test, and gives the first line that it prints."""
        process = self.resources.enter_context(subprocess.Popen(
            command, stdout=subprocess.PIPE, stderr=subprocess.DEVNULL, text=True))
        self.resources.callback(process.terminate)
        return process.stdout.readline().strip()

    def windowed_node(self, *args, program=KOVA_QT):
        """A node like any other, but to be started with open_window."""
        return self.node("-server", *args, program=program)

    def open_window(self, node, *args):
        node.launch(*args)
        return self.window(MAIN_WINDOW)

    def xdotool(self, *words):
        """What it says, or None when a window that it met no longer exists."""
        done = subprocess.run(["xdotool", *map(str, words)], capture_output=True, text=True)
        return None if "BadWindow" in done.stderr else done.stdout

    def windows(self, title):
        """Those on the screen whose title matches the expression."""
        # Any window that goes away meanwhile ends the search.
        while (found := self.xdotool("search", "--onlyvisible", "--name", title)) is None:
            pass
        return found.split()

    def window(self, title):
        return wait_until(lambda: self.windows(title), f"a window named {title}")[0]

    def geometry(self, window):
        """Its place and size."""
        words = self.xdotool("getwindowgeometry", "--shell", window).split()
        return [int(word.split("=")[1]) for word in words[1:5]]

    def press(self, window, *keys):
        def active():
            self.xdotool("windowactivate", window)
            return self.xdotool("getactivewindow").strip() == window

        wait_until(active, "the keyboard")
        self.xdotool("key", *keys)

    def dismiss(self, title):
        """Closes a box. A key that comes before the box listens is lost."""
        def closed():
            return self.xdotool("windowactivate", "--sync", box, "key", "Return") is None

        box = self.window(title)
        wait_until(closed, "the box to close", step=0.3)

    def store_settings(self, **settings):
        """Those of the test networks."""
        (self.home / "Kova").mkdir(exist_ok=True)
        (self.home / "Kova/Kova-Qt-testnet.conf").write_text(
            "[General]\n" + "".join(f"{key}={value}\n" for key, value in settings.items()))


class NotificationService:
    """The desktop's, as far as it takes to hear notices. `bodies` has the raw arguments of each."""
    NAME = "org.freedesktop.Notifications"
    CALL, RETURN = 1, 2
    PATH, MEMBER, REPLY_SERIAL, DESTINATION, SENDER, SIGNATURE = 1, 3, 5, 6, 7, 8

    def __init__(self, test):
        self.bodies = []
        self.serial = 0
        self.bus = test.resources.enter_context(socket.socket(socket.AF_UNIX))
        self.bus.connect(str(test.home / "bus"))
        self.bus.sendall(b"\0AUTH EXTERNAL " + str(os.getuid()).encode().hex().encode() + b"\r\n")
        self.bus.recv(1000)
        self.bus.sendall(b"BEGIN\r\n")
        self.ask_bus("Hello", "", b"")
        self.ask_bus("RequestName", "su", self.padded(self.string(self.NAME), 4) + bytes(4))
        threading.Thread(target=self.answer, daemon=True).start()

    @staticmethod
    def padded(data, alignment):
        return data + bytes(-len(data) % alignment)

    @staticmethod
    def string(text):
        return struct.pack("<I", len(text)) + text.encode() + b"\0"

    def send(self, kind, fields, signature, body):
        header = b""
        for code, letter, value in [*fields, (self.SIGNATURE, "g", bytes([len(signature)]) +
                                              signature.encode() + b"\0")]:
            header = self.padded(header, 8) + bytes([code, 1, ord(letter), 0]) + value
        self.serial += 1
        start = struct.pack("<cBBBIII", b"l", kind, 0, 1, len(body), self.serial, len(header))
        self.bus.sendall(start + self.padded(header, 8) + body)

    def receive(self):
        """The kind, serial number, header fields and body of the next message."""
        kind, length, serial, size = struct.unpack("<xBxxIII", self.bus.recv(16, socket.MSG_WAITALL))
        rest = self.bus.recv(size + -size % 8 + length, socket.MSG_WAITALL)
        return kind, serial, rest[:size], rest[len(rest) - length:]

    def ask_bus(self, member, signature, body):
        self.send(self.CALL, [(self.PATH, "o", self.string("/org/freedesktop/DBus")),
                              (self.DESTINATION, "s", self.string("org.freedesktop.DBus")),
                              (self.MEMBER, "s", self.string(member))], signature, body)
        while self.receive()[0] != self.RETURN:
            pass

    def answer(self):
        while True:
            try:
                kind, serial, header, body = self.receive()
            except (OSError, struct.error):
                return
            if kind != self.CALL:
                continue
            sender = header.split(bytes([self.SENDER, 1]) + b"s\0")[1][4:].split(b"\0")[0].decode()
            reply = [(self.REPLY_SERIAL, "u", struct.pack("<I", serial)),
                     (self.DESTINATION, "s", self.string(sender))]
            if b"Notify\0" in header:
                self.bodies.append(body)
                self.send(self.RETURN, reply, "u", struct.pack("<I", len(self.bodies)))
            else:
                self.send(self.RETURN, reply, "s",
                          self.string(f'<node><interface name="{self.NAME}"/></node>'))
