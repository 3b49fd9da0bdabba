"""An encrypted wallet on a real node: it pays only while it is unlocked, and starts locked."""
import unittest

import framework
from framework import wait_until

SECRET = "correct horse battery staple"


class EncryptionTest(framework.NodeTest):
    def encrypted_node(self, *args):
        """A node whose locked wallet holds one coin to spend."""
        node = self.node(*args)
        node.start()
        node.generate(101)
        self.assertIn("Wallet encrypted", node.encryptwallet(SECRET))
        self.assertEqual(node.wait(), 0)
        node.start()
        node.generate(2)  # until then it would send nothing anyway
        return node

    def assertLocked(self, node):
        self.assertEqual(node.getwalletinfo()["unlocked_until"], 0)
        self.assertRPCError(-13, "passphrase", node.signmessage, node.getnewaddress(), "me")

    def test_unlock_for_a_time(self):
        node = self.encrypted_node("-debug=1")
        self.assertLocked(node)
        self.assertRPCError(-14, "incorrect", node.walletpassphrase, "wrong", 2)
        node.walletpassphrase(SECRET, 1000)
        paid = node.sendtoaddress(node.getnewaddress("shop"), 1)
        node.walletlock()
        node.walletpassphrase(SECRET, 1)
        wait_until(lambda: node.getwalletinfo()["unlocked_until"] == 0, "the lock")
        self.assertLocked(node)

        node.walletpassphrase(SECRET, 2**62)
        addresses = [node.getnewaddress("many") for _ in range(3)]
        many = node.sendmany("", {address: i + 1 for i, address in enumerate(addresses)})
        node.generate(1)
        self.assertEqual([node.gettransaction(txid)["confirmations"] for txid in (paid, many)],
                         [1, 1])
        self.assertEqual([(entry["account"], entry["amount"])
                          for entry in node.listreceivedbyaccount()], [("many", 6), ("shop", 1)])

        # A stop does not wait until the wallet locks itself.
        node.call("stop")
        self.assertEqual(node.wait(), 0)
        node.start()
        self.assertLocked(node)
        self.assertEqual(node.getreceivedbyaccount("many"), 6)
        self.assertEqual(framework.files_with(node.datadir, SECRET.encode()), [])

    @unittest.skipIf(framework.SANITIZED, "a sanitizer takes terabytes of addresses")
    def test_a_locked_node_keeps_none_of_the_secrets_that_it_told(self):
        node = self.encrypted_node("-usehd")
        node.walletpassphrase(SECRET, 1000)
        words = node.dumphdinfo()["mnemonic"].split()
        key = node.dumpprivkey(node.getnewaddress())
        node.walletlock()
        memory = node.writable_memory()
        pairs = [f"{first} {second}" for first, second in zip(words, words[1:])]
        self.assertEqual([text for text in [key, *pairs] if text.encode() in memory], [])

    def test_an_unlock_that_meets_the_last_relock_stands(self):
        node = self.encrypted_node()
        for _ in range(10):
            node.walletpassphrase(SECRET, 0, True)
            node.walletpassphrase(SECRET, 100)
            node.sendtoaddress(node.getnewaddress(), 0.1)
            node.walletlock()
            self.assertLocked(node)

    def test_copies_from_before_stay_with_their_owner(self):
        """The passphrase may be another one than he meant."""
        node = self.node("-usehd", "-createwalletbackups=5")
        node.start()
        address = node.getnewaddress()
        backups = node.chaindir / "backups"
        [copy] = backups.iterdir()
        reply = node.encryptwallet("correct hrose")
        self.assertEqual(node.wait(), 0)
        self.assertIn(f"open without the passphrase, also those in {backups} and", reply)
        copy.replace(node.chaindir / "wallet.dat")
        node.start()
        self.assertTrue(node.dumpprivkey(address))


if __name__ == "__main__":
    framework.main()
