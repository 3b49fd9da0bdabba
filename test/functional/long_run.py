"""A network that produces for a long time while everything is used and nodes keep failing.

    python3 test/functional/long_run.py [BLOCKS [SEED]]

Not part of the ordinary test run. The seed fixes the choices, not the timing of the nodes. A run of
a few hundred blocks may fail because something did not get its turn, and only one of the usual
length or more can show that memory levels off.
"""
import collections
import contextlib
import pathlib
import random
import re
import statistics
import sys
import time
import unittest
from decimal import Decimal
from http.client import HTTPException

import framework
import p2p
from desktop import KOVA_QT_LOWHEIGHTS
from framework import RPCError, wait_until
from governance_test import data_of
from masternode_network import PING, MasternodeNetwork, Stage

# The payment votes fill their 5,000 heights, and the heap takes another 1,500 blocks to settle.
STORES_FULL = 6500  # blocks
USUAL_BLOCKS = STORES_FULL + 1000
BLOCKS = int(sys.argv[1]) if len(sys.argv) > 1 else USUAL_BLOCKS
SEED = int(sys.argv[2]) if len(sys.argv) > 2 else random.randrange(10**6)

# The caches are as small as they go, so that a leak cannot hide among them. With any -debug
# the log leaves nothing out, however fast the blocks come.
EVERY_NODE = ("-dbcache=4", "-maxsigcachesize=1", "-shrinkdebugfile=0", "-debug=zmq")
WALLET = ("-keypool=300", "-createwalletbackups=1", "-mixwellamount=10", "-mixwellrounds=16")

DAY = 576  # mined blocks after which candy can be claimed
ASSETS = ("ASH", "BEECH", "ELM", "OAK")
ISSUED, CANDY = 10**6, 10**4  # units of each
FEE_DEPTH = 30  # confirmations that the fee of a proposal needs
COLLATERALS = (0.002, 0.003, 0.004)  # the coins with which a wallet buys a seat in mixing
CHARGE = 0.001  # what a masternode takes of one
MOST_AWAY = 2  # nodes at a time
LONGEST_ABSENCE = 30  # blocks
ABSTENTION = 900  # seconds after its start in which a masternode locks no payment
# All nodes have one address, and the controller sends the votes to it only once in five minutes.
BETWEEN_RETURNS = 11  # blocks
USUAL_BAN_SCORE = 100
REMEMBERED_REQUESTS = 50000
TRANSACTION = 1  # in an "inv"
# What a node may add to its heap, in kB a block.
GROWTH_WHILE_FILLING = 10  # votes take 2.3, a busy wallet the same, caches and spare heap 3
GROWTH_OF_THE_INDEX = 2  # an entry takes 0.3, and a single step of the heap by 0.8 MB adds 1.2
GROWTH_OF_A_BUSY_WALLET = 3


def settle(condition, seconds):
    """Gives something that may not happen its time, and tells whether it did."""
    with contextlib.suppress(TimeoutError):
        return wait_until(condition, "it", timeout=seconds, step=0.02)
    return False


def name(node):
    return node.datadir.name


def heap(node):
    """In kB, without the database files that the system maps in and drops as it likes."""
    status = pathlib.Path(f"/proc/{node.process.pid}/status").read_text()
    return int(status.split("RssAnon:")[1].split()[0])


def fill_the_store_of_requests(node):
    """It would take some 8,000 blocks by itself. In small lots, which leave little free heap."""
    lot = 500
    for _ in range(REMEMBERED_REQUESTS // lot):
        with p2p.Peer(node) as peer:
            peer.send("inv", p2p.inventory(TRANSACTION, [random.randbytes(32) for _ in range(lot)]))
            peer.sync()


def lost_to_a_collateral(wallet, txid):
    """A masternode may charge a mixing collateral just when the wallet spends its coin."""
    def is_a_charge(rival):
        shown = wallet.gettransaction(rival)
        return shown["confirmations"] > 0 and (shown["amount"], shown["fee"]) == (0, -CHARGE)

    def is_own(parent):
        with contextlib.suppress(RPCError):
            return wallet.gettransaction(parent)

    shown = wallet.gettransaction(txid)
    if shown["confirmations"] >= 0:
        return False
    parents = {vin["txid"] for vin in wallet.decoderawtransaction(shown["hex"])["vin"]}
    return (any(map(is_a_charge, shown["walletconflicts"])) or
            any(lost_to_a_collateral(wallet, parent) for parent in filter(is_own, parents)))


def pool_state(node):
    return node.getpoolinfo()["state"]


class Mishaps:
    """Takes nodes away and brings them back. The controller stays, since all meet through it, and
    so does one masternode, in which a leak would add up."""

    def __init__(self, net, random, happened):
        self.net = net
        self.random = random
        self.happened = happened
        self.spared = net.masternodes[0]
        self.away = {}  # the height from which a node that is down or cut off may come back
        self.abstaining = {}  # until when a masternode that was started locks no payment
        self.last_return = 0
        self.plan = []

    def step(self, height):
        self.bring_one_back(height)
        if self.random.random() < 0.025 and len(self.away) < MOST_AWAY:
            self.strike(height)

    def bring_one_back(self, height):
        due = [node for node, back in self.away.items() if back <= height]
        if due and height >= self.last_return + BETWEEN_RETURNS:
            self.last_return = height
            self.bring_back(due[0])

    def strike(self, height):
        net = self.net
        kinds = {"masternode": net.masternodes, "wallet": net.nodes[1 + len(net.masternodes):]}
        if not self.plan:
            self.plan = [(way, kind) for way in ("kill", "stop", "cut_off") for kind in kinds]
            self.random.shuffle(self.plan)
        way, kind = self.plan.pop()
        node = self.random.choice([node for node in kinds[kind]
                                   if node not in self.away and node is not self.spared])
        if way == "cut_off":
            net.cut_off(node)
        else:
            getattr(node, way)()
        # Within the minute of its last backup a start warns, and the windows wait for a click.
        self.away[node] = height + self.random.randint(3, LONGEST_ABSENCE)
        print(f"  {height}: {way} {name(node)}", flush=True)
        self.happened[f"{way} a {kind}"] += 1

    def bring_back(self, node):
        if node.cut_off:
            self.reconnect(node)
        else:
            start(node)
            self.abstaining[node] = self.net.time + ABSTENTION
        self.net.wait_for_tip([node])
        self.net.wait_for_sync([node])
        self.net.wait_for_state("ENABLED", nodes=[node])
        if node in self.net.masternodes:
            wait_until(lambda: "successfully" in node.masternode("status")["status"],
                       f"the masternode on {name(node)}")
        del self.away[node]

    def can_lock(self):
        """It takes the votes of all masternodes."""
        return not any(node in self.away or self.abstaining.get(node, 0) > self.net.time
                       for node in self.net.masternodes)

    def reconnect(self, node):
        """One that has produced alone finds back by itself."""
        tip = node.getblockheader(node.getbestblockhash())
        alone = self.net.controller.getblockhash(tip["height"]) != tip["hash"]
        self.net.reconnect(node)
        if alone:
            self.happened["left a chain of its own"] += 1


def start(node, *args):
    """Any node, also the one with windows."""
    def answers():
        assert node.process.poll() is None, node.stderr()
        with contextlib.suppress(OSError, HTTPException, RPCError):
            return node.getblockcount() >= 0

    node.launch(*args)
    wait_until(answers, f"the start of {name(node)}", timeout=300)


class Users:
    """What people do. An action gives what it counts as, or leaves that to its entry in `sent`."""

    def __init__(self, net, wallets, random, mishaps):
        self.net = net
        self.controller = net.controller
        self.wallets = wallets
        self.random = random
        self.away = mishaps.away
        self.can_lock = mishaps.can_lock
        self.assets = []
        self.unclaimed = []  # (wallet, asset)
        self.proposal = None
        self.tries_to_mix = 0  # that are left
        self.sent = []  # (txid, payer, what it counts as once it is in the chain)
        self.paid = []  # (txid, payee, address, amount)
        self.claimed = collections.Counter()  # units, by asset

    def prepare_candy(self):
        """While blocks are mined, since a day of produced ones is longer than the run."""
        controller = self.controller
        for wallet in self.wallets:
            wallet.start()
            controller.sendmany("", {wallet.getnewaddress(): 50 for _ in range(10)})
            wallet.stop()
        for asset in ASSETS:
            controller.generate(1)
            issue = controller.issueasset(asset, asset.title(), "Grows", "piece", ISSUED, ISSUED, 4,
                                          True, True, CANDY, 3, "first")
            self.assets.append(issue["assetId"])
        controller.generate(DAY + 54)
        self.unclaimed = [(wallet, asset) for wallet in self.wallets for asset in self.assets]
        self.random.shuffle(self.unclaimed)

    def prepare_the_rest(self):
        controller = self.controller
        for wallet in self.wallets:
            with self.mixing():
                assert "success" in wallet.mixwell("start"), "it makes its denominations"
            controller.transferasset(wallet.getnewaddress(), self.assets[0], 1000)
            self.net.produce()
        data = data_of("proposal", type=1, name="plan", start_epoch=1, end_epoch=2**32,
                       payment_amount=1, payment_address=controller.getnewaddress(),
                       url="http://kova.test")
        fields = ("0", "1", str(self.net.time), data)
        fee = controller.gobject("prepare", *fields)
        self.net.wait_for_transaction(fee)
        self.net.produce(FEE_DEPTH + 1)
        self.proposal = controller.gobject("submit", *fields, fee)
        self.net.wait_for_all(lambda node: self.proposal in node.gobject("list"), "the proposal")

    def act(self, height):
        # The claims are spread over the run.
        for_later = max(0, 0.9 - height / BLOCKS) * len(self.assets) * len(self.wallets)
        if len(self.unclaimed) > for_later and self.unclaimed[-1][0] in self.net.running():
            return self.claim_candy()
        if self.tries_to_mix:
            self.tries_to_mix -= 1
            return self.try_to_mix()
        actions = {self.pay: 12, self.pay_with_quicklock: 4, self.transfer_units: 6, self.vote: 1,
                   self.mix: 0.7}
        [action] = self.random.choices(list(actions), actions.values())
        return action()

    def two_parties(self):
        """Those that are cut off pay too, and must send it again later."""
        running = [node for node in (self.controller, *self.wallets) if node in self.net.running()]
        return self.random.choice(running), self.random.choice(running)

    def amount(self):
        return round(self.random.uniform(0.01, 3), 4)

    def send_coins(self, method, payer, payee, what):
        address, amount = payee.getnewaddress(), self.amount()
        txid = payer.call(method, address, amount)
        self.sent.append((txid, payer, what))
        self.paid.append((txid, payee, address, amount))
        return txid

    def pay(self):
        self.send_coins("sendtoaddress", *self.two_parties(), "payments")

    def pay_with_quicklock(self):
        payer, payee = self.two_parties()
        if self.away.keys() & {payer, payee} or not self.can_lock():
            self.send_coins("quicklocktoaddress", payer, payee, "payments that could get no lock")
            return
        txid = self.send_coins("quicklocktoaddress", payer, payee, "locked payments")
        self.net.wait_for_all(
            lambda node: txid in node.getrawmempool() and node.gettransaction(txid)["instantlock"],
            f"the lock of {txid}", [payer, payee])

    def transfer_units(self):
        payer, payee = self.two_parties()
        answer = payer.transferasset(payee.getnewaddress(), self.assets[0], self.amount())
        self.sent.append((answer["txId"], payer, "transfers of units"))

    def claim_candy(self):
        wallet, asset = self.unclaimed.pop()
        claims = wallet.getcandy(asset)
        assert claims, f"{name(wallet)} got no candy"
        self.claimed[asset] += sum(Decimal(claim["assetAmount"]) for claim in claims)
        for txid in {claim["txId"].partition("-")[0] for claim in claims}:
            self.sent.append((txid, wallet, "claims of candy"))

    def vote(self):
        outcome = self.random.choice(("yes", "no", "abstain"))
        self.controller.gobject("vote-many", self.proposal, "funding", outcome)
        tally = self.controller.gobject("get", self.proposal)["FundingResult"]
        assert tally[f"{outcome.title()}Count"] == len(self.net.masternodes), tally
        return "rounds of votes"

    def votes(self, node):
        with contextlib.suppress(RPCError):
            return node.gobject("getcurrentvotes", self.proposal)

    @contextlib.contextmanager
    def mixing(self):
        yield
        for wallet in self.wallets:
            wallet.mixwell("stop")
            wallet.mixwell("reset")

    def mix(self):
        """It takes some blocks without payments, which spend the coins kept for collaterals."""
        if not self.away.keys() & set(self.wallets):
            self.tries_to_mix = 10

    def try_to_mix(self):
        """The clock stands meanwhile, since a session's announcement holds for one block only."""
        if any(node in self.away or node.getpoolinfo()["queue"] for node in self.wallets):
            return None
        # A session that is opened too soon would keep its masternode for 30 real seconds.
        unready = [wallet for wallet in self.wallets
                   if not any(coin["amount"] in COLLATERALS for coin in wallet.listunspent(1))]
        if unready:
            with self.mixing():
                for wallet in unready:
                    wallet.mixwell("start")
            self.let_the_wallets_transactions_spread()
            return None
        before = set(self.controller.getrawmempool())

        def joint():
            for txid in set(self.controller.getrawmempool()) - before:
                with contextlib.suppress(RPCError):
                    if all(wallet.gettransaction(txid) for wallet in self.wallets):
                        return txid
            return None

        def turned_away():
            return any(pool_state(wallet) == "ERROR" for wallet in self.wallets)

        opener, *others = self.random.sample(self.wallets, len(self.wallets))
        with self.mixing():
            host = self.open_a_session(opener)
            if host and all(self.ask_for_a_seat(wallet, [host]) for wallet in others):
                wait_until(lambda: joint() or turned_away(), "the session")
            txid = joint()
            if not txid:
                # One of them drew another denomination, or a masternode that is busy.
                return "tries to mix that filled no session"
            self.net.wait_for_all(lambda wallet: pool_state(wallet) == "IDLE", "the session's end",
                                  self.wallets)
        self.sent.append((txid, opener, "mixing sessions"))
        self.tries_to_mix = 0
        return None

    def let_the_wallets_transactions_spread(self):
        """They trickle from node to node in real seconds, each of which is some blocks here."""
        # The parent of one may have been lost with a kill.
        txids = {txid for wallet in self.wallets for txid in wallet.resendwallettransactions()}
        producers = [node for node in self.net.masternodes if node not in self.away]
        settle(lambda: sum(txids <= set(node.getrawmempool()) for node in producers) >= 3, 5)

    def open_a_session(self, wallet):
        """Gives the masternode. One with a session that was given up stays busy for a while."""
        net = self.net
        free = [collateral.outpoint for node, collateral in zip(net.masternodes, net.collaterals)
                if node not in self.away and pool_state(node) == "IDLE"]
        host = self.ask_for_a_seat(wallet, free)
        if not host:
            return None

        def announced():
            return all(node.getpoolinfo()["queue"] for node in self.wallets)

        settle(lambda: announced() or pool_state(wallet) == "ERROR", 5)
        return host if announced() else None

    def ask_for_a_seat(self, wallet, hosts):
        """The wallet chooses by lot, so it is called back until it goes to one of these."""
        for _ in range(5):
            wallet.mixwell("start")
            host = wallet.getpoolinfo().get("outpoint")
            if host in hosts or not host:
                return host
            wallet.mixwell("reset")
        return None


class LongRun(framework.NodeTest):
    def setUp(self):
        super().setUp()
        print(f"\n{BLOCKS} blocks, seed {SEED}", flush=True)
        net = self.net = MasternodeNetwork(self, delay=630, blocks=125, args=EVERY_NODE)
        self.controller = net.controller
        self.wallets = [net.add_node(*WALLET, start=False) for _ in range(3)]
        self.happened = collections.Counter()
        self.ban_scores = set()
        self.mishaps = Mishaps(net, random.Random(SEED), self.happened)
        self.users = Users(net, self.wallets, random.Random(SEED + 1), self.mishaps)
        # The 10 MB in which the database keeps pages of the wallet's file may fill at any time of
        # the run. On the nodes whose heap is judged they are not part of it, but a mapped file.
        for node in (self.controller, self.mishaps.spared):
            node.args.append("-privdb=0")

        net.bring_to(Stage.FUNDED)
        net.let_the_controller_pay()
        self.users.prepare_candy()
        net.bring_to(Stage.PRODUCING)
        self.users.prepare_the_rest()
        self.move_into_the_windows(self.wallets[0])

    def move_into_the_windows(self, node):
        node.stop()
        node.args = [KOVA_QT_LOWHEIGHTS, *node.args[1:], "-server"]
        node.env.update(QT_QPA_PLATFORM="offscreen", XDG_CONFIG_HOME=str(self.root),
                        XDG_RUNTIME_DIR=str(self.root), DBUS_SESSION_BUS_ADDRESS="disabled:")
        start(node)
        self.net.wait_for_sync([node])

    def test_long_run(self):
        memory = self.run_the_blocks()
        self.come_to_rest()
        # The run has taken too long to let one failure hide the other results.
        for expect in (self.expect_everything_in_the_chain, self.expect_one_state,
                       self.expect_all_units, self.expect_nobody_banned,
                       self.expect_the_balances_of_a_rescan, self.expect_everything_happened):
            with self.subTest(expect.__name__):
                expect()
        self.expect_level_memory(memory)

    def run_the_blocks(self):
        """Gives the memory, at each block, of the two nodes that never start anew."""
        began = time.monotonic()
        memory = {self.controller: [], self.mishaps.spared: []}
        for node in memory:
            fill_the_store_of_requests(node)
        for height in range(BLOCKS):
            self.happened[self.users.act(height)] += 1
            self.mishaps.step(height)
            self.produce(height)
            for node, sizes in memory.items():
                sizes.append(heap(node))
            if height % 500 == 0:
                self.read_the_logs()
            if height % 100 == 0:
                running = self.net.running()
                sizes = [heap(node) if node in running else "-" for node in self.nodes]
                print(f"block {height}, {time.monotonic() - began:.0f} s, kB:", *sizes, flush=True)
        del self.happened[None]
        return memory

    def produce(self, height):
        self.net.produce()
        if height % 30 == 0:
            self.let_the_masternodes_ping()

    def let_the_masternodes_ping(self):
        """They look at their duties every few real seconds, which can be an hour of this clock."""
        net = self.net
        running = [collateral.outpoint for node, collateral in zip(net.masternodes, net.collaterals)
                   if node not in self.mishaps.away]

        def all_seen():
            seen = self.controller.masternodelist("lastseen")
            return all(net.time - seen[outpoint] <= 2 * PING for outpoint in running)

        # One that pinged while it was away is not heard, and waits ten minutes for the next.
        settle(all_seen, 10)

    def come_to_rest(self):
        """All come back, and the wallets send again what got lost, each within half an hour."""
        users, mishaps = self.users, self.mishaps

        def outstanding():
            return ([txid for txid, payer, _ in users.sent[-200:]
                     if payer.gettransaction(txid)["confirmations"] == 0] +
                    [txid for node in self.nodes for txid in node.getrawmempool()] +
                    [f"the votes on {name(node)}" for node in self.nodes
                     if users.votes(node) != users.votes(self.controller)])

        height = BLOCKS
        while mishaps.away:
            mishaps.bring_one_back(height)
            self.produce(height := height + 1)
        # On this network a node that has lost the proposal asks for it when it sees a vote.
        self.happened[users.vote()] += 1
        while outstanding():
            self.assertLess(height, BLOCKS + 400, outstanding())
            self.produce(height := height + 1)

    def expect_everything_in_the_chain(self):
        lost = set()
        for txid, payer, what in self.users.sent:
            if lost_to_a_collateral(payer, txid):
                lost.add(txid)
                self.happened["transactions that lost to a collateral"] += 1
                continue
            block = payer.gettransaction(txid).get("blockhash")
            self.assertTrue(block, f"{txid} of {name(payer)}, one of the {what}")
            self.assertGreater(self.controller.getblockheader(block)["confirmations"], 0)
            self.happened[what] += 1
        for txid, payee, address, amount in self.users.paid:
            if txid in lost:
                continue
            # Not the address's sum: mixing and transfers of units send their change back there.
            shown = payee.gettransaction(txid)
            self.assertGreater(shown["confirmations"], 0, txid)
            self.assertEqual([entry["amount"] for entry in shown["details"]
                              if entry["category"] == "receive" and entry["address"] == address],
                             [amount], f"{txid} on {name(payee)}")

    def expect_one_state(self):
        def state(node):
            return (node.getbestblockhash(), node.gettxoutsetinfo(), node.getallcandyheight(),
                    [node.getassetinfo(asset) for asset in self.users.assets])

        for node in self.nodes:
            self.assertEqual(state(node), state(self.controller), name(node))

    def units(self, node):
        def held(asset):
            with contextlib.suppress(RPCError):
                return Decimal(node.getlocalassetinfo(asset)["assetAvailAmount"])
            return 0

        return [held(asset) for asset in self.users.assets]

    def expect_all_units(self):
        users = self.users
        self.assertEqual([sum(held) for held in zip(*map(self.units, self.nodes))],
                         [ISSUED - CANDY + users.claimed[asset] for asset in users.assets])

    def read_the_logs(self):
        """Now and then, since a node keeps only the last 10 MB."""
        for node in self.nodes:
            log = node.log()
            self.assertFalse("is banned till block" in log, name(node))
            self.ban_scores.update(map(int, re.findall(r"Misbehaving: .*\(\d+ -> (\d+)\)", log)))

    def expect_nobody_banned(self):
        """The network's own threshold is out of reach, so the scores are read from the logs."""
        for node in self.nodes:
            self.assertEqual(node.listbanned(), [])
        self.read_the_logs()
        self.assertLess(max(self.ban_scores, default=0), USUAL_BAN_SCORE)
        self.net.wait_for_state("ENABLED")

    def expect_the_balances_of_a_rescan(self):
        for node in (*self.net.nodes[1:], self.controller):
            self.expect_the_balance_of_a_rescan(node)

    def expect_the_balance_of_a_rescan(self, node):
        """The wallet forgets all its transactions first, so that wrong ones go too."""
        def holdings():
            info = node.getwalletinfo()
            return ({key: value for key, value in info.items() if "balance" in key},
                    self.units(node),
                    sorted((coin["txid"], coin["vout"], coin["amount"], coin["confirmations"])
                           for coin in node.listunspent(0)))

        before = holdings()
        node.stop()
        start(node, "-zapwallettxes=2", "-createwalletbackups=0")
        self.assertEqual(holdings(), before, name(node))
        print(f"{name(node)}: {before[0]['balance']} KOVA in {len(before[2])} coins", flush=True)

    def expect_everything_happened(self):
        """At least so often in a thousand blocks, which is well below the average."""
        for what, count in sorted(self.happened.items()):
            print(f"{count:6} {what}")
        least = {"payments": 300, "locked payments": 50, "transfers of units": 150,
                 "rounds of votes": 15, "mixing sessions": 5,
                 **{f"{way} a {kind}": 1 for way in ("kill", "stop", "cut_off")
                    for kind in ("masternode", "wallet")}}
        for what, count in least.items():
            self.assertGreaterEqual(self.happened[what], max(1, count * BLOCKS // 1000), what)
        self.assertGreaterEqual(self.happened["claims of candy"], len(ASSETS) * len(self.wallets))
        for wallet in self.wallets:
            self.assertTrue(any(coin["mw_rounds"] > 0 for coin in wallet.listunspent()))

    def expect_level_memory(self, memory):
        """Only the block index and a wallet's history are kept for good."""
        full = BLOCKS >= USUAL_BLOCKS
        first = STORES_FULL if full else BLOCKS // 2
        limits = {self.controller: GROWTH_OF_THE_INDEX + GROWTH_OF_A_BUSY_WALLET,
                  self.mishaps.spared: GROWTH_OF_THE_INDEX}
        for node, sizes in memory.items():
            growth = statistics.linear_regression(range(first, BLOCKS), sizes[first:]).slope
            print(f"{name(node)}: {sizes[0]}, {sizes[first]}, {sizes[-1]} kB; "
                  f"{growth:.2f} kB a block from block {first} on")
            with self.subTest(name(node)):
                self.assertLess(growth, limits[node] if full else GROWTH_WHILE_FILLING)


if __name__ == "__main__":
    unittest.main(argv=sys.argv[:1])
