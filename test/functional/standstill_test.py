"""Producers that fail, a chain that stands still, and nodes that have missed blocks."""
import framework
from masternode_network import PING, SLOT, MasternodeNetwork, Stage

OFFICIAL = {0, 1, 2}


class StandstillTest(framework.NodeTest):
    def expect_same_loop(self, net):
        for node in net.running():
            self.assertEqual(net.loop(node), net.loop())
        return net.loop()

    def test_timeouts(self):
        net = MasternodeNetwork(self).bring_to(Stage.PRODUCING)
        controller = net.controller
        net.produce(1)

        # A stopped masternode's slot is skipped.
        idle = net.seat_at(net.time + SLOT)
        idle.stop()
        before = net.time
        net.produce()
        self.assertEqual(net.tip()["time"], before + 2 * SLOT)
        idle.start()
        net.wait_for_tip()
        net.wait_for_sync()
        net.produce(207 - controller.getblockcount())
        self.assertEqual(net.loop(idle), net.loop())

        # The clock jumps over 600 s of slots, which is the same as if no producer had used them.
        for seconds, timeouts in ((630, 1), (1800, 3)):
            height = controller.getblockcount()
            net.advance(seconds)
            net.wait_for_all(lambda node: node.getblockcount() == height + 1, "the rescue")
            rescue = self.expect_same_loop(net)
            self.assertEqual((rescue.height, rescue.timeouts), (height, timeouts))
            self.assertEqual(set(rescue.seats), OFFICIAL if timeouts == 3 else set(range(6)))
            # All ping after a jump. One on its way during the next would show the controller an
            # earlier time, and the spork would be signed at that.
            net.wait_for_all(
                lambda node: set(node.masternodelist("lastseen").values()) == {net.time},
                "the pings")
            net.produce(2)
        net.produce(216 - controller.getblockcount())
        self.assertEqual(len(self.expect_same_loop(net).seats), 6)

        # Two official seats from this height on: at once, and in the following loops.
        net.produce()
        self.assertIn("greater than the total", controller.spork("SPORK_6_JPOS_ENABLED", 2174))
        net.spork("SPORK_6_JPOS_ENABLED", 2172)
        for height in (217, 225):
            net.produce(height - controller.getblockcount())
            net.wait_for_all(lambda node: net.loop(node).height == height, "the spork's loop")
            seats = self.expect_same_loop(net).seats
            self.assertLess(set(seats[:2]), OFFICIAL)
            self.assertCountEqual(seats[2:], [3, 4, 5])
        net.produce(2)
        net.expect_nobody_charged()

    def test_everybody_restarts(self):
        """As for an upgrade, within one loop: no slot is lost after it."""
        net = MasternodeNetwork(self).bring_to(Stage.PRODUCING)
        net.produce(20)
        before = net.loop()
        for node in net.masternodes:
            node.restart()
        net.wait_for_sync()
        start = net.time
        net.produce(3)
        self.assertEqual(net.time, start + 3 * SLOT)
        self.assertEqual(self.expect_same_loop(net), before)

        # Nor does it matter who has seen a standstill.
        net.masternodes[0].stop()
        net.time += 630  # the clocks jump over it with the next block's slot
        net.produce()
        net.masternodes[0].start()
        net.wait_for_sync()
        net.produce()
        self.assertEqual(self.expect_same_loop(net).timeouts, 1)

    def test_everybody_was_away(self):
        """They come back without their owners."""
        net = MasternodeNetwork(self).bring_to(Stage.PRODUCING)
        controller = net.controller
        net.produce(2)
        height = controller.getblockcount()
        for node in reversed(net.nodes):
            node.stop()
        net.advance(7 * 3600)
        for node in net.nodes:
            node.start()
        net.wait_for_sync()
        net.wait_for_all(
            lambda node: node.masternode("status")["status"] == "Masternode successfully started",
            "the masternode's start", net.masternodes)
        net.advance(PING)
        net.wait_for_state("ENABLED")

        def has_gone_on():
            net.advance(SLOT)
            return all(node.getblockcount() > height for node in net.nodes)

        framework.wait_until(has_gone_on, "new blocks", step=0.5)

    def test_catching_up(self):
        net = MasternodeNetwork(self)
        cut, stopped = net.add_node(start=False), net.add_node(start=False)
        net.bring_to(Stage.PRODUCING)
        controller = net.controller
        net.produce(2)

        # Too short for a timeout: the blocks of the next loop are judged when their time has come.
        net.cut_off(cut)
        net.produce(12)
        net.reconnect(cut)
        net.wait_for_tip()
        self.assertEqual(net.loop(cut), net.loop())

        net.cut_off(cut)
        stopped.stop()
        net.spork("SPORK_5_QUICKLOCK_MAX_VALUE", 77)
        net.produce(40)
        net.wait_for_all(lambda node: net.loop(node).timeouts == 2, "the reselection", [cut])
        net.reconnect(cut)
        stopped.start()
        net.wait_for_tip()
        late = net.add_node()
        net.wait_for_all(lambda node: node.spork("show")["SPORK_5_QUICKLOCK_MAX_VALUE"] == 77,
                         "the spork", [cut, stopped, late])

        # All of them judge the producers again from the next loop on.
        net.produce(9)
        for node in (cut, stopped, late):
            self.assertEqual(net.loop(node), net.loop())
        net.expect_nobody_charged()

        # No node is left that could tell it of the spork.
        controller.stop()
        late.restart()
        self.assertEqual(late.spork("show")["SPORK_5_QUICKLOCK_MAX_VALUE"], 77)

    def test_nobody_can_produce_at_the_switch(self):
        """The founder's way out: a release on which mining goes on."""
        net = MasternodeNetwork(self, masternodes=3, official=0).bring_to(Stage.SYNCED)
        controller = net.controller
        net.mine(net.first_produced - 1 - controller.getblockcount())
        self.assertRPCError(-32, "JPOS does not support mining", controller.generate, 1)
        net.advance(1800)
        for node in net.running():
            node.env["KOVA_TEST_DELAY"] = "90"
            node.restart()
        net.first_produced += 90
        net.wait_for_sync()
        net.bring_to(Stage.PRODUCING)
        net.produce(10)
        net.wait_for_tip()


if __name__ == "__main__":
    framework.main()
