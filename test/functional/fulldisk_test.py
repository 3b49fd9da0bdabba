"""A full disk ends the node as a failure, and the next start goes on from a whole state."""
import contextlib
import http.client
import random
import resource

import framework


class FullDiskTest(framework.NodeTest):
    def limited_node(self, *args):
        """A node for which writing fails at a limit, instead of killing it."""
        node = self.node(*args)
        node.args[:0] = ["env", "--ignore-signal=XFSZ"]
        return node

    def test_an_encryption_that_fails_says_why(self):
        node = self.limited_node()
        node.start()
        address = node.getnewaddress()
        resource.prlimit(node.process.pid, resource.RLIMIT_FSIZE, (0, 0))
        self.assertRPCError(-16, "room on the disk", node.encryptwallet, "secret")
        node.kill()
        node.start()
        self.assertTrue(node.dumpprivkey(address))

    def test_a_payment_that_fails_says_why(self):
        node = self.limited_node()
        node.start()
        node.generate(101)
        address = node.getnewaddress()
        resource.prlimit(node.process.pid, resource.RLIMIT_FSIZE, (0, resource.RLIM_INFINITY))
        for send in (lambda: node.sendtoaddress(address, 1),
                     lambda: node.sendmany("", {address: 1}),
                     lambda: node.sendwithlock(address, 100, 6)):
            self.assertRPCError(-4, "room on the disk", send)
        resource.prlimit(node.process.pid, resource.RLIMIT_FSIZE,
                         (resource.RLIM_INFINITY, resource.RLIM_INFINITY))
        node.generate(1)
        paid = node.sendtoaddress(address, 1)
        node.restart()
        self.assertEqual(node.getrawmempool(), [paid])

    def test_a_payment_that_stays_says_why(self):
        node = self.limited_node("-walletbroadcast=0")
        node.start()
        node.generate(101)
        paid = node.sendtoaddress(node.getnewaddress(), 1)
        resource.prlimit(node.process.pid, resource.RLIMIT_FSIZE, (0, resource.RLIM_INFINITY))
        self.assertRPCError(-4, "room on the disk", node.abandontransaction, paid)
        resource.prlimit(node.process.pid, resource.RLIMIT_FSIZE,
                         (resource.RLIM_INFINITY, resource.RLIM_INFINITY))
        node.kill()
        node.start()
        self.assertFalse(node.gettransaction(paid)["details"][0]["abandoned"])
        node.abandontransaction(paid)
        node.kill()
        node.start()
        self.assertTrue(node.gettransaction(paid)["details"][0]["abandoned"])

    def test_an_address_that_cannot_be_listed_as_used_stays_in_the_wallet(self):
        node = self.node()
        node.start()
        node.generate(101)
        address = node.getnewaddress()
        draft = node.createrawtransaction([], {address: 1})
        used = node.chaindir / "usedkeys.dat"
        aside = used.rename(self.root / "aside")
        used.mkdir()
        ways = (node.getnewaddress, node.getrawchangeaddress,
                lambda: node.getaccountaddress("new"), lambda: node.generate(1),
                lambda: node.sendtoaddress(address, 1), lambda: node.fundrawtransaction(draft))
        for way in ways:
            with self.assertRaisesRegex(framework.RPCError, "usedkeys.dat cannot|room on the disk"):
                way()
        self.assertEqual((node.getblockcount(), node.getrawmempool()), (101, []))
        used.rmdir()
        aside.rename(used)
        for way in ways:
            way()

    def test_a_wallet_whose_database_gives_up_ends_the_node(self):
        """A moment without files is enough for that."""
        node = self.node()
        node.start()
        node.generate(102)
        node.restart()  # stores the chain, which may fail at the end
        address = node.getnewaddress()
        limits = resource.prlimit(node.process.pid, resource.RLIMIT_NOFILE)
        resource.prlimit(node.process.pid, resource.RLIMIT_NOFILE, (0, limits[1]))
        with self.assertRaises(framework.RPCError):
            node.setaccount(address, "lost")
        resource.prlimit(node.process.pid, resource.RLIMIT_NOFILE, limits)
        self.assertEqual(node.wait(), 1)
        self.assertIn("wallet's database has failed: Too many open files", node.stderr())
        node.start()
        self.assertEqual((node.getaccount(address), node.getbalance()), ("", 1000))
        node.setaccount(address, "kept")

    def test_full_disk(self):
        miner = self.node()
        miner.start()
        miner.generate(110)
        victim = self.limited_node("-addressindex", "-spentindex", "-timestampindex",
                                   "-disablewallet", f"-connect=127.0.0.1:{miner.port}")

        def synced():
            return victim.getbestblockhash() == miner.getbestblockhash()

        for database in ("chainstate", "blocks/index") * 3:
            victim.start()
            self.assertTrue(victim.verifychain(4, 0))
            framework.wait_until(synced, "the chain")
            victim.gettxoutsetinfo()  # writes all there is
            log = max((victim.chaindir / database).glob("*.log"))
            room = log.stat().st_size + random.randrange(5000)
            resource.prlimit(victim.process.pid, resource.RLIMIT_FSIZE, (room, room))

            def ended():
                miner.invalidateblock(miner.getblockhash(miner.getblockcount() - 1))
                miner.generate(3)
                with contextlib.suppress(OSError, http.client.HTTPException, framework.RPCError):
                    victim.gettxoutsetinfo()
                return victim.process.poll() is not None

            framework.wait_until(ended, "the end of the node")
            self.assertEqual(victim.wait(), 1, victim.stderr())

        victim.start()
        framework.wait_until(synced, "the chain")
        coins = victim.gettxoutsetinfo()
        victim.restart("-reindex-chainstate")
        framework.wait_until(synced, "the chain")
        self.assertEqual(victim.gettxoutsetinfo(), coins)


if __name__ == "__main__":
    framework.main()
