"""A wallet is made, loaded and restored at the start."""
import pathlib
import shutil
import time

import framework

WORDS = " ".join(["abandon"] * 11 + ["about"])


class WalletStartTest(framework.NodeTest):
    def count_transactions(self, node):
        """As the last start found them."""
        return int(node.log().rpartition("mapWallet.size() = ")[2].split()[0])

    def refuse(self, node, message, *args):
        node.launch(*args)
        self.assertEqual(node.wait(), 1)
        self.assertIn(message, node.stderr())

    def test_a_restored_wallet_finds_its_money(self):
        for secret in (f"-mnemonic={WORDS}", "-hdseed=" + "5a" * 32):
            with self.subTest(secret):
                node = self.node("-usehd", secret)
                node.start()
                node.generate(5)
                node.stop()
                (node.chaindir / "wallet.dat").unlink()
                node.start()
                self.assertEqual(self.count_transactions(node), 5)
                node.restart()
                self.assertEqual(self.count_transactions(node), 5)
                node.stop()
                self.assertNotIn("abandon", node.log() + node.stderr())

    def test_words_lead_to_payments_far_ahead_whatever_the_pool(self):
        payer = self.node()
        payer.start()
        payer.generate(101)
        shop = self.node("-usehd", f"-addnode=127.0.0.1:{payer.port}")
        shop.start(f"-mnemonic={WORDS}", "-keypool=1000")
        paid = [shop.getnewaddress() for _ in range(800)][-1]
        payer.sendtoaddress(paid, 5)
        payer.generate(1)
        shop.stop()
        (shop.chaindir / "wallet.dat").unlink()
        (shop.chaindir / "usedkeys.dat").unlink()
        shop.start(f"-mnemonic={WORDS}", "-keypool=100")
        framework.wait_until(lambda: shop.getbestblockhash() == payer.getbestblockhash(), "blocks")
        self.assertEqual(shop.getbalance(), 5)

    def test_a_copy_from_a_time_when_the_clock_ran_fast(self):
        node = self.node()
        node.start(f"-mocktime={int(time.time()) + 20000}")
        node.stop()
        file = node.chaindir / "wallet.dat"
        copy = file.read_bytes()
        node.start()
        node.generate(3)
        for option in ("-rescan=0", "-rescan=1"):
            node.stop()
            file.write_bytes(copy)
            node.start(option)
            self.assertEqual(self.count_transactions(node), 3)

    def test_an_old_copy_and_the_dump_of_a_newer_one(self):
        """No customer gets the address of another, and payments to keys that are missing are no
        secret."""
        node = self.node("-keypool=20")
        node.start()
        node.generate(101)
        copy = self.root / "copy"
        node.backupwallet(str(copy))
        given = {node.getnewaddress(f"customer {i}"): f"customer {i}" for i in range(8)}
        paid = list(given)[::6]
        for address in paid:
            node.sendtoaddress(address, 1)
        node.generate(1)
        dump = self.root / "dump"
        node.dumpwallet(str(dump))
        node.stop()
        (node.chaindir / "wallet.dat").write_bytes(copy.read_bytes())
        node.start()
        self.assertIn("restored or moved", node.stderr())

        self.assertFalse(given.keys() & {node.getnewaddress() for _ in range(20)})

        node.importwallet(str(dump))
        for address, label in given.items():
            self.assertEqual(node.getaccount(address), label)
            self.assertEqual(node.getreceivedbyaddress(address), address in paid)
        self.assertFalse(given.keys() & {node.getnewaddress() for _ in range(20)})

    def test_a_copy_leaves_addresses_to_those_who_have_not_paid(self):
        node = self.node("-keypool=100")
        node.start()
        node.generate(3)
        node.restart()
        copy = self.root / "copy"
        node.backupwallet(str(copy))
        given = {node.getnewaddress() for _ in range(5)}
        node.kill()
        other = "-wallet=other.dat"
        for options in (["-rescan=0"], [other], ["-disablewallet"], ["-reindex"],
                        [other, "-reindex"], [other], ["-rescan"]):
            node.start(*options)
            framework.wait_until(lambda: node.getblockcount() >= 3, "the blocks")
            if not {"-disablewallet", "-reindex"} & set(options):
                node.generate(3)
            node.stop()
        self.assertNotIn("in use already", node.log())

        node.chaindir.joinpath("wallet.dat").write_bytes(copy.read_bytes())
        elsewhere = self.node("-keypool=100")
        elsewhere.chaindir.mkdir(parents=True)
        elsewhere.chaindir.joinpath("wallet.dat").write_bytes(copy.read_bytes())
        for restored in (node, elsewhere):
            restored.start()
            # Elsewhere nobody knows of a key that is in use.
            self.assertEqual("restored or moved" in restored.stderr(), restored is node)
            new = {restored.getnewaddress() for _ in range(9)}
            self.assertFalse(given & new)
            restored.restart()
            self.assertEqual(restored.log().count("in use already"), 1)
            restored.stop()
            restored.chaindir.joinpath("wallet.dat").write_bytes(copy.read_bytes())
            restored.start()
            self.assertFalse((given | new) & {restored.getnewaddress() for _ in range(9)})

    def test_no_copy_gives_an_address_twice(self):
        """Nobody has paid yet, so the chain tells nothing."""
        for case, *options in (("older than its pool", "-usehd"), ("an index made anew", "-usehd=0"),
                               ("the whole directory", "-usehd=0", "-keypool=100"),
                               ("copied over it", "-usehd", "-keypool=100"),
                               ("a standby", "-usehd=0", "-keypool=100"),
                               ("ran out while locked", "-usehd=0")):
            with self.subTest(case):
                node, standby = (self.node("-keypool=20", *options) for _ in range(2))
                node.start()
                node.generate(3)
                if case == "ran out while locked":
                    node.encryptwallet("secret")
                    node.wait()
                    node.start()
                node.stop()
                copy = self.root / case
                shutil.copytree(node.chaindir, copy)
                if case == "a standby":
                    shutil.copytree(copy, standby.chaindir)
                    standby.start()
                    standby.stop()
                    node.start()
                    for _ in range(15):
                        node.getnewaddress()
                    node.backupwallet(str(copy / "wallet.dat"))
                    node.stop()
                node.start()
                given = {node.getnewaddress() for _ in range(50 if case == "older than its pool" else 9)}
                if case == "ran out while locked":
                    with self.assertRaises(framework.RPCError):
                        for _ in range(20):
                            given.add(node.getnewaddress())
                    node.restart()
                    node.walletpassphrase("secret", 100)
                    node.generate(1)
                    node.restart()
                node.kill()

                restored = standby if case == "a standby" else node
                if case == "the whole directory":
                    shutil.rmtree(node.chaindir)
                if case in ("the whole directory", "copied over it"):
                    shutil.copytree(copy, node.chaindir, dirs_exist_ok=True)
                shutil.copy(copy / "wallet.dat", restored.chaindir)
                restored.start(*["-reindex"] if case == "an index made anew" else [])
                if case == "ran out while locked":
                    restored.walletpassphrase("secret", 100)
                self.assertFalse(given & {restored.getnewaddress() for _ in range(50)})

    def test_wrong_words(self):
        node = self.node("-usehd")
        self.refuse(node, "invalid mnemonic", f"-mnemonic={WORDS} about")
        self.assertNotIn("abandon", node.log() + node.stderr())
        self.refuse(node, "Mnemonic passphrase is too long", "-mnemonicpassphrase=" + "a" * 257)
        self.refuse(node, "-hdseed must be an even number of hexadecimal digits", "-hdseed=abc")
        self.refuse(node, "-hdseed must be an even number of hexadecimal digits", "-hdseed=")
        node.start("-mnemonic=" + WORDS, "-mnemonicpassphrase=" + "a" * 256)
        node.stop()
        self.refuse(node, "You can't disable HD on a already existing HD wallet", "-usehd=0")
        node.start("-mnemonic=")
        self.assertNotIn("are ignored", node.stderr())

    def test_empty_words_give_new_ones(self):
        node = self.node("-usehd", "-mnemonic=")
        node.start()
        self.assertEqual(len(node.dumphdinfo()["mnemonic"].split()), 24)

    def test_a_short_seed_restores_its_wallet_with_a_warning(self):
        for seed, short in (("ab", True), ("ab" * 16, False)):
            node = self.node("-usehd", f"-hdseed={seed}")
            node.start()
            self.assertEqual("others can guess it" in node.stderr(), short)
            self.assertEqual(node.dumphdinfo()["hdseed"], seed)

    def test_quotation_marks_around_a_passphrase(self):
        """In the file they would belong to it, in a shell they would not."""
        node = self.node("-usehd")
        config = node.datadir / "kova.conf"
        config.write_text(f"mnemonic={WORDS}\nmnemonicpassphrase=\"my dog\"\n")
        self.refuse(node, "The quotation marks around mnemonicpassphrase")
        self.assertNotIn("my dog", node.log() + node.stderr())
        node.start('-mnemonicpassphrase="my dog"')
        self.assertEqual(node.dumphdinfo()["mnemonicpassphrase"], '"my dog"')
        node.restart()  # the wallet is there already

    def test_zapped_transactions_come_back(self):
        """With what the user noted about them, unless that is to go, too."""
        node = self.node()
        node.start()
        node.generate(101)
        txid = node.sendtoaddress(node.getnewaddress(), 1, "lunch")
        node.generate(1)

        def history():
            return [entry["txid"] for entry in node.listtransactions("*", 200)]

        # The payment is older than its block's coinbase.
        order = history()
        for option, comment in (("-zapwallettxes=1", "lunch"), ("-rescan", "lunch"),
                                ("-zapwallettxes=2", None)):
            node.restart(option)
            self.assertEqual(history() == order, comment is not None)
            self.assertEqual(self.count_transactions(node), 103)
            self.assertIn("Rescanning last 102 blocks (from block 0)...", node.log())
            self.assertEqual(node.gettransaction(txid).get("comment"), comment)

    def test_a_zapped_payment_is_charged_again_when_it_returns(self):
        node = self.node()
        node.start()
        node.generate(101)
        node.move("", "customer", 100)
        txid = node.sendfrom("customer", node.getnewaddress("shop"), 70)
        payment = node.gettransaction(txid)["hex"]
        left = node.getbalance("customer")
        self.assertLess(left, 30)
        node.restart("-zapwallettxes=1")
        self.assertEqual(node.getbalance("customer"), 100)
        node.restart()
        node.sendrawtransaction(payment)  # as another node would
        self.assertEqual(node.getbalance("customer"), left)

        node.generate(1)
        node.restart("-zapwallettxes=1", "-reindex")
        framework.wait_until(lambda: node.getblockcount() == 102, "the blocks")
        self.assertEqual(node.getbalance("customer"), left)

    def test_a_damaged_file_is_salvaged(self):
        node = self.node("-usehd")
        node.start()
        node.generate(101)
        for _ in range(20):
            node.sendtoaddress(node.getnewaddress(), 1)
        node.generate(1)
        balance = node.getbalance()
        node.stop()

        file = node.chaindir / "wallet.dat"
        pages = bytearray(file.read_bytes())
        seed = pages.index(b"\x07hdchain") // 4096
        for page in (0, 4, 10):
            if page != seed:
                pages[page * 4096:(page + 1) * 4096] = b"\x5a" * 4096
        file.write_bytes(pages)
        node.start()
        self.assertIn("wallet.dat corrupt, data salvaged!", node.stderr())
        self.assertEqual(node.getbalance(), balance)
        node.restart("-salvagewallet")
        self.assertEqual(node.getbalance(), balance)

    def test_wallet_names(self):
        node = self.node()
        for name in ("sub/wallet.dat", "/tmp/wallet.dat", "..", ""):
            self.refuse(node, "resides outside data directory", f"-wallet={name}")
            self.refuse(node, "resides outside data directory", f"-wallet={name}", "-disablewallet")
        node.start("-wallet=other.dat")
        node.restart("-disablewallet")
        self.assertIn("wallet is NULL", node.log())
        self.assertTrue((node.chaindir / "other.dat").exists())
        self.assertFalse((node.chaindir / "wallet.dat").exists())

    def test_words_that_are_not_used_are_not_taken_in_silence(self):
        node = self.node()
        self.refuse(node, "need -usehd=1", f"-mnemonic={WORDS}")
        node.start("-usehd", f"-mnemonic={WORDS}")
        node.restart(f"-mnemonic={WORDS}")
        self.assertNotIn("are ignored", node.stderr())
        node.restart("-hdseed=" + "5a" * 32)
        self.assertIn("are ignored", node.stderr())

    def test_words_and_passwords_stay_with_their_owner(self):
        def arguments():
            return pathlib.Path(f"/proc/{node.process.pid}/cmdline").read_text()

        node = self.node("-usehd", "--keepasskey=key1", "-torpassword=key2")
        node.start(f"-mnemonic={WORDS}")
        self.assertEqual(node.dumphdinfo()["mnemonic"], WORDS)
        self.assertNotRegex(arguments(), "abandon|key[12]")
        self.assertIn("-keepasskey", arguments())
        self.assertEqual(node.chaindir.stat().st_mode & 0o777, 0o700)
        self.assertNotIn("kova.conf", node.stderr())

        node = self.node("-usehd")
        config = node.datadir / "kova.conf"
        config.write_text(f"mnemonic={WORDS}\n")
        config.chmod(0o644)
        for folder in (self.root, node.datadir):  # whatever the user's umask is
            folder.chmod(0o755)
        node.start()
        # Unless the folder for temporary files keeps them out.
        others = all(folder.stat().st_mode & 1 for folder in self.root.parents)
        self.assertEqual(f"can read {config}, which holds secrets: mnemonic." in node.stderr(),
                         others, node.stderr())
        self.assertIn(f"{config} still holds the words", node.stderr())
        self.assertEqual(config.stat().st_mode & 0o777, 0o644)
        self.assertIn(f"{config} still holds the words", node.encryptwallet("secret"))
        self.assertEqual(node.wait(), 0)
        for closed, rights in ((config, 0o600), (self.root, 0o700)):
            config.chmod(0o644)
            closed.chmod(rights)
            node.start()
            self.assertNotIn(str(config), node.stderr())
            node.stop()

    def test_a_salvage_keeps_scripts_and_the_version(self):
        node = self.node("-usehd")
        node.start()
        node.generate(101)
        node.sendtoaddress(node.addmultisigaddress(1, [node.getnewaddress()]), 400)
        node.generate(1)
        before = node.getwalletinfo()
        node.restart("-salvagewallet")
        for key in ("balance", "walletversion"):
            self.assertEqual(node.getwalletinfo()[key], before[key])


if __name__ == "__main__":
    framework.main()
