"""The onion service, with a real Tor that stays off the network."""
import re
import shutil
import subprocess
import unittest

import framework
from framework import wait_until


@unittest.skipUnless(shutil.which("tor"), "Tor is not installed")
class TorTest(framework.NodeTest):
    def start_tor(self):
        """Gives the control port."""
        port = framework.reserve_port(self.resources)
        home = self.root / "tor"
        empty = self.root / "torrc"
        empty.touch()
        tor = subprocess.Popen(
            ["tor", "-f", str(empty), "--defaults-torrc", str(empty), "--quiet",
             "--DisableNetwork", "1", "--SocksPort", "0", "--DataDirectory", str(home),
             "--ControlPort", f"127.0.0.1:{port}", "--CookieAuthentication", "1"])
        self.addCleanup(tor.wait)
        self.addCleanup(tor.kill)
        wait_until((home / "control_auth_cookie").exists, "Tor")
        return port

    def service(self, node, count):
        """The name that the node logs at its start of that number."""
        def names():
            return re.findall(r"reachable at ([a-z2-7]{56})\.onion", node.log())

        wait_until(lambda: len(names()) == count, "the service")
        return names()[-1]

    def test_the_service_keeps_its_name_and_an_old_key_stays(self):
        node = self.node("-listenonion=1", f"-torcontrol=127.0.0.1:{self.start_tor()}")
        node.start()
        name = self.service(node, 1)
        self.assertEqual(node.getnetworkinfo()["localaddresses"], [])
        node.restart()
        self.assertEqual(self.service(node, 2), name)

        node.stop()
        key = node.chaindir / "onion_private_key"
        key.write_text("RSA1024:c2VjcmV0")
        node.start()
        name = self.service(node, 3)
        node.restart()
        self.assertEqual(self.service(node, 4), name)
        self.assertEqual(key.read_text(), "RSA1024:c2VjcmV0")


if __name__ == "__main__":
    framework.main()
