"""The wallet's file and its copies outlive crashes, damage and mistakes."""
import fcntl
import os
import shutil
import time

import framework
from framework import wait_until

SECRET = "correct horse battery staple"
BASE58 = "123456789ABCDEFGHJKLMNPQRSTUVWXYZabcdefghijkmnopqrstuvwxyz"


class WalletFileTest(framework.NodeTest):
    def setUp(self):
        super().setUp()
        self.victim = self.node("-createwalletbackups=3")
        self.file = self.victim.chaindir / "wallet.dat"
        self.backups = self.victim.chaindir / "backups"

    def refuse(self, node, message, *args):
        node.launch(*args)
        self.assertEqual(node.wait(), 1)
        self.assertIn(message, node.stderr())

    def replace(self, old, new):
        """Puts bytes of the same length in the place of others."""
        whole = self.file.read_bytes()
        self.assertGreater(whole.count(old), 0)
        self.file.write_bytes(whole.replace(old, new))

    def work(self, payments):
        """Changes many records, old and new ones."""
        for i in range(payments):
            if i % 10 == 0:
                self.victim.generate(1)
            self.victim.sendtoaddress(self.victim.getnewaddress("work"), 0.01)

    def damage(self, *marks):
        """Overwrites the pages that hold one of these."""
        pages = bytearray(self.file.read_bytes())
        for at in range(0, len(pages), 4096):
            if any(mark in pages[at:at + 4096] for mark in marks):
                pages[at:at + 4096] = b"\x5a" * 4096
        self.file.write_bytes(pages)

    def test_a_copy_put_back_after_a_crash_is_as_it_was(self):
        node = self.victim
        node.start()
        node.generate(110)
        copy = self.root / "copy.dat"
        for payments, by_hand in ((3, False), (20, True), (40, False), (9, True)):
            with self.subTest(payments=payments, by_hand=by_hand):
                address = node.getnewaddress("customer")
                if by_hand:
                    node.stop()
                    shutil.copy(self.file, copy)
                    node.start()
                else:
                    node.backupwallet(str(copy))
                node.generate(2)  # until then it would send nothing
                self.work(payments)
                node.sendtoaddress(address, 3)
                node.generate(1)
                node.gettxoutsetinfo()  # stores the chain
                node.generate(payments)  # is in the logs only
                node.kill()
                shutil.copy(copy, self.file)
                node.start()
                self.assertNotIn("corrupt", node.stderr())
                self.assertNotIn("Error", node.stderr())
                self.assertEqual(node.getreceivedbyaddress(address), 3)
                self.assertTrue(node.dumpprivkey(address))
        node.stop()
        newest = max(self.backups.iterdir())
        shutil.copy(newest, self.file)
        node.start()
        self.assertNotIn("corrupt", node.stderr())

    def test_a_salvage_finds_what_was_paid_since(self):
        node = self.victim
        node.start()
        node.generate(110)
        address = node.getnewaddress()
        self.work(30)
        copy = self.root / "copy.dat"
        node.backupwallet(str(copy))
        node.sendtoaddress(address, 7)
        node.generate(5)
        received = node.getreceivedbyaddress(address)
        self.assertEqual(received, 7)
        node.stop()

        self.file.unlink()
        self.file.symlink_to(copy)
        self.damage(b"defaultkey", b"orderposnext")
        damaged = copy.read_bytes()
        node.start()
        self.assertIn("wallet.dat corrupt, data salvaged!", node.stderr())
        self.assertTrue(self.file.is_symlink())
        [aside] = node.chaindir.glob("wallet.*.bak")
        self.assertEqual(aside.read_bytes(), damaged)
        self.assertEqual(node.getreceivedbyaddress(address), received)
        node.generate(2)
        newest = node.sendtoaddress(node.getnewaddress(), 1)
        self.assertIn(newest, [entry["txid"] for entry in node.listtransactions("*", 5)])
        node.restart()
        self.assertIn(newest, [entry["txid"] for entry in node.listtransactions("*", 5)])

    def test_a_file_that_the_database_never_finishes_is_salvaged(self):
        node = self.victim
        node.start()
        node.generate(50)
        address = node.getnewaddress()
        key = node.dumpprivkey(address)
        node.stop()
        # Its tree leads back to the root, as after a page was written to the wrong place.
        pages = bytearray(self.file.read_bytes())
        kinds = pages[25::4096]
        root = kinds.index(3)
        leaf = kinds.index(5, root)
        pages[leaf * 4096:(leaf + 1) * 4096] = pages[root * 4096:(root + 1) * 4096]
        self.file.write_bytes(pages)
        node.launch()
        # Each of its checks ends after some seconds of processor time.
        node.wait_until_ready(5 * framework.TIMEOUT)
        self.assertIn("wallet.dat corrupt, data salvaged!", node.stderr())
        self.assertEqual(node.dumpprivkey(address), key)

    def test_without_keys_there_is_no_salvage(self):
        node = self.victim
        node.start()
        node.generate(50)
        node.stop()
        self.damage(b"\x03key")
        damaged = self.file.read_bytes()
        for args in ((), ("-salvagewallet",), ()):
            self.refuse(node, "salvage failed", *args)
            self.assertIn(f"There are backups of the wallet in {self.backups}", node.stderr())
            self.assertEqual(self.file.read_bytes(), damaged)

    def test_a_damaged_key_costs_its_own_coins(self):
        def secret_of(key):
            number = 0
            for letter in key:
                number = number * 58 + BASE58.index(letter)
            return number.to_bytes(38, "big")[1:33]

        node = self.victim
        node.start()
        node.generate(110)
        sound, lost = node.getnewaddress(), node.getnewaddress()
        for address in (sound, lost):
            node.sendtoaddress(address, 3)
        node.generate(1)
        sound_key, lost_key = node.dumpprivkey(sound), node.dumpprivkey(lost)
        node.stop()
        secret = secret_of(lost_key)
        damaged = secret[:20] + bytes([secret[20] ^ 255]) + secret[21:]
        whole = self.file.read_bytes()
        self.assertIn(secret, whole)
        self.file.write_bytes(whole.replace(secret, damaged))

        node.start()
        self.assertIn(lost, node.stderr())
        self.assertIn(lost, node.getinfo()["errors"])
        self.assertEqual(node.dumpprivkey(sound), sound_key)
        self.assertFalse(node.validateaddress(lost)["ismine"])
        self.assertEqual(node.getreceivedbyaddress(sound), 3)
        copy = self.root / "copy.dat"
        node.backupwallet(str(copy))
        node.importprivkey(lost_key)
        self.assertEqual(node.getinfo()["errors"], "")
        self.assertEqual(node.getreceivedbyaddress(lost), 3)
        node.restart()
        self.assertNotIn(lost, node.stderr())
        self.assertEqual(node.dumpprivkey(lost), lost_key)
        node.stop()

        # An encryption takes what is left of it along.
        shutil.copy(copy, self.file)
        node.start()
        node.encryptwallet(SECRET)
        self.assertEqual(node.wait(), 0)
        self.assertNotIn(damaged, self.file.read_bytes())
        node.start()
        node.walletpassphrase(SECRET, 100)
        wait_until(lambda: lost in node.getinfo()["errors"], "the check of the keys")
        self.assertEqual(node.dumpprivkey(sound), sound_key)
        node.importprivkey(lost_key)
        self.assertEqual(node.dumpprivkey(lost), lost_key)

    def lose_seed(self):
        """Damages it in a wallet that also has an imported key with three coins of 5."""
        node = self.victim
        seed = bytes(range(60, 92))
        node.start("-usehd", f"-hdseed={seed.hex()}")
        node.generate(110)
        other = self.node("-usehd=0")
        other.start()
        address = other.getnewaddress()
        key = other.dumpprivkey(address)
        node.importprivkey(key)
        for _ in range(3):
            node.sendtoaddress(address, 5)
        node.generate(1)
        derived = node.getnewaddress()
        node.stop()
        damaged = seed[:9] + b"?" + seed[10:]
        self.replace(seed, damaged)
        node.start()
        return seed, damaged, derived, address, key

    def test_a_damaged_seed_costs_only_its_own_coins(self):
        node = self.victim
        seed, damaged, derived, address, key = self.lose_seed()
        self.assertIn("are damaged", node.getinfo()["errors"])
        self.assertIn("seed is damaged", node.getinfo()["errors"])
        self.assertFalse(node.validateaddress(derived)["ismine"])
        self.assertRPCError(-1, "Wrong HD chain!\nThe wallet's seed is damaged",
                            node.getnewaddress)
        self.assertEqual(node.getbalance(), 15)
        self.assertEqual(node.dumpprivkey(address), key)

        # Without a new address for it, change goes back to where the coins were.
        while not node.mnsync("status")["IsBlockchainSynced"]:
            node.mnsync("next")
        payee = self.nodes[1].getnewaddress()
        payment = node.getrawtransaction(node.sendtoaddress(payee, 7), 1)
        paid = {out["scriptPubKey"]["addresses"][0]: out["value"] for out in payment["vout"]}
        self.assertEqual(set(paid), {payee, address})
        self.assertEqual(paid[payee], 7)
        self.assertAlmostEqual(node.getbalance(), 5 + paid[address])
        node.stop()
        self.replace(damaged, seed)
        node.start()
        self.assertTrue(node.validateaddress(derived)["ismine"])

    def test_a_new_wallet_takes_over_from_one_without_its_seed(self):
        node = self.victim
        seed, _, derived, address, key = self.lose_seed()
        self.assertRPCError(-16, "importwallet", node.encryptwallet, SECRET)
        self.assertEqual(node.dumpprivkey(address), key, "it is half encrypted")
        dump = str(self.root / "keys.txt")
        self.assertIn("The seed cannot be read", node.dumpwallet(dump))
        node.stop()
        self.file.rename(self.root / "old.dat")
        node.start("-usehd", f"-hdseed={seed.hex()}")
        node.importwallet(dump)
        self.assertEqual(node.dumpprivkey(address), key)
        self.assertEqual(node.getreceivedbyaddress(address), 15)
        self.assertTrue(node.validateaddress(derived)["ismine"])
        node.encryptwallet(SECRET)
        self.assertEqual(node.wait(), 0)

    def test_a_key_with_a_damaged_name_is_told_by_its_address(self):
        node = self.victim
        node.start()
        [address] = node.getaddressesbyaccount("")  # all other keys still wait in the pool
        pubkey = bytes.fromhex(node.validateaddress(address)["pubkey"])
        node.encryptwallet(SECRET)
        self.assertEqual(node.wait(), 0)
        name = b"\x04ckey!" + pubkey
        self.replace(name, name[:-1] + bytes([name[-1] ^ 1]))
        node.start()
        node.walletpassphrase(SECRET, 1000)
        wait_until(lambda: address in node.getinfo()["errors"], "the warning")

    def test_a_rescan_finds_the_block_of_a_payment_whose_record_names_another(self):
        node = self.victim
        node.start()
        node.generate(110)
        balance = node.getbalance()
        block = bytes.fromhex(node.getblockhash(5))[::-1]
        node.stop()
        self.replace(block, block[:-5] + bytes([block[-5] ^ 255]) + block[-4:])
        for options in (["-rescan"], []):
            node.start(*options)
            self.assertEqual(node.getbalance(), balance)
            node.stop()

    def test_new_keys_are_backed_up(self):
        node = self.victim
        node.start()
        [first] = self.backups.iterdir()
        for _ in range(7):
            address = node.getnewaddress()
        wait_until(lambda: len(list(self.backups.iterdir())) > 1, "a backup")
        self.assertGreater(node.getwalletinfo()["keys_left"], 0)
        node.stop()
        newest = max(self.backups.iterdir(), key=lambda file: file.stat().st_mtime)
        self.assertNotEqual(newest, first)
        shutil.copy(newest, self.file)
        node.start()
        self.assertTrue(node.validateaddress(address)["ismine"])

    def test_a_lost_wallet_is_missed(self):
        node = self.victim
        node.start()
        self.assertNotIn("missing", node.stderr())
        address = node.getnewaddress()
        node.stop()
        [backup] = self.backups.iterdir()
        for lose in (self.file.unlink, lambda: self.file.write_bytes(b"")):
            lose()
            node.start()
            self.assertIn("wallet.dat is missing or empty", node.stderr())
            self.assertIn(str(self.backups), node.stderr())
            self.assertFalse(node.validateaddress(address)["ismine"])
            node.stop()
        shutil.copy(backup, self.file)
        node.start()
        self.assertTrue(node.validateaddress(address)["ismine"])
        node.stop()

        stick = self.root / "stick"
        stick.mkdir()
        self.file.rename(stick / "wallet.dat")
        self.file.symlink_to(stick / "wallet.dat")
        stick.rename(self.root / "unplugged")
        self.refuse(node, f"Cannot open {self.file}: No such file or directory")
        (self.root / "unplugged").rename(stick)
        node.start()
        self.assertTrue(node.validateaddress(address)["ismine"])
        node.stop()

    def test_one_program_for_each_wallet(self):
        self.victim.start()
        self.victim.stop()
        self.victim.start()
        self.victim.stop()
        others = [self.node(), self.node()]
        for other, link in zip(others, (os.symlink, os.link)):
            other.chaindir.mkdir()
            link(self.file, other.chaindir / "wallet.dat")
        owner, *refused = [*others, self.victim]
        owner.start()
        for node in refused:
            node.launch()
        for node in refused:
            self.assertEqual(node.wait(), 1)
            self.assertIn("Another program uses the wallet", node.stderr())
        owner.stop()
        for node in refused:
            node.start()
            node.stop()

    def test_a_restart_waits_for_the_end_of_the_one_before(self):
        self.victim.start()
        self.victim.stop()
        starts = self.victim.log().count("Using wallet")
        with open(self.file) as held:
            fcntl.flock(held, fcntl.LOCK_EX)
            self.victim.launch()
            wait_until(lambda: self.victim.log().count("Using wallet") > starts, "the new start")
            time.sleep(1)
        self.victim.wait_until_ready()

    def test_a_zap_that_is_broken_off_keeps_the_notes(self):
        node = self.victim
        node.start()
        node.generate(110)
        paid = [node.sendtoaddress(node.getnewaddress(), 1, f"lunch {i}") for i in range(5)]
        node.generate(1)
        node.stop()
        for line in ("Zapping all", "Rescanning last", "kovad is up"):
            lines = node.log().count(line)
            node.launch("-zapwallettxes=1")
            wait_until(lambda: node.log().count(line) > lines, line, step=0.001)
            node.kill()
        node.start()
        self.assertEqual([node.gettransaction(txid)["comment"] for txid in paid],
                         [f"lunch {i}" for i in range(5)])


if __name__ == "__main__":
    framework.main()
