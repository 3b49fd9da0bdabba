"""Governance among real nodes: a proposal and a superblock from the fee to the erasure."""
import base64
import json
import struct

import framework
import p2p
import signer
from masternode_network import NOBODY, MasternodeNetwork, Stage

OBJECT, VOTE = 17, 18
FUNDING, ENDORSED = 1, 4
YES = 1
TRIGGER, WATCHDOG = 2, 3
NO_HASH = bytes(32)


def data_of(kind, **attributes):
    return json.dumps([[kind, attributes]]).encode().hex()


def sized(data):
    return p2p.compact_size(len(data)) + data


def input_of(collateral, script=b"", sequence=0xffffffff):
    return (p2p.from_hex(collateral.txid) + struct.pack("<I", collateral.index) + sized(script) +
            struct.pack("<I", sequence))


def mirrored(signature):
    """The other signature that fits the same key and text."""
    s = signer.N - int.from_bytes(signature[33:], "big")
    return bytes([27 + ((signature[0] - 27) ^ 1)]) + signature[1:33] + s.to_bytes(32, "big")


class Record:
    """A message as it is sent, and the hash under which it is announced."""

    def __init__(self, kind, payload, hashed):
        self.kind = kind
        self.payload = payload
        self.hash = p2p.double_sha256(hashed)
        self.name = self.hash[::-1].hex()

    def offer(self, peer):
        peer.send("inv", p2p.inventory(self.kind, [self.hash]))
        peer.send("govobj" if self.kind == OBJECT else "govobjvote", self.payload)
        peer.sync()


def object_record(time, data, kind, vin, signature):
    head = NO_HASH + struct.pack("<iq", 1, time)
    tail = vin + sized(signature)
    return Record(OBJECT, head + NO_HASH + sized(data.encode()) + struct.pack("<i", kind) + tail,
                  head + sized(data.encode()) + tail)


def vote_record(parent, signal, time, vin, signature):
    head = vin + p2p.from_hex(parent)
    return Record(VOTE, head + struct.pack("<iiq", YES, signal, time) + sized(signature),
                  head + struct.pack("<iiq", signal, YES, time))


class Governance(framework.NodeTest):
    def test_the_life_of_a_proposal(self):
        # The first superblock can be at 1500.
        self.net = MasternodeNetwork(self, 3, mined=True, blocks=1488, args=["-txindex"])
        self.controller = self.net.bring_to(Stage.ENABLED).controller
        self.publish_a_proposal()
        self.vote_in_every_way()
        self.vote_on_rival_triggers()
        self.come_late_and_restart()
        self.pay_the_superblock()
        self.refuse_copies()
        self.delete_the_proposal()

    def wait_for_object(self, name, condition=lambda shown: True):
        def holds(node):
            return (name in node.gobject("list", "all") and condition(node.gobject("get", name)))

        self.net.wait_for_all(holds, f"object {name}")

    def vote(self, node, how, *params, times=1):
        self.net.advance(1)
        answer = node.gobject(how, *params)
        self.assertEqual(answer["overall"],
                         f"Voted successfully {times} time(s) and failed 0 time(s).", answer)

    def sign_as(self, collateral, *fields):
        """With the masternode's key."""
        return signer.sign(collateral.key, "|".join(map(str, fields)))

    def sign_trigger(self, owner, data):
        return self.sign_as(owner, NO_HASH.hex(), 1, self.net.time, data, owner.outpoint,
                            NO_HASH.hex())

    def publish_a_proposal(self):
        net, controller = self.net, self.controller
        data = data_of("proposal", type=1, name="plan", start_epoch=1, end_epoch=2**32,
                       payment_amount=1, payment_address=controller.getnewaddress(),
                       url="http://kova.test")
        self.assertEqual(controller.gobject("check", data)["Object status"], "OK")
        for words in {"end_epoch": net.time}, {"payment_amount": 1e6}:
            hopeless = data_of("proposal", **{**json.loads(bytes.fromhex(data))[0][1], **words})
            self.assertRPCError(-8, "cannot pay the proposal", controller.gobject, "prepare", "0",
                                "1", str(net.time), hopeless)
        fields = ("0", "1", str(net.time), data)
        self.submission = ("submit", *fields, controller.gobject("prepare", *fields))
        self.assertRPCError(-32603, "rejected -- try again later", controller.gobject,
                            *self.submission)

        net.mine(1)
        self.proposal = controller.gobject(*self.submission)
        net.mine(4)
        for node in net.nodes:
            self.assertEqual(node.gobject("list"), {})
        net.mine(1)
        self.wait_for_object(self.proposal, lambda shown: shown["DataHex"] == data)

    def vote_in_every_way(self):
        net, controller, proposal = self.net, self.controller, self.proposal
        self.vote(controller, "vote-many", proposal, "funding", "yes", times=3)
        self.vote(net.masternodes[1], "vote-conf", proposal, "funding", "abstain")
        self.vote(controller, "vote-alias", proposal, "valid", "no", "mn3")
        owner = net.collaterals[0]
        signature = self.sign_as(owner, owner.outpoint, proposal, ENDORSED, YES, net.time)
        self.assertEqual(controller.voteraw(owner.txid, owner.index, proposal, "endorsed", "yes",
                                            net.time, base64.b64encode(signature).decode()),
                         "Voted successfully")

        expected = {"FundingResult": {"AbsoluteYesCount": 2, "YesCount": 2, "NoCount": 0,
                                      "AbstainCount": 1},
                    "fCachedFunding": True, "fCachedValid": False, "fCachedEndorsed": True,
                    "fCachedDelete": False}
        self.wait_for_object(proposal, lambda shown: shown == shown | expected)
        every = controller.gobject("getvotes", proposal)
        current = controller.gobject("getcurrentvotes", proposal)
        self.assertEqual(len(current), 5)
        self.assertLess(current.items(), every.items())

    def vote_on_rival_triggers(self):
        net, controller = self.net, self.controller
        height = controller.getgovernanceinfo()["nextsuperblock"]
        budget = float(controller.getsuperblockbudget(height))
        payees = [controller.getnewaddress() for _ in range(3)]
        # The trigger that is over the budget gets the most votes.
        for node, payee, share, votes in zip(net.masternodes, payees, (0.25, 0.5, 1.5), (1, 2, 3)):
            data = data_of("trigger", type=TRIGGER, event_block_height=height,
                           payment_addresses=payee, payment_amounts=f"{budget * share:.8f}")
            submission = ("submit", "0", "1", str(net.time), data)
            if share <= 1:
                trigger = node.gobject(*submission)
            else:
                self.assertRPCError(-8, f"pays {controller.getsuperblockbudget(height)} at most",
                                    node.gobject, *submission)
                owner = net.collaterals[2]
                record = object_record(net.time, data, TRIGGER, input_of(owner),
                                       self.sign_trigger(owner, data))
                with p2p.Peer(controller) as peer:
                    record.offer(peer)
                trigger = record.name
            self.wait_for_object(trigger)
            for collateral in net.collaterals[:votes]:
                self.vote(controller, "vote-alias", trigger, "funding", "yes", collateral.alias)
            self.wait_for_object(trigger, lambda shown: shown["FundingResult"]["YesCount"] == votes)
        self.winner = (height, payees[1], budget / 2)

    def come_late_and_restart(self):
        def tallies(node):
            return {name: node.gobject("getcurrentvotes", name)
                    for name in node.gobject("list", "all")}

        def restart_alone(node):
            args = node.args
            node.args = [arg for arg in args if not arg.startswith("-connect=")]
            node.restart(f"-connect={NOBODY}")
            node.args = args

        net = self.net
        expected = tallies(self.controller)
        self.assertEqual(len(expected), 4)
        late = net.add_node()
        net.wait_for_all(lambda node: tallies(node) == expected, "all votes", [late])

        # It asks afterwards for the votes that it missed while it was cut off.
        net.cut_off(late)
        self.vote(self.controller, "vote-alias", self.proposal, "endorsed", "yes", "mn2")
        expected = tallies(self.controller)
        self.assertNotEqual(tallies(late), expected)
        net.reconnect(late)
        net.wait_for_all(lambda node: tallies(node) == expected, "the missed vote", [late])

        count = late.gobject("count")
        restart_alone(late)
        self.assertEqual((tallies(late), late.gobject("count")), (expected, count))
        net.reconnect(late)
        net.wait_for_sync([late])

    def pay_the_superblock(self):
        net, controller = self.net, self.controller
        height, payee, amount = self.winner
        net.mine(height - 1 - controller.getblockcount())

        # A node that has not heard of the spork mines a block without the payment.
        ignorant = net.masternodes[2]
        net.cut_off(ignorant)
        net.spork("SPORK_9_SUPERBLOCKS_ENABLED", 0)
        plain = ignorant.generate(1)[0]
        self.assertEqual(controller.submitblock(ignorant.getblock(plain, False)), "bad-cb-amount")
        ignorant.invalidateblock(plain)
        ignorant.stop()
        ignorant.cut_off = False
        net.join(ignorant)

        template = controller.getblocktemplate()["superblock"]
        self.assertEqual([payment["payee"] for payment in template], [payee])
        block = controller.getblock(net.mine(1)[0])
        outputs = controller.getrawtransaction(block["tx"][0], 1)["vout"][1:]
        self.assertEqual([out["scriptPubKey"]["addresses"] for out in outputs], [[payee]])
        self.assertAlmostEqual(outputs[0]["value"], amount, 7)
        self.assertEqual(controller.getgovernanceinfo()["lastsuperblock"], height)

    def refuse_copies(self):
        net, controller = self.net, self.controller
        owner = net.collaterals[0]
        vin, padded = input_of(owner), input_of(owner, script=b"\x51")
        data = data_of("trigger", type=TRIGGER, event_block_height=1510,
                       payment_addresses=owner.address, payment_amounts="0")
        signed = self.sign_trigger(owner, data)
        trigger = object_record(net.time, data, TRIGGER, vin, signed)
        object_copies = [
            object_record(net.time, data, TRIGGER, padded, signed),
            object_record(net.time, data, TRIGGER, vin, bytes([signed[0] + 8]) + signed[1:]),
            object_record(net.time, data, TRIGGER, vin, mirrored(signed)),
            object_record(net.time, data, WATCHDOG, vin, signed)]
        signed = self.sign_as(owner, owner.outpoint, trigger.name, FUNDING, YES, net.time)
        vote = vote_record(trigger.name, FUNDING, net.time, vin, signed)
        vote_copies = [
            vote_record(trigger.name, FUNDING, net.time, padded, signed),
            vote_record(trigger.name, FUNDING, net.time, input_of(owner, sequence=0), signed),
            vote_record(trigger.name, FUNDING, net.time, vin, signed[:1] + bytes(64))]

        with p2p.Peer(controller) as peer:
            for copies, real in ((object_copies, trigger), (vote_copies, vote)):
                before = controller.gobject("count")
                for copy in copies:
                    copy.offer(peer)
                self.assertEqual(controller.gobject("count"), before)
                real.offer(peer)
            hostile = next(info for info in controller.getpeerinfo() if info["subver"] == "/test//")
            self.assertEqual(hostile["banscore"], 20 * len(object_copies + vote_copies))
        self.wait_for_object(trigger.name, lambda shown: shown["FundingResult"]["YesCount"] == 1)

    def delete_the_proposal(self):
        net, controller = self.net, self.controller
        with p2p.Peer(controller) as peer:
            peer.send("getdata", p2p.inventory(OBJECT, [p2p.from_hex(self.proposal)]))
            payload = peer.receive("govobj")
        for alias in ("mn1", "mn2"):
            self.vote(controller, "vote-alias", self.proposal, "delete", "yes", alias)
        self.wait_for_object(self.proposal, lambda shown: shown["fCachedDelete"])
        net.advance(600)
        net.wait_for_all(lambda node: "Erased: 1" in node.gobject("count"), "the erasure")

        with p2p.Peer(controller) as peer:
            peer.send("inv", p2p.inventory(OBJECT, [p2p.from_hex(self.proposal)]))
            peer.send("govobj", payload)
            peer.sync()
        self.assertRPCError(-32603, "Object was deleted", controller.gobject, *self.submission)
        self.assertEqual(controller.gobject("list", "all", "proposals"), {})


if __name__ == "__main__":
    framework.main()
