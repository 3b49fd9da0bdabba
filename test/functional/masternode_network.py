"""A network of real nodes with masternodes, on this machine and on a clock that the caller moves.

    net = MasternodeNetwork(self)     # in a framework.NodeTest; any framework.Host will do
    net.bring_to(Stage.PRODUCING)
    net.produce(10)

The controller is no masternode. It mines, owns the collaterals and 2,000 spendable coins or more,
starts the masternodes and signs the sporks. Every other node connects to it and to nobody else.
Masternode n is known as 240.0.0.n, since the list takes no local address; a proxy leads there.
"""
import copy
import dataclasses
import enum
import re
import time

import framework
from framework import wait_until
from servers import Server, Socks5

FIRST_PRODUCED = 199  # the height, under low heights
SLOT = 30  # seconds
LEAST_INTERVAL = 28  # seconds between two produced blocks
PING = 600  # seconds between a masternode's pings
NOBODY = "127.0.0.1:1"


class Stage(enum.IntEnum):
    """How far a network has come. Each stage includes those before it."""
    NEW = 0
    FUNDED = 1  # the controller runs alone; the collaterals are confirmed and in masternode.conf
    SYNCED = 2  # all nodes run and have finished their synchronisation
    ENABLED = 3  # every node lists every masternode as ENABLED; 20 minutes have passed
    PAYING = 4  # masternode payments are enforced
    PRODUCING = 5  # the tip is the last mined block, and the first loop is selected


@dataclasses.dataclass
class Collateral:
    """A masternode's line in masternode.conf, and the address that is paid."""
    alias: str
    service: str
    key: str
    txid: str
    index: int
    address: str

    @property
    def outpoint(self):
        """As `masternodelist` names it."""
        return f"{self.txid}-{self.index}"


@dataclasses.dataclass
class Loop:
    """The producers that a node has selected."""
    height: int
    timeouts: int
    forward_height: int  # of the block whose time starts the loop
    seats: list  # the masternodes, as numbers from 0


class LoopLog:
    """Follows a node's loop in its log, since no command shows it."""
    EVENT = re.compile(r"forwardHeight:(?P<forward>\d+)|masterNodeIP\[\d+\]:240\.0\.0\.(?P<seat>\d+)"
                       r"|start select masternode,nCurrHeight:(?P<height>\d+),.*Count:(?P<count>\d+)"
                       r"|Kova Core version")

    def __init__(self, node):
        self.path = node.chaindir / "debug.log"
        self.offset = 0
        self.forward = None
        self.loop = None

    def read(self):
        if self.path.stat().st_size < self.offset:  # the node has cut its log, at 20 MB
            self.offset = 0
        with open(self.path, "rb") as log:
            log.seek(self.offset)
            data = log.read()
        lines = data[:data.rfind(b"\n") + 1]
        self.offset += len(lines)
        for event in self.EVENT.finditer(lines.decode(errors="replace")):
            if event["forward"]:
                self.forward = int(event["forward"])
            elif event["height"]:
                self.loop = Loop(int(event["height"]), int(event["count"]), self.forward, [])
            elif event["seat"]:
                if self.loop:  # else the cut went through this selection
                    self.loop.seats.append(int(event["seat"]) - 1)
            else:
                self.loop = None
        return self.loop


class MasternodeNetwork:
    def __init__(self, host, masternodes=6, *, mined=False, delay=0, official=3, blocks=115,
                 start_time=None, args=(), controller_args=(), masternode_args=()):
        """Makes the nodes and starts none.

        mined: masternodes never produce, so `mine` works at any height.
        delay: so many more blocks are mined before they do; a multiple of 90.
        official: so many masternodes, the first ones, are official.
        blocks: mined before the collaterals are paid; each above 100 brings 500 coins or less.
        start_time: of the clock; now, unless given. It is 2,000 to 2,100 s later at PRODUCING.
        args: options for every node, also those added later.
        """
        self.host = host
        self.stage = Stage.NEW
        self.time = int(time.time()) if start_time is None else start_time
        self.official = official
        self.blocks = blocks
        self.env = {"KOVA_TEST_MINED": "1"} if mined else {"KOVA_TEST_DELAY": str(delay)}
        self.first_produced = FIRST_PRODUCED + delay
        proxy = Server(host.resources, Socks5)
        # They all come from one address, so each is charged for what the others have asked.
        self.args = [f"-proxy=127.0.0.1:{proxy.port}", "-banscore=1000000", "-discover=0", *args]
        self.nodes = []
        self.controller = self._make_node(f"-connect={NOBODY}", *controller_args)
        self.masternodes = [self.add_node(*masternode_args, start=False) for _ in range(masternodes)]
        self.collaterals = []  # one for each masternode, from FUNDED on
        self.spork_key = None

    # --- Nodes. They start, stop and restart as any node, and keep the network's clock. ---

    def add_node(self, *args, start=True, program=framework.KOVAD_LOWHEIGHTS):
        """Another node. Started, it has the chain, the list, the votes and the sporks."""
        node = self._make_node(f"-connect=127.0.0.1:{self.controller.port}", *args, program=program)
        if start:
            self.join(node)
        return node

    def join(self, node, *args):
        """Starts a node that is new or was stopped, and waits until it has caught up.

        From ENABLED on the clock moves by 330 s first, since the controller sends the votes to an
        address only once in five minutes. At PRODUCING that takes eleven blocks.
        """
        if self.stage >= Stage.PRODUCING:
            self.produce(11)
        elif self.stage >= Stage.ENABLED:
            self.advance(330)
        # On this network the synchronisation ends before its answers are there. So no producers are
        # selected until the clock moves.
        node.start("-jpos_allow_masternode_sync_error_time=1", *args)
        self.wait_for_tip()
        self.wait_for_sync([node])
        wait_until(lambda: len(node.masternodelist()) >= len(self.controller.masternodelist()),
                   "the list")

    def running(self):
        """The nodes that run, the controller first."""
        return [node for node in self.nodes if node.process and node.process.poll() is None]

    def connected(self):
        """Those of them that are not cut off."""
        return [node for node in self.running() if not node.cut_off]

    def cut_off(self, node):
        node.cut_off = True
        node.setnetworkactive(False)
        wait_until(lambda: not node.getpeerinfo(), "the separation")

    def reconnect(self, node):
        node.cut_off = False
        node.setnetworkactive(True)
        node.addnode(f"127.0.0.1:{self.controller.port}", "onetry")

    def connect_to(self, node, port):
        """At its next start it connects there, not to the controller."""
        node.args = [arg for arg in node.args if not arg.startswith("-connect=")]
        node.args.append(f"-connect=127.0.0.1:{port}")

    # --- The clock ---

    def set_time(self, seconds):
        """Stops all clocks there, but for those that are fast. A jump of an hour or more makes the nodes synchronise anew."""
        self.time = seconds
        for node in self.nodes:
            node.args = [arg for arg in node.args if not arg.startswith("-mocktime=")]
            node.args.append(f"-mocktime={seconds + node.ahead}")
        # The producers come last, so that their blocks find the others ready.
        for node in sorted(self.running(), key=lambda node: node in self.masternodes):
            node.setmocktime(seconds + node.ahead)

    def advance(self, seconds):
        self.set_time(self.time + seconds)

    def use_real_clock(self):
        """For good. Bring the network's time near the present first."""
        self.set_time(0)

    # --- Blocks and sporks ---

    def mine(self, count=1, seconds=10):
        """Mines block by block, since the masternodes vote at each tip. Gives the hashes."""
        hashes = []
        for _ in range(count):
            self.advance(seconds)
            hashes += self.controller.generate(1)
            self.wait_for_tip()
        return hashes

    def let_the_controller_pay(self):
        """At FUNDED, where it has no peer to tell it that its chain is complete."""
        self.controller.generate(1)
        while not self.controller.mnsync("status")["IsBlockchainSynced"]:
            self.controller.mnsync("next")

    def produce(self, count=1):
        """Moves the clock to the next slot that gives a block and waits for it. Gives the hashes.

        The slots of masternodes that are stopped, cut off or without the loop are passed over.
        """
        hashes = []
        while len(hashes) < count:
            self.wait_for_tip()
            self.set_time(self._next_slot())
            wait_until(lambda: self.tip()["time"] == self.time, f"the block of {self.time}",
                       step=0.005)
            hashes.append(self.wait_for_tip())
        return hashes

    def let_slots_pass(self, parts, seconds):
        """Each part produces by itself. The first node of a part tells whose turn it is there."""
        until = self.time + seconds
        while self.time < until:
            due = [part for part in parts if self.producer_at(self.time + SLOT, part[0]) in part]
            self.advance(SLOT)
            for part in due:
                wait_until(lambda: self.tip(part[0])["time"] == self.time,
                           f"the block of {self.time} on {part[0].datadir.name}", step=0.005)
                wait_until(lambda: self.agree(part), "the tip", step=0.005)

    def agree_in_next_slot(self, nodes):
        """Whether nodes that were apart have one chain once it has begun. They have the time that a busy
        machine needs for its block, so the clock does not run ahead.
        """
        self.set_time(self._next_slot())
        try:
            return wait_until(lambda: self.tip()["time"] == self.time and self.agree(nodes),
                              "one chain", timeout=10)
        except TimeoutError:
            return self.agree(nodes)  # no block comes from a node that has just changed its chain

    def tip(self, view=None):
        view = view or self.controller
        return view.getblockheader(view.getbestblockhash())

    def agree(self, nodes):
        """Whether they have one chain."""
        return len({node.getbestblockhash() for node in nodes}) == 1

    def loop(self, node=None):
        """The loop of a node, or of the controller; None when it has none."""
        node = node or self.controller
        while True:
            before = copy.deepcopy(node.loop_log.read())
            node.getblockcount()  # waits for a selection that is under way, and half in the log
            if node.loop_log.read() == before:
                return before

    def first_slot(self, view=None):
        """The time at which the first slot begins in the loop of a node, or of the controller."""
        loop = self.loop(view)
        assert loop and loop.seats, "it has no producers"
        view = view or self.controller
        block = view.getblockheader(view.getblockhash(loop.forward_height))
        return block["time"] + (loop.height - loop.forward_height + 1) * SLOT

    def seat_at(self, seconds, view=None):
        """Whose slot holds a time, on the tip of a node or of the controller."""
        address = (view or self.controller).whoseturn(seconds)
        return self.masternodes[int(address.rpartition(".")[2]) - 1] if address else None

    def producer_at(self, seconds, view=None):
        """That masternode, if it will use the slot."""
        node = self.seat_at(seconds, view)
        # A node that has just started may not yet know whose slot it is.
        usable = node in self.connected() and self.seat_at(self.tip(node)["time"] + SLOT, node)
        return node if usable else None

    def _next_slot(self):
        earliest = max(self.time + 1, self.tip()["time"] + LEAST_INTERVAL, self.first_slot())
        start = earliest + (self.first_slot() - earliest) % SLOT
        starts = range(start, start + len(self.loop().seats) * SLOT, SLOT)
        usable = next(filter(self.producer_at, starts), None)
        assert usable, "no masternode of the loop can produce"
        return usable

    def spork(self, name, value):
        """Signs a value and waits until every node has it."""
        answer = self.controller.spork(name, value)
        assert answer == "success", answer
        self.wait_for_all(lambda node: node.spork("show")[name] == value, name)

    # --- Waiting ---

    def wait_for_all(self, condition, what, nodes=None):
        """Until the condition holds for each of the nodes, or of all connected ones."""
        for node in self.connected() if nodes is None else nodes:
            wait_until(lambda: condition(node), f"{what} on {node.datadir.name}", step=0.005)

    def wait_for_tip(self, nodes=None):
        """Until they have the controller's tip, which it gives."""
        self.wait_for_all(lambda node: node.getbestblockhash() == self.controller.getbestblockhash(),
                          "the tip", nodes)
        return self.controller.getbestblockhash()

    def wait_for_transaction(self, txid, nodes=None):
        self.wait_for_all(lambda node: txid in node.getrawmempool(), "the transaction", nodes)

    def wait_for_sync(self, nodes=None):
        self.wait_for_all(lambda node: node.mnsync("status")["IsSynced"], "the sync", nodes)

    def wait_for_state(self, state, collaterals=None, nodes=None):
        """Until the nodes list those masternodes, or all, in that state."""
        outpoints = [collateral.outpoint for collateral in collaterals or self.collaterals]

        def listed(node):
            states = node.masternodelist("status")
            return all(states.get(outpoint) == state for outpoint in outpoints)

        self.wait_for_all(listed, f"the state {state}", nodes)

    def expect_nobody_charged(self):
        """But for those who ask for the list twice in their synchronisation."""
        for node in self.nodes:
            for line in node.log().splitlines():
                if "Misbehaving" in line:
                    before, after = line[line.rindex("(") + 1:line.rindex(")")].split(" -> ")
                    assert int(after) - int(before) == 20, line

    # --- The stages ---

    def bring_to(self, stage):
        """Takes the steps that are missing, and gives the network."""
        steps = [self._fund, self._synchronise, self._enable, self._pay, self._mine_to_the_switch]
        while self.stage < stage:
            steps[self.stage]()
            self.stage = Stage(self.stage + 1)
        return self

    def _fund(self):
        controller = self.controller
        controller.start()
        controller.generate(self.blocks)
        for number, node in enumerate(self.masternodes, 1):
            self.collaterals.append(self._pay_collateral(number, node))
        controller.generate(1)

        signer = controller.getnewaddress()
        self.spork_key = controller.dumpprivkey(signer)
        self.env["KOVA_TEST_SPORK_KEY"] = controller.validateaddress(signer)["pubkey"]
        self.env["KOVA_TEST_OFFICIAL"] = " ".join(
            f"{collateral.txid} {collateral.index}" for collateral in self.collaterals[:self.official])
        for node in self.nodes:
            node.env.update(self.env)
        self.write_masternode_conf()
        controller.args.append(f"-sporkkey={self.spork_key}")
        controller.restart()

    def write_masternode_conf(self):
        """The controller reads it at its next start."""
        (self.controller.chaindir / "masternode.conf").write_text("".join(
            f"{c.alias} {c.service} {c.key} {c.txid} {c.index}\n" for c in self.collaterals))

    def change_keys(self, masternodes):
        """New operating keys, announced and in use."""
        collaterals = [self.collaterals[self.masternodes.index(node)] for node in masternodes]
        for node, collateral in zip(masternodes, collaterals):
            old, collateral.key = collateral.key, self.controller.masternode("genkey")
            node.args = [arg.replace(old, collateral.key) for arg in node.args]
        self.write_masternode_conf()
        nodes = [self.controller, *masternodes]
        for node in nodes:
            node.restart()
        self.wait_for_sync(nodes)
        for collateral in collaterals:
            answer = self.controller.masternode("start-alias", collateral.alias, "force")
            assert answer["result"] == "successful", answer
        self.wait_for_all(
            lambda node: node.masternode("status")["status"] == "Masternode successfully started",
            "the start with the new key", masternodes)

    def _pay_collateral(self, number, node):
        controller = self.controller
        # Masternodes that share a collateral key count as one candidate.
        address = controller.getnewaddress()
        txid = controller.sendwithlock(address, 1000, 6)
        index = next(out["n"] for out in controller.getrawtransaction(txid, 1)["vout"]
                     if out["scriptPubKey"].get("addresses") == [address])
        collateral = Collateral(f"mn{number}", f"240.0.0.{number}:{node.port}",
                                controller.masternode("genkey"), txid, index, address)
        node.args += ["-masternode", f"-masternodeprivkey={collateral.key}",
                      f"-externalip={collateral.service}"]
        return collateral

    def _synchronise(self):
        # Blocks mined at a standing clock run ahead of it.
        self.set_time(max(self.time, self.tip()["time"]))
        waiting = [node for node in self.nodes if node not in self.running()]
        for node in waiting:
            node.launch()
        for node in waiting:
            node.wait_until_ready()
        self.wait_for_tip()
        self.wait_for_sync()

    def _enable(self):
        self.advance(PING)
        answer = self.controller.masternode("start-all")
        assert "failed to start 0" in answer["overall"], answer
        self.wait_for_all(
            lambda node: node.masternode("status")["status"] == "Masternode successfully started",
            "the masternode's start", self.masternodes)
        self.advance(PING)
        self.wait_for_state("ENABLED")

    def _pay(self):
        self.spork("SPORK_8_MASTERNODE_PAYMENT_ENFORCEMENT", 0)

    def _mine_to_the_switch(self):
        assert "KOVA_TEST_MINED" not in self.env, "this network never produces"
        self.mine(self.first_produced - 1 - self.controller.getblockcount())

    def _make_node(self, *args, program=framework.KOVAD_LOWHEIGHTS):
        node = self.host.node(*self.args, f"-mocktime={self.time}", *args, program=program,
                              env=self.env)
        node.cut_off = False
        node.ahead = 0  # so many seconds its clock is fast
        node.loop_log = LoopLog(node)
        self.nodes.append(node)
        return node
