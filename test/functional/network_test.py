"""Real nodes on the ways into the network: lines of nodes, full nodes, proxies, Tor."""
import socket
import socketserver

import framework
import p2p
from framework import wait_until
from servers import Server, Socks5


class TorControl(socketserver.StreamRequestHandler):
    """The control port of a Tor daemon that makes one service."""
    SERVICE = "aaaaaaaaaaaaaaaa"

    def handle(self):
        while line := self.rfile.readline().decode().strip():
            self.server.notes.append(line)
            answer = {"PROTOCOLINFO": '250-AUTH METHODS=NULL\r\n250-VERSION Tor="0.4.7"\r\n',
                      "ADD_ONION": f"250-ServiceID={self.SERVICE}\r\n250-PrivateKey=RSA1024:key\r\n"}
            self.wfile.write((answer.get(line.split()[0], "") + "250 OK\r\n").encode())


class NetworkTest(framework.NodeTest):
    def started(self, *args):
        node = self.node(*args)
        node.start()
        return node

    def expect_same_tip(self, *nodes):
        wait_until(lambda: len({node.getbestblockhash() for node in nodes}) == 1, "the same tip")

    def test_killed_in_the_middle(self):
        """The node that connects two others comes back with its chain, its peers and its bans."""
        left = self.started()
        middle = self.started(f"-addnode=127.0.0.1:{left.port}")
        right = self.started(f"-addnode=127.0.0.1:{middle.port}")
        left.generate(50)
        self.expect_same_tip(left, middle, right)
        middle.setban("8.8.8.0/24", "add")
        left.generate(5)
        middle.kill()
        wait_until(lambda: not left.getpeerinfo() and not right.getpeerinfo(), "the separation")
        left.generate(10)
        middle.start()
        self.assertEqual([ban["address"] for ban in middle.listbanned()], ["8.8.8.0/24"])
        right.addnode(f"127.0.0.1:{middle.port}", "onetry")
        self.expect_same_tip(left, middle, right)
        right.generate(1)
        self.expect_same_tip(left, middle, right)
        self.assertEqual(left.getblockcount(), 66)

    def test_full(self):
        """A stranger that takes all places of a node does not push out its useful peers."""
        node = self.started("-maxconnections=45")  # 36 for others
        honest = [self.started(f"-addnode=127.0.0.1:{node.port}") for _ in range(2)]
        honest[0].generate(1)
        self.expect_same_tip(node, *honest)
        flood = []
        for _ in range(100):
            flood.append(p2p.Peer(node))
        wait_until(lambda: node.getconnectioncount() <= 36, "the end of those that made room")
        honest[1].generate(1)
        self.expect_same_tip(node, *honest)
        for peer in flood:
            peer.socket.close()
        wait_until(lambda: node.getconnectioncount() == 2, "free places")
        with p2p.Peer(node) as newcomer:
            newcomer.sync()

    def test_proxy(self):
        """Behind a proxy a node gives no address away: it looks up no name and does not listen."""
        remote = self.started()
        remote.generate(3)
        proxy = Server(self.resources, Socks5)
        node = self.node(f"-proxy=127.0.0.1:{proxy.port}", "-listen=0",
                         f"-addnode=some.name.invalid:{remote.port}")
        node.start()
        self.expect_same_tip(remote, node)
        kind, name, user = proxy.notes[0]
        self.assertEqual((kind, name), (3, "some.name.invalid"))
        with self.assertRaises(ConnectionRefusedError):
            socket.create_connection(("127.0.0.1", node.port))
        seen = remote.getpeerinfo()[0]
        self.assertTrue(seen["inbound"])
        self.assertEqual(node.getpeerinfo()[0]["addr"], f"some.name.invalid:{remote.port}")

        # Connections cannot be told to come from the same node.
        node.addnode(f"other.invalid:{remote.port}", "onetry")
        wait_until(lambda: len(proxy.notes) > 1, "the second connection")
        self.assertNotEqual(proxy.notes[1][2], user)
        remote.generate(1)
        self.expect_same_tip(remote, node)

    def test_tor(self):
        """A Tor daemon publishes the node, after a restart under the same name."""
        tor = Server(self.resources, TorControl)
        node = self.started("-listenonion=1", f"-torcontrol=127.0.0.1:{tor.port}")
        own = f"{TorControl.SERVICE}.onion"
        wait_until(lambda: own in [entry["address"] for entry in
                                   node.getnetworkinfo()["localaddresses"]], "the service")
        self.assertEqual([line.split()[0] for line in tor.notes],
                         ["PROTOCOLINFO", "AUTHENTICATE", "ADD_ONION"])
        node.restart()
        wait_until(lambda: len(tor.notes) == 6, "the service")
        self.assertIn("RSA1024:key", tor.notes[5])

    def test_seed_hosts(self):
        """A new node of the main network asks the seed hosts for peers."""
        node = self.node("-regtest=0", "-dnsseed=1")
        node.chaindir = node.datadir
        node.start()
        wait_until(lambda: "10 addresses found from DNS seeds" in node.log(), "the seed hosts")


if __name__ == "__main__":
    framework.main()
