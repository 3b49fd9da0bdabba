"""kova-qt on a desktop: payment links across starts, and requests across a restart."""
import os
import subprocess

import desktop
import framework

os.environ["KOVA_TEST_MINED"] = "1"

# A request without outputs for the network "x".
FOREIGN_REQUEST = bytes.fromhex("22050a01781801")


class LinksTest(desktop.DesktopTest):
    def test_links_reach_the_first_start(self):
        node = self.windowed_node()
        self.open_window(node, "kova:nonsense")
        self.dismiss("URI handling$")

        (self.home / "bill").write_bytes(FOREIGN_REQUEST)
        subprocess.run([*node.args, "bill"], cwd=self.home, check=True, timeout=framework.TIMEOUT)
        self.window("Payment request rejected$")
        node.stop()
        self.assertEqual(list(self.home.glob("KovaQt*")), [])

    def test_a_request_survives_a_restart(self):
        node = self.windowed_node(program=desktop.KOVA_QT_LOWHEIGHTS)
        window = self.open_window(node)
        node.generate(1)
        self.press(window, "ctrl+3", "alt+l", *"Stall", "Return")
        self.window("^Request payment to Stall$")
        node.stop()

        window = self.open_window(node)
        # From the message over the form's buttons to the list, and back to "Show".
        self.press(window, "ctrl+3", "alt+m", *["Tab"] * 5, "ctrl+a", "shift+Tab",
                   "shift+Tab", "space")
        self.window("^Request payment to Stall$")
        node.stop()


if __name__ == "__main__":
    framework.main()
