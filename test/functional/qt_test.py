"""kova-qt on a desktop: its first start, its errors, and every way to end it."""
import os
import pathlib
import signal
import subprocess

import desktop
import framework
from desktop import KOVA_QT, MAIN_WINDOW
from framework import wait_until

os.environ["KOVA_TEST_MINED"] = "1"


class HelpTest(framework.NodeTest):
    def test_help_and_version_need_no_display(self):
        env = {name: value for name, value in os.environ.items() if name.endswith("SAN_OPTIONS")}
        env.update(HOME=str(self.root), LC_ALL="C.UTF-8")
        for options, text in ((["-help"], "UI Options:\n\n  -choosedatadir\n"),
                              (["-help", "-version"], "(64-bit)\nCopyright (C)")):
            result = subprocess.run([KOVA_QT, *options], stdout=subprocess.PIPE, text=True,
                                    check=True, env=env)
            self.assertIn(text, result.stdout)
        self.assertFalse((self.root / ".kova").exists())


class WindowedTest(desktop.DesktopTest):
    def assertEndsCleanly(self, node):
        self.assertEqual(node.wait(), 0, node.stderr())
        self.assertIn("Shutdown: done", node.log().split("Kova Core version")[-1])

    def test_only_the_first_start_asks_for_a_directory(self):
        node = self.windowed_node()
        node.args = [word for word in node.args if not word.startswith("-datadir")]
        node.chaindir = self.home / ".kova/regtest"

        node.launch()
        self.press(self.window("^Welcome$"), "Escape")
        self.assertEqual(node.wait(), 0)
        self.assertFalse((self.home / ".kova").exists())

        node.launch()
        # Its button comes alive once the directory has been checked.
        self.dismiss("^Welcome$")
        self.window(MAIN_WINDOW)
        self.assertIn("init message: Analyzing transactions", node.log())
        node.stop()
        self.assertEqual((self.home / ".kova").stat().st_mode & 0o777, 0o700)

        self.open_window(node)
        self.assertEqual(node.getblockcount(), 0)
        node.stop()

    def test_a_start_that_fails_shows_a_box_and_ends_with_1(self):
        node = self.windowed_node()
        node.chaindir.mkdir()
        (self.root / "bad.conf").write_text("no equals sign\n")
        for option, title in (("-datadir=/nonexistent", "^Kova Core$"),
                              ("-datadir=/proc", "^Kova Core$"),
                              (f"-conf={self.root}/bad.conf", "^Kova Core$"),
                              ("-testnet", "^Kova Core$"),
                              (f"-mnconf={self.root}/bad.conf", "^Kova Core$"),
                              ("-proxy=1.2.3.4.5:x", "^Kova Core - Error$")):
            with self.subTest(option):
                node.launch(option)
                self.dismiss(title)
                self.assertEqual(node.wait(), 1)
        with self.subTest("the loss of the display"):
            node.launch(option)
            self.xdotool("windowkill", self.window(title))
            self.assertEqual(node.wait(), 1)

    def test_a_fatal_error_ends_it_with_1(self):
        node = self.windowed_node()
        self.open_window(node)
        node.generate(3)
        blocks = node.chaindir / "blocks/blk00000.dat"
        blocks.write_bytes(bytes(blocks.stat().st_size))
        with self.assertRaises(framework.RPCError):
            node.invalidateblock(node.getbestblockhash())
        self.dismiss("^Kova Core - Error$")
        self.assertEqual(node.wait(), 1)

    def test_every_ending_is_clean_during_a_synchronisation(self):
        peer = self.node(program=framework.KOVAD_LOWHEIGHTS)
        peer.start()
        peer.generate(600)

        def lose_display():
            self.xdotool("windowkill", window)

        endings = {"Exit": lambda: self.press(window, "ctrl+q"),
                   "close": lambda: self.press(window, "alt+F4"),
                   "SIGTERM": lambda: node.process.send_signal(signal.SIGTERM),
                   "the loss of the display": lose_display,
                   "Exit and the loss of the display": lambda: (self.press(window, "ctrl+q"),
                                                                lose_display()),
                   "stop": lambda: node.call("stop")}
        for name, end in endings.items():
            with self.subTest(name):
                node = self.windowed_node(program=desktop.KOVA_QT_LOWHEIGHTS)
                window = self.open_window(node)
                node.addnode(f"127.0.0.1:{peer.port}", "onetry")
                wait_until(node.getblockcount, "the first block")
                end()
                self.assertEndsCleanly(node)

    def test_a_repair_button_restarts_the_program_once(self):
        def processes():
            found = subprocess.run(["pgrep", "-f", "--", f"-datadir={node.datadir} "],
                                   capture_output=True, text=True)
            return [int(pid) for pid in found.stdout.split()]

        def kill_what_is_left():
            for pid in processes():
                os.kill(pid, signal.SIGKILL)

        # The password goes along, although it is hidden in the list of processes.
        node = self.windowed_node("-rpcuser=me", "-rpcpassword=secret")
        self.resources.callback(kill_what_is_left)
        node.chaindir.mkdir()
        (node.chaindir / ".cookie").write_text("me:secret")
        window = self.open_window(node, "-upgradewallet")
        node.generate(3)
        self.press(window, "ctrl+shift+r")
        # From the tabs to the first button that works. A key alone answers its question with no.
        tools = self.window("^Tools window$")
        self.press(tools, "Tab", "space")
        self.press(self.window("^Rescan block chain files$"), "space")
        self.press(tools, "space")
        self.press(self.window("^Rescan block chain files$"), "Tab", "space")
        self.assertEqual(node.wait(), 0, node.stderr())

        self.window(MAIN_WINDOW)
        (pid,) = processes()
        arguments = pathlib.Path(f"/proc/{pid}/cmdline").read_text().split("\0")[1:-1]
        self.assertEqual([word for word in arguments if word],
                         [*node.args[1:-1], "-rpcpassword", "-rescan"])
        self.assertEqual(node.getblockcount(), 3)
        node.call("stop")
        wait_until(lambda: not processes(), "the end")
        self.assertEqual(node.log().count("init message: Done loading"), 2)
        self.assertEqual(node.log().count("Shutdown: done"), 2)

    def test_a_second_start_brings_the_window_back(self):
        self.store_settings(fMinimizeOnClose="true")
        node = self.windowed_node()
        window = self.open_window(node)
        self.press(window, "alt+F4")
        wait_until(lambda: not self.windows(MAIN_WINDOW), "the window to go")
        subprocess.run(node.args, check=True, timeout=framework.TIMEOUT)
        wait_until(lambda: self.xdotool("getactivewindow").strip() == window, "the window")
        node.stop()

    def test_a_start_beside_a_daemon_is_refused_and_harms_nothing(self):
        node = self.node()
        node.start()
        second = self.resources.enter_context(subprocess.Popen([KOVA_QT, *node.args[1:]]))
        self.resources.callback(second.kill)
        self.dismiss("^Kova Core - Error$")
        self.assertEqual(second.wait(framework.TIMEOUT), 1)
        self.assertEqual(node.getblockcount(), 0)
        node.stop()

    def test_stored_options_reach_the_node_unless_overridden(self):
        def proxy():
            return node.getnetworkinfo()["networks"][0]["proxy"]

        self.store_settings(fUseProxy="true", addrProxy="127.0.0.1:9051")
        node = self.windowed_node()
        self.open_window(node)
        self.assertEqual(proxy(), "127.0.0.1:9051")
        node.stop()
        self.open_window(node, "-proxy=127.0.0.1:9052")
        self.assertEqual(proxy(), "127.0.0.1:9052")
        node.stop()
        self.open_window(node, "-resetguisettings=0")
        self.assertEqual(proxy(), "")
        node.stop()

    def test_the_window_is_resized_at_its_edges_and_keeps_its_size(self):
        def expect(*place):
            wait_until(lambda: self.geometry(window) == list(place), f"{place}")

        def double_click_title():
            self.xdotool("mousemove", "--window", window, 400, 15, "click", "--repeat", 2, 1)

        node = self.windowed_node()
        window = self.open_window(node)
        expect(0, 0, 1366, 768)  # the screen is small
        double_click_title()
        expect(108, 40, 1148, 690)  # the usual size
        smaller = [108, 40, 1048, 540]

        def dragged():
            """Pulls the corner to its place. It stays behind while the window manager is late."""
            place = self.geometry(window)
            if place != smaller:
                self.xdotool("mousemove", "--window", window, place[2] - 1, place[3] - 1,
                             "mousedown", 1, "sleep", 0.1, "mousemove_relative", "--",
                             smaller[2] - place[2], smaller[3] - place[3], "sleep", 0.1,
                             "mouseup", 1)
            return place == smaller

        wait_until(dragged, "the smaller size")
        node.stop()

        window = self.open_window(node)
        expect(0, 0, 1366, 768)
        double_click_title()
        expect(*smaller)
        node.stop()

    def test_the_window_fits_the_screen_at_a_large_scale(self):
        node = self.windowed_node()
        for width, height in ((1024, 768), (1366, 768), (1920, 1080)):
            with self.subTest(f"{width}x{height}"):
                self.open_screen(f"{width}x{height}", dpi=144)
                window = self.open_window(node)
                wait_until(lambda: self.geometry(window) == [0, 0, width, height], "the screen")
                node.stop()

    def test_a_payment_becomes_a_notice_on_the_desktop(self):
        service = desktop.NotificationService(self)
        node = self.windowed_node()
        self.open_window(node)
        payer = self.node()
        payer.start()
        payer.generate(110)
        while not payer.mnsync("status")["IsSynced"]:
            payer.mnsync("next")
        node.addnode(f"127.0.0.1:{payer.port}", "onetry")
        wait_until(lambda: node.getblockcount() == 110, "the chain")

        payer.sendtoaddress(node.getnewaddress("<i>Rent"), 5)
        payer.generate(1)
        notice = wait_until(lambda: service.bodies, "a notice")[0]
        for text in (b"Kova Core - Incoming transaction", b"Amount: +5.00", b"Label: &lt;i&gt;Rent"):
            self.assertIn(text, notice)


if __name__ == "__main__":
    framework.main()
