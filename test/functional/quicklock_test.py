"""Six masternodes lock a payment, and the lock holds against pool and blocks."""
import struct

import framework
import p2p
from framework import wait_until
from masternode_network import MasternodeNetwork, Stage
from zmq_test import Subscriber

LOCK_VOTE = 5


def collect_votes(peer, count):
    """Fetches so many votes as the node announces them."""
    hashes = set()
    while len(hashes) < count:
        items = peer.receive("inv")[1:]
        hashes |= {vote for kind, vote in struct.iter_unpack("<i32s", items) if kind == LOCK_VOTE}
    peer.send("getdata", p2p.inventory(LOCK_VOTE, hashes))
    return [peer.receive("txlvote") for _ in hashes]


def is_locked(node, txid):
    return txid in node.getrawmempool() and node.gettransaction(txid)["instantlock"]


def has_judged(node, block):
    """Whether it follows the block or holds it back. A lock's quarter of an hour starts then."""
    best = node.getchaintips()[0]
    return best["hash"] == block and (best["status"] == "active" or "objection" in best)


class QuicklockTest(framework.NodeTest):
    def setUp(self):
        super().setUp()
        self.net = net = MasternodeNetwork(self, mined=True, blocks=125, args=("-debug=quicklock",))
        self.payer = net.controller
        self.notified = self.root / "notified"
        self.zmq_port = framework.reserve_port(self.resources)
        self.payee = net.add_node(
            f"-quicklocknotify=echo %s >> '{self.notified}'",
            *(f"-zmqpub{topic}=tcp://127.0.0.1:{self.zmq_port}"
              for topic in ("hashtxlock", "rawtxlock")), start=False)
        self.outsider = net.add_node(start=False)
        net.bring_to(Stage.SYNCED)
        self.subscriber = Subscriber(self.zmq_port)
        self.addCleanup(self.subscriber.close)
        net.bring_to(Stage.ENABLED)
        self.address = self.payee.getnewaddress()

    def old_coin(self):
        return next(coin for coin in self.payer.listunspent(6) if 10 < coin["amount"] <= 1000)

    def spend(self, coin, address, fee=0.01):
        """A signed transaction that gives the whole coin away."""
        raw = self.payer.createrawtransaction([{"txid": coin["txid"], "vout": coin["vout"]}],
                                              {address: round(coin["amount"] - fee, 8)})
        return self.payer.signrawtransaction(raw)["hex"]

    def expect_announced(self, *txids):
        """The payee's command has run for these, and its subscriber hears of the last."""
        wait_until(lambda: self.notified.exists() and txids[-1] in self.notified.read_text(),
                   "the command")
        self.assertEqual(self.notified.read_text().split(), list(txids))
        heard = {topic: body.hex() for topic, body, _ in
                 (self.subscriber.receive(), self.subscriber.receive())}
        self.assertEqual(heard, {"hashtxlock": txids[-1],
                                 "rawtxlock": self.payee.getrawtransaction(txids[-1])})

    def test_locks(self):
        first = self.lock_a_payment()
        second = self.refuse_double_spends(first)
        third = self.lock_a_pool_transaction(first, second)
        self.lock_by_hand()
        self.let_the_locks_expire(third)
        self.pay_without_a_lock()

    def test_a_mined_double_spend(self):
        """A node that honoured the lock waits a quarter of an hour, then it follows the chain."""
        net, payer, outsider = self.net, self.payer, self.outsider
        coin = self.old_coin()
        net.cut_off(outsider)
        txid = payer.sendrawtransaction(self.spend(coin, self.address), False, True)
        wait_until(lambda: is_locked(self.payee, txid) and is_locked(payer, txid), "the lock")
        outsider.sendrawtransaction(self.spend(coin, payer.getnewaddress()))
        tip = payer.getbestblockhash()
        outsider.generate(3)
        net.reconnect(outsider)
        wait_until(lambda: payer.getchaintips()[0].get("objection") == "conflict-tx-lock",
                   "the objection")
        self.assertEqual(payer.getbestblockhash(), tip)

        # The others hear of the branch when the payer has taken it.
        for nodes in ([payer], net.nodes):
            net.advance(900)
            block, = outsider.generate(1)
            net.wait_for_all(lambda node: node.getbestblockhash() == block, "the branch", nodes)
            wait_until(lambda: all(has_judged(node, block) for node in net.nodes), "the news of it")
        self.assertNotIn(txid, self.payee.getrawmempool())
        self.assertFalse(self.payee.gettransaction(txid)["instantlock"])
        self.assertEqual([tip["status"] for tip in payer.getchaintips()], ["active"])

    def lock_a_payment(self):
        txid = self.payer.quicklocktoaddress(self.address, 7)
        self.net.wait_for_all(lambda node: is_locked(node, txid), "the lock",
                              [self.payer, self.payee])
        self.assertEqual(self.payee.getreceivedbyaddress(self.address, 5, True), 7)
        self.assertEqual(self.payee.getreceivedbyaddress(self.address, 1, False), 0)
        self.assertEqual(self.payee.getbalance(), 7)
        self.assertRPCError(-4, "once a block holds it", self.payee.sendtoaddress,
                            self.payer.getnewaddress(), 5)
        self.expect_announced(txid)
        return txid

    def refuse_double_spends(self, first):
        net, payer, outsider = self.net, self.payer, self.outsider
        net.cut_off(outsider)
        coin = self.old_coin()
        double_spend = self.spend(coin, payer.getnewaddress())
        txid = payer.sendrawtransaction(self.spend(coin, self.address), False, True)
        wait_until(lambda: is_locked(self.payee, txid) and is_locked(payer, txid), "the lock")
        self.expect_announced(first, txid)
        self.assertRPCError(-26, "tx-txlock-conflict", self.payee.sendrawtransaction, double_spend)

        outsider.sendrawtransaction(double_spend)
        block, = outsider.generate(1)
        self.assertEqual(payer.submitblock(outsider.getblock(block, False)), "conflict-tx-lock")
        self.assertEqual(payer.getblockcount(), outsider.getblockcount() - 1)
        outsider.invalidateblock(block)
        return txid

    def lock_a_pool_transaction(self, *earlier):
        """Every masternode has it already when the lock is asked for."""
        cheap = self.spend(self.old_coin(), self.address, fee=0.00005)
        self.assertRPCError(-25, "Not a valid Quicklock", self.payer.sendrawtransaction, cheap,
                            False, True)
        raw = self.spend(self.old_coin(), self.address)
        txid = self.payer.sendrawtransaction(raw)
        self.net.wait_for_transaction(txid)
        self.assertFalse(is_locked(self.payee, txid))
        self.net.masternodes[0].sendrawtransaction(raw, False, True)  # it only goes out once more
        with p2p.Peer(self.net.masternodes[0]) as peer:
            peer.send("ix", bytes.fromhex(raw))
            peer.sync()
        wait_until(lambda: is_locked(self.payee, txid), "the lock")
        self.expect_announced(*earlier, txid)
        return txid

    def lock_by_hand(self):
        """A node without the network gets forged votes, the true ones, and then the request."""
        outsider = self.outsider
        raw = self.spend(self.old_coin(), outsider.getnewaddress())
        wait_until(lambda: all(is_locked(self.payer, txid) for txid in self.payer.getrawmempool()),
                   "the earlier votes")
        with p2p.Peer(self.payer) as peer:
            txid = self.payer.sendrawtransaction(raw, False, True)
            votes = collect_votes(peer, 6)

        # It may find its way back to the payer, but the votes have been announced by now.
        outsider.setnetworkactive(True)
        with p2p.Peer(outsider) as peer:
            for vote in votes:
                peer.send("txlvote", vote[:-1] + bytes([vote[-1] ^ 1]))
            for vote in votes:
                peer.send("txlvote", vote)
            peer.sync()
            self.assertNotIn(txid, outsider.getrawmempool())
            peer.send("ix", bytes.fromhex(raw))
            peer.sync()
        self.assertTrue(is_locked(outsider, txid))

    def let_the_locks_expire(self, txid):
        def clean_ups():
            return self.payee.log().count("CQuicklock::CheckAndRemove -- Lock Candidates")

        block, *_ = self.net.mine(7)
        self.assertIn(txid, self.payer.getblock(block)["tx"])
        before = clean_ups()
        wait_until(lambda: clean_ups() > before, "a clean-up")
        self.assertTrue(self.payee.gettransaction(txid)["instantlock"])
        self.net.mine(1)
        wait_until(lambda: not self.payee.gettransaction(txid)["instantlock"], "the lock's end")

    def pay_without_a_lock(self):
        net, payer = self.net, self.payer
        net.masternodes[0].stop()
        txid = payer.quicklocktoaddress(self.address, 3)
        wait_until(lambda: self.payee.log().count(f"Transaction Lock Vote, txid={txid}") >= 5,
                   "five votes")
        self.assertFalse(is_locked(self.payee, txid))
        net.mine(1)
        payment = self.payee.gettransaction(txid)
        self.assertEqual((payment["confirmations"], payment["instantlock"]), (1, False))
        self.assertEqual(len(self.notified.read_text().split()), 3)

        net.spork("SPORK_2_QUICKLOCK_ENABLED", 4070908800)
        txids = [payer.sendrawtransaction(self.spend(self.old_coin(), self.address), False, True),
                 payer.quicklocktoaddress(self.address, 1)]
        self.assertCountEqual(payer.getrawmempool(), txids)


if __name__ == "__main__":
    framework.main()
