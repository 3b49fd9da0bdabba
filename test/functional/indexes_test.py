"""The optional indexes hold the whole chain or nothing, however their options change."""
import framework

INDEXES = ("-addressindex", "-spentindex", "-timestampindex")


class IndexesTest(framework.NodeTest):
    def test_options_that_change(self):
        node = self.node()
        node.start()
        node.generate(101)
        address = node.getnewaddress()
        addresses = {"addresses": [address]}
        payment = node.sendtoaddress(address, 1.5)
        node.generate(1)
        source = node.getrawtransaction(payment, 1)["vin"][0]
        spent = {"txid": source["txid"], "index": source["vout"]}

        def expect(payments):
            self.assertEqual(len(node.getblockhashes(2 ** 31 - 1, 0)), node.getblockcount())
            self.assertEqual(node.getspentinfo(spent)["txid"], payment)
            self.assertEqual(node.getaddressbalance(addresses)["balance"], payments * 150000000)
            self.assertEqual(len(node.getaddressutxos(addresses)), payments)

        def expect_none():
            for method, *params in (("getaddressbalance", addresses), ("getspentinfo", spent),
                                    ("getblockhashes", 2 ** 31 - 1, 0)):
                with self.assertRaises(framework.RPCError, msg=method):
                    node.call(method, *params)

        # The blocks so far are in none of them.
        node.restart(*INDEXES)
        expect_none()
        node.restart("-reindex-chainstate", *INDEXES)
        framework.wait_until(lambda: node.getblockcount() == 102, "the chain")
        expect(1)

        # The indexes with which the data was made stay on without the options.
        node.restart()
        node.generate(1)
        node.sendtoaddress(address, 1.5)
        node.generate(1)
        expect(2)
        node.restart("-reindex-chainstate")
        framework.wait_until(lambda: node.getblockcount() == 104, "the chain")
        expect_none()
        node.generate(1)
        node.restart("-reindex-chainstate", *INDEXES)
        framework.wait_until(lambda: node.getblockcount() == 105, "the chain")
        expect(2)


if __name__ == "__main__":
    framework.main()
