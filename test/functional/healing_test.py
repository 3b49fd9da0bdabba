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

    def let_slots_pass(self, net, seconds):
        """Each part produces by itself, so nobody can be waited for."""
        until = net.time + seconds
        while net.time < until:
            net.advance(SLOT)
            time.sleep(0.4)

    def test_halves(self):
        net = MasternodeNetwork(self)
        controller, bridge = net.controller, net.add_node(start=False)
        for node in net.masternodes[1::2]:
            self.connect_to(node, bridge.port)
        net.bring_to(Stage.PRODUCING)
        # From here on a loop starts with a block that lies below the fork.
        net.produce(20)

        # The bridge alone links the halves, and from now on only when it is told to.
        self.connect_to(bridge, 1)
        bridge.restart()
        wait_until(lambda: len(bridge.getpeerinfo()) == 3, "its half")
        common = controller.getblockcount()
        self.let_slots_pass(net, 900)
        heights = [node.getblockcount() for node in (controller, bridge)]
        self.assertNotEqual(controller.getblockhash(common + 1), bridge.getblockhash(common + 1))
        for height in heights:
            self.assertGreater(height, common + 9)
            self.assertLessEqual(height, common + 18)

        bridge.addnode(f"127.0.0.1:{controller.port}", "onetry")
        self.let_slots_pass(net, 60)
        net.wait_for_tip()
        net.produce(10)
        self.expect_nobody_charged(net)


if __name__ == "__main__":
    framework.main()
