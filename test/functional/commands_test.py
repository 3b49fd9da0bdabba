"""Every command of the node over HTTP: its help, an answer, and a refusal."""
import concurrent.futures
import copy

import framework

KEY = "02" + "79be667ef9dcbbac55a06295ce870b07029bfcdb2dce28d959f2815b16f81798"
NO_HASH = "00" * 32

# By command: parameters that work, then some that do not and the code of the error.
CALLS = {
    "addnode": (["127.0.0.1:1", "add"], ["127.0.0.1:1", "never"], -1),
    "clearbanned": ([], [1], -1),
    "createmultisig": ([1, [KEY]], [2, [KEY]], -1),
    "createrawtransaction": ([[], {"data": "00"}], [None, {}], -8),
    "debug": (["0"], [0], -1),
    "decoderawtransaction": ([lambda t: t.raw], ["00"], -22),
    "decodescript": ([""], ["x"], -8),
    "disconnectnode": (None, ["127.0.0.1:1"], -29),
    "estimatefee": ([6], ["6"], -3),
    "estimatepriority": ([6], [], -1),
    "estimatesmartfee": ([6], [6, 6], -1),
    "estimatesmartpriority": ([6], [None], -3),
    "generate": ([1], ["1"], -1),
    "getaddednodeinfo": ([True], [True, "x"], -24),
    "getaddressbalance": ([lambda t: t.address], ["x"], -5),
    "getaddressdeltas": ([lambda t: {"addresses": [t.address]}], ["x"], -1),
    "getaddressmempool": ([lambda t: t.address], [{}], -5),
    "getaddresstxids": ([lambda t: t.address], [5], -5),
    "getaddressutxos": ([lambda t: t.address], ["x"], -5),
    "getbestblockhash": ([], [1], -1),
    "getblock": ([lambda t: t.tip], [NO_HASH], -5),
    "getblockchaininfo": ([], [1], -1),
    "getblockcount": ([], [1], -1),
    "getblockhash": ([0], [1000000], -8),
    "getblockhashes": ([2000000000, 0], ["1", 0], -1),
    "getblockheader": ([lambda t: t.tip], [NO_HASH], -5),
    "getblockheaders": ([lambda t: t.tip], [NO_HASH], -5),
    "getblocktemplate": (None, [{"mode": "x"}], -8),
    "getchaintips": ([], ["1"], -1),
    "getconnectioncount": ([], [1], -1),
    "getdifficulty": ([], [1], -1),
    "getgenerate": ([], [1], -1),
    "getgovernanceinfo": ([], [1], -1),
    "getinfo": ([], [1], -1),
    "getmempoolinfo": ([], [1], -1),
    "getmininginfo": ([], [1], -1),
    "getnettotals": ([], [1], -1),
    "getnetworkhashps": ([], ["1"], -1),
    "getnetworkinfo": ([], [1], -1),
    "getpeerinfo": ([], [1], -1),
    "getpoolinfo": ([], [1], -1),
    "getrawmempool": ([True], ["true"], -1),
    "getrawtransaction": ([lambda t: t.txid, 1], [NO_HASH], -5),
    "getspentinfo": (None, [{"txid": NO_HASH, "index": 0}], -5),
    "getsuperblockbudget": ([1500], [-1], -8),
    "gettxout": ([lambda t: t.txid, 0], [5, 0], -1),
    "gettxoutproof": ([lambda t: [t.txid]], [["00"]], -8),
    "gettxoutsetinfo": ([], [1], -1),
    "gobject": (["count"], ["get", NO_HASH], -8),
    "invalidateblock": ([lambda t: t.tip], [NO_HASH], -5),
    "listbanned": ([], [1], -1),
    "mixwell": (["stop"], [], -1),
    "mnsync": (["status"], [5], -1),
    "ping": ([], [1], -1),
    "prioritisetransaction": ([NO_HASH, 0, 5], ["x", 0, 0], -1),
    "reconsiderblock": ([lambda t: t.tip], [NO_HASH], -5),
    "sendrawtransaction": (None, [lambda t: t.raw], -27),
    "setban": (["10.0.0.0/8", "add", 1000], ["x", "add"], -23),
    "setgenerate": (None, [True], -32601),
    "setmocktime": ([0], ["0"], -3),
    "setnetworkactive": ([True], ["true"], -1),
    "signrawtransaction": ([lambda t: t.raw], ["00"], -22),
    "spork": (["show"], ["x"], -1),
    "submitblock": ([lambda t: t.block], ["00"], -22),
    "validateaddress": ([lambda t: t.address], [5], -1),
    "verifychain": ([4, 0], ["4"], -1),
    "verifymessage": ([lambda t: t.address, "", ""], ["x", "", ""], -3),
    "verifytxoutproof": ([lambda t: t.node.gettxoutproof([t.txid])], ["x"], -8),
    "voteraw": (None, [NO_HASH, 0, NO_HASH, "funding", "yes", 0, ""], -32603),
}


class CommandsTest(framework.NodeTest):
    def fill(self, params):
        return [param(self) if callable(param) else param for param in params]

    def test_every_command(self):
        self.node = self.node("-addressindex", "-spentindex", "-timestampindex", "-txindex")
        self.node.start()
        self.tip = self.node.generate(2)[-1]
        self.block = self.node.getblock(self.tip, False)
        self.txid = self.node.getblock(self.tip)["tx"][0]
        self.raw = self.node.getrawtransaction(self.txid)
        output = self.node.getrawtransaction(self.txid, 1)["vout"][0]
        self.address = output["scriptPubKey"]["addresses"][0]
        for command, (good, bad, code) in CALLS.items():
            with self.subTest(command):
                self.assertTrue(self.node.help(command).startswith(command))
                with self.assertRaises(framework.RPCError) as refused:
                    self.node.call(command, *self.fill(bad))
                self.assertEqual(refused.exception.code, code, refused.exception)
                if good is not None:
                    self.node.call(command, *self.fill(good))
        self.assertEqual(self.node.getblockcount(), 3)

    def test_every_command_refuses_too_many_parameters(self):
        node = self.node()
        node.start()
        overview = [line for line in node.help().splitlines() if line and not line.startswith("==")]
        self.assertGreater(len(overview), len(CALLS))
        for command in (line.split()[0] for line in overview):
            with self.subTest(command):
                self.assertTrue(node.help(command).startswith(command))
                if command == "listaddressgroupings":
                    continue  # takes anything
                with self.assertRaises(framework.RPCError) as refused:
                    node.call(command, *[None] * 15)
                self.assertEqual(refused.exception.code, -1, refused.exception)

    def test_stop_ends_long_commands(self):
        node = self.node()
        node.start()
        with concurrent.futures.ThreadPoolExecutor() as pool:
            other = copy.copy(node)
            other.connection = None
            endless = pool.submit(other.generate, 1000000000)
            framework.wait_until(lambda: node.getblockcount() > 5, "some blocks")
            node.call("stop")
            self.assertEqual(node.wait(), 0)
            with self.assertRaises(framework.RPCError) as ended:
                endless.result()
            self.assertEqual(ended.exception.code, -9)
            other.connection.close()

    def test_mining_while_a_long_branch_comes_back(self):
        node = self.node()
        node.start()
        first = node.generate(1100)[0]
        node.invalidateblock(first)
        other = copy.copy(node)
        other.connection = None
        with concurrent.futures.ThreadPoolExecutor() as pool:
            mined = pool.submit(lambda: [other.generate(1) for _ in range(100)])
            node.reconsiderblock(first)
            self.assertEqual(len(mined.result()), 100)
        other.disconnect()
        self.assertGreaterEqual(node.getblockcount(), 1100)
        node.stop()


if __name__ == "__main__":
    framework.main()
