"""Money in the wallet of a real node: mined, paid, and still there after every kind of end."""
import time
from decimal import Decimal

import framework
from framework import wait_until

KEY = "02" + "79be667ef9dcbbac55a06295ce870b07029bfcdb2dce28d959f2815b16f81798"


class WalletTest(framework.NodeTest):
    def rich_node(self):
        """A node that can spend one coin of its own."""
        node = self.node()
        node.start()
        node.generate(101)
        self.assertGreater(node.getbalance(), 0)
        return node

    def test_pay_another_wallet(self):
        payer = self.rich_node()
        payee = self.node(f"-addnode=127.0.0.1:{payer.port}")
        payee.start()
        wait_until(lambda: payee.getblockcount() == 101, "the chain")
        txid = payer.sendtoaddress(payee.getnewaddress("shop"), 1.5, "rent")
        wait_until(lambda: payee.getunconfirmedbalance() == 1.5, "the payment")
        payer.generate(1)
        wait_until(lambda: payee.getbalance() == 1.5, "the block")
        received = payee.gettransaction(txid)
        self.assertEqual((received["amount"], received["confirmations"]), (1.5, 1))
        self.assertNotIn("comment", received)

    def test_payments_survive_a_restart(self):
        node = self.rich_node()
        before = Decimal(str(node.getbalance()))
        stranger = node.createmultisig(1, [KEY])["address"]
        txid = node.sendtoaddress(stranger, 1.5, "rent")
        self.assertEqual(node.getrawmempool(), [txid])
        payment = node.gettransaction(txid)
        self.assertEqual((payment["amount"], payment["comment"]), (-1.5, "rent"))
        node.generate(1)
        self.assertEqual(node.getrawmempool(), [])

        state = node.getbestblockhash(), node.getbalance(), node.getwalletinfo()["txcount"]
        spent = Decimal("1.5") - Decimal(str(payment["fee"]))
        # The block also made the second coin mature.
        self.assertEqual(Decimal(str(state[1])), 2 * before - spent)
        node.call("stop")
        self.assertEqual(node.wait(), 0)
        node.start()
        self.assertEqual((node.getbestblockhash(), node.getbalance(),
                          node.getwalletinfo()["txcount"]), state)
        self.assertEqual(node.gettransaction(txid)["confirmations"], 1)

    def test_a_kill_between_payment_and_block(self):
        node = self.rich_node()
        node.restart()
        # These blocks are lost with the kill: the chain has to catch up with the wallet.
        node.generate(2)
        address = node.getnewaddress("savings")
        sent = node.sendtoaddress(address, 2)
        node.kill()

        node.start()
        self.assertEqual(node.getaccount(address), "savings")
        self.assertEqual(node.gettransaction(sent)["confirmations"], 0)
        node.generate(4)
        self.assertGreater(node.gettransaction(sent)["confirmations"], 0)
        self.assertEqual(node.getreceivedbyaddress(address), 2)
        self.assertEqual(node.getunconfirmedbalance(), 0)

    def test_every_command(self):
        node = self.rich_node()
        node.generate(1)  # a second old coin: Quicklock takes no fresh change
        mine = node.getnewaddress("mine")
        txid = node.sendtoaddress(mine, 1)
        raw = node.createrawtransaction([], {mine: 1})
        good = {
            "abandontransaction": None,  # not while the transaction waits in the pool
            "addmultisigaddress": [1, [mine], "mine"],
            "backupwallet": [str(node.datadir)],
            "freezeunspent": [True, [{"txid": txid, "vout": 0}]],
            "fundrawtransaction": [raw],
            "getaccount": [mine],
            "getaccountaddress": ["mine"],
            "getaddressesbyaccount": ["mine"],
            "getbalance": ["*", 1, True, True],
            "getlockedtxinfo": [txid, mine],
            "getnewaddress": ["mine"],
            "getrawchangeaddress": [],
            "getreceivedbyaccount": ["mine", 0, True],
            "getreceivedbyaddress": [mine, 0, True],
            "gettransaction": [txid, True],
            "getunconfirmedbalance": [],
            "getwalletinfo": [],
            "keypoolrefill": [7],
            "listaccounts": [0, True, True],
            "listaddressgroupings": [],
            "listfrozenunspent": [],
            "listreceivedbyaccount": [0, True, True, True],
            "listreceivedbyaddress": [0, True, True, True],
            "listsinceblock": [node.getbestblockhash(), 6, True],
            "listtransactions": ["*", 5, 0, True],
            "listunspent": [0, 999, [mine]],
            "move": ["mine", "", 0.1, 1, "back"],
            "quicklocktoaddress": [mine, 0.1, "for", "whom", True],
            "resendwallettransactions": [],
            "sendfrom": ["", mine, 0.1, 1, True, "for", "whom"],
            "sendmany": ["", {mine: 0.1}, 1, True, "for", [mine], False, False],
            "sendmanywithlock": [[{"kovaaddress": mine, "amount": 0.1, "month": 3}]],
            "sendtoaddress": [mine, "0.1", "for", "whom", True, False, False],
            "sendwithlock": [mine, 0.1, 3],
            "setaccount": [mine, "yours"],
            "settxfee": [0.0001],
            "signmessage": [mine, "hello"],
        }
        for method, params in good.items():
            with self.subTest(method):
                self.assertTrue(node.help(method).startswith(method))
                if params is not None:
                    node.call(method, *params)
                if method not in ("listaddressgroupings", "listsinceblock"):
                    self.assertRPCError(-1, method, getattr(node, method), *range(9))
        self.assertRPCError(-5, "not eligible", node.abandontransaction, txid)

    def test_without_a_wallet(self):
        node = self.node("-disablewallet")
        node.start()
        self.assertRPCError(-32601, "Method not found (disabled)", node.getbalance)
        self.assertNotIn("getbalance", node.help())

    def test_every_notification_runs(self):
        """Whatever other commands do, and also when the node ends first."""
        heard, gate = self.root / "heard", self.root / "gate"
        wait = f"while [ -d '{self.root}' -a ! -e '{gate}' ]; do sleep 0.2; done"
        node = self.node(f"-walletnotify=echo '%s' >> '{heard}'; {wait}", f"-blocknotify={wait}")
        heard.touch()
        node.start()
        node.generate(20)
        wait_until(lambda: len(heard.read_text().split()) >= 8, "the first commands")
        mined = {entry["txid"] for entry in node.listtransactions("*", 99)}
        node.stop()
        gate.touch()
        wait_until(lambda: set(heard.read_text().split()) == mined, "all commands")

    def test_change_of_a_funded_payment_has_an_address_of_its_own(self):
        node = self.rich_node()
        funded = node.fundrawtransaction(node.createrawtransaction([], {node.getnewaddress(): 2}))
        change = node.decoderawtransaction(funded["hex"])["vout"][funded["changepos"]]
        self.assertNotIn(node.getnewaddress(), change["scriptPubKey"]["addresses"])

    def test_funding_pays_for_a_payload(self):
        node = self.node(program=framework.KOVAD_LOWHEIGHTS)
        node.start()
        node.generate(130)
        plain = node.createrawtransaction([], {node.getnewaddress(): 2})

        def carrying(size):
            payload = b"\xfd" + size.to_bytes(2, "little") + b"kova".ljust(size, b"z")
            return plain.replace(b"\x04kova".hex(), payload.hex())

        funded = node.fundrawtransaction(carrying(1000))
        txid = node.sendrawtransaction(node.signrawtransaction(funded["hex"])["hex"])
        self.assertEqual(node.gettransaction(txid)["fee"], -funded["fee"])
        self.assertRPCError(-32603, "too large", node.fundrawtransaction, carrying(3001))

    def test_payments_since_a_block_that_was_replaced(self):
        node = self.rich_node()
        [noted] = node.generate(1)
        node.invalidateblock(noted)
        paid = node.sendtoaddress(node.getnewaddress(), 1)
        node.generate(2)
        self.assertIn(paid, [entry["txid"] for entry in node.listsinceblock(noted)["transactions"]])

    def test_a_payment_that_nobody_mines_can_be_given_up(self):
        """The error names the way, and the way leads out."""
        node = self.rich_node()
        stuck = node.sendtoaddress(node.getnewaddress(), 1)
        behind = node.sendtoaddress(node.getnewaddress(), 2)
        self.assertRPCError(-5, "-walletbroadcast=0", node.abandontransaction, stuck)
        node.restart("-walletbroadcast=0")
        node.abandontransaction(stuck)
        node.restart()
        self.assertEqual(node.getrawmempool(), [])
        for txid in stuck, behind:
            self.assertTrue(node.gettransaction(txid)["details"][0]["abandoned"])
        node.generate(1)
        self.assertIn(node.sendtoaddress(node.getnewaddress(), 2), node.getrawmempool())

    def test_a_payment_that_expired_is_offered_again(self):
        node = self.rich_node()
        node.generate(1)
        first = node.sendtoaddress(node.getnewaddress(), 1)
        second = node.signrawtransaction(node.createrawtransaction(
            [coin := node.listunspent()[0]],
            {node.getnewaddress(): round(coin["amount"] - 0.001, 8)}))["hex"]
        node.setmocktime(int(time.time()) + 73 * 3600)
        node.sendrawtransaction(second)
        self.assertNotIn(first, node.getrawmempool())
        self.assertIn(first, node.resendwallettransactions())


if __name__ == "__main__":
    framework.main()
