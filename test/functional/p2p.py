"""A peer played by a test: it speaks the protocol of the regression-test network, or breaks it."""
import contextlib
import hashlib
import random
import socket
import struct
import time

from framework import TIMEOUT

MAGIC = bytes.fromhex("42494eaa")
VERSION = 70210
TX, BLOCK = 1, 2


def double_sha256(data):
    return hashlib.sha256(hashlib.sha256(data).digest()).digest()


def compact_size(n):
    if n < 253:
        return struct.pack("<B", n)
    if n < 0x10000:
        return struct.pack("<BH", 253, n)
    return struct.pack("<BI", 254, n)


def inventory(kind, hashes):
    """The payload of "inv" and "getdata"."""
    return compact_size(len(hashes)) + b"".join(struct.pack("<i", kind) + h for h in hashes)


def locator(hashes, stop=bytes(32)):
    """The payload of "getheaders" and "getblocks"."""
    return struct.pack("<i", VERSION) + compact_size(len(hashes)) + b"".join(hashes) + stop


def header(previous, seconds, bits=0, nonce=0):
    """A block header with an invented Merkle root."""
    return struct.pack("<i32s32sIII", 0x20000000, previous, random.randbytes(32), seconds, bits,
                       nonce)


def headers(entries):
    return compact_size(len(entries)) + b"".join(entry + b"\0" for entry in entries)


def from_hex(text):
    """A hash as it is sent, from the text that commands show."""
    return bytes.fromhex(text)[::-1]


def frame(command, payload=b"", magic=MAGIC, size=None):
    return (magic + command.encode().ljust(12, b"\0") +
            struct.pack("<I", len(payload) if size is None else size) +
            double_sha256(payload)[:4] + payload)


def version(clock=0):
    """`clock` is how many seconds the peer's clock is fast."""
    address = struct.pack("<Q16sH", 1, bytes(16), 0)
    return (struct.pack("<iQq", VERSION, 1, int(time.time()) + clock) + address * 2 +
            random.randbytes(8) + b"\7/test//" + struct.pack("<i?", 0, True))


class Peer:
    """A connection to a node. With the handshake it is a peer like any other."""

    def __init__(self, node, handshake=True, source="127.0.0.1", clock=0):
        self.socket = socket.create_connection(("127.0.0.1", node.port), timeout=TIMEOUT,
                                               source_address=(source, 0))
        self.socket.setsockopt(socket.IPPROTO_TCP, socket.TCP_NODELAY, 1)
        if handshake:
            self.send("version", version(clock))
            self.receive("verack")
            self.send("verack")
            self.sync()

    def __enter__(self):
        return self

    def __exit__(self, *error):
        self.socket.close()

    def write(self, data):
        """False when the node has closed the connection."""
        try:
            self.socket.sendall(data)
            return True
        except (ConnectionError, BrokenPipeError):
            return False

    def send(self, command, payload=b""):
        return self.write(frame(command, payload))

    def read(self, size):
        data = b""
        while len(data) < size:
            try:
                part = self.socket.recv(size - len(data))
            except ConnectionError:
                part = b""
            if not part:
                raise EOFError("the node closed the connection")
            data += part
        return data

    def receive(self, command):
        """The payload of the next such message. Others are passed over."""
        while True:
            head = self.read(24)
            payload = self.read(struct.unpack("<I", head[16:20])[0])
            if head[4:16].rstrip(b"\0").decode() == command:
                return payload

    def sync(self):
        """Waits until the node has handled everything before."""
        nonce = random.randbytes(8)
        self.send("ping", nonce)
        while self.receive("pong") != nonce:
            pass

    def wait_for_disconnect(self):
        with contextlib.suppress(EOFError):
            while True:
                self.receive("nothing")
