"""Small servers that a node under test talks to."""
import contextlib
import socket
import socketserver
import struct
import threading


class Server(socketserver.ThreadingTCPServer):
    """Runs a handler for every connection to a port of the loopback, and keeps what it notes."""
    daemon_threads = True
    allow_reuse_address = True

    def __init__(self, resources, handler):
        super().__init__(("127.0.0.1", 0), handler)
        self.port = self.server_address[1]
        self.notes = []
        threading.Thread(target=self.serve_forever, args=(0.05,), daemon=True).start()
        resources.callback(self.server_close)
        resources.callback(self.shutdown)


class Socks5(socketserver.StreamRequestHandler):
    """A proxy. Whatever name it is asked for, it connects to the port on the loopback."""
    disable_nagle_algorithm = True

    def handle(self):
        # The node may hang up at any step.
        with contextlib.suppress(OSError, IndexError, ValueError, struct.error):
            self.relay()

    def relay(self):
        self.rfile.read(self.rfile.read(2)[1])
        self.wfile.write(b"\5\2")
        _, length = self.rfile.read(2)
        user = self.rfile.read(length)
        self.rfile.read(self.rfile.read(1)[0])
        self.wfile.write(b"\1\0")
        kind = self.rfile.read(4)[3]
        name = self.rfile.read(self.rfile.read(1)[0]).decode()
        port, = struct.unpack(">H", self.rfile.read(2))
        self.server.notes.append((kind, name, user))
        try:
            remote = socket.create_connection(("127.0.0.1", port))
        except OSError:
            self.wfile.write(b"\5\5\0\1" + bytes(6))
            return
        remote.setsockopt(socket.IPPROTO_TCP, socket.TCP_NODELAY, 1)
        self.wfile.write(b"\5\0\0\1" + bytes(6))
        back = threading.Thread(target=self.copy, args=(remote, self.connection), daemon=True)
        back.start()
        self.copy(self.connection, remote)
        back.join()
        remote.close()

    @staticmethod
    def copy(source, target):
        try:
            while data := source.recv(65536):
                target.sendall(data)
        except OSError:
            pass
        with contextlib.suppress(OSError):
            target.shutdown(socket.SHUT_WR)
