"""Three wallets mix their coins at a real masternode, while a stranger tries to disturb them."""
import struct

import framework
import p2p
from framework import wait_until
from masternode_network import MasternodeNetwork, Stage

COIN = 100_000_000
FUNDS = 6_000_000  # makes one coin for collaterals and five of the smallest denomination
DENOMINATION = 1_000_010
SMALLEST_SET = 8
COLLATERAL_FEE = 100_000
MIXING = ("-keypool=200", "-createwalletbackups=1", "-debug=mixwell")

REJECTED = 0
INVALID_COLLATERAL, INCOMPATIBLE_MODE, SESSION_INCOMPLETE = 5, 11, 16


def units(coins):
    return round(coins * COIN)


def state(node):
    return node.getpoolinfo()["state"]


class Stranger(p2p.Peer):
    """Offers a coin of somebody else as collateral and as input, and signs nothing."""

    def __init__(self, masternode, owner):
        super().__init__(masternode)
        coin = owner.listunspent()[0]
        self.collateral = bytes.fromhex(owner.createrawtransaction(
            [{"txid": coin["txid"], "vout": coin["vout"]}],
            {owner.getnewaddress(): (units(coin["amount"]) - COLLATERAL_FEE) / COIN}))
        self.inputs = (b"\1" + p2p.from_hex(coin["txid"]) + struct.pack("<I", coin["vout"]) +
                       b"\1\x51" + b"\xff" * 4)

    def ask(self, command, payload):
        """Gives the status and the message of the answer."""
        self.send(command, payload)
        return struct.unpack("<5i", self.receive("ubsu"))[3:]

    def ask_for_seat(self):
        return self.ask("uba", struct.pack("<i", SMALLEST_SET) + self.collateral)

    def send_entry_and_signatures(self):
        self.send("ubs", self.inputs)
        return self.ask("ubi", self.inputs + self.collateral + b"\0")


class MixingTest(framework.NodeTest):
    def test_two_rounds(self):
        net = self.net = MasternodeNetwork(self, masternodes=1, mined=True, args=["-debug=mixwell"])
        self.wallets = [net.add_node(*MIXING, start=False) for _ in range(3)]
        net.bring_to(Stage.ENABLED)
        self.masternode = net.masternodes[0]
        self.assertEqual(self.masternode.mixwell("start"), "Mixing is not supported from masternodes")

        net.controller.sendmany("", {node.getnewaddress(): FUNDS / COIN for node in self.wallets})
        net.mine()
        self.unlock_for_mixing_only(self.wallets[0])
        fees = [self.denominate(node) for node in self.wallets]
        net.mine()

        with Stranger(self.masternode, net.controller) as stranger:
            self.mix(stranger)
            for node in self.wallets:
                self.assertEqual(node.getinfo()["mixwell_balance"], 0)
            self.mix(stranger)

        for node, fee in zip(self.wallets, fees):
            self.assertEqual(node.listfrozenunspent(), [])
            self.assertGreater(node.getinfo()["mixwell_balance"], 0)
            self.assertIn(FUNDS - fee - units(node.getbalance()),
                          (0, COLLATERAL_FEE, 2 * COLLATERAL_FEE))

        payer = self.wallets[1]
        mixed = {(coin["txid"], coin["vout"]) for coin in payer.listunspent()
                 if coin["mw_rounds"] == 2}
        txid = payer.sendtoaddress(net.controller.getnewaddress(), 0.009, "", "", False, False, True)
        payment = payer.getrawtransaction(txid, 1)
        self.assertLessEqual({(spent["txid"], spent["vout"]) for spent in payment["vin"]}, mixed)
        self.assertEqual(len(payment["vout"]), 1)
        net.wait_for_transaction(txid, [net.controller])

    def unlock_for_mixing_only(self, node):
        """Its own thread mixes from now on, since the command wants the wallet unlocked in full."""
        node.encryptwallet("secret")
        node.wait()
        self.net.join(node, "-enablemixwell")
        node.walletpassphrase("secret", 3600, True)
        self.assertRPCError(-13, "walletpassphrase", node.mixwell, "start")

    def step(self, node):
        """Does not wait for the thread's next one."""
        encrypted = "unlocked_until" in node.getwalletinfo()
        if encrypted:
            node.walletpassphrase("secret", 3600)
        node.mixwell("start")
        if encrypted:
            node.walletlock()
            node.walletpassphrase("secret", 3600, True)

    def denominate(self, node):
        """Gives the fee."""
        def denominated():
            self.step(node)
            return len(node.listunspent(0)) > 1

        wait_until(denominated, "the denominations")
        node.mixwell("stop")
        coins = node.listunspent(0)
        amounts = sorted(units(coin["amount"]) for coin in coins)
        self.assertEqual(amounts.count(DENOMINATION), 5, amounts)
        self.assertIn(4 * COLLATERAL_FEE, amounts)
        self.net.wait_for_transaction(coins[0]["txid"], [self.net.controller])
        return FUNDS - sum(amounts)

    def take_seat(self, node):
        def seated():
            self.step(node)
            return state(node) not in ("IDLE", "ERROR") or self.masternode.getrawmempool()

        wait_until(seated, "a seat")

    def mix(self, stranger):
        """One session, and the block that holds its transaction."""
        net, masternode = self.net, self.masternode
        owners = {(coin["txid"], coin["vout"]): node
                  for node in self.wallets for coin in node.listunspent()}
        self.take_seat(self.wallets[0])
        wait_until(lambda: net.controller.getpoolinfo()["queue"] == 1, "the announcement")
        info = self.wallets[0].getpoolinfo()
        self.assertEqual((info["state"], info["outpoint"], info["addr"]),
                         ("QUEUE", net.collaterals[0].outpoint, net.collaterals[0].service))
        self.assertEqual(stranger.ask_for_seat(), (REJECTED, INVALID_COLLATERAL))
        for node in self.wallets[1:]:
            self.take_seat(node)

        def finished():
            status, message = stranger.send_entry_and_signatures()
            self.assertEqual(status, REJECTED)
            self.assertIn(message, (INVALID_COLLATERAL, INCOMPATIBLE_MODE, SESSION_INCOMPLETE))
            return masternode.getrawmempool() and state(masternode) == "IDLE"

        wait_until(finished, "the session", step=0.002)
        # Beside it there may be collaterals, which are charged by lot.
        pool = [masternode.getrawtransaction(txid, 1) for txid in masternode.getrawmempool()]
        [joint] = [tx for tx in pool if len(tx["vin"]) > 1]
        inputs = [(spent["txid"], spent["vout"]) for spent in joint["vin"]]
        self.assertEqual(inputs, sorted(inputs))
        self.assertEqual({owners[spent] for spent in inputs}, set(self.wallets))
        self.assertEqual([units(out["value"]) for out in joint["vout"]], [DENOMINATION] * len(inputs))
        self.assertEqual(masternode.getrawmempool(True)[joint["txid"]]["fee"], 0)
        for tx in pool:
            net.wait_for_transaction(tx["txid"])
        for node in self.wallets:
            wait_until(lambda: state(node) == "IDLE", "the end of the session")
            node.mixwell("stop")

        # The masternode opens no session while its last announcement holds.
        [block] = net.mine(seconds=31)
        self.assertIn(joint["txid"], net.controller.getblock(block)["tx"])
        net.wait_for_all(lambda node: node.getpoolinfo()["queue"] == 0, "the announcement's end")

    def test_commands_of_a_lone_node(self):
        node = self.node()
        node.start("-disablewallet")
        self.assertRPCError(-32601, "Method not found (disabled)", node.mixwell, "start")
        self.assertEqual(node.mixwell("reset"), "Mixing was reset")
        self.assertEqual(node.mixwell("START"), 'Unknown command, please see "help mixwell"')
        self.assertEqual(node.getpoolinfo(), {"state": "IDLE", "mixing_mode": "normal", "queue": 0,
                                              "entries": 0, "status": ""})

        node.restart("-mixwellmultisession", "-keypool=99", "-createwalletbackups=1")
        self.assertEqual(node.mixwell("start"),
                         "Mixing start failed: Can't mix while sync in progress., will retry")
        info = node.getpoolinfo()
        self.assertEqual((info["mixing_mode"], info["warnings"]),
                         ("multi-session", "WARNING: keypool is almost depleted!"))


if __name__ == "__main__":
    framework.main()
