"""Keys that move between the wallets of real nodes, and the search for their payments."""
import copy
import os
import shutil
import threading

import framework
from framework import wait_until


class KeysTest(framework.NodeTest):
    def rich_node(self):
        node = self.node()
        node.start()
        node.generate(110)
        self.assertGreater(node.getbalance(), 0)
        return node

    def follower(self, node):
        """A node with the same chain and a wallet of its own."""
        other = self.node(f"-addnode=127.0.0.1:{node.port}")
        other.start()
        wait_until(lambda: other.getbestblockhash() == node.getbestblockhash(), "the chain")
        self.assertEqual(other.getbalance(), 0)
        return other

    def test_a_dump_gives_another_wallet_everything(self):
        node = self.rich_node()
        address = node.getnewaddress("rent & more")
        node.sendtoaddress(address, 1.5)
        node.generate(1)
        other = self.follower(node)
        dump = str(self.root / "keys")
        node.dumpwallet(dump)
        node.dumpwallet(dump)  # as each night
        self.assertEqual(os.stat(dump).st_mode & 0o777, 0o600)
        other.importwallet(dump)
        self.assertEqual(other.getbalance(), node.getbalance())
        self.assertEqual(other.getaccount(address), "rent & more")

        secret = node.dumpprivkey(address)
        other.restart()
        self.assertEqual(other.getbalance(), node.getbalance())
        self.assertEqual(other.dumpprivkey(address), secret)
        for running in (node, other):
            self.assertNotIn(secret, running.log())

    def test_one_backup_outlives_several_disks(self):
        payer = self.rich_node()
        for option, locked in (("-usehd=0", False), ("-usehd=0", True), ("-usehd", True)):
            with self.subTest(option, locked=locked):
                backup = self.root / f"backup{option}{locked}"
                balance = 0
                for payments in (1, 7, 0):
                    shop = self.node("-keypool=20", option, f"-addnode=127.0.0.1:{payer.port}")
                    shop.chaindir.mkdir(parents=True)
                    if backup.exists():
                        shutil.copy(backup, shop.chaindir / "wallet.dat")
                    shop.start()
                    wait_until(lambda: shop.getbestblockhash() == payer.getbestblockhash(), "blocks")
                    self.assertEqual(shop.getbalance(), balance)
                    if not backup.exists():
                        if locked:
                            shop.encryptwallet("secret")
                            shop.wait()
                            shop.start()
                        shop.backupwallet(str(backup))
                    for _ in range(payments):
                        payer.sendtoaddress(shop.getnewaddress(), 1)
                    payer.generate(1)
                    balance += payments
                    shop.stop()

    def test_words_lead_beyond_the_addresses_that_others_may_hold(self):
        payer = self.rich_node()
        words, given = [], set()
        for paid in ([], [0, 7], []):
            shop = self.node("-usehd", "-keypool=200", f"-addnode=127.0.0.1:{payer.port}")
            shop.start(*words)
            words = ["-mnemonic=" + shop.dumphdinfo()["mnemonic"]]
            wait_until(lambda: shop.getbestblockhash() == payer.getbestblockhash(), "the blocks")
            new = [shop.getnewaddress() for _ in range(12)]
            self.assertFalse(given & set(new))
            given.update(new)
            for i in paid:
                payer.sendtoaddress(new[i], 1)
            payer.generate(1)
            shop.stop()

    def test_a_search_that_breaks_off_goes_on_at_the_next_start(self):
        node = self.rich_node()
        address = node.getnewaddress()
        node.sendtoaddress(address, 1.5)
        node.generate(1)
        secret = node.dumpprivkey(address)
        for end in (framework.Node.stop, framework.Node.kill):
            with self.subTest(end.__name__):
                other = self.follower(node)
                other.restart()  # its wallet knows all blocks
                blocks = other.chaindir / "blocks" / "blk00000.dat"
                sound = blocks.read_bytes()
                middle = len(sound.rstrip(b"\0")) // 2
                with open(blocks, "r+b") as file:
                    file.seek(middle)
                    file.write(bytes(500))
                self.assertRPCError(-4, "A block cannot be read", other.importprivkey, secret)
                self.assertEqual(other.getbalance(), 0)
                end(other)
                blocks.write_bytes(sound)
                other.start()
                self.assertEqual(other.getbalance(), 1.5)

    def test_a_long_refill_leaves_the_wallet_to_others_and_ends_with_the_node(self):
        node = self.node("-usehd")
        node.start()
        self.assertRPCError(-8, "expected valid size", node.keypoolrefill, 2**31 - 1)
        other = copy.copy(node)
        other.connection = None
        errors = []

        def refill():
            try:
                other.keypoolrefill(1000000)
            except framework.RPCError as error:
                errors.append(error.message)

        refilling = threading.Thread(target=refill)
        refilling.start()
        wait_until(lambda: node.getwalletinfo()["keypoolsize"] > 200, "some keys")
        self.assertTrue(node.getnewaddress())
        node.stop()
        refilling.join()
        other.disconnect()
        self.assertEqual(errors, ["Shutting down"])


if __name__ == "__main__":
    framework.main()
