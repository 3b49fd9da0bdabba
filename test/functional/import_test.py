"""The chain is rebuilt from block files, and comes from those of others."""
import os
import shutil

import framework

BLOCKS = 30


class ImportTest(framework.NodeTest):
    def setUp(self):
        super().setUp()
        self.source = self.node()
        self.source.start()
        self.source.generate(BLOCKS)
        self.tip = self.source.getbestblockhash()

    def wait_for_tip(self, node):
        framework.wait_until(lambda: node.getbestblockhash() == self.tip, "the chain")

    def test_rebuild(self):
        """A kill at any time costs nothing: the work is stored, or is done again."""
        node = self.source
        for option in ("-reindex", "-reindex-chainstate"):
            node.restart(option)
            self.wait_for_tip(node)
            node.kill()
            node.start()
            self.wait_for_tip(node)
            node.stop()
            node.launch(option)
            node.kill()
            node.start()
            self.wait_for_tip(node)

    def test_a_disk_that_fails(self):
        """What cannot be read is not taken for missing."""
        self.source.stop()
        first = self.source.chaindir / "blocks" / "blk00000.dat"
        second = first.with_name("blk00001.dat")
        records = first.read_bytes()
        middle = records.index(records[:4], 3000)
        contents = {first: records[:middle], second: records[middle:]}
        for path, content in contents.items():
            path.write_bytes(content)
        for path, content in contents.items():
            path.unlink()
            path.symlink_to("/proc/self/mem")  # opens, but fails at its start
            self.source.launch("-reindex")
            self.assertEqual(self.source.wait(), 1)
            self.assertIn(f"Cannot read block file {path.name}", self.source.stderr())
            path.unlink()
            path.write_bytes(content)
        self.source.start()
        self.wait_for_tip(self.source)

    def test_files_of_others(self):
        self.source.stop()
        blocks = self.source.chaindir / "blocks" / "blk00000.dat"
        node = self.node()
        node.chaindir.mkdir()
        shutil.copy(blocks, node.chaindir / "bootstrap.dat")
        node.start()
        self.wait_for_tip(node)
        framework.wait_until((node.chaindir / "bootstrap.dat.old").exists, "the renaming")
        self.assertFalse((node.chaindir / "bootstrap.dat").exists())
        node.kill()
        node.start()
        self.wait_for_tip(node)

        node = self.node()
        node.launch("-loadblock=/missing", "-loadblock=/proc/self/mem", f"-loadblock={blocks}",
                    "-stopafterblockimport")
        self.assertEqual(node.wait(), 0)
        self.assertIn("Could not open blocks file /missing", node.log())
        self.assertIn("Could not read blocks file /proc/self/mem to its end", node.log())
        node.start()
        self.assertEqual(node.getbestblockhash(), self.tip)

    def test_services_learn_the_tip_when_the_import_outlasts_the_start(self):
        node, pipe = self.source, self.root / "pipe"
        os.mkfifo(pipe)
        told = f"CMasternodePayments::UpdatedBlockTip -- nCachedBlockHeight={BLOCKS}\n"
        for option in "-litemode=0", "-litemode=1":
            before = node.log().count(told)
            node.restart(f"-loadblock={pipe}", "-debug=mnpayments", option)
            pipe.write_bytes(b"")
            framework.wait_until(lambda: node.log().count(told) > before, f"the tip, {option}")
            self.assertEqual(node.mnsync("status")["AssetName"], "MASTERNODE_SYNC_WAITING")

    def test_blocks_from_the_future(self):
        self.source.stop()
        # Before the newest block, and before the first.
        for time, shown in ((1500000000, "2017-07-14 02:40"), (1000000000, "2001-09-09 01:46")):
            self.source.launch(f"-mocktime={time}")
            self.assertEqual(self.source.wait(), 1)
            self.assertIn(f"clock of this computer is wrong: it shows {shown}", self.source.stderr())
            self.assertNotIn("reindex", self.source.stderr())
        # A rebuilding keeps what is newer than the clock.
        self.source.start("-mocktime=1500000000", "-reindex")
        self.wait_for_tip(self.source)
        self.source.stop()
        self.source.start()
        self.assertEqual(self.source.getbestblockhash(), self.tip)


if __name__ == "__main__":
    framework.main()
