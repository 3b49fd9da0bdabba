"""Parts of a network that lose sight of each other, and meet again."""
import framework
from framework import wait_until
from masternode_network import SLOT, MasternodeNetwork, Stage


class HealingTest(framework.NodeTest):
    def wait_for_one_chain(self, net, nodes=None):
        """Of two tips at one height each node keeps its first, until the next block decides."""
        self.assertTrue(any(net.agree_in_next_slot(nodes or net.nodes) for _ in range(20)))

    def split(self, far, masternodes=6):
        """Cuts some masternodes off from the others. The bridge alone links them, when it is told to.

        Gives the network, the bridge and the two parts.
        """
        # The others see only the last blocks come.
        net = MasternodeNetwork(self, masternodes, blocks=150)
        bridge = net.add_node(start=False)
        far = [net.masternodes[number] for number in far]
        for node in far:
            net.connect_to(node, bridge.port)
        net.bring_to(Stage.PRODUCING)
        # From here on a loop starts with a block that lies below the fork.
        net.produce(20)
        net.connect_to(bridge, 1)
        bridge.restart()
        wait_until(lambda: len(bridge.getpeerinfo()) == len(far), "its part of the network")
        near = [node for node in net.nodes if node not in (bridge, *far)]
        return net, bridge, near, [*far, bridge]

    def test_a_quarter_of_an_hour(self):
        net, bridge, near, far = self.split([1, 3, 5])
        common = bridge.getblockcount()
        net.let_slots_pass([near, far], 900)
        self.assertNotEqual(net.controller.getblockhash(common + 1),
                            bridge.getblockhash(common + 1))
        for node in (net.controller, bridge):
            self.assertGreater(node.getblockcount(), common + 9)
        bridge.addnode(f"127.0.0.1:{net.controller.port}", "onetry")
        self.wait_for_one_chain(net)
        net.produce(10)
        net.expect_nobody_charged()

    def test_many_loops(self):
        """The part with more masternodes wins, though two of them fail and it gets lower."""
        net, bridge, near, far = self.split([1, 3, 5, 6], masternodes=7)
        common = bridge.getblockcount()
        net.let_slots_pass([near, far], 900)
        first = bridge.getblockhash(common + 1)
        for node in far[:2]:
            node.stop()
        alive = far[2:]
        net.let_slots_pass([near, alive], 2700)
        self.assertGreater(bridge.getblockcount(), common + 18)
        # Whose turns the failed ones miss is drawn by lot.
        while net.controller.getblockcount() <= bridge.getblockcount():
            net.let_slots_pass([near, alive], SLOT)
        bridge.addnode(f"127.0.0.1:{net.controller.port}", "onetry")
        self.wait_for_one_chain(net, [*near, *alive])
        self.assertEqual(net.controller.getblockhash(common + 1), first)
        net.expect_nobody_charged()

    def test_a_masternode_that_was_started_meanwhile(self):
        """In the part that loses, so its collateral is confirmed once more, after its start."""
        net, bridge, near, far = self.split([1, 3, 5, 6], masternodes=7)
        controller, old = net.controller, net.collaterals[0]
        txid = controller.sendwithlock(controller.getnewaddress(), 1000, 6)
        index = next(out["n"] for out in controller.getrawtransaction(txid, 1)["vout"]
                     if out["value"] == 1000)
        outpoint = f"{txid}-{index}"
        while controller.gettransaction(txid)["confirmations"] < 5:
            net.let_slots_pass([near, far], SLOT)
        with open(controller.chaindir / "masternode.conf", "a") as conf:
            conf.write(f"late {old.service} {old.key} {txid} {index}\n")
        controller.restart()
        net.wait_for_sync([controller])
        self.assertEqual(controller.masternode("start-alias", "late")["result"], "successful")
        net.let_slots_pass([near, far], 900)
        self.assertIn(outpoint, controller.masternodelist())
        self.assertNotIn(outpoint, bridge.masternodelist())

        bridge.addnode(f"127.0.0.1:{controller.port}", "onetry")
        self.wait_for_one_chain(net)

        def is_listed():
            return all(node.masternodelist().get(outpoint) == "ENABLED" for node in net.nodes)

        self.assertTrue(any(net.produce() and is_listed() for _ in range(40)))
        net.produce(10)

    def test_away_while_all_keys_change(self):
        """A node knows none of the signers, and gets the list although its chain stands still."""
        net = MasternodeNetwork(self, masternodes=4)
        away = net.add_node(start=False)
        net.bring_to(Stage.PRODUCING)
        net.produce(70)
        away.stop()
        net.change_keys(net.masternodes)
        net.produce(20)  # it would follow 50 unknown blocks without the list
        away.start()
        self.wait_for_one_chain(net)

    def test_a_vote_shown_to_each_half(self):
        """One masternode gives each half a block beside its tip, of which the other never hears."""
        net, bridge, near, far = self.split([1, 3, 5], masternodes=7)
        cheat = near.pop()
        net.cut_off(cheat)
        cheat.mnsync("reset")  # so it signs nothing by itself
        common = bridge.getblockcount()
        # From half an hour on blocks vote that came out of turn.
        net.let_slots_pass([near, far], 1900)
        for part in (near, far):
            if cheat.getblockcount() > common:
                cheat.invalidateblock(cheat.getblockhash(common + 1))
            tip = part[0].getblockcount()
            for height in range(common + 1, tip):
                cheat.takeblock(part[0].getblock(part[0].getblockhash(height), False))
            self.assertEqual(cheat.getblockcount(), tip - 1)
            sibling = cheat.cheat(net.tip(part[0])["time"])
            for node in part:
                node.takeblock(sibling)
                self.assertEqual(len(node.getchaintips()), 2)
        bridge.addnode(f"127.0.0.1:{net.controller.port}", "onetry")
        self.wait_for_one_chain(net, [*near, *far])


if __name__ == "__main__":
    framework.main()
