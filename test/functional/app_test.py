"""Applications, assets and candy through their commands: used, refused, undone, killed, shared."""
import contextlib
import http.client
import json
import os
import shutil
import time
import urllib.request

import framework
from framework import RPCError, wait_until

# Candy can be claimed a day of mined blocks after it was put aside.
os.environ["KOVA_TEST_MINED"] = "1"
DAY = 576

NOTES = ["Notes", "Keeps notes", 2, "Grace"]
LEAF = ["LEAF", "Leaf", "Grows", "piece", 10000, 5000, 4, True, True, 1000, 1, "first"]
NOTHING = "0" * 64


def but(params, *changes):
    """The parameters with other values at some positions."""
    changed = list(params)
    for position, value in changes:
        changed[position] = value
    return changed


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
        # A peer that falls behind the miner synchronises anew, and is charged for asking again.
        node = self.node("-banscore=1000000", *args, program=framework.KOVAD_LOWHEIGHTS)
        node.start()
        return node

    def expect_same_tip(self, *nodes):
        wait_until(lambda: len({node.getbestblockhash() for node in nodes}) == 1, "the same tip")

    def expect_refusals(self, method, refusals):
        for code, text, params in refusals:
            with self.subTest(params=params):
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

        self.synchronized(friend)
        self.expect_candy(friend, "100.0000", "1000.0000")
        self.assertRPCError(-620, "Insufficient asset funds", friend.transferasset, address,
                            story.asset, "8.0001")
        heights = friend.getallcandyheight()["heightList"]
        coins = friend.getaddressamountbyheight(heights[0], address)
        self.assertEqual(coins["amount"], 1000)
        share = int(1000 / coins["totalAmount"] * 10000000) / 10000
        claims = friend.getcandy(story.asset)
        self.assertEqual(len(claims), 2)
        self.assertIn(f"{share:.4f}", [claim["assetAmount"] for claim in claims])
        self.assertEqual(friend.getcandy(story.asset), [])
        self.expect_candy(friend)
        wait_until(lambda: len(admin.getrawmempool()) == 2, "the claims")
        admin.generate(1)
        self.expect_same_tip(admin, friend)
        self.assertEqual(query(admin, address), query(friend, address))

    def expect_candy(self, node, *amounts):
        """Waits until the node lists these as claimable, the newest first."""
        def listed():
            try:
                candies = node.getavailablecandylist()["candyList"]
            except RPCError as error:
                assert error.code == -528, error
                candies = []
            return [put["assetCandyAmount"] for put in candies] == list(amounts)
        wait_until(listed, f"a list of {amounts}")

    def synchronized(self, node):
        for _ in range(3):
            node.mnsync("next")

    def test_candy_is_listed_while_a_block_holds_it(self):
        node = self.started()
        story = Story(node, node.getnewaddress())
        story.issue()
        node.generate(1)
        self.synchronized(node)
        self.expect_candy(node, "1000.0000")
        story.put()
        block = node.generate(1)[0]
        self.expect_candy(node, "100.0000", "1000.0000")
        node.invalidateblock(block)
        self.expect_candy(node, "1000.0000")
        node.generate(1)
        self.expect_candy(node, "100.0000", "1000.0000")

    def test_candy_is_listed_until_a_claim_of_it_stands(self):
        """Two copies of a wallet claim the same candy, and so get in each other's way."""
        stranger = self.started()
        address = stranger.getnewaddress()
        key = stranger.dumpprivkey(address)
        stranger.stop()
        node = self.started()
        story = Story(node, address)
        node.sendtoaddress(address, 1000)
        story.issue()
        node.generate(DAY + 1)
        node.stop()
        twin = self.node(program=framework.KOVAD_LOWHEIGHTS)
        shutil.copytree(node.chaindir, twin.chaindir)
        for either in (node, twin):
            either.start()
            self.synchronized(either)
            self.expect_candy(either, "1000.0000")

        def pass_on(blocks):
            for block in blocks:
                node.submitblock(twin.getblock(block, False))
            self.assertEqual(node.getbestblockhash(), blocks[-1])

        # The other copy spends the coins that the claim needs for its fee.
        story.claim()
        self.expect_candy(node)
        twin.sendtoaddress(twin.getnewaddress(), twin.getbalance(), "", "", True)
        pass_on(twin.generate(1))
        self.expect_candy(node, "1000.0000")

        # After three days the pool lets the claim go as soon as something else comes in.
        story.claim()
        self.expect_candy(node)
        coin = node.listunspent()[0]
        payment = node.signrawtransaction(
            node.createrawtransaction([coin], {address: coin["amount"] - 0.01}))["hex"]
        node.setmocktime(int(time.time()) + 73 * 3600)
        self.assertEqual([node.sendrawtransaction(payment)], node.getrawmempool())
        self.expect_candy(node, "1000.0000")
        node.setmocktime(0)

        twin.getcandy(story.asset)
        pass_on(twin.generate(1))
        self.expect_candy(node)

        # A key that held coins when the candy was put aside has a share of its own.
        node.importprivkey(key, "", False)
        node.setmocktime(int(time.time()) + 100 * 3600)
        self.expect_candy(node, "1000.0000")

    def test_refused_names_and_records(self):
        node = self.started()
        self.assertRPCError(-527, "Synchronizing block data", node.registerapp, "", "", 0, "")
        story = Story(node, node.getnewaddress())
        company = but(NOTES, (2, 1)) + ["https://example.org"] * 3
        self.expect_refusals(node.registerapp, [
            (-504, "Invalid app name", but(NOTES, (0, "N"))),
            (-504, "Invalid app name", but(NOTES, (0, "N" * 51))),
            (-504, "reserved words", but(NOTES, (0, " KovaPay "))),
            (-506, "Invalid app description", but(NOTES, (1, "  "))),
            *((-507, "Invalid developer type", but(NOTES, (2, kind))) for kind in (0, 3, 256, 257)),
            (-508, "Invalid developer name", but(NOTES, (3, "JPOS"))),
            (-32602, "Need more company information", company[:6]),
            (-509, "Invalid web url", but(company, (4, "http://"))),
            (-510, "Invalid app logo url", but(company, (5, "ftp://example.org"))),
            (-511, "Invalid app cover url", but(company, (6, ""))),
        ])
        self.expect_refusals(node.issueasset, [
            *((-600, "Invalid asset short name", but(LEAF, (0, name)))
              for name in ("L", "LE AF", "1LEAF", "L" * 21)),
            (-600, "reserved words", but(LEAF, (0, "Eth"))),
            (-602, "Invalid asset name", but(LEAF, (1, "Leaf-1"))),
            (-602, "reserved words", but(LEAF, (1, "Kova"))),
            (-604, "Invalid asset description", but(LEAF, (2, ""))),
            (-605, "Invalid asset unit", but(LEAF, (3, "p1"))),
            (-605, "reserved words", but(LEAF, (3, "tKOVA"))),
            *((-610, "Invalid asset decimals", but(LEAF, (6, places))) for places in (3, 11)),
            (-3, "Asset amount out of range", but(LEAF, (4, -1))),
            (-3, "Invalid amount", but(LEAF, (4, "200000000000000.0001"))),
            (-607, "Invalid first issue amount", but(LEAF, (5, 0))),
            (-608, "First issue amount exceed total amount", but(LEAF, (5, "10000.0001"))),
            (-8, "Need candy information", LEAF[:10]),
            *((-611, "Candy amount out of range", but(LEAF, (9, candy)))
              for candy in ("9.9999", "1000.0001")),
            (-612, "Candy amout exceed first issue amount", but(LEAF, (5, 1000))),
            *((-613, "Invalid candy expired (min: 1, max: 3)", but(LEAF, (10, months)))
              for months in (0, 4)),
            (-609, "Invalid first actual amount (min: 100)", but(LEAF, (5, "1099.9999"))),
            (-614, "Invalid remarks", but(LEAF, (11, "x" * 501))),
        ])
        for place in ("the pool", "a block"):
            with self.subTest(place):
                if place == "the pool":
                    story.register()
                    story.issue()
                else:
                    node.generate(1)
                self.assertRPCError(-505, "Existent app name", node.registerapp,
                                    *but(NOTES, (0, "nOTES")))
                self.assertRPCError(-601, "Existent asset short name", node.issueasset,
                                    *but(LEAF, (0, "leaf")))
                self.assertRPCError(-603, "Existent asset name", node.issueasset,
                                    *but(LEAF, (0, "OAK"), (1, "LEAF")))

    def test_refused_changes(self):
        node = self.started()
        story = Story(node, node.getnewaddress())
        stranger = node.createmultisig(
            1, [node.validateaddress(story.friend)["pubkey"]])["address"]
        story.register()
        story.issue()
        oak = node.issueasset(*but(LEAF, (0, "OAK"), (1, "Oak"), (7, False), (8, False)))["assetId"]
        leaf = next(asset for asset in node.getassetlist()["assetList"] if asset != oak)
        self.assertRPCError(-616, "Non-existent asset id", node.transferasset, story.friend, leaf, 1)
        node.generate(1)
        app, friend = story.app, story.friend
        admin = node.getappinfo(app)["adminKovaAddress"]

        self.expect_refusals(node.setappauth, [
            (-513, "Invalid set type", (3, app, friend, 1)),
            (-500, "Non-existent app id", (1, NOTHING, friend, 1)),
            (-514, "Invalid user's address", (1, app, "somebody", 1)),
            (-514, "user address is app owner", (1, app, admin, 1)),
            *((-516, "Invalid app authority command", (1, app, friend, authority))
              for authority in (-1, 2, 999, 2 ** 32)),
            (-519, "Non-existent authority", (2, app, friend, 1000)),
        ])
        self.expect_refusals(node.createextenddatatx, [
            (-522, "Invalid app transaction type", (3, admin, app, 1000, "a note")),
            (-514, "Invalid user's address", (1, "somebody", app, 1000, "a note")),
            (-515, "You don't have user address", (1, stranger, app, 1000, "a note")),
            (-500, "Non-existent app id", (1, admin, leaf, 1000, "a note")),
            (-516, "Invalid app authority command", (1, admin, app, 999, "a note")),
            (-521, "Current User's permission is denied", (1, friend, app, 1000, "a note")),
            (-523, "Invalid extend data", (1, admin, app, 1000, "x" * 2957)),
        ])
        self.expect_refusals(node.addissueasset, [
            (-616, "Non-existent asset id", (NOTHING, 1)),
            (-617, "Invalid asset amount", (leaf, 0)),
            (-3, "Invalid amount", (leaf, "0.00001")),
            (-618, "Added amount exceed total amount", (leaf, "5000.0001")),
        ])
        self.expect_refusals(node.transferasset, [
            (-514, "Invalid receiver's address", ("somebody", leaf, 1)),
            *((-621, "Invalid locked month", (friend, leaf, 1, months)) for months in (-1, 121)),
            (-614, "Invalid remarks", (friend, leaf, 1, 0, "x" * 501)),
            (-620, "Insufficient asset funds", (friend, leaf, "4000.0001")),
        ])
        self.expect_refusals(node.transfermanyasset, [
            (-4, "Transaction amounts must be positive", (leaf, [])),
            *((code, text, (leaf, [{"kovaAddress": friend, "assetAmount": 1, **change}]))
              for code, text, change in [
                  (-8, "missing kovaAddress key", {"kovaAddress": None}),
                  (-5, "Invalid Kova address", {"kovaAddress": "somebody"}),
                  (-617, "Invalid asset amount", {"assetAmount": 0}),
                  (-8, "Invalid parameter:lockTime", {"lockTime": "6"}),
                  (-8, "unknown key: locktime", {"locktime": 6}),
                  (-8, "Invalid parameter:remarks", {"remarks": 5})]),
        ])
        self.expect_refusals(node.destoryasset, [
            (-619, "Disable to destory asset", (oak, "much")),
            (-620, "Insufficient asset funds", (leaf, 5000)),
        ])
        self.expect_refusals(node.putcandy, [
            (-611, "Candy amount out of range", (leaf, "9.9999", 1)),
            (-613, "Invalid candy expired", (leaf, 10, 4)),
        ])
        self.expect_refusals(node.getcandy, [(-616, "Non-existent asset id", (NOTHING,)),
                                             (-622, "Non-existent asset candy", (oak,))])
        self.assertEqual(node.getcandy(leaf), [])
        self.assertEqual(node.getrawmempool(), [])

    def test_refused_queries(self):
        node = self.started()
        address = node.getnewaddress()
        for code, text, method, *params in [
                (-526, "No app available about app id", "getappinfo", NOTHING),
                (-524, "No extend data available about transaction", "getextenddata", NOTHING),
                (-525, "No transaction available about app", "getapptxids", NOTHING),
                (-8, "Invalid type of app transaction", "getapptxids", NOTHING, 5),
                (-8, "Invalid type of app transaction", "getapptxids", NOTHING, 2, 1),
                (-513, "Invalid set auth type", "getapptxids", NOTHING, 3, 0),
                (-8, "Invalid address", "getaddressapptxids", "somebody", NOTHING),
                (-8, "Invalid address", "getapplistbyaddress", "somebody"),
                (-500, "Non-existent app id", "getauthlist", NOTHING, address),
                (-8, "No information available about transaction", "getappdetails", NOTHING),
                (-8, "No information available about transaction", "getassetdetails", NOTHING),
                (-625, "No asset available about asset id", "getassetinfo", NOTHING),
                (-625, "No asset available about asset id", "getlocalassetinfo", NOTHING),
                (-8, "Invalid type of transaction", "getassetidtxids", NOTHING, 257),
                (-525, "No transaction available about asset", "getassetidtxids", NOTHING, 9),
                (-525, "with specified address", "getaddrassettxids", "somebody", NOTHING, 1),
                (-8, "Invalid address", "getassetlistbyaddress", "somebody"),
                (-616, "Non-existent asset id", "getaddrassetbalance", address, NOTHING),
                (-8, "Invalid height", "getaddressamountbyheight", 0, "somebody"),
                (-5, "Invalid address", "getaddressamountbyheight", 1, "somebody"),
                (-8, "No kova or total kova available", "getaddressamountbyheight", 1, address),
                (-616, "Non-existent asset id", "getaddresscandylist", NOTHING),
                (-528, "Collecting available candy list", "getavailablecandylist"),
                (-32603, "does not fit the chain", "resetcandyheight"),
                (-1, "getassetlist", "getassetlist", "much")]:
            with self.subTest(method, params=params):
                self.assertRPCError(code, text, getattr(node, method), *params)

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

    def test_who_loses_a_name_keeps_his_coins(self):
        winner = self.started()
        winner.generate(130)
        loser = self.started(f"-addnode=127.0.0.1:{winner.port}")
        address = loser.getnewaddress()
        winner.sendtoaddress(address, 600)
        winner.generate(1)
        self.expect_same_tip(winner, loser)
        self.synchronized(loser)
        loser.setnetworkactive(False)
        lost = [loser.registerapp(*NOTES)["txId"]]
        lost.append(loser.sendtoaddress(address, 5))  # of the change
        self.assertLess(loser.getbalance(), 100)
        winner.registerapp(*but(NOTES, (3, "Edith")))
        block = winner.getblock(winner.generate(1)[0], False)

        loser.submitblock(block)
        self.assertEqual(loser.getbalance(), 600)
        self.assertEqual([loser.gettransaction(txid)["confirmations"] for txid in lost], [-1, -1])
        loser.restart()
        self.assertEqual(loser.getbalance(), 600)

        # Without that block and its transactions the name is free again.
        loser.invalidateblock(loser.getbestblockhash())
        loser.restart()
        loser.generate(1)
        self.assertEqual([loser.gettransaction(txid)["confirmations"] for txid in lost], [1, 1])

    def test_killed_in_the_middle(self):
        """Whenever the node dies, a step was done once or can be done again."""
        node = self.started()
        story = Story(node, node.getnewaddress())
        for step in story.STEPS:
            node.restart()
            self.synchronise(node)
            # Claims wait for many blocks, and there is one for each time candy was put aside.
            longest, times = (5000, 2) if step == "claim" else (100, 1)
            node.killatwrite(self.random.randrange(1, longest))
            with contextlib.suppress(OSError, http.client.HTTPException):
                getattr(story, step)()
                node.generate(1)
            node.kill()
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

    def test_what_moved_is_reported_whatever_the_record_declares(self):
        node = self.started("-walletbroadcast=0")
        story = Story(node, node.getnewaddress())
        node.sendrawtransaction(node.gettransaction(story.issue()["txId"])["hex"])
        node.generate(1)
        honest = node.gettransaction(story.destroy()["txId"])["hex"]
        # The record's field for the amount, from 200,000 base units to 2,000,000.
        declared, tenfold = "18c09a0c", "1880897a"
        self.assertEqual(honest.count(declared), 1)
        forged = honest.replace(declared, tenfold)
        txid = node.sendrawtransaction(node.signrawtransaction(forged)["hex"])
        node.generate(1)
        self.assertIn("20.0000", [entry.get("destory-assetAmount")
                                  for entry in node.getassetdetails(txid)["txData"]])
        self.assertEqual(node.getassetinfo(story.asset)["destoryTotalAmout"], "20.0000")

    def test_units_that_move_on_before_the_next_block(self):
        """Every view gives them as units, and to their last holder alone."""
        node = self.started("-spentindex=1", "-rest=1")
        story = Story(node, node.getnewaddress())
        issue = story.issue()["txId"]
        node.generate(1)
        asset = story.asset
        holders = [node.getassetinfo(asset)["adminKovaAddress"], node.getnewaddress(),
                   node.getnewaddress()]
        txids = [node.transferasset(holder, asset, 4000)["txId"] for holder in holders[1:]]

        def answers():
            return [[node.getaddrassetbalance(holder, asset)["totalAmount"],
                     sorted(node.getaddrassettxids(holder, asset, 1)["txList"])]
                    for holder in holders]

        waiting = answers()
        self.assertEqual(waiting, [["0.0000", sorted([issue, txids[0]])],
                                   ["0.0000", sorted(txids)], ["4000.0000", txids[1:]]])
        for place in ("the pool", "a block"):
            with self.subTest(place):
                transfer = node.getrawtransaction(txids[1], 1)
                self.assertEqual([spent["value"] for spent in transfer["vin"] if spent["is_asset"]],
                                 ["4000.0000"])
                n = next(out["n"] for out in transfer["vout"] if out["txType"] == 2)
                url = (f"http://127.0.0.1:{node.rpcport}/rest/getutxos/checkmempool/"
                       f"{txids[1]}-{n}.json")
                with urllib.request.urlopen(url) as answer:
                    unspent = json.load(answer)["utxos"][0]
                for out in (transfer["vout"][n], node.gettxout(txids[1], n), unspent):
                    self.assertEqual((out["value"], out["assetId"], out["txType"]),
                                     ("4000.0000", asset, 2))
                node.generate(1)
        self.assertEqual(answers(), waiting)

        locked = node.transferasset(holders[0], asset, 1, 3)["txId"]
        for _ in ("the pool", "a block"):
            self.assertIn(3, [entry.get("lockTime")
                              for entry in node.getassetdetails(locked)["txData"]])
            node.generate(1)

    def test_remarks_that_are_no_text_spoil_no_reply(self):
        node = self.started("-walletbroadcast=0")
        story = Story(node, node.getnewaddress())
        node.sendrawtransaction(node.gettransaction(story.issue()["txId"])["hex"])
        node.generate(1)
        honest = node.gettransaction(story.transfer()["txId"])["hex"]
        forged = honest.replace(b"a gift".hex(), b"a\xffgift".hex())
        txid = node.sendrawtransaction(node.signrawtransaction(forged)["hex"])
        self.assertIn("a\ufffdgift",
                      [entry["remarks"] for entry in node.getassetdetails(txid)["txData"]])

    def test_the_longest_data_that_the_help_names_fits(self):
        node = self.started()
        story = Story(node, node.getnewaddress())
        story.register()
        node.generate(1)
        admin = story.funded(node.getappinfo(story.app)["adminKovaAddress"])
        longest = int(node.help("createextenddatatx").split("at most ")[1].split()[0])
        node.createextenddatatx(1, admin, story.app, 2**32 - 1, "a" * longest)


if __name__ == "__main__":
    framework.main()
