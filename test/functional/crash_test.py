"""Whatever interrupts a node, its chain state ends as that of a node that had no trouble."""
import contextlib
import http.client
import resource
import shutil
import signal
import unittest

import framework

INDEXES = ("-addressindex", "-spentindex", "-timestampindex")
BLOCKS = 300
MOST_WRITES = 450  # a rebuild takes a few more


class CrashTest(framework.NodeTest):
    def setUp(self):
        super().setUp()
        self.victim = self.node(*INDEXES, program=framework.KOVAD_LOWHEIGHTS,
                                env={"KOVA_TEST_MINED": "1"})
        self.victim.start()
        self.victim.generate(BLOCKS // 2)
        self.address = self.victim.getnewaddress()
        while (height := self.victim.getblockcount()) < BLOCKS:
            # The records of a full block are written while the small one after it is taken in.
            for _ in range(50 if height >= BLOCKS - 20 else 1):
                self.victim.sendtoaddress(self.address, 1.5)
            self.victim.generate(10)
        self.before = self.state()

    def state(self):
        coins = self.victim.gettxoutsetinfo()
        return coins["bestblock"], coins["hash_serialized"], self.victim.getaddressbalance(
            {"addresses": [self.address]})

    def expect_no_trace(self):
        framework.wait_until(lambda: self.victim.getbestblockhash() == self.before[0], "the chain")
        self.assertEqual(self.state(), self.before)
        self.assertTrue(self.victim.verifychain(4, 0))

    def test_kills_while_it_rebuilds(self):
        for option in ("-reindex", "-reindex-chainstate"):
            with self.subTest(option):
                self.victim.stop()
                for args in ([option], [], [], []):
                    self.victim.env["KOVA_TEST_KILL"] = str(self.random.randrange(1, MOST_WRITES))
                    self.victim.launch("-stopafterblockimport", *args)
                    self.assertIn(self.victim.wait(), (-signal.SIGKILL, 0), self.victim.stderr())
                del self.victim.env["KOVA_TEST_KILL"]
                self.victim.start()
                self.expect_no_trace()

    def test_kills_while_it_changes_branches(self):
        for _ in range(6):
            block = self.victim.getblockhash(self.random.randrange(2, BLOCKS))
            self.victim.killatwrite(self.random.randrange(1, MOST_WRITES))
            with contextlib.suppress(OSError, http.client.HTTPException):
                while True:
                    self.victim.invalidateblock(block)
                    self.victim.generate(1)
                    self.victim.reconsiderblock(block)
            self.assertEqual(self.victim.wait(), -signal.SIGKILL)
            self.victim.start()
            self.victim.reconsiderblock(block)
            self.expect_no_trace()

    @unittest.skipIf(framework.SANITIZED, "a sanitizer has its own way to end")
    def test_out_of_memory(self):
        size = self.victim.memory("VmSize") << 20
        resource.prlimit(self.victim.process.pid, resource.RLIMIT_AS, (size, size))
        with self.assertRaises((OSError, http.client.HTTPException)):
            self.victim.getblockhash("x" * 30_000_000)
        self.assertEqual(self.victim.wait(), 1)
        self.assertIn("Error: Out of memory", self.victim.log())
        self.victim.start()
        self.expect_no_trace()

    def test_an_index_that_cannot_be_read(self):
        self.victim.restart()  # moves all records into tables
        tables = {path: path.read_bytes()
                  for path in (self.victim.chaindir / "blocks" / "index").glob("*.ldb")}
        for path, sound in tables.items():
            damaged = bytearray(sound)
            damaged[100:-4000:1000] = bytes(len(range(100, len(sound) - 4000, 1000)))
            path.write_bytes(damaged)
        with contextlib.suppress(OSError, http.client.HTTPException, framework.RPCError):
            self.state()
        self.assertEqual(self.victim.wait(), 1)
        self.assertIn("Error reading from database", self.victim.stderr())
        for path, sound in tables.items():
            path.write_bytes(sound)
        self.victim.start()
        self.expect_no_trace()

    def test_a_damaged_block(self):
        block = bytes.fromhex(self.victim.getblock(self.victim.getblockhash(BLOCKS // 2), False))
        first = bytes.fromhex(self.victim.getblock(self.victim.getblockhash(0), False))
        self.victim.stop()
        other = self.node(program=framework.KOVAD_LOWHEIGHTS, env=self.victim.env)
        shutil.copytree(self.victim.chaindir, other.chaindir, dirs_exist_ok=True)
        path = self.victim.chaindir / "blocks" / "blk00000.dat"
        sound = path.read_bytes()
        end = sound.index(block) + len(block)

        with self.subTest("one bit of a transaction"):
            path.write_bytes(sound[:end - 1] + bytes([sound[end - 1] ^ 1]) + sound[end:])
            self.expect_word_of_damage("-reindex-chainstate")
        with self.subTest("the rest of the file is lost"):
            path.write_bytes(sound[:end - len(block) // 2])
            self.expect_word_of_damage()

        # What the repair does not find comes from others; the first block is made anew.
        path.write_bytes(path.read_bytes().replace(first, first[:-1] + b"?"))
        other.start()
        self.victim.start("-reindex", f"-connect=127.0.0.1:{other.port}")
        self.expect_no_trace()

    def expect_word_of_damage(self, *args):
        self.victim.launch(*args)
        self.assertEqual(self.victim.wait(), 1)
        self.assertIn(f"Block {BLOCKS // 2} on the disk is damaged", self.victim.stderr())
        self.assertIn("-reindex", self.victim.stderr())

    def test_lost_block_index(self):
        self.victim.stop()
        shutil.rmtree(self.victim.chaindir / "blocks" / "index")
        self.victim.start()
        self.expect_no_trace()


if __name__ == "__main__":
    framework.main()
