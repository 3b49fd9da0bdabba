"""Nodes find each other, agree on a chain, pass payments on, and outlive hostile peers."""
import random
import time

import framework
import p2p
from framework import wait_until


class PeersTest(framework.NodeTest):
    def started(self, *peers, args=(), **options):
        """A running node that stays connected to these."""
        node = self.node(*(f"-addnode=127.0.0.1:{peer.port}" for peer in peers), *args, **options)
        node.start()
        for peer in peers:
            wait_until(lambda: peer.getpeerinfo(), "the connection")
        return node

    def expect_same_tip(self, *nodes):
        wait_until(lambda: len({node.getbestblockhash() for node in nodes}) == 1, "the same tip")

    def scores(self, node):
        """How its peers behaved. One that has just come, or goes, has no score."""
        return [peer["banscore"] for peer in node.getpeerinfo() if "banscore" in peer]

    def test_synchronise(self):
        """A new node gets the whole chain, then every block at once, also after a restart."""
        first = self.started()
        first.generate(600)
        second = self.started(first)
        self.expect_same_tip(first, second)
        second.generate(1)
        self.expect_same_tip(first, second)
        second.stop()
        first.generate(20)
        second.start()
        self.expect_same_tip(first, second)
        self.assertEqual(second.getblockcount(), 621)
        for node in first, second:
            self.assertEqual(set(self.scores(node)), {0})

    def test_a_new_node_that_knows_only_a_seed(self):
        """It has the chain at once, however late the seed answers with addresses."""
        seed = self.started(args=["-externalip=8.8.8.8"])
        seed.generate(20)
        # The proxy is none, so that nobody calls that address.
        node = self.started(args=[f"-seednode=127.0.0.1:{seed.port}", "-proxy=127.0.0.1:1"])
        self.expect_same_tip(seed, node)

    def test_restart_beside_a_command(self):
        """A command of the user that still runs does not keep the port of the node."""
        node = self.started(args=["-blocknotify=sleep 10 &"])
        node.generate(1)
        node.restart()
        self.assertEqual(node.getblockcount(), 1)

    def test_relay_and_reorganise(self):
        """Payments and blocks cross a chain of three nodes; the longer branch wins everywhere."""
        friendly = {"args": ["-whitelist=127.0.0.1"]}  # they announce payments at once
        left = self.started(**friendly)
        middle = self.started(left, **friendly)
        right = self.started(middle, **friendly)
        left.generate(101)
        self.expect_same_tip(left, middle, right)

        coinbase = left.getblock(left.getblockhash(1))["tx"][0]
        output = left.getrawtransaction(coinbase, 1)["vout"][0]
        address = output["scriptPubKey"]["addresses"][0]
        raw = left.createrawtransaction([{"txid": coinbase, "vout": 0}],
                                        {address: float(output["value"]) - 0.01})
        txid = left.sendrawtransaction(left.signrawtransaction(raw)["hex"])
        wait_until(lambda: txid in right.getrawmempool(), "the payment")
        right.generate(1)
        self.expect_same_tip(left, middle, right)
        self.assertEqual(left.getrawmempool(), [])

        middle.setnetworkactive(False)
        wait_until(lambda: not any(node.getpeerinfo() for node in (left, middle, right)),
                   "the separation")
        left.generate(2)
        right.generate(4)
        middle.setnetworkactive(True)
        middle.addnode(f"127.0.0.1:{left.port}", "onetry")
        right.addnode(f"127.0.0.1:{middle.port}", "onetry")
        self.expect_same_tip(left, middle, right)
        self.assertEqual(left.getblockcount(), 106)

    @staticmethod
    def pass_a_minute(payer, sent):
        """Before that, peers that come hear nothing of its payments."""
        wait_until(lambda: set(sent) <= set(payer.getrawmempool()), "their way back into the pool")
        payer.setmocktime(int(time.time()) + 60)

    def test_what_was_paid_without_a_line_goes_to_the_next_peer(self):
        """Payments of the wallet and raw ones; also when the payer ends meanwhile, and when the peer
        lacks the block without which they are not final."""
        payer = self.started()
        payer.generate(102)
        payer.sendtoaddress(payer.getnewaddress(), 5)
        payer.generate(1)
        peer = self.started(payer)
        self.expect_same_tip(payer, peer)
        peer.stop()
        payer.generate(1)
        coin = payer.listunspent()[0]
        foreign = payer.createrawtransaction([coin], {payer.getnewaddress(): coin["amount"] - 0.01})
        sent = [payer.sendrawtransaction(payer.signrawtransaction(foreign)["hex"]),
                payer.sendtoaddress(payer.getnewaddress(), 1)]
        self.assertEqual([payer.gettransaction(txid)["unsent"] for txid in sent], [True, True])
        payer.restart()
        self.assertEqual([payer.gettransaction(txid)["unsent"] for txid in sent], [True, True])
        self.pass_a_minute(payer, sent)

        peer.start()
        wait_until(lambda: set(sent) <= set(peer.getrawmempool()), "the payments")
        wait_until(lambda: not any(payer.gettransaction(txid)["unsent"] for txid in sent),
                   "the note")
        payer.kill()
        payer.start()
        self.assertEqual([payer.gettransaction(txid)["unsent"] for txid in sent], [False, False])

    def test_a_payment_that_is_out_stays_sent_after_the_end(self):
        payer = self.started()
        payer.generate(102)
        peer = self.started(payer)
        self.expect_same_tip(payer, peer)
        first = payer.sendtoaddress(payer.getnewaddress(), 5)
        spends_it = payer.sendtoaddress(payer.getnewaddress(), payer.getbalance() - 1)
        wait_until(lambda: len(peer.getrawmempool()) == 2, "the payments")
        payer.restart("-connect=0")
        self.assertEqual([payer.gettransaction(txid)["unsent"] for txid in (first, spends_it)],
                         [False, False])

    def test_a_payment_that_its_only_taker_refuses_is_not_called_sent(self):
        """A peer that lacks the newest block does that."""
        payer = self.started()
        payer.generate(102)
        with p2p.Peer(payer) as peer:
            txid = payer.sendtoaddress(payer.getnewaddress(), 1)
            payment = p2p.from_hex(txid)
            peer.send("getdata", p2p.inventory(p2p.TX, [payment]))
            peer.sync()
            self.assertFalse(payer.gettransaction(txid)["unsent"])
            peer.send("reject", b"\2tx\x40\x09non-final" + payment)
            peer.sync()
            self.assertTrue(payer.gettransaction(txid)["unsent"])

    def test_a_payment_in_a_block_that_nobody_saw_goes_out_once_it_is_replaced(self):
        payer = self.started()
        payer.generate(102)
        peer = self.started(payer)
        self.expect_same_tip(payer, peer)
        payer.setnetworkactive(False)
        wait_until(lambda: not payer.getpeerinfo(), "the separation")
        txid = payer.sendtoaddress(payer.getnewaddress(), 1)
        payer.generate(1)
        peer.generate(2)
        payer.setnetworkactive(True)
        payer.addnode(f"127.0.0.1:{peer.port}", "onetry")
        self.expect_same_tip(payer, peer)
        wait_until(lambda: txid in peer.getrawmempool(), "the payment")
        wait_until(lambda: not payer.gettransaction(txid)["unsent"], "the note")

    def test_hostile_peers(self):
        """Each is dropped or does no harm, and an honest peer is served meanwhile."""
        node = self.started()
        node.generate(5)
        honest = self.started(node)
        self.expect_same_tip(node, honest)
        tip = p2p.from_hex(node.getbestblockhash())

        def garbage(peer):
            peer.write(random.randbytes(100000))
            return True

        def oversized(peer):
            peer.write(p2p.frame("tx", size=0x3000001))
            return True

        def foreign(peer):
            peer.write(p2p.frame("ping", bytes(8), magic=b"abcd"))
            return True

        def unconnected_headers(peer):
            for _ in range(10):
                peer.send("headers", p2p.headers([p2p.header(random.randbytes(32), 1, 0x207fffff)]))

        def too_many_items(peer):
            for _ in range(5):
                peer.send("inv", p2p.inventory(p2p.TX, [bytes(32)] * 50001))
            return True

        def invented_items(peer):
            for kind in p2p.TX, p2p.BLOCK:
                peer.send("inv", p2p.inventory(kind, [random.randbytes(32) for _ in range(50000)]))

        def requests_without_end(peer):
            """It never reads the answers."""
            peer.socket.settimeout(2)
            try:
                for _ in range(2000):
                    peer.send("getdata", p2p.inventory(p2p.BLOCK, [tip] * 1000))
            except TimeoutError:
                pass  # the node reads no more from it

        connections = []
        for attack in (garbage, oversized, foreign, unconnected_headers, too_many_items,
                       invented_items, requests_without_end):
            with self.subTest(attack.__name__):
                peer = p2p.Peer(node)
                connections.append(peer)
                if attack(peer):
                    peer.wait_for_disconnect()
                node.generate(1)
                self.expect_same_tip(node, honest)
        for peer in connections:
            peer.socket.close()

        greeting = p2p.frame("version", p2p.version()) + p2p.frame("verack")
        for length in range(0, len(greeting), 3):
            with p2p.Peer(node, handshake=False) as peer:
                peer.write(greeting[:length])
        wait_until(lambda: len(node.getpeerinfo()) == 1, "the end of the other connections")
        # A sanitizer holds freed memory back and shadows the rest.
        self.assertLess(node.memory(), 2000 if framework.SANITIZED else 500)

    def test_strangers_do_not_set_the_clock(self):
        node = self.started()
        for i in range(9):
            with p2p.Peer(node, source=f"127.0.0.{i + 2}", clock=3600):
                pass
        self.assertEqual(node.getinfo()["timeoffset"], 0)

    def test_a_clock_that_is_set(self):
        """The node says that its clock is wrong, and goes on at once when it is set right."""
        other = self.node(program=framework.KOVAD_LOWHEIGHTS, env={"KOVA_TEST_MINED": "1"})
        # Each address counts as a peer of its own.
        addresses = [f"127.0.0.{i}:{other.port}" for i in range(2, 6)]
        other.start(*(f"-bind={address}" for address in addresses))
        node = self.node(*(f"-addnode={address}" for address in addresses),
                         program=framework.KOVAD_LOWHEIGHTS, env={"KOVA_TEST_MINED": "1"})
        node.start()
        wait_until(lambda: len(node.getpeerinfo()) == 4, "the connections")
        node.generate(120)
        self.expect_same_tip(node, other)
        for seconds, wrong in ((-300, True), (-50, False), (7200, True)):
            with self.subTest(seconds):
                node.setclock(seconds)
                for text in node.getinfo()["errors"], node.getnetworkinfo()["warnings"]:
                    self.assertEqual("date and time are correct" in text, wrong, text)
        connected = node.getpeerinfo()[0]["conntime"]
        time.sleep(2)  # all that is due now is planned anew, two hours too late
        node.setclock(0)
        self.assertEqual(node.getinfo()["errors"], "")
        self.assertAlmostEqual(connected - node.getpeerinfo()[0]["conntime"], 7200, delta=2)
        paid = {node.sendtoaddress(node.getnewaddress(), 1) for _ in range(10)}
        wait_until(lambda: paid <= set(other.getrawmempool()), "the payments")
        node.generate(1)
        self.expect_same_tip(node, other)

    def test_a_release_with_a_new_spork_key(self):
        """The founder updates his node first and signs anew. Old and updated nodes stay together."""
        name = "SPORK_5_QUICKLOCK_MAX_VALUE"
        nodes = [self.node(program=framework.KOVAD_LOWHEIGHTS) for _ in range(3)]
        for node in nodes:
            node.args += [f"-addnode=127.0.0.1:{peer.port}" for peer in nodes if peer is not node]
        founder = nodes[0]
        founder.start()
        keys = [founder.getnewaddress() for _ in range(2)]
        public = [founder.validateaddress(key)["pubkey"] for key in keys]
        secret = [founder.dumpprivkey(key) for key in keys]

        def install(node, release):
            if node.process:
                node.stop()
            node.env["KOVA_TEST_SPORK_KEY"] = public[release]
            node.start(*([f"-sporkkey={secret[release]}"] if node is founder else []))

        def expect(*values):
            wait_until(lambda: [node.spork("show")[name] for node in nodes] == list(values),
                       f"the values {values}")
            wait_until(lambda: all(len(self.scores(node)) >= 2 for node in nodes), "the peers")
            for node in nodes:
                self.assertEqual(set(self.scores(node)), {0})
                self.assertNotIn("not banning local peer", node.log())

        for node in nodes:
            install(node, 0)
        founder.generate(1)
        founder.spork(name, 76)
        expect(76, 76, 76)
        install(founder, 1)
        founder.spork(name, 77)
        expect(77, 76, 76)
        install(nodes[2], 1)
        expect(77, 76, 77)
        install(nodes[1], 1)
        expect(77, 77, 77)

    def test_free_headers(self):
        """Headers of produced blocks cost nothing to invent, so the node keeps only a few."""
        node = self.started(program=framework.KOVAD_LOWHEIGHTS)
        node.generate(198)
        tip = node.getbestblockhash()
        after = node.getblock(tip)["time"] + 30
        with p2p.Peer(node) as peer:
            for _ in range(2000):
                peer.send("headers", p2p.headers([
                    p2p.header(p2p.from_hex(tip), after, nonce=199 * 30)]))
            peer.sync()
            self.assertLess(len(node.getchaintips()), 20)
        self.assertEqual(node.getbestblockhash(), tip)


if __name__ == "__main__":
    framework.main()
