"""An encrypted wallet on a real node: it pays only while it is unlocked, and starts locked."""
import tarfile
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

    def test_no_automatic_backup_keeps_the_keys_in_the_clear(self):
        words = " ".join(["abandon"] * 11 + ["about"])
        stranger = self.node()
        stranger.start()
        stranger.stop()
        node = self.node("-usehd", "-createwalletbackups=5")
        node.start(f"-mnemonic={words}")
        backups = node.chaindir / "backups"
        foreign = backups / "wallet.dat.2001-01-01-00-00"
        foreign.write_bytes((stranger.chaindir / "wallet.dat").read_bytes())

        def showing_the_words():
            return framework.files_with(node.datadir, words.encode())

        [plain] = set(backups.iterdir()) - {foreign}
        # They hold the only copy of another wallet.
        archives = [backups / "all-my-wallets.tar", node.chaindir / "wallet.all.bak",
                    node.chaindir / "database" / "wallets.tar"]
        for path in archives:
            with tarfile.open(path, "w") as archive:
                archive.add(plain, "wallet.dat")
                archive.add(__file__, "savings.dat")

        self.assertIn(backups, [path.parent for path in showing_the_words()])
        reply = node.encryptwallet(SECRET)
        self.assertEqual(node.wait(), 0)
        self.assertIn("older copies of the wallet file can still spend", reply)
        self.assertEqual(reply.count("was not removed"), 4)
        for path in (foreign, *archives):
            self.assertIn(str(path), reply)
        self.assertEqual(sorted(showing_the_words()), sorted(archives))

        [encrypted] = set(backups.iterdir()) - {foreign, *archives}
        self.assertTrue(foreign.exists())
        encrypted.replace(node.chaindir / "wallet.dat")
        node.start()
        node.walletpassphrase(SECRET, 100)
        self.assertEqual(node.dumphdinfo()["mnemonic"], words)


if __name__ == "__main__":
    framework.main()
