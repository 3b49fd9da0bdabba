"""Applications, assets and candy through their commands: used, refused, undone, killed, shared."""
import copy
import http.client
import os
import random
import threading
import time

import framework
from framework import RPCError, wait_until

# Candy can be claimed a day of mined blocks after it was put aside.
os.environ["KOVA_TEST_MINED"] = "1"
DAY = 576

NOTES = ["Notes", "Keeps notes", 2, "Grace"]
LEAF = ["LEAF", "Leaf", "Grows", "piece", 10000, 5000, 4, True, True, 1000, 1, "first"]


class Story:
    """Everything that one can do with an application and an asset, step by step.

    A step's evidence is a query that finds something, in a block or waiting, once it was done.
    """
    STEPS = ("register", "grant", "revoke", "extend", "issue", "add", "transfer", "transfer_many",
             "destroy", "put", "claim")

    def __init__(self, node, friend):
        self.node = node
        self.friend = friend
        node.generate(130)

    @property
    def app(self):
        return self.node.getapplist()["appList"][0]

    @property
    def asset(self):
        return self.node.getassetlist()["assetList"][0]

    def funded(self, admin):
        """The administrator of an application or an asset pays from his own address."""
        self.node.sendtoaddress(admin, 1)
        self.node.generate(1)
        return admin

    def register(self):
        return self.node.registerapp(*NOTES)

    def grant(self):
        self.funded(self.node.getappinfo(self.app)["adminKovaAddress"])
        return self.node.setappauth(1, self.app, self.friend, 1000)

    def revoke(self):
        return self.node.setappauth(2, self.app, self.friend, 1000)

    def extend(self):
        admin = self.funded(self.node.getappinfo(self.app)["adminKovaAddress"])
        return self.node.createextenddatatx(1, admin, self.app, 1000, "a note")

    def issue(self):
        return self.node.issueasset(*LEAF)

    def add(self):
        self.funded(self.node.getassetinfo(self.asset)["adminKovaAddress"])
        return self.node.addissueasset(self.asset, 500, "more")

    def transfer(self):
        return self.node.transferasset(self.friend, self.asset, "7.5", 0, "a gift")

    def transfer_many(self):
        return self.node.transfermanyasset(self.asset, [
            {"kovaAddress": self.friend, "assetAmount": 2, "lockTime": 3, "remarks": "for later"},
            {"kovaAddress": self.friend, "assetAmount": "0.5"}])

    def destroy(self):
        return self.node.destoryasset(self.asset, 20)

    def put(self):
        return self.node.putcandy(self.asset, 100, 2, "sweet")

    def claim(self):
        missing = DAY + self.node.getallcandyheight()["heightList"][-1] - self.node.getblockcount()
        if missing > 0:
            self.node.generate(missing)
        return self.node.getcandy(self.asset)

    def evidence(self, step):
        queries = {
            "register": lambda: self.node.getapplist()["appList"],
            "grant": lambda: self.node.getapptxids(self.app, 3, 1)["txList"],
            "revoke": lambda: self.node.getapptxids(self.app, 3, 2)["txList"],
            "extend": lambda: self.node.getapptxids(self.app, 4)["txList"],
            "issue": lambda: self.node.getassetlist()["assetList"],
            "transfer_many": lambda: self.node.getassetidtxids(self.asset, 3)["txList"],
        }
        classes = {"add": 5, "destroy": 6, "transfer": 7, "put": 8, "claim": 9}
        try:
            if step in queries:
                return queries[step]()
            found = self.node.getassetidtxids(self.asset, classes[step])["txList"]
            # The issue puts candy aside as well.
            return found[1:] if step == "put" else found
        except RPCError as error:
            assert error.code == -525, error
            return []

    def tell(self):
        for step in self.STEPS:
            getattr(self, step)()
            self.node.generate(1)


def query(node, friend):
    """What a node knows of all applications, assets and candy."""
    def answer(method, *params):
        try:
            return node.call(method, *params)
        except RPCError as error:
            return str(error)

    apps, assets = answer("getapplist"), answer("getassetlist")
    known = [apps, assets, answer("getallcandyheight"), answer("getapplistbyaddress", friend),
             answer("getassetlistbyaddress", friend)]
    for app in apps["appList"]:
        known += [answer("getappinfo", app), answer("getapptxids", app),
                  answer("getauthlist", app, friend)]
        known += [answer("getappdetails", txid) for txid in known[-2]["txList"]]
    for asset in assets["assetList"]:
        info = answer("getassetinfo", asset)
        known += [info, answer("getaddresscandylist", asset), answer("getassetidtxids", asset, 1)]
        known += [answer("getassetdetails", txid) for txid in known[-1]["txList"]]
        known += [answer("getaddrassetbalance", address, asset)
                  for address in (friend, info["adminKovaAddress"])]
    return known


class AppTest(framework.NodeTest):
    def started(self, *args):
        node = self.node(*args, program=framework.KOVAD_LOWHEIGHTS)
        node.start()
        return node

    def expect_same_tip(self, *nodes):
        wait_until(lambda: len({node.getbestblockhash() for node in nodes}) == 1, "the same tip")

    def expect_refusals(self, refusals):
        for method, params, code, text in refusals:
            with self.subTest(method, params=params):
                self.assertRPCError(code, text, method, *params)

    def test_two_nodes(self):
        """Everything is used by one node and seen by another, which claims candy as well."""
        admin = self.started()
        friend = self.started(f"-addnode=127.0.0.1:{admin.port}")
        wait_until(admin.getpeerinfo, "the connection")
        address = friend.getnewaddress()
        story = Story(admin, address)
        admin.sendtoaddress(address, 1000)
        admin.generate(1)
        story.tell()
        self.expect_same_tip(admin, friend)
        self.assertEqual(query(admin, address), query(friend, address))

        info = admin.getassetinfo(story.asset)
        self.assertEqual([info[key] for key in ("assetTotalAmount", "firstActualAmount",
                                                "alreadyIssueAmount", "candyTotalAmount",
                                                "destoryTotalAmout")],
                         ["10000.0000", "4000.0000", "5500.0000", "1100.0000", "20.0000"])
        self.assertEqual(friend.getaddrassetbalance(address, story.asset),
                         {"ReceiveAmount": "10.0000", "SendAmount": "0.0000",
                          "totalAmount": "10.0000", "lockAmount": "2.0000"})
        mine = friend.getlocalassetinfo(story.asset)
        self.assertEqual((mine["assetAvailAmount"], mine["assetLockAmount"]), ("8.0000", "2.0000"))

        for _ in range(3):
            friend.mnsync("next")
        wait_until(lambda: "GetAllCandyInfo finished" in friend.log(), "the list of candy")
        self.assertEqual([candy["assetCandyAmount"]
                          for candy in friend.getavailablecandylist()["candyList"]],
                         ["100.0000", "1000.0000"])
        heights = friend.getallcandyheight()["heightList"]
        coins = friend.getaddressamountbyheight(heights[0], address)
        self.assertEqual(coins["amount"], 1000)
        share = int(1000 / coins["totalAmount"] * 10000000) / 10000
        claims = friend.getcandy(story.asset)
        self.assertEqual(len(claims), 2)
        self.assertIn(f"{share:.4f}", [claim["assetAmount"] for claim in claims])
        self.assertEqual(friend.getcandy(story.asset), [])
        self.assertRPCError(-528, "Collecting available candy list", friend.getavailablecandylist)
        wait_until(lambda: len(admin.getrawmempool()) == 2, "the claims")
        admin.generate(1)
        self.expect_same_tip(admin, friend)
        self.assertEqual(query(admin, address), query(friend, address))

    def test_undone_step_by_step(self):
        """Without a block the node knows what it knew before it, and with it the same again."""
        node = self.started()
        stranger = node.createmultisig(1, [node.validateaddress(node.getnewaddress())["pubkey"]])
        story = Story(node, stranger["address"])
        known = {}
        for step in story.STEPS:
            known[node.getblockcount()] = query(node, story.friend)
            getattr(story, step)()
            node.generate(1)
        last = query(node, story.friend)

        # Without a wallet nothing brings the transactions back.
        other = self.node("-disablewallet", program=framework.KOVAD_LOWHEIGHTS)
        other.start(f"-addnode=127.0.0.1:{node.port}")
        self.expect_same_tip(node, other)
        other.restart()
        for height in sorted(known, reverse=True):
            with self.subTest(height=height):
                undone = other.getblockhash(height + 1)
                other.invalidateblock(undone)
                other.restart()
                self.assertEqual(other.getblockcount(), height)
                self.assertEqual(query(other, story.friend), known[height])
        other.reconsiderblock(undone)
        self.assertEqual(other.getbestblockhash(), node.getbestblockhash())
        self.assertEqual(query(other, story.friend), last)

    def test_replaced_chain(self):
        """A longer chain takes every step back, and the wallet brings them all into it."""
        node = self.started()
        other = self.started()
        story = Story(node, other.getnewaddress())
        peer = f"-addnode=127.0.0.1:{node.port}"
        other.restart(peer)
        self.expect_same_tip(node, other)
        other.restart()
        before = query(other, story.friend)
        # Claims wait for more blocks than a longer chain may replace.
        steps = story.STEPS[:-1]
        for step in steps:
            getattr(story, step)()
            node.generate(1)
        told = self.totals(story)

        other.generate(node.getblockcount() - other.getblockcount() + 1)
        other.restart(peer)
        self.expect_same_tip(node, other)
        self.assertEqual(query(other, story.friend), before)
        # Each waits until what it refers to stands in a block.
        for _ in steps:
            node.generate(1)
        self.assertEqual(self.totals(story), told)
        self.expect_same_tip(node, other)
        self.assertEqual(query(other, story.friend), query(node, story.friend))

    def totals(self, story):
        """What the steps come to, whatever blocks they stand in."""
        info = story.node.getassetinfo(story.asset)
        del info["issueTime"]
        return [info, story.node.getauthlist(story.app, story.friend),
                story.node.getaddrassetbalance(story.friend, story.asset)["totalAmount"],
                sorted(story.node.getapptxids(story.app)["txList"]),
                sorted(story.node.getassetidtxids(story.asset, 1)["txList"])]

    def test_killed_in_the_middle(self):
        """Whenever the node dies, a step was done once or can be done again."""
        node = self.started()
        story = Story(node, node.getnewaddress())
        for step in story.STEPS:
            node.restart()
            self.synchronise(node)
            # Claims wait for many blocks, and there is one for each time candy was put aside.
            longest, times = (0.5, 2) if step == "claim" else (0.03, 1)
            delay = random.uniform(0, longest)
            print(f"{step}: killed after {delay:.4f} seconds")
            self.kill_during(story, step, delay)
            node.start()
            self.synchronise(node)
            # The wallet offers again what it kept; some of it waits for the next block.
            node.generate(1)
            if len(story.evidence(step)) < times:
                getattr(story, step)()
            self.assertEqual(len(story.evidence(step)), times)
            node.generate(1)
            self.assertEqual(node.getrawmempool(), [])
        info = node.getassetinfo(story.asset)
        self.assertEqual((info["alreadyIssueAmount"], info["destoryTotalAmout"]),
                         ("5500.0000", "20.0000"))
        self.assertTrue(node.verifychain(4, 0))

    def synchronise(self, node):
        """After a start the node waits for news; there are none."""
        while not node.mnsync("status")["IsBlockchainSynced"]:
            node.mnsync("next")

    def kill_during(self, story, step, delay):
        other = copy.copy(story)
        other.node = copy.copy(story.node)
        other.node.connection = None

        def go():
            try:
                if not other.evidence(step):
                    getattr(other, step)()
                other.node.generate(1)
            except (OSError, http.client.HTTPException):
                pass  # the node is gone

        thread = threading.Thread(target=go)
        thread.start()
        time.sleep(delay)
        story.node.kill()
        thread.join()
        other.node.disconnect()


if __name__ == "__main__":
    framework.main()
