"""Parts of a network that lose sight of each other, and meet again."""
import time

import framework
from framework import wait_until
from masternode_network import SLOT, MasternodeNetwork, Stage


class HealingTest(framework.NodeTest):
    def expect_nobody_charged(self, net):
        """But for those who ask for the list twice in their synchronisation."""
        for node in net.nodes:
            for line in node.log().splitlines():
                if "Misbehaving" in line:
                    before, after = line[line.rindex("(") + 1:line.rindex(")")].split(" -> ")
                    self.assertEqual(int(after) - int(before), 20, line)

    def connect_to(self, node, port):
        node.args = [arg for arg in node.args if not arg.startswith("-connect=")]
        node.args.append(f"-connect=127.0.0.1:{port}")

    def let_slots_pass(self, net, parts, seconds):
        """Each part produces by itself. The first node of a part tells whose turn it is there."""
        until = net.time + seconds
        while net.time < until:
            due = [part for part in parts if net.producer_at(net.time + SLOT, part[0]) in part]
            net.advance(SLOT)
            for part in due:
                wait_until(lambda: net.tip(part[0])["time"] == net.time,
                           f"the block of {net.time} on {part[0].datadir.name}", step=0.005)
                wait_until(lambda: self.agree(part), "the tip", step=0.005)

    def agree(self, nodes):
        return len({node.getbestblockhash() for node in nodes}) == 1

    def wait_for_one_chain(self, net):
        """Of two tips at one height each node keeps its first, until the next block decides."""
        def has_healed():
            net.advance(SLOT)
            time.sleep(0.4)
            return self.agree(net.nodes)

        wait_until(has_healed, "one chain")

    def split(self, far, masternodes=6):
        """Cuts some masternodes off from the others. The bridge alone links them, when it is told to.

        Gives the network, the bridge and the two parts.
        """
        # The others see only the last blocks come.
        net = MasternodeNetwork(self, masternodes, blocks=150)
        bridge = net.add_node(start=False)
        far = [net.masternodes[number] for number in far]
        for node in far:
            self.connect_to(node, bridge.port)
        net.bring_to(Stage.PRODUCING)
        # From here on a loop starts with a block that lies below the fork.
        net.produce(20)
        self.connect_to(bridge, 1)
        bridge.restart()
        wait_until(lambda: len(bridge.getpeerinfo()) == len(far), "its part of the network")
        near = [node for node in net.nodes if node not in (bridge, *far)]
        return net, bridge, near, [*far, bridge]

    def test_a_quarter_of_an_hour(self):
        net, bridge, near, far = self.split([1, 3, 5])
        common = bridge.getblockcount()
        self.let_slots_pass(net, [near, far], 900)
        self.assertNotEqual(net.controller.getblockhash(common + 1),
                            bridge.getblockhash(common + 1))
        for node in (net.controller, bridge):
            self.assertGreater(node.getblockcount(), common + 9)
        bridge.addnode(f"127.0.0.1:{net.controller.port}", "onetry")
        self.wait_for_one_chain(net)
        net.produce(10)
        self.expect_nobody_charged(net)

    def test_many_loops(self):
        """The part with more masternodes wins, though two of them fail and it gets lower."""
        net, bridge, near, far = self.split([1, 3, 5, 6], masternodes=7)
        common = bridge.getblockcount()
        self.let_slots_pass(net, [near, far], 900)
        first = bridge.getblockhash(common + 1)
        for node in far[:2]:
            node.stop()
        alive = far[2:]
        self.let_slots_pass(net, [near, alive], 2700)
        self.assertGreater(bridge.getblockcount(), common + 18)
        self.assertGreater(net.controller.getblockcount(), bridge.getblockcount() + 5)
        bridge.addnode(f"127.0.0.1:{net.controller.port}", "onetry")

        def has_healed():
            net.advance(SLOT)
            time.sleep(0.4)
            return self.agree([*near, *alive])

        wait_until(has_healed, "one chain")
        self.assertEqual(net.controller.getblockhash(common + 1), first)
        self.expect_nobody_charged(net)

    # --- A masternode whose owner makes other blocks than he should ---

    def cheat(self, cheat, fork, times):
        """His blocks of those times on top of a height, in hexadecimal."""
        cheat.mnsync("reset")  # so it signs nothing by itself
        if cheat.getblockcount() > fork:
            cheat.invalidateblock(cheat.getblockhash(fork + 1))
        blocks = [cheat.cheat(seconds) for seconds in times]
        self.assertEqual(cheat.getblockcount(), fork + len(blocks))
        return blocks

    def wait_for_agreement(self, net, nodes, minutes):
        """Until they have one chain, and keep it."""
        agreed = 0
        for _ in range(minutes * 60 // SLOT):
            net.advance(SLOT)
            time.sleep(0.3)
            agreed = agreed + 1 if self.agree(nodes) else 0
            if agreed == 5:
                return
        self.fail("the network is apart")

    def test_a_node_that_was_away(self):
        """One masternode's blocks neither show confirmations nor keep it from the network."""
        net = MasternodeNetwork(self)
        away = net.add_node(start=False)
        net.bring_to(Stage.PRODUCING)
        net.produce(50)
        cheat = net.masternodes[0]
        net.cut_off(away)
        net.cut_off(cheat)
        fork, before = away.getblockcount(), net.tip()["time"]
        net.produce(28)
        for block in self.cheat(cheat, fork, range(before + 28, before + 20 * 28, 28)):
            away.takeblock(block)
        self.assertEqual(away.getblockcount(), fork)
        net.reconnect(away)
        net.wait_for_tip()
        self.expect_nobody_charged(net)

    def test_two_chains_into_a_gap(self):
        """After a standstill one masternode gives each half of the network its own blocks."""
        net = MasternodeNetwork(self, masternodes=7).bring_to(Stage.PRODUCING)
        net.produce(50)
        cheat, *honest = net.masternodes
        honest.insert(0, net.controller)
        net.cut_off(cheat)
        fork, before = cheat.getblockcount(), net.tip()["time"]
        for node in reversed(honest):
            node.stop()
        net.advance(960)
        chains = [self.cheat(cheat, fork, range(before + step, before + 23 * step + 1, step))
                  for step in (28, 29)]
        for node in honest:
            node.start()
        for number, node in enumerate(honest):
            for block in chains[number % 2]:
                node.takeblock(block)
        self.wait_for_agreement(net, honest, 40)

    def test_a_first_download(self):
        """A lower chain on the last mined block, which is there first."""
        net = MasternodeNetwork(self).bring_to(Stage.PRODUCING)
        net.produce(65)
        cheat, fork = net.masternodes[0], net.first_produced - 1
        net.cut_off(cheat)
        before = cheat.getblockheader(cheat.getblockhash(fork))["time"]
        self.cheat(cheat, fork, range(before + 28, before + 21 * 28, 28))
        while not cheat.mnsync("status")["IsSynced"]:  # else it takes no connection
            cheat.mnsync("next")
        cheat.setnetworkactive(True)
        new = net.add_node(start=False)
        self.connect_to(new, cheat.port)
        new.start()

        def has_his_blocks():
            if not new.getpeerinfo():  # the clock stands still, so it does not try again by itself
                new.addnode(f"127.0.0.1:{cheat.port}", "onetry")
            return new.getblockcount() >= fork + 20  # he may go on

        wait_until(has_his_blocks, "his blocks", step=0.5)
        new.addnode(f"127.0.0.1:{net.controller.port}", "onetry")
        # His list holds nobody else until the others have pinged again.
        self.wait_for_agreement(net, [new, net.controller], 30)


if __name__ == "__main__":
    framework.main()
