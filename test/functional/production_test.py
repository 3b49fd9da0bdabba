"""Masternodes produce the blocks in turn, and every node holds them to it."""
import hashlib
import struct

import framework
import p2p
from framework import wait_until
from masternode_network import SLOT, MasternodeNetwork, Stage

DAY = 576  # mined blocks after which candy can be claimed
BASE58 = "123456789ABCDEFGHJKLMNPQRSTUVWXYZabcdefghijkmnopqrstuvwxyz"


def key_id(address):
    number = 0
    for digit in address:
        number = number * 58 + BASE58.index(digit)
    return number.to_bytes(25, "big")[1:21]


def moved(block, previous, seconds):
    """A block with another parent and time, as somebody makes it who lacks the producer's key."""
    return block[:4] + p2p.from_hex(previous) + block[36:68] + struct.pack("<I", seconds) + block[72:]


def expected_order(keys, score_time):
    """The order of a tier, worked out apart from the program. Keys are bytes."""
    def double(data):
        return hashlib.sha256(hashlib.sha256(data).digest()).digest()

    order = sorted(keys, key=lambda key: double(double(key) + struct.pack("<I", score_time)))
    multiplier, mask = 0x2545F4914F6CDD1D, 2**64 - 1
    for i in range(len(order)):
        x = ((score_time << 32) + i * multiplier) & mask
        x ^= x >> 12
        x ^= (x << 25) & mask
        x ^= x >> 27
        j = i + (x * multiplier & mask) % (len(order) - i)
        order[i], order[j] = order[j], order[i]
    return order


class ProductionTest(framework.NodeTest):
    def coinbase(self, net, height):
        block = net.controller.getblock(net.controller.getblockhash(height))
        return block, net.controller.getrawtransaction(block["tx"][0], 1)

    def expected_seats(self, net, height):
        """The loop that follows a height, from the chain alone: six candidates, so all are seated."""
        addresses = [collateral.address for collateral in net.collaterals]
        keys = [bytes.fromhex(net.controller.validateaddress(a)["pubkey"]) for a in addresses]
        since_paid = {}
        for age in range(60):
            _, coinbase = self.coinbase(net, height - age)
            since_paid.setdefault(addresses.index(coinbase["vout"][1]["scriptPubKey"]["addresses"][0]),
                                  age)
            if len(since_paid) == len(addresses):
                break
        start = height - 18 if height - 18 > net.first_produced else height
        score_time = self.coinbase(net, start)[0]["time"]
        seats = []
        for ages in (range(0, 4), range(4, 7), range(7, 60)):
            tier = [keys[n] for n, age in since_paid.items() if age in ages]
            seats += [keys.index(key) for key in expected_order(tier, score_time)]
        return seats

    def signer_id(self, net, collateral):
        """The key id of a masternode's operating key."""
        node = net.masternodes[0]
        node.importprivkey(collateral.key, collateral.alias, False)
        return key_id(node.getaddressesbyaccount(collateral.alias)[0])

    def test_in_turn(self):
        net = MasternodeNetwork(self)
        observer = net.add_node(start=False)
        net.bring_to(Stage.PRODUCING)
        controller = net.controller
        signers = [self.signer_id(net, collateral) for collateral in net.collaterals]
        self.assertRPCError(-32, "JPOS does not support mining", net.masternodes[0].generate, 1)

        for height in range(199, 236):
            if height % 9 == 1:
                seats = self.expected_seats(net, height - 1)
                for node in net.nodes:
                    self.assertEqual(net.loop(node).seats, seats, height)
            voted = controller.masternode("winners")[str(height)]
            before = net.time
            net.produce()
            block, coinbase = self.coinbase(net, height)
            seat = seats[(height - 1) % 9 % len(seats)]
            self.assertEqual((block["time"], block["bits"]), (before + SLOT, "00000000"))
            self.assertEqual(block["nonce"], (height - 116) * SLOT)
            self.assertIn(b"kovajpos\1\0" + signers[seat], bytes.fromhex(coinbase["hex"]))
            producer, payee = (out["scriptPubKey"]["addresses"][0] for out in coinbase["vout"])
            self.assertEqual(producer, net.collaterals[seat].address)
            self.assertIn(payee, voted)

        # The last block once more, a slot later.
        tip = net.wait_for_tip()
        with p2p.Peer(observer) as peer:
            peer.send("block",
                      moved(bytes.fromhex(controller.getblock(tip, False)), tip,
                            net.time + SLOT))
            self.assertIn(b"bad-blocksignature", peer.receive("reject"))
        self.assertEqual(observer.getbestblockhash(), tip)
        net.produce()

        # A node's own chain is not judged again by a later loop.
        tip = net.wait_for_tip()
        self.assertTrue(observer.verifychain(4, 0))
        for height in (236, 230, 200):
            first = observer.getblockhash(height)
            observer.invalidateblock(first)
            self.assertEqual(observer.getblockcount(), height - 1)
            observer.reconsiderblock(first)
            self.assertEqual(observer.getbestblockhash(), tip)
        net.spork("SPORK_12_RECONSIDER_BLOCKS", 25)
        net.wait_for_all(lambda node: "Reconsider Last 25 Blocks" in node.log(), "the spork")
        self.assertEqual(net.wait_for_tip(), tip)
        net.produce(10)

        for node in net.nodes:
            node.stop()
            self.assertNotIn(net.spork_key, node.log())
        for node in net.masternodes:
            self.assertIn("JPOS_Warning:KovaMiner -- terminated", node.log())

    def test_a_fast_clock(self):
        """A masternode's early blocks wait for their time, and cost nobody else a slot."""
        net = MasternodeNetwork(self).bring_to(Stage.PRODUCING)
        controller = net.controller
        fast = net.seat_at(net.time + SLOT)
        others = [node for node in net.nodes if node != fast]
        fast.ahead = 45
        net.advance(0)  # he is in the midst of his slot
        wait_until(lambda: fast.getblockcount() == net.first_produced, "his block")
        early = fast.getbestblockhash()
        wait_until(lambda: early in [tip["hash"] for tip in controller.getchaintips()],
                   "the block on the controller")
        self.assertNotEqual(controller.getbestblockhash(), early)
        net.advance(SLOT)
        net.wait_for_all(lambda node: node.getbestblockhash() == early, "the block's time")

        def is_over():
            """With its block, unless the fast one made none that follows the tip. One that does is due
            by now, and must be everywhere before the next producer's clock moves on."""
            tip = net.tip()
            return tip["time"] == net.time or (
                net.seat_at(net.time) == fast
                and net.tip(fast)["previousblockhash"] != tip["hash"])

        for _ in range(27):
            net.advance(SLOT // 2)
            net.advance(SLOT // 2)
            wait_until(is_over, "the slot's own block")
            net.wait_for_tip(others)

    def test_two_of_three_were_away(self):
        """For so long that nobody but the third one has been paid lately."""
        net = MasternodeNetwork(self, masternodes=3, official=0).bring_to(Stage.PRODUCING)
        net.produce(3)
        away = net.masternodes[1:]
        for node in away:
            node.stop()
        net.produce(100)
        for node in away:
            net.join(node)
        net.produce(9)

    def test_payment_and_candy(self):
        net = MasternodeNetwork(self, delay=630).bring_to(Stage.FUNDED)
        controller = net.controller
        net.let_the_controller_pay()
        asset = controller.issueasset("LEAF", "Leaf", "Grows", "piece", 10000, 5000, 4, True, True,
                                      1000, 1, "first")["assetId"]
        controller.generate(DAY + 54)
        net.bring_to(Stage.PRODUCING)
        net.produce()

        friend = net.masternodes[0]
        txids = [controller.sendtoaddress(friend.getnewaddress(), 12)]
        txids += {claim["txId"].partition("-")[0] for claim in controller.getcandy(asset)}
        self.assertGreater(len(txids), 1)
        for txid in txids:
            net.wait_for_transaction(txid)
        block = controller.getblock(net.produce()[0])
        self.assertCountEqual(block["tx"][1:], txids)
        self.assertEqual(friend.getbalance(), 12)


class MinerTest(framework.NodeTest):
    def test_mines_below_the_switch(self):
        """On this network each thread ends after its block, so it takes a start for each."""
        node = self.node("-gen", program=framework.KOVAD_LOWHEIGHTS)
        node.start()
        wait_until(lambda: "KovaMiner -- terminated" in node.log(), "the miner's end")
        self.assertEqual(node.getblockcount(), 1)
        node.generate(196)
        node.restart("-genproclimit=4")
        wait_until(lambda: node.getblockcount() == 198, "the last mined block")
        node.restart()
        wait_until(lambda: node.log().count("KovaMiner -- started") == 6, "the miner")
        node.stop()
        self.assertIn("height=198", node.log())
        self.assertNotIn("height=199", node.log())
        self.assertNotIn("runtime error", node.log())

        node.start("-disablewallet")
        wait_until(lambda: "mining requires a wallet" in node.log(), "the refusal")


if __name__ == "__main__":
    framework.main()
