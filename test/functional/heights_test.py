"""The program whose chain reaches every switch height."""
import framework


class HeightsTest(framework.NodeTest):
    def test_mining_ends_where_masternodes_take_over(self):
        node = self.node(program=framework.KOVAD_LOWHEIGHTS)
        node.start()
        node.generate(198)
        with self.assertRaises(framework.RPCError):
            node.generate(1)
        node.restart("-reindex-chainstate")
        framework.wait_until(lambda: node.getblockcount() == 198, "the chain")
        self.assertTrue(node.verifychain(4, 0))


if __name__ == "__main__":
    framework.main()
