"""Masternodes on real nodes: started in every way, listed, paid, lost and found again."""
import base64
import socket
import struct

import framework
import p2p
import signer
from framework import wait_until
from masternode_network import PING, MasternodeNetwork, Stage

STARTED = "Masternode successfully started"


def sized(data):
    return p2p.compact_size(len(data)) + data


def outpoint_of(collateral):
    return p2p.from_hex(collateral.txid) + struct.pack("<I", collateral.index)


def input_of(collateral):
    return outpoint_of(collateral) + b"\0\xff\xff\xff\xff"


def spoil(message, signature):
    """The same message, and so the same hash, with a signature that fits nobody."""
    return message.replace(signature, signature[:40] + bytes(25))


class MasternodeTest(framework.NodeTest):
    def network(self, masternodes, stage):
        self.net = MasternodeNetwork(self, masternodes, mined=True).bring_to(stage)
        self.controller = self.net.controller
        return self.net

    def wait_for_start(self, nodes):
        self.net.wait_for_all(lambda node: node.masternode("status")["status"] == STARTED,
                              "the start", nodes)

    def wait_for_agreement(self, *command, nodes=None):
        self.net.wait_for_all(lambda node: node.call(*command) == self.controller.call(*command),
                              f"the same {command}", nodes)

    def test_start_and_payments(self):
        net = self.network(6, Stage.SYNCED)
        self.start_in_three_ways()
        net.bring_to(Stage.PAYING)
        self.check_payments()
        self.check_wrong_payee()
        self.check_late_node()

        self.controller.sendtoaddress(net.masternodes[0].getnewaddress(),
                                      self.controller.getbalance(), "", "", True)
        net.mine()
        self.assertEqual(len(self.controller.listfrozenunspent()), 6)
        for collateral in net.collaterals:
            self.assertTrue(self.controller.gettxout(collateral.txid, collateral.index))
            for node in net.nodes:
                self.assertNotIn(collateral.key, node.log())

    def start_in_three_ways(self):
        net, controller = self.net, self.controller
        net.advance(PING)
        self.assertEqual(controller.masternode("outputs"),
                         {c.txid: str(c.index) for c in net.collaterals})
        self.assertEqual(controller.masternode("start-alias", "mn1")["result"], "successful")
        prepared = controller.masternodebroadcast("create-alias", "mn2")["hex"]
        self.assertEqual(controller.masternode("count"), 1)
        self.assertIn("for 1 masternodes, failed to relay 0",
                      net.masternodes[5].masternodebroadcast("relay", prepared)["overall"])
        wait_until(lambda: controller.masternode("count") == 2, "the relayed announcement")
        self.assertEqual(controller.masternode("start-missing")["overall"],
                         "Successfully started 4 masternodes, failed to start 0, total 4")
        self.wait_for_start(net.masternodes)

        net.advance(PING)
        net.wait_for_state("ENABLED")
        net.stage = Stage.ENABLED
        self.assertEqual(list(controller.masternodelist("rank").values()), [1, 2, 3, 4, 5, 6])
        self.wait_for_agreement("masternodelist", "rank")

    def bound_payee(self, height):
        """The payee that all six have voted for, if any."""
        votes = self.controller.masternode("winners", "100")[str(height)]
        return votes[:-2] if votes.endswith(":6") else None

    def check_payments(self):
        net, controller = self.net, self.controller
        unpaid = {collateral.address for collateral in net.collaterals}
        for _ in range(60):
            payee = self.bound_payee(controller.getblockcount() + 1)
            coinbase = controller.getblock(net.mine()[0])["tx"][0]
            if payee:
                outputs = controller.getrawtransaction(coinbase, 1)["vout"]
                self.assertEqual(outputs[1]["scriptPubKey"]["addresses"], [payee])
                unpaid.discard(payee)
            if not unpaid:
                break
        self.assertEqual(unpaid, set())
        self.assertNotIn(0, controller.masternodelist("lastpaidblock").values())

    def check_wrong_payee(self):
        net, controller = self.net, self.controller
        # In lite mode a node knows no masternode, so its blocks pay the miner alone.
        miner = net.add_node("-litemode", start=False)
        miner.start()
        wait_until(lambda: self.bound_payee(controller.getblockcount() + 1) or not net.mine(),
                   "a height with six votes")
        net.wait_for_tip()
        net.cut_off(miner)
        block = miner.getblock(miner.generate(1)[0], False)
        self.assertEqual(controller.submitblock(block), "bad-cb-payee")
        miner.stop()

    def check_late_node(self):
        late = self.net.add_node()
        self.net.wait_for_state("ENABLED", nodes=[late])
        self.wait_for_agreement("masternode", "winners", "0", nodes=[late])
        known = late.masternodelist("payee"), late.masternode("winners", "0")
        self.assertIn(":6", str(known))

        late.args.remove(f"-connect=127.0.0.1:{self.controller.port}")
        late.restart("-connect=127.0.0.1:1")
        self.assertEqual((late.masternodelist("payee"), late.masternode("winners", "0")), known)
        late.stop()

    def test_expiry_and_return(self):
        net = self.network(2, Stage.ENABLED)
        lost, alive = net.collaterals
        absent = net.add_node()
        net.cut_off(absent)
        net.masternodes[0].stop()

        def pass_time(seconds):
            net.mine(seconds=seconds)
            net.wait_for_all(
                lambda node: node.masternodelist("lastseen")[alive.outpoint] == net.time,
                "the next ping")

        for state in ("ENABLED", "EXPIRED", "EXPIRED", "NEW_START_REQUIRED"):
            pass_time(3000)
            net.wait_for_state(state, [lost])
            net.wait_for_state("ENABLED", [alive])

        net.reconnect(absent)
        # It judges nobody for two pings after it has noticed the others, and may be late with that.
        for _ in range(10):
            pass_time(PING)
            net.wait_for_state("ENABLED", [alive])
            if absent.masternodelist("status")[lost.outpoint] == "NEW_START_REQUIRED":
                break
        net.wait_for_state("NEW_START_REQUIRED", [lost])

        node = net.masternodes[0]
        net.join(node)
        wait_until(lambda: "NEW_START_REQUIRED" in node.masternode("start"), "the refusal")
        self.assertEqual(self.controller.masternode("start-disabled")["detail"],
                         {"status": {"alias": lost.alias, "result": "successful"}})
        self.wait_for_start([node])
        net.advance(PING)
        net.wait_for_state("ENABLED")

    def test_cut_off_together_with_a_neighbour(self):
        net = self.network(3, Stage.ENABLED)
        lost, neighbour = net.masternodes[0], net.add_node()
        for node, peer in (neighbour, "127.0.0.1:1"), (lost, f"127.0.0.1:{neighbour.port}"):
            node.args.remove(f"-connect=127.0.0.1:{self.controller.port}")
            node.restart(f"-connect={peer}")
            node.cut_off = True
        self.wait_for_start([lost])

        def wait_for_status(part):
            wait_until(lambda: part in lost.masternode("status")["status"], part)

        def pass_time(seconds):
            net.mine(seconds=seconds)
            wait_until(lambda: list(self.controller.masternodelist("lastseen").values()).count(
                net.time) == 2, "the pings of the others")

        # A node that heard the others too late at a long step judges no masternode for two pings.
        for seconds in [3000] * 4 + [PING] * 3:
            pass_time(seconds)
        wait_for_status("seems to be cut off")
        net.wait_for_state("NEW_START_REQUIRED", net.collaterals[:1])

        net.reconnect(lost)
        net.wait_for_tip()
        # Two in a row, but it may be late with any of them.
        for _ in range(10):
            pass_time(PING)
            if "do not take its pings" in lost.masternode("status")["status"]:
                break
        wait_for_status("do not take its pings")
        self.assertEqual(self.controller.masternode("start-disabled")["detail"]["status"]["result"],
                         "successful")
        self.wait_for_start([lost])

    def test_crash_long_after_the_last_orderly_end(self):
        def stored():
            return node.log().count("Written info to mncache.dat")

        def wait_for_pings():
            net.wait_for_all(
                lambda peer: set(peer.masternodelist("lastseen").values()) == {net.time}, "pings")

        net = self.network(2, Stage.ENABLED)
        node = net.masternodes[0]
        node.stop()
        net.join(node)
        for _ in range(4):
            net.mine(seconds=3000)
            wait_for_pings()
        before = stored()
        net.mine(seconds=PING)
        wait_until(lambda: stored() > before, "the list's file")

        node.kill()
        net.join(node)
        self.wait_for_start([node])
        net.mine(seconds=PING)
        wait_for_pings()
        net.wait_for_state("ENABLED")

    def test_collateral_in_its_own_wallet(self):
        net = self.network(0, Stage.FUNDED)
        node = net.add_node()
        net.wait_for_sync()
        options = ["-masternode", f"-externalip=240.0.0.1:{node.port}"]
        first, second = (f"-masternodeprivkey={node.masternode('genkey')}" for _ in range(2))
        node.encryptwallet("secret")
        node.wait()

        # The masternode comes first, then the coins and the passphrase.
        node.start(*options, first)
        wait_until(lambda: "not in masternode list" in node.masternode("status")["status"],
                   "its first attempt")
        self.controller.sendtoaddress(node.getnewaddress(), 1001)
        net.mine()
        address = node.getnewaddress()
        node.walletpassphrase("secret", 3600)
        txid = node.sendwithlock(address, 1000, 6)
        net.wait_for_transaction(txid)
        self.assertEqual(node.masternode("start"),
                         "Masternode input must have at least 1 confirmations")
        net.mine(seconds=60)  # past the time of the blocks, which an announcement may not precede
        self.wait_for_start([node])
        status = node.masternode("status")
        self.assertEqual(status["payee"], address)
        net.wait_for_sync()
        net.advance(PING)
        wait_until(lambda: self.controller.masternodelist() == {status["outpoint"]: "ENABLED"},
                   "its entry")

        node.restart(*options, first)
        self.wait_for_start([node])
        wait_until(lambda: [coin["txid"] for coin in node.listfrozenunspent()] == [txid],
                   "its frozen collateral")

        node.restart(*options, second)
        node.walletpassphrase("secret", 3600)
        self.assertIn("belongs to another masternode", node.masternode("start"))

    def test_the_only_node_of_a_network(self):
        net = self.network(0, Stage.FUNDED)
        node = self.controller
        node.restart("-masternode", f"-masternodeprivkey={node.masternode('genkey')}",
                     f"-externalip=240.0.0.1:{node.port}")
        net.let_the_controller_pay()
        node.sendwithlock(node.getnewaddress(), 1000, 6)
        net.mine(seconds=60)
        self.assertEqual(node.masternode("start"), STARTED)
        net.advance(PING)
        wait_until(lambda: list(node.masternodelist().values()) == ["ENABLED"], "its ping")

    def test_masternode_beside_the_controlling_wallet(self):
        controller = self.network(1, Stage.FUNDED).controller
        controller.restart("-masternode", f"-masternodeprivkey={controller.masternode('genkey')}",
                           f"-externalip=240.0.0.9:{controller.port}")
        self.assertIn("belongs to another masternode", controller.masternode("start"))

    def test_forgeries_change_nothing_and_silence_nothing(self):
        net = self.network(2, Stage.FUNDED)
        controller = self.controller
        first, second = net.collaterals
        while not controller.mnsync("status")["IsSynced"]:
            controller.mnsync("next")
        net.advance(PING)
        alone = controller.masternode("start-alias", second.alias)
        self.assertIn("no connections", alone["errorMessage"])
        peer = self.resources.enter_context(p2p.Peer(controller))
        controller.masternode("start-alias", second.alias)
        height = controller.getblockcount()
        block = controller.getbestblockhash()

        def forge_then_send(command, message, signature, effect):
            before = effect()
            peer.send(command, spoil(message, signature))
            peer.sync()
            self.assertEqual(effect(), before, command)
            peer.send(command, message)
            peer.sync()
            self.assertNotEqual(effect(), before, command)

        def entries():
            return controller.masternodelist("info", first.txid)

        prepared = controller.masternodebroadcast("create-alias", first.alias)["hex"]
        decoded = next(iter(controller.masternodebroadcast("decode", prepared).values()))
        forge_then_send("mnb", bytes.fromhex(prepared)[1:], base64.b64decode(decoded["vchSig"]),
                        entries)

        net.advance(PING)
        signature = signer.sign(
            first.key, f"CTxIn(COutPoint({first.txid}, {first.index}), scriptSig=){block}{net.time}")
        ping = input_of(first) + p2p.from_hex(block) + struct.pack("<q", net.time) + sized(signature)
        forge_then_send("mnp", ping + struct.pack("<?I", True, 0x10001), signature,
                        lambda: controller.masternodelist("lastseen"))
        self.assertIn("ENABLED", str(entries()))

        payee = bytes.fromhex(controller.validateaddress(second.address)["scriptPubKey"])
        signature = signer.sign(
            first.key, f"{first.outpoint}{height + 5}{controller.decodescript(payee.hex())['asm']}")
        vote = input_of(first) + struct.pack("<i", height + 5) + sized(payee) + sized(signature)
        forge_then_send("mnw", vote, signature, lambda: controller.masternode("winners"))

        host, port = first.service.split(":")
        challenge = f"{first.service}77{block}"
        signature = signer.sign(first.key, challenge)
        verification = (
            input_of(first) + input_of(second) + bytes(10) + b"\xff\xff" + socket.inet_aton(host) +
            struct.pack(">H", int(port)) + struct.pack("<ii", 77, height) + sized(signature) +
            sized(signer.sign(second.key, challenge + first.outpoint + second.outpoint)))
        forge_then_send("mnv", verification, signature,
                        lambda: controller.log().count(f"verified masternode {first.outpoint}"))

    def test_refused_starts(self):
        node = self.node()
        node.start()
        key = node.masternode("genkey")
        node.stop()
        conf = node.chaindir / "masternode.conf"
        masternode = ["-masternode", f"-masternodeprivkey={key}"]
        cases = [
            ("", ["-masternode"], "You must specify a masternodeprivkey"),
            ("", ["-masternode", f"-masternodeprivkey={key}x"], "Invalid masternodeprivkey"),
            ("", [*masternode, "-masternodeaddr=1.2.3.4"], "masternodeaddr option is deprecated"),
            ("", [*masternode, "-litemode"], "You can not start a masternode in litemode"),
            (f"mn1 1.2.3.4:9 {key} ab", [],
             "Error reading masternode configuration file: Could not parse"),
            (f"mn1 1.2.3.4:9 {key} ab 1x", [], "Invalid output index in masternode.conf: mn1"),
        ]
        for line, options, error in cases:
            with self.subTest(error):
                conf.write_text(line)
                node.launch(*options)
                self.assertEqual(node.wait(), 1)
                self.assertIn(error, node.stderr())
                self.assertNotIn(key, node.stderr() + node.log())

        conf.write_text(f"mn1 1.2.3.4:9 ab {key} 1\n" * 2)
        node.start()
        self.assertIn("mn1 and mn1 have the same alias", node.log())
        self.assertNotIn(key, node.log())
        node.stop()
        cache = node.chaindir / "mncache.dat"
        cache.write_bytes(cache.read_bytes()[:-1] + b"?!")
        node.launch("-mnconflock=0")
        self.assertEqual(node.wait(), 1)
        self.assertIn(f"Failed to load masternode cache from\n{cache}", node.stderr())


if __name__ == "__main__":
    framework.main()
