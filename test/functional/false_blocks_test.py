"""A masternode whose owner makes other blocks than he should, and strangers who make some."""
import framework
import p2p
from framework import wait_until
from masternode_network import SLOT, MasternodeNetwork, Stage


class FalseBlocksTest(framework.NodeTest):
    def cheat(self, cheat, fork, times, *key):
        """His blocks of those times on top of a height, in hexadecimal. With a key, a stranger's."""
        cheat.mnsync("reset")  # so it signs nothing by itself
        if cheat.getblockcount() > fork:
            cheat.invalidateblock(cheat.getblockhash(fork + 1))
        blocks = [cheat.cheat(seconds, *key) for seconds in times]
        self.assertEqual(cheat.getblockcount(), fork + len(blocks))
        return blocks

    def wait_for_agreement(self, net, nodes, minutes):
        """Until they have one chain, and keep it."""
        agreed = 0
        for _ in range(minutes * 60 // SLOT):
            agreed = agreed + 1 if net.agree_in_next_slot(nodes) else 0
            if agreed == 5:
                return
        self.fail("the network is apart")

    def spend(self, payer, coin, payee):
        """A signed transaction that gives the whole coin to a node."""
        raw = payer.createrawtransaction([{"txid": coin["txid"], "vout": coin["vout"]}],
                                         {payee.getnewaddress(): round(coin["amount"] - 0.01, 8)})
        return payer.signrawtransaction(raw)["hex"]

    def test_a_node_that_was_away(self):
        """One masternode's blocks neither show confirmations nor keep it from the network."""
        net = MasternodeNetwork(self)
        away = net.add_node(start=False)
        net.bring_to(Stage.PRODUCING)
        net.produce(50)
        cheat = net.masternodes[0]
        net.cut_off(away)
        net.cut_off(cheat)
        fork, before = away.getblockcount(), net.tip()["time"]
        net.produce(28)
        for block in self.cheat(cheat, fork, range(before + 28, before + 20 * 28, 28)):
            away.takeblock(block)
        self.assertEqual(away.getblockcount(), fork)
        net.reconnect(away)
        net.wait_for_tip()
        net.expect_nobody_charged()

    def test_a_branch_to_reconsider(self):
        """The spork for blocks that are held back helps no stranger."""
        net = MasternodeNetwork(self, masternodes=4).bring_to(Stage.PRODUCING)
        net.produce(10)
        cheat = net.masternodes[0]
        net.cut_off(cheat)
        fork, before = cheat.getblockcount(), net.tip()["time"]
        net.produce(17)
        blocks = self.cheat(cheat, fork, range(before + 28, before + 20 * 28 + 1, 28),
                            net.controller.masternode("genkey"))
        for node in net.connected():
            for block in blocks:
                node.takeblock(block)
        net.spork("SPORK_12_RECONSIDER_BLOCKS", 25)
        net.wait_for_all(lambda node: "Reconsider Last 25 Blocks" in node.log(), "the spork")
        self.assertIn(20, [tip["branchlen"] for tip in net.controller.getchaintips()])
        self.assertEqual(net.controller.getblockcount(), fork + 17)
        net.produce(3)
        self.assertEqual(net.controller.getblockcount(), fork + 20)

    def test_a_shop_with_a_lock(self):
        """The network takes a block that breaks the lock. The shop goes there once most masternodes
        have built on it, and not to the blocks of a single one."""
        net = MasternodeNetwork(self, masternodes=7, blocks=125)
        shop = net.add_node(start=False)
        net.bring_to(Stage.PRODUCING)
        net.produce(50)
        controller, cheat = net.controller, net.masternodes[0]
        while net.seat_at(net.time + SLOT) == cheat:
            net.produce()
        coin = next(coin for coin in controller.listunspent(6) if 10 < coin["amount"] <= 1000)
        payment, theft = (self.spend(controller, coin, payee) for payee in (shop, controller))
        net.cut_off(cheat)
        txid = controller.sendrawtransaction(payment, False, True)
        wait_until(lambda: txid in shop.getrawmempool() and shop.gettransaction(txid)["instantlock"],
                   "the lock")
        # After their restart the others know of no lock.
        honest = [controller, *net.masternodes[1:]]
        for node in honest:
            node.restart()
        net.wait_for_sync(honest)
        stolen = net.producer_at(net.time + SLOT).sendrawtransaction(theft)
        fork, before = controller.getblockcount(), net.time
        net.let_slots_pass([honest], 60)
        self.assertEqual(shop.getblockcount(), fork)
        net.let_slots_pass([honest], 740)
        self.assertIn(stolen, controller.getblock(controller.getblockhash(fork + 1))["tx"])

        for block in self.cheat(cheat, fork, range(before + 28, before + 20 * 28, 28)):
            shop.takeblock(block)
        self.assertIn(19, [tip["branchlen"] for tip in shop.getchaintips()])
        net.wait_for_tip()
        self.assertNotIn(txid, shop.getrawmempool())

    def test_two_chains_into_a_gap(self):
        """After a standstill one masternode gives each half of the network its own blocks."""
        net = MasternodeNetwork(self, masternodes=7).bring_to(Stage.PRODUCING)
        net.produce(50)
        cheat, *honest = net.masternodes
        honest.insert(0, net.controller)
        net.cut_off(cheat)
        fork, before = cheat.getblockcount(), net.tip()["time"]
        for node in reversed(honest):
            node.stop()
        cheat.mnsync("reset")  # before its clock reaches its turn
        net.advance(960)
        chains = [self.cheat(cheat, fork, range(before + step, before + 23 * step + 1, step))
                  for step in (28, 29)]
        for node in honest:
            node.start()
        for number, node in enumerate(honest):
            for block in chains[number % 2]:
                node.takeblock(block)
        self.wait_for_agreement(net, honest, 40)

    def separate(self, net, honest):
        for node in honest[1:]:
            net.cut_off(node)

    def meet_again(self, net, honest):
        """As two halves, in each of which all nodes hear each other."""
        for node in honest[1:]:
            net.reconnect(node)
        for node in honest[3::2]:
            node.addnode(f"127.0.0.1:{honest[1].port}", "onetry")

    def show_each_half_another(self, honest, rivals):
        """One of two blocks whose time has come. The nodes are separate."""
        for number, node in enumerate(honest):
            node.takeblock(rivals[number % 2])
            self.assertEqual(node.getbestblockhash(), honest[number % 2].getbestblockhash())
        self.assertNotEqual(honest[0].getbestblockhash(), honest[1].getbestblockhash())

    def test_a_collateral_that_is_spent_on_one_branch(self):
        """Each half of the network gets another block to end a loop, and one spends the collateral."""
        net = MasternodeNetwork(self, masternodes=7).bring_to(Stage.PRODUCING)
        net.produce(10)
        while net.controller.getblockcount() % 9 != 8:
            net.produce()
        cheat = net.seat_at(net.time + SLOT)
        honest = [node for node in net.nodes if node != cheat]
        net.cut_off(cheat)
        collateral = net.collaterals[net.masternodes.index(cheat)]
        for node in net.nodes:
            node.endlock(collateral.txid, int(collateral.index))
        fork, turn = cheat.getblockcount(), [net.time + SLOT]
        cheat.mnsync("reset")  # before its clock reaches its turn
        cheat.setmocktime(*turn)
        rivals = self.cheat(cheat, fork, turn)
        cheat.invalidateblock(cheat.getbestblockhash())
        coin = {"txid": collateral.txid, "vout": collateral.index, "amount": 1000}
        txid = cheat.sendrawtransaction(self.spend(net.controller, coin, net.controller))
        rivals += self.cheat(cheat, fork, turn)
        self.assertIn(txid, cheat.getblock(cheat.getbestblockhash())["tx"])

        self.separate(net, honest)
        net.advance(SLOT)
        self.show_each_half_another(honest, rivals)
        self.meet_again(net, honest)
        self.wait_for_agreement(net, honest, 15)
        net.produce(12)  # also in the loops that follow

    def other_keys(self, net, collateral, count):
        """New operating keys of a masternode, which the controller can announce as key0 and so on."""
        controller = net.controller
        keys = [controller.masternode("genkey") for _ in range(count)]
        with open(controller.chaindir / "masternode.conf", "a") as conf:
            for number, key in enumerate(keys):
                conf.write(f"key{number} {collateral.service} {key} {collateral.txid} "
                           f"{collateral.index}\n")
        controller.restart()
        net.wait_for_sync([controller])
        wait_until(lambda: net.seat_at(net.time + SLOT), "its loop")
        return keys

    def announcement(self, net, number):
        return net.controller.masternodebroadcast("create-alias", f"key{number}")["hex"]

    def test_new_operating_keys_in_every_turn(self):
        """Each half of the network hears of another one, and gets a block of it."""
        net = MasternodeNetwork(self, masternodes=7).bring_to(Stage.PRODUCING)
        cheat, collateral = net.masternodes[0], net.collaterals[0]
        cheat.stop()
        honest = net.running()
        keys = self.other_keys(net, collateral, 5)
        net.controller.masternodebroadcast("relay", self.announcement(net, 0))
        for first in 1, 3:
            net.produce(9)  # the commands relay one announcement in five minutes
            while net.seat_at(net.time + SLOT) != cheat:
                net.produce()
            self.separate(net, honest)
            announced = [self.announcement(net, first + half) for half in range(2)]
            for number, node in enumerate(honest):
                node.masternodebroadcast("relay", announced[number % 2])
            net.advance(SLOT)
            # Any masternode of a half can make the block.
            rivals = [node.cheat(net.time, key)
                      for node, key in zip((honest[2], honest[1]), keys[first:])]
            self.show_each_half_another(honest, rivals)
            self.meet_again(net, honest)
            # Each half takes the other's blocks after 105 seconds, and then the next few decide.
            self.assertTrue(any(net.agree_in_next_slot(honest) for _ in range(12)))
        self.wait_for_agreement(net, honest, 5)

        def list_one_key():
            """Nodes tell each other of an entry once a minute, and a new one stays half a minute."""
            net.produce()
            return len({node.masternodelist("pubkey")[collateral.outpoint] for node in honest}) == 1

        wait_until(list_one_key, "one key in all lists")

    def test_old_announcements_that_are_repeated(self):
        """They neither silence a masternode nor give a former host its turn."""
        net = MasternodeNetwork(self, masternodes=4).bring_to(Stage.PRODUCING)
        controller, owner, collateral = net.controller, net.masternodes[0], net.collaterals[0]
        keys = self.other_keys(net, collateral, 3)
        old = []
        for number in range(len(keys)):
            old.append(self.announcement(net, number))
            net.produce(2)
        answer = controller.masternode("start-alias", collateral.alias, "force")
        self.assertEqual(answer["result"], "successful")
        net.wait_for_state("PRE_ENABLED", [collateral])
        for node in net.nodes:
            with p2p.Peer(node) as stranger:
                for announced in old:
                    stranger.send("mnb", bytes.fromhex(announced)[1:])
                stranger.sync()
        net.produce(9)

        while net.seat_at(net.time + SLOT) != owner:
            net.produce()
        owner.stop()
        net.advance(SLOT)
        tip = controller.getbestblockhash()
        stolen = net.masternodes[1].cheat(net.time, keys[0])
        for node in net.running():
            node.takeblock(stolen)
            self.assertEqual(node.getbestblockhash(), tip)

    def test_old_keys_after_the_others_have_changed_theirs(self):
        """Neither a former host takes back all blocks since, nor a masternode that kept its key."""
        net = MasternodeNetwork(self, masternodes=5).bring_to(Stage.PRODUCING)
        net.produce(75)
        cheat, stolen = net.masternodes[0], net.collaterals[1].key
        fork, before = net.controller.getblockcount(), net.time
        net.change_keys(net.masternodes[1:])
        net.cut_off(cheat)
        net.produce(65)

        tip = net.wait_for_tip()
        for key in [stolen], []:
            blocks = self.cheat(cheat, fork, range(before + 28, before + 25 * 28, 28), *key)
            for node in net.connected():
                for block in blocks:
                    node.takeblock(block)
                self.assertEqual(node.getbestblockhash(), tip)
        net.produce(2)
        self.assertEqual(net.controller.getblockcount(), fork + 67)

    def test_a_first_download(self):
        """A lower chain on the last mined block, which is there first."""
        net = MasternodeNetwork(self).bring_to(Stage.PRODUCING)
        net.produce(65)
        cheat, fork = net.masternodes[0], net.first_produced - 1
        net.cut_off(cheat)
        before = cheat.getblockheader(cheat.getblockhash(fork))["time"]
        self.cheat(cheat, fork, range(before + 28, before + 21 * 28, 28))
        while not cheat.mnsync("status")["IsSynced"]:  # else it takes no connection
            cheat.mnsync("next")
        cheat.setnetworkactive(True)
        new = net.add_node(start=False)
        net.connect_to(new, cheat.port)
        new.start()

        def has_his_blocks():
            if not new.getpeerinfo():  # the clock stands still, so it does not try again by itself
                new.addnode(f"127.0.0.1:{cheat.port}", "onetry")
            return new.getblockcount() >= fork + 20  # he may go on

        wait_until(has_his_blocks, "his blocks", step=0.5)
        new.addnode(f"127.0.0.1:{net.controller.port}", "onetry")
        # His list holds nobody else until the others have pinged again.
        self.wait_for_agreement(net, [new, net.controller], 30)


if __name__ == "__main__":
    framework.main()
