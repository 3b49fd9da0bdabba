"""What a masternode's owner is told before a mistake costs him payments."""
import shutil

import framework
from framework import wait_until
from masternode_network import PING, MasternodeNetwork, Stage


class OwnerTest(framework.NodeTest):
    def wait_for_status(self, node, part):
        wait_until(lambda: part in node.masternode("status")["status"], part)

    def test_a_wallet_older_than_its_collateral_does_not_spend_it(self):
        owner = self.node()
        owner.start()
        owner.generate(101)
        peer = self.node(f"-addnode=127.0.0.1:{owner.port}")
        peer.start()
        address = owner.getnewaddress()
        owner.backupwallet(str(owner.datadir / "old.dat"))
        collateral = owner.sendtoaddress(address, 2)
        index = next(out["n"] for out in owner.getrawtransaction(collateral, 1)["vout"]
                     if out["value"] == 2)
        owner.generate(1)
        wait_until(lambda: peer.getblockcount() == 102, "the chain")
        key = owner.masternode("genkey")

        # Its disk dies. Only masternode.conf and a copy of the wallet are left.
        owner.stop()
        for folder in "blocks", "chainstate":
            shutil.rmtree(owner.chaindir / folder)
        (owner.datadir / "old.dat").rename(owner.chaindir / "wallet.dat")
        (owner.chaindir / "masternode.conf").write_text(
            f"mn1 240.0.0.1:{owner.port} {key} {collateral} {index}\n")
        owner.start(f"-addnode=127.0.0.1:{peer.port}")
        self.assertIn(f"{collateral} {index} - locked, but unknown to the wallet", owner.log())
        wait_until(lambda: owner.getblockcount() == 102, "the chain")
        wait_until(lambda: owner.mnsync("status")["IsBlockchainSynced"], "the sync")
        self.assertNotIn(collateral, [coin["txid"] for coin in owner.listunspent()
                                      if coin["vout"] == index])
        pay_all = owner.sendtoaddress, address, owner.getbalance(), "", "", True
        self.assertRPCError(-4, "collateral of a masternode (mn1)", *pay_all)
        owner.freezeunspent(True)
        self.assertRPCError(-4, "collateral of a masternode (mn1)", *pay_all)
        owner.freezeunspent(True, [{"txid": collateral, "vout": index}])
        pay_all[0](*pay_all[1:])

    def test_mistakes_are_named(self):
        net = MasternodeNetwork(self, 3, mined=True, blocks=125).bring_to(Stage.FUNDED)
        controller = net.controller
        net.let_the_controller_pay()
        first, mistyped, healthy = net.collaterals
        conf = controller.chaindir / "masternode.conf"
        lines = conf.read_text().replace(mistyped.key, controller.masternode("genkey"))

        def line(alias, txid, index=None):
            if index is None:
                index = next(out["n"] for out in controller.getrawtransaction(txid, 1)["vout"]
                             if int(out["value"]) == 1000)
            key = controller.masternode("genkey")
            return f"{alias} 240.0.0.9:{controller.port} {key} {txid} {index}\n"

        address = controller.getnewaddress()
        lines += line("mate", controller.sendwithlock(first.address, 1000, 6))
        lines += line("open", controller.sendtoaddress(address, 1000))
        lines += line("short", controller.sendwithlock(address, 1000, 5))
        more = line("more", controller.sendwithlock(address, 1000.1, 6))
        *_, txid, index = more.split()
        lines += more + line("change", txid, 1 - int(index))
        lines += line("nowhere", first.txid, 7)
        controller.generate(1)
        conf.write_text(lines)
        controller.restart()
        net.bring_to(Stage.SYNCED)
        net.advance(PING)

        def start(alias, *force):
            answer = controller.masternode("start-alias", alias, *force)
            return f"{answer['result']}: {answer.get('errorMessage')}"

        for alias in "mn1", "mn2", "mn3":
            self.assertEqual(start(alias), "successful: None")
        for alias, reason in {
                "open": "should be locked 6 months", "short": "should be locked 6 months",
                "more": "should have 1000 KOVA", "change": "should have 1000 KOVA",
                "nowhere": "Failed to find Masternode UTXO"}.items():
            self.assertIn(reason, start(alias))

        one, two, three = net.masternodes
        net.wait_for_all(lambda node: len(node.masternodelist()) == 3, "the list")
        self.wait_for_status(two, "listed with another key")
        net.advance(PING)
        net.wait_for_state("ENABLED", [first, healthy])
        self.assertIn("left alone: It was started 10 minutes ago and has not answered", start("mn2"))

        announced = controller.masternodelist("activeseconds")[healthy.outpoint]
        answer = controller.masternode("start-all")
        self.assertIn("started 1 masternodes, failed to start 5, total 6, left 3 alone",
                      answer["overall"])
        self.assertIn("left alone: It is enabled and answers", start("mn3"))
        self.assertEqual(controller.masternodelist("activeseconds")[healthy.outpoint], announced)
        self.assertEqual(start("mn3", "force"), "successful: None")
        net.wait_for_state("PRE_ENABLED", [healthy])

        self.wait_for_status(one, "both together earn as much as one")

        three.stop()
        three.args = [arg.replace("=240.0.0.3:", "=240.0.0.33:") for arg in three.args]
        three.start()
        self.wait_for_status(three, f"listed for {healthy.service}, and this node is at 240.0.0.33:")


if __name__ == "__main__":
    framework.main()
