"""Networks that fall apart at random, while nodes fail and owners meddle, and must heal.

    python3 test/functional/random_splits.py [ROUNDS [SEED]]

Not part of the ordinary test run. The seed fixes the choices, not the timing of the nodes.
"""
import random
import sys
import time

import framework
from framework import wait_until
from masternode_network import NOBODY, SLOT, MasternodeNetwork, Stage

ROUNDS = int(sys.argv[1]) if len(sys.argv) > 1 else 20
SEED = int(sys.argv[2]) if len(sys.argv) > 2 else random.randrange(10**6)
SLOTS_TO_HEAL = 40


class RandomSplits(framework.NodeTest):
    def setUp(self):
        super().setUp()
        self.random = random.Random(SEED)
        self.net = MasternodeNetwork(self, self.random.randrange(5, 9), blocks=150)
        self.net.bring_to(Stage.PRODUCING)
        self.net.produce(self.random.randrange(20, 80))
        self.net.add_node("-litemode", start=False).start()
        self.net.wait_for_tip()
        for node in self.nodes:
            node.args = [arg for arg in node.args if not arg.startswith("-connect=")]
            node.args.append(f"-connect={NOBODY}")
            node.restart()
        self.link(self.nodes)
        self.net.wait_for_sync([self.net.controller, *self.net.masternodes])
        self.net.produce(3)

    def link(self, part):
        for node in part[1:]:
            node.addnode(f"127.0.0.1:{part[0].port}", "onetry")

    def split(self):
        """Two to four parts, each linked within itself."""
        nodes = self.random.sample(self.nodes, len(self.nodes))
        ends = sorted(self.random.sample(range(1, len(nodes)), self.random.choice([1, 1, 2, 3])))
        parts = [nodes[begin:end] for begin, end in zip([0, *ends], [*ends, len(nodes)])]
        for node in nodes:
            node.setnetworkactive(False)
            wait_until(lambda: not node.getpeerinfo(), "the separation")
        for node in nodes:
            node.setnetworkactive(True)
        for part in parts:
            self.link(part)
        return parts

    def disturb(self, part):
        """Gives a node and its block that its owner has called invalid, if he has."""
        node = self.random.choice(part)
        event = self.random.choice(["restart", "kill", "reindex", "invalidate"])
        print(f"  {event} {node.datadir.name}")
        if event == "invalidate":
            block = node.getblockhash(node.getblockcount() - self.random.randrange(12))
            node.invalidateblock(block)
            return [(node, block)]
        if event == "kill":
            node.kill()
        else:
            node.stop()
        node.start(*["-reindex"] * (event == "reindex"))
        self.link(part)
        return []

    def wait_for_one_chain(self):
        for slot in range(SLOTS_TO_HEAL):
            self.net.advance(SLOT)
            time.sleep(0.4)
            if len({node.getbestblockhash() for node in self.nodes}) == 1:
                return slot
        self.fail(f"apart: {[(node.datadir.name, node.getchaintips()) for node in self.nodes]}")

    def test_random_splits(self):
        for number in range(ROUNDS):
            parts = self.split()
            slots = self.random.choice([5, 15, 30, 60, 140])
            print(f"round {number}: parts of {[len(part) for part in parts]} for {slots} slots")
            invalidated = []
            for _ in range(slots):
                if self.random.random() < 0.03:
                    invalidated += self.disturb(self.random.choice(parts))
                self.net.advance(SLOT if self.random.random() < 0.95 else 650)
                time.sleep(0.15)
            for node, block in invalidated:
                node.reconsiderblock(block)
            tips = {node.getbestblockhash() for node in self.nodes}
            self.link(self.nodes)
            print(f"  {len(tips)} tips; one chain after {self.wait_for_one_chain()} slots")


if __name__ == "__main__":
    sys.stdout.reconfigure(line_buffering=True)
    print(f"seed {SEED}")
    del sys.argv[1:]
    framework.main()
