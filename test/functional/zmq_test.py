"""A subscriber hears of blocks and transactions."""
import hashlib
import itertools
import resource
import select
import socket
import time

import framework


def mine(node):
    """Puts a block on the tip without help of the wallet. Gives the block and its coinbase's id."""
    height = node.getblockcount() + 1
    assert height <= 16  # one byte writes it
    coinbase = (bytes.fromhex("01000000" "01" + 32 * "00" + "ffffffff" "02") +
                bytes((0x50 + height, 0)) + bytes.fromhex("ffffffff" "01" + 8 * "00" + "0151") +
                bytes(4))
    txid = hashlib.sha256(hashlib.sha256(coinbase).digest()).digest()
    start = ((0x20000000).to_bytes(4, "little") + bytes.fromhex(node.getbestblockhash())[::-1] +
             txid + (int(time.time()) + height).to_bytes(4, "little") + bytes.fromhex("ffff7f20"))
    for nonce in itertools.count():  # every second one will do
        block = start + nonce.to_bytes(4, "little") + b"\x01" + coinbase
        refused = node.submitblock(block.hex())
        if not refused:
            return block, txid[::-1]
        assert refused == "high-hash", refused


class Subscriber:
    """Speaks just enough of the ZeroMQ protocol to hear every message of one publisher."""

    def __init__(self, port):
        self.stream = socket.create_connection(("127.0.0.1", port), timeout=framework.TIMEOUT)
        self.bytes = self.stream.makefile("rb")
        self.stream.sendall(b"\xff" + bytes(8) + b"\x7f\x03\x00" + b"NULL".ljust(20, b"\0") +
                            bytes(32))
        self.bytes.read(64)
        ready = b"\x05READY\x0bSocket-Type\x00\x00\x00\x03SUB"
        self.stream.sendall(bytes((4, len(ready))) + ready)
        self.frame()
        self.stream.sendall(b"\x00\x01\x01")  # every topic

    def frame(self):
        flags = self.bytes.read(1)[0]
        size = int.from_bytes(self.bytes.read(8 if flags & 2 else 1), "big")
        return flags & 1, self.bytes.read(size)

    def receive(self):
        """The topic, the body and the number of the next message."""
        more, topic = self.frame()
        more, body = self.frame()
        more, number = self.frame()
        assert not more
        return topic.decode(), body, int.from_bytes(number, "little")

    def close(self):
        self.bytes.close()
        self.stream.close()


class ZMQTest(framework.NodeTest):
    def test_connections_take_none_of_the_nodes_files(self):
        files = 300
        node, other = self.node(), self.node()
        port = framework.reserve_port(self.resources)
        node.start(f"-zmqpubhashblock=tcp://127.0.0.1:{port}")
        limit = resource.getrlimit(resource.RLIMIT_NOFILE)
        resource.prlimit(node.process.pid, resource.RLIMIT_NOFILE, (files, limit[1]))
        subscriber = Subscriber(port)
        self.addCleanup(subscriber.close)
        for _ in range(files):
            stranger = socket.create_connection(("127.0.0.1", port), timeout=framework.TIMEOUT)
            self.addCleanup(stranger.close)

        other.start(f"-connect=127.0.0.1:{node.port}")
        mine(node)
        framework.wait_until(lambda: other.getblockcount() == 1, "the block")
        mine(node)
        self.assertEqual(subscriber.receive()[0], "hashblock")
        node.restart()

    def test_a_subscriber_hears_of_every_block(self):
        node = self.node()
        port = framework.reserve_port(self.resources)
        topics = ("hashblock", "hashtx", "rawblock")
        node.start(*(f"-zmqpub{topic}=tcp://127.0.0.1:{port}" for topic in topics))
        subscriber = Subscriber(port)
        self.addCleanup(subscriber.close)

        blocks = []

        def heard():
            blocks.append(mine(node)[0])
            return select.select([subscriber.stream], [], [], 0.1 * 2 ** len(blocks))[0]

        # What is sent before the subscription arrives is lost.
        framework.wait_until(heard, "the first message")
        while subscriber.receive()[1] != blocks[-1]:
            pass
        for _ in range(2):
            block, txid = mine(node)
            height = node.getblockcount()
            tip = bytes.fromhex(node.getbestblockhash())
            # The genesis block's transaction came first; its block is no news.
            self.assertEqual(subscriber.receive(), ("hashtx", txid, height))
            self.assertEqual(subscriber.receive(), ("hashblock", tip, height - 1))
            self.assertEqual(subscriber.receive(), ("rawblock", block, height - 1))
        node.stop()


if __name__ == "__main__":
    framework.main()
