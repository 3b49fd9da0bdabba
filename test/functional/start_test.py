"""The node starts, ends and starts again, whatever ended it."""
import contextlib
import select
import shutil
import signal
import socket
import subprocess
import time

import framework
from framework import KOVAD


class StartTest(framework.NodeTest):
    def refuse(self, node, message, *args, timeout=framework.TIMEOUT):
        """The start must end with the message and without a crash."""
        node.launch(*args)
        self.assertEqual(node.wait(timeout), 1)
        self.assertIn(message, node.stderr())

    def state(self, node):
        return node.getblockcount(), node.getbestblockhash(), node.getbalance()

    def test_stop_and_start(self):
        node = self.node()
        node.start()
        self.assertEqual((node.chaindir / "kovad.pid").read_text(), f"{node.process.pid}\n")
        node.stop()
        self.assertFalse((node.chaindir / "kovad.pid").exists())
        self.assertIn("Shutdown: done", node.log())
        self.assertTrue((node.chaindir / "height" / "all.dat").exists())
        # Stands for /dev/null, which must not go either.
        no_file = self.root / "folder"
        no_file.mkdir()
        node.start(f"-pid={no_file}")
        node.stop()
        self.assertTrue(no_file.exists())
        node.start()
        self.assertEqual(node.call("stop"), "Kova Core server stopping")
        self.assertEqual(node.wait(), 0)
        self.assertEqual(node.stderr(), "")

    def test_files_of_others_in_the_data_directory_stay(self):
        """As when somebody has chosen the root of a disk."""
        node = self.node()
        node.start()
        node.generate(10)
        foreign = [node.chaindir / name for name in ("database/customers.sqlite", "height/notes")]
        for file in foreign:
            file.write_text("mine")
        node.restart("-reindex")
        framework.wait_until(lambda: node.getblockcount() == 10, "the import")
        node.stop()
        self.assertEqual([file.read_text() for file in foreign], ["mine", "mine"])
        self.assertEqual(list((node.chaindir / "database").iterdir()), foreign[:1])

    def test_chain_and_wallet_survive(self):
        node = self.node()
        node.start()
        node.generate(101)
        before = self.state(node)
        self.assertEqual(before[0], 101)
        node.restart()
        self.assertEqual(self.state(node), before)

    def test_start_after_a_kill(self):
        """What was stored is whole, and what was not is made again."""
        node = self.node()
        node.start()
        for _ in range(3):
            node.restart()
            before = self.state(node)
            node.generate(20)
            node.kill()
            node.start()
            self.assertGreaterEqual(node.getblockcount(), before[0])
        node.generate(1)
        self.assertTrue(node.verifychain(4, 0))

    def test_stop_while_starting(self):
        """A stop at any moment ends the node in order, and costs nothing."""
        node = self.node()
        node.start()
        node.generate(50)
        before = self.state(node)
        node.stop()
        for option in ("-reindex", "-reindex-chainstate"):
            for step in range(12):
                node.launch(option)
                time.sleep(step / 40)
                node.process.terminate()
                self.assertIn(node.wait(), (0, 1, -signal.SIGTERM), node.stderr())
        node.start()
        framework.wait_until(lambda: self.state(node) == before, "the chain")

    def test_beside_another_run(self):
        """A second start says why it ends, and leaves the first one alone."""
        node = self.node()
        node.start()

        def files():
            """All but the log, to which the first one adds lines."""
            return {path: path.read_bytes() for path in node.chaindir.iterdir()
                    if path.is_file() and path.name != "debug.log"}

        before, log = files(), node.log()
        second = subprocess.run(node.args, stderr=subprocess.PIPE, text=True,
                                timeout=framework.TIMEOUT)
        self.assertEqual(second.returncode, 1)
        self.assertIn("Cannot obtain a lock on data directory", second.stderr)
        self.assertEqual(files(), before)
        self.assertTrue(node.log().startswith(log))
        self.assertNotIn("Cannot obtain a lock", node.log())

    def test_full_disk(self):
        """Nothing of the wallet is lost, and the node starts again once there is space."""
        node = self.node()
        if subprocess.run(["mount", "-t", "tmpfs", "-o", "size=80m", "tmpfs", node.datadir],
                          check=False).returncode != 0:
            self.skipTest("needs the right to mount a small disk")
        self.addCleanup(subprocess.run, ["umount", "--lazy", node.datadir], check=True)
        node.start()
        address = node.getnewaddress()
        node.generate(3)
        filler = node.datadir / "filler"
        with open(filler, "wb", buffering=0) as file, contextlib.suppress(OSError):
            while file.write(bytes(4096)):
                pass
        node.generate(1)
        node.process.terminate()
        self.assertEqual(node.wait(), 1)  # the chain could not be stored
        self.refuse(node, "Error: Disk space is low!")
        filler.unlink()
        node.start()
        self.assertTrue(node.validateaddress(address)["ismine"])
        self.assertGreaterEqual(node.getwalletinfo()["txcount"], 3)
        node.stop()

    def test_full_disk_of_the_blocks(self):
        node = self.node()
        node.start()
        node.stop()
        blocks = node.chaindir / "blocks"
        disk = self.root / "disk"
        blocks.rename(disk)
        blocks.mkdir()
        if subprocess.run(["mount", "-t", "tmpfs", "-o", "size=80m", "tmpfs", blocks],
                          check=False).returncode != 0:
            self.skipTest("needs the right to mount a small disk")
        self.addCleanup(subprocess.run, ["umount", "--lazy", blocks], check=True)
        self.refuse(node, f"The blocks are missing in {blocks}")
        shutil.copytree(disk, blocks, dirs_exist_ok=True)
        node.start()
        with (open(blocks / "filler", "wb", buffering=0) as file,
              contextlib.suppress(OSError)):
            while file.write(bytes(4096)):
                pass
        with self.assertRaises(framework.RPCError):
            node.generate(1)
        self.assertEqual(node.wait(), 1)
        self.assertIn("Error: Disk space is low!", node.stderr())
        self.refuse(node, "Error: Disk space is low!")

    def test_files_out_of_reach(self):
        """They are named, and nothing is repaired."""
        node = self.node()
        node.start()
        node.generate(1)
        node.stop()
        away = self.root / "away"
        for name in ("wallet.dat", "blocks", "blocks/index", "blocks/blk00000.dat", "chainstate",
                     "chainstate/LOCK", "height/detail.dat"):
            with self.subTest(name):
                path = node.chaindir / name
                path.rename(away)
                path.symlink_to(self.root / "missing")
                self.refuse(node, f"Cannot open {path}: No such file or directory")
                self.assertNotRegex(node.stderr(), "corrupt|rebuild|reindex")
                path.unlink()
                away.rename(path)
        for name in ("wallet.dat", "blocks/rev00000.dat", "blocks/index/CURRENT",
                     "chainstate/CURRENT"):
            with self.subTest(name):
                path = node.chaindir / name
                path.rename(away)
                path.symlink_to("/proc/self/mem")  # opens, and cannot be read
                self.refuse(node, f"Cannot open {path}: Input/output error")
                self.assertNotRegex(node.stderr(), "corrupt|rebuild|reindex")
                path.unlink()
                away.rename(path)
        for name in ("peers.dat", "banlist.dat"):
            (node.chaindir / name).unlink()
            (node.chaindir / name).symlink_to("/proc/self/mem")
        node.start()
        self.assertTrue((node.chaindir / "banlist.dat.old").is_symlink(), "the bans are gone")

    def test_safe_mode(self):
        node = self.node()
        node.start("-testsafemode")
        self.assertIn("stop", node.help())
        node.restart("-testsafemode", "-server=0")
        with self.assertRaises(FileNotFoundError, msg="a cookie although nobody listens"):
            node.help()

    def test_wrong_options(self):
        node = self.node()
        for message, *args in (
                ("Prune mode is incompatible with -txindex.", "-prune=1000"),
                ("Rescans are not possible in pruned mode", "-prune=1000", "-txindex=0", "-rescan"),
                ("Prune configured below the minimum of 945 MiB.", "-prune=550", "-txindex=0"),
                ("Prune cannot be configured with a negative value.", "-prune=-1", "-txindex=0"),
                ("requires turning on transaction indexing", "-prune=945", "-txindex=0"),
                ("Unsupported argument -socks found", "-socks=5"),
                ("Unsupported argument -tor found", "-tor"),
                ("Unable to sign spork message, wrong key?", "-sporkkey=a"),
                ("-maxmempool must be at least 5 MB", "-maxmempool=4"),
                ("Invalid amount for -minrelaytxfee=<amount>: '0'", "-minrelaytxfee=0"),
                ("Invalid amount for -mintxfee=<amount>: 'x'", "-mintxfee=x"),
                ("Invalid amount for -fallbackfee=<amount>: 'x'", "-fallbackfee=x"),
                ("'0' (must be at least 0.00010000 KOVA/KB)", "-paytxfee=0"),
                ("to prevent stuck transactions", "-maxtxfee=0.00001"),
                ("not currently supported for main chain", "-acceptnonstdtxn", "-regtest=0"),
                ("-sysperms is not allowed in combination with", "-sysperms"),
                ("User Agent comment (a/b) contains unsafe characters.", "-uacomment=a/b"),
                ("exceeds maximum length (256)", "-uacomment=" + "a" * 240),
                ("Unknown network specified in -onlynet: 'foo'", "-onlynet=foo"),
                ("Invalid netmask specified in -whitelist: 'foo'", "-whitelist=foo"),
                ("-keypool=1,000 is no whole number", "-keypool=1,000"),
                ("-norpcpassword cannot be used", "-rpcuser=x", "-norpcpassword"),
        ):
            with self.subTest(args):
                self.refuse(node, message, *args)

    def test_words_in_the_configuration_file(self):
        node = self.node()
        config = node.datadir / "kova.conf"
        config.write_text("testnet=true\n")
        self.refuse(node, "Invalid combination of -regtest and -testnet.")
        config.write_text("walletbroadcast=on\n")
        self.refuse(node, "-walletbroadcast=on says neither yes nor no")
        config.write_text("walletbroadcast=true\nmnconflock=yes\ntxindex=true\nserver=\n"
                          "createwalletbackups=no\nlistenonion=false\n")
        node.start()
        self.assertEqual(node.stderr(), "")
        node.generate(101)
        txid = node.sendtoaddress(node.getnewaddress(), 1)
        self.assertEqual(node.getrawmempool(), [txid])
        node.stop()
        config.write_text("-proxy=127.0.0.1:1\nProxy=127.0.0.1:1\n")
        node.start("-prxoy=127.0.0.1:1")
        self.assertIn("do not exist and are ignored: -proxy, Proxy, prxoy.", node.stderr())

    def test_wrong_place(self):
        node = self.node()
        self.refuse(node, 'Specified data directory "/nowhere" does not exist.',
                    "-datadir=/nowhere")
        self.refuse(node, "cannot create directory", "-datadir=/proc")
        node.chaindir.mkdir(parents=True)
        height = node.chaindir / "height"
        height.touch()
        self.refuse(node, str(height))
        (node.chaindir / ".lock").unlink()
        (node.chaindir / ".lock").mkdir()
        self.refuse(node, f"Cannot write to data directory {node.chaindir}: Is a directory.")
        self.refuse(node, "Invalid combination of -regtest and -testnet.", "-testnet")
        (node.datadir / "kova.conf").write_text("datadir=/nowhere\nnonsense\n")
        self.refuse(node, "Cannot parse configuration file")
        (node.datadir / "kova.conf").unlink()
        (node.datadir / "kova.conf").mkdir()
        self.refuse(node, f"Cannot open {node.datadir}/kova.conf: Is a directory")

    def test_answers_without_a_start(self):
        for option, text in (("-?", "-addnode=<ip>"), ("-help", "-daemon"), ("-version", "v2.6.2")):
            done = subprocess.run([KOVAD, option, f"-datadir={self.root}"], timeout=framework.TIMEOUT,
                                  stdout=subprocess.PIPE, text=True)
            self.assertEqual(done.returncode, 0)
            self.assertIn(text, done.stdout)
        self.assertEqual(list(self.root.iterdir()), [])

    def end_daemon(self, node):
        pid = (node.chaindir / "kovad.pid").read_text().strip()
        subprocess.run(["kill", pid], check=True)
        framework.wait_until(lambda: "Shutdown: done" in node.log(), "the end")

    def test_daemon(self):
        port = framework.reserve_port(self.resources)
        node = self.node("-daemon", f"-zmqpubhashblock=tcp://127.0.0.1:{port}")
        with subprocess.Popen(node.args, stdout=subprocess.PIPE) as caller:
            self.assertEqual(caller.wait(framework.TIMEOUT), 0)
            output_ended = select.select([caller.stdout], [], [], 0)[0]
            self.end_daemon(node)
        self.assertTrue(output_ended, "whoever reads the output waits for the daemon's end")

    def test_daemon_without_streams(self):
        """No file takes their place, to be lost when the daemon leaves its caller."""
        node = self.node("-daemon")
        caller = subprocess.run(["sh", "-c", 'exec "$@" <&- >&- 2>&-', "sh", *node.args],
                                timeout=framework.TIMEOUT)
        self.end_daemon(node)
        self.assertEqual(caller.returncode, 0)

    def test_a_start_that_cannot_work_says_so(self):
        node = self.node()
        self.refuse(node, "-maxmempool", "-daemon", "-maxmempool=4")
        self.refuse(node, "is no option", "foo", "-listen=0")

    def test_a_publisher_that_cannot_bind_is_reported(self):
        node = self.node()
        taken = self.resources.enter_context(socket.create_server(("127.0.0.1", 0)))
        for address in ("nonsense", f"tcp://127.0.0.1:{taken.getsockname()[1]}"):
            node.start(f"-zmqpubhashblock={address}")
            self.assertIn(f"cannot publish at {address}", node.stderr())
            node.stop()

    def test_no_start_beside_a_program_that_holds_an_address(self):
        """A program that holds one would be told passwords."""
        node = self.node()
        stranger = self.resources.enter_context(socket.create_server(("127.0.0.1", node.rpcport)))
        port = stranger.getsockname()[1]
        for args in ((), ("-rpcallowip=127.0.0.1",), ("-rpcallowip=::1", "-rpcbind=127.0.0.1")):
            with self.subTest(args):
                self.refuse(node, f"port {port}. It would get the passwords", *args)
        other = socket.socket(socket.AF_INET6)
        with other, contextlib.suppress(OSError):  # some computers have no IPv6
            other.bind(("::1", 0))
            other.listen()
            self.refuse(node, "on address ::1 port", "-rpcallowip=::1", "-rpcbind=localhost",
                        f"-rpcport={other.getsockname()[1]}")


if __name__ == "__main__":
    framework.main()
