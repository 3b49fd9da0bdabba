"""A network that produces for a long time while everything is used and nodes keep failing.

    python3 test/functional/long_run.py [BLOCKS [SEED]]

Not part of the ordinary test run. The seed fixes the choices, not the timing of the nodes.
"""
import collections
import contextlib
import random
import re
import sys
import unittest

import framework
from desktop import KOVA_QT_LOWHEIGHTS
from framework import RPCError, wait_until
from governance_test import data_of
from masternode_network import PING, MasternodeNetwork, Stage

BLOCKS = int(sys.argv[1]) if len(sys.argv) > 1 else 2000
SEED = int(sys.argv[2]) if len(sys.argv) > 2 else random.randrange(10**6)

WALLET = ("-keypool=200", "-createwalletbackups=1", "-mixwellamount=2", "-mixwellrounds=16")
DAY = 576  # mined blocks after which candy can be claimed
MOST_GROWTH = 1.25  # of a node's memory, from the middle of the run to its end


def settle(condition, seconds):
    """Gives something that may not happen its time."""
    with contextlib.suppress(TimeoutError):
        wait_until(condition, "it", timeout=seconds, step=0.02)


class LongRun(framework.NodeTest):
    def setUp(self):
        super().setUp()
        print(f"\n{BLOCKS} blocks, seed {SEED}", flush=True)
        self.random = random.Random(SEED)
        self.done = collections.Counter()
        self.refused = collections.Counter()
        self.away = {}  # the height at which a node that is down or cut off comes back

        net = self.net = MasternodeNetwork(self, delay=630)
        self.wallets = [net.add_node(*WALLET, start=False) for _ in range(3)]
        self.controller = net.bring_to(Stage.FUNDED).controller
        net.let_the_controller_pay()
        self.asset = self.controller.issueasset("LEAF", "Leaf", "Grows", "piece", 10**6, 10**6, 4,
                                                True, True, 10000, 3, "first")["assetId"]
        self.controller.generate(DAY + 54)
        net.bring_to(Stage.PRODUCING)
        for wallet in self.wallets:
            self.controller.sendmany("", {wallet.getnewaddress(): 20 for _ in range(10)})
            self.controller.transferasset(wallet.getnewaddress(), self.asset, 1000)
        net.produce(7)
        self.move_into_the_windows(self.wallets[0])
        self.publish_a_proposal()

    def move_into_the_windows(self, node):
        node.stop()
        node.args = [KOVA_QT_LOWHEIGHTS, *node.args[1:], "-server"]
        node.env.update(QT_QPA_PLATFORM="offscreen", XDG_CONFIG_HOME=str(self.root),
                        XDG_RUNTIME_DIR=str(self.root), DBUS_SESSION_BUS_ADDRESS="disabled:")
        self.start(node)

    def start(self, node, *args):
        def answers():
            self.assertIsNone(node.process.poll(), node.stderr())
            with contextlib.suppress(OSError, ValueError, RPCError):
                return node.getblockcount()

        node.launch(*args)
        wait_until(answers, "the start", timeout=300)
        self.net.wait_for_tip([node])

    def publish_a_proposal(self):
        data = data_of("proposal", type=1, name="plan", start_epoch=1, end_epoch=2,
                       payment_amount=1, payment_address=self.controller.getnewaddress(),
                       url="http://kova.test")
        fields = ("0", "1", str(self.net.time), data)
        fee = self.controller.gobject("prepare", *fields)
        self.net.wait_for_transaction(fee)
        self.net.produce(7)
        self.proposal = self.controller.gobject("submit", *fields, fee)

    # --- What users do ---

    def present(self):
        return [node for node in (self.controller, *self.wallets) if node not in self.away]

    def somebody(self):
        return self.random.choice(self.present())

    def amount(self):
        return round(self.random.uniform(0.01, 3), 4)

    def pay(self):
        self.somebody().sendtoaddress(self.somebody().getnewaddress(), self.amount())

    def pay_with_quicklock(self):
        self.somebody().quicklocktoaddress(self.somebody().getnewaddress(), self.amount())

    def transfer_units(self):
        self.somebody().transferasset(self.somebody().getnewaddress(), self.asset, self.amount())

    def claim_candy(self):
        self.somebody().getcandy(self.asset)

    def vote(self):
        outcome = self.random.choice(("yes", "no", "abstain"))
        self.controller.gobject("vote-many", self.proposal, "funding", outcome)

    def mix(self):
        """The clock stands meanwhile, since a session's announcement holds for one block only."""
        wallets = self.present()[1:]
        for wallet in wallets:
            wallet.mixwell("start")
            settle(lambda: self.controller.getpoolinfo()["queue"], 0.3)
        settle(lambda: all(wallet.getpoolinfo()["state"] == "IDLE" for wallet in wallets), 1.5)
        for wallet in wallets:
            wallet.mixwell("stop")
            wallet.mixwell("reset")

    def act(self):
        actions = {self.pay: 6, self.pay_with_quicklock: 2, self.transfer_units: 3,
                   self.claim_candy: 0.2, self.vote: 0.3, self.mix: 1}
        [action] = self.random.choices(list(actions), actions.values())
        try:
            action()
            self.done[action.__name__] += 1
        except RPCError as error:
            self.refused[f"{action.__name__}: {error.message[:50]}"] += 1

    # --- What goes wrong ---

    def break_something(self, height):
        """The controller stays, since all others reach each other through it."""
        node = self.random.choice(self.net.nodes[1:])
        # One that produces alone would stay on its own chain, so masternodes are not cut off.
        ways = ["kill", "stop"] + ["cut_off"] * (node in self.wallets)
        way = self.random.choice(ways)
        self.net.cut_off(node) if way == "cut_off" else getattr(node, way)()
        if way == "kill":
            # It is from the last orderly end, and six masternodes are too few to recover old entries.
            (node.chaindir / "mncache.dat").unlink(missing_ok=True)
        self.away[node] = height + self.random.randrange(1, 30)
        self.done[way] += 1

    def bring_back(self, node):
        if node.cut_off:
            self.net.reconnect(node)
            self.net.wait_for_tip([node])
        else:
            self.start(node)
        del self.away[node]

    def let_the_masternodes_ping(self):
        """They look at their duties every few real seconds, which is hours of this clock."""
        running = [collateral.outpoint
                   for node, collateral in zip(self.net.masternodes, self.net.collaterals)
                   if node not in self.away]

        def all_seen():
            seen = self.controller.masternodelist("lastseen")
            return all(self.net.time - seen[outpoint] <= PING for outpoint in running)

        # One that pinged while it was catching up is refused, and waits ten minutes for the next.
        settle(all_seen, 7)

    def test_long_run(self):
        net = self.net
        for height in range(BLOCKS):
            for node in [node for node, back in self.away.items() if back <= height]:
                self.bring_back(node)
            if not self.away and self.random.random() < 0.03:
                self.break_something(height)
            self.act()
            net.produce()
            if height % 60 == 0:
                self.let_the_masternodes_ping()
            if height == BLOCKS // 2:
                memory = self.controller.memory()
            if height % 100 == 0:
                print(f"block {height}, {self.controller.memory()} MB", flush=True)
        for node in list(self.away):
            self.bring_back(node)
        net.produce(10)
        print(f"done: {dict(self.done)}\nrefused: {dict(self.refused)}")

        self.expect_one_state()
        self.assertLess(self.controller.memory(), memory * MOST_GROWTH)
        for node in (*self.wallets, self.controller):
            self.expect_the_balance_of_a_rescan(node)

    def expect_one_state(self):
        def state(node):
            return node.getbestblockhash(), node.gettxoutsetinfo(), node.getassetinfo(self.asset)

        for node in self.net.nodes:
            self.assertEqual(state(node), state(self.controller), node.datadir.name)
            # The network's threshold is out of reach; the usual one is 100.
            scores = re.findall(r"Misbehaving: \S+ \(\d+ -> (\d+)\)", node.log())
            self.assertLess(max(map(int, scores), default=0), 100, node.datadir.name)

    def expect_the_balance_of_a_rescan(self, node):
        def holdings():
            return sorted((coin["txid"], coin["vout"], coin["amount"]) for coin in node.listunspent())

        before = node.getbalance(), holdings()
        mixed = sum(coin["mw_rounds"] > 0 for coin in node.listunspent())
        print(f"{node.datadir.name}: {before[0]} KOVA, {mixed} mixed coins")
        node.stop()
        self.start(node, "-rescan")
        self.assertEqual((node.getbalance(), holdings()), before, node.datadir.name)


if __name__ == "__main__":
    unittest.main(argv=sys.argv[:1])
